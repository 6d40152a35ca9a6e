#include "panels/object_settings.h"

#include "anim/flag_cluster.h"
#include "anim/placement.h"
#include "document/app.h"
#include "document/object_manager.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "document/vector_objects.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "panels/bevel_menus.h"
#include "panels/wholes.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "swatches/object_style_manager.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

static VolmoObjectManager& manager()
{
    return *getApp()->objectManager;
}

// ---- Makers of settings. `unit` is what the control shows for 1.

template <class T, auto getter, auto setter, int unit = 1>
static constexpr Setting<T> setting(int id)
{
    return {id, [](T& t) { return double((t.*getter)()) * unit; }, [](T& t, double v) { (t.*setter)(v / unit); }};
}

// ---- Any object

using Axis = double Vec3::*;
using Getter = const Vec3& (Transform::*)() const;

template <auto getter, auto setter, Axis axis>
static constexpr Setting<Object> placement(int id)
{
    return {id, [](Object& object) { return (object.transform().*getter)().*axis; },
            [](Object& object, double value) {
                Vec3 all = (object.transform().*getter)();
                all.*axis = value;
                (object.transform().*setter)(all);
            }};
}

// Nothing vanishes, and -100 % mirrors.
template <Axis axis>
static constexpr Setting<Object> scale(int id)
{
    return {id, [](Object& object) { return object.transform().scale().*axis * 100; },
            [](Object& object, double percent) {
                Vec3 all = object.transform().scale();
                all.*axis = std::copysign(std::clamp(std::abs(percent), 0.1, 10000.), percent) / 100;
                object.transform().setScale(all);
            }};
}

static const Setting<Object> placementSettings[] = {
    placement<&Transform::translation, &Transform::setTranslation, &Vec3::x>(Position),
    placement<&Transform::translation, &Transform::setTranslation, &Vec3::y>(Position + 1),
    placement<&Transform::translation, &Transform::setTranslation, &Vec3::z>(Position + 2),
    placement<&Transform::rotation, &Transform::setRotation, &Vec3::x>(Rotation),
    placement<&Transform::rotation, &Transform::setRotation, &Vec3::y>(Rotation + 1),
    placement<&Transform::rotation, &Transform::setRotation, &Vec3::z>(Rotation + 2),
    scale<&Vec3::x>(Scale),
    scale<&Vec3::y>(Scale + 1),
    scale<&Vec3::z>(Scale + 2),
};

static const Setting<Object> objectSettings[] = {
    {HardAngle, [](Object& object) { return std::max(object.hardShadingAngle, 0.); },
     [](Object& object, double angle) { object.setHardShadingAngle(angle > 0 ? angle : -1, true); }},
    {PreviewSmoothness, [](Object& object) { return object.smoothnessPreview; },
     [](Object& object, double value) { object.setSmoothnessPreview(value); }},
    {FinalSmoothness, [](Object& object) { return object.smoothnessRender; },
     [](Object& object, double value) { object.setSmoothnessRender(value); }},
};

// ---- Extruded objects

using Tiles = std::array<double, 3>; // width, height, length along edges

static Tiles meshing(const ObjectX& object, bool best)
{
    Tiles tiles;
    if (best)
        object.bestMeshing(tiles[0], tiles[1], tiles[2]);
    else
        object.draftMeshing(tiles[0], tiles[1], tiles[2]);
    return tiles;
}

template <size_t i, bool best>
static constexpr Setting<ObjectX> tile(int id)
{
    return {id, [](ObjectX& object) { return meshing(object, best)[i]; },
            [](ObjectX& object, double value) {
                Tiles tiles = meshing(object, best);
                tiles[i] = value;
                if (best) {
                    object.setBestTileResolution(tiles[0], tiles[1]);
                    object.setBestEdgeMeshing(tiles[2]);
                } else {
                    object.setDraftTileResolution(tiles[0], tiles[1]);
                    object.setDraftEdgeMeshing(tiles[2]);
                }
            }};
}

