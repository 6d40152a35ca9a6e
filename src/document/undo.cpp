// Undo steps: the members concerned as they were, and the way back.
//
// A step keeps a copy of each member. To take it, back or forth, first the opposite step is made, of the same members
// as they are now; then the scene is brought to the state of the step. The copies refer to the very members that the
// originals refer to. So the scene keeps these while the step exists, and nothing is doubled or lost on the way.
#include "document/undo.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/member_copy.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "modeling/character_profile.h"
#include "scene/compound_object.h"
#include "scene/scene.h"
#include "scene/undo_history.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <unordered_map>
#include <unordered_set>

namespace
{

// The members of a scene by their numbers. Names won't do: one that is free again may go to another member.
class LiveMembers
{
public:
    explicit LiveMembers(const SceneX& scene)
    {
        add(scene.root());
        add(scene.animGlobals());
        for (int type = 0; type <= TextBlockMember; type++)
            for (SceneMember* member : scene.members(type))
                add(member);
    }
    void add(SceneMember* member) { m_members[member->number] = member; }
    SceneMember* operator[](int number) const // null for one that is gone
    {
        const auto found = m_members.find(number);
        return found == m_members.end() ? nullptr : found->second;
    }

private:
    std::unordered_map<int, SceneMember*> m_members;
};

}

// Steps of these kinds change which objects there are.
static bool changesObjects(int kind)
{
    return kind == UndoCreated || kind == UndoDeleted || kind == UndoTextEdited;
}

// ---- Copies

// A copied text looks its fonts up anew.
static void keepFonts(TextBlock& text, const TextBlock& source)
{
    for (int i = 0; i < text.attrs.count(); i++)
        text.attrs[i]->index = source.attrs[i]->index;
}

static void assignGlobals(AnimGlobals& globals, const AnimGlobals& source)
{
    globals.copyFrom(source);
    globals.setModified(source.isModified());
}

static SceneMember* copyExactly(SceneX& scene, SceneMember& member)
{
    switch (member.memberType()) {
    case GroupMember:
        return new Group(&scene, member.name(), static_cast<Group&>(member));
    case AnimGlobalsMember:
        assignGlobals(*scene.animGlobals(), static_cast<AnimGlobals&>(member));
        return scene.animGlobals();
    case TextBlockMember: {
        auto* text = new TextBlock(&scene, member.name(), static_cast<TextBlock&>(member));
        keepFonts(*text, static_cast<TextBlock&>(member));
        return text;
    }
    default:
        return newMemberCopy(&scene, member, CopyShared);
    }
}

static void assignExactly(SceneMember& member, SceneMember& copy)
{
    if (member.memberType() != copy.memberType())
        return;
    switch (member.memberType()) {
    case GroupMember:
        return static_cast<Group&>(member).copyTransform(static_cast<Group&>(copy));
    case AnimGlobalsMember:
        return assignGlobals(static_cast<AnimGlobals&>(member), static_cast<AnimGlobals&>(copy));
    case ImageMapMember:
        return assignMember(member, copy, CopyOver); // the other mode leaves out the times of movies
    }
    assignMember(member, copy, CopyOverAcrossScenes);
    if (auto* text = dynamic_cast<TextBlock*>(&member))
        keepFonts(*text, static_cast<TextBlock&>(copy));
    if (auto* letter = dynamic_cast<ProfileT*>(&member))
        letter->setCharIndex(static_cast<ProfileT&>(copy).charIndex());
}

// ---- Recording

namespace
{

// The group that its track has put the object into. It goes when nothing is left in it, and with it the way to the
// object's own group.
SceneMember* animationGroupOf(SceneMember* member)
{
    const AnimTrack* track = getApp()->trackManager->trackOfObject(member);
    DAGNode* parent = track ? static_cast<DAGNode*>(member)->parent() : nullptr;
    return parent && parent != track->parentOf(*static_cast<DAGNode*>(member)) ? parent : nullptr;
}

// The members that a step concerns, each once, and with its parts
class StepMembers
{
public:
    explicit StepMembers(int kind) : m_kind(kind) {}

    void add(SceneMember* member)
    {
        if (!member || !m_known.insert(member).second)
            return;
        list.append(member);
        if (auto* compound = dynamic_cast<ObjectC*>(member))
            for (Object* part : compound->parts())
                add(part);
        if (changesObjects(m_kind))
            add(characterProfile(member));
        add(animationGroupOf(member));
    }
    void add(const Array<SceneMember*>& members)
    {
        for (SceneMember* member : members)
            add(member);
    }
    // One track stands for all of them, but a new one goes alone. The first text of a scene brings the first track.
    void addOtherTracks(SceneX& scene, bool holdsTracks)
    {
        if (m_kind == UndoTextEdited || (m_kind != UndoCreated && holdsTracks))
            add(scene.members(AnimTrackMember));
    }

