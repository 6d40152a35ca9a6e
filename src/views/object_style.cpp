#include "views/object_style.h"

VolmoObjectStyle::VolmoObjectStyle(SceneX* scene) : VolmoStyle(scene) {}
VolmoObjectStyle::VolmoObjectStyle(SceneX* scene, VolmoObjectStyle&, const char*, CopyMode) : VolmoStyle(scene) {}

VolmoObjectStyle::VolmoObjectStyle(SceneX* scene, ObjectXStyle&, bool useDefaultScene, CopyMode)
    : VolmoStyle(scene), useDefaultScene(useDefaultScene)
{
}

ObjectXStyle* VolmoObjectStyle::extrusionStyle() const
{
    return nullptr;
}

Registry& VolmoObjectStyle::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}
