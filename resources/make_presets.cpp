// Writes the built-in preset library as C++ tables of command text: make_presets bevels.txt preset_tables.cpp
//
// Everything here is drawn by rule: the bevels from their short paths in bevels.txt, the sphere, the arrows and the
// letter S from formulas. The counts at the end guard against a slip in bevels.txt.
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace
{

const double Degrees = M_PI / 180;

using Lines = std::vector<std::string>;

struct Point {
    double x, y;
};

struct Curve {
    bool bezier;
    std::vector<Point> points;
};

[[noreturn]] void stop(const std::string& why)
{
    std::fprintf(stderr, "make_presets: %s\n", why.c_str());
    std::exit(1);
}

__attribute__((format(printf, 2, 3))) void add(Lines& out, const char* format, ...)
{
    char line[400];
    va_list args;
    va_start(args, format);
    std::vsnprintf(line, sizeof line, format, args);
    va_end(args);
    out.push_back(line);
}

// ---- Curves

Point onCircle(Point centre, double radius, double degrees)
{
    return {centre.x + radius * std::cos(degrees * Degrees), centre.y + radius * std::sin(degrees * Degrees)};
}

Curve arc(Point centre, double radius, double from, double to)
{
    double handle = radius * 4 / 3 * std::tan((to - from) * Degrees / 4);
    Point a = onCircle(centre, radius, from), d = onCircle(centre, radius, to);
    Point ta = onCircle({0, 0}, handle, from + 90), td = onCircle({0, 0}, handle, to + 90);
    return {true, {a, {a.x + ta.x, a.y + ta.y}, {d.x - td.x, d.y - td.y}, d}};
}

void addOutline(Lines& out, const std::vector<Curve>& curves, bool closed)
{
    add(out, "begin InputProfile2");
    add(out, "begin CompositeCurve2");
    add(out, "closed %d", closed);
    for (size_t i = 0; i < curves.size(); i++) {
        add(out, "begin Curve2");
        add(out, "type %s", curves[i].bezier ? "Bezier" : "Linear");
        for (const Point& p : curves[i].points)
            add(out, "p %f %f", p.x, p.y);
        add(out, "attachedHead %d", closed || i > 0);
        add(out, "attachedTail %d", closed || i + 1 < curves.size());
        add(out, "closed 0");
        add(out, "end Curve2");
    }
    add(out, "end CompositeCurve2");
    add(out, "end InputProfile2");
}

void beginProfile(Lines& out, const std::string& name)
{
    add(out, "begin ProfileI");
    add(out, "name \"%s\"", name.c_str());
    add(out, "filename \",0,0\"");
    add(out, "layer \"\"");
}

// ---- Bevels

// Reads one path of bevels.txt; the signs are told there.
class BevelPath
{
public:
    explicit BevelPath(const std::string& text)
    {
        for (char c : text) // a brace is a word of its own
            m_text += c == '{' || c == '}' ? std::string(" ") + c + " " : std::string(1, c);
        std::istringstream words(m_text);
        for (std::string word; words >> word;)
            m_words.push_back(word);
        run(0, 0, 0);
    }

    std::vector<Curve> curves;

private:
    // Runs from word i to the end or to the closing brace, and returns the place behind it.
    size_t run(size_t i, double base, int pass)
    {
        while (i < m_words.size() && m_words[i] != "}") {
            const std::string& word = m_words[i];
            if (i + 1 < m_words.size() && m_words[i + 1] == "{") {
                size_t end = i + 2;
                for (int n = 0; n < std::atoi(word.c_str()); n++)
                    end = run(i + 2, m_at.y, n);
                i = end;
                continue;
            }
            if (std::isalpha(static_cast<unsigned char>(word[0]))) {
                m_sign = word[0];
                i++;
                if (m_sign == 'L')
                    curves.push_back({false, {m_at}});
                else if (m_sign == 'T')
                    torn();
                continue;
            }
            draw(i, base, pass);
        }
        return i + 1;
    }

    Point point(size_t& i, double base, int pass)
    {
        if (i >= m_words.size())
            stop("a point is missing in" + m_text);
        const std::string& word = m_words[i++];
        double x = std::atof(word.c_str());
        if (size_t at = word.find('@'); at != word.npos) {
            double angle = std::atof(word.c_str() + at + 1) * Degrees;
            return {x * std::sin(angle), 50 - x * std::cos(angle)};
        }
        if (size_t plus = word.find('+'); plus != word.npos)
            x += pass * std::atof(word.c_str() + plus + 1);
        if (i >= m_words.size())
            stop("a number is missing in" + m_text);
        return {x, base + std::atof(m_words[i++].c_str())};
    }

    void draw(size_t& i, double base, int pass)
    {
        const double k = 0.5523; // handle of a quarter circle
        if (m_sign == 'a') {
            double radius = std::hypot(m_at.x, m_at.y - 50), from = std::atan2(m_at.x, 50 - m_at.y) / Degrees;
            curves.push_back(arc({0, 50}, radius, from - 90, std::atof(m_words[i++].c_str()) - 90));
            m_at = curves.back().points.back();
            return;
        }
        Point p = point(i, base, pass);
        if (m_sign == 'L')
            curves.back().points.push_back(p);
        else if (m_sign == 'h')
            curves.push_back({true, {m_at, {m_at.x + k * (p.x - m_at.x), m_at.y}, {p.x, p.y - k * (p.y - m_at.y)}, p}});
        else if (m_sign == 'v')
            curves.push_back({true, {m_at, {m_at.x, m_at.y + k * (p.y - m_at.y)}, {p.x - k * (p.x - m_at.x), p.y}, p}});
        else if (m_sign == 'C') {
            Point q = point(i, base, pass), end = point(i, base, pass);
            curves.push_back({true, {m_at, p, q, end}});
            p = end;
        } else if (m_sign != 'M')
            stop("unknown sign in" + m_text);
        m_at = p;
    }

    void torn()
    {
        Curve curve{false, {{0, 0}}};
        for (int i = 1; i < 75; i++)
            curve.points.push_back({i * i * i % 101 / 8.0, 100 * i / 75.0});
        curve.points.push_back({0, 100});
        curves.push_back(curve);
    }

    std::string m_text;
    Lines m_words;
    Point m_at{0, 0};
    char m_sign = 0;
};

Lines bevelLines(const char* path)
{
    std::ifstream in(path);
    std::map<int, std::pair<std::string, BevelPath>> bevels;
    for (std::string line; std::getline(in, line);) {
        if (line.empty() || line[0] == '#')
            continue;
        size_t blank = line.find(' '), colon = line.find(": ");
        if (blank == line.npos || colon == line.npos)
            stop("not a bevel: " + line);
        bevels.insert(
            {std::atoi(line.c_str()), {line.substr(blank + 1, colon - blank - 1), BevelPath(line.substr(colon + 1))}});
    }
    Lines out;
    int curves[2] = {};
    for (const auto& [index, bevel] : bevels) {
        beginProfile(out, bevel.first);
        addOutline(out, bevel.second.curves, false);
        add(out, "end ProfileI");
        for (const Curve& curve : bevel.second.curves)
            curves[curve.bezier]++;
    }
    if (bevels.size() != 107 || bevels.rbegin()->first != 106 || curves[0] != 121 || curves[1] != 189 ||
        out.size() != 4662) {
        std::ostringstream why;
        why << path << " gives " << bevels.size() << " profiles, " << curves[0] << " Linear and " << curves[1]
            << " Bezier curves in " << out.size() << " lines";
        stop(why.str());
    }
    return out;
}

// ---- Meshes

struct Vector {
    double x, y, z;
};

void addVectors(Lines& out, const char* keyword, const std::vector<Vector>& list)
{
    for (const Vector& v : list)
        add(out, "%s %f %f %f", keyword, v.x, v.y, v.z);
    add(out, "# %zu %s", list.size(), keyword);
}

void beginObject(Lines& out, const char* name)
{
    add(out, "begin ObjectP");
    add(out, "name \"%s\"", name);
    add(out, "enabled 1");
    add(out, "translate 0 0 0");
    add(out, "rotate 0 0 0");
    add(out, "scale 1 1 1");
    add(out, "origin 0 0 0");
    add(out, "parent \"root\"");
    add(out, "filename \"%s.obj\"", name);
    for (int i = 0; i < 6; i++)
        add(out, "material %d \"defaultMtl\"", i);
    add(out, "begin GeometryCmd");
}

void endObject(Lines& out, int faces)
{
    add(out, "# %d faces", faces);
    add(out, "end GeometryCmd");
    add(out, "end ObjectP");
}

// 20 bands of 40 faces round the y axis. Texture columns end at their own seam; vertices close on themselves.
Lines sphereLines()
{
    const int bands = 20, columns = 40;
    std::vector<Vector> points, texture;
    for (int i = 0; i <= bands; i++) {
        bool pole = i == 0 || i == bands;
        double theta = i * M_PI / bands;
        for (int j = 0; j < (pole ? 1 : columns); j++) {
            double phi = j * 2 * M_PI / columns;
            points.push_back({-std::sin(theta) * std::sin(phi), -std::cos(theta), -std::sin(theta) * std::cos(phi)});
        }
        for (int j = 0; j <= (pole ? 0 : columns); j++)
            texture.push_back({pole ? 0.5 : double(j) / columns, double(i) / bands, 0});
    }
    auto corner = [&](int i, int j) {
        int point = 0, uv = 0;
        if (i > 0) {
            point = i == bands ? int(points.size()) - 1 : 1 + (i - 1) * columns + j % columns;
            uv = i == bands ? int(texture.size()) - 1 : 1 + (i - 1) * (columns + 1) + j;
        }
        return std::to_string(point) + "/" + std::to_string(uv) + "/" + std::to_string(point);
    };
    Lines out;
    beginObject(out, "sphere");
    addVectors(out, "v", points);
    addVectors(out, "vt", texture);
    addVectors(out, "vn", points);
    for (int i = 0; i < bands; i++)
        for (int j = 0; j < columns; j++) {
            std::string a = corner(i, j), b = corner(i, j + 1), c = corner(i + 1, j + 1), d = corner(i + 1, j);
            if (i == 0)
                add(out, "f3 0 %s %s %s", a.c_str(), c.c_str(), d.c_str());
            else if (i == bands - 1)
                add(out, "f3 0 %s %s %s", a.c_str(), b.c_str(), c.c_str());
            else
                add(out, "f4 0 %s %s %s %s", a.c_str(), b.c_str(), c.c_str(), d.c_str());
        }
    endObject(out, bands * columns);
    return out;
}

// An arrow along y. Every surface has its own rings, so that shaft and cone are smooth and their edges crisp.
Lines arrowLines(const char* name)
{
    const int sides = 13;
    const double shaft = 9, head = 20, foot = -45, neck = 9, tip = 45;
    std::vector<Vector> points, normals;
    // Adds n vertices of radius r at height y; `step` places those of a tip between the ring's.
    auto ring = [&](int n, double r, double y, double step, double outward, double up) {
        for (int i = 0; i < n; i++) {
            double a = (i + step) * 2 * M_PI / sides;
            points.push_back({r * std::sin(a), y, r * std::cos(a)});
            normals.push_back({outward * std::sin(a), up, outward * std::cos(a)});
        }
        return int(points.size()) - n;
    };
    double slope = std::hypot(head, tip - neck), out1 = (tip - neck) / slope, up1 = head / slope;
    struct Band {
        int low, high;
        bool pointed;
    } bands[] = {
        {ring(sides + 1, shaft, foot, 0, 1, 0), ring(sides + 1, shaft, neck, 0, 1, 0), false},
        {ring(sides + 1, shaft, neck, 0, 0, -1), ring(sides + 1, head, neck, 0, 0, -1), false},
        {ring(sides + 1, head, neck, 0, out1, up1), ring(sides, 0, tip, 0.5, out1, up1), true},
        {ring(sides + 1, shaft, foot, 0, 0, -1), ring(sides, 0, foot, 0, 0, -1), true},
    };
    Lines out;
    beginObject(out, name);
    addVectors(out, "v", points);
    addVectors(out, "vn", normals);
    for (const Band& band : bands)
        for (int i = 0; i < sides; i++) {
            int a = band.low + i, b = a + 1, c = band.high + i + 1, d = c - 1;
            if (&band == &bands[3]) // the foot is seen from below
                std::swap(a, b);
            if (band.pointed)
                add(out, "f3 -1 %d//%d %d//%d %d//%d", a, a, b, b, d, d);
            else
                add(out, "f4 -1 %d//%d %d//%d %d//%d %d//%d", a, a, b, b, c, c, d, d);
        }
    endObject(out, 4 * sides);
    return out;
}

// ---- The default style, and the letter that shows it

std::vector<Curve> letterS()
{
    const Point up = {1.028885, 14.9482}, down = {1.028885, -1.0518};
    const double inner = 4, outer = 12;
    std::vector<Curve> curves;
    auto bend = [&](Point centre, double radius, double from, double to, int pieces) {
        for (int i = 0; i < pieces; i++)
            curves.push_back(
                arc(centre, radius, from + (to - from) * i / pieces, from + (to - from) * (i + 1) / pieces));
    };
    auto straight = [&](Point b) {
        Point a = curves.back().points.back();
        curves.push_back(
            {true, {a, {(2 * a.x + b.x) / 3, (2 * a.y + b.y) / 3}, {(a.x + 2 * b.x) / 3, (a.y + 2 * b.y) / 3}, b}});
    };
    bend(up, outer, 20, 270, 12);
    bend(down, inner, 90, -160, 11);
    straight(onCircle(down, outer, -160));
    bend(down, outer, -160, 90, 11);
    bend(up, inner, 270, 20, 11);
    straight(onCircle(up, outer, 20));
    return curves;
}

Lines styleLines()
{
    Lines out = {"begin ObjectXStyle",
                 "name \"defaultObjXStyle\"",
                 "trackProfile 1",
                 "trackProperties 1",
                 "trackXScale 1",
                 "perim \"Bevel, Medium\"",
                 "perimXScale 1",
                 "frontFaceOffset 0",
                 "spikeAngle 0",
                 "pullBackDistance 0.1",
                 "depth 20",
                 "frontPart 1",
                 "backPart 1",
                 "perimPart 1",
                 "holePart 1",
                 "frontMtlidx 0",
                 "backMtlidx 0",
                 "begin perimProperties",
                 "mtlInterval 0 0.000000 1.000000 0",
                 "end perimProperties"};
    for (int i = 0; i < 6; i++)
        add(out, "material %d \"defaultMtl\"", i);
    for (const char* line : {"mitreMethod fast",
                             "end ObjectXStyle",
                             "begin ObjectX",
                             "name \"defaultObjXStyleObject\"",
                             "enabled 1",
                             "translate -1.028885 -6.948200 0",
                             "rotate 0 0 0",
                             "scale 1 1 1",
                             "origin 1.028885 6.948200 -9.999510",
                             "parent \"root\"",
                             "hardShadingAngle 40",
                             "extrusionStyle \"ExtrusionVolmo\"",
                             "face \"defaultObjXStyleProfile\"",
                             "style \"defaultObjXStyle\"",
                             "smoothnessPreview 20",
                             "smoothnessRender 50",
                             "selected 1",
                             "meshingOn 0",
                             "draftTileResolution 25 25",
                             "bestTileResolution 15 15",
                             "draftEdgeMeshing 10",
                             "bestEdgeMeshing 5",
                             "end ObjectX",
                             "begin ProfileL",
                             "name \"Bevel, Medium\"",
                             "libIdx 8",
                             "load",
                             "end ProfileL"})
        out.push_back(line);
    beginProfile(out, "defaultObjXStyleProfile");
    addOutline(out, letterS(), true);
    add(out, "end ProfileI");
    return out;
}

// ---- Output

void writeTable(std::ostream& out, int number, const Lines& lines)
{
    out << "const char* const table" << number << "[] = {\n";
    for (const std::string& line : lines) {
        out << '"';
        for (char c : line)
            out << (c == '"' ? "\\\"" : std::string(1, c));
        out << "\",\n";
    }
    out << "nullptr};\n";
}

// Backdrops of the swatches, 50 x 50 grey levels from the bottom row up: squares behind materials, so that clear ones
// show, and a slope behind lights.
void writeLevels(std::ostream& out)
{
    out << "const unsigned char levels[2][2500] = {{";
    for (int i = 0; i < 2500; i++)
        out << ((i % 50 / 10 + i / 500) % 2 ? 204 : 242) << ',';
    out << "}, {";
    for (int i = 0; i < 2500; i++)
        out << 40 + i / 50 << ',';
    out << "}};\n";
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 3)
        stop("needs two paths: bevels.txt and the file to write");
    Lines tables[] = {bevelLines(argv[1]), sphereLines(), arrowLines("lightIcon"), arrowLines("directionIcon"),
                      styleLines()};
    std::ofstream out(argv[2]);
    out << "// Written by make_presets from bevels.txt.\n#include \"modeling/preset_tables.h\"\n\nnamespace\n{\n";
    for (int i = 0; i < 5; i++)
        writeTable(out, i, tables[i]);
    writeLevels(out);
    out << "}\n\nconst char* const* presetTable(int i)\n{\n    static const char* const* const tables[] = "
           "{table0, table1, table2, table3, table4};\n    return tables[i];\n}\n\n"
           "const unsigned char* swatchLevels(int i)\n{\n    return levels[i];\n}\n";
    out.close();
    if (!out)
        stop(std::string("cannot write ") + argv[2]);
}