static const Setting<ObjectX> extrudedSettings[] = {
    setting<ObjectX, &ObjectX::meshingOn, &ObjectX::setMeshingOn>(Meshing),
    tile<0, false>(DraftMeshing),
    tile<1, false>(DraftMeshing + 1),
    tile<2, false>(DraftMeshing + 2),
    tile<0, true>(BestMeshing),
    tile<1, true>(BestMeshing + 1),
    tile<2, true>(BestMeshing + 2),
};

// ---- Their styles

using Style = ObjectXStyle;

template <int part>
static constexpr Setting<Style> partSetting(int id)
{
    return {id, [](Style& style) { return double(style.hasPart(part)); },
            [](Style& style, double on) {
                style.setPartEnabled(on, part);
                getApp()->objectStyleManager->markNeedsUpdate(style.name());
            }};
}

template <auto getter, auto setter>
static constexpr Setting<Style> bevelSetting(int id)
{
    return {id, [](Style& style) { return double(bevelItem((style.*getter)())); },
            [](Style& style, double item) {
                if (const Profile* profile = bevelOfItem(*style.scene(), int(item)))
                    (style.*setter)(profile->name());
            }};
}

static const Setting<Style> styleSettings[] = {
    bevelSetting<&Style::perimProfile, &Style::setPerimProfile>(OutsideBevel),
    setting<Style, &Style::perimXScale, &Style::setPerimXScale, 100>(OutsideScale),
    setting<Style, &Style::frontFaceOffset, &Style::setFrontFaceOffset>(EdgeOffset),
    setting<Style, &Style::trackProfile, &Style::setTrackProfile>(SameProfile),
    bevelSetting<&Style::holeProfile, &Style::setHoleProfile>(HoleBevel),
    setting<Style, &Style::trackProperties, &Style::setTrackProperties>(SameMaterials),
    setting<Style, &Style::trackXScale, &Style::setTrackXScale>(SameScale),
    setting<Style, &Style::holeXScale, &Style::setHoleXScale, 100>(HoleScale),
    {Depth, [](Style& style) { return style.depth(); },
     [](Style& style, double value) { style.setDepth(std::abs(value)); }}, // below 0 it would be inside out
    setting<Style, &Style::spikeAngle, &Style::setSpikeAngle>(SpikeLimit),
    partSetting<FrontPart>(FrontFaces),
    partSetting<BackPart>(BackFaces),
    partSetting<PerimeterPart>(OutsideBevels),
    partSetting<HolePart>(HoleBevels),
};

static void showStyle(Controls& controls, Style& style)
{
    controls.fill(style, styleSettings);
    for (const auto& [id, profile] : {std::pair(OutsideBevel, style.perimProfile()), {HoleBevel, style.holeProfile()}})
        controls.find<qvMenu>(id)->setFixedCaption(bevelCaption(profile).c_str(), bevelItem(profile) > 0);
    controls.enable(HoleBevel, !style.trackProfile());
    controls.enable(SameMaterials, style.trackProfile());
    controls.enable(HoleScale, !style.trackXScale());
}

// ---- Layer cycling. The number of frames is that of the program's clock, so it belongs to no undo step.

static const Setting<ProfileM> cycleSettings[] = {
    setting<ProfileM, &ProfileM::startFrame, &ProfileM::setStartFrame>(StartFrame),
    {ShowBefore, [](ProfileM& cycle) { return double(cycle.showBeforeStart); },
     [](ProfileM& cycle, double on) { cycle.showBeforeStart = on != 0; }},
    setting<ProfileM, &ProfileM::changeCounter, &ProfileM::setChangeCounter>(ChangeEvery),
    {Sequence, [](ProfileM& cycle) { return double(cycle.cycleOption); },
     [](ProfileM& cycle, double option) { cycle.cycleOption = int(option); }},
    setting<ProfileM, &ProfileM::randomSeed, &ProfileM::setRandomSeed>(RandomSeed),
};

