// The bins of swatches in the set-up window, used with mouse and keys.
#include "../tools/typed_text.h"
#include "document/member_names.h"
#include "document/scene_merge.h"
#include "document/undo.h"
#include "member_text.h"
#include "modeling/extruded_object.h"
#include "panels/bin_panels.h"
#include "panels/profile_panel.h"
#include "play.h"
#include "scene/primitive_object.h"
#include "setup_window.h"
#include "swatches.h"
#include "swatches/lighting_style_manager.h"
#include "swatches/material_manager.h"
#include "swatches/member_scene.h"
#include "swatches/object_style_manager.h"
#include "text_files.h"
#include "ui/frame_tree.h"
#include "ui/loops.h"
#include "views/picking.h"
#include "views/swatch_drops.h"

#include <fstream>
#include <functional>

struct SwatchPanels : testing::Test {
    SetupWindow window{[] { typeText("Ab", textAttr("Liberation Sans", 90), true); }};
    VolmoSceneManager& scenes = *window.app->sceneManager;

    SwatchPanel& open(SwatchKind kind)
    {
        const PanelId panel = styleKind(kind).panel;
        window.frames().showPanel(panel);
        return window.panel<SwatchPanel>(panel);
    }
    static std::string id(int first, int i) { return "id:" + std::to_string(first + i % 200 + i / 200 * 100000); }
    static std::string names(SwatchKind kind)
    {
        std::string text;
        for (int i = 0; i < binOf(kind).count(); i++)
            if (binOf(kind).at(i)->binRow() >= 0)
                text += binOf(kind).at(i)->name();
        return text;
    }
};

// A name that is being typed is stored when the question comes, and must not move the selection to its row.
TEST_F(SwatchPanels, DeleteOnlyWhatWasSelected)
{
    for (const StyleKind& kind : styleKinds) {
        const std::string word = kind.word, second = word + "1"; // names are unique in a scene
        for (int i = 0; i < 5; i++)
            addPreset(kind.kind, (word + std::to_string(i)).c_str());
        const SwatchBin& bin = open(kind.kind).bin;
        scenes.saveSwatchBin(kind.kind, nullptr, false);
        if (kind.kind == ObjectStyleSwatch)
            play("choose id:1 \"Show Names and Notes\"");
        if (bin.nameId)
            play("click " + id(bin.nameId, 0) + "\ntype \"" + word + " new\"");
        play("click " + id(bin.swatchId, 1));
        const std::string askToDelete =
            "click id:1\nanswer menu=" + std::to_string(kind.kind == LightSwatch ? 3 : 10317) + "\nanswer ";
        const std::string first = word + (bin.nameId ? " new" : "0"), others = word + "2" + word + "3" + word + "4";
        play(askToDelete + "No");
        EXPECT_EQ(names(kind.kind), first + second + others);
        play(askToDelete + "Yes");
        EXPECT_EQ(names(kind.kind), first + others);
        EXPECT_TRUE(scenes.swatchFileExists(kind.kind, first.c_str()));
        EXPECT_FALSE(scenes.swatchFileExists(kind.kind, second.c_str()));
    }
}

TEST_F(SwatchPanels, NotesAndNamesReachTheirOwnPreset)
{
    constexpr int count = 210, last = count - 1;
    StyleList& bin = binOf(LightingStyleSwatch);
    for (int i = 0; i < count; i++)
        addPreset(LightingStyleSwatch, ("Evening" + std::to_string(i)).c_str(), float(i) / count);
    const SwatchBin& look = open(LightingStyleSwatch).bin;
    scenes.saveSwatchBin(LightingStyleSwatch, nullptr, false);
    play("drag class:SwatchPanel>id:2 8 20 8 400\nclick " + id(look.notesId, last) +
         "\ntype \"warm\"\nkey Enter\ntype \"and low\"\nclick " + id(look.nameId, last) +
         "\ntype \"evening209\"\nkey Enter\nclick " + id(look.nameId, last - 1) +
         "\ntype \"Evening7\"\nkey Enter\nanswer 1003=Night OK\nclick " + id(look.nameId, last - 2) +
         "\ntype \"half\"\nkey Escape");
    const auto check = [&] {
        ASSERT_EQ(bin.count(), count);
        for (int i = 0; i < count; i++) {
            const std::string usual = "Evening" + std::to_string(i);
            EXPECT_STREQ(bin.at(i)->name(), i == last ? "evening209" : i == last - 1 ? "Night" : usual.c_str());
            EXPECT_STREQ(bin.at(i)->description(), i == last ? "warm\r\nand low" : "") << i;
        }
    };
    check();
    scenes.releaseBins();
    scenes.loadSwatchBins(true);
    check();
}