    Array<SceneMember*> list;

private:
    std::unordered_set<SceneMember*> m_known;
    const int m_kind;
};

}

static bool isTrack(const SceneMember* member)
{
    return member && member->memberType() == AnimTrackMember;
}

static void addProfiles(SceneX& scene, StepMembers& concerned)
{
    scene.clearMarks();
    for (SceneMember* member : concerned.list)
        member->mark();
    for (SceneMember* profile : scene.members(ProfileMember))
        if (profile->marked)
            concerned.add(profile);
}

static void addAbsent(UndoLevel& step, int member)
{
    step.entries.push_back({member});
}

static void addCopies(UndoLevel& step, const Array<SceneMember*>& members)
{
    for (SceneMember* member : members) {
        SceneMember* copy = copyExactly(*step.snapshot, *member);
        if (!copy)
            continue;
        UndoEntry& entry = step.entries.emplace_back(UndoEntry{member->number, copy});
        if (member->isDagMember())
            entry.parent = static_cast<DAGNode*>(member)->parent()->number;
        const int type = member->memberType();
        if (type == ObjectMember || type == GroupMember || type == AnimTrackMember || type == TextBlockMember)
            entry.position = member->scene()->members(type).indexOf(member);
    }
}

// Without memory for a step there can be none before it, either.
static void recordStep(SceneX& scene, const Array<SceneMember*>& members, int kind, int refreshCode,
                       bool sharesProfiles, const char* snapshotName = "undo")
{
    try {
        UndoHistory& history = scene.undoHistory();
        const int i = history.claimLevel();
        if (i < 0)
            return;
        StepMembers concerned(kind);
        concerned.add(members);
        concerned.addOtherTracks(scene, std::any_of(members.begin(), members.end(), isTrack));
        if (!sharesProfiles)
            addProfiles(scene, concerned);
        history.setLevel(i, kind, refreshCode, new SceneX(snapshotName));
        if (kind == UndoCreated || kind == UndoRenamed)
            for (SceneMember* member : concerned.list)
                addAbsent(history.level(i), member->number);
        else
            addCopies(history.level(i), concerned.list);
        history.level(i).number = ++history.newestStep;
        history.current++;
    } catch (const std::bad_alloc&) {
        clearUndoHistory(&scene);
    }
}

static void recordStep(const Array<SceneMember*>& members, int kind, int refreshCode, bool sharesProfiles,
                       const char* snapshotName = "undo")
{
    if (members.count())
        recordStep(*members[0]->scene(), members, kind, refreshCode, sharesProfiles, snapshotName);
}

static int typeOf(const Array<SceneMember*>& members, int i)
{
    return i >= 0 && i < members.count() ? members[i]->memberType() : -1;
}

static Array<SceneMember*> listOf(SceneMember* member)
{
    Array<SceneMember*> list;
    if (member)
        list.append(member);
    return list;
}

void recordUndoCreated(const Array<SceneMember*>& members)
{
    recordStep(members, UndoCreated, typeOf(members, members.count() - 1), true);
}

void recordUndoCreatedOne(SceneMember* member)
{
    recordUndoCreated(listOf(member));
}

void recordUndoDeleted(const Array<SceneMember*>& members)
{
    recordStep(members, UndoDeleted, typeOf(members, members.count() - 1), true);
}

void recordUndoChange(const Array<SceneMember*>& members, bool sharesProfiles)
{
    recordStep(members, UndoChanged, typeOf(members, 0), sharesProfiles);
}

void recordUndoChangeOne(SceneMember* member, bool sharesProfiles)
{
    recordUndoChange(listOf(member), sharesProfiles);
}

Array<SceneMember*> withTracks(const SceneX& scene, const Array<SceneMember*>& members)
{
    Array<SceneMember*> all = scene.members(AnimTrackMember);
    all.appendArray(members);
    return all;
}

void recordUndoTracks(SceneX& scene, const Array<SceneMember*>& others)
{
    recordStep(scene, withTracks(scene, others), UndoChanged, AnimTrackMember, true);
}

void addToLastStep(const Array<SceneMember*>& made)
{
    StepMembers concerned(UndoCreated);
    concerned.add(made);
    for (SceneMember* member : concerned.list)
        if (UndoHistory& history = member->scene()->undoHistory(); history.current)
            addAbsent(history.level(history.current - 1), member->number);
}

