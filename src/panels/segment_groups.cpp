#include "panels/segment_groups.h"

#include "anim/anim_track.h"
#include "anim/anim_transition.h"
#include "core/feedback.h"
#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "modeling/character_profile.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "timeline/track_manager.h"
#include "timeline/track_row.h"
#include "ui/alerts.h"
#include "ui/frame_host.h"
#include "ui/menu.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

using Members = VolmoTrackManager::Members;

// Items. The last three begin ranges, one item for each group or line.
enum {
    ByTextBlock = 10090, // to ByCharacter
    ByCharacter = 10094,
    MakeSoftGroup = 10095,
    MakeHardGroup = 10096,
    MakeIndependent = 10097,
    AnimationOff = 10098,
    AnimationOn = 10099,
    SelectAll = 10102,
    SelectLine = 1000,
    AddToGroup = 2000,
    RenameGroup = 3000,
    mostItems = 1000
};

// ---- The menu

// The lines begin with four marks: inherited, animated, member of the group above, selected.
enum LineMark { Inherited, Animated, IsMember, Selected, markCount };

static void addStructure(qvMenuItems& items, VolmoTrackControl* row)
{
    Array<String> lines;
    tracks().segmentElementLines(row, lines);
    for (int i = 0; i < std::min(lines.count(), int(mostItems)); i++) {
        const std::string line = lines[i].cStr();
        if (line.size() > markCount)
            items.addItem(((line[IsMember] == ' ' ? "" : "     ") + line.substr(markCount)).c_str(), SelectLine + i,
                          line[Selected] != ' ', line[Animated] == ' ');
    }
}

static void addGroups(qvMenuItems& items, VolmoTrackControl* row, int firstId)
{
    Array<String> names;
    tracks().segmentGroupNames(row, names);
    for (int i = 0; i < std::min(names.count(), int(mostItems)); i++)
        items.addItem(names[i].cStr(), firstId + i);
}

void fillGroupMenu(qvMenu& menu, bool offersSoftGroups)
{
    VolmoTrackControl* const row = tracks().currentSegment(nullptr, nullptr);
    menu.clearItems();
    menu.addItem("Make Group...", offersSoftGroups ? MakeSoftGroup : MakeHardGroup);
    if (offersSoftGroups)
        menu.addItem("Make Hard Group...", MakeHardGroup);
    qvMenuItems& byText = menu.addSubmenu("Group Text By");
    int id = ByTextBlock;
    for (const char* unit : {"Text Block", "Paragraph", "Line", "Word", "Character"})
        byText.addItem(unit, id++);
    menu.addItem("Make Independent", MakeIndependent);
    menu.addSeparator();
    menu.addItem("Animation On", AnimationOn);
    menu.addItem("Animation Off", AnimationOff);
    menu.addSeparator();
    addGroups(menu.addSubmenu("Add To Group"), row, AddToGroup);
    addGroups(menu.addSubmenu("Rename Group..."), row, RenameGroup);
    menu.addSeparator();
    addStructure(menu.addSubmenu("Select \\ Structure"), row);
    menu.addItem("Select All", SelectAll);
}

// ---- Commands

static Members one(SceneMember* member)
{
    Members out;
    out.append(member);
    return out;
}

namespace
{

// A command for the segment that is shown. The checks tell the user what is missing.
class Grouping
{
public:
    explicit Grouping(VolmoTrackControl& row, int segment)
        : m_scene(*row.track.scene()), m_row(row), m_index(segment), m_segment(*row.track.segment(segment))
    {
        m_selection = m_scene.selection();
        m_objects = tracks().objectsIn(m_selection);
    }

    void run(int item);

private:
    bool hasSelection() const
    {
        if (!m_selection.count())
            attentionBox("First select some objects, then use this command.");
        return m_selection.count();
    }
    bool isOneTrack(SceneMember* with = nullptr) const
    {
        const bool isOne = tracks().inSameTrack(m_selection, with);
        if (!isOne)
            attentionBox("You cannot group objects that are on different tracks.");
        return isOne;
    }
    Group* groupAt(int i) const
    {
        Array<String> names;
        tracks().segmentGroupNames(&m_row, names);
        return i < names.count() ? m_scene.findGroup(names[i].cStr()) : nullptr;
    }

    void selectLine(int i);
    void addToGroup(Group& group);
    void rename(Group& group);
    void makeGroup(bool hard);
    void groupText(int mode);

    enum LaunchOrder { Anew, Stays };
    void end(const Members& selected, LaunchOrder order = Anew);
    void select(const Members& members);

