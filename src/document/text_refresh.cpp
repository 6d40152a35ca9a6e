// Keeps texts and their objects in step when something else than the text dialog changed the scene: after undo, after
// reading, and when letters are deleted.
#include "document/object_manager.h"

#include "anim/anim_track.h"
#include "document/app.h"
#include "document/letters.h"
#include "document/scene_manager.h"
#include "document/text_fonts.h"
#include "document/undo.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "modeling/text_layout.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <set>

// ---- New outlines

void VolmoObjectManager::refreshAllTextBlocks()
{
    if (SceneX* scene = currentScene())
        for (int i = 0; i < scene->textBlockCount(); i++) {
            LetterPlaces places(*scene->textBlockAt(i));
            refreshTextBlock(*scene->textBlockAt(i), places);
        }
}

void VolmoObjectManager::refreshTextBlock(TextBlock& block, LetterPlaces& before)
{
    // Without its font a text stays as it is: its outlines can't be made again.
    const bool hasFonts = !hasMissingFont(block);
    if (hasFonts) {
        layoutTextBlock(block);
        loadTextBlockFonts(block);
        if (!block.lockTopBaseline)
            block.computeTopBaseline();
    }
    Array<SceneMember*> objects;
    block.collectCharObjects(objects);
    if (objects.count() == 0)
        return;

    // After undo, only the text knows which object belongs to which character; after reading, only the objects do.
    const bool isNumbered = std::any_of(block.chars.begin(), block.chars.end(),
                                        [](const TextChar& character) { return character.origIndex >= 0; });
    Array<ObjectX*> letters;
    letters.setCount(block.charCount());
    for (int k = 0; k < objects.count(); k++) {
        const auto isOwn = [k](const TextChar& character) { return character.origIndex == k; };
        const int i = isNumbered
                          ? int(std::find_if(block.chars.begin(), block.chars.end(), isOwn) - block.chars.begin())
                          : characterProfile(objects[k])->charIndex();
        if (i >= 0 && i < letters.count())
            letters[i] = static_cast<ObjectX*>(objects[k]);
    }
    orderLetters(block, letters, block.scene()->members(ObjectMember).indexOf(objects[0]));
    if (!hasFonts)
        return;
    shapeLetters(block, letters);
    const Vec3 shift(outlineOffset(block, before.alignment) - outlineOffset(block, block.alignmentSummary()), 0, 0);
    for (ObjectX* letter : before.lead(letters, letters, shift))
        if (Placement rest; getApp()->trackManager->trackOfObject(letter)->restPlacement(letter, rest))
            letter->transform() = rest.transform();
}

// ---- Deleting

// The groups in selected groups, which go with these, and what then stands in the selected group itself.
static void addGroupsInside(Array<SceneMember*>& out, const Array<SceneMember*>& selection)
{
    const auto children = [](SceneMember* member) {
        Array<SceneMember*> nodes;
        const auto* group = dynamic_cast<Group*>(member);
        for (int i = 0; group && i < group->childCount(); i++)
            nodes.append(group->child(i));
        return nodes;
    };
    for (SceneMember* member : selection)
        for (SceneMember* inside : children(member))
            if (inside->memberType() == GroupMember) {
                out.append(inside);
                out.appendArray(children(inside));
            }
}

void VolmoObjectManager::deleteSelection(bool interactive, const Array<SceneMember*>& alsoChanging)
{
    SceneX* scene = currentScene();
    if (!scene || !scene->primarySelection())
        return;
    VolmoTrackManager& tracks = *getApp()->trackManager;
    Array<SceneMember*> objects;
    const Array<SceneMember*> selection = scene->selection();
    expandGroups(objects, selection);
    if (interactive && !tracks.confirmDeleteObjects(-1, objects))
        return;
    Array<SceneMember*> members = alsoChanging;
    members.appendArray(scene->members(AnimTrackMember));
    addGroupsInside(members, selection);
    members.appendArray(objects);
    for (SceneMember* member : withTheirTexts(objects))
        if (const auto* text = dynamic_cast<TextBlock*>(member))
            text->collectCharObjects(members); // those that stay close up
    members.appendArray(scene->members(TextBlockMember));
    recordUndoDeleted(members);
    deleteSelectedObjects(*scene);
    tracks.deleteEmptyTracks();
}

// Takes the characters of these letters out of their text. False: no letter is left, and the text is gone.
static bool removeCharacters(TextBlock& block, const Array<SceneMember*>& letters)
{
    Array<SceneMember*> all, staying;
    std::set<int> removed;
    block.collectCharObjects(all);
    for (SceneMember* letter : all)
        if (letters.indexOf(letter) >= 0)
            removed.insert(characterProfile(letter)->charIndex());
        else
            staying.append(letter);
    if (staying.count() == 0) {
        block.scene()->deleteMember(&block);
        return false;
    }
    for (auto i = removed.rbegin(); i != removed.rend(); ++i)
        block.removeChar(*i);
    block.purgeUnusedAttrs();
    block.clearOrigIndexes(); // the letters know their places
    for (SceneMember* letter : staying) {
        ProfileT& profile = *characterProfile(letter);
        const int i = profile.charIndex(), before = int(std::distance(removed.begin(), removed.lower_bound(i)));
        profile.setCharIndex(i - before);
        if (i - before < block.charCount())
            continue;
        char message[400];
        std::snprintf(message, sizeof message,
                      "INTERNAL TEXT ERROR: '%s tried to access char index %d when text is only %d chars long.",
                      block.name(), i - before, block.charCount());
        getApp()->showMessage(message);
    }
    return true;
}

static void showTracks(VolmoTrackManager& tracks)
{
    tracks.recomputeTracks(nullptr);
    tracks.setCurrentTime(tracks.currentFrame());
}

void VolmoObjectManager::deleteSelectedObjects(SceneX& scene)
{
    VolmoTrackManager& tracks = *getApp()->trackManager;
    Array<SceneMember*> members;
    expandGroupsKeeping(members, scene.selection());

    Array<TextBlock*> texts;
    for (SceneMember* member : members)
        if (const ProfileT* letter = characterProfile(member); letter && letter->textBlock())
            if (texts.indexOf(letter->textBlock()) < 0)
                texts.append(letter->textBlock());
    std::map<TextBlock*, LetterPlaces> places;
    for (TextBlock* text : texts)
        places.emplace(text, *text);
    for (int i = texts.count() - 1; i >= 0; i--)
        if (!removeCharacters(*texts[i], members))
            texts.removeRange(i, 1);

    tracks.removeMembersFromTracks(members);
    showTracks(tracks);
    scene.deleteSelection();
    tracks.tidyAllTrackGroups();
    for (TextBlock* text : texts)
        refreshTextBlock(*text, places.at(text));
    showTracks(tracks);
}