TEST_F(SwatchPanels, ScrollByRows)
{
    StyleList& bin = binOf(LightSwatch);
    for (int i = 0; i < 50; i++)
        addPreset(LightSwatch, ("Lamp" + std::to_string(i)).c_str());
    const SwatchPanel& panel = open(LightSwatch);
    window.frames().frameWindow->resize(250, 300); // three columns
    const std::string bottom = std::to_string(panel.clientRect().height() - 25 - 8);
    const auto topLeft = [&] {
        play("click class:SwatchPanel 20 40");
        return bin.firstSelected() ? bin.firstSelected()->name() : "";
    };
    EXPECT_STREQ(topLeft(), "Lamp0");
    play("click class:SwatchPanel>id:2 8 " + bottom + "\nclick class:SwatchPanel>id:2 8 " + bottom);
    EXPECT_STREQ(topLeft(), "Lamp6");
    play("drag class:SwatchPanel>id:2 8 40 8 " + bottom);
    EXPECT_STREQ(topLeft(), "Lamp42"); // of 17 rows the last three
    play("drag class:SwatchPanel>id:2 8 " + bottom +
         " 8 20\nclick class:SwatchPanel 20 40\nclick class:SwatchPanel>id:1\n"
         "answer menu=2"); // its copy is the last one
    EXPECT_STREQ(topLeft(), "Lamp42");

    while (bin.count() > 4)
        bin.remove(bin.at(4));
    updatePanel(LightStylePanel);
    EXPECT_STREQ(topLeft(), "Lamp0");
}

// Docked at an edge of the window, and opened there again
TEST_F(SwatchPanels, TakeOnlyTheHeightOfTheirRows)
{
    for (int i = 0; i < 12; i++)
        addPreset(MaterialSwatch, ("Gold" + std::to_string(i)).c_str());
    auto* tabs = new qvFrameTree;
    tabs->initDetached(1, window.frames().frameWindow->rootRect());
    tabs->root->panelIds = {MaterialStylePanel, PreviewPanel};
    window.frames().setFrameTree(tabs);
    window.frames().applyCurrentWorkspace();
    window.frames().frameWindow->resize(700, 800); // eleven columns
    const SwatchPanel& panel = open(MaterialSwatch);
    constexpr int needed = 25 + 2 * 60;
    const int bottom = window.frames().frameWindow->holder().clientRect().height() - 2;
    play("drag class:qvFrameHolderWindow 50 15 300 " + std::to_string(bottom));
    EXPECT_NEAR(panel.clientRect().height(), needed, 3);
    play("choose id:4000 \"Material Swatches\"\nchoose id:4000 \"Material Swatches\"");
    EXPECT_NEAR(panel.clientRect().height(), needed, 3);
}

// One that rests at the edge scrolls, though its own swatch leaves the view.
TEST_F(SwatchPanels, CanBeDraggedOutOfSight)
{
    for (int i = 0; i < 30; i++)
        addPreset(LightSwatch, (std::to_string(i) + " ").c_str());
    const SwatchPanel& panel = open(LightSwatch);
    window.frames().frameWindow->resize(250, 300); // three columns
    addStep("end-loop", endModal);
    play([this] { runModal(*window.frames().frameWindow); },
         "press class:SwatchPanel 20 40\nmove class:SwatchPanel 25 " + std::to_string(panel.clientRect().height() - 5) +
             "\nwait 450\nmove class:SwatchPanel 20 100\nrelease\nend-loop");
    EXPECT_TRUE(names(LightSwatch).starts_with("1 2 3 4 5 6 7 8 9 10 ")) << names(LightSwatch);
}

