// Every glyph of the installed fonts on its way to a cap: the union must cover what FreeType fills, and the convex
// pieces must add up to it, in one piece and cut into tiles.

#include "installed_fonts.h"
#include "outline_checks.h"

#include <gtest/gtest.h>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cstdlib>
#include <string>
#include <vector>

namespace
{

struct Size {
    double em;
    double tolerance; // of flattened curves
};
constexpr Size sizes[] = {{30, 0.3}, {100, 0.1}, {400, 0.05}};

// The flattened contours of a glyph, in em units times `scale`.
class Flattener
{
public:
    Flattener(double scale, double tolerance) : m_scale(scale), m_tolerance(tolerance) {}

    Array<Array<Vec2>> flatten(FT_Outline& outline)
    {
        FT_Outline_Funcs steps{};
        steps.move_to = [](const FT_Vector* p, void* self) { return static_cast<Flattener*>(self)->begin(*p); };
        steps.line_to = [](const FT_Vector* p, void* self) { return static_cast<Flattener*>(self)->line(*p); };
        steps.conic_to = [](const FT_Vector* c, const FT_Vector* p, void* self) {
            Flattener& f = *static_cast<Flattener*>(self);
            const Vec2 a = f.m_last, b = f.point(*c), d = f.point(*p);
            return f.curve(a, a + (b - a) * (2 / 3.0), d + (b - d) * (2 / 3.0), d);
        };
        steps.cubic_to = [](const FT_Vector* c, const FT_Vector* d, const FT_Vector* p, void* self) {
            Flattener& f = *static_cast<Flattener*>(self);
            return f.curve(f.m_last, f.point(*c), f.point(*d), f.point(*p));
        };
        FT_Outline_Decompose(&outline, &steps, this);
        close();
        return m_loops;
    }

private:
    Vec2 point(const FT_Vector& p) const { return {p.x * m_scale, p.y * m_scale}; }

    int begin(const FT_Vector& p)
    {
        close();
        m_last = point(p);
        m_loop.append(m_last);
        return 0;
    }
    int line(const FT_Vector& p) { return add(point(p)); }
    int curve(Vec2 a, Vec2 b, Vec2 c, Vec2 d)
    {
        const double bend = std::max(length(a - b * 2 + c), length(b - c * 2 + d));
        const int n = std::clamp(int(std::ceil(std::sqrt(0.75 * bend / m_tolerance))), 1, 200);
        for (int i = 1; i <= n; i++) {
            const double t = double(i) / n, s = 1 - t;
            add(a * (s * s * s) + b * (3 * s * s * t) + c * (3 * s * t * t) + d * (t * t * t));
        }
        return 0;
    }
    // The extrusion drops points that lie closer together than this, too.
    int add(const Vec2& p)
    {
        m_last = p;
        if (length(p - *m_loop.fromEnd(0)) > 0.01)
            m_loop.append(p);
        return 0;
    }
    void close()
    {
        while (m_loop.count() > 1 && length(m_loop[0] - *m_loop.fromEnd(0)) <= 0.01)
            m_loop.setCount(m_loop.count() - 1);
        if (m_loop.count() > 2)
            m_loops.append(m_loop);
        m_loop.clear();
    }

