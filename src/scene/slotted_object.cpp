#include "scene/slotted_object.h"

#include "scene/keywords.h"
#include "scene/material.h"
#include "scene/scene.h"

#include <algorithm>
#include <cstring>

static constexpr int slotCount = 6;

SlottedObject::SlottedObject(SceneX* scene, const char* name) : Object(scene, name)
{
    hardShadingAngle = -1;
    Object::setChange(NeedsRebuild | BoundsChanged);
    for (Array<NamedRef>& list : m_materials)
        list.setCount(slotCount);
    SlottedObject::resetMaterials();
}

SlottedObject::SlottedObject(SceneX* scene, const char* name, SlottedObject& other)
    : Object(scene, name, other), m_materials{other.m_materials[0], other.m_materials[1]}
{
    Object::setChange(NeedsRebuild | BoundsChanged);
}

SlottedObject::SlottedObject(SceneX* scene, SlottedObject& other, CopyMode copyMode) : Object(scene, other)
{
    Object::setChange(NeedsRebuild | BoundsChanged);
    takeMaterials(other, copyMode);
}

void SlottedObject::takeMaterials(SlottedObject& other, CopyMode copyMode)
{
    for (bool front : {true, false}) {
        m_materials[front].setCount(slotCount);
        for (int i = 0; i < slotCount; i++)
            m_materials[front][i] = materialForCopy(scene(), other.m_materials[front][i], copyMode);
    }
}

void SlottedObject::resetMaterials()
{
    for (Array<NamedRef>& list : m_materials)
        std::fill(list.begin(), list.end(), scene()->reference("defaultMtl"));
}

void SlottedObject::setMaterialByName(int slot, const char* name, bool front)
{
    if (slot >= 0 && slot < slotCount)
        m_materials[front][slot] = scene()->reference(name);
}

bool SlottedObject::sameMaterials(int kind, Object& other)
{
    // The first seven letters: a flag is a compound, too.
    return kind == 1 && !std::strncmp(className(), other.className(), 7) &&
           materialList(true).equals(other.materialList(true)) && materialList(false).equals(other.materialList(false));
}

void SlottedObject::markReferences()
{
    for (bool front : {true, false})
        for (int i = 0; i < slotCount; i++)
            if (MaterialX* held = material(i, front))
                held->mark();
}

// ---- Text

void SlottedObject::writeLook(CommandIO& io)
{
    io.printNumbers("smoothnessPreview", smoothnessPreview);
    io.printNumbers("smoothnessRender", smoothnessRender);
    for (int i = 0; i < slotCount; i++)
        io.print("material %d \"%s\"\n", i, Escaped(m_materials[true][i].name()).text);
}

template <bool Front>
static int readMaterial(CommandIO& io, CommandEnabler& object)
{
    int slot = -1;
    char name[256];
    io.readInt(slot);
    if (!readMemberName(io, name))
        static_cast<SlottedObject&>(object).setMaterialByName(slot, name, Front);
    return 0;
}

void SlottedObject::addSlotKeywords(Registry& table)
{
    addObjectKeywords(table);
    addCommands(table, {{"material", readMaterial<true>}, {"backMaterial", readMaterial<false>}});
}