TEST_F(SwatchPanels, CommandsWorkOnTheSelectedOnes)
{
    open(MaterialSwatch);
    window.frames().hideFrameWindow(); // presets also come while nobody sees the bin
    for (const char* name : {"Gold", "Red", "Blue"})
        addPreset(MaterialSwatch, name);
    updatePanel(MaterialStylePanel);
    window.frames().showFrameWindow();
    play("click id:11200\nhold Shift\nclick id:11202\nlet Shift\nclick id:1\nanswer menu=10315");
    EXPECT_EQ(cells(MaterialSwatch), "Gold00 Red01 Blue02 Gold.103 Blue.104");
    EXPECT_TRUE(scenes.swatchFileExists(MaterialSwatch, "Blue.1"));
}

TEST_F(SwatchPanels, SaveAndApplyWhatTheSceneHas)
{
    SceneX& scene = window.scene();
    const ObjectXStyle& style = *window.app->objectManager->currentStyle();
    open(ObjectStyleSwatch);
    const auto command = [](int id) { return "click id:1\nanswer menu=" + std::to_string(id) + "\n"; };
    play(command(10311) + "key Escape");
    EXPECT_EQ(names(ObjectStyleSwatch), "");
    play(command(10311) + "type \"a/b\"\nkey Enter\nanswer 1003=Gilt OK\n" + command(10311)); // the second updates it
    EXPECT_EQ(names(ObjectStyleSwatch), "Gilt");
    EXPECT_STREQ(style.name(), "Gilt");
    EXPECT_TRUE(scenes.swatchFileExists(ObjectStyleSwatch, "Gilt"));
    play(command(10316));
    EXPECT_EQ(binOf(ObjectStyleSwatch).selectedCount(), 0); // a letter wears it

    FilePath file;
    scenes.swatchPath(ObjectStyleSwatch, "Gilt", file);
    const auto saved = [&] { return TextFiles::read(plat::toLinux(file.text())); };
    const std::string whole = saved();
    Array<MaterialInterval> halves;
    halves.append({0, 0.5, 0});
    halves.append({0.5, 1, 1});
    window.app->objectManager->currentStyle()->setPerimIntervals(-1, halves);
    play(command(10311));
    const std::string split = saved();
    EXPECT_NE(split, whole);
    window.frames().showPanel(ProfilePanel);
    play("choose id:10415 \"Clear all Splits\"");
    scenes.saveEditedSwatches();
    EXPECT_NE(saved(), split);

    // Letters get it though the first selected object is a ball.
    open(ObjectStyleSwatch);
    window.app->objectManager->resetStylesToDefault();
    scene.select(ObjectP::makeSphere(&scene, "ball", 50));
    auto* letter = scene.objectAt<ObjectX>(0);
    scene.addToSelection(letter, true);
    play("click id:11400\n" + command(10312));
    EXPECT_STREQ(letter->style()->name(), "Gilt.1"); // a copy

    open(LightingStyleSwatch);
    LightX& light = *scene.lightAt<LightX>(1);
    const double before = light.getIntensity();
    play(command(10311));
    light.setIntensity(0.125);
    play(command(10312));
    EXPECT_EQ(light.getIntensity(), before);

    addPreset(LightSwatch, "Dim", 0.25);
    open(LightSwatch);
    play("click id:11200\n" + command(1));
    EXPECT_EQ(light.getIntensity(), 0.25);
}