void keepInLastStep(SceneMember& member)
{
    UndoHistory& history = member.scene()->undoHistory();
    if (!history.current)
        return;
    try {
        addCopies(history.level(history.current - 1), listOf(&member));
    } catch (const std::bad_alloc&) {
        clearUndoHistory(member.scene());
    }
}

void recordUndoTextEdit(const Array<SceneMember*>& members, bool sharesProfiles)
{
    recordStep(members, UndoTextEdited, TextBlockMember, sharesProfiles);
}

void recordUndoRegroup(const Array<SceneMember*>& members)
{
    recordStep(members, UndoRegrouped, GroupMember, true);
}

// The snapshot of a rename is empty and bears the name to go back to.
void recordUndoRename(SceneX* scene, const char* oldName, const char* newName)
{
    SceneMember* member = scene->findMember(oldName);
    if (!member || !std::strcmp(oldName, newName))
        return;
    recordStep(listOf(member), UndoRenamed, member->memberType(), true, oldName);
}

// ---- The way back

// The members of the step as they are now. What the step doesn't know although it knows all others of its kind came
// later: the step learns that it wasn't there.
static void makeOpposite(SceneX& scene, UndoLevel& step, UndoLevel& opposite)
{
    const LiveMembers live(scene);
    StepMembers concerned(step.kind);
    for (const UndoEntry& entry : step.entries)
        concerned.add(live[entry.member]);
    const int known = concerned.list.count();
    const auto isOfTrack = [&](const UndoEntry& e) { return isTrack(e.copy) || isTrack(live[e.member]); };
    concerned.addOtherTracks(scene, step.tag == AnimTrackMember ||
                                        std::any_of(step.entries.begin(), step.entries.end(), isOfTrack));
    if (step.kind == UndoTextEdited)
        for (int i = 0; i < known; i++)
            if (auto* text = dynamic_cast<TextBlock*>(concerned.list[i])) {
                Array<SceneMember*> letters;
                text->collectCharObjects(letters);
                concerned.add(letters);
            }
    for (int i = known; i < concerned.list.count(); i++)
        addAbsent(step, concerned.list[i]->number);

    if (step.kind == UndoCreated) // their deletion changes these
        for (int type : {AnimTrackMember, TextBlockMember})
            concerned.add(scene.members(type));
    addCopies(opposite, concerned.list);
    for (const UndoEntry& entry : step.entries)
        if (!live[entry.member])
            addAbsent(opposite, entry.member);
}

// Those of the type that the step knows not to have been there
static Array<SceneMember*> lateMembers(SceneX& scene, const UndoLevel& step, int type)
{
    const LiveMembers live(scene);
    Array<SceneMember*> members;
    for (const UndoEntry& entry : step.entries)
        if (SceneMember* member = entry.copy ? nullptr : live[entry.member]; member && member->memberType() == type)
            members.append(member);
    return members;
}

// Objects, tracks, texts and groups: what else isn't used goes with the next purge.
static void deleteLateMembers(SceneX& scene, const UndoLevel& step)
{
    const Array<SceneMember*> objects = lateMembers(scene, step, ObjectMember);
    if (step.kind == UndoTextEdited) { // the text comes back as a whole
        getApp()->trackManager->removeMembersFromTracks(objects);
        for (SceneMember* letter : objects)
            scene.deleteMember(letter);
    } else if (objects.count()) {
        for (SceneMember* object : objects)
            scene.addToSelection(object, true);
        getApp()->objectManager->deleteSelectedObjects(scene);
    }
    for (int type : {GroupMember, AnimTrackMember, TextBlockMember, CameraMember}) // a track takes its groups along
        for (SceneMember* member : lateMembers(scene, step, type))
            scene.deleteMember(member);
}

// Parents and the order of the lists
static void putInPlace(SceneX& scene, const UndoLevel& step, const LiveMembers& live)
{
    struct Place {
        int position;
        SceneMember* member;
    };
    std::vector<Place> places;
    bool inOrder = true;
    for (const UndoEntry& entry : step.entries) {
        SceneMember* member = entry.copy ? live[entry.member] : nullptr;
        if (!member)
            continue;
        auto *node = dynamic_cast<DAGNode*>(member), *parent = dynamic_cast<DAGNode*>(live[entry.parent]);
        if (node && parent && node->parent() != parent)
            node->attach(parent->name());
        if (entry.position < 0)
            continue;
        places.push_back({entry.position, member});
        const Array<SceneMember*>& list = scene.members(member->memberType());
        inOrder &= entry.position < list.count() && list[entry.position] == member;
    }
    if (inOrder)
        return;
    std::sort(places.begin(), places.end(), [](const Place& a, const Place& b) { return a.position < b.position; });
    for (const Place& place : places)
        scene.removeMember(place.member, place.member->memberType());
    for (const Place& place : places)
        scene.insertMember(place.member, place.member->memberType(), place.position - 1);
}

