// The application without its window: what its menus do, what it remembers, and the frame that the image host gets.
#include "../tools/typed_text.h"
#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "application.h"
#include "core/global_buffer.h"
#include "document/frame_manager.h"
#include "document/menu_commands.h"
#include "document/object_manager.h"
#include "document/prefs.h"
#include "document/ui_strings.h"
#include "images/image.h"
#include "play.h"
#include "render/scene_renderer.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "ui/string_table.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

class Application : public testing::Test
{
protected:
    TestApplication application;
    QuorvaneApp& app = *application.app;

    void addBall(const char* name)
    {
        auto& ball = *new ObjectP(&application.scene(), name);
        ball.setPrimitiveType(PrimitiveSphere);
        ball.setPrimVal1(60);
        ball.connectPorts();
        ball.pushPortSettings();
    }
    std::string recentProjects() const
    {
        std::string names;
        for (int i = 0; i < app.prefs->recentProjectCount(); i++) {
            char name[256];
            app.prefs->recentProject(i).getFileName(name, 255);
            names += name;
        }
        return names;
    }
    // Chooses the item, and answers what opens.
    void choose(int item, const std::string& script)
    {
        play([this, item] { app.onCommand(item); }, script);
    }
};

TEST(UiTexts, DependOnTheProgram)
{
    EXPECT_EQ(uiString(5), nullptr);
    for (const bool isProgram : {false, true}) {
        QuorvaneApp app(isProgram);
        app.stringTable = new qvStringTable;
        fillUiStringTable(*app.stringTable);
        EXPECT_STREQ(uiString(4), isProgram ? "Render Frame" : "OK");
        EXPECT_STREQ(uiString(53), isProgram ? "Final:" : "Best:");
        EXPECT_STREQ(uiString(439), "Select \\ Structure");
        for (const int unused : {-1, 268, 416, 513})
            EXPECT_EQ(uiString(unused), nullptr);
    }
    EXPECT_EQ(uiString(5), nullptr);
}

TEST_F(Application, RemembersTheLastTenProjects)
{
    VolmoPrefs& prefs = *app.prefs;
    for (const char* path : {"C:\\a", "C:\\b", "C:\\A", "C:\\a"})
        prefs.addRecentProject(path);
    EXPECT_EQ(recentProjects(), "aAb");
    prefs.addRecentProject(prefs.recentProject(2));
    EXPECT_EQ(recentProjects(), "baA");
    for (const char* path : {"1", "2", "3", "4", "5", "6", "7", "8"})
        prefs.addRecentProject(path);
    EXPECT_EQ(recentProjects(), "87654321ba");
    prefs.appendRecentProject("last");
    prefs.removeRecentProject(-1);
    prefs.removeRecentProject(10);
    EXPECT_EQ(recentProjects(), "87654321ba");
}

TEST_F(Application, KeepsPresetsInTheirFolder)
{
    FilePath path;
    userPresetPath("Poses", "a\\../x", path);
    EXPECT_TRUE(std::string(path).ends_with("\\Quorvane\\3D Volumora\\Motivora Presets\\Poses\\a_.._x")) << path;
    userPresetPath("Poses", "..", path);
    EXPECT_TRUE(path.isEmpty());
}

TEST_F(Application, MenusOpenAndSaveProjects)
{
    addBall("ball");
    choose(SaveSceneAsCommand, "answer file=" + (application.folder / "one").string() + " ok");
    EXPECT_STREQ(app.currentFile.name(), "one.qvp");
    choose(NewSceneCommand, "");
    EXPECT_EQ(application.scene().objectCount(), 0);
    EXPECT_STREQ(app.currentFile.path(), "");

    std::ofstream(application.folder / "damaged.qvp") << "Version 4\nnonsense";
    app.prefs->addRecentProject(application.path("damaged.qvp").c_str());
    app.prefs->addRecentProject(application.path("gone.qvp").c_str());
    ASSERT_EQ(recentProjects(), "gone.qvpdamaged.qvpone.qvp");
    choose(FirstRecentCommand + 2, "");
    EXPECT_TRUE(application.scene().findObject("ball"));
    EXPECT_STREQ(app.currentFile.name(), "one.qvp");

    choose(FirstRecentCommand + 1, "answer ok\nexpect \"*Unable to open:*gone.qvp*\" last box");
    EXPECT_EQ(recentProjects(), "one.qvpdamaged.qvp");
    choose(FirstRecentCommand + 1, "answer ok");
    EXPECT_STREQ(app.currentFile.name(), "one.qvp");
    EXPECT_TRUE(application.scene().findObject("ball"));
}