// The letters have styles of their own, and both are selected. The files follow when the title is kept, and not when it
// is cancelled.
TEST_F(SwatchPanels, AllSavedStylesFollowAnEdit)
{
    SceneX& scene = window.scene();
    VolmoMaterialManager& materials = *window.app->materialManager;
    Array<ObjectXStyle*> styles;
    window.app->objectManager->selectedStyles(styles);
    ASSERT_EQ(styles.count(), 2);
    StyleList& bin = binOf(ObjectStyleSwatch);
    for (ObjectXStyle* style : styles)
        bin.place(new VolmoObjectStyle(&scene, *style, true, CopyForLibrary), -2, -2);
    VolmoStyle& gold = addPreset(MaterialSwatch, "Gold", 1);
    scenes.saveAllSwatchBins();
    window.frames().frameWindow->resize(1000, 900);
    for (const PanelId panel : {PalettePanel, ProfilePanel, ObjectPanel})
        window.frames().showPanel(panel);

    const auto saved = [&](int i) {
        FilePath path;
        scenes.swatchPath(ObjectStyleSwatch, bin.at(i)->name(), path);
        return TextFiles::read(plat::toLinux(path));
    };
    const auto dropInView = [&] {
        SwatchDrop drop;
        drop.style = &gold;
        drop.share = true;
        drop.view.setXYWH(0, 0, 100, 100);
        Object* hit = nullptr;
        for (int i = 0; i < 100 * 100 && !hit; i++) {
            drop.point.set(i % 100, i / 100);
            pickMaterialSlotAtPixel(scene.findCamera("dflt_cam"), 100, 100, i % 100, 99 - i / 100, hit);
        }
        materials.dropOnScene(drop);
    };
    const auto clickBevel = [&] {
        window.frames().showPanel(ProfilePanel);
        const qvRect view = window.panel<VolmoProfilePanel>(ProfilePanel).viewer().clientRect();
        const CameraX& camera = *scene.findCamera("profile_cam");
        Vec2 p;
        styles[0]->perimProfile()->inputOutline()->contours[0].pointAt(0.5, p);
        const double pixels = view.height() / camera.getOrthoWidth();
        const double x = view.width() / 2 - (p.x + 33 + camera.getTarget().x) * pixels;
        const double y = view.height() / 2 - (p.y - camera.getTarget().y) * pixels;
        play("click class:VolmoProfileViewer " + std::to_string(int(x)) + " " + std::to_string(int(y)));
    };
    const char* const renaming = "renamed material";
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"depth", [&] { play("click id:46>id:46\ntype \"33\"\nkey Enter"); }},
        {"drop in the view", dropInView},
        {"palette", [&] { setPaletteStyle(1, &gold); }},
        {"new band", clickBevel},
        {"no bands", [&] { play("choose id:10415 \"Clear all Splits\""); }},
        {renaming, [&] { renamePreset(gold, MaterialSwatch, "Rich"); }},
        {"undo", [&] { scenes.undo(); }},
        {"color, which is then saved",
         [&] {
             static_cast<VolmoMaterialStyle&>(gold).setDiffuseColor(qvColor(0, 0, 65535));
             window.app->objectStyleManager->refreshSwatchesUsing(gold.memberRef());
             gold.noteSaving();
         }},
        {"undo of that color", [&] { scenes.undo(); }},
    };
    for (const auto& [what, edit] : edits) {
        SCOPED_TRACE(what);
        const std::string before[] = {saved(0), saved(1)};
        edit();
        if (what != renaming) {
            EXPECT_EQ(saved(0), before[0]);
            EXPECT_EQ(saved(1), before[1]);
        }
        scenes.saveEditedSwatches();
        for (int i = 0; i < 2; i++) {
            EXPECT_NE(saved(i), before[i]);
            EXPECT_TRUE(saved(i) == savedText(*bin.at(i)));
        }
    }

    // Notes are saved at once, and without what is tried out.
    styles[0]->setDepth(99);
    refreshSwatchOfStyle(styles[0]);
    bin.at(0)->setDescription("for headlines");
    scenes.saveSwatchBin(ObjectStyleSwatch, bin.at(0), false);
    EXPECT_NE(saved(0).find("for headlines"), std::string::npos);
    EXPECT_EQ(saved(0).find("depth 99"), std::string::npos);
    scenes.saveEditedSwatches();
    EXPECT_NE(saved(0).find("depth 99"), std::string::npos);
}

