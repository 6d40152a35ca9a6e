// The selection as the user sees it: the objects that are selected, and those in selected groups.
#include "document/object_manager.h"

#include "document/app.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"

#include <cstdio>
#include <unordered_set>

static bool isSelectable(SceneMember* object)
{
    return getApp()->trackManager->objectSelectable(object);
}

static bool isShown(SceneMember* object)
{
    return getApp()->trackManager->isObjectShown(object);
}

// ---- What is selected

// An object that is selected with its group stands in the list once.
static Array<SceneMember*> expanded(const Array<SceneMember*>& members, bool keepGroups)
{
    Array<SceneMember*> out;
    std::unordered_set<SceneMember*> taken;
    const auto take = [&](SceneMember* member) {
        if (member && taken.insert(member).second)
            out.append(member);
    };
    for (SceneMember* member : members) {
        const bool isGroup = member->memberType() == GroupMember;
        if (member->memberType() == ObjectMember || (isGroup && keepGroups))
            take(member);
        const auto* group = isGroup ? static_cast<Group*>(member) : nullptr;
        for (int i = 0; group && i < group->childCount(); i++)
            take(dynamic_cast<Object*>(group->child(i)));
    }
    return out;
}

void VolmoObjectManager::expandGroups(Array<SceneMember*>& out, const Array<SceneMember*>& members)
{
    out = expanded(members, false);
}

void VolmoObjectManager::expandGroupsKeeping(Array<SceneMember*>& out, const Array<SceneMember*>& members)
{
    out = expanded(members, true);
}

void VolmoObjectManager::selectedObjects(Array<Object*>& out) const
{
    out.clear();
    if (const SceneX* scene = currentScene())
        for (SceneMember* member : expanded(scene->selection(), false))
            out.append(static_cast<Object*>(member));
}

void VolmoObjectManager::selectedStyles(Array<ObjectXStyle*>& out) const
{
    Array<Object*> objects;
    selectedObjects(objects);
    out.clear();
    for (Object* object : objects)
        if (auto* extruded = dynamic_cast<ObjectX*>(object); extruded && extruded->style())
            out.append(extruded->style());
}

int VolmoObjectManager::selectedObjectCount() const
{
    Array<Object*> objects;
    selectedObjects(objects);
    return objects.count();
}

// Everybody asks for it, so it doesn't collect all the others.
Object* VolmoObjectManager::currentObject() const
{
    const SceneX* scene = currentScene();
    for (int i = 0; scene && i < scene->selectionCount(); i++) {
        SceneMember* const member = scene->selectionAt(i);
        if (member->memberType() == ObjectMember)
            return static_cast<Object*>(member);
        const auto* group = dynamic_cast<Group*>(member);
        for (int child = 0; group && child < group->childCount(); child++)
            if (auto* object = dynamic_cast<Object*>(group->child(child)))
                return object;
    }
    return nullptr;
}

ObjectXStyle* VolmoObjectManager::currentStyle() const
{
    auto* extruded = dynamic_cast<ObjectX*>(currentObject());
    return extruded ? extruded->style() : nullptr;
}

bool VolmoObjectManager::nextListedObject(int& cursor, char* name, bool* selected, bool* shown) const
{
    Object* object = currentScene() ? currentScene()->objectAt(cursor) : nullptr;
    if (!object)
        return false;
    cursor++;
    std::snprintf(name, 256, "%s", object->name());
    if (selected)
        *selected = object->isSelected();
    if (shown)
        *shown = object->isEnabled() && isShown(object);
    return true;
}

// ---- Selecting

void VolmoObjectManager::selectionChanged()
{
    showStyleInProfilePanel();
    for (PanelId panel : {ObjectPanel, PalettePanel, ProfilePanel})
        updatePanel(panel);
}

void VolmoObjectManager::reset()
{
    selectionChanged();
}

void VolmoObjectManager::clearSelection()
{
    if (currentScene())
        currentScene()->select(nullptr);
}

void VolmoObjectManager::selectByVisibility(bool visible)
{
    SceneX* scene = currentScene();
    clearSelection();
    for (int i = 0; scene && i < scene->objectCount(); i++)
        if (Object* object = scene->objectAt(i);
            object->selectAsUnit && object->isEnabled() == visible && isSelectable(object) && isShown(object))
            scene->addToSelection(object, true);
}

bool VolmoObjectManager::selectObjectNamed(const char* name, bool toggle)
{
    SceneX* scene = currentScene();
    Object* object = scene ? scene->findObject(name) : nullptr;
    if (!object || !isSelectable(object))
        return false;
    if (toggle)
        scene->toggleSelect(object);
    else
        scene->makePrimary(object);
    return true;
}

// ---- Letters

bool VolmoObjectManager::selectTextBlockObjects(const char* name, bool toggle)
{
    SceneX* scene = currentScene();
    const TextBlock* block = scene ? scene->findTextBlock(name) : nullptr;
    if (!block)
        return false;
    if (!toggle)
        scene->select(nullptr);
    Array<SceneMember*> letters;
    block->collectCharObjects(letters);
    for (SceneMember* letter : letters) {
        if (!isSelectable(letter))
            continue;
        if (toggle)
            scene->toggleSelect(letter);
        else
            scene->addToSelection(letter, true);
    }
    return true;
}

bool VolmoObjectManager::selectWholeTextBlocks()
{
    Array<Object*> objects;
    selectedObjects(objects);
    std::unordered_set<const TextBlock*> blocks;
    for (Object* object : objects)
        if (const ProfileT* letter = characterProfile(object); letter && letter->textBlock())
            blocks.insert(letter->textBlock());
    if (blocks.empty())
        return false;
    SceneX& scene = *currentScene();
    const int count = scene.selectionCount();
    for (SceneMember* member : scene.members(ObjectMember))
        if (const ProfileT* letter = characterProfile(member); letter && blocks.count(letter->textBlock()))
            scene.addToSelection(member, true);
    return scene.selectionCount() > count;
}
