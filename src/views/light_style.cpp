#include "views/light_style.h"

VolmoLightStyle::VolmoLightStyle(SceneX* scene) : VolmoStyle(scene) {}
VolmoLightStyle::VolmoLightStyle(SceneX* scene, VolmoLightStyle&, const char*, CopyMode) : VolmoStyle(scene) {}
VolmoLightStyle::VolmoLightStyle(SceneX* scene, LightX&, CopyMode) : VolmoStyle(scene) {}

LightX* VolmoLightStyle::light() const
{
    return nullptr;
}

void VolmoLightStyle::applyToLight(LightX&) {}
void VolmoLightStyle::applyToPreset(VolmoLightStyle&) {}

Registry& VolmoLightStyle::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}