    double m_scale, m_tolerance;
    Vec2 m_last;
    Array<Vec2> m_loop;
    Array<Array<Vec2>> m_loops;
};

constexpr int pictureSize = 128;

// Coverage of each pixel, 0 to 255.
std::vector<unsigned char> fill(FT_Library library, const Array<Array<Vec2>>& loops, const Box2& box, double scale)
{
    std::vector<FT_Vector> points;
    std::vector<unsigned char> tags;
    std::vector<short> ends;
    for (const Array<Vec2>& loop : loops) {
        for (const Vec2& p : loop)
            points.push_back({FT_Pos(std::lround((p.x - box.xmin) * scale * 64)) + 64,
                              FT_Pos(std::lround((p.y - box.ymin) * scale * 64)) + 64});
        ends.push_back(short(points.size() - 1));
    }
    tags.assign(points.size(), FT_CURVE_TAG_ON);
    FT_Outline outline{};
    outline.n_points = short(points.size());
    outline.n_contours = short(ends.size());
    outline.points = points.data();
    outline.tags = reinterpret_cast<decltype(outline.tags)>(tags.data());
    outline.contours = reinterpret_cast<decltype(outline.contours)>(ends.data());

    std::vector<unsigned char> pixels(pictureSize * pictureSize);
    FT_Bitmap bitmap{};
    bitmap.rows = bitmap.width = bitmap.pitch = pictureSize;
    bitmap.buffer = pixels.data();
    bitmap.num_grays = 256;
    bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
    FT_Outline_Get_Bitmap(library, &outline, &bitmap);
    return pixels;
}

struct Tally {
    long glyphs = 0, wrongFill = 0, unsound = 0;
    std::string worst;
};

void checkGlyph(FT_Library library, const Array<Array<Vec2>>& loops, const std::string& name, Tally& tally)
{
    Box2 box;
    for (const Array<Vec2>& loop : loops)
        for (const Vec2& p : loop)
            box.extend(p.x, p.y);
    const double extent = std::max(box.xmax - box.xmin, box.ymax - box.ymin);

    PolyShape2 shape;
    for (const Array<Vec2>& loop : loops)
        addOutline(shape, loop);
    shape.orientLoops();
    shape.mergeOverlaps();
    tally.glyphs++;

    const double scale = (pictureSize - 4) / extent;
    const auto expected = fill(library, loops, box, scale), got = fill(library, LoopList(shape), box, scale);
    int wrong = 0;
    for (size_t i = 0; i < expected.size(); i++)
        wrong += std::abs(expected[i] - got[i]) > 140;
    if (wrong > 2) {
        tally.wrongFill++;
        tally.worst += " fill:" + name + "(" + std::to_string(wrong) + ")";
    }

    shape.mergeNearVertices(0.001);
    for (bool tiles : {false, true}) {
        PolyShape2 cap = shape;
        if (tiles)
            cap.sliceAtGrid(extent / 5, extent / 4, 0, 0, false);
        cap.removeCollinear(0.001);
        const PieceReport report = takePieces(cap);
        const double area = shapeArea(shape);
        if (report.dented || report.leftOver || std::abs(report.area - area) > 0.002 * extent + 1e-4 * area) {
            tally.unsound++;
            char reason[100];
            snprintf(reason, sizeof reason, "(%d dented, %d left, area %+.4f)", report.dented, report.leftOver,
                     report.area - area);
            tally.worst += (tiles ? " tiles:" : " pieces:") + name + reason;
        }
    }
}

}

TEST(GlyphCaps, CoverWhatTheFontFills)
{
    // A sample of every font that takes seconds. With COMPLETE_GLYPH_TEST set, all glyphs, which takes minutes.
    const long sample = std::getenv("COMPLETE_GLYPH_TEST") ? 1000000 : 40;
    FT_Library library;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    const auto fonts = installedFonts([](const char*) { return true; });
    ASSERT_FALSE(fonts.empty()) << "needs a font to look at";

    Tally total;
    std::string report;
    for (const std::string& path : fonts) {
        FT_Face face;
        if (FT_New_Face(library, path.c_str(), 0, &face))
            continue;
        Tally tally;
        const long step = std::max(face->num_glyphs / sample, 1L);
        for (long glyph = 0; FT_IS_SCALABLE(face) && glyph < face->num_glyphs; glyph += step) {
            if (FT_Load_Glyph(face, FT_UInt(glyph), FT_LOAD_NO_SCALE) || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
                continue;
            for (const Size& size : sizes) {
                Flattener flattener(size.em / face->units_per_EM, size.tolerance);
                const Array<Array<Vec2>> loops = flattener.flatten(face->glyph->outline);
                if (loops.count())
                    checkGlyph(library, loops, std::to_string(glyph) + "@" + std::to_string(int(size.em)), tally);
            }
        }
        FT_Done_Face(face);
        if (!tally.worst.empty())
            report += path + tally.worst + "\n";
        total.glyphs += tally.glyphs;
        total.wrongFill += tally.wrongFill;
        total.unsound += tally.unsound;
    }
    FT_Done_FreeType(library);
    printf("%ld glyphs, %ld filled otherwise, %ld unsound\n", total.glyphs, total.wrongFill, total.unsound);
    EXPECT_EQ(total.unsound, 0) << report;
    // A few odd symbols consist of contours that cross themselves.
    EXPECT_LE(total.wrongFill, total.glyphs / 5000) << report;
}
