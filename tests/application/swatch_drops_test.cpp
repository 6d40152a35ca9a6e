// Swatches that are dropped: within their bin, onto views, and onto nothing.
#include "play.h"
#include "setup_window.h"
#include "swatches.h"

#include "document/object_manager.h"
#include "document/undo.h"
#include "modeling/extruded_object.h"
#include "scene/primitive_object.h"
#include "swatches/lighting_style_manager.h"
#include "swatches/material_manager.h"
#include "swatches/object_style_manager.h"
#include "swatches/preset_library.h"
#include "views/picking.h"
#include "views/swatch_control.h"
#include "views/swatch_drops.h"

#include <cstring>

struct SwatchDrops : SwatchBins {
    // Swatches as a panel shows them: the presets of the bin, and an empty cell with the id 9 behind them
    std::vector<std::unique_ptr<VolmoSwatchControl>> show(SwatchKind kind, SwatchDrag drag)
    {
        std::vector<std::unique_ptr<VolmoSwatchControl>> swatches;
        const StyleList& bin = binOf(kind);
        for (int i = 0; i <= bin.count(); i++) {
            swatches.push_back(std::make_unique<VolmoSwatchControl>(qvRect{70 * i, 10, 70 * i + 60, 70}, &dialog,
                                                                    i < bin.count() ? i + 1 : 9, drag, true, false,
                                                                    true, true));
            swatches[size_t(i)]->setStyle(bin.at(i), true);
            swatches[size_t(i)]->setCell(0, i);
        }
        return swatches;
    }

    TestDialog dialog;
};

TEST_F(SwatchDrops, ReorderAndCopyWithinTheBin)
{
    const std::pair<SwatchKind, SwatchDrag> kinds[] = {{MaterialSwatch, MaterialDrag},
                                                       {ObjectStyleSwatch, ObjectStyleDrag},
                                                       {LightSwatch, LightDrag},
                                                       {LightingStyleSwatch, LightingStyleDrag}};
    for (const auto& [kind, drag] : kinds) {
        const std::string letter = styleKind(kind).word + std::string(" ");
        const auto names = [&] {
            std::string text;
            for (int i = 0; i < binOf(kind).count(); i++)
                text += std::string(binOf(kind).at(i)->name()).substr(letter.size());
            return text;
        };
        const auto drop = [&](const char* script) {
            const auto swatches = show(kind, drag);
            play(script);
        };
        for (const char* name : {"A", "B", "C"})
            add(kind, (letter + name).c_str());
        scenes.saveSwatchBin(kind, nullptr, false);
        StyleList& bin = binOf(kind);
        bin.select(bin.at(0), false);
        bin.select(bin.at(1), true);
        drop("press id:3\nmove id:1\nrelease");
        EXPECT_EQ(names(), "CAB") << letter;
        drop("press id:1\nmove id:9\nrelease");
        EXPECT_EQ(names(), "ABC") << letter;
        EXPECT_TRUE(bin.at(0)->selection() && bin.at(1)->selection() && !bin.at(2)->selection()) << letter;
        drop("hold Alt\npress id:1\nmove id:9\nrelease\nlet Alt");
        EXPECT_EQ(names(), "ABCA.1") << letter;
        const std::string saved = names();
        scenes.releaseBins();
        scenes.loadSwatchBins(true);
        EXPECT_EQ(names(), saved) << letter;
    }
}

TEST_F(SwatchDrops, DressObjectsInAView)
{
    auto& box = *new ObjectX(&scene, "box", static_cast<ObjectX&>(*PresetLibrary::object("defaultObjXStyleObject")));
    box.setStyle("defaultObjXStyle");
    box.connectPorts();
    box.pushPortSettings();
    CameraX& camera = *scene.findCamera("dflt_cam");
    camera.setAspect(1);
    camera.frameAll(0.1, false);
    // Somewhere on the object, whose outline has holes
    SwatchDrop drop;
    drop.view.setXYWH(0, 0, 200, 200);
    for (int i = 0;
         i < 200 * 200 && !pickAtPixel(&camera, 200, 200, drop.point.x(), 199 - drop.point.y(), false, false).object;
         i++)
        drop.point.set(i % 200, i / 200);
    drop.point.set(drop.point.x() + 2, drop.point.y() + 2);
    const qvPoint beside(2, 2), on = drop.point;

    VolmoStyle& red = add(MaterialSwatch, "Red");
    VolmoStyle& deep = add(ObjectStyleSwatch, "Deep");
    const int materials = scene.materialCount(), styles = scene.objectStyleCount();
    const auto dropBoth = [&](const qvPoint& point, bool share) {
        drop.point = point, drop.share = share;
        drop.style = &red;
        application.app->materialManager->dropOnScene(drop);
        drop.style = &deep;
        application.app->objectStyleManager->dropOnScene(drop);
    };
    dropBoth(beside, false);
    EXPECT_EQ(scene.materialCount(), materials);
    EXPECT_EQ(scene.objectStyleCount(), styles);

    dropBoth(on, true);
    EXPECT_STREQ(box.style()->name(), "Deep");
    undoLastStep(&scene);
    ASSERT_STREQ(box.style()->name(), "defaultObjXStyle");
    const auto wears = [&](const char* name) {
        for (int slot = 0; slot < 6; slot++)
            if (const MaterialX* material = box.style()->material(slot, true);
                material && !std::strcmp(material->name(), name))
                return true;
        return false;
    };
    EXPECT_TRUE(wears("Red"));
    dropBoth(on, false);
    EXPECT_STREQ(box.style()->name(), "Deep.1");
    EXPECT_TRUE(scene.findMaterial("Red.1"));
}

