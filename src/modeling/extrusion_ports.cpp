#include "modeling/extrusion_ports.h"

#include "modeling/extruded_object.h"

template <class Port>
static const typename Port::Options& optionsOf(const Settings* settings)
{
    return static_cast<const RecordSettings<typename Port::Options>*>(settings)->record;
}

bool FacePort::compute(Settings* settings)
{
    m_face.reset();
    const auto* outline = outlineInput.pull<Shape2DB>();
    if (outline)
        buildFace(optionsOf<FacePort>(settings).face, *outline, m_face);
    return outline;
}

bool CapsPort::compute(Settings* settings)
{
    m_mesh.clear();
    const Options& options = optionsOf<CapsPort>(settings);
    if (!(options.parts & (FrontPart | BackPart)))
        return true;
    const auto* face = faceInput.pull<PolyShape2>();
    if (face)
        buildCaps(options, *face, m_mesh);
    return face;
}

bool SidesPort::compute(Settings* settings)
{
    m_sides.reset();
    if (const auto* face = faceInput.pull<PolyShape2>())
        m_sides = std::make_unique<FaceSides>(optionsOf<SidesPort>(settings), *face);
    return m_sides != nullptr;
}

// ---- The whole mesh

ExtrusionPort::ExtrusionPort(const char* name, ObjectX* object, int quality)
    : OutputPort(name, object), m_object(*object), m_quality(quality)
{
}

bool ExtrusionPort::isUpToDate()
{
    m_object.updatePorts(m_quality);
    return OutputPort::isUpToDate();
}

// False when the material intervals end before a bevel does: that side then has no walls.
bool ExtrusionPort::sampleBevel(const Options& options, int side, Array<BevelCurve>& curves)
{
    if (!(options.sweep.parts & side))
        return true;
    const bool isHole = side == HolePart;
    ObjectXStyle& style = *m_object.style();
    Profile* profile = isHole ? style.holeProfile() : style.perimProfile();
    const auto* flattened = profile ? (isHole ? holeInput : perimInput).pull<Shape2DB>() : nullptr;
    const InputProfile2* outline = flattened ? profile->inputOutline() : nullptr;
    const BevelOptions bevel = {options.sweep.depth, isHole ? options.sweep.holeXScale : options.sweep.perimXScale,
                                options.edgeLength};
    for (int i = 0; outline && i < outline->contours.count(); i++) {
        const CurveIntervals* intervals = isHole ? style.holeMaterialIntervals(i) : style.perimMaterialIntervals(i);
        if (sampleBevelCurve(bevel, *outline, *flattened, i, intervals, curves[curves.addOne()]))
            return false;
    }
    return true;
}

bool ExtrusionPort::compute(Settings* settings)
{
    const Options& options = optionsOf<ExtrusionPort>(settings);
    const auto* caps = capsInput.pull<PackedObjDB>();
    if (!caps)
        return false;
    m_mesh = *caps;
    m_mesh.flags = PackedObjDB::HasTexCoords | PackedObjDB::HasNormals;
    if (options.sweep.parts & (PerimeterPart | HolePart)) {
        SweepOptions sweep = options.sweep;
        Array<BevelCurve> perimeter, hole;
        if (!sampleBevel(options, PerimeterPart, perimeter))
            sweep.parts &= ~PerimeterPart;
        if (!sampleBevel(options, HolePart, hole))
            sweep.parts &= ~HolePart;
        sidesInput.setSettings(RecordSettings(sidesFor(sweep, perimeter, hole)));
        const auto* sides = sidesInput.pull<FaceSides>();
        if (!sides)
            return false;
        sweepBevels(sweep, *sides, perimeter, hole, m_mesh);
    }
    m_mesh.vertices.reserve(m_mesh.vertices.count());
    m_mesh.indices.reserve(m_mesh.indices.count());
    m_mesh.polygons.reserve(m_mesh.polygons.count());
    m_object.recenterPivot(m_mesh);
    return true;
}
