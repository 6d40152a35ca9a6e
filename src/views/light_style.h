// The preset of a light.
#pragma once

#include "managers/member_copy.h"
#include "views/style.h"

class LightX;

class VolmoLightStyle : public VolmoStyle
{
public:
    explicit VolmoLightStyle(SceneX* scene); // with a new light
    VolmoLightStyle(SceneX* scene, VolmoLightStyle& source, const char* name, CopyMode copyMode);
    VolmoLightStyle(SceneX* scene, LightX& light, CopyMode copyMode); // a copy only from another scene

    LightX* light() const;                       // null: it is gone
    void applyToLight(LightX& target);           // which stays on or off
    void applyToPreset(VolmoLightStyle& target); // with undo and thumbnail

    Registry& keywordTable() override;
    const char* className() const override { return "VolmoLightStyle"; }
};
