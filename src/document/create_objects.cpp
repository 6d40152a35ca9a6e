// Ready-made objects for the scene: solids and flags.
#include "anim/flag_cluster.h"
#include "core/feedback.h"
#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "timeline/track_manager.h"

// Makes an object at the origin, in the default group. Interactively it gets its track and is what is selected then;
// the camera frames the first object of a scene, unless it is animated.
template <class Make>
static int create(SceneX* scene, bool interactive, const char* name, Make make)
{
    const WaitCursor cursor(1);
    QuorvaneApp& app = *getApp();
    VolmoObjectManager& objects = *app.objectManager;
    if (!scene)
        scene = currentScene();
    const int countBefore = scene->objectCount();
    Object& object = make(*scene, freeName(*scene, name).c_str());
    objects.putIntoGroup(app.prefs->defaultGroup, &object, false, true);
    if (!interactive)
        return 0;
    app.trackManager->addTracksForNewObjects(countBefore, false);
    recordUndoCreatedOne(&object);
    scene->select(&object);
    objects.finishCreation(!countBefore);
    updatePanel(PreviewPanel); // also its menus: the first object sets the lens
    return 0;
}

int VolmoObjectManager::createPrimitive(SceneX* scene, bool interactive)
{
    return create(scene, interactive, "Primitive.1", [](SceneX& owner, const char* name) -> Object& {
        auto& solid = *new ObjectP(&owner, name);
        solid.setRelatedKey(newRelatedKeyName(&owner).cStr());
        solid.setPrimitiveType(PrimitiveSphere);
        solid.setPrimVal1(50);
        solid.setOrigName(""); // it comes from no file
        return solid;
    });
}

int VolmoObjectManager::createFlag(SceneX* scene, bool interactive)
{
    return create(scene, interactive, "Flag.1", [&](SceneX& owner, const char* name) -> Object& {
        auto& flag = *new FlagCluster(&owner, name);
        if (interactive) {
            flag.setHardShadingAngle(getApp()->prefs->hardShadingAngle, true);
            flag.geometryBounds(PreviewQuality); // makes its parts
        }
        return flag;
    });
}
