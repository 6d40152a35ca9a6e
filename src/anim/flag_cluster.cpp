#include "anim/flag_cluster.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "render/render_host.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <string>

static const char* const suffixes[] = {"|Flag", "|Pole1", "|Pole2", "|Pole3", "|Pole4",
                                       "|Cap1", "|Cap2",  "|Cap3",  "|Cap4"}; // by Part

FlagCluster::FlagCluster(SceneX* scene, const char* name) : ObjectC(scene, name)
{
    clusterType = ClusterFlag;
    m_transform.setOrigin(Vec3() - m_unit.pivotOffset());
    FlagCluster::setChange(AnyFlagChange);
}

FlagCluster::FlagCluster(SceneX* scene, const char* name, FlagCluster& source)
    : ObjectC(scene, name, source), m_unit(source.m_unit)
{
    clusterType = ClusterFlag;
    FlagCluster::setChange(AnyFlagChange);
}

FlagCluster::FlagCluster(SceneX* scene, FlagCluster& source, CopyMode copyMode)
    : ObjectC(scene, source, copyMode), m_unit(source.m_unit)
{
    clusterType = ClusterFlag;
    FlagCluster::setChange(AnyFlagChange);
}

void FlagCluster::copyFrom(Object& other)
{
    ObjectC::copyFrom(other);
    if (const auto* flag = dynamic_cast<FlagCluster*>(&other))
        m_unit = flag->m_unit;
    setChange(AnyFlagChange);
}

int FlagCluster::copyDefaultMaterials(ObjectC& source)
{
    copyFrom(source);
    for (bool front : {true, false})
        for (int slot = 0; slot < source.materialCount(front); slot++)
            setMaterialByName(slot, source.materialRef(slot, front)->name(), front);
    setChange(source.changeFlags());
    return 0;
}

void FlagCluster::setChange(int bits)
{
    if (bits & SimulateAgain)
        bits |= RestartCloth;
    ObjectC::setChange(bits & AnyFlagChange ? bits | BoundsChanged : bits);
}

// ---- Parts

ObjectP* FlagCluster::part(int i) const
{
    auto* part = memberAs<ObjectP>(m_partNames[i]);
    return part && part->parent() == this ? part : nullptr;
}

int FlagCluster::partOf(Object* child, int part)
{
    for (int i = 0; i < PartCount; i++)
        if (child && child->ref() == m_partNames[i])
            return i >= FirstCap ? 2 : i >= FirstPole;
    return part;
}

static bool liesAbove(const DAGNode* node, const DAGNode* other)
{
    while (other && other != node)
        other = other->parent();
    return other;
}

// Finds the parts that a scene text brought, and makes those that are missing.
void FlagCluster::adoptParts()
{
    for (int i = 0; i < PartCount; i++) {
        if (part(i))
            continue;
        const std::string partName = std::string(name()) + suffixes[i];
        auto* part = memberAs<ObjectP>(scene()->reference(partName.c_str()));
        if (!part || liesAbove(part, this))
            part = i == Cloth ? ObjectP::makePlane(scene(), partName.c_str(), 1, 1, 1)
                              : ObjectP::makeCylinder(scene(), partName.c_str(), 1, 1);
        part->attach(name());
        part->selectAsUnit = 0;
        m_partNames[i] = part->ref();
        addChild(part->name());
        setChange(ClothChanged | PolesChanged);
    }
}

void FlagCluster::updateParts()
{
    adoptParts();
    const int changes = changeFlags() & AnyFlagChange;
    clearChange(AnyFlagChange); // first: the simulation asks for placements
    if (changes & (ClothChanged | PolesChanged))
        movePivot(), placeParts(), dressParts();
    if (changes & (ClothChanged | RestartCloth)) {
        m_sim.reset();
        simulate();
    }
    showCloth();
}