TEST_F(SwatchDrops, ApplyALightingToTheScene)
{
    VolmoLightingStyleManager& lightings = *application.app->lightingStyleManager;
    VolmoStyle& small = add(LightingStyleSwatch, "One light"); // too few for the scene
    auto* night = new VolmoLightingStyle(&scene, &scene);
    night->styleScene()->lightAt(1)->setColor({0.1f, 0.1f, 0.5f, 1});
    lightings.styles.place(night, -2, -2);
    clearUndoHistory(&scene);

    EXPECT_FALSE(lightings.applyStyle(&small, &scene));
    EXPECT_EQ(undoLastStep(&scene), -1);
    const auto swatches = show(LightingStyleSwatch, LightingStyleDrag);
    play("double id:2");
    EXPECT_EQ(scene.lightAt(1)->getColor().b, 0.5f);
    undoLastStep(&scene);
    EXPECT_NE(scene.lightAt(1)->getColor().b, 0.5f);
}

// The editor shows one preset, the palette what the selected object wears; the bin keeps both for other scenes.
TEST(MaterialDrops, GoBetweenEditorPaletteAndBin)
{
    SetupWindow window([] {});
    for (PanelId panel : {MaterialPanel, PalettePanel})
        window.frames().showPanel(panel);
    VolmoMaterialManager& manager = *window.app->materialManager;
    SceneX& scene = window.scene();
    Object& ball = *ObjectP::makeSphere(&scene, "ball", 50);
    scene.select(&ball);
    window.app->objectManager->selectionChanged();
    manager.deleteStyles(false, true);
    const auto add = [&](const char* name, float red) {
        auto* material = new MaterialX(&scene, name);
        material->setDiffuse({red, 0, 0, 1});
        return manager.styles.place(new VolmoMaterialStyle(&scene, *material, CopyShared), -2, -2);
    };
    VolmoStyle* gold = add("Gold", 1);
    VolmoStyle* silver = add("Silver", 0.5f);
    const auto bin = [&] {
        std::string text;
        for (int i = 0; i < manager.styles.count(); i++)
            if (manager.styles.at(i)->binRow() >= 0)
                text += manager.styles.at(i)->name() + std::string(" ");
        return text;
    };

    TestDialog dialog;
    enum Place { Editor = 3, Dock = 10801, Cell = 11200 };
    const auto drop = [&](VolmoStyle* style, int from, int to, VolmoStyle* shown = nullptr) { // to 0: nowhere
        VolmoSwatchControl source({0, 0, 60, 60}, &dialog, from, MaterialDrag, true, true, true, true);
        VolmoSwatchControl target({60, 0, 120, 60}, &dialog, to, MaterialDrag, true, true, true, true);
        source.setStyle(style, false);
        target.setStyle(shown, false);
        if (from == Cell)
            source.setCell(0, 0);
        if (to == Cell)
            target.setCell(0, 4);
        currentDragPayload = style;
        manager.onSwatchDrop(source, to ? &target : nullptr);
        currentDragPayload = nullptr;
    };

    drop(gold, Cell, Dock);
    EXPECT_STREQ(ball.material(0, true)->name(), "Gold");
    EXPECT_EQ(paletteStyle(0), gold);
    drop(silver, Cell, 0);
    EXPECT_EQ(editedMaterial(), silver);
    drop(gold, Dock, Editor, silver);
    EXPECT_EQ(editedMaterial(), gold);
    EXPECT_EQ(bin(), "Gold Silver ");

    // Into the bin, which has it: as a copy, if the user wants one
    play([&] { drop(gold, Editor, Cell); }, "answer No");
    EXPECT_EQ(bin(), "Silver Gold ");
    play([&] { drop(gold, Dock, Cell); }, "answer Yes");
    EXPECT_EQ(bin(), "Silver Gold Gold.1 ");
    EXPECT_STREQ(paletteStyle(0)->name(), "Gold.1");
    EXPECT_TRUE(VolmoSceneManager::swatchFileExists(MaterialSwatch, "Gold.1"));

    // What editor and palette show stays when the bin is emptied, and can be put back.
    manager.deleteStyles(false, true);
    EXPECT_EQ(bin(), "");
    EXPECT_FALSE(VolmoSceneManager::swatchFileExists(MaterialSwatch, "Gold"));
    ASSERT_TRUE(editedMaterial());
    EXPECT_STREQ(editedMaterial()->name(), "Gold");
    drop(editedMaterial(), Editor, Cell);
    EXPECT_EQ(bin(), "Gold ");
    EXPECT_TRUE(VolmoSceneManager::swatchFileExists(MaterialSwatch, "Gold"));
}
