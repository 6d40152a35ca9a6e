// The scenes that the program makes itself.
#include "document/default_scene.h"
#include "modeling/extruded_object.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "swatches/preset_library.h"
#include "swatches/preview_scenes.h"

#include <gtest/gtest.h>

TEST(DefaultScene, HoldsWhatTextNeeds)
{
    EXPECT_EQ(libraryProfileIndex("Wavey"), -1);
    initStartupResources();
    EXPECT_EQ(libraryProfileIndex("Wavey"), 106);
    EXPECT_EQ(libraryProfileIndex("wavey"), 8);

    const std::unique_ptr<SceneX> scene = makeDefaultScene("Untitled", true);
    scene->deleteUnusedMembers();
    EXPECT_STREQ(scene->groupAt(0)->name(), "|VOLMO_GROUP0");
    EXPECT_EQ(scene->cameraCount(), 3);
    EXPECT_TRUE(scene->findMaterial("defaultMtl"));
    ASSERT_TRUE(scene->findObjectStyle("defaultObjXStyle"));
    Profile* bevel = scene->findObjectStyle("defaultObjXStyle")->holeProfile();
    ASSERT_TRUE(bevel);
    EXPECT_EQ(bevel->bounds().ymax, 100);
    EXPECT_EQ(libraryProfileInScene(scene.get(), 8), bevel);
    EXPECT_EQ(libraryProfileInScene(scene.get(), -1), nullptr);
}

TEST(DefaultScene, LightsAreResetAsFarAsTheyExist)
{
    const std::unique_ptr<SceneX> scene = makeDefaultScene("Untitled", false);
    ASSERT_EQ(scene->lightCount(), 7);
    scene->deleteMember(scene->lightAt(6));
    scene->lightAt(1)->setFlag(true, DAGNode::Disabled);
    scene->lightAt(2)->setIntensity(9);
    configureLightRig(scene.get(), FullRig);
    std::string shown;
    for (int i = 0; i < scene->lightCount(); i++)
        shown += scene->lightAt(i)->isEnabled() ? "1" : "0";
    EXPECT_EQ(shown, "111100");
    EXPECT_EQ(scene->lightAt(2)->getIntensity(), 0.8);
}

TEST(Lens, TextAndPresetAgree)
{
    const struct {
        const char* text;
        int projection;
        double aperture, lens;
        const char* type;
    } cases[] = {
        {"0", Camera::ORTHOGRAPHIC, 200, 77, "0"}, {"3", Camera::PERSPECTIVE, 35, 50, "3"},
        {"6", Camera::PERSPECTIVE, 35, 1000, "6"}, {"#135", Camera::PERSPECTIVE, 35, 135, "#135"},
        {"7", Camera::PERSPECTIVE, 50, 77, "3"},
    };
    SceneX scene;
    for (const auto& c : cases) {
        CameraX camera(&scene, "camera");
        camera.setAperture(50);
        camera.setLens(77);
        applyLensText(&camera, c.text);
        char type[8];
        camera.getLensType(type);
        EXPECT_STREQ(type, c.type);
        EXPECT_EQ(camera.getProjection(), c.projection) << c.text;
        EXPECT_EQ(camera.getAperture(), c.aperture) << c.text;
        EXPECT_EQ(camera.getLens(), c.lens) << c.text;
    }
}

TEST(PreviewScenes, TakeTheLightsThatAreOn)
{
    initStartupResources();
    const std::unique_ptr<SceneX> source = makeDefaultScene("Untitled", false);
    const struct {
        std::unique_ptr<SceneX> (*make)(const char* name, SceneX* lightSource);
        const char* object;
        int ownLights;
    } cases[] = {{makeMaterialPreviewScene, "ball", 3},
                 {makeDirectionPreviewScene, "arrow", 2},
                 {makeObjectStylePreviewScene, "oStyleObject", 7}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.make("preview", nullptr)->lightCount(), c.ownLights);
        const std::unique_ptr<SceneX> scene = c.make("preview", source.get());
        EXPECT_EQ(scene->lightCount(), 4);
        ASSERT_TRUE(scene->findObject(c.object));
        EXPECT_GT(scene->findObject(c.object)->geometry(PreviewQuality)->polygonCount(), 50);
    }
}
