// Copies of objects in the scene. Letters can't stand alone: their whole text is copied, each letter as it is.
#include "anim/anim_track.h"
#include "core/feedback.h"
#include "document/app.h"
#include "document/letters.h"
#include "document/member_copy.h"
#include "document/object_manager.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/text_fonts.h"
#include "document/undo.h"
#include "document/vector_objects.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "timeline/track_manager.h"

namespace
{

struct Copy {
    Object *source, *object;
};

}

static void giveOwnStyle(ObjectX& object)
{
    ObjectXStyle* shared = object.style();
    if (!shared)
        return;
    const std::string name = freeName(*object.scene(), shared->name());
    object.setStyle((new ObjectXStyle(object.scene(), name.c_str(), *shared))->name());
}

// Groups that an animation has made don't count: the copy has an animation of its own.
static void putBeside(Object& copy, Object& source)
{
    copy.attach(source.parent()->name());
    const AnimTrack* track = getApp()->trackManager->trackOfObject(&source);
    if (DAGNode* parent = track ? track->parentOf(source) : nullptr; parent && parent != copy.parent())
        copy.setParent(parent->ref());
}

static void copyText(const TextBlock& source, Array<Copy>& copies)
{
    SceneX& scene = *source.scene();
    auto* text = new TextBlock(&scene, "TextBlock", source);
    loadTextBlockFonts(*text);
    const String key = newRelatedKeyName(&scene);
    Array<SceneMember*> letters;
    source.collectCharObjects(letters);
    for (SceneMember* member : letters) {
        auto& letter = static_cast<ObjectX&>(*member);
        ProfileT& outline = *characterProfile(member);
        auto* ownOutline = new ProfileT(&scene, outline.name(), outline);
        ownOutline->setTextBlock(text);
        char name[256] = "";
        if (const TextChar* character = ownOutline->textChar())
            text->charObjectName(character->code, name);
        auto* copy = new ObjectX(&scene, name, letter);
        copy->setRelatedKey(key.cStr());
        copy->setProfile(ownOutline->name());
        copies.append({&letter, copy});
    }
}

// Each object with its copy, which stands in the same place
static Array<Copy> copyObjects(const Array<SceneMember*>& objects)
{
    const WaitCursor cursor(1);
    Array<Copy> copies;
    Array<const TextBlock*> texts;
    for (SceneMember* member : objects) {
        auto* object = static_cast<Object*>(member);
        const ProfileT* letter = characterProfile(object);
        const TextBlock* text = letter ? letter->textBlock() : nullptr;
        if (text && texts.indexOf(text) < 0)
            texts.append(text);
        if (!text)
            copies.append({object, static_cast<Object*>(newMemberCopy(object->scene(), *object, CopyForMerge))});
    }
    for (const TextBlock* text : texts)
        copyText(*text, copies);
    for (const Copy& copy : copies) {
        if (auto* extruded = dynamic_cast<ObjectX*>(copy.object))
            giveOwnStyle(*extruded);
        putBeside(*copy.object, *copy.source);
        copy.object->connectPorts();
    }
    return copies;
}

// The poses of its track put the copy where they did.
static void takeHome(Object& copy, Object& source, const Vec3& lift)
{
    AnimTrack* track = getApp()->trackManager->trackOfObject(&copy);
    AnimTrack::Home* home = track ? track->home(copy.ref()) : nullptr;
    if (!home)
        return;
    std::vector<Placement> placements = track->placements(*home);
    placements[0] = VolmoObjectManager::firstPlacement(source);
    placements[0].translation += lift;
    track->setPlacements(*home, placements);
}

void VolmoObjectManager::duplicateSelection(const Vec3* offset)
{
    Array<Object*> selected;
    selectedObjects(selected);
    Array<SceneMember*> sources, made;
    for (Object* object : selected)
        sources.append(object);
    if (!sources.count())
        return;
    const Vec3 lift(0, 0, liftBefore(currentScene()->members(ObjectMember), sources));
    const Vec3 move = (offset ? *offset : getApp()->prefs->duplicationOffset) + lift;
    const Array<Copy> copies = copyObjects(sources);
    for (const Copy& copy : copies) {
        Transform& place = copy.object->transform();
        place.setTranslation(place.translation() + move);
        made.append(copy.object);
    }

    VolmoTrackManager& tracks = *getApp()->trackManager;
    tracks.addTrack("Object Track", made, AnimTrack::ObjectTrack);
    for (const Copy& copy : copies)
        takeHome(*copy.object, *copy.source, lift);
    clearSelection();
    for (SceneMember* object : made)
        currentScene()->addToSelection(object, true);
    recordUndoCreated(withTheirTexts(made));
    tracks.setCurrentTime(tracks.currentFrame());
    selectionChanged();
}

void VolmoObjectManager::duplicateTrackObjects(const Array<SceneMember*>& objects, Array<SceneMember*>& copies)
{
    copies.clear();
    copies.setCount(objects.count());
    for (const Copy& copy : copyObjects(objects))
        if (const int i = objects.indexOf(copy.source); i >= 0)
            copies[i] = copy.object;
        else
            copies.append(copy.object);
    if (copies.count() != objects.count())
        getApp()->showMessage("Warning: This track seems to have had objects moved into it or out of it.\r\rThe "
                              "duplicated track may not exactly match the original.",
                              false);
}
