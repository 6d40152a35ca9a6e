// Every letter must come out as a closed body, with every bevel.
#include "../tools/letter_meshes.h"
#include "installed_fonts.h"

#include "core/place_finder.h"
#include "modeling/wall_fronts.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

namespace
{

Array<Ring> loopsOf(PolyShape2 face)
{
    Array<int> starts, depths, links;
    face.collectLoops(starts, depths, true);
    Array<Ring> loops;
    for (int start : starts) {
        face.loopLinks(start, links);
        Ring& loop = loops[loops.addOne()];
        for (int link : links)
            loop.append(face.pointOf(link));
    }
    return loops;
}

double area(const Ring& ring)
{
    double sum = 0;
    for (int i = 0; i < ring.count(); i++)
        sum += cross(ring[i], ring[(i + 1) % ring.count()]) / 2;
    return sum;
}

struct Body {
    double volume = 0, surface = 0;
    Vec3 opening; // the sum of all faces, each as long as its area: 0 for a closed body
};

Body measure(const PackedObjDB& mesh)
{
    Body body;
    for (const PackedPolygon& polygon : mesh.polygons) {
        auto corner = [&](int i) {
            const PackedVertex& v = mesh.vertices[mesh.indices[polygon.firstIndex + i]];
            return Vec3(v.x, v.y, v.z);
        };
        for (int i = 2; i < polygon.count; i++) {
            const Vec3 face = cross(corner(i - 1) - corner(0), corner(i) - corner(0)) * 0.5;
            body.volume += dot(corner(0), face) / 3;
            body.surface += length(face);
            body.opening += face;
        }
    }
    return body;
}

// The length of all edges that have no neighbour: 0 for a closed body. Corners that lie together count as one.
double openLength(const PackedObjDB& mesh)
{
    PlaceFinder places(mesh.vertices, 0.001);
    std::map<std::pair<int, int>, int> surplus; // how many more run forward than back
    for (const PackedPolygon& polygon : mesh.polygons)
        for (int i = 0; i < polygon.count; i++) {
            const int a = places.placeOf(mesh.indices[polygon.firstIndex + i]);
            const int b = places.placeOf(mesh.indices[polygon.firstIndex + (i + 1) % polygon.count]);
            surplus[std::minmax(a, b)] += a < b ? 1 : -1;
        }
    double sum = 0;
    for (const auto& [ends, count] : surplus) {
        const PackedVertex &a = mesh.vertices[ends.first], &b = mesh.vertices[ends.second];
        if (ends.first != ends.second)
            sum += std::abs(count) * length(Vec3(b.x - a.x, b.y - a.y, b.z - a.z));
    }
    return sum;
}

std::vector<std::string> fontsForBevels()
{
    std::vector<std::string> paths;
    for (const char* name : {"LiberationSerif-Regular.ttf", "DejaVuSans-Bold.ttf", "DejaVuSerif-Italic.ttf"})
        for (const std::string& path : installedFonts(isTrueTypeFontPath))
            if (path.ends_with(name))
                paths.push_back(path);
    return paths;
}

}

// What the fronts of a letter's walls pass over must add up to the letter.
TEST(Letters, FrontsCoverEveryGlyph)
{
    LetterOptions options;
    options.size = 40;
    const auto missing = [](const Array<Ring>& loops) {
        const FaceWalls walls(loops, 0, FaceWalls::UntilTheyMeet);
        double sum = 0;
        Array<WallPoint> points;
        for (int i = 0; i < loops.count(); i++) {
            sum += area(loops[i]);
            walls.follow(i, Array<double>(), Array<double>(), points);
            for (int k = 1; k < points.count(); k++) {
                Ring quad;
                for (const WallPoint* p : {&points[k - 1], &points[k]})
                    quad.append(p->place);
                for (const WallPoint* p : {&points[k], &points[k - 1]})
                    quad.append(p->place + p->inward.way * p->inward.limit);
                sum -= area(quad);
            }
        }
        return sum;
    };
    for (const std::string& path : installedFonts(isTrueTypeFontPath)) {
        const Quorvane::Font font(FontFileKind::TrueType, "", path.c_str(), nullptr);
        for (int code = 33; code < 256; code += code < 127 ? 1 : 4) {
            if (font.advance(code) <= 0)
                continue;
            PolyShape2 face = letterFace(font, code, options);
            EXPECT_NEAR(missing(loopsOf(face)), 0, 0.5) << path << " code " << code;
            face.sliceAtGrid(15, 15, 0, 0, true); // more points on its edges
            EXPECT_NEAR(missing(loopsOf(face)), 0, 0.5) << path << " code " << code << " with meshing";
        }
    }
}