// Steps that are older than a swatch change the title alone. When the scene is as it was, the two are one again.
TEST_F(SwatchPanels, StayAsTheyWereSaved)
{
    SceneX& scene = window.scene();
    window.frames().frameWindow->resize(1000, 900);
    window.frames().showPanel(MaterialPanel);
    window.frames().showPanel(PalettePanel);
    VolmoStyle& paint = *window.app->materialManager->addStyleFor(*new MaterialX(&scene, "Paint"));
    showMaterial(&paint);
    const auto setColor = [&](const char* color) {
        window.frames().showPanel(MaterialPanel);
        play(std::string("answer color=") + color + " ok\nclick class:VolmoMaterialPanel>id:5");
    };
    const auto setDepth = [&](const char* depth) {
        window.frames().showPanel(ObjectPanel);
        play(std::string("click id:46>id:46\ntype ") + depth + "\nkey Enter");
    };
    const struct {
        SwatchKind kind;
        const char* name;
        std::function<void()> save, edit;
    } cases[] = {
        {MaterialSwatch, "Paint",
         [&] {
             setPaletteStyle(0, &paint);
             setColor("200,100,50");
             setColor("20,10,5");
             scenes.undo(); // the first one was better
             play("choose \"text:Material Commands\" \"Save Material To Bin\"");
         },
         [&] { setColor("50,100,200"); }},
        {ObjectStyleSwatch, "Title",
         [&] {
             setColor("100,100,100"); // of a material that the style wears
             setDepth("60");
             open(ObjectStyleSwatch);
             play("choose id:1 \"Save Object Style\"\ntype Title\nkey Enter");
         },
         [&] { setDepth("90"); }},
    };
    const auto text = [&] {
        scene.markUsedMembers();
        return textOf(scene);
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto saved = [&] {
            scenes.saveEditedSwatches();
            FilePath path;
            scenes.swatchPath(c.kind, c.name, path);
            return TextFiles::read(plat::toLinux(path));
        };
        clearUndoHistory(&scene);
        const std::string before = text();
        c.save();
        const std::string after = text(), file = saved();
        const int steps = window.undoSteps();
        for (int i = 0; i < steps; i++) {
            scenes.undo();
            EXPECT_TRUE(saved() == file) << i;
        }
        EXPECT_EQ(text(), before);
        EXPECT_NE(editedMaterial(), binOf(c.kind).cellAt(0, 0)) << "the editor stays with the title";
        for (int i = 0; i < steps; i++)
            scenes.redo();
        EXPECT_EQ(text(), after);
        EXPECT_TRUE(saved() == file);
        scenes.redo(); // what was undone when it was saved
        EXPECT_TRUE(saved() == file);
        while (window.undoSteps() > steps)
            scenes.undo();
        EXPECT_EQ(text(), after);
        c.edit();
        EXPECT_FALSE(saved() == file);
        scenes.undo();
        EXPECT_TRUE(saved() == file);

        recordUndoChangeOne(scene.members(ObjectMember)[0], false); // a new outline leaves the two alone
        binOf(c.kind).cellAt(0, 0)->noteSaving();
        scenes.undo();
        c.edit();
        EXPECT_FALSE(saved() == file);
        scenes.undo();
    }
}

// What the swatch parts from may be gone by then, as one that nobody wears.
TEST_F(SwatchPanels, GetBackWhatIsRedone)
{
    window.frames().frameWindow->resize(1000, 900);
    window.frames().showPanel(PalettePanel);
    window.frames().showPanel(MaterialPanel);
    VolmoStyle* swatch = nullptr;
    const auto setColor = [](const char* color) {
        play(std::string("answer color=") + color + " ok\nclick class:VolmoMaterialPanel>id:5");
    };
    const auto save = [&] {
        play("choose \"text:Material Commands\" \"Save Material To Bin\"");
        swatch = editedMaterial();
    };
    const auto edit = [](VolmoStyle* style) { play([=] { showMaterial(style); }, "when text:No answer No"); };
    const std::pair<const char*, std::function<void()>> stories[] = {
        {"never worn", [&] { setColor("0,200,200"), save(), setColor("0,0,200"), edit(nullptr); }},
        {"worn later",
         [&] { setColor("0,200,200"), save(), setColor("0,0,200"), setPaletteStyle(0, swatch), edit(nullptr); }},
        {"after an edit of another one that is gone",
         [&] {
             VolmoStyle* worn = editedMaterial();
             setPaletteStyle(0, worn), setColor("0,200,200"), edit(nullptr);
             setColor("90,90,90"), edit(nullptr);
             edit(worn), save(), setColor("0,0,200");
         }},
        {"saved after an undo, worn and edited",
         [&] {
             setColor("0,200,200"), scenes.undo(), save(), scenes.redo();
             setPaletteStyle(0, swatch), edit(swatch), setColor("0,0,200"), edit(nullptr);
         }},
        {"saved after an undo, and edited",
         [&] { setColor("0,200,200"), scenes.undo(), save(), scenes.redo(), edit(swatch), setColor("0,0,200"); }},
        {"saved after an undo, and edited while another one is worn",
         [&] {
             setColor("0,200,200"), scenes.undo(), save(), scenes.redo();
             setPaletteStyle(0, editedMaterial()), edit(swatch);
         }},
    };
    for (const auto& [what, story] : stories) {
        edit(nullptr);
        clearUndoHistory(&window.scene());
        story();
        const std::string edited = savedText(*swatch), shown = savedText(*editedMaterial());
        const int steps = window.undoSteps();
        for (int i = 0; i < steps; i++)
            scenes.undo(), scenes.updateScene(); // which purges
        for (int i = 0; i < steps; i++)
            scenes.redo(), scenes.updateScene();
        EXPECT_TRUE(savedText(*swatch) == edited) << what;
        EXPECT_TRUE(savedText(*editedMaterial()) == shown) << what;
    }
}