TEST_F(Application, AsksBeforeASceneGoesThatIsInNoProject)
{
    const auto file = [&](const char* name) { return "answer file=" + (application.folder / name).string() + " ok\n"; };
    addBall("ball");
    choose(SaveSceneAsCommand, file("one"));
    const auto edit = [&] { app.objectManager->createPrimitive(nullptr, true); };
    edit();
    const std::string asked = "expect \"*Would you like to save*\" last box";
    for (const int item : {int(NewSceneCommand), int(OpenSceneCommand), int(FirstRecentCommand)}) {
        choose(item, "answer Cancel\n" + asked);
        choose(item, "answer Yes\nanswer cancel"); // without a name it isn't saved
        EXPECT_EQ(application.scene().objectCount(), 2);
    }
    choose(FirstRecentCommand, "answer Yes\n" + file("two")); // which now comes before it in the list
    EXPECT_STREQ(app.currentFile.name(), "one.qvp");
    EXPECT_EQ(application.scene().objectCount(), 1);
    choose(FirstRecentCommand + 1, "");
    EXPECT_EQ(application.scene().objectCount(), 2);

    typeText("A", textAttr("Liberation Sans", 90), true);
    choose(SaveSceneAsCommand, file("text"));
    choose(FirstRecentCommand, "");
    recordUndoChangeOne(application.scene().objectAt(0), false);
    app.sceneManager->undo(); // so it is in the project as it was
    choose(NewSceneCommand, "");
    EXPECT_EQ(application.scene().objectCount(), 0);

    addBall("ball"); // without a step, as the title that a photo brings
    choose(NewSceneCommand, "answer No\n" + asked);
    EXPECT_EQ(application.scene().objectCount(), 0);
}

// Its panels ask the managers, which may be gone soon.
TEST_F(Application, AFailureLeavesNoWindowBehind)
{
    struct Faulty : ObjectP {
        using ObjectP::ObjectP;
        int write(CommandIO&) override { throw std::bad_alloc(); }
    };
    new Faulty(&application.scene(), "faulty"); // the window keeps the scene's text for Cancel
    EXPECT_THROW(app.runWindow("3D Text", true), std::bad_alloc);
    EXPECT_EQ(app.frameManager->frameWindow, nullptr);
}

// The picture is made of what the tracks say.
TEST_F(Application, OfflineViewsGoWithTheWindow)
{
    addBall("ball");
    CameraX& camera = *application.scene().cameraAt(0);
    VolmoTrackManager& tracks = *app.trackManager;
    tracks.addTrack("Camera Track", Array<SceneMember*>(), AnimTrack::CameraTrack);
    camera.setDistance(777);
    Array<SceneMember*> cameras;
    cameras.append(&camera);
    tracks.trackAt(0)->insertSegment(Array<SceneMember*>(), cameras, PoseSegment, 60, 60);
    tracks.setCurrentTime(0);
    play([this] { app.runWindow("3D Text", true); },
         "click id:5\nchoose id:4 \"Fisheye (12mm)\"\nframe 60\nclick text:OK");
    EXPECT_EQ(camera.getDistance(), 777);
    EXPECT_EQ(camera.getLens(), 50);
}

