// Makes 3D text: one extruded object for each character that can be seen, with an outline and a style of its own.
//
// After an edit, the objects of the characters that stay are used again; so they keep what was done to each of them.
// All letters of a text stand in the same place, for their outlines already lie side by side: that of its first letter.
#include "document/object_manager.h"

#include "anim/anim_track.h"
#include "core/feedback.h"
#include "document/app.h"
#include "document/letters.h"
#include "document/member_names.h"
#include "document/prefs.h"
#include "document/text_fonts.h"
#include "document/undo.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <cstdio>
#include <set>

namespace
{

// Where a letter belongs
struct LetterPlace {
    NamedRef parent;
    Transform transform;
};

// A character that was typed beside another one takes the look of that one's letter. Its origIndex tells the other's
// place in one of two ways. -1: none.
int lookSource(int origIndex)
{
    return origIndex <= -100 ? -100 - origIndex : origIndex < -1 ? origIndex + 99 : -1;
}

// What an animation does to the letter at present doesn't count.
LetterPlace placeOf(ObjectX& letter)
{
    if (AnimTrack* track = getApp()->trackManager->trackOfObject(&letter))
        if (Placement rest; track->restPlacement(&letter, rest))
            return {track->parentOf(letter)->ref(), rest.transform()};
    return {letter.parent()->ref(), letter.transform()};
}

// New text stands in the default group.
LetterPlace placeOfNewText(const SceneX& scene)
{
    char tag[256];
    groupTagName(getApp()->prefs->defaultGroup, tag);
    const DAGNode* group = scene.findGroup(tag);
    return {group ? group->ref() : static_cast<DAGNode*>(scene.root())->ref(), Transform()};
}

// The middle of a text, in the coordinates that the outlines of its letters share
Vec3 textCentre(const Array<ObjectX*>& letters)
{
    Box3 all;
    for (ObjectX* letter : letters)
        if (letter)
            if (const Box3 box = letter->geometryBounds(PreviewQuality); box.xmin < box.xmax)
                all.merge(box);
    return all.xmin < all.xmax ? all.centre() : Vec3();
}

// ---- The objects of one text, step by step

class TextBuilder
{
public:
    TextBuilder(TextBlock& block, const TextBlock* oldBlock);
    void makeLetters();
    void placeLetters();
    void joinTrack();
    void dropOldLetters(); // but those that stay

    int trackRow = -1; // -1: a new one

private:
    bool getsObject(int i) const { return m_block.createWhitespaces || !m_block.chars[i].isSpace(); }
    void keepLetters();
    void findModels(const TextBlock& oldBlock);
    bool keepsAlignment(const TextBlock& oldBlock) const;
    ObjectX* makeLetter(int i);

    TextBlock& m_block;
    SceneX& m_scene;
    VolmoTrackManager& m_tracks = *getApp()->trackManager;

    Array<ObjectX*> m_old; // in the order of the scene
    Array<ObjectX*> m_oldByChar;
    LetterPlaces m_oldPlaces;
    int m_position; // of the first letter in the scene's list
    String m_relatedKey;

    Array<ObjectX*> m_letters; // for each character; null without an object
    Array<ObjectX*> m_models;  // for each character the old letter in whose place it stands; null in new text
    std::set<ObjectX*> m_kept;
    std::set<ObjectXStyle*> m_sharedStyles; // that several old letters wear
    bool m_isHidden = false;                // all old letters are

