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

// What a slot of a copy shall refer to in its scene. With CopyShared that is the very material; else the one of the
// same name or, where there is none and in the modes that duplicate, a new copy. With CopyOver the one that is there
// takes the other's settings.
static NamedRef materialForCopy(SceneX* scene, const NamedRef& source, CopyMode copyMode, bool front)
{
    if (copyMode == CopyShared)
        return source;
    const auto* material = memberAs<MaterialX>(source);
    if (!material)
        return scene->reference("defaultMtl");
    MaterialX* present = scene->findMaterial(material->name());
    const bool duplicate = (copyMode == CopyWithinScene || (copyMode == CopyForMerge && front)) &&
                           std::strcmp(material->name(), "defaultMtl");
    if (!present || duplicate)
        return (new MaterialX(scene, *material, copyMode))->ref();
    if (copyMode == CopyOver && present != material)
        present->assign(*material);
    return present->ref();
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
            own[i] = first < i ? own[first] : materialForCopy(scene(), source[i], copyMode, front);
        }
    }
    m_shape = other.m_shape;
    m_perimProperties = other.m_perimProperties;
    m_holeProperties = other.m_holeProperties;
    bumpCounter(1);
}
