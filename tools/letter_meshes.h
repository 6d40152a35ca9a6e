// Extruded letters without a scene, for tests, benchmarks and bevel_sheet.
#pragma once

#include "core/table_stream.h"
#include "modeling/bevel_sweep.h"
#include "modeling/face.h"
#include "modeling/font.h"
#include "modeling/preset_tables.h"

#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

// What a new text starts with, at final quality.
struct LetterOptions {
    double size = 72;
    double tolerance = 0.05;
    double hardAngle = 40;
    int parts = FrontPart | BackPart | PerimeterPart | HolePart;
    double xScale = 1; // of the bevels
};

struct BuiltInBevel {
    std::string name;
    InputProfile2 outline;
};

inline std::vector<BuiltInBevel> builtInBevels()
{
    std::vector<BuiltInBevel> bevels;
    for (const char* const* line = presetTable(0); *line; line++) {
        char name[256];
        if (std::sscanf(*line, "name \"%255[^\"]\"", name) == 1)
            bevels.push_back({name, {}});
        if (!std::strcmp(*line, "begin InputProfile2")) {
            StringsIO io(&bevels.back().outline);
            io.setLines(line + 1);
            while (io.blockStack().count() && io.readAll() == 0) {
            }
        }
    }
    return bevels;
}

inline PolyShape2 letterFace(const Quorvane::Font& font, int code, const LetterOptions& options = {})
{
    InputProfile2 letter = font.outline(code);
    letter.scale(options.size, options.size);
    Shape2DB flat;
    letter.flattenAdaptive(options.tolerance, options.hardAngle, flat);
    PolyShape2 face;
    buildFace({}, flat, face);
    return face;
}

inline Array<BevelCurve> bevelCurves(const InputProfile2& bevel, const LetterOptions& options = {})
{
    Shape2DB flat;
    bevel.flattenAdaptive(0.2, options.hardAngle, flat);
    Array<BevelCurve> curves;
    curves.setCount(bevel.contours.count());
    for (int i = 0; i < curves.count(); i++)
        sampleBevelCurve({.xScale = options.xScale}, bevel, flat, i, nullptr, curves[i]);
    return curves;
}

inline PackedObjDB extrude(const PolyShape2& face, const Array<BevelCurve>& curves, const LetterOptions& options = {})
{
    CapOptions caps;
    caps.parts = options.parts & (FrontPart | BackPart);
    SweepOptions sweep;
    sweep.parts = options.parts & (PerimeterPart | HolePart);
    sweep.perimXScale = sweep.holeXScale = options.xScale;
    PackedObjDB mesh;
    buildCaps(caps, face, mesh);
    sweepBevels(sweep, face, curves, curves, mesh);
    return mesh;
}