// Bins and docks that lie beside one another
TEST_F(SwatchPanels, ShowWhatHappensElsewhere)
{
    VolmoStyle& red = addPreset(MaterialSwatch, "Red", 1);
    ObjectXStyle& style = *window.app->objectManager->currentStyle();
    binOf(ObjectStyleSwatch).place(new VolmoObjectStyle(&window.scene(), style, true, CopyForLibrary), -2, -2);
    auto* all = new qvFrameTree;
    all->initDetached(1, window.frames().frameWindow->rootRect());
    all->root->panelIds = {ObjectStylePanel};
    all->insert(*all->root, DockSide::Bottom, 0.7).panelIds = {MaterialStylePanel};
    all->insert(*all->root, DockSide::Bottom, 0.4).panelIds = {PalettePanel};
    window.frames().setFrameTree(all);
    window.frames().applyCurrentWorkspace();
    window.frames().frameWindow->resize(700, 800);

    const std::string face = " pixel id:11400 37 30\n", frame = " pixel id:10801 2 30\n";
    play("expect \"pixel 67 67 67\"" + face);
    setPaletteStyle(0, &red);
    play("expect \"pixel 84 1 1\"" + face);
    scenes.undo();
    play("expect \"pixel 67 67 67\"" + face);
    scenes.redo();
    play("click id:10801\nexpect \"pixel 252 0 0\"" + frame +
         "choose class:SwatchPanel#2>id:1 \"Select All Unused\"\nexpect \"pixel 199 199 199\"" + frame);
}

// The swatch in the editor shows the light as it is now.
TEST_F(SwatchPanels, LightingsReachTheLightEditor)
{
    SceneX& scene = window.scene();
    LightX& light = *scene.lightAt<LightX>(1);
    const double before = light.getIntensity();
    light.setIntensity(0);
    VolmoLightingStyle dark(&scene, &scene);
    light.setIntensity(before);
    window.frames().showPanel(LightPanel);
    play("expect \"pixel 1*\" pixel class:VolmoLightPanel>id:3 30 30");
    window.app->lightingStyleManager->applyStyle(&dark, &scene);
    play("expect \"pixel 0 0 0\" pixel class:VolmoLightPanel>id:3 30 30");
}

TEST_F(SwatchPanels, LightsGoBetweenEditorAndBin)
{
    addPreset(LightSwatch, "Dim", 0.25);
    addPreset(LightSwatch, "Bright", 1);
    auto* both = new qvFrameTree;
    both->initDetached(1, window.frames().frameWindow->rootRect());
    both->root->panelIds = {LightPanel};
    both->insert(*both->root, DockSide::Bottom, 0.4).panelIds = {LightStylePanel};
    window.frames().setFrameTree(both);
    window.frames().applyCurrentWorkspace();
    window.frames().frameWindow->resize(700, 800);
    const std::string editor = "class:VolmoLightPanel>id:3", bin = "class:SwatchPanel>id:1120";
    const auto steps = [&] {
        int undo, redo;
        getUndoRedoCounts(&window.scene(), undo, redo);
        return undo;
    };
    const int before = steps();
    play("press " + bin + "0\nmove " + editor + "\nrelease\nwait 600");
    EXPECT_EQ(window.scene().lightAt(1)->getIntensity(), 0.25);
    EXPECT_EQ(steps(), before + 1);
    play("press " + editor + "\nmove " + bin + "1\nrelease\nwait 600\ndouble " + editor);
    EXPECT_EQ(cells(LightSwatch), "Dim00 Light 101 Bright02");
    EXPECT_TRUE(scenes.swatchFileExists(LightSwatch, "Light 1"));
    EXPECT_EQ(steps(), before + 1);
    play("choose class:VolmoLightPanel>id:1 Ambient\ndouble " + bin + "0\nexpect \"48\" last beep");
    EXPECT_EQ(window.scene().lightAt(0)->getType(), LightX::AMBIENT);
}