static const Setting<int> clockSettings[] = {
    {TotalFrames, [](int& count) { return double(count); },
     [](int&, double count) { setProfileSequenceFrameCount(int(count)); }},
};

// ---- Primitives

namespace
{

struct PrimitiveLook {
    const char* sizes[3]; // null: hidden
    double thirdMaximum;
    struct {
        std::string_view text;
        int index = -1; // none
    } faces[6];
};

// By kind, from the sphere on
const PrimitiveLook primitiveLooks[] = {
    {{"Radius"}, 1000, {}},
    {{"Width", "Height"}, 1000, {}},
    {{"Width", "Height", "Depth"},
     1000,
     {{"Front", 0}, {"Back", 3}, {"Top", 1}, {"Bottom", 4}, {"Right", 5}, {"Left", 2}}},
    {{"Radius", "Height"}, 1000, {{"Sides", 0}, {"Top", 1}, {"Bottom", 2}}},
    {{"Radius", "Height"}, 1000, {{"Sides", 0}, {"Bottom", 1}}},
    {{"Width", "Depth", "Radius"}, 100, {}},
    {{"Width", "Height"}, 1000, {{"Right", 0}, {"Left", 1}, {"Back", 2}, {"Bottom", 3}}},
    {{"Width", "Height"}, 1000, {{"Front", 0}, {"Back", 1}, {"Right", 2}, {"Left", 3}, {"Bottom", 4}}},
};

// One size after a change of kind: a share of one of the old ones, or (0) what it was.
struct Share {
    int of = 0;
    double factor = 1;
};
using Shares = std::array<Share, 3>;

// Kinds that convert alike: sphere, plane, cube, cylinder with cone, torus, pyramids. New kind, then old kind.
constexpr int family[] = {-1, 0, 1, 2, 3, 3, 4, 5, 5};
constexpr Share half{1, 0.5}, same{1, 1}, twice{1, 2}, eighth{1, 0.125}, quarter{1, 0.25};
constexpr Shares conversions[6][6] = {
    {{}, {half}, {half}, {}, {}, {half}},
    {{twice, twice}, {}, {}, {twice}, {twice, Share{2, 2}}, {}},
    {{twice, twice, twice},
     {Share{}, Share{}, same},
     {},
     {twice, Share{}, twice},
     {twice, twice, Share{2, 2}},
     {Share{}, Share{}, same}},
    {{Share{}, twice}, {half}, {Share{3, 0.5}}, {}, {same, twice}, {half}},
    {{same, same, quarter},
     {half, Share{2, 0.5}, eighth},
     {half, Share{3, 0.5}, eighth},
     {same, same, quarter},
     {},
     {half, half, eighth}},
    {{twice, twice}, {}, {}, {twice, twice}, {twice, twice}, {}},
};

bool isPrimitive(const ObjectP& object)
{
    return object.primitiveType() >= PrimitiveSphere && object.primitiveType() <= PrimitivePyramid4;
}

void changed(ObjectP& object)
{
    object.validatePrimValues();
    object.setChange(Object::NeedsRebuild);
}

void setSize(ObjectP& object, int i, double value)
{
    i == 0 ? object.setPrimVal1(value) : i == 1 ? object.setPrimVal2(value) : object.setPrimVal3(value);
}

double size(const ObjectP& object, int i)
{
    return i == 0 ? object.primVal1() : i == 1 ? object.primVal2() : object.primVal3();
}

void changeKind(ObjectP& object, double kind)
{
    const double old[] = {size(object, 0), size(object, 1), size(object, 2)}; // setters may even them out
    const Shares& shares = conversions[family[int(kind)]][family[object.primitiveType()]];
    object.setPrimitiveType(int(kind));
    for (int i = 0; i < 3; i++)
        setSize(object, i, shares[size_t(i)].of ? old[shares[size_t(i)].of - 1] * shares[size_t(i)].factor : old[i]);
    changed(object);
}

template <int i>
constexpr Setting<ObjectP> sizeSetting()
{
    return {PrimitiveSize + i, [](ObjectP& object) { return size(object, i); },
            [](ObjectP& object, double value) {
                setSize(object, i, std::abs(value)); // below 0 it would be inside out
                changed(object);
            }};
}

const PrimitiveLook& lookOf(const ObjectP& object)
{
    return primitiveLooks[object.primitiveType() - 1];
}

// The boxes name the faces of the current object. Others that are selected, too, have these in another order, or not at
// all.
int faceIndex(const ObjectP& object, int box)
{
    const auto* current = dynamic_cast<const ObjectP*>(manager().currentObject());
    const std::string_view name = lookOf(current && isPrimitive(*current) ? *current : object).faces[box].text;
    for (const auto& face : lookOf(object).faces)
        if (face.text == name)
            return face.index;
    return -1;
}

template <int box>
constexpr Setting<ObjectP> faceSetting()
{
    return {PrimitiveFace + box, [](ObjectP& object) { return double(object.faceOn(faceIndex(object, box))); },
            [](ObjectP& object, double on) {
                object.setFaceOn(faceIndex(object, box), on);
                changed(object);
            }};
}

const Setting<ObjectP> primitiveSettings[] = {
    {PrimitiveMenu, [](ObjectP& object) { return double(object.primitiveType()); }, changeKind},
    sizeSetting<0>(),
    sizeSetting<1>(),
    sizeSetting<2>(),
    faceSetting<0>(),
    faceSetting<1>(),
    faceSetting<2>(),
    faceSetting<3>(),
    faceSetting<4>(),
    faceSetting<5>(),
};

void showPrimitive(Controls& controls, ObjectP& object)
{
    const PrimitiveLook& look = lookOf(object);
    for (int i = 0; i < 3; i++) {
        controls.setVisible(PrimitiveSize + i, look.sizes[i]);
        if (look.sizes[i])
            controls.showText(PrimitiveSize + i, look.sizes[i]);
    }
    controls.find<qvSlider>(PrimitiveSize + 2)->setMaximum(look.thirdMaximum);
    for (int i = 0; i < 6; i++) {
        const std::string_view text = look.faces[i].text;
        controls.setVisible(PrimitiveFace + i, !text.empty());
        if (!text.empty())
            controls.showText(PrimitiveFace + i, text.data());
    }
    controls.fill(object, primitiveSettings);
}

// ---- Flags

// What must be made anew after a change
constexpr int cloth = FlagCluster::ClothChanged, poles = FlagCluster::PolesChanged,
              again = cloth | int(Object::SimulateAgain);

template <auto field, int changes, int unit = 1>
constexpr Setting<FlagCluster> flag(int id)
{
    return {id, [](FlagCluster& flag) { return double(flag.flagUnit().*field) * unit; },
            [](FlagCluster& flag, double value) {
                auto& stored = flag.flagUnit().*field;
                stored = static_cast<std::remove_reference_t<decltype(stored)>>(value / unit);
                flag.setChange(changes);
            }};
}

template <Axis axis>
constexpr Setting<FlagCluster> nudge(int id)
{
    return {id, [](FlagCluster& flag) { return flag.flagUnit().flagNudge.*axis; },
            [](FlagCluster& flag, double value) {
                flag.flagUnit().flagNudge.*axis = value;
                flag.setChange(again);
            }};
}

// The cloth and the point to turn about, moved along the pole to where a flag hangs by its edge
void hang(FlagUnit& unit, double nudge)
{
    const bool isAtSide = unit.lockEdge == FlagUnit::LockLeft || unit.lockEdge == FlagUnit::LockRight ||
                          unit.lockEdge == FlagUnit::LockLeftRight;
    unit.flagNudge = {0, isAtSide ? nudge : 0, 0};
    unit.setPivotOffset(0, isAtSide ? unit.flagpoleLength / 2 : 0, 0);
}

const Setting<FlagCluster> flagSettings[] = {
    flag<&FlagUnit::width, cloth>(FlagWidth),
    flag<&FlagUnit::height, cloth>(FlagHeight),
    flag<&FlagUnit::meshType, cloth>(MeshDirection),
    flag<&FlagUnit::nu, cloth>(HorizontalMeshes),
    flag<&FlagUnit::nv, cloth>(VerticalMeshes),
    {LockEdges, [](FlagCluster& flag) { return double(flag.flagUnit().lockEdge); },
     [](FlagCluster& flag, double edge) {
         FlagUnit& unit = flag.flagUnit();
         unit.lockEdge = int(edge);
         hang(unit, std::max(0.48 * unit.flagpoleLength - unit.height / 2, 0.)); // as high up as a new flag
         flag.setChange(cloth | poles);
     }},
    flag<&FlagUnit::lockPoints, cloth | poles>(LockPoints),
    nudge<&Vec3::x>(FlagNudge),
    nudge<&Vec3::y>(FlagNudge + 1),
    nudge<&Vec3::z>(FlagNudge + 2),
    flag<&FlagUnit::showFlagpole, poles>(ShowPole),
    flag<&FlagUnit::flagpoleLength, poles>(PoleLength),
    flag<&FlagUnit::flagpoleRadius, poles>(PoleRadius),
    {PivotOffset, [](FlagCluster& flag) { return flag.flagUnit().pivotOffset().y; },
     [](FlagCluster& flag, double value) {
         flag.flagUnit().setPivotOffset(0, value, 0);
         flag.setChange(poles);
     }},
    flag<&FlagUnit::showFlagpoleCap, poles>(ShowCaps),
    flag<&FlagUnit::flagpoleTopCapStyle, poles>(TopCap),
    flag<&FlagUnit::flagpoleTopCapScale, poles, 100>(TopCapScale),
    flag<&FlagUnit::flagpoleBottomCapStyle, poles>(BottomCap),
    flag<&FlagUnit::flagpoleBottomCapScale, poles, 100>(BottomCapScale),
    flag<&FlagUnit::stretch, cloth>(ClothStretch),
    flag<&FlagUnit::bend, cloth>(ClothBend),
    flag<&FlagUnit::shear, cloth>(ClothShear),
    flag<&FlagUnit::mass, cloth>(ClothWeight),
    flag<&FlagUnit::accuracySteps, cloth>(ClothConform),
    flag<&FlagUnit::airFriction, cloth>(AirFriction),
    {PreRoll, [](FlagCluster& flag) { return flag.flagUnit().preRollTime; },
     [](FlagCluster& flag, double seconds) {
         FlagUnit& unit = flag.flagUnit();
         unit.preRollTime = seconds;
         unit.preRollFrames = int(seconds * unit.frameRate);
         flag.setChange(again);
     }},
    flag<&FlagUnit::sloMo, again, 100>(SlowMotion),
    flag<&FlagUnit::windVariation, again>(WindVariation),
    flag<&FlagUnit::useLocalForces, again>(RelativeForces),
    {SelfCollision, [](FlagCluster& flag) { return double(flag.flagUnit().selfCollision != 1); },
     [](FlagCluster& flag, double on) {
         flag.flagUnit().selfCollision = on ? 2 : 1;
         flag.setChange(again);
     }},
};

void fitToPole(FlagCluster& flag, int sizeItem)
{
    FlagUnit& unit = flag.flagUnit();
    double width = int(unit.width), height = int(unit.height);
    Vec3 nudge;
    quickSizeFlag(sizeItem, unit.lockEdge, width, height, unit.flagpoleLength, unit.flagpoleRadius, nudge);
    unit.width = int(width);
    unit.height = int(height);
    hang(unit, nudge.y);
    flag.setChange(again | poles);
}

void takeClothPreset(FlagCluster& flag, int item)
{
    static constexpr struct {
        double bend, shear;
        int conform;
    } presets[] = {{1, 1, 7}, {20, 1, 7}, {20, 20, 7}, {1, 50, 2}};
    const auto& preset = presets[std::clamp(item, 1, 4) - 1];
    FlagUnit& unit = flag.flagUnit();
    unit.stretch = 1;
    unit.bend = preset.bend;
    unit.shear = preset.shear;
    unit.mass = 1;
    unit.accuracySteps = preset.conform;
    unit.airFriction = 5;
    flag.setChange(cloth);
}

}

