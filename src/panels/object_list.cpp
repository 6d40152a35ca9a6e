#include "panels/object_list.h"

#include "anim/anim_track.h"
#include "app/app.h"
#include "managers/object_manager.h"
#include "managers/scene_manager.h"
#include "managers/track_manager.h"
#include "modeling/character_profile.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "ui/menu.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

enum ListItem { SelectAll = 1001, DeselectAll = 1002, SelectInvisible = 1003 };
static constexpr int lastBeforeCommands = 1000, firstBehindCommands = 11001;

namespace
{

// What is selected and what is shown. Collected at once: each question to scene and tracks looks through all of them.
class Looks
{
public:
    explicit Looks(SceneX& scene)
    {
        Array<Object*> selected;
        getApp()->objectManager->selectedObjects(selected);
        m_selected.insert(selected.begin(), selected.end());
        const VolmoTrackManager* tracks = getApp()->trackManager;
        for (int i = 0; tracks && i < scene.trackCount(); i++) {
            Array<SceneMember*> objects;
            scene.trackAt(i)->associatedObjects(objects);
            if (objects.count() && !tracks->isObjectShown(objects[0]))
                m_hidden.insert(objects.begin(), objects.end());
        }
    }
    bool isShown(const Object& object) const { return object.isEnabled() && !m_hidden.count(&object); }
    bool isSelected(const Object& object) const { return m_selected.count(&object); }

private:
    std::unordered_set<const SceneMember*> m_hidden, m_selected;
};

TextBlock* textOf(Object& object)
{
    const ProfileT* letter = characterProfile(&object);
    return letter ? letter->textBlock() : nullptr;
}

using Objects = std::vector<Object*>;

// What the closed menu shows: the one thing that is selected, or how much it is.
std::string describeSelection(const Objects& all, const Looks& looks)
{
    Objects selected, shown, hidden;
    for (Object* object : all) {
        if (looks.isSelected(*object))
            selected.push_back(object);
        (looks.isShown(*object) ? shown : hidden).push_back(object);
    }
    const Object* current = getApp()->objectManager->currentObject();
    if (!current)
        return "None Selected";
    if (selected.size() > 1) {
        TextBlock* const text = textOf(*selected[0]);
        const auto isOfText = [=](Object* object) { return textOf(*object) == text; };
        if (text && std::all_of(selected.begin(), selected.end(), isOfText) &&
            std::count_if(all.begin(), all.end(), isOfText) == ptrdiff_t(selected.size()))
            return text->name();
        if (selected == shown)
            return "All Selected";
        if (selected == hidden)
            return "Invisible Selected";
    }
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

    Objects objects; // without the parts of others
    std::unordered_map<TextBlock*, Objects> letters;
    for (int i = 0; i < scene->objectCount(); i++) { // by index: flags make their parts when they are asked
        Object& object = *scene->objectAt(i);
        if (!object.selectAsUnit)
            continue;
        objects.push_back(&object);
        if (TextBlock* text = textOf(object))
            letters[text].push_back(&object);
    }
    const Looks looks(*scene);
    const auto add = [&](qvMenuItems& items, const Object& object) {
        items.addItem(object.name(), addEntry(object.name(), false), looks.isSelected(object), !looks.isShown(object));
    };
    for (Object* object : objects) {
        TextBlock* const text = textOf(*object);
        if (!text) {
            add(m_menu, *object);
            continue;
        }
        Objects& ofText = letters[text];
        if (ofText.empty())
            continue; // its submenu stands already
        const bool areSelected =
            std::all_of(ofText.begin(), ofText.end(), [&](const Object* letter) { return looks.isSelected(*letter); });
        qvMenuItems& submenu = m_menu.addSubmenu((std::string(text->name()) + "   ").c_str());
        submenu.addItem(text->name(), addEntry(text->name(), true), areSelected);
        submenu.addSeparator();
        for (const Object* letter : ofText)
            add(submenu, *letter);
        ofText.clear();
    }
    m_menu.setFixedCaption(describeSelection(objects, looks).c_str(), false);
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