TEST(Letters, BevelsAreClosedAndStandOut)
{
    const std::vector<BuiltInBevel> bevels = builtInBevels();
    ASSERT_EQ(bevels.size(), 107u);
    const std::vector<std::string> fonts = fontsForBevels();
    ASSERT_FALSE(fonts.empty());
    const double scales[] = {0.1, 0.35, 0.77, 0.8, 0.93, 1, 1.5, 2.3, 4};
    for (const std::string& path : fonts) {
        const Quorvane::Font font(FontFileKind::TrueType, "", path.c_str(), nullptr);
        for (int code = 33; code < 127; code++) {
            const PolyShape2 face = letterFace(font, code);
            double capArea = 0;
            for (const Ring& loop : loopsOf(face))
                capArea += area(loop);
            // All letters with the first bevel, and some with each of the others, at all scales.
            for (size_t i = 0; i < bevels.size(); i++) {
                if (i > 0 && (code + i) % 16)
                    continue;
                LetterOptions options;
                options.xScale = i > 0 ? scales[(code / 16 + i) % std::size(scales)] : 1;
                if (bevels[i].name.starts_with("Chiseled")) // covers the front
                    options.parts &= ~FrontPart;
                const Body body = measure(extrude(face, bevelCurves(bevels[i].outline, options), options));
                const std::string where =
                    path + " " + char(code) + " " + bevels[i].name + " " + std::to_string(options.xScale);
                EXPECT_LT(length(body.opening), 0.005 * body.surface) << where;
                if (i == 0)
                    EXPECT_NEAR(body.volume, capArea * 20, capArea * 20 * 0.001) << where;
                else
                    EXPECT_GT(body.volume, capArea * 20) << where;
            }
        }
    }
}

// Caps and walls share their corners, also in the notches where walls meet.
TEST(Letters, NoEdgeIsOpen)
{
    for (const BuiltInBevel& bevel : builtInBevels())
        for (const std::string& path : fontsForBevels()) {
            if (bevel.name != "Bevel, Medium")
                continue;
            const Quorvane::Font font(FontFileKind::TrueType, "", path.c_str(), nullptr);
            for (int code = 33; code < 127; code++)
                EXPECT_LT(openLength(extrude(letterFace(font, code), bevelCurves(bevel.outline))), 0.001)
                    << path << " " << char(code);
        }
}

TEST(Letters, LongOutlinesAreSweptWhole)
{
    for (const BuiltInBevel& bevel : builtInBevels()) {
        const int count = bevel.name == "Bevel, Medium" ? 6000 : bevel.name == "Chiseled" ? 1000 : 0;
        if (!count)
            continue;
        Ring wave, normals;
        for (int i = 0; i < count; i++) {
            const double a = 2 * M_PI * i / count, r = 100 + 10 * std::sin(30 * a);
            wave.append({r * std::cos(a), r * std::sin(a)});
        }
        loopVertexNormals(wave, normals);
        PolyShape2 face;
        face.addLoop(wave, normals);
        LetterOptions options;
        if (count == 1000)
            options.parts &= ~FrontPart;
        const Body body = measure(extrude(face, bevelCurves(bevel.outline), options));
        EXPECT_GT(body.volume, area(wave) * 20);
        EXPECT_LT(length(body.opening), 0.001 * body.surface);
    }
}

// Fronts that end when they meet others, or widen then.
TEST(Letters, NeighboursCloseTheGap)
{
    const struct {
        const char* what;
        std::vector<std::vector<Vec2>> loops;
    } cases[] = {
        {"a needle before a wall", {{{0, 0}, {40, 0}, {0, 4}}, {{42, -10}, {50, -10}, {60, 10}, {48, 10}}}},
        {"tip to tip", {{{0, 10}, {8, 10}, {8, 18}}, {{8, -1}, {8, 7}, {0, 7}}}},
        {"serifs on one line",
         {{{0, 48}, {24, 48}, {25, 52}, {0, 52}}, {{37, 48}, {44, 48}, {39, 22}, {49, 22}, {56, 52}, {38, 52}}}},
    };
    for (const BuiltInBevel& bevel : builtInBevels()) {
        if (bevel.name != "Bevel, Medium" && bevel.name != "Pipe, Full")
            continue;
        for (const auto& c : cases) {
            PolyShape2 face;
            Ring ring, normals;
            for (const std::vector<Vec2>& loop : c.loops) {
                ring.clear();
                for (const Vec2& p : loop)
                    for (int i = 0; i < 2; i++) // hard corners
                        ring.append(p);
                loopVertexNormals(ring, normals);
                face.addLoop(ring, normals);
            }
            const Body body = measure(extrude(face, bevelCurves(bevel.outline)));
            EXPECT_LT(length(body.opening), 1e-5 * body.surface) << c.what << " " << bevel.name;
        }
    }
}
