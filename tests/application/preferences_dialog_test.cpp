// The preferences dialog: what is changed counts at once, and nothing else changes.
#include "application.h"
#include "document/prefs.h"
#include "document/undo.h"
#include "play.h"
#include "render/scene_renderer.h"
#include "scene/object.h"
#include "scene/primitive_object.h"
#include "ui/value_control.h"

struct PreferencesDialog : testing::Test, TestApplication {
    VolmoPrefs& prefs = *app->prefs;

    PreferencesDialog()
    {
        recordUndoCreatedOne(new ObjectP(&scene(), "box"));
        prefs.duplicationOffset.x = 12.5;
    }
    ~PreferencesDialog() override
    {
        realtimeSlidersFlag = true;
        saveModeFlag = 0;
        Object::setDefaultHardShadingAngle(40);
    }
    void use(const std::string& steps) // in the dialog
    {
        play([this] { app->sceneManager->showPreferences(); }, steps);
    }
};

TEST_F(PreferencesDialog, OkChangesOnlyWhatWasTyped)
{
    use("click text:OK");
    use("click id:9\nkey Enter\nclick id:14\ntype \"5\"\nclick text:OK");
    use("click id:14\ntype \"50\"\nkey Tab\nexpect \"5\" text id:14\nclick text:OK"); // more than there can be
    use("click id:9\ntype \"70\"\nkey Escape\nclick id:14\nkey Escape\nkey Escape");  // the last one closes it
    EXPECT_EQ(prefs.duplicationOffset, Vec3(12.5, -50, 0));
    EXPECT_EQ(undoSteps(), 1);

    use("click id:9\ntype \"1e3\"\nkey Tab\ntype \"-7.5\"\nkey Tab\nkey Tab\ntype \"30\"\nkey Tab\ntype \"7a\"\n"
        "key Tab\ntype \"-20\"\nclick text:OK"); // the last one is still being typed
    EXPECT_EQ(prefs.duplicationOffset, Vec3(13, -7.5, 0));
    EXPECT_EQ(prefs.hardShadingAngle, 30);
    EXPECT_EQ(Object::defaultHardShadingAngle(), 30);
    EXPECT_EQ(prefs.numberUndos, 7);
    EXPECT_EQ(undoSteps(), 0);
    EXPECT_EQ(app->sceneManager->renderer->current.groundOffset, -20);
}

TEST_F(PreferencesDialog, FactorySettingsComeBack)
{
    prefs.setShadowQuality(300);
    use("expect \"*500*\" text active\nclick id:3\nanswer menu=2048\nchoose id:4 \"ASCII (for Macintosh "
        "compatibility)\"\n"
        "expect \"*2000*ASCII*\" text active\nclick id:22\nclick id:23\nclick text:OK");
    EXPECT_EQ(app->sceneManager->renderer->current.shadowMapSize, 2048);
    EXPECT_TRUE(prefs.saveMode && saveModeFlag);
    EXPECT_FALSE(prefs.realtimeSliders || realtimeSlidersFlag || prefs.doIAlertAboutTweaks);

    use("click id:7\nexpect \"50\" text id:9\nexpect \"*500*Binary*\" text active\nclick text:OK");
    EXPECT_EQ(app->sceneManager->renderer->current.shadowMapSize, 512);
    EXPECT_EQ(prefs.duplicationOffset, Vec3(50, -50, 0));
    EXPECT_FALSE(prefs.saveMode || saveModeFlag);
    EXPECT_TRUE(prefs.realtimeSliders && realtimeSlidersFlag && prefs.doIAlertAboutTweaks);

    // Also those of the user that the scene has covered with the usual ones
    prefs.setNumberUndos(20);
    ASSERT_EQ(app->sceneManager->savePrefs(), 0);
    prefs.setNumberUndos(5);
    app->sceneManager->userSettings.setByScene();
    use("click id:7\nclick text:OK");
    ASSERT_EQ(app->sceneManager->savePrefs(), 0);
    app->sceneManager->loadScene(nullptr, false, false, false, true);
    EXPECT_EQ(prefs.numberUndos, 5);
}
