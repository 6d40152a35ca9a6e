// The user's edits of the selected objects: groups, placement, materials and styles. Each records its undo step first.
#include "document/object_manager.h"

#include "anim/anim_track.h"
#include "core/errors.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/member_names.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "document/undo.h"
#include "document/vector_objects.h"
#include "modeling/extruded_object.h"
#include "modeling/outline_profiles.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "swatches/object_style_manager.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

// The selected objects, or the one given
static Array<Object*> selection(Object* only = nullptr)
{
    Array<Object*> objects;
    if (only)
        objects.append(only);
    else
        getApp()->objectManager->selectedObjects(objects);
    return objects;
}

template <class T>
static Array<SceneMember*> asMembers(const Array<T*>& list)
{
    Array<SceneMember*> members;
    for (T* member : list)
        if (members.indexOf(member) < 0)
            members.append(member);
    return members;
}

// ---- Groups

int VolmoObjectManager::currentGroupNumber() const
{
    const Object* object = currentObject();
    return object ? object->groupNumber() : 0;
}

void VolmoObjectManager::putIntoGroup(int n, Object* object, bool recordUndo, bool keepPivot)
{
    const Array<Object*> objects = selection(object);
    char name[256];
    groupTagName(n, name);
    SceneMember* member = objects.count() ? objects[0]->scene()->findMember(name) : nullptr;
    if (!member)
        return;
    auto* group = dynamic_cast<Group*>(member);
    if (!group)
        throw eVolmoError{208};

    const bool movesPivot = !group->childCount() && !keepPivot;
    if (recordUndo) {
        Array<SceneMember*> members = asMembers(objects);
        members.append(group);
        recordUndoRegroup(members);
    }
    for (Object* moved : objects)
        moved->setParent(group->ref());
    if (movesPivot)
        centreGroupPivot(group, false);
    // The tracks see where the objects went, before the group moves on with them.
    for (SceneMember* track : group->scene()->members(AnimTrackMember))
        static_cast<AnimTrack*>(track)->updateHomes();
}

// ---- Placement

void VolmoObjectManager::centerSelection(bool flat)
{
    const Array<Object*> objects = selection();
    if (!objects.count())
        return;
    Array<DAGNode*> nodes;
    for (Object* object : objects)
        nodes.append(object);
    recordUndoChange(withTracks(*currentScene(), asMembers(objects)), true);
    centreMembersAtOrigin(nodes, flat);
    settleInLogo({objects.begin(), objects.end()});
}

// The parts of a vector that an edit changes
struct Axes {
    bool x, y, z;

    Axes(const Vec3& old, const Vec3& wanted)
        : x(differ(old.x, wanted.x)), y(differ(old.y, wanted.y)), z(differ(old.z, wanted.z))
    {
    }
    explicit operator bool() const { return x || y || z; }
    Vec3 merge(const Vec3& old, const Vec3& wanted) const
    {
        return {x ? wanted.x : old.x, y ? wanted.y : old.y, z ? wanted.z : old.z};
    }
    static bool differ(double a, double b) { return std::abs(a - b) > 0.001; }
};

void VolmoObjectManager::applyTransformToSelection(const Transform& wanted, Object* object)
{
    const Array<Object*> objects = selection(object);
    if (!objects.count())
        return;
    const Transform& shown = objects[0]->transform();
    const Axes position(worldPivot(*objects[0]), wanted.translation());
    const Axes rotation(shown.rotation(), wanted.rotation()), scale(shown.scale(), wanted.scale());
    if (!position && !rotation && !scale)
        return;
    recordUndoChange(withTracks(*currentScene(), asMembers(objects)), true);
    for (Object* changed : objects) {
        Transform& transform = changed->transform();
        if (position)
            movePivotTo(*changed, position.merge(worldPivot(*changed), wanted.translation()));
        if (rotation)
            transform.setRotation(rotation.merge(transform.rotation(), wanted.rotation()));
        if (scale)
            transform.setScale(scale.merge(transform.scale(), wanted.scale()));
    }
}

// Drawings and the parts of models don't begin at the origin.
Placement VolmoObjectManager::firstPlacement(Object& object)
{
    AnimTrack* track = getApp()->trackManager->trackOfObject(&object);
    const AnimTrack::Home* home = track ? track->home(object.ref()) : nullptr;
    Placement first = home ? home->placement : Placement();
    first.setPivot(object.transform().origin());
    return first;
}

void VolmoObjectManager::resetSelectionTransforms()
{
    const Array<Object*> objects = selection();
    if (!objects.count())
        return;
    recordPlacementUndo();
    for (Object* object : objects)
        object->transform() = firstPlacement(*object).transform();
}

