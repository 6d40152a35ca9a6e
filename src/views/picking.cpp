#include "views/picking.h"

#include "document/scene_manager.h"
#include "render/render_host.h"
#include "render/scene_renderer.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>

static bool isShown(Object& object)
{
    SceneX& scene = *object.scene();
    const auto& whole = static_cast<DAGNode&>(*scene.selectableAncestor(&object)); // a part hides with it
    return whole.isEnabled() && object.opacity > 0 &&
           (&scene != renderHost().currentScene() || renderHost().isObjectShown(object));
}

PickedElement pickAlongRay(SceneX* scene, const Segment3& ray, bool flat, const Array<Object*>* objects)
{
    PickedElement picked;
    double nearest = 1;
    const int count = objects ? objects->count() : scene->objectCount();
    for (int i = 0; i < count; i++) {
        Object* object = objects ? (*objects)[i] : scene->objectAt(i);
        int element;
        double t;
        if (isShown(*object) && object->pickPolygon(ray, element, t, flat) && t < nearest) {
            picked = {object, element};
            nearest = t;
        }
    }
    return picked;
}

PickedElement pickAtPixel(Camera* camera, int width, int height, double x, double y, bool useOutputAspect, bool flat,
                          const Array<Object*>* objects)
{
    const RenderContext& output = sceneRenderer().current;
    const double frameAspect = std::round(output.fullWidth) / std::round(output.fullHeight);
    const double aspect = camera->getAspect();
    // From the middle of the frame, in its widths and heights. A solid view shows more than the frame.
    double u = width > 1 ? x / (width - 1) - 0.5 : 0, v = height > 1 ? y / (height - 1) - 0.5 : 0;
    if (useOutputAspect) {
        camera->setAspect(frameAspect);
    } else if (!flat) {
        const double wider = std::max(aspect / (frameAspect * output.pixelAspect), 1.0);
        u *= wider;
        v *= wider;
    }
    const Segment3 ray = camera->worldRay(0.5 + u, 0.5 + v);
    camera->setAspect(aspect);
    return pickAlongRay(camera->scene(), ray, flat, objects);
}

int pickMaterialSlotAtPixel(Camera* camera, int width, int height, double x, double y, Object*& object)
{
    const PickedElement picked = pickAtPixel(camera, width, height, x, y, false, false);
    object = picked.object;
    return object ? object->elementMaterialIndex(picked.element, true, PreviewQuality) : -1;
}
