#include "modeling/profile.h"

#include "scene/port.h"
#include "scene/scene.h"

void Profile::finishOutline()
{
    if (InputProfile2* outline = inputOutline())
        outline->setupHandles();
    touch();
}

Shape2DB* Profile::flattenAdaptive(double tolerance, double creaseAngle, int* stamp)
{
    OutputPort* port = findPort(FlattenedOutline);
    auto* polygons = static_cast<Shape2DB*>(port->getWith(FlattenSettings({tolerance, creaseAngle})));
    if (stamp)
        *stamp = port->changeStamp();
    return polygons;
}

Box2 Profile::bounds()
{
    Box2 bounds;
    const FlattenOptions usual;
    if (const Shape2DB* polygons = flattenAdaptive(usual.tolerance, usual.creaseAngle))
        for (int i = 0; i < polygons->polygonCount(); i++) {
            Box2 box;
            polygons->polygonBounds(box, i);
            bounds.extend(box.xmin, box.ymin);
            bounds.extend(box.xmax, box.ymax);
        }
    return bounds;
}

NamedRef profileForCopy(SceneX* scene, const NamedRef& source, CopyMode copyMode, bool duplicate,
                        const NamedRef& unresolved)
{
    if (copyMode == CopyShared)
        return source;
    auto* profile = memberAs<Profile>(source);
    if (!profile)
        return unresolved;
    Profile* present = scene->findProfile(profile->name());
    if (!present || duplicate)
        return profile->copyTo(scene, copyMode)->ref();
    if (copyMode == CopyOver && present != profile && !present->copyFrom(*profile))
        return profile->copyTo(scene, copyMode)->ref();
    return present->ref();
}
