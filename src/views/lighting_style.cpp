#include "views/lighting_style.h"

VolmoLightingStyle::VolmoLightingStyle(SceneX* scene, SceneX*) : VolmoStyle(scene) {}
VolmoLightingStyle::VolmoLightingStyle(SceneX* scene, VolmoLightingStyle&, const char*, CopyMode) : VolmoStyle(scene) {}

SceneX* VolmoLightingStyle::styleScene() const
{
    return nullptr;
}

Registry& VolmoLightingStyle::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}
