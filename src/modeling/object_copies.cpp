// Copies of extruded objects: what becomes of the profile and the style that an object names.
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"

ObjectX::ObjectX(SceneX* scene, const char* name, ObjectX& other) : ObjectX(scene, name)
{
    copySettings(other);
    m_profile = other.m_profile;
    m_style = other.m_style;
}

// The style of the same name or, where there is none and with CopyWithinScene, a new copy. With CopyOver the one that
// is there takes the other's settings.
static NamedRef styleForCopy(SceneX* scene, const NamedRef& source, CopyMode copyMode)
{
    auto* style = memberAs<ObjectXStyle>(source);
    if (copyMode == CopyShared || !style)
        return source;
    ObjectXStyle* present = scene->findObjectStyle(style->name());
    if (!present || copyMode == CopyWithinScene)
        return (new ObjectXStyle(scene, *style, copyMode == CopyForLibrary ? CopyForLibrary : CopyOver))->ref();
    if (copyMode == CopyOver)
        present->copyFrom(*style);
    return present->ref();
}

ObjectX::ObjectX(SceneX* scene, ObjectX& other, CopyMode copyMode) : ObjectX(scene, other.name())
{
    saveFlag = other.saveFlag;
    copySettings(other);
    // Each letter has a profile of its own. The names of these mean nothing: the other scene's text has the same ones.
    const bool duplicate = copyMode == CopyWithinScene || copyMode == CopyForMerge || isTextCharacterObject(&other);
    m_profile = profileForCopy(scene, other.m_profile, copyMode, duplicate, m_profile);
    m_style = styleForCopy(scene, other.m_style, copyMode);

    // A copied letter is a new letter of its text.
    ProfileT* letter = characterProfile(this);
    if (letter && copyMode != CopyShared && scene == other.scene() && letter->textChar()) {
        TextBlock& block = *letter->textBlock();
        block.appendChar(TextChar(*letter->textChar()));
        letter->setCharIndex(block.charCount() - 1);
    }
}

void ObjectX::assign(ObjectX& other, CopyMode copyMode)
{
    if (this == &other)
        return;
    copySettings(other);
    ProfileT *letter = characterProfile(this), *source = characterProfile(&other);
    if (copyMode == CopyOver && letter && source)
        letter->copyFrom(*source);
    else
        m_profile = profileForCopy(scene(), other.m_profile, copyMode, copyMode == CopyOver && source, m_profile);
    m_style = styleForCopy(scene(), other.m_style, copyMode);
}

void ObjectX::copySettings(ObjectX& other)
{
    copyFrom(other);
    extrusionKind = other.extrusionKind;
    m_meshingOn = other.m_meshingOn;
    m_draft = other.m_draft;
    m_best = other.m_best;
}
