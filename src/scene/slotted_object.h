// Objects that hold their own materials, in six slots for the front and six for the back: primitives, models and
// compounds. (Extruded objects take theirs from a style.)
#pragma once

#include "scene/object.h"

class SlottedObject : public Object
{
public:
    SlottedObject(SceneX* scene, const char* name);                        // every slot "defaultMtl"
    SlottedObject(SceneX* scene, const char* name, SlottedObject& other);  // shares the other's materials
    SlottedObject(SceneX* scene, SlottedObject& other, CopyMode copyMode); // see takeMaterials

    const Array<NamedRef>& materialList(bool front) override { return m_materials[front]; }
    void resetMaterials() override;
    void setMaterialByName(int slot, const char* name, bool front) override; // a slot that doesn't exist: nothing
    bool sameMaterials(int kind, Object& other) override;                    // an object of the same kind, slot by slot
    void markReferences() override;

protected:
    // For copies and assignments; what each slot gets, materialForCopy tells.
    void takeMaterials(SlottedObject& other, CopyMode copyMode);
    void writeLook(CommandIO& io);                // smoothness and the front materials
    static void addSlotKeywords(Registry& table); // those of all objects, and the materials

private:
    Array<NamedRef> m_materials[2]; // back, front
};