// ---- All of an object

void showPlacement(Controls& controls, Object& object)
{
    controls.fill(object, placementSettings);
}

static void showHardAngle(Controls& controls, Object& object)
{
    const auto* solid = dynamic_cast<const ObjectP*>(&object);
    if (object.hardShadingAngle < 0)
        controls.showText(HardAngle, solid && isPrimitive(*solid) ? "AUTO" : "FILE");
}

void showObjectSettings(Controls& controls, Object& object)
{
    showPlacement(controls, object);
    controls.fill(object, objectSettings);
    showHardAngle(controls, object);
    if (auto* extruded = dynamic_cast<ObjectX*>(&object)) {
        controls.fill(*extruded, extrudedSettings);
        if (Style* style = extruded->style())
            showStyle(controls, *style);
        if (auto* cycle = dynamic_cast<ProfileM*>(extruded->profile())) {
            controls.fill(*cycle, cycleSettings);
            controls.fill(sequenceFrameCount, clockSettings);
        }
    }
    if (auto* solid = dynamic_cast<ObjectP*>(&object); solid && isPrimitive(*solid))
        showPrimitive(controls, *solid);
    if (auto* cloth = dynamic_cast<FlagCluster*>(&object))
        controls.fill(*cloth, flagSettings);
}

// ---- Commands

