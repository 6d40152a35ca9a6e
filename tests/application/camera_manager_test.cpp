// Views and lenses of the camera in use, and their menu.
#include "application.h"
#include "anim/anim_track.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/object_manager.h"
#include "render/scene_renderer.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "ui/menu.h"

#include <gtest/gtest.h>

class Cameras : public testing::Test
{
protected:
    TestApplication application;
    VolmoCameraManager& manager = *application.app->cameraManager;
    CameraX& camera = *currentCamera();

    std::string lensType() const
    {
        char text[8];
        camera.getLensType(text);
        return text;
    }
};

TEST_F(Cameras, StoredViewsComeBack)
{
    manager.applyViewPreset(RightView, false);
    camera.setOrthoWidth(123);
    manager.setCustomLens(135, false);
    EXPECT_EQ(lensType(), "#135");
    EXPECT_STREQ(manager.views()[0]->state.lensType, "#135");
    const Vec3 eye = camera.getEye();
    manager.addView("mine");

    manager.applyViewPreset(FrontView, false);
    manager.applyLensPreset(WideAngleLens, false);
    camera.setOrthoWidth(1);
    EXPECT_EQ(application.undoSteps(), 0);

    manager.applyViewPreset(9, true); // the current view isn't a stored one
    manager.applyViewPreset(11, true);
    EXPECT_EQ(application.undoSteps(), 0);
    EXPECT_EQ(lensType(), "2");

    manager.applyViewPreset(10, true);
    EXPECT_EQ(application.undoSteps(), 1);
    EXPECT_EQ(camera.getEye(), eye);
    EXPECT_EQ(camera.getTumbleLeftRight(), 90);
    EXPECT_EQ(camera.getOrthoWidth(), 123);
    EXPECT_EQ(camera.getLens(), 135);
    EXPECT_EQ(currentLens(), 135);
    manager.setCustomLens(135, true); // as it is
    EXPECT_EQ(application.undoSteps(), 1);

    manager.deleteView("Mine");
    EXPECT_NE(manager.findView("mine"), nullptr);
    manager.deleteView("mine");
    EXPECT_EQ(manager.findView("mine"), nullptr);
}

TEST_F(Cameras, AspectsFollowThePicture)
{
    const CameraX& profile = *application.scene().findCamera("profile_cam");
    const struct {
        int width, height;
        double aspect;
    } cases[] = {{200, 100, 2}, {200, 0, 1}, {0, 0, 1}, {1, 4, 0.25}};
    for (const auto& [width, height, aspect] : cases) {
        manager.updateCameraAspects(width, height);
        manager.updateProfileCameraAspect(width, height, true);
        EXPECT_EQ(camera.getAspect(), aspect) << width;
        EXPECT_EQ(profile.getAspect(), aspect) << width;
    }
}

TEST_F(Cameras, ObjectsFitIntoPicturesOfEveryShape)
{
    ObjectP::makeSphere(&application.scene(), "ball", 50);
    camera.setAspect(1.8); // that of the view
    const auto distanceIn = [&](int width, int height) {
        application.app->sceneManager->renderer->setFrameSize(width, height, true);
        manager.fitAll(false);
        EXPECT_EQ(camera.getAspect(), 1.8);
        return camera.getDistance();
    };
    const double upright = distanceIn(200, 300); // here the width counts
    EXPECT_NEAR(distanceIn(100, 300), upright, 1e-6);
    EXPECT_GT(distanceIn(300, 200), 1.2 * upright);
    EXPECT_GT(distanceIn(540, 100), 3 * upright);
}

TEST_F(Cameras, FirstObjectIsFramedUnlessTheViewIsAnimated)
{
    VolmoObjectManager& objects = *application.app->objectManager;
    manager.applyViewPreset(RightView, false);
    const Vec3 right = camera.getEye();
    objects.createPrimitive(nullptr, true);
    EXPECT_NE(camera.getEye(), right);
    undoLastStep(&application.scene());
    EXPECT_EQ(camera.getEye(), right);
    application.app->trackManager->addTrack("Camera Track", application.scene().members(CameraMember),
                                            AnimTrack::CameraTrack);
    objects.createPrimitive(nullptr, true);
    EXPECT_EQ(camera.getEye(), right);
}

TEST_F(Cameras, MenuListsStoredViews)
{
    qvMenu menu(qvRect(0, 0, 100, 20), nullptr, 1);
    manager.fillViewMenu(menu);
    EXPECT_EQ(menu.itemCount(), 8 + 1 + 3);
    manager.addView("one");
    manager.addView("two");
    manager.fillViewMenu(menu);
    EXPECT_EQ(menu.itemCount(), 8 + 1 + 2 + 1 + 3);
    char text[256];
    EXPECT_TRUE(menu.itemTextById(10525, text));
    EXPECT_STREQ(text, "two");
    EXPECT_TRUE(menu.itemTextById(10519, text));
    EXPECT_STREQ(text, "Top");
    EXPECT_TRUE(menu.itemTextById(10522, text));
    EXPECT_STREQ(text, "Save View...");
}