void VolmoObjectManager::setSelectionEnabled(bool enabled)
{
    recordSelectionUndo();
    for (Object* object : selection())
        object->setFlag(!enabled, DAGNode::Disabled);
}

void VolmoObjectManager::finishCreation(bool frameCamera)
{
    updatePanel(ObjectPanel);
    selectionChanged();
    const QuorvaneApp& app = *getApp();
    CameraX* const camera = currentCamera();
    if (camera && frameCamera && !app.sceneManager->cameraOffline && !hasCameraTrack(*camera->scene())) {
        keepInLastStep(*camera);
        app.cameraManager->applyLensPreset(NormalLens, false);
        app.cameraManager->applyViewPreset(HighRightView, false);
    }
}

// ---- Materials

static constexpr int partCount = 6;

// The member that knows the object's materials: its style or, for the parts of a compound, the compound.
static SceneMember* materialOwner(Object& object)
{
    if (auto* extruded = dynamic_cast<ObjectX*>(&object))
        return extruded->style();
    return object.scene()->selectableAncestor(&object);
}

static void recordMaterialOwners(const Array<Object*>& objects)
{
    Array<SceneMember*> owners;
    for (Object* object : objects)
        if (SceneMember* owner = materialOwner(*object); owner && owners.indexOf(owner) < 0)
            owners.append(owner);
    recordUndoChange(owners, true);
}

static void showEdited(const ObjectXStyle* style)
{
    if (style)
        getApp()->objectStyleManager->markNeedsUpdate(style->name());
}

static bool setMaterial(Object& object, int part, const NamedRef& material)
{
    SceneMember* owner = materialOwner(object);
    if (auto* style = dynamic_cast<ObjectXStyle*>(owner)) {
        style->setMaterial(part, material.name(), true);
        showEdited(style);
    } else if (auto* whole = dynamic_cast<Object*>(owner)) {
        whole->setMaterialByName(whole->partOf(&object, part), material.name(), true);
        whole->setChange(Object::NeedsRebuild);
    }
    object.setChange(Object::NeedsRebuild);
    return owner;
}

const NamedRef* VolmoObjectManager::partMaterial(int part) const
{
    Object* object = currentObject();
    return object ? object->materialRef(part, true) : nullptr;
}

bool VolmoObjectManager::setPartMaterial(Object& object, int part, const NamedRef& material)
{
    if (part < 0 || part >= partCount)
        return false;
    recordMaterialOwners(selection(&object));
    return setMaterial(object, part, material);
}

static bool mayReplaceMaterials(int part)
{
    constexpr int replaceText = 244;
    char question[256];
    std::snprintf(question, sizeof question, uiString(replaceText), part + 1);
    return askUser(1, question, "Yes", "No") == 1;
}

bool VolmoObjectManager::setPartMaterialsOfSelection(const std::vector<PartMaterial>& parts)
{
    const Array<Object*> objects = selection();
    if (parts.empty() || !objects.count())
        return false;
    const auto isDressedAlike = [&](Object* object) { return objects[0]->sameMaterials(1, *object); };
    const bool asks = !std::all_of(objects.begin() + 1, objects.end(), isDressedAlike);
    for (const PartMaterial& change : parts)
        if (change.part < 0 || change.part >= partCount || (asks && !mayReplaceMaterials(change.part)))
            return false;
    recordMaterialOwners(objects);
    for (const PartMaterial& change : parts)
        for (Object* object : objects)
            setMaterial(*object, change.part, change.material);
    return true;
}

void VolmoObjectManager::resetPartMaterials()
{
    const Array<Object*> objects = selection();
    recordMaterialOwners(objects);
    for (Object* object : objects) {
        object->resetMaterials();
        showEdited(dynamic_cast<ObjectXStyle*>(materialOwner(*object)));
    }
}

// ---- Bevels

void VolmoObjectManager::resetProfileProperties()
{
    Array<ObjectXStyle*> styles;
    selectedStyles(styles);
    if (!currentStyle() ||
        std::none_of(styles.begin(), styles.end(), [](ObjectXStyle* style) { return style->isSplit(); }))
        return;
    recordStylesUndo();
    Array<MaterialInterval> whole;
    whole.addOne();
    for (ObjectXStyle* style : styles) {
        style->setPerimIntervals(-1, whole);
        style->setHoleIntervals(-1, whole);
        showEdited(style);
    }
}