    SceneX& m_scene;
    VolmoTrackControl& m_row;
    const int m_index;
    AnimTrackSegment& m_segment;
    Members m_selection, m_objects; // groups replaced by what they hold
};

void Grouping::select(const Members& members)
{
    m_scene.select(nullptr);
    for (SceneMember* member : members)
        m_scene.addToSelection(member, false);
    getApp()->objectManager->selectionChanged();
    updatePanel(PreviewPanel, 1);
}

void Grouping::end(const Members& selected, LaunchOrder order)
{
    Array<NamedRef> names; // a group goes when no segment uses it any more
    for (const SceneMember* member : selected)
        names.append(member->ref());
    if (auto* transition = dynamic_cast<AnimTransition*>(&m_segment); transition && order == Anew)
        transition->clearLaunchOrder();
    m_row.track.propagateSegments(m_index);
    tracks().tidyAllTrackGroups();
    tracks().recomputeTracks(&m_row);
    showTimelineFrame(int(tracks().currentFrame()));
    Members left;
    for (const NamedRef& name : names)
        if (DAGNode* member = memberAs<DAGNode>(name))
            left.append(member);
    select(left.count() ? left : m_objects);
}

void Grouping::selectLine(int i)
{
    Array<String> lines;
    tracks().segmentElementLines(&m_row, lines);
    if (i >= lines.count())
        return;
    const std::string line = lines[i].cStr();
    std::string name = line.substr(markCount);
    if (line[Inherited] != ' ' && line[IsMember] == ' ')
        name = name.substr(2, name.size() - 4); // "( … )"
    const auto find = [&](const std::string& text) -> SceneMember* {
        if (Object* object = m_scene.findObject(text.c_str()))
            return object;
        return m_scene.findGroup(text.c_str());
    };
    SceneMember* member = find(name);
    if (!member && name[0] == '*') // the mark of a hard group
        member = find(name.substr(1));
    if (member)
        select(one(member));
}

void Grouping::addToGroup(Group& group)
{
    if (!hasSelection() || !isOneTrack(group.childCount() ? group.child(0) : nullptr))
        return;
    tracks().recordUndo();
    tracks().setSegmentGroupMembers(&m_row, &group, m_objects);
    end(one(&group), Stays);
}

static bool askGroupName(char name[256])
{
    return frameHost() && frameHost()->askText(nullptr, "Group Name", "Enter Group Name:", 120, name, 256) && *name;
}

void Grouping::rename(Group& group)
{
    char name[256];
    std::snprintf(name, sizeof name, "%s", group.name());
    if (!askGroupName(name) || !std::strcmp(name, group.name()))
        return;
    SceneMember::sanitizeName(name);
    const std::string free = freeName(m_scene, name);
    tracks().recordUndo();
    group.rename(free.c_str());
    select(one(&group));
}

void Grouping::makeGroup(bool hard)
{
    if (!hasSelection() || !isOneTrack())
        return;
    if (std::none_of(m_objects.begin(), m_objects.end(),
                     [&](SceneMember* object) { return m_segment.containsObject(object); }))
        return attentionBox("Empty selection.\r\rPlease select objects to group and try again.");
    char name[256] = "Volmo Group";
    const bool isGroup = m_selection.count() == 1 && m_selection[0]->memberType() == GroupMember;
    if (isGroup) {
        std::snprintf(name, sizeof name, "%s", m_selection[0]->name());
    } else {
        m_scene.uniqueName(name);
        if (!askGroupName(name))
            return;
        SceneMember::sanitizeName(name);
        std::strcpy(name, freeName(m_scene, name).c_str());
    }
    if (std::any_of(m_segment.groups.begin(), m_segment.groups.end(), [&](const AnimGroup& group) {
            return isGroup && group.groupObject() == m_selection[0] && group.hard == hard;
        }))
        return beep();
    tracks().recordUndo();
    if (const AnimGroup* group = m_segment.groupObjects(&m_scene, name, m_objects, hard))
        end(one(group->groupObject()));
}

void Grouping::groupText(int mode)
{
    if (!hasSelection() || !isOneTrack())
        return;
    SceneMember* const letter = m_objects.count() ? m_objects[0] : nullptr;
    if (!isTextCharacterObject(letter))
        return attentionBox("Please select a Text object first.");
    if (!m_segment.containsObject(letter))
        return attentionBox("The selected object is not in this track.");
    tracks().recordUndo();
    m_segment.groupTextBy(mode, letter);
    Members grouped;
    if (ByTextBlock + mode == ByCharacter)
        m_segment.elementObjects(grouped);
    else
        m_segment.elementGroupObjects(grouped);
    end(grouped);
}

void Grouping::run(int item)
{
    if (item >= SelectLine && item < AddToGroup)
        return selectLine(item - SelectLine);
    if (item >= AddToGroup && item < RenameGroup + mostItems) {
        const bool adds = item < RenameGroup;
        if (Group* group = groupAt(item - (adds ? AddToGroup : RenameGroup)))
            adds ? addToGroup(*group) : rename(*group);
        return;
    }
    if (item >= ByTextBlock && item <= ByCharacter)
        return groupText(item - ByTextBlock);
    switch (item) {
    case MakeSoftGroup:
    case MakeHardGroup:
        return makeGroup(item == MakeHardGroup);
    case SelectAll:
        return tracks().selectCurrentSegmentElements();
    case MakeIndependent:
        if (!hasSelection())
            return;
        tracks().recordUndo();
        m_segment.makeIndependent(m_objects);
        return end(m_objects);
    case AnimationOff:
    case AnimationOn:
        if (!hasSelection())
            return;
        tracks().recordUndo();
        m_segment.setAnimated(m_objects, item == AnimationOn);
        return end(m_selection);
    }
}

}

void chooseGrouping(int item)
{
    goToCurrentSegmentStart(); // there its groups hold their objects
    int segment;
    if (VolmoTrackControl* row = tracks().currentSegment(nullptr, &segment))
        Grouping(*row, segment).run(item);
}