static void restoreMembers(SceneX& scene, const UndoLevel& step, bool tracks)
{
    LiveMembers live(scene);
    Array<SceneMember*> made;
    for (const UndoEntry& entry : step.entries) {
        if (!entry.copy || isTrack(entry.copy) != tracks)
            continue;
        const bool isGoneGroup = entry.copy->memberType() == GroupMember && !live[entry.member];
        if (Group* remade = isGoneGroup ? scene.findGroup(entry.copy->name()) : nullptr) { // by a track that needed it
            remade->number = entry.member;
            live.add(remade);
        }
        if (SceneMember* member = live[entry.member]) {
            assignExactly(*member, *entry.copy);
            continue;
        }
        SceneMember* member = copyExactly(scene, *entry.copy);
        member->number = entry.member;
        live.add(member);
        made.append(member);
    }
    for (SceneMember* member : made)
        member->connectPorts(); // a flag finds its parts
}

static void restore(SceneX& scene, const UndoLevel& step)
{
    deleteLateMembers(scene, step);
    restoreMembers(scene, step, false);
    restoreMembers(scene, step, true); // tracks delete the groups that they no longer need
    const LiveMembers live(scene);
    putInPlace(scene, step, live);
    // New text was recorded as an empty one.
    auto* text = step.kind == UndoTextEdited ? dynamic_cast<TextBlock*>(live[step.entries[0].member]) : nullptr;
    if (text && !text->charCount())
        scene.deleteMember(text);
}

// When memory runs out half-way, all steps are given up for the way back to the present state, which is the spare one.
static void restoreOrStay(SceneX& scene, const UndoLevel& step, UndoHistory& history)
{
    try {
        restore(scene, step);
    } catch (const std::bad_alloc&) {
        const UndoLevel present = std::move(history.level(history.length));
        history.clearAll();
        restore(scene, present);
        throw;
    }
}

static void renameBack(SceneX& scene, const UndoLevel& step, UndoHistory& history)
{
    SceneMember& member = *LiveMembers(scene)[step.entries[0].member];
    history.setLevel(history.length, step.kind, step.tag, new SceneX(member.name()));
    history.level(history.length).entries = step.entries;
    member.rename(step.snapshot->name());
}

// A change or renaming of nothing but members that were purged, as a material that the user didn't want to keep. What
// else is gone comes back with its step.
static bool concernsNobody(const SceneX& scene, const UndoLevel& step)
{
    static constexpr int purgeable[] = {ImageFileMember, ImageMapMember, MaterialMember, ProfileMember,
                                        ObjectXStyleMember};
    const bool isOfPurgeable = std::ranges::find(purgeable, step.tag) != std::end(purgeable);
    if (step.kind != UndoRenamed && (step.kind != UndoChanged || !isOfPurgeable))
        return false;
    const LiveMembers live(scene);
    return std::none_of(step.entries.begin(), step.entries.end(), [&](const UndoEntry& e) { return live[e.member]; });
}

// Such steps stay as they are, since an earlier one can bring the member back.
UndoLevel* nextStep(SceneX* scene, bool back)
{
    if (!scene || !scene->hasUndoHistory())
        return nullptr;
    UndoHistory& history = scene->undoHistory();
    const int count = back ? history.current : history.redoCount;
    int passed = 0;
    while (passed < count &&
           concernsNobody(*scene, history.level(back ? history.current - 1 - passed : history.current + passed)))
        passed++;
    if (passed == count)
        return nullptr;
    history.current += back ? -passed : passed;
    history.redoCount += back ? passed : -passed;
    return &history.level(back ? history.current - 1 : history.current);
}

static Array<SceneMember*> lettersOf(SceneMember* text)
{
    Array<SceneMember*> letters;
    if (const auto* block = dynamic_cast<TextBlock*>(text))
        block->collectCharObjects(letters);
    return letters;
}

// The edited text, when all of it is selected; else -1
static int selectedText(const SceneX& scene, const UndoLevel& step)
{
    const int text = step.kind == UndoTextEdited ? step.entries[0].member : -1;
    const Array<SceneMember*> letters = lettersOf(LiveMembers(scene)[text]);
    const bool isSelected = std::ranges::all_of(letters, [](SceneMember* letter) { return letter->isSelected(); });
    return letters.count() && isSelected ? text : -1;
}

