// Models in the application: import, reload, replace and export, from the dialogs to undo.
#include "anim/flag_cluster.h"
#include "application.h"
#include "document/object_file.h"
#include "document/object_manager.h"
#include "document/undo.h"
#include "modeling/extruded_object.h"
#include "play.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "text_files.h"

namespace
{

struct ModelCommands : testing::Test {
    TestApplication test;
    VolmoObjectManager& manager = *test.app->objectManager;
    SceneX& scene = test.scene();

    // A box from 0 to `size` along each axis, moved along x
    void writeBox(const char* name, int size, int x = 0, const char* group = "box")
    {
        std::string text = "g " + std::string(group) + "\n";
        for (int i = 0; i < 8; i++)
            text += "v " + std::to_string(x + (i & 1) * size) + " " + std::to_string((i >> 1 & 1) * size) + " " +
                    std::to_string((i >> 2) * size) + "\n";
        for (const char* face : {"1 3 4 2", "5 6 8 7", "1 2 6 5", "3 7 8 4", "1 5 7 3", "2 4 8 6"})
            text += "f " + std::string(face) + "\n";
        TextFiles::write(test.folder / name, text);
    }
    std::string answer(const char* name) { return "answer folder=" + test.path("") + " file=" + name; }
    std::string place(int i)
    {
        const Box3 box = scene.objectAt(i)->qualityWorldBounds(FinalQuality);
        char text[100];
        std::snprintf(text, sizeof text, "%.0f..%.0f %.0f..%.0f", box.xmin, box.xmax, box.ymin, box.ymax);
        return text;
    }
    bool holds(const char* name, const char* words)
    {
        return TextFiles::read(test.folder / name).find("\n" + std::string(words)) != std::string::npos;
    }
};

}

TEST_F(ModelCommands, ImportedReplacedAndReloadedInPlace)
{
    writeBox("box.obj", 10, 100);
    int result = 0;
    const auto import = [&] { result = manager.importModelFile(nullptr, nullptr, nullptr); };
    play(import, "answer cancel");
    EXPECT_EQ(result, CommandCancelled);
    play(import, answer("box.obj") + " type=4 1017=200 ok");
    EXPECT_EQ(result, 0);
    play(import, answer("box.obj") + " 1018= ok"); // its name tells the type
    ASSERT_EQ(scene.objectCount(), 2);
    EXPECT_EQ(place(0), "-10..10 -10..10"); // centred, and twice as large
    EXPECT_EQ(place(1), "100..110 0..10");
    writeBox("box.3ds", 10, 100);
    play(import, answer("box.3ds") + " ok\nexpect \"*No valid objects*\" text active\nanswer OK");
    EXPECT_EQ(result, -1);
    EXPECT_EQ(scene.objectCount(), 2);

    // Both take the new shape of the part that they came from, though one had to be renamed.
    EXPECT_STRNE(scene.objectAt(0)->name(), scene.objectAt(1)->name());
    writeBox("box.obj", 14, 98);
    scene.select(scene.objectAt(0));
    scene.toggleSelect(scene.objectAt(1));
    EXPECT_EQ(manager.reloadSourceFiles(), 0);
    EXPECT_EQ(place(0), "-14..14 -10..18");
    EXPECT_EQ(place(1), "98..112 0..14");
    writeBox("box.obj", 14, 98, "other");
    EXPECT_EQ(manager.reloadSourceFiles(), -1) << "it holds no part of that name";

    writeBox("far.obj", 4, 5000);
    scene.select(scene.objectAt(1));
    const auto replace = [&] { result = manager.replaceModelFile(); };
    play(replace, "expect \"none\" state id:1018\n" + answer("far.obj") + " type=4 ok");
    EXPECT_EQ(result, 0);
    EXPECT_EQ(place(1), "103..107 5..9");
    undoLastStep(&scene);
    EXPECT_EQ(place(1), "98..112 0..14");
    redoNextStep(&scene);
    EXPECT_EQ(place(1), "103..107 5..9");
    Array<SceneMember*> logo;
    logo.append(new ObjectX(&scene, "logo"));
    ASSERT_EQ(writeObjectFile(test.path("logo.qvo").c_str(), logo), 0);
    play(replace, answer("logo.qvo") + " ok\nexpect \"*No valid objects*\" text active\nanswer OK");
    EXPECT_EQ(place(1), "103..107 5..9");

    scene.select(ObjectP::makeCube(&scene, "cube", 1, 1, 1));
    EXPECT_EQ(manager.replaceModelFile(), WrongKindOfObject);
    EXPECT_EQ(manager.reloadSourceFiles(), WrongKindOfObject);
}

TEST_F(ModelCommands, ExportTakesWhatWasChosen)
{
    const auto exportTo = [&](const char* name, qvFileSpec::ExportOptions options) {
        return manager.exportObjectsTo(test.path(name).c_str(), options);
    };
    using Options = qvFileSpec::ExportOptions;
    EXPECT_EQ(exportTo("none.obj", {}), NoCurrentObject);
    auto* flag = new FlagCluster(&scene, "flag");
    flag->connectPorts();
    auto* group = new Group(&scene, "pair");
    for (const char* name : {"one", "two", "alone"})
        if (ObjectP* cube = ObjectP::makeCube(&scene, name, 10, 10, 10); *name != 'a')
            cube->setParent(group->ref());
    scene.findObject("alone")->setFlag(true, DAGNode::Disabled);

    scene.select(flag);
    ASSERT_EQ(exportTo("flag.obj", {.objects = Options::Selected}), 0);
    EXPECT_TRUE(holds("flag.obj", "f "));
    scene.select(group);
    ASSERT_EQ(exportTo("pair.obj", {.objects = Options::Selected, .bakeTransforms = true, .scale = 2.5}), 0);
    EXPECT_TRUE(holds("pair.obj", "g one") && holds("pair.obj", "g two") && !holds("pair.obj", "g alone"));
    EXPECT_TRUE(holds("pair.obj", "v 12.5"));
    EXPECT_EQ(scene.root()->transform().scale().x, 1);
    ASSERT_EQ(exportTo("visible.obj", {.objects = Options::Visible}), 0);
    EXPECT_FALSE(holds("visible.obj", "g alone"));
    ASSERT_EQ(exportTo("all.obj", {}), 0);
    EXPECT_TRUE(holds("all.obj", "g alone"));

    int result = -1;
    const auto run = [&] { result = manager.exportObjects(); };
    play(run, answer("cubes") + " type=2 ok\nexpect \"*FBX files cannot be written.*\" text active\nanswer OK");
    EXPECT_EQ(result, 0);
    EXPECT_FALSE(std::filesystem::exists(test.folder / "cubes.fbx"));
    play([&] { result = exportTo("missing/cube.obj", {}); },
         "expect \"*Unable to save:*cube.obj*\" text active\nanswer OK");
    EXPECT_EQ(result, -1);
}
