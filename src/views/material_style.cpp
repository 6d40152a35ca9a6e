#include "views/material_style.h"

VolmoMaterialStyle::VolmoMaterialStyle(SceneX* scene) : VolmoStyle(scene) {}
VolmoMaterialStyle::VolmoMaterialStyle(SceneX* scene, VolmoMaterialStyle&, const char*, CopyMode) : VolmoStyle(scene) {}
VolmoMaterialStyle::VolmoMaterialStyle(SceneX* scene, MaterialX&, CopyMode) : VolmoStyle(scene) {}

MaterialX* VolmoMaterialStyle::material() const
{
    return nullptr;
}

void VolmoMaterialStyle::setShadingStyle(int) {}
void VolmoMaterialStyle::setDiffuseColor(const qvColor&) {}
void VolmoMaterialStyle::setMap(MaterialX::Map, const char*, qvPicture*) {}
void VolmoMaterialStyle::setHighlightSharpness(double, bool) {}
void VolmoMaterialStyle::setHighlightBrightness(double, bool) {}
void VolmoMaterialStyle::setBumpiness(double, bool) {}
void VolmoMaterialStyle::setTransparency(double, bool) {}
void VolmoMaterialStyle::setReflectivity(double, bool) {}
void VolmoMaterialStyle::enableMap(MaterialX::Map, bool) {}

int VolmoMaterialStyle::shadingStyle() const
{
    return 0;
}

qvColor VolmoMaterialStyle::diffuseColor() const
{
    return {};
}

double VolmoMaterialStyle::highlightSharpness() const
{
    return 0;
}

double VolmoMaterialStyle::highlightBrightness() const
{
    return 0;
}

double VolmoMaterialStyle::bumpiness() const
{
    return 0;
}

double VolmoMaterialStyle::transparency() const
{
    return 0;
}

double VolmoMaterialStyle::reflectivity() const
{
    return 0;
}

ImageMap* VolmoMaterialStyle::map(MaterialX::Map) const
{
    return nullptr;
}

const char* VolmoMaterialStyle::mapPath(MaterialX::Map) const
{
    return nullptr;
}

qvPicture* VolmoMaterialStyle::mapPicture(MaterialX::Map) const
{
    return nullptr;
}

bool VolmoMaterialStyle::isMapEnabled(MaterialX::Map) const
{
    return false;
}

void VolmoMaterialStyle::applyToMaterial(MaterialX&) {}
void VolmoMaterialStyle::applyToPreset(VolmoMaterialStyle&) {}

Registry& VolmoMaterialStyle::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}