template <class T>
static std::vector<T*> selected()
{
    Array<Object*> objects;
    manager().selectedObjects(objects);
    std::vector<T*> found;
    for (Object* object : objects)
        if (T* fitting = dynamic_cast<T*>(object))
            found.push_back(fitting);
    return found;
}

static std::vector<Style*> selectedStyles()
{
    Array<Style*> styles;
    manager().selectedStyles(styles);
    return {styles.begin(), styles.end()};
}

static std::vector<ProfileM*> selectedSequences()
{
    std::vector<ProfileM*> found;
    for (const ObjectX* object : selected<ObjectX>())
        if (auto* cycle = dynamic_cast<ProfileM*>(object->profile()))
            found.push_back(cycle);
    return found;
}

static void showCurrentTime()
{
    VolmoTrackManager& tracks = *getApp()->trackManager;
    tracks.setCurrentTime(tracks.currentFrame());
}

// The poses of the tracks take the new places. Between poses the user is told that they can't, and nothing moves.
static void keepPlacement()
{
    getApp()->trackManager->checkEditAtPose(false, true, false, nullptr, nullptr, true);
    forgetStepWithoutMove(*currentScene());
}

// The button below three fields
static Edit resetAxes(Vec3 Placement::*part)
{
    bool recorded = false;
    for (Object* object : selected<Object>()) {
        Placement place(object->transform());
        const Vec3 first = manager().firstPlacement(*object).*part;
        if (place.*part == first)
            continue;
        if (!recorded)
            manager().recordPlacementUndo();
        recorded = true;
        place.*part = first;
        object->transform() = place.transform();
    }
    return recorded ? Edit::Done : Edit::None;
}