    LetterPlace m_place; // of the text, which is that of its first letter
    Vec3 m_oldCentre;    // 0 for a text that wasn't centred
    int m_oldAlignment;  // when the text stays where it is though it is aligned anew; else the new one
    Vec3 m_shift;        // of the new layout
};

TextBuilder::TextBuilder(TextBlock& block, const TextBlock* oldBlock)
    : m_block(block), m_scene(*block.scene()), m_oldPlaces(block), m_oldAlignment(block.alignmentSummary())
{
    Array<SceneMember*> members;
    block.collectCharObjects(members);
    for (SceneMember* member : members)
        m_old.append(static_cast<ObjectX*>(member));
    m_letters.setCount(block.charCount());
    m_models.setCount(block.charCount());
    if (!oldBlock || m_old.count() == 0) {
        m_position = m_scene.objectCount();
        m_relatedKey = newRelatedKeyName(&m_scene);
        m_place = placeOfNewText(m_scene);
        return;
    }
    std::set<ObjectXStyle*> worn;
    for (ObjectX* letter : m_old)
        if (!worn.insert(letter->style()).second)
            m_sharedStyles.insert(letter->style());
    m_isHidden = std::none_of(m_old.begin(), m_old.end(), [](ObjectX* letter) { return letter->isEnabled(); });
    m_position = m_scene.members(ObjectMember).indexOf(members[0]);
    m_relatedKey = m_old[0]->relatedKey();
    m_place = placeOf(*m_old[0]);
    if (oldBlock->centerTextBlock)
        m_oldCentre = textCentre(m_old);
    m_oldByChar.setCount(oldBlock->charCount());
    for (ObjectX* letter : m_old)
        if (const int i = characterProfile(letter)->charIndex(); i >= 0 && i < m_oldByChar.count())
            m_oldByChar[i] = letter;
    keepLetters();
    findModels(*oldBlock);
    if (keepsAlignment(*oldBlock))
        m_oldAlignment = oldBlock->alignmentSummary();
    m_tracks.trackControlOf(m_old[0], &trackRow);
}

void TextBuilder::keepLetters()
{
    for (int i = 0; i < m_block.charCount(); i++) {
        const int from = m_block.chars[i].origIndex;
        ObjectX* letter = from >= 0 && from < m_oldByChar.count() ? m_oldByChar[from] : nullptr;
        if (letter && getsObject(i) && m_kept.insert(letter).second)
            m_letters[i] = letter;
    }
}

// A letter that stays has its own place, and new ones stand behind the letter before them. But word by word they take
// the places of those that are gone: "Monday morning" has two. What was typed in front of a letter joins that one.
void TextBuilder::findModels(const TextBlock& oldBlock)
{
    const auto skip = [&](int i, bool blanks) {
        while (i < oldBlock.charCount() && oldBlock.chars[i].isSpace() == blanks)
            i++;
        return i;
    };
    const auto firstKept = std::ranges::find_if(m_letters, [](const ObjectX* letter) { return letter; });
    ObjectX* model = firstKept == m_letters.end() ? m_old[0] : *firstKept;
    int next = 0; // the old character behind what has its place
    for (int i = 0; i < m_block.charCount(); i++) {
        const int from = m_block.chars[i].origIndex;
        if (from >= 0)
            next = from + 1;
        if (m_letters[i]) {
            model = m_letters[i];
        } else if (!m_block.chars[i].isSpace()) {
            const int word = i == 0 || m_block.chars[i - 1].isSpace() ? skip(next, true) : next;
            ObjectX* old = word < m_oldByChar.count() ? m_oldByChar[word] : nullptr;
            if (old && (!m_kept.count(old) || lookSource(from) >= next)) {
                model = old;
                next = skip(word, false);
            }
        }
        m_models[i] = model;
    }
}

// A centred text is held by its middle, any other by the first letter that stays, or else by its first one.
bool TextBuilder::keepsAlignment(const TextBlock& oldBlock) const
{
    if (m_block.centerTextBlock || oldBlock.centerTextBlock)
        return m_block.centerTextBlock && oldBlock.centerTextBlock;
    int i = 0;
    while (i < m_letters.count() && !m_letters[i])
        i++;
    const bool stays = i < m_letters.count();
    const TextAttr *now = m_block.attrAt(stays ? i : 0),
                   *before = oldBlock.attrAt(stays ? m_block.chars[i].origIndex : 0);
    return now && before && now->alignment == before->alignment;
}

void TextBuilder::makeLetters()
{
    for (ObjectX* letter : m_old) // new ones may have the names of those that go
        if (!m_kept.count(letter))
            letter->rename("Replaced");
    BusyCursor busy;
    for (int i = 0; i < m_block.charCount(); i++) {
        busy.step();
        if (!getsObject(i))
            continue;
        if (!m_letters[i])
            m_letters[i] = makeLetter(i);
        m_scene.addToSelection(m_letters[i], true);
    }
    if (shapeLetters(m_block, m_letters))
        getApp()->showMessage("One or more objects cannot be created because their characters are missing in the font "
                              "file.  Placeholder objects will be substituted.",
                              false);
    orderLetters(m_block, m_letters, m_position);
}

ObjectX* TextBuilder::makeLetter(int i)
{
    char name[256] = "";
    m_block.charObjectName(m_block.chars[i].code, name);
    auto* letter = new ObjectX(&m_scene, name);
    letter->setRelatedKey(m_relatedKey.cStr());
    letter->setFlag(m_isHidden, DAGNode::Disabled);
    letter->setProfile((new ProfileT(&m_scene, "ProfileT", &m_block, i))->name());

    const int source = lookSource(m_block.chars[i].origIndex);
    const ObjectX* model = source >= 0 && source < m_oldByChar.count() ? m_oldByChar[source] : nullptr;
    if (!model) // it was typed beside a blank
        model = m_models[i];
    ObjectXStyle* style = model ? model->style() : m_scene.findObjectStyle("defaultObjXStyle");
    if (model) {
        letter->smoothnessPreview = model->smoothnessPreview;
        letter->smoothnessRender = model->smoothnessRender;
        letter->hardShadingAngle = model->hardShadingAngle;
    }
    if (!style || !m_sharedStyles.count(style)) {
        std::snprintf(name, sizeof name, "%.248s-style ", letter->name());
        style = style ? new ObjectXStyle(&m_scene, name, *style) : new ObjectXStyle(&m_scene, name);
    }
    letter->setStyle(style->name());
    return letter;
}

// A centred text has its middle where it would begin otherwise, and keeps it there through edits.
void TextBuilder::placeLetters()
{
    const Vec3 centre = textCentre(m_letters),
               start(outlineOffset(m_block, m_block.alignmentSummary()) - outlineOffset(m_block, m_oldAlignment), 0, 0);
    m_shift = m_oldCentre - (m_block.centerTextBlock ? centre : start);
    const Matrix4 matrix = Matrix4().setTranslation(m_shift) * m_place.transform.matrix();
    for (int i = 0; i < m_letters.count(); i++) {
        if (!m_letters[i])
            continue;
        ObjectX& letter = *m_letters[i];
        const NamedRef parent = m_models[i] ? placeOf(*m_models[i]).parent : m_place.parent;
        if (!(letter.parent()->ref() == m_place.parent))
            letter.attach(m_place.parent.name());
        const Vec3 pivot = letter.transform().origin();
        Transform place = m_place.transform; // angles and signs of the scale stay as they were typed
        place.setOrigin({pivot.x, pivot.y, letter.geometryBounds(PreviewQuality).centre().z});
        place.setMatrix(matrix);
        letter.transform() = place;
        if (!(parent == m_place.parent))
            letter.setParent(parent);
    }
    m_block.firstCharOffset = m_scene.objectAt(m_position)->transform().origin();
    m_block.lastCenterOffset = centre;
}

// New letters join the track, the poses and the groups of those in whose place they stand: in front of one that stays,
// and one behind the other.
void TextBuilder::joinTrack()
{
    if (trackRow < 0) {
        m_tracks.addTrack("Object Track", Array<SceneMember*>(), AnimTrack::ObjectTrack);
        trackRow = m_scene.trackCount() - 1;
    }
    ObjectX *previous = nullptr, *model = nullptr;
    for (int i = 0; i < m_letters.count(); i++) {
        ObjectX* letter = m_letters[i];
        if (!letter)
            continue;
        if (!m_kept.count(letter)) {
            ObjectX* anchor = m_models[i] == model ? previous : m_models[i];
            if (m_tracks.trackOfObject(anchor))
                m_tracks.trackControlOf(anchor, &trackRow);
            Array<SceneMember*> joining;
            joining.append(letter);
            m_tracks.addObjectsToTrack(trackRow, joining, anchor, anchor == previous || !m_kept.count(anchor));
        }
        previous = letter;
        model = m_models[i];
    }
    m_oldPlaces.lead(m_letters, m_models, m_shift);
    for (ObjectX* letter : m_letters)
        if (AnimTrack* track = letter ? m_tracks.trackOfObject(letter) : nullptr)
            track->setRestPlacement(letter, Placement(letter->transform())); // at this pose they stand as one
}

// Their styles stay until the next purge: new letters may copy them.
void TextBuilder::dropOldLetters()
{
    Array<SceneMember*> dropped;
    for (ObjectX* letter : m_old)
        if (!m_kept.count(letter))
            dropped.append(letter);
    m_tracks.removeMembersFromTracks(dropped);
    for (SceneMember* letter : dropped)
        m_scene.deleteMember(letter);
    m_tracks.tidyAllTrackGroups();
}

}