static int takeStep(SceneX* scene, bool back)
{
    try {
        if (!nextStep(scene, back))
            return -1;
        UndoHistory& history = scene->undoHistory();
        const int i = back ? history.current - 1 : history.current, spare = history.length;
        UndoLevel& step = history.level(i);
        const int wholeText = selectedText(*scene, step);
        std::vector<std::vector<int>> selected; // each member, after a group what it holds
        for (SceneMember* member : scene->selection()) {
            selected.push_back({member->number});
            const auto* group = member->memberType() == GroupMember ? static_cast<DAGNode*>(member) : nullptr;
            for (int c = 0; group && c < group->childCount(); c++)
                if (const DAGNode* held = group->child(c))
                    selected.back().push_back(held->number);
        }
        scene->clearSelection();

        const int refreshCode = step.kind == UndoDeleted && back ? AnimTrackMember : step.tag;
        if (step.kind == UndoRenamed) {
            renameBack(*scene, step, history);
        } else {
            history.setLevel(spare, step.kind, step.tag, new SceneX("undo"));
            makeOpposite(*scene, step, history.level(spare));
            restoreOrStay(*scene, step, history);
        }
        history.level(spare).number = step.number;
        history.clearLevel(i);
        history.swapLevels(i, spare);
        history.current += back ? -1 : 1;
        history.redoCount += back ? 1 : -1;

        scene->clearSelection();
        const LiveMembers live(*scene);
        for (SceneMember* letter : lettersOf(live[wholeText])) // those that came back, too
            scene->addToSelection(letter, true);
        for (const std::vector<int>& members : selected)
            if (SceneMember* member = live[members[0]])
                scene->addToSelection(member, true);
            else // what a dissolved group has held
                for (int held : members)
                    scene->addToSelection(live[held], true);
        return refreshCode;
    } catch (const std::bad_alloc&) {
        clearUndoHistory(scene);
        return -1;
    }
}

int undoLastStep(SceneX* scene)
{
    stopPlayback();
    return takeStep(scene, true);
}

int redoNextStep(SceneX* scene)
{
    return takeStep(scene, false);
}

// ---- The history

void getUndoRedoCounts(SceneX* scene, int& undoCount, int& redoCount)
{
    const UndoHistory* history = scene && scene->hasUndoHistory() ? &scene->undoHistory() : nullptr;
    undoCount = history ? history->current : 0;
    redoCount = history ? history->redoCount : 0;
}

void forgetLastStep(SceneX& scene)
{
    scene.undoHistory().dropLast();
}

static bool isNear(const Vec3& a, const Vec3& b)
{
    return length(a - b) < 1e-6;
}

static bool seesAlike(const Camera& a, const Camera& b)
{
    return isNear(a.getTarget(), b.getTarget()) &&
           isNear({a.getTumbleLeftRight(), a.getTumbleUpDown(), a.getRoll()},
                  {b.getTumbleLeftRight(), b.getTumbleUpDown(), b.getRoll()}) &&
           isNear({a.getDistance(), a.getOrthoWidth(), a.getLens()},
                  {b.getDistance(), b.getOrthoWidth(), b.getLens()}) &&
           a.getProjection() == b.getProjection();
}

// Full turns count: animations run through them.
static bool standsAlike(DAGNode& a, DAGNode& b)
{
    if (a.memberType() == CameraMember)
        return seesAlike(static_cast<Camera&>(a), static_cast<Camera&>(b));
    const Transform &place = a.transform(), &other = b.transform();
    return isNear(place.translation(), other.translation()) && isNear(place.rotation(), other.rotation()) &&
           isNear(place.scale(), other.scale());
}

void forgetStepWithoutMove(SceneX& scene)
{
    const CameraOnline online; // as at the recording
    UndoHistory& history = scene.undoHistory();
    if (!history.current)
        return;
    const LiveMembers live(scene);
    for (const UndoEntry& entry : history.level(history.current - 1).entries)
        if (auto* before = dynamic_cast<DAGNode*>(entry.copy))
            if (auto* now = dynamic_cast<DAGNode*>(live[entry.member]); !now || !standsAlike(*before, *now))
                return;
    forgetLastStep(scene);
}

void clearUndoHistory(SceneX* scene)
{
    if (scene && scene->hasUndoHistory())
        scene->undoHistory().clearAll();
}

void setUndoLevels(SceneX* scene, int n)
{
    scene->undoHistory().setLength(std::clamp(n, 1, 100));
}