static Edit applyToFlags(void (*change)(FlagCluster&, int), int item)
{
    const std::vector<FlagCluster*> flags = selected<FlagCluster>();
    if (flags.empty())
        return Edit::None;
    manager().recordSelectionUndo();
    for (FlagCluster* flag : flags)
        change(*flag, item);
    return Edit::Done;
}

// A logo and what gets one height with it stay a hair apart, or one would be seen through the other here and there.
static void keepStacked(const std::vector<Object*>& objects, const std::vector<Transform>& before)
{
    constexpr double hair = 0.15; // few logos are higher when they are opened
    const Setting<Object>& height = placementSettings[2];
    for (size_t i = 1; i < objects.size(); i++) {
        const double way = before[i].translation().z - before[0].translation().z;
        if (isLogoShape(*objects[0]) || isLogoShape(*objects[i]))
            height.set(*objects[i], height.get(*objects[0]) + std::clamp(way, -hair, hair));
    }
    if (!height.get(*objects[0]))
        for (Object* object : objects)
            settleInLogo({&object, 1});
}

static Edit applyPlacement(Controls& controls, const qvEvent& event)
{
    const std::vector<Object*> objects = selected<Object>();
    const int id = event.controlId;
    Vec3 Placement::*const part = id <= ResetPosition   ? &Placement::translation
                                  : id <= ResetRotation ? &Placement::rotation
                                                        : &Placement::scale;
    const bool isReset = id == ResetPosition || id == ResetRotation || id == ResetScale;
    std::vector<Transform> before;
    for (Object* object : objects)
        before.push_back(object->transform());
    const auto record = [] { manager().recordPlacementUndo(); };
    const Edit edit = isReset ? resetAxes(part) : controls.apply(event, placementSettings, objects, record);
    if (edit == Edit::None)
        return edit;
    if (id == Position + 2)
        keepStacked(objects, before);
    constexpr Axis axes[] = {&Vec3::x, &Vec3::y, &Vec3::z};
    keepWholes(objects, before, part, isReset, controls.isEntered(event) ? axes[(id - Position) % 4] : nullptr);
    if (edit == Edit::Done)
        keepPlacement();
    return edit;
}