int VolmoObjectManager::buildTextObjects(TextBlock& block, const TextBlock* oldBlock, int trackRow)
{
    block.computeTopBaseline();
    TextBuilder builder(block, oldBlock);
    if (trackRow >= 0)
        builder.trackRow = trackRow;
    if (block.isBlank(block.createWhitespaces)) {
        builder.dropOldLetters();
        block.scene()->deleteMember(&block);
        return -1;
    }
    builder.makeLetters();
    builder.placeLetters();
    builder.joinTrack();
    builder.dropOldLetters();
    restoreArrowCursor();
    return 0;
}

bool VolmoObjectManager::lettersShareTheirPlace(const TextBlock& block) const
{
    Array<SceneMember*> letters;
    block.collectCharObjects(letters);
    const auto worldOf = [](SceneMember* letter) {
        const LetterPlace place = placeOf(*static_cast<ObjectX*>(letter));
        return place.transform.matrix() * memberAs<DAGNode>(place.parent)->worldMatrix();
    };
    const Matrix4 first = letters.count() ? worldOf(letters[0]) : Matrix4();
    return std::all_of(letters.begin(), letters.end(), [&](SceneMember* letter) {
        const Matrix4 own = worldOf(letter);
        // as far as files keep it
        return rotationDistanceSquared(first, own) < 1e-8 && length(first.translation() - own.translation()) < 0.01;
    });
}

int VolmoObjectManager::commitText(TextBlock& block, const TextBlock& edited, const TextBlock* before, bool centre,
                                   bool createWhitespaces)
{
    SceneX& scene = *block.scene();
    Array<SceneMember*> members;
    members.append(&block);
    members.appendArray(scene.members(AnimTrackMember));
    block.collectCharObjects(members);
    if (before || !edited.isBlank(createWhitespaces))
        recordUndoTextEdit(members, !hasMissingFont(block)); // outlines without their font can't be made again

    block.copyContentFrom(edited);
    block.centerTextBlock = centre;
    block.createWhitespaces = createWhitespaces;
    loadTextBlockFonts(block);
    clearSelection();
    const int result = buildTextObjects(block, before);
    VolmoTrackManager& tracks = *getApp()->trackManager;
    tracks.deleteEmptyTracks();
    tracks.refreshTracks(nullptr);
    tracks.recomputeTracks(nullptr);
    tracks.setCurrentTime(tracks.currentFrame());
    selectionChanged();
    return result;
}
