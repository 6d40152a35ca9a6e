#include "panels/object_list.h"

#include "anim/anim_track.h"
#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_ids.h"
#include "document/scene_manager.h"
#include "modeling/character_profile.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "ui/menu.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

enum ListItem { SelectAll = SelectAllObjects, DeselectAll = DeselectAllObjects, SelectInvisible = 1003 };
static constexpr int lastBeforeCommands = 1000, firstBehindCommands = 11001;

namespace
{

struct Listed {
    Object* object;
    TextBlock* text; // of a letter; null for others
    bool isSelected, isShown;
};

std::unordered_set<const SceneMember*> hiddenByTracks(const SceneX& scene)
{
    std::unordered_set<const SceneMember*> hidden;
    const VolmoTrackManager* tracks = getApp()->trackManager;
    for (int i = 0; i < scene.trackCount(); i++) {
        const AnimTrack& track = *scene.trackAt(i);
        if (track.trackType != AnimTrack::ObjectTrack || tracks->isTrackShown(track))
            continue;
        Array<SceneMember*> objects;
        track.associatedObjects(objects);
        hidden.insert(objects.begin(), objects.end());
    }
    return hidden;
}

// All objects but the parts of others. Everything is asked once: answers take a look through the whole scene.
std::vector<Listed> listObjects(const SceneX& scene)
{
    Array<Object*> selection;
    getApp()->objectManager->selectedObjects(selection);
    const std::unordered_set<const Object*> selected(selection.begin(), selection.end());
    const std::unordered_set<const SceneMember*> hidden = hiddenByTracks(scene);
    std::vector<Listed> list;
    for (int i = 0; i < scene.objectCount(); i++) { // by index: flags make their parts when they are asked
        Object* const object = scene.objectAt(i);
        if (!object->selectAsUnit)
            continue;
        const ProfileT* letter = characterProfile(object);
        list.push_back({object, letter ? letter->textBlock() : nullptr, selected.count(object) > 0,
                        object->isEnabled() && !hidden.count(object)});
    }
    return list;
}

// What the closed menu shows: the one thing that is selected, or how much it is.
std::string describeSelection(const std::vector<Listed>& objects)
{
    const Object* current = getApp()->objectManager->currentObject();
    if (!current)
        return "None Selected";
    const auto selected = std::find_if(objects.begin(), objects.end(), [](const Listed& o) { return o.isSelected; });
    const auto areSelected = [&](auto belongs) { // all of these, and no others
        return std::all_of(objects.begin(), objects.end(), [&](const Listed& o) { return o.isSelected == belongs(o); });
    };
    if (std::count_if(objects.begin(), objects.end(), [](const Listed& o) { return o.isSelected; }) < 2)
        return current->name();
    if (selected->text && areSelected([&](const Listed& o) { return o.text == selected->text; }))
        return selected->text->name();
    if (areSelected([](const Listed& o) { return o.isShown; }))
        return "All Selected";
    if (areSelected([](const Listed& o) { return !o.isShown; }))
        return "Invisible Selected";
    return current->name();
}

}

int ObjectList::addEntry(const char* name, bool isText)
{
    const int count = int(m_entries.size());
    const int id = count < lastBeforeCommands ? count + 1 : count - lastBeforeCommands + firstBehindCommands;
    m_entries.push_back({id, name, isText});
    return id;
}

void ObjectList::fill()
{
    m_entries.clear();
    m_menu.clearItems();
    m_menu.addItem("Select All", SelectAll);
    m_menu.addItem("Deselect All", DeselectAll);
    m_menu.addItem("Select Invisible", SelectInvisible);
    m_menu.addSeparator();
    m_menu.hideCheckMarks();
    SceneX* const scene = currentScene();
    if (!scene)
        return m_menu.setFixedCaption("None Selected", false);

    const std::vector<Listed> objects = listObjects(*scene);
    std::unordered_map<TextBlock*, std::vector<const Listed*>> letters;
    for (const Listed& object : objects)
        if (object.text)
            letters[object.text].push_back(&object);
    const auto add = [&](qvMenuItems& items, const Listed& listed) {
        const char* const name = listed.object->name();
        items.addItem(name, addEntry(name, false), listed.isSelected, !listed.isShown);
    };
    for (const Listed& object : objects) {
        if (!object.text) {
            add(m_menu, object);
            continue;
        }
        const std::vector<const Listed*>& ofText = letters[object.text];
        if (&object != ofText[0])
            continue; // its submenu stands already
        const char* const name = object.text->name();
        qvMenuItems& submenu = m_menu.addSubmenu((std::string(name) + "   ").c_str());
        submenu.addItem(name, addEntry(name, true),
                        std::all_of(ofText.begin(), ofText.end(), [](const Listed* o) { return o->isSelected; }));
        submenu.addSeparator();
        for (const Listed* letter : ofText)
            add(submenu, *letter);
    }
    const std::string shown = describeSelection(objects);
    const auto marked = std::ranges::find(m_entries, shown, &Entry::name);
    m_menu.selectItemById(marked == m_entries.end() ? 0 : marked->id); // 0: the first item
    m_menu.setFixedCaption(shown.c_str(), false);
}

void ObjectList::choose(int id, bool extend)
{
    VolmoObjectManager& manager = *getApp()->objectManager;
    if (id == SelectAll || id == SelectInvisible)
        return manager.selectByVisibility(id == SelectAll);
    if (id == DeselectAll)
        return manager.clearSelection();
    const auto entry =
        std::find_if(m_entries.begin(), m_entries.end(), [=](const Entry& entry) { return entry.id == id; });
    if (entry == m_entries.end())
        return;
    if (entry->isText)
        manager.selectTextBlockObjects(entry->name.c_str(), extend);
    else
        manager.selectObjectNamed(entry->name.c_str(), extend);
}