// One image is missing in two swatches, and one beside it in another. A second window has just edited the third one.
TEST_F(SwatchPanels, RepairedImagesAreSeenAtOnce)
{
    const char red[] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 24, 0, 0, 0, '\xFF'}; // one pixel
    const auto addPhoto = [&](const char* name, const char* file) {
        std::ofstream(window.folder / file, std::ios::binary).write(red, sizeof red);
        static_cast<VolmoMaterialStyle&>(addPreset(MaterialSwatch, name, 0))
            .setMap(MaterialX::ColorMap, ("C:\\old place\\" + std::string(file)).c_str(), nullptr);
    };
    addPhoto("Photo", "red.tga");
    addPhoto("Poster", "red.tga");
    addPreset(MaterialSwatch, "Gold");
    addPhoto("Card", "card.tga");
    FilePath gold;
    scenes.swatchPath(MaterialSwatch, "Gold", gold);
    TextFiles::write(plat::toLinux(gold), "edited");
    checkSceneImages(&window.scene(), false);
    open(MaterialSwatch);
    const std::string isRed = "\nexpect \"pixel 1* 5 4\" pixel id:";
    play("expect \"pixel 5 *\" pixel id:11201 30 30\nclick id:11200 8 52\nanswer Repair\nanswer folder=" +
         window.folder.string() + " file=red.tga ok" + isRed + "11201 30 30" + isRed + "11203 30 30");
    EXPECT_TRUE(scenes.swatchFileExists(MaterialSwatch, "Poster"));
    EXPECT_EQ(TextFiles::read(plat::toLinux(gold)), "edited");
}

// Editor, docks and bins show the presets that go.
TEST_F(SwatchPanels, ClearTheOtherBinsWithAlt)
{
    for (const StyleKind& cleared : styleKinds) {
        for (const StyleKind& kind : styleKinds) {
            open(kind.kind);
            for (const char* name : {"a", "b", "c"})
                addPreset(kind.kind, (std::string(kind.word) + name).c_str());
            updatePanel(kind.panel);
            play("click class:SwatchPanel 20 40");
        }
        showMaterial(binOf(MaterialSwatch).firstSelected());
        setPaletteStyle(0, binOf(MaterialSwatch).firstSelected());
        const std::string shown = editedMaterial()->name();
        open(cleared.kind);
        const int clearCommand = cleared.kind == LightSwatch ? 4 : 10322;
        play("hold Alt\nclick id:1\nanswer menu=" + std::to_string(clearCommand) + "\nlet Alt\nanswer Yes");
        for (const StyleKind& kind : styleKinds) {
            const bool stays = cleared.kind == MaterialSwatch && kind.kind == ObjectStyleSwatch;
            EXPECT_EQ(names(kind.kind).empty(), !stays) << cleared.word << " " << kind.word;
            window.frames().showPanel(kind.panel);
        }
        for (PanelId panel : {MaterialPanel, PalettePanel, LightPanel, ObjectPanel}) {
            window.frames().showPanel(panel);
            play("wait 50");
        }
        EXPECT_STREQ(editedMaterial()->name(), shown.c_str());
    }
}

TEST_F(SwatchPanels, LibrariesReplaceWhatIsShown)
{
    addPreset(LightingStyleSwatch, "Morning");
    open(LightingStyleSwatch);
    const auto library = [&](int command) {
        play([=] { sendPanelCommand(LightingStylePanel, 1, command); },
             "answer folder=" + window.folder.string() + " file=lights ok");
    };
    library(10321);
    addPreset(LightingStyleSwatch, "Evening");
    updatePanel(LightingStylePanel);
    library(10319);
    EXPECT_EQ(names(LightingStyleSwatch), "Morning");
    play("click id:11600\ntype \"Noon\"\nkey Enter");
    EXPECT_EQ(names(LightingStyleSwatch), "Noon");
}
