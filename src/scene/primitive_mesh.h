// The meshes of the primitive solids, centred on the origin.
#pragma once

#include "core/packed_mesh.h"
#include "modeling/record_settings.h"

// Stored as words in scene texts.
enum PrimitiveKind {
    PrimitiveCustom = 0, // a model's own mesh
    PrimitiveSphere = 1,
    PrimitivePlane = 2,
    PrimitiveCube = 3,
    PrimitiveCylinder = 4,
    PrimitiveCone = 5,
    PrimitiveTorus = 6,
    PrimitivePyramid3 = 7,
    PrimitivePyramid4 = 8,
    PrimitiveDisk = 9,
    PrimitiveNull = 10 // both without a mesh
};

struct PrimitiveSettings {
    int kind = PrimitiveCustom;
    double primVal1 = 0, primVal2 = 0, primVal3 = 0;
    int segments = 1;
    int gridColumns = 0, gridRows = 0; // of a plane; 0: the segments
    int flipV = 0;
    int meshType = 0; // how a plane's cells are cut: 0 quads, 1 to 5 triangles (3 none)
    unsigned char faceOn[6] = {1, 1, 1, 1, 1, 1};
    double hardShadingAngle = -1; // below 0: the normals of the ideal shape

    bool operator==(const PrimitiveSettings&) const = default;
};

// Replaces the mesh. The groups of its polygons are material slots.
void buildPrimitive(const PrimitiveSettings& settings, PackedObjDB& mesh);

class PrimitivePort : public OutputPort // its settings are RecordSettings<PrimitiveSettings>
{
public:
    using OutputPort::OutputPort;
    void* data() override { return &m_mesh; } // PackedObjDB
    void releaseData() override { m_mesh.clear(); }

protected:
    bool compute(Settings* settings) override;

private:
    PackedObjDB m_mesh;
};
