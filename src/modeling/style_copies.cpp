// Copies of extrusion styles: what becomes of the profiles and materials that a style refers to.
#include "modeling/extrusion_style.h"

#include "scene/material.h"
#include "scene/scene.h"

#include <cstring>

ObjectXStyle::ObjectXStyle(SceneX* scene, const char* name, ObjectXStyle& other) : ObjectXStyle(scene, name)
{
    assign(other, other.scene() == scene ? CopyShared : CopyForLibrary);
}

ObjectXStyle::ObjectXStyle(SceneX* scene, ObjectXStyle& other, CopyMode copyMode) : ObjectXStyle(scene, other.name())
{
    saveFlag = other.saveFlag;
    assign(other, copyMode);
}

void ObjectXStyle::assign(ObjectXStyle& other, CopyMode copyMode)
{
    if (this == &other)
        return;
    // What was one profile or material for several places stays one.
    const bool oneProfile = other.holeRef() == other.m_perim;
    m_perim = profileForCopy(scene(), other.m_perim, copyMode, copyMode == CopyWithinScene, m_perim);
    m_hole =
        oneProfile ? m_perim : profileForCopy(scene(), other.m_hole, copyMode, copyMode == CopyWithinScene, m_hole);
    for (bool front : {true, false}) {
        const Array<NamedRef>& source = other.m_materials[front];
        Array<NamedRef>& own = m_materials[front];
        for (int i = 0; i < source.count(); i++) {
            const int first = source.indexOf(source[i]);
            own[i] = first < i ? own[first]
                               : materialForCopy(scene(), source[i], copyMode, copyMode == CopyForMerge && front);
        }
    }
    m_shape = other.m_shape;
    m_perimProperties = other.m_perimProperties;
    m_holeProperties = other.m_holeProperties;
    bumpCounter(1);
}