// Where the poles stand and the cloth hangs, by lockEdge: in steps of half the cloth and a pole's radius.
struct FlagLayout {
    int clothX, clothY;
    int poleCount;
    struct {
        int x, y;
        bool level; // its top is at the right
    } poles[4];
};
static constexpr FlagLayout layouts[] = {
    {},
    {0, 0, 0, {}},
    {1, 0, 1, {{0, 0, false}}},
    {-1, 0, 1, {{0, 0, false}}},
    {0, -1, 1, {{0, 0, true}}},
    {0, 1, 1, {{0, 0, true}}},
    {0, 0, 2, {{-1, 0, false}, {1, 0, false}}},
    {0, 0, 2, {{0, 1, true}, {0, -1, true}}},
    {0, 0, 4, {{-1, 0, false}, {1, 0, false}, {0, 1, true}, {0, -1, true}}},
};

static void shapePart(ObjectP& part, int kind, const Vec3& size, const Vec3& place, bool level)
{
    part.setPrimitiveType(kind);
    part.setPrimVal1(size.x);
    part.setPrimVal2(size.y);
    part.setPrimVal3(size.z);
    Transform placement;
    placement.setTranslation(place);
    placement.setRotation({0, 0, level ? -90.0 : 0.0});
    part.transform() = placement;
}

void FlagCluster::placeParts()
{
    const FlagUnit unit = m_unit.usable();
    const FlagLayout& layout = layouts[unit.lockEdge];
    const bool hasPoles = unit.showFlagpole && unit.flagpoleLength > 0 && unit.flagpoleRadius > 0;
    const int poleCount = hasPoles ? layout.poleCount : 0;
    const double radius = hasPoles ? unit.flagpoleRadius : 0, length = unit.flagpoleLength;
    const auto placeAt = [&](int x, int y) {
        return Vec3(x * (unit.width / 2 + radius), y * (unit.height / 2 + radius), 0);
    };

    ObjectP& cloth = *part(Cloth);
    shapePart(cloth, PrimitivePlane, {unit.width, unit.height, unit.width},
              placeAt(layout.clothX, layout.clothY) + unit.flagNudge, false);
    cloth.setMeshType(unit.meshType);
    cloth.setGrid(unit.nu - 1, unit.nv - 1);

    for (int i = 0; i < FirstCap - FirstPole; i++) {
        const auto& pole = layout.poles[i];
        shapePart(*part(FirstPole + i), i < poleCount ? PrimitiveCylinder : PrimitiveNull, {radius, length, radius},
                  placeAt(pole.x, pole.y), pole.level);
    }
    for (int i = 0; i < PartCount - FirstCap; i++) { // at the top and the bottom of the first two poles
        const auto& pole = layout.poles[i / 2];
        const bool top = i % 2 == 0;
        const int style = top ? unit.flagpoleTopCapStyle : unit.flagpoleBottomCapStyle;
        const double size = radius * (top ? unit.flagpoleTopCapScale : unit.flagpoleBottomCapScale);
        const double end = top ? length / 2 : -length / 2, side = style == FlagUnit::CubeCap ? 2 * size : size;
        const bool isThere = i / 2 < poleCount && unit.showFlagpoleCap && style != FlagUnit::NoCap && size > 0;
        shapePart(*part(FirstCap + i),
                  !isThere                     ? PrimitiveNull
                  : style == FlagUnit::CubeCap ? PrimitiveCube
                                               : PrimitiveSphere,
                  {side, side, side}, placeAt(pole.x, pole.y) + (pole.level ? Vec3(end, 0, 0) : Vec3(0, end, 0)),
                  pole.level);
    }
}

// The parts wear what the flag is set to.
void FlagCluster::dressParts()
{
    for (int i = 0; i < PartCount; i++) {
        ObjectP& part = *this->part(i);
        for (bool front : {true, false})
            for (int slot = 0; slot < part.materialCount(front); slot++)
                part.setMaterialByName(slot, materialRef(partOf(&part, 0), front)->name(), front);
        part.opacity = opacity;
        part.setHardShadingAngle(i == Cloth ? -1 : hardShadingAngle, false);
        if (i != Cloth) {
            part.setSmoothnessPreview(smoothnessPreview);
            part.setSmoothnessRender(smoothnessRender);
        }
    }
}

void FlagCluster::setMaterialByName(int slot, const char* name, bool front)
{
    ObjectC::setMaterialByName(slot, name, front);
    setChange(PolesChanged);
}

