// The preset of an object style: depth, bevels and materials of extruded objects.
#pragma once

#include "managers/member_copy.h"
#include "views/style.h"

class ObjectXStyle;

class VolmoObjectStyle : public VolmoStyle
{
public:
    explicit VolmoObjectStyle(SceneX* scene); // with a new extrusion style
    VolmoObjectStyle(SceneX* scene, VolmoObjectStyle& source, const char* name, CopyMode copyMode);
    VolmoObjectStyle(SceneX* scene, ObjectXStyle& style, bool useDefaultScene, CopyMode copyMode);

    ObjectXStyle* extrusionStyle() const; // null: it is gone
    bool needsUpdate = false;
    bool useDefaultScene = true; // its picture shows the sample object, not the selected ones

    Registry& keywordTable() override;
    const char* className() const override { return "VolmoObjectStyle"; }
};
