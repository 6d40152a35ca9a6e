// The preset of a lighting: all lights of a scene, in a scene of its own.
#pragma once

#include "managers/member_copy.h"
#include "views/style.h"

class VolmoLightingStyle : public VolmoStyle
{
public:
    VolmoLightingStyle(SceneX* scene, SceneX* source); // with copies of the source's lights; null: none yet
    VolmoLightingStyle(SceneX* scene, VolmoLightingStyle& source, const char* name, CopyMode copyMode);

    SceneX* styleScene() const; // its own one, with the lights; null: none

    Registry& keywordTable() override;
    const char* className() const override { return "VolmoLightingStyle"; }
};
