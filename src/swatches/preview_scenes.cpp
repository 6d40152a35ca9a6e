#include "swatches/preview_scenes.h"

#include "document/default_scene.h"
#include "modeling/extruded_object.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "swatches/preset_library.h"

static CameraX& addCamera(SceneX& scene, const Vec3& eye)
{
    auto& camera = *new CameraX(&scene, "dflt_cam");
    camera.setEye(eye);
    camera.setFieldOfView(50);
    camera.setProjection(Camera::ORTHOGRAPHIC);
    return camera;
}

static void copyLights(SceneX& scene, SceneX& source)
{
    for (int i = 0; i < source.lightCount(); i++)
        if (LightX& light = *source.lightAt(i); light.isEnabled())
            new LightX(&scene, light.name(), light);
}

static void addDefaultMaterial(SceneX& scene, float grey)
{
    auto* material = new MaterialX(&scene, "defaultMtl");
    material->setDiffuse({grey, grey, grey, 1});
    material->keep = 1;
}

// Under a group that turns it, and with its pivot at the world's origin: so many units above its middle.
static void addTurningObject(Object& object, double pivotAbove)
{
    SceneX& scene = *object.scene();
    new Group(&scene, "parent");
    object.setParentByName("parent");
    const Vec3 pivot = object.geometryBounds(FinalQuality).centre() + Vec3(0, pivotAbove, 0);
    object.transform().setOrigin(pivot);
    object.transform().setTranslation(-pivot);
}

template <class T>
static T& copyPreset(SceneX& scene, const char* name, const char* presetName)
{
    return *new T(&scene, name, static_cast<T&>(*PresetLibrary::object(presetName)));
}

std::unique_ptr<SceneX> makeMaterialPreviewScene(const char* name, SceneX* lightSource)
{
    auto scene = std::make_unique<SceneX>(name);
    CameraX& camera = addCamera(*scene, {0, 0, 300});
    if (lightSource)
        copyLights(*scene, *lightSource);
    else
        createDefaultLights(scene.get(), ThreeLights);
    auto& ball = copyPreset<ObjectP>(*scene, "ball", "sphere");
    new MaterialX(scene.get(), "ballMtl");
    ball.setMaterialByName(0, "ballMtl", true);
    camera.frameAll(0.1, false);
    return scene;
}

std::unique_ptr<SceneX> makeDirectionPreviewScene(const char* name, SceneX* lightSource)
{
    auto scene = std::make_unique<SceneX>(name);
    addCamera(*scene, {0, 0, 100}).setOrthoWidth(125);
    if (lightSource) {
        copyLights(*scene, *lightSource);
    } else {
        auto* ambient = new LightX(scene.get(), "Ambient");
        ambient->setType(LightX::AMBIENT);
        ambient->setColor({0.5f, 0.5f, 0.5f, 1});
        auto* light = new LightX(scene.get(), "Light 1");
        light->setType(LightX::DIRECTIONAL);
        light->transform().setRotation({-90, 0, 0});
    }
    auto& arrow = copyPreset<ObjectP>(*scene, "arrow", "directionIcon");
    addTurningObject(arrow, -10);
    arrow.transform().setRotation({90, 0, 0}); // its tip towards the camera
    addDefaultMaterial(*scene, 0.5f);
    return scene;
}

std::unique_ptr<SceneX> makeObjectStylePreviewScene(const char* name, SceneX* lightSource)
{
    auto scene = std::make_unique<SceneX>(name);
    auto* camera = new CameraX(scene.get(), "dflt_cam");
    applyViewPreset(camera, HighRightView, true, false);
    applyLensPreset(camera, TelephotoLens);
    camera->setTarget({8.294476, 8.294476, 8.294476});
    camera->setDistance(355.455464);
    camera->setAspect(1.919003);
    camera->setOrthoWidth(235.580179);
    if (lightSource)
        copyLights(*scene, *lightSource);
    else
        createDefaultLights(scene.get(), FullRig);
    addTurningObject(copyPreset<ObjectX>(*scene, "oStyleObject", "defaultObjXStyleObject"), 0);
    addDefaultMaterial(*scene, 0.8f);
    return scene;
}
