// Offsets and bevels of wavy outlines and letters.
#include "ratio.h"

#include "../../tools/letter_meshes.h"

#include "modeling/ring_offset.h"

#include <fontconfig/fontconfig.h>

#include <cmath>

namespace
{

Ring wavyRing(int n)
{
    Ring ring;
    for (int i = 0; i < n; i++) {
        const double a = 2 * M_PI * i / n, r = 100 + 20 * std::sin(12 * a);
        ring.append({r * std::cos(a), r * std::sin(a)});
    }
    return ring;
}

BenchWork offsetWavyRing(int n)
{
    return {[ring = wavyRing(n)] {
        Ring out;
        offsetRing(ring, 5, out);
        keep(out[0]);
    }};
}

RatioBenchmark offsets(
    "offsetRing outward, 8,000 points / 2,000", 8, [] { return offsetWavyRing(8000); },
    [] { return offsetWavyRing(2000); });

// The letters of a text, up to their faces or from their outlines on.
struct Letters {
    explicit Letters(const char* text) : text(text)
    {
        FcPattern* pattern = FcNameParse(reinterpret_cast<const FcChar8*>("Liberation Sans:fontformat=TrueType"));
        FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
        FcDefaultSubstitute(pattern);
        FcResult result;
        FcPattern* match = FcFontMatch(nullptr, pattern, &result);
        FcChar8* path;
        FcPatternGetString(match, FC_FILE, 0, &path);
        font = Quorvane::Font(FontFileKind::TrueType, "", reinterpret_cast<char*>(path), nullptr);
        FcPatternDestroy(match);
        FcPatternDestroy(pattern);
    }

    // Answers the number of vertices.
    int extrude(const Array<BevelCurve>& curves) const
    {
        int vertices = 0;
        for (char c : text)
            vertices += ::extrude(letterFace(font, c), curves).vertexCount();
        return vertices;
    }

    std::string text;
    Quorvane::Font font;
};

Array<BevelCurve> curvesOf(const char* bevel)
{
    for (const BuiltInBevel& b : builtInBevels())
        if (b.name == bevel)
            return bevelCurves(b.outline);
    return Array<BevelCurve>();
}

BenchWork extrudeLetters(const char* bevel)
{
    return {[letters = Letters("Hamburgefonts"), curves = curvesOf(bevel)] { keep(letters.extrude(curves)); }};
}

RatioBenchmark chisels(
    "13 letters with \"Chiseled\" / with \"Bevel, Medium\"", 8, [] { return extrudeLetters("Chiseled"); },
    [] { return extrudeLetters("Bevel, Medium"); });

// What the walls of 62 letters cost, next to their faces
BenchWork alphabet(bool walls)
{
    const Letters letters("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789");
    Array<PolyShape2> faces;
    for (char c : letters.text)
        faces.append(letterFace(letters.font, c));
    if (!walls)
        return {[letters] {
            for (char c : letters.text)
                keep(letterFace(letters.font, c));
        }};
    const Array<BevelCurve> curves = curvesOf("Bevel, Medium");
    return {[faces, options = sidesFor({}, curves, curves)] {
        for (const PolyShape2& face : faces)
            keep(FaceSides(options, face));
    }};
}

RatioBenchmark walls(
    "walls of 62 letters / their faces", 2, [] { return alphabet(true); }, [] { return alphabet(false); });

FigureBenchmark perVertex("300 letters with \"Bevel, Medium\", final quality", "µs a vertex", 0.6, [] {
    const Letters letters("The quick brown fox jumps over the lazy dog 0123456789");
    const Array<BevelCurve> curves = curvesOf("Bevel, Medium");
    int vertices = 0;
    const double seconds = secondsOf([&] {
        for (int i = 0; i < 6; i++)
            vertices += letters.extrude(curves);
    });
    return 1e6 * seconds / vertices;
});

}