void FlagCluster::resetMaterials()
{
    ObjectC::resetMaterials();
    setChange(PolesChanged);
}

// The matrix of everything stays: only the point to turn about changes.
void FlagCluster::movePivot()
{
    const Vec3 pivot = Vec3() - m_unit.pivotOffset();
    if (transform().origin() == pivot)
        return;
    const Matrix4 held = transform().matrix();
    transform().setOrigin(pivot);
    transform().setMatrix(held);
}

// ---- The cloth

void FlagCluster::setTime(double frame, bool simulate)
{
    m_frame = frame;
    if (!simulate)
        return;
    updateParts();
    this->simulate();
    showCloth();
    setChange(BoundsChanged);
}

void FlagCluster::simulate()
{
    if (!renderHost().simulationOn())
        return;
    if (!m_sim)
        m_sim = std::make_unique<ClothSim>(m_unit);
    const AnimGlobals& time = *scene()->animGlobals();
    m_sim->showFrame(m_frame.value_or(time.currFrame()), time.frameStart(),
                     [this](int frame) { return forcesAt(frame); });
    m_shownStamp = 0;
}

// Where the cloth's middle is in the world.
Matrix4 FlagCluster::clothMatrix(int frame)
{
    Matrix4 own = transform().matrix();
    for (int i = 0; i < scene()->trackCount(); i++)
        if (Placement placement; scene()->trackAt(i)->placementAt(frame, this, placement))
            own = placement.transform().matrix();
    return part(Cloth)->transform().matrix() * own * parent()->worldMatrix();
}

ClothForces FlagCluster::forcesAt(int frame)
{
    RenderHost& host = renderHost();
    ClothForces forces;
    forces.framesPerSecond = scene()->animGlobals()->framesPerSecond();
    forces.windSpeed = host.windSpeedAt(frame);
    forces.windAngle = host.windDirAngle();
    forces.windElevation = host.windDirElevation();
    forces.gravity = host.gravity();

    Matrix4 world = clothMatrix(frame);
    transposeMatrix(forces.toCloth,
                    Matrix4().setFrame({}, unit(world.axis(0)), unit(world.axis(1)), unit(world.axis(2))));
    if (!world.invert()) // else it is flattened
        forces.carry = clothMatrix(frame - 1) * world;
    return forces;
}

// Moves the vertices of the cloth's mesh to where the simulation has them, also when the mesh was made anew meanwhile.
void FlagCluster::showCloth()
{
    OutputPort* port = part(Cloth)->findPort("PreviewPrimitive");
    auto* mesh = static_cast<PackedObjDB*>(port->get());
    if (!m_sim || port->changeStamp() == m_shownStamp)
        return;
    m_sim->writeTo(*mesh);
    port->touch();
    m_shownStamp = port->changeStamp();
}

bool FlagCluster::needsRebuild(int quality)
{
    return testChange(AnyFlagChange) || ObjectC::needsRebuild(quality) ||
           (m_sim && part(Cloth) && part(Cloth)->findPort("PreviewPrimitive")->changeStamp() != m_shownStamp);
}

int FlagCluster::rebuild(int quality)
{
    updateParts();
    return ObjectC::rebuild(quality);
}

// ---- Text

int FlagCluster::write(CommandIO& io)
{
    movePivot();
    const int result = ObjectC::write(io);
    return result | m_unit.writeBlock(io);
}

Registry& FlagCluster::keywordTable()
{
    const CommandHandler readUnit = [](CommandIO& io, CommandEnabler& flag) {
        return static_cast<FlagCluster&>(flag).m_unit.openBlock(io);
    };
    const CommandHandler readEnd = [](CommandIO& io, CommandEnabler& object) {
        auto& flag = static_cast<FlagCluster&>(object);
        const Vec3 pivot = Vec3() - flag.m_transform.origin();
        flag.m_unit.setPivotOffset(pivot.x, pivot.y, pivot.z);
        flag.clusterType = ClusterFlag;
        flag.setChange(AnyFlagChange);
        return endBlock(io, object);
    };
    static Registry& table = newKeywordTable(addCompoundKeywords, {{"begin", readUnit}, {"end", readEnd}});
    return table;
}