static Edit applyToStyles(Controls& controls, const qvEvent& event)
{
    const std::vector<Style*> styles = selectedStyles();
    const Edit edit = controls.apply(event, styleSettings, styles, [] { manager().recordStylesUndo(); });
    if (edit == Edit::Live && event.controlId == OutsideScale)
        controls.show(HoleScale, styles[0]->holeXScale() * 100); // it may follow
    return edit;
}

static Edit applyToSequences(Controls& controls, const qvEvent& event)
{
    const auto record = [] {
        Array<SceneMember*> members;
        for (ObjectX* object : selected<ObjectX>())
            members.append(object);
        recordUndoChange(members, false);
    };
    const Edit edit = event.controlId == TotalFrames
                          ? controls.apply(event, clockSettings, std::vector{&sequenceFrameCount}, [] {})
                          : controls.apply(event, cycleSettings, selectedSequences(), record);
    if (edit == Edit::Done)
        showCurrentTime();
    return edit;
}

Edit applyObjectCommand(Controls& controls, const qvEvent& event)
{
    const auto record = [] { manager().recordSelectionUndo(); };
    const int id = event.controlId;
    if (id >= Position && id <= ResetScale)
        return applyPlacement(controls, event);
    if (id >= OutsideBevel && id <= HoleBevels)
        return applyToStyles(controls, event);
    if (id >= StartFrame && id <= RandomSeed)
        return applyToSequences(controls, event);
    if (id == QuickSize)
        return applyToFlags(fitToPole, int(event.value));
    if (id == ClothPresets)
        return applyToFlags(takeClothPreset, int(event.value));
    if (id >= FlagWidth)
        return controls.apply(event, flagSettings, selected<FlagCluster>(), record);
    if (id >= PrimitiveMenu) {
        std::vector<ObjectP*> solids = selected<ObjectP>();
        std::erase_if(solids, [](const ObjectP* solid) { return !isPrimitive(*solid); });
        return controls.apply(event, primitiveSettings, solids, record);
    }
    if (id >= Meshing && id < PreviewSmoothness)
        return controls.apply(event, extrudedSettings, selected<ObjectX>(), record);
    const std::vector<Object*> objects = selected<Object>();
    const Edit edit = controls.apply(event, objectSettings, objects, record);
    if (id == HardAngle && !objects.empty())
        showHardAngle(controls, *objects[0]);
    return edit;
}