TEST_F(Application, OffersToKeepAMaterialThatOnlyTheEditorHas)
{
    addStep("editor", [this] { app.frameManager->showPanel(MaterialPanel); });
    const std::string edit = "editor\ndrag class:VolmoMaterialPanel>id:14 10 16 60 16 3\n";
    const std::string asked = "\nexpect \"*permanently removed*\" text active\n";
    const auto run = [&](const std::string& script) {
        play([this] { app.runWindow("3D Text", true); }, edit + script);
        return VolmoSceneManager::swatchFileExists(MaterialSwatch, "New Material.");
    };
    EXPECT_FALSE(run("click text:Cancel"));
    for (const std::string leave : {"click text:OK", "key ctrl+n", "key ctrl+o"}) // Escape leads back to the window
        EXPECT_FALSE(run(leave + asked + "key Escape\n" + leave + asked + "key Escape\nclick text:Cancel")) << leave;
    EXPECT_FALSE(run("key ctrl+n" + asked + "answer No\nclick text:OK"));
    const std::string cancelled =
        "key ctrl+p\nkey ctrl+n\nexpect \"*save the current scene*\" text active\nanswer Cancel\n";
    EXPECT_TRUE(run(cancelled + "click text:OK" + asked + "answer Yes"));
}

TEST_F(Application, RecordAndPreferencesOutliveTheRun)
{
    addBall("ball");
    VolmoPrefs& prefs = *app.prefs;
    prefs.duplicationOffset = {1, 2, 3};
    prefs.setShadowQuality(2048);
    prefs.hardShadingAngle = 12.5;
    prefs.doIMentionWebUpdates = false;
    prefs.addRecentProject("C:\\title \"A\".qvp");
    int size = 0;
    const std::unique_ptr<char[]> record = application.plug->saveSceneToMemory(size);
    EXPECT_EQ(app.sceneManager->savePrefs(), 0);
    application.plug->destroyApp();
    EXPECT_EQ(getApp(), nullptr);

    ASSERT_EQ(application.plug->start(0), 0);
    const VolmoPrefs& read = *getApp()->prefs;
    EXPECT_EQ(read.duplicationOffset, Vec3(1, 2, 3));
    EXPECT_EQ(read.shadowQuality, 2048);
    EXPECT_EQ(read.hardShadingAngle, 12.5);
    EXPECT_FALSE(read.doIMentionWebUpdates);
    ASSERT_EQ(read.recentProjectCount(), 1);
    EXPECT_STREQ(read.recentProject(0), "C:\\title \"A\".qvp");

    EXPECT_EQ(currentScene()->objectCount(), 0);
    GlobalBuffer stored;
    std::memcpy(stored.allocate(size_t(size)), record.get(), size_t(size));
    EXPECT_EQ(application.plug->loadSceneFromMemory(stored.block()), 0);
    EXPECT_TRUE(currentScene()->findObject("ball"));
}

// An opened project may ask for anything in its views.
TEST_F(Application, HostGetsTheObjectsAlone)
{
    addBall("ball");
    RenderContext& settings = app.sceneManager->renderer->current;
    app.sceneManager->renderer->setFrameSize(40, 30, true);
    const std::unique_ptr<RasterImage> plain(application.plug->renderFrame(true));
    settings.noAlphaMask = settings.useBackgroundMedia = true;
    settings.glRenderMode = RenderContext::Wireframe;
    settings.blurShutter = 1;
    const std::unique_ptr<RasterImage> picture(application.plug->renderFrame(true));
    ASSERT_TRUE(plain && picture);
    ColorF row[40], plainRow[40];
    for (int y = 0; y < 30; y++) {
        picture->readRow(y, row);
        plain->readRow(y, plainRow);
        EXPECT_FALSE(std::memcmp(row, plainRow, sizeof row)) << y;
        EXPECT_EQ(row[0].a, 0);
        EXPECT_TRUE(y != 15 || row[20].a == 1);
    }
}

TEST_F(Application, ScriptsReachTheScene)
{
    addBall("ball");
    const std::string file = (application.folder / "scene.qvp").string();
    EXPECT_TRUE(plat::playScript(("frame 7\nscene " + file).c_str())) << plat::scriptError();
    EXPECT_EQ(app.sceneManager->loadScene(application.path("scene.qvp").c_str(), true, true, true, true), 0);
    EXPECT_TRUE(application.scene().findObject("ball"));
    EXPECT_EQ(application.scene().animGlobals()->currFrame(), 7);
    for (const char* wrong : {"frame soon", "command 4 2 1001", "scene"})
        EXPECT_FALSE(plat::playScript(wrong)) << wrong;
}