void VolmoObjectManager::applyProfileEdit(int contour, int kind, bool recordUndo, int currentInterval)
{
    ObjectXStyle *edited = shownProfileStyle(), *current = currentStyle();
    if (!edited || !current)
        return;
    if (recordUndo)
        recordStylesUndo();
    const auto intervalsOf = [=](ObjectXStyle& style) {
        return kind == 4   ? style.perimMaterialIntervals(contour)
               : kind == 8 ? style.holeMaterialIntervals(contour)
                           : nullptr;
    };
    const CurveIntervals* source = intervalsOf(*edited);
    const Array<MaterialInterval> intervals = source ? source->intervals : Array<MaterialInterval>();
    Array<ObjectXStyle*> styles;
    selectedStyles(styles);
    for (ObjectXStyle* style : styles) {
        if (kind == 1)
            style->setFrontMaterialIndex(current->frontMaterialIndex());
        else if (kind == 2)
            style->setBackMaterialIndex(current->backMaterialIndex());
        else if (source && kind == 4)
            style->setPerimIntervals(contour, intervals);
        else if (source)
            style->setHoleIntervals(contour, intervals);
        if (CurveIntervals* own = intervalsOf(*style))
            own->dragBoundary = currentInterval;
        showEdited(style);
    }
}

void VolmoObjectManager::showStyleInProfilePanel()
{
    showProfileStyle(currentStyle());
}

Profile* VolmoObjectManager::bevelProfileForMenuIndex(SceneX* scene, int i)
{
    const SceneX* own = getApp()->prefs->userEdgeStyles.get();
    const int ownCount = own ? own->profileCount() : 0;
    if (i < 0 || i >= ownCount)
        return libraryProfileInScene(scene, i - ownCount);
    auto* drawn = own->profileAt<ProfileI>(i);
    char fileName[256];
    drawn->fileName().getFileName(fileName, sizeof fileName - 1);
    const std::string name = std::string(fileName) + ":" + drawn->layerName().cStr();
    if (Profile* present = scene->findProfile(name.c_str()))
        return present;
    auto* profile = new ProfileI(scene, name.c_str(), *drawn);
    profile->normalizeBevel();
    return profile;
}

// ---- Styles

void VolmoObjectManager::recordSelectionUndo()
{
    recordUndoChange(asMembers(selection()), true);
}

void VolmoObjectManager::recordPlacementUndo()
{
    recordUndoChange(withTracks(*currentScene(), asMembers(selection())), true);
}

void VolmoObjectManager::recordStylesUndo()
{
    Array<ObjectXStyle*> styles;
    selectedStyles(styles);
    recordUndoChange(asMembers(styles), true);
}

// Gives each selected extruded object a style of its own, which `change` may edit.
template <class Change>
static void separateStyles(Change change)
{
    VolmoObjectManager& manager = *getApp()->objectManager;
    manager.recordSelectionUndo();
    for (Object* object : selection()) {
        auto* extruded = dynamic_cast<ObjectX*>(object);
        ObjectXStyle* shared = extruded ? extruded->style() : nullptr;
        if (!shared)
            continue;
        const std::string name = freeName(*object->scene(), std::string(object->name()) + "-style ");
        auto* style = new ObjectXStyle(object->scene(), name.c_str(), *shared);
        change(*style);
        extruded->setStyle(style->name());
    }
    manager.selectionChanged();
}

void VolmoObjectManager::makeStylesUnique()
{
    if (currentObject())
        separateStyles([](ObjectXStyle&) {});
}

void VolmoObjectManager::resetStylesToDefault()
{
    if (!currentObject())
        return;
    separateStyles([](ObjectXStyle& style) {
        style.resetToDefaults();
        if (const Profile* bevel = libraryProfileInScene(style.scene(), libraryProfileIndex("Bevel, Medium"))) {
            style.setPerimProfile(bevel->name());
            style.setHoleProfile(bevel->name());
        }
    });
    updatePanel(PreviewPanel, 1);
}

bool VolmoObjectManager::applyObjectStyle(ObjectXStyle* style, bool share)
{
    Array<ObjectXStyle*> present;
    selectedStyles(present);
    if (!style || !present.count())
        return false;
    recordSelectionUndo();
    SceneX* scene = currentScene();
    ObjectXStyle* own = scene->findObjectStyle(style->name());
    if (!own)
        own = new ObjectXStyle(scene, style->name(), *style);
    if (!share)
        own = new ObjectXStyle(scene, *own, CopyForMerge); // with materials of its own
    for (Object* object : selection())
        if (auto* extruded = dynamic_cast<ObjectX*>(object))
            extruded->setStyle(own->name());
    selectionChanged();
    return true;
}
