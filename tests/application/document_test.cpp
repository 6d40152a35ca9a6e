// The scene document as text, in files and in memory: what is saved comes back, and no failure costs the scene.
#include "../tools/typed_text.h"
#include "anim/anim_globals.h"
#include "anim/flag_cluster.h"
#include "anim/show_frame.h"
#include "application.h"
#include "core/file_path.h"
#include "document/camera_manager.h"
#include "document/prefs.h"
#include "full_disk.h"
#include "member_text.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "play.h"
#include "render/scene_renderer.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/undo_history.h"

#include <gtest/gtest.h>

#include <fstream>

class Document : public testing::Test
{
protected:
    TestApplication application;
    VolmoSceneManager& manager = *application.app->sceneManager;

    SceneX& scene() const { return application.scene(); }

    // The manager's lines
    std::string text()
    {
        scene().markUsedMembers();
        return textOf(manager);
    }

    int read(const std::string& lines)
    {
        HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, lines.size());
        std::memcpy(GlobalLock(block), lines.data(), lines.size());
        const int result = manager.readSceneFromMemory(block, false, 0, false);
        GlobalFree(block);
        return result;
    }

    int load(const char* name) { return manager.loadScene(application.path(name).c_str(), true, true, false, true); }

    int save(const char* name)
    {
        qvFileSpec file(application.path(name).c_str());
        return manager.saveProject(file, false);
    }

    std::string contents(const char* name) const
    {
        std::ifstream file(application.folder / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void write(const char* name, const std::string& contents) const
    {
        std::ofstream(application.folder / name, std::ios::binary) << contents;
    }

    // Something of each kind that a scene can hold
    void fillScene()
    {
        typeText("AB\rC", textAttr("Liberation Sans", 100), true);
        auto* gold = new MaterialX(&scene(), "gold");
        gold->setColorMap("wood");
        (new ImageMap(&scene(), "wood"))->setImagePath("C:\\pictures\\wood.jpg");
        scene().findObjectStyle("defaultObjXStyle")->setMaterial(0, "gold", true);
        application.app->objectManager->createFlag(nullptr, true);
        manager.setBackgroundImage("C:\\pictures\\sky.jpg", nullptr, true);
        application.app->cameraManager->addView("from \"above\"");
        // Opened once, it changes no more: nothing is selected, and primitives have another word for no file type.
        save("filled.qvp");
        load("filled.qvp");
    }
};

TEST_F(Document, ComesBackEqual)
{
    fillScene();
    const std::string saved = text();
    for (const char* member : {"begin TextBlock", "begin ObjectX\n", "begin AnimTrack", "begin ObjectC-FlagCluster",
                               "imageFile", "wood.jpg", "BackgroundMedia", "from \\\"above\\\""})
        EXPECT_NE(saved.find(member), std::string::npos) << member;

    EXPECT_EQ(read(saved), 0);
    EXPECT_EQ(text(), saved);

    EXPECT_EQ(save("scene.qvp"), 0);
    EXPECT_EQ(manager.loadScene(nullptr, true, true, false, true), 0);
    EXPECT_EQ(scene().objectCount(), 0);
    EXPECT_EQ(load("scene.qvp"), 0);
    EXPECT_EQ(text(), saved);
    EXPECT_EQ(application.app->prefs->recentProject(0).text(), application.path("scene.qvp"));
}

TEST_F(Document, EachLineComesBack)
{
    const char* const lines[] = {
        "ViewerMode \"LIGHT\"",
        "ViewerTool \"ZOOM\"",
        "ObjectAxisMode \"1\"",
        "GLRenderMode \"1\"",
        "RenderMethod \"2\"",
        "RenderWhat \"3\"",
        "RenderFields \"2\"",
        "PixelAspect \"4\"",
        "MotionBlurPasses 7",
        "MotionBlurShutter 90.000000",
        "AntiAliasLevel \"9\"",
        "RenderAlphaCheckers \"1\"",
        "RenderActionSafe \"1\"",
        "RenderTitleSafe \"1\"",
        "RenderLowerThird \"1\"",
        "RenderUpperThird \"1\"",
        "Render12FieldGrid \"1\"",
        "Render4x3Inside16x9 \"1\"",
        "UseAlphaMask \"0\"",
        "RenderShadows \"0\"",
        "DisplayPathType \"2\"",
        "HardShadingAngle \"33.000000\"",
        "BackgroundColor 0.250000 0.500000 0.750000",
        "UseBackgroundMedia 1",
        "DefaultGroup \"3\"",
        "ShadowQuality \"300000\"",
        "DuplicationOffset 1.000000 2.000000 3.000000",
        "GroundPlane 0 -20",
        "NumberUndos 2000000000",
        "ShowTexturesECW 1",
        "ShowTexturesComp 1",
        "ShowTexturesSetup 1",
        "SaveMode 1",
        "RetainTexturesBetweenRenders 1",
        "RealtimeSliders 0",
        "AlertUsersOfOffscreenWindows 0",
        "OuterWindowPos -5 6",
        "OuterWindowSize 700 800",
        "TextDialogPos 9 10",
        "TextDialogSize 300 200",
        "TextDialogLastFontUsed \"Some \\\"Font\\\"\"",
    };
    std::string all;
    for (const char* line : lines)
        all += std::string(line) + "\n";
    ASSERT_EQ(read(all), 0);
    const std::string written = "\n" + text();
    for (const char* line : lines)
        EXPECT_NE(written.find("\n" + std::string(line) + "\n"), std::string::npos) << line;

    EXPECT_EQ(scene().undoHistory().length, 100); // the number is kept as read, but used within reason

    const struct {
        const char *read, *written;
    } odd[] = {
        {"RenderWhat 0", "RenderWhat \"1\""},
        {"RenderFields -3", "RenderFields \"4\""},
        {"PixelAspect 0", "PixelAspect \"1\""},
        {"UseBackgroundMedia 1\nCompBackgroundMedia 0", "UseBackgroundMedia 1"},
        {"DefaultGroup 3\nDefaultGroup nonsense", "DefaultGroup \"3\""},
        {"BlurRadius 4\nGLRenderMode 1", "GLRenderMode \"1\""},
    };
    for (const auto& c : odd) {
        EXPECT_EQ(read(c.read), 0) << c.read;
        EXPECT_NE(text().find(c.written), std::string::npos) << c.read;
    }
}

TEST_F(Document, OlderObjectsMoveBackByHalfTheirDepth)
{
    typeText("I", textAttr("Liberation Sans", 100), true);
    Transform& before = scene().objectAt(0)->transform();
    before.setScale({1, 1, 3});
    before.setRotation({0, 90, 0});
    const Vec3 place = before.translation();
    application.app->trackManager->storePoseTransform(scene().objectAt(0), before, true);
    std::string old = text();
    old.replace(old.find("Format 4.0"), 10, "Format 3.0");
    const size_t version = old.find("animVersion"), tracks = old.find("begin AnimTrack");
    std::string oldTracks = old, noTracks = old;
    oldTracks.erase(version, old.find('\n', version) + 1 - version);
    noTracks.erase(tracks, old.rfind("end AnimTrack\n") + 14 - tracks);
    for (const std::string& each : {noTracks, oldTracks})
        for (int i = 0; i < 2; i++) { // the second time it is written as a new one
            EXPECT_EQ(read(i ? text() : each), 0);
            const Vec3 moved = scene().objectAt(0)->transform().translation() - place;
            EXPECT_NEAR(moved.x, -30, 1e-4);
            EXPECT_NEAR(moved.z, 0, 1e-4);
        }
}

TEST_F(Document, ClearedObjectsComeBack)
{
    typeText("AB", textAttr("Liberation Sans", 100), true);
    scene().findLight("Light 1")->setIntensity(0.25);
    manager.clearObjects();
    EXPECT_EQ(scene().objectCount(), 0);
    EXPECT_EQ(scene().findLight("Light 1")->getIntensity(), 1);
    manager.undo(); // it was one step
    EXPECT_EQ(scene().findLight("Light 1")->getIntensity(), 0.25);
    EXPECT_EQ(scene().objectCount(), 2);

    // What is hidden stays, a flag as a whole.
    auto* flag = new FlagCluster(&scene(), "flag");
    flag->worldBounds();
    flag->setFlag(true, DAGNode::Disabled);
    manager.clearObjects();
    EXPECT_EQ(scene().objectAt(0), flag);
}

// Files don't tell whether blanks have objects, but their objects do.
TEST_F(Document, TextsKnowWhetherTheirBlanksHaveObjects)
{
    for (bool whitespaces : {false, true}) {
        typeText("A B", textAttr("Liberation Sans", 100), true, whitespaces);
        ASSERT_EQ(read(text()), 0);
        EXPECT_EQ(scene().textBlockAt(0)->createWhitespaces, whitespaces);
        EXPECT_EQ(scene().objectCount(), whitespaces ? 3 : 2);
        manager.clearObjects();
    }
}

// In older files the outlines of a text contain its Origin.
TEST_F(Document, OlderTextsStayInPlace)
{
    typeText("A", textAttr("Liberation Sans", 100), false);
    auto* letter = scene().objectAt<ObjectX>(0);
    Transform& place = letter->transform();
    place.setRotation({0, 0, 90});
    characterProfile(letter)->inputOutline()->translate(100, 0);
    characterProfile(letter)->touch();
    place.setOrigin(place.origin() + Vec3(100, 0, 0));
    application.finishMove();

    const auto seen = [&] { return scene().objectAt(0)->qualityWorldBounds(PreviewQuality); };
    const Box3 before = seen();
    std::string old = text();
    old.insert(old.find("FirstCharOffset"), "Origin 100 0 0\n");
    ASSERT_EQ(read(old), 0);
    const auto expectSamePlace = [&](const char* after) {
        EXPECT_NEAR(seen().xmin, before.xmin, 1e-3) << after;
        EXPECT_NEAR(seen().ymin, before.ymin, 1e-3) << after;
    };
    expectSamePlace("reading");
    showFrame(&scene(), 5);
    expectSamePlace("a frame of its track");
    application.app->objectManager->refreshAllTextBlocks();
    expectSamePlace("new outlines");
    showFrame(&scene(), 5);
    expectSamePlace("another frame");
    EXPECT_EQ(text().find("Origin 100"), std::string::npos);
}

TEST_F(Document, StaysWhenAnotherOneCannotBeOpened)
{
    fillScene();
    ASSERT_EQ(save("good.qvp"), 0);
    const std::string good = contents("good.qvp");
    new LightX(&scene(), "not saved yet");
    const std::string open = text();

    const auto changed = [&](const char* from, const char* to) {
        std::string copy = good;
        return copy.replace(copy.find(from), std::strlen(from), to);
    };
    const std::pair<const char*, std::string> files[] = {
        {"empty", ""},
        {"short", "Dear all,\n"},
        {"foreign", std::string(20000, '\x89')},
        {"another text",
         [] {
             std::string words;
             for (int i = 0; i < 500; i++)
                 words += "word ";
             return words;
         }()},
        {"newer", changed("Format 4.0", "Format 5.0")},
        {"cut in the scene", good.substr(0, good.size() / 2)},
        {"cut in a view", good.substr(0, good.rfind("Eye"))},
        {"without a camera", changed("dflt_cam", "some_cam")},
        {"damaged", changed("begin MaterialX", "begin Nonsense")},
        {"no parent", changed("begin CameraX", "begin Group\nparent nobody\nend Group\nbegin CameraX")}, // throws
    };
    for (const auto& [what, bytes] : files) {
        write("bad.qvp", bytes);
        EXPECT_NE(load("bad.qvp"), 0) << what;
        EXPECT_EQ(text(), open) << what;
    }
    EXPECT_NE(load("missing.qvp"), 0);
    EXPECT_EQ(text(), open);
}

// The current file is where the next save goes: only a scene that stands may change it.
TEST_F(Document, FileDialogsTakeANameOnlyOnSuccess)
{
    qvFileSpec file(application.path("old.qvp").c_str());
    const std::string old = file.path(), folder = "answer folder=" + application.path("") + "\n";
    bool opened = true;
    const auto open = [&] { opened = manager.openSceneDialog(file, false); };
    write("bad.qvp", "Version \"Volumora WIN32 Scene Format 5.0\"\n");
    play(open, folder + "answer file=bad.qvp ok\nexpect \"*newer version*\" text active\nanswer OK");
    EXPECT_FALSE(opened);
    play(open, "answer cancel");
    EXPECT_FALSE(opened);
    EXPECT_EQ(file.path(), old);

    int result = 0;
    const auto save = [&] { result = manager.saveProject(file, true); };
    play(save, "answer cancel");
    EXPECT_EQ(result, -1);
    EXPECT_EQ(file.path(), old);

    write("my.title.qvp", "another scene");
    play(save, folder + "answer file=my.title ok\nanswer No"); // it gets an extension, and then there is such a file
    EXPECT_EQ(result, -1);
    EXPECT_EQ(contents("my.title.qvp"), "another scene");
    EXPECT_EQ(file.path(), old);
    play(save, folder + "answer file=new ok");
    EXPECT_EQ(result, 0);
    EXPECT_EQ(file.path(), application.path("new.qvp"));
    play(open, folder + "answer file=new.qvp ok");
    EXPECT_TRUE(opened);

    // A map from another folder doesn't take the project there.
    std::filesystem::create_directory(application.folder / "maps");
    write("maps/wood.jpg", "");
    const int pictures = qvFileSpec::JpegFiles;
    play([&] { qvFileSpec().chooseOpen(1, &pictures, ""); },
         "answer file=" + application.path("maps\\wood.jpg") + " ok");
    play(save, "answer ok\nanswer Yes");
    EXPECT_EQ(result, 0);
    EXPECT_EQ(file.path(), application.path("new.qvp"));
}

TEST_F(Document, HalfATextIsNeverAWholeScene)
{
    fillScene();
    manager.quietMode = true;
    const std::string whole = text();
    const size_t end = whole.find("end SceneX");
    for (size_t cut = whole.find("begin SceneX"); (cut = whole.find('\n', cut + 200)) < end;)
        EXPECT_NE(read(whole.substr(0, cut + 1)), 0) << cut;
    EXPECT_EQ(read(whole), 0);
    EXPECT_EQ(text(), whole);
}

TEST_F(Document, FullDiskLeavesTheOldFiles)
{
    ASSERT_EQ(save("scene.qvp"), 0);
    ASSERT_EQ(manager.savePrefs(), 0);
    const char prefs[] = "QV_APPDATA/Quorvane/Quorvane VMRX Prefs";
    const std::string oldScene = contents("scene.qvp"), oldPrefs = contents(prefs);
    ASSERT_FALSE(oldPrefs.empty());
    fillScene();

    {
        const FullDisk disk;
        EXPECT_EQ(save("scene.qvp"), -1);
        EXPECT_NE(manager.savePrefs(), 0);
    }
    EXPECT_EQ(contents("scene.qvp"), oldScene);
    EXPECT_EQ(contents(prefs), oldPrefs);
    EXPECT_EQ(scene().prefsMode, 0);
    EXPECT_EQ(save("scene.qvp"), 0);
    EXPECT_NE(contents("scene.qvp").find("begin AnimTrack"), std::string::npos);
}

TEST_F(Document, PreferencesOutliveTheScene)
{
    fillScene();
    VolmoPrefs& prefs = *application.app->prefs;
    prefs.clearRecentProjects();
    for (const char* name : {"a.qvp", "b.qvp"})
        ASSERT_EQ(save(name), 0);
    prefs.defaultGroup = 4;
    scene().animGlobals()->setFramesPerSecond(25);
    scene().animGlobals()->setCurrFrame(70);
    const std::string before = text();
    ASSERT_EQ(manager.savePrefs(), 0);
    EXPECT_EQ(text(), before); // nothing is purged, no save flag is lost

    prefs.defaultGroup = 1;
    manager.renderer->current.shadows = false; // belongs to the scene
    EXPECT_EQ(manager.loadScene(nullptr, false, false, false, true), 0);
    EXPECT_TRUE(manager.renderer->current.shadows);
    EXPECT_EQ(prefs.defaultGroup, 4);
    EXPECT_EQ(scene().animGlobals()->framesPerSecond(), 25);
    EXPECT_EQ(scene().animGlobals()->currFrame(), 0);
    ASSERT_EQ(prefs.recentProjectCount(), 2);
    EXPECT_EQ(prefs.recentProject(0).text(), application.path("b.qvp"));
    EXPECT_EQ(scene().objectCount(), 0);
    EXPECT_NE(scene().findCamera("dflt_cam"), nullptr);
}

TEST_F(Document, PreferencesOfASecondWindowStay)
{
    VolmoPrefs& prefs = *application.app->prefs;
    for (const char* name : {"gone.qvp", "a.qvp"})
        ASSERT_EQ(save(name), 0);
    ASSERT_EQ(manager.savePrefs(), 0);

    const char file[] = "QV_APPDATA/Quorvane/Quorvane VMRX Prefs";
    std::string other = contents(file);
    for (const auto& [old, changed] : {std::pair("NumberUndos 5", "NumberUndos 20"),
                                       {"DefaultGroup \"1\"", "DefaultGroup \"2\""},
                                       {" RecentProject", " RecentProject \"C:\\second.qvp\"\n RecentProject"}})
        other.replace(other.find(old), std::strlen(old), changed);
    std::ofstream(application.folder / file) << other;

    prefs.defaultGroup = 4;
    prefs.removeRecentProject(1);
    ASSERT_EQ(save("b.qvp"), 0);
    for (int i = 0; i < 2; i++)
        ASSERT_EQ(manager.savePrefs(), 0);
    EXPECT_EQ(manager.loadScene(nullptr, false, false, false, true), 0);
    EXPECT_EQ(prefs.numberUndos, 20);
    EXPECT_EQ(prefs.defaultGroup, 4);
    ASSERT_EQ(prefs.recentProjectCount(), 3);
    const std::string latest[] = {application.path("b.qvp"), "C:\\second.qvp", application.path("a.qvp")};
    for (int i = 0; i < 3; i++)
        EXPECT_EQ(prefs.recentProject(i).text(), latest[i]);

    // What was damaged when it was read doesn't.
    std::string damaged = contents(file);
    damaged.insert(damaged.find("NumberUndos ") + std::strlen("NumberUndos "), "\"");
    std::ofstream(application.folder / file) << damaged;
    play([&] { manager.loadScene(nullptr, false, false, false, true); }, "answer OK");
    ASSERT_EQ(manager.savePrefs(), 0);
    EXPECT_EQ(contents(file).find("NumberUndos \""), std::string::npos);
}

TEST_F(Document, BackgroundSharesItsPicture)
{
    const char host[] = "|Host";
    new MaterialX(&scene(), "mirror");
    auto* worn = new ImageMap(&scene(), "worn");
    manager.setBackgroundImage(host, nullptr, true);
    worn->setImagePath(FilePath(host));
    EXPECT_EQ(scene().imageFileCount(), 1);
    manager.setBackgroundImage("C:\\sky.jpg", nullptr, false);
    ASSERT_NE(worn->getImageFile(), nullptr); // a material wears it
    EXPECT_EQ(scene().imageFileCount(), 2);
    manager.setBackgroundImage(nullptr, nullptr, true);
    EXPECT_EQ(scene().imageFileCount(), 1);
    EXPECT_EQ(manager.backgroundImageMap(), nullptr);
}

TEST_F(Document, TheHostsPictureOutlivesIt)
{
    manager.setBackgroundImage("|Host", nullptr, true);
    manager.renderer->current.useBackgroundMedia = true;
    EXPECT_EQ(manager.loadScene(nullptr, false, false, false, false), 0);
    ASSERT_NE(manager.backgroundImagePath(), nullptr);
    EXPECT_STREQ(manager.backgroundImagePath()->text(), "|Host");
    EXPECT_TRUE(manager.renderer->current.useBackgroundMedia);
}

TEST_F(Document, OfflineCameraComesAndGoes)
{
    CameraX& camera = *scene().cameraAt(0);
    const auto showAt = [&](double x) { camera.setEye({x, 0, 0}); };
    showAt(1);
    manager.showOfflineCamera(camera);
    showAt(2);
    manager.holdOfflineCamera(camera);
    EXPECT_EQ(camera.getEye().x, 1);
    showAt(3);
    manager.showOfflineCamera(camera);
    EXPECT_EQ(camera.getEye().x, 2);
    manager.holdOfflineCamera(camera);
    EXPECT_EQ(camera.getEye().x, 3);
}
