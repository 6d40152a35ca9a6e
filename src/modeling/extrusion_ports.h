// The stages between an outline and the mesh of an extruded object, each a port that keeps its result: the face, the
// caps that fill it, what its sides stand on, and the whole mesh. A new bevel leaves the face and the caps alone.
#pragma once

#include "core/packed_mesh.h"
#include "modeling/bevel_sweep.h"
#include "modeling/face.h"
#include "modeling/profile.h"

class ObjectX;

class FacePort : public OutputPort
{
public:
    using OutputPort::OutputPort;
    void* data() override { return &m_face; } // PolyShape2
    void releaseData() override { m_face.reset(); }

    struct Options {
        FaceOptions face;
        double tolerance = 0; // of the outline
        bool operator==(const Options&) const = default;
    };
    InputPort outlineInput{this};

protected:
    bool compute(Settings* settings) override;

private:
    PolyShape2 m_face;
};

class CapsPort : public OutputPort
{
public:
    using OutputPort::OutputPort;
    void* data() override { return &m_mesh; } // PackedObjDB
    void releaseData() override { m_mesh = PackedObjDB(); }

    using Options = CapOptions;
    InputPort faceInput{this};

protected:
    bool compute(Settings* settings) override;

private:
    PackedObjDB m_mesh;
};

// What the bevels of an object are swept on. Most changes of a bevel leave it alone.
class SidesPort : public OutputPort
{
public:
    using OutputPort::OutputPort;
    void* data() override { return m_sides.get(); } // FaceSides
    void releaseData() override { m_sides.reset(); }

    using Options = FaceSides::Options;
    InputPort faceInput{this};

protected:
    bool compute(Settings* settings) override;

private:
    std::unique_ptr<FaceSides> m_sides;
};

class ExtrusionPort : public OutputPort
{
public:
    ExtrusionPort(const char* name, ObjectX* object, int quality);
    bool isUpToDate() override;               // hands the object's present settings on first
    void* data() override { return &m_mesh; } // PackedObjDB
    void releaseData() override { m_mesh = PackedObjDB(); }

    struct Options {
        SweepOptions sweep;
        double edgeLength = 0;
        FlattenOptions flatten;           // of the bevels
        int revision1 = 0, revision2 = 0; // of the style
        bool operator==(const Options&) const = default;
    };
    InputPort sidesInput{this}, capsInput{this}, perimInput{this}, holeInput{this};

protected:
    bool compute(Settings* settings) override;

private:
    bool sampleBevel(const Options& options, int side, Array<BevelCurve>& curves);

    ObjectX& m_object;
    int m_quality;
    PackedObjDB m_mesh;
};
