// Makes the sample: a project with a gold title, and a picture to put it into.
//     sample_scene SCENE.qvp [PICTURE.png]
//     sample_scene --startup FILE      the settings of a new user alone, for the first start of an installed program
//
// The title is made by the operations that a user's clicks call, with the settings of a new user.
#include "app/plug.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/prefs.h"
#include "document/text_manager.h"
#include "landscape.h"
#include "metals.h"
#include "modeling/extrusion_style.h"
#include "own_settings.h"
#include "platform/own.h"
#include "render/scene_renderer.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "typed_text.h"

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>

static const char font[] = "Liberation Sans Bold";

static void makeTitle()
{
    VolmoObjectManager& objects = *getApp()->objectManager;
    SceneX& scene = *currentScene();
    typeText("Volumora", textAttr(font, 90), true);
    objects.finishCreation(true); // aims the camera, while there is no ground yet
    CameraX& camera = *currentCamera();
    applyLensText(&camera, "#35");
    camera.setTumbleLeftRight(18);
    camera.setTumbleUpDown(-10);
    camera.frameAll(0.05, false);

    Profile* bevel = libraryProfileInScene(&scene, libraryProfileIndex("Bevel, Medium"));
    Array<ObjectXStyle*> styles;
    objects.selectedStyles(styles);
    for (ObjectXStyle* style : styles) {
        style->setDepth(30);
        style->setPerimProfile(bevel->name());
    }
    objects.setPartMaterialOfSelection(0, addMetal(scene, "Gold").ref());
}

// Invisible, but for the shadows on it
static void makeGround()
{
    SceneX& scene = *currentScene();
    Box3 title;
    for (int i = 0; i < scene.objectCount(); i++)
        title.merge(scene.objectAt(i)->qualityWorldBounds(FinalQuality));
    auto* shadows = new MaterialX(&scene, "Shadows");
    shadows->style = MaterialX::SHADOW_CATCHER;
    ObjectP* ground = ObjectP::makePlane(&scene, "Ground", 1000, 600, 0);
    ground->transform().setRotation({-90, 0, 0});
    ground->transform().setTranslation({0, title.ymin, 0});
    for (int slot = 0; slot < 6; slot++)
        ground->setMaterialByName(slot, shadows->name(), true);
}

// The sun stands low behind the title, so that its shadow falls to the front. Another light shines on the letters.
static void setLights()
{
    SceneX& scene = *currentScene();
    LightX &sun = *scene.findLight("Light 1"), &front = *scene.findLight("Light 4");
    sun.transform().setRotation({-28, -140, 0});
    sun.setShadow(true);
    sun.setShadowSoftness(50);
    sun.setShadowDarkness(0.6);
    front.setFlag(false, DAGNode::Disabled);
    front.setColor({1, 0.95f, 0.9f, 1});
    front.setIntensity(0.85);
    front.transform().setRotation({-45, -50, 0});
    getApp()->prefs->setShadowQuality(2048);
    getApp()->sceneManager->renderer->setAntiAliasPreset(10);
    getApp()->sceneManager->renderer->current.useBackgroundMedia = true;
}

int main(int argc, char** argv)
{
    const bool isStartup = argc > 2 && !std::strcmp(argv[1], "--startup");
    if (argc < 2 || (argv[1][0] == '-' && !isStartup)) {
        std::fprintf(stderr, "sample_scene SCENE.qvp [PICTURE.png] | --startup FILE\n");
        return 2;
    }
    setenv("QV_OUTLET", "none", 1); // the size of the screen stands in every project
    bool isInstalled;
    VolmoTextManager::findFont(font, &isInstalled);
    if (!isInstalled && !isStartup) {
        std::fprintf(stderr, "The font %s isn't installed.\n", font);
        return 1;
    }
    const OwnSettings settings;
    const std::unique_ptr<VolumoraPlug> plug(newVolumoraPlug(3));
    int result = plug->start(0);
    if (!result) {
        if (!isStartup) {
            makeTitle();
            makeGround();
            setLights();
            forgetPhotoPlaces(*currentScene());
        }
        qvFileSpec file(plat::fromLinux(std::filesystem::absolute(argv[isStartup ? 2 : 1]).c_str()).c_str());
        result = getApp()->sceneManager->saveProject(file, false);
    }
    plug->destroyApp();
    if (!result && !isStartup && argc > 2 && !savePicture(paintLandscape(900, 600), argv[2]))
        result = -1;
    return result ? 1 : 0;
}
