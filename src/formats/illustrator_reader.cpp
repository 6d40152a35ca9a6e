// The file is a list of operators, one a line, behind their operands:
//
//     (Sky) 0 2 Bd                     a gradient from one end to the other, with two colours:
//     1 0 0 0 1 50 100 %_Bs            each with its model, the middle of the way to the next one, and its place
//     0 0 0 0 1 1 1 2 1 6 50 0 %_BS    newer versions write the opacity and a 6 behind the model
//     BD
//     %AI5_EndGradient
//     %%EndSetup                       from here on the drawing
//     %AI5_BeginLayer                  a layer: its settings, its name, then what is on it
//     1 1 1 1 0 0 0 79 128 255 Lb
//     (Layer 1) Ln
//     u                                a group, up to "U"; "*u" and "*U" for a compound path
//     0 0.79 0.91 0 k                  the colour of all fillings from here on
//     294.52 335.3 m                   a path: m, then l, c, v and y for its pieces
//     368.21 333 L
//     f                                which is painted here
#include "formats/illustrator_reader.h"

#include "formats/illustrator_text.h"
#include "formats/names_in_file.h"
#include "modeling/outline_profiles.h"
#include "platform/encoding.h"
#include "scene/scene.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <span>
#include <utility>

static bool isBlank(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

static std::vector<Vec2> controlPoints(std::span<const CompositeCurve2> contours)
{
    std::vector<Vec2> points;
    for (const CompositeCurve2& contour : contours)
        for (const Curve2& curve : contour.curves)
            for (int i = 0; i < curve.pointCount(); i++)
                points.push_back(curve.point(i));
    return points;
}

// By the control points, which is close enough to tell the direction
static double areaOf(const CompositeCurve2& contour)
{
    const std::vector<Vec2> points = controlPoints({&contour, 1});
    double sum = 0;
    for (size_t i = 1; i + 1 < points.size(); i++)
        sum += cross(points[i] - points[0], points[i + 1] - points[0]);
    return sum / 2;
}

// Where paths cross, the direction tells holes from what is filled: so the rim of each runs counter-clockwise.
static void turnPaths(const AIParser::ProfileRecord& record)
{
    Array<CompositeCurve2>& contours = record.profile->inputOutline()->contours;
    for (size_t i = 0; i < record.paths.size() && contours.count() > 1; i++) {
        const int end = i + 1 < record.paths.size() ? record.paths[i + 1] : contours.count();
        const std::span<CompositeCurve2> path(contours.at(record.paths[i]), size_t(end - record.paths[i]));
        double rim = 0;
        for (const CompositeCurve2& contour : path)
            if (const double area = areaOf(contour); std::abs(area) > std::abs(rim))
                rim = area;
        if (rim < 0)
            for (CompositeCurve2& contour : path)
                contour.reverse();
    }
}

bool AIParser::parse(bool layersAsObjects, const char* layerName, bool singleProfile, bool ignoreGroups)
{
    m_layersAsObjects = layersAsObjects;
    m_singleProfile = singleProfile;
    m_ignoreGroups = ignoreGroups;
    if (layerName && !singleProfile) {
        m_wantedLayer = layerName;
        m_layersAsObjects = true;
    }
    m_nextInput = m_scene.maxNumberAfterPrefix("Input ") + 1;
    m_nextObject = m_scene.maxNumberAfterPrefix("Object ") + 1;
    m_nextGroup = m_scene.maxNumberAfterPrefix("Group ") + 1;

    IllustratorText text;
    if (!text.open(m_path.c_str()) || !readGradients(text))
        return false;
    for (std::string_view line; text.readLine(line) && line != "%%PageTrailer";)
        if (!readComment(line))
            readOperator(line);
    NamesInFile layers;
    for (ProfileRecord& record : m_results) {
        if (const String& layer = record.profile->layerName(); !layer.isEmpty())
            record.profile->setLayerName(layers.free(layer.cStr()).c_str());
        if (!m_forBevels)
            turnPaths(record);
        record.profile->snapBevelEnds();
        record.profile->finishOutline();
    }
    return true;
}

bool AIParser::readComment(std::string_view line)
{
    if (!line.starts_with('%'))
        return false;
    if (line == "%AI5_BeginLayer")
        beginLayer();
    else if (line == "%AI5_EndLayer--")
        endLayer();
    else if (line == "%AI3_BeginCrops" || line.ends_with("%AI5_BeginRaster")) // a mask's bytes aren't announced
        m_passOver = true;
    else if (line == "%AI3_EndCrops" || line.ends_with("%AI5_EndRaster"))
        m_passOver = false;
    else if (line.ends_with(" m")) // a copy of a path that stands elsewhere
        m_ignorePath = true;
    return true;
}

// ---- Operators

void AIParser::readOperator(std::string_view line)
{
    constexpr size_t longestName = 2;
    while (!line.empty() && isBlank(line.back()))
        line.remove_suffix(1);
    const size_t nameLength = size_t(std::find_if(line.rbegin(), line.rend(), isBlank) - line.rbegin());
    if (m_passOver || nameLength < 1 || nameLength > longestName)
        return;
    const std::string_view name = line.substr(line.size() - nameLength);
    splitOperands(line.substr(0, line.size() - nameLength));

    // What is in a hidden group is marked as seen.
    if ((name == "u" || name == "*u" || name == "q") && (m_hidden || m_hiddenDepth))
        m_hiddenDepth++;
    else if ((name == "U" || name == "*U" || name == "Q") && m_hiddenDepth)
        m_hiddenDepth--;
    if (name == "q" || name == "Q")
        m_clipping = name == "q";
    else if (name == "Xw")
        m_hidden = number(0).value_or(0) != 0;
    else if (name == "Lb" || name == "lb")
        m_layer.invisible = (!m_operands.empty() && m_operands[0] == "0") ||
                            (!m_outerLayers.empty() && m_outerLayers.back().layer.invisible);
    else if (name == "Ln" || name == "ln")
        nameLayer(line);
    else if (!m_layer.invisible && !m_layer.unwanted) {
        readGroup(name);
        readColor(name);
        if (name == "Bg")
            fillWithGradient(line);
        if (!m_hidden && !m_hiddenDepth && name.size() == 1)
            readPath(name[0]);
    }
}

void AIParser::readGroup(std::string_view name)
{
    if (name == "*u" || name == "*U") {
        m_isCompound = name == "*u";
        m_pathGoesOn = false;
    }
    if (m_layersAsObjects)
        return;
    const bool isCompound = name.starts_with('*');
    if (m_ignoreGroups && !isCompound)
        return;
    if (name == "u" || name == "*u") {
        if (m_groupDepth++)
            return;
        m_pathsInGroup = 0;
        m_groupPaint = Stroked;
        if (!m_singleProfile)
            newProfile();
    } else if (name == "U" || name == "*U")
        endGroup(isCompound ? ObjectName : GroupName);
}

void AIParser::endGroup(NameKind kind)
{
    m_groupDepth = std::max(m_groupDepth - 1, 0);
    finishObject(kind, m_groupPaint);
}

void AIParser::readPath(char name)
{
    const auto is = [&](std::string_view names) { return names.find(name) != names.npos; };
    const bool unpaintedCounts = !m_layerNamed || m_clipping;
    if (is("m")) {
        m_ignorePath = false;
        m_point = point(0);
        m_lineGoesOn = false;
    } else if (is("lL"))
        lineTo(point(0));
    else if (is("cC"))
        curveTo(point(0), point(2), point(4));
    else if (is("vV"))
        curveTo(m_point, point(0), point(2));
    else if (is("yY"))
        curveTo(point(0), point(2), point(2));
    else if (is("sS"))
        finishPath(Stroked);
    else if (is("fF"))
        finishPath(Filled);
    else if (is("bB") || (is("nN") && unpaintedCounts))
        finishPath(FilledAndStroked, is("bB"));
    else if (is("nN*"))
        dropPath();
}

void AIParser::readColor(std::string_view name)
{
    struct ColorOperator {
        std::string_view fill, stroke;
        ColorModel model;
    };
    static constexpr ColorOperator operators[] = {{"g", "G", Gray},  {"k", "K", Cmyk},     {"x", "X", Cmyk},
                                                  {"Xa", "XA", Rgb}, {"Xx", "XX", Global}, {"Xk", "XK", Global},
                                                  {"Xs", "XS", Gray}}; // "[Registration]"
    const auto* found = std::find_if(std::begin(operators), std::end(operators), [&](const ColorOperator& each) {
        return name == each.fill || name == each.stroke;
    });
    if (found == std::end(operators))
        return;
    PaintColor& target = name == found->fill ? m_fill : m_stroke;
    setColor(target.color, found->model);
    target.isNew = true;
    m_fillColors.push_back(m_fill.color);
}

void AIParser::setColor(ColorF& color, ColorModel model) const
{
    // Behind the inks may stand red, green and blue. A global colour goes on with its name, tint and type.
    const size_t count = m_operands.size();
    const bool isRgb = model == Rgb || (model == Global && number(4) && number(count - 1) == 1.0F);
    if (model == Gray) {
        const float gray = number(count - 1).value_or(color.r);
        color = {gray, gray, gray, 1};
    } else if (isRgb) {
        const size_t first = count == 3 ? 0 : 4;
        color = {number(first).value_or(color.r), number(first + 1).value_or(color.g),
                 number(first + 2).value_or(color.b), 1};
    } else {
        const auto channel = [&](size_t ink) {
            return 1 - std::min(1.0F, number(ink).value_or(0) + number(3).value_or(0));
        };
        color = {channel(0), channel(1), channel(2), 1};
    }
}

AIParser::ColorRecord& AIParser::colorFor(const ColorF& color)
{
    for (const ColorF& fill : std::exchange(m_fillColors, {})) // they have the first numbers
        colorFor(fill);
    ColorRecord& record = m_colors[color];
    if (record.name.empty()) {
        record.name = "AIColor " + std::to_string(m_colors.size());
        record.color = color;
    }
    return record;
}

void AIParser::splitOperands(std::string_view text)
{
    m_operands.clear();
    for (auto next = text.begin(); (next = std::find_if_not(next, text.end(), isBlank)) != text.end();) {
        const auto end = std::find_if(next, text.end(), isBlank);
        m_operands.emplace_back(next, end);
        next = end;
    }
}

std::optional<float> AIParser::number(size_t operand) const
{
    float value;
    std::string_view text = operand < m_operands.size() ? m_operands[operand] : std::string_view();
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc() && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

Vec2 AIParser::point(size_t operand) const
{
    return {number(operand).value_or(m_point.x), number(operand + 1).value_or(m_point.y)};
}

// ---- Gradients

namespace
{

struct GradientStop {
    ColorF color;
    float middle, place; // from 0 to 1: of the way to the next one, and of the whole
};

}

// A surface has but one colour. In the mean, each stop's reaches to the middles between it and its neighbours.
static ColorF meanColor(std::vector<GradientStop> stops)
{
    if (stops.front().place > stops.back().place)
        std::reverse(stops.begin(), stops.end());
    ColorF mean;
    float from = 0;
    for (size_t i = 0; i < stops.size(); i++) {
        const float to = i + 1 < stops.size() ? std::lerp(stops[i].place, stops[i + 1].place, stops[i].middle) : 1;
        mean = mean + stops[i].color * (to - from);
        from = to;
    }
    return {mean.r, mean.g, mean.b, 1};
}

static std::string gradientName(std::string_view line)
{
    const size_t begin = std::min(line.find('('), line.size());
    return std::string(line.substr(begin, line.rfind(')') - begin));
}

// False: no drawing follows.
bool AIParser::readGradients(IllustratorText& text)
{
    std::string name;
    std::vector<GradientStop> stops;
    for (std::string_view line; text.readLine(line);) {
        if (line.starts_with(IllustratorText::drawingMark))
            return true;
        if (line.ends_with(" Bd")) {
            name = gradientName(line);
            stops.clear();
        } else if (line.ends_with(" %_Bs") || line.ends_with(" %_BS")) {
            splitOperands(line);
            const auto fromEnd = [&](size_t i) { return number(m_operands.size() - 1 - i); };
            const auto part = [&](size_t i) { return std::clamp(fromEnd(i).value_or(0) / 100, 0.0F, 1.0F); };
            GradientStop stop{{}, part(2), part(1)};
            const size_t behindColor = fromEnd(3) == 6.0F ? 6 : 4;
            m_operands.resize(m_operands.size() - std::min(m_operands.size(), behindColor));
            setColor(stop.color, m_operands.size() == 1 ? Gray : number(4) ? Rgb : Cmyk);
            stops.push_back(stop);
        } else if (line == "BD" && !stops.empty())
            m_gradients[name] = meanColor(stops);
        else if (line.starts_with("%AI5_EndGradient") && !text.skipToMark())
            return false;
    }
    return false;
}

void AIParser::fillWithGradient(std::string_view line)
{
    if (const auto found = m_gradients.find(gradientName(line)); found != m_gradients.end())
        m_fill = {found->second, true};
}

// ---- Layers

void AIParser::beginLayer()
{
    endPath();
    if (m_insideLayer) {
        m_outerLayers.push_back({m_layer, m_record, m_fill, m_stroke});
        m_layer.name.clear();
        m_layer.unwanted = false;
        if (m_layersAsObjects) {
            m_record = -1;
            m_fill.isNew = m_stroke.isNew = false;
        }
    } else if (m_layersAsObjects)
        finishProfile(m_layer.paint);
    m_layer.paint = Stroked;
    m_insideLayer = true;
}

void AIParser::endLayer()
{
    if (m_layersAsObjects)
        finishObject(LayerName, m_layer.paint);
    endPath();
    while (m_groupDepth > 0)
        endGroup(GroupName);
    m_hiddenDepth = 0;
    m_layer.paint = Stroked;
    m_layer.invisible = m_layer.unwanted = m_insideLayer = false;
    if (m_outerLayers.empty())
        return;
    const OuterLayer& outer = m_outerLayers.back();
    m_insideLayer = true;
    m_layer = outer.layer;
    if (m_layersAsObjects) {
        m_record = outer.record;
        m_fill = outer.fill;
        m_stroke = outer.stroke;
    }
    m_outerLayers.pop_back();
}

// Inside parentheses, with a backslash before special characters. Newer versions write UTF-8.
static std::string layerName(std::string_view line)
{
    constexpr size_t before = 1, behind = 4; // "(" and ") Ln"
    constexpr std::string_view digits = "0123456789";
    if (line.size() < before + behind)
        return {};
    const std::string_view text = line.substr(before, line.size() - before - behind);
    std::string name;
    for (size_t i = 0; i < text.size(); i++) {
        char c = text[i];
        if (c == '\\' && i + 1 < text.size()) {
            const std::string_view octal = text.substr(i + 1, 3);
            const bool isNumber = octal.size() == 3 && octal.find_first_not_of(digits) == octal.npos;
            c = isNumber ? char((octal[0] - '0') * 64 + (octal[1] - '0') * 8 + octal[2] - '0') : octal[0];
            i += isNumber ? 3 : 1;
        }
        name += c == '"' ? '\'' : c;
    }
    return plat::textInside(name);
}

void AIParser::nameLayer(std::string_view line)
{
    m_layerNamed = true;
    if (!m_layersAsObjects)
        return;
    m_layer.name = layerName(line);
    m_layer.unwanted = m_wantedLayer && m_layer.name != *m_wantedLayer;
    if (m_layer.invisible || m_layer.unwanted)
        return;
    if (m_record < 0)
        newProfile();
    m_results[size_t(m_record)].profile->setLayerName(m_layer.name.c_str());
}

// ---- Paths

Curve2& AIParser::newCurve(Curve2::Type type)
{
    if (m_record < 0)
        newProfile();
    if (!m_contour)
        m_contour.emplace();
    Array<Curve2>& curves = m_contour->curves;
    Curve2& curve = curves[curves.addOne()];
    curve.type = type;
    curve.appendPoint(m_point.x, m_point.y);
    m_lineGoesOn = type == Curve2::Linear;
    return curve;
}

void AIParser::lineTo(const Vec2& end)
{
    if (m_ignorePath)
        return;
    Curve2& curve = m_lineGoesOn ? *m_contour->curves.fromEnd(0) : newCurve(Curve2::Linear);
    curve.appendPoint(end.x, end.y);
    m_point = end;
}

void AIParser::curveTo(const Vec2& handle1, const Vec2& handle2, const Vec2& end)
{
    if (m_ignorePath)
        return;
    Curve2& curve = newCurve(Curve2::Bezier);
    curve.points.reserve(4);
    for (const Vec2& p : {handle1, handle2, end})
        curve.appendPoint(p.x, p.y);
    m_point = end;
}

void AIParser::finishPath(Paint paint, bool isSeen)
{
    if (m_contour) {
        m_contour->cleanUp();
        if (m_contour->curves.count() > 0) {
            ProfileRecord& record = m_results[size_t(m_record)];
            Array<CompositeCurve2>& contours = record.profile->inputOutline()->contours;
            if (!m_pathGoesOn || record.paths.empty())
                record.paths.push_back(contours.count());
            record.isSeen |= isSeen;
            m_pathGoesOn = m_isCompound;
            if (!contours.count())
                contours.reserve(1); // thousands of small shapes have no more
            contours.append(std::move(*m_contour));
            m_pathsInGroup += m_groupDepth > 0;
        }
        endPath();
    }
    m_groupPaint = std::max<int>(m_groupPaint, paint);
    m_layer.paint = std::max<int>(m_layer.paint, paint);
    finishObject(ObjectName, paint);
}

void AIParser::dropPath()
{
    if (m_contour && !m_singleProfile && !m_layersAsObjects && m_groupDepth == 0) {
        m_results.pop_back();
        m_record = -1;
    }
    endPath();
}

void AIParser::endPath()
{
    m_contour.reset();
    m_lineGoesOn = false;
}

// ---- Outlines

void AIParser::newProfile()
{
    finishProfile(Stroked);
    const std::string name = "Input " + std::to_string(m_nextInput++);
    auto* profile = new ProfileI(&m_scene, name.c_str());
    profile->setFileName(m_path.c_str());
    profile->setLayerName(m_layersAsObjects ? m_layer.name.c_str() : "");
    m_record = int(m_results.size());
    m_results.push_back({profile, profile->name(), {}, {}, {}});
}

void AIParser::takeColor(PaintColor& color, std::optional<ColorF>& target)
{
    if (color.isNew)
        target = color.color;
    color.isNew = false;
}

void AIParser::finishProfile(int paint)
{
    if (m_record < 0)
        return;
    ProfileRecord& record = m_results[size_t(m_record)];
    takeColor(m_fill, record.fill);
    takeColor(m_stroke, record.stroke);
    record.profile->paintKind = paint;
    m_record = -1;
    endPath();
}

std::string AIParser::freeLayerName() const
{
    const bool isNumbered = m_scene.maxNumberAfterPrefix(m_layer.name.c_str());
    char name[256];
    std::snprintf(name, sizeof name, isNumbered ? "%s1" : "%s", m_layer.name.c_str());
    if (m_scene.findMember(name))
        m_scene.uniqueName(name);
    return name;
}

// Strokes have no width, so along the path before it one is that shape's rim: some versions write what is filled and
// stroked as two paths. As two objects their walls would lie in one place, and show through one another.
bool AIParser::joinLastShape(int paint)
{
    if (m_record < 1)
        return false;
    const ProfileRecord& present = m_results[size_t(m_record)];
    ProfileRecord& last = m_results[size_t(m_record) - 1];
    int& lastPaint = last.profile->paintKind;
    const auto points = [](const ProfileRecord& record) {
        return controlPoints(record.profile->inputOutline()->contours);
    };
    if ((paint != Stroked && lastPaint != Stroked) || points(last) != points(present))
        return false;
    if (paint != Stroked)
        takeColor(m_fill, last.fill);
    if (paint != Filled)
        takeColor(m_stroke, last.stroke);
    lastPaint = paint == lastPaint ? paint : FilledAndStroked;
    last.isSeen &= present.isSeen;
    return true;
}

void AIParser::finishObject(NameKind kind, int paint)
{
    if (m_record < 0 || m_groupDepth > 0 || m_singleProfile || (m_layersAsObjects && kind != LayerName))
        return;
    if ((kind == GroupName && m_pathsInGroup == 0) || (kind != LayerName && joinLastShape(paint))) {
        m_results.pop_back();
        m_record = -1;
        endPath();
        return;
    }
    std::string& name = m_results[size_t(m_record)].objectName;
    if (kind == GroupName)
        name = "Group " + std::to_string(m_nextGroup++);
    else if (kind == ObjectName)
        name = "Object " + std::to_string(m_nextObject++);
    else if (!m_layer.name.empty())
        name = freeLayerName();
    finishProfile(paint);
}
