// The Material Palette, as a user works with it.
#include "panels/palette_panel.h"

#include "document/object_manager.h"
#include "panel_undo.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "setup_window.h"
#include "swatches/material_manager.h"
#include "swatches/style.h"
#include "ui/frame_tree.h"

namespace
{

struct Palette : TestApplication {
    Palette()
    {
        SceneX& s = scene();
        for (Object* object : {ObjectP::makeCube(&s, "cube", 10, 10, 10), ObjectP::makeCube(&s, "die", 10, 10, 10)})
            s.select(object);
        app->trackManager->addTracksForOrphanObjects();
        for (const char* name : {"Gold", "Silver", "Wood"})
            app->materialManager->addStyleFor(*new MaterialX(&s, name))->setBinCell(0, int(*name));
        for (int i = 0; i < 3; i++)
            panel.setEntry(i, preset(i));
    }
    VolmoStyle* preset(int i) const { return app->materialManager->styles.at(i); }
    void select(std::initializer_list<const char*> names)
    {
        scene().select(nullptr);
        for (const char* name : names)
            scene().addToSelection(scene().findMember(name), true);
        panel.update(0);
    }
    // What the object wears in the first slots, and what the docks show
    std::string materials(const char* object, int count = 4) const
    {
        std::string names;
        for (int i = 0; i < count; i++)
            names += std::string(scene().findObject<Object>(object)->materialRef(i, true)->name()) + " ";
        return names;
    }
    std::string shown() const
    {
        std::string names;
        for (int i = 0; i < 6; i++)
            names += std::string(panel.entry(i) ? panel.entry(i)->name() : "-") + " ";
        return names;
    }
    int docks() const // that can be seen
    {
        int count = 0;
        for (const qvWindow* child : panel.children())
            count += child->childId() > 10800 && child->childId() < 10807 && !child->isHidden();
        return count;
    }

    TestDialog window{{0, 0, 302, 190}};
    VolmoPalettePanel panel{{0, 0, 302, 190}, &window};
};

}

TEST(PalettePanel, EachActionIsOneStep)
{
    Palette palette;
    const char* const both = "click id:10801\nhold Shift\nclick id:10803\nlet Shift\n";
    const struct {
        std::string script;
        int steps;
    } cases[] = {
        {both, 0},
        {both + std::string("choose id:1 \"Swap Materials\""), 1},
        {both + std::string("choose id:1 \"Delete Selected Materials\""), 1},
        {"click id:10802\nchoose id:1 \"Swap Materials\"\nexpect \"*must be selected*\" text active\nanswer Ok", 0},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(stepsRecordedBy(palette, c.script), c.steps) << c.script;
        palette.panel.update(0);
    }
    play(both + std::string("choose id:1 \"Swap Materials\""));
    EXPECT_EQ(palette.materials("die"), "Wood Silver Gold defaultMtl ");
    play("click id:10802\nchoose id:1 \"Delete Selected Materials\"");
    EXPECT_EQ(palette.materials("die"), "Wood defaultMtl Gold defaultMtl ");
    EXPECT_EQ(palette.shown(), "Wood - Gold - - - ");
}

TEST(PalettePanel, RefusedMaterialsLeaveObjectsAndDocks)
{
    Palette palette;
    palette.select({"die", "cube"}); // which differ
    const std::string shown = palette.shown();
    const auto put = [&] { palette.panel.setEntry(4, palette.preset(0)); };
    play(put, "expect \"*dock number 5*\" text active\nanswer No");
    EXPECT_EQ(palette.shown(), shown);
    play("click id:10801\nhold Shift\nclick id:10802\nlet Shift\n"
         "choose id:1 \"Swap Materials\"\nanswer Yes\nanswer No"); // one for each dock
    EXPECT_EQ(palette.shown(), shown);
    EXPECT_EQ(palette.materials("die"), "Gold Silver Wood defaultMtl ");
    play(put, "answer Yes");
    EXPECT_EQ(palette.materials("cube", 5), "defaultMtl defaultMtl defaultMtl defaultMtl Gold ");
}

TEST(PalettePanel, ShowsTheSlotsOfTheObject)
{
    Palette palette;
    SceneX& scene = palette.scene();
    ObjectP::makeCylinder(&scene, "can", 10, 20);
    ObjectP::makeSphere(&scene, "ball", 10);
    palette.select({"can"});
    EXPECT_EQ(palette.docks(), 3);
    palette.select({"ball"});
    EXPECT_EQ(palette.docks(), 1);
    palette.select({});
    EXPECT_EQ(palette.docks(), 6);
    EXPECT_EQ(palette.shown(), "- - - - - - ");

    // A preset that goes leaves its docks; the object still wears the material, and gets a new preset for it.
    palette.select({"die"});
    palette.app->materialManager->styles.deleteAll();
    play("click id:10801\nclick id:10802");
    EXPECT_EQ(palette.shown(), "- - - - - - ");
    palette.panel.update(0);
    EXPECT_EQ(palette.shown(), "Gold Silver Wood - - - ");

    palette.window.resize(302, 100);
    for (const auto& [width, height] : {std::pair(177, 510), {178, 270}, {302, 190}, {600, 110}}) {
        palette.panel.setFrame({0, 0, width, 100});
        EXPECT_EQ(palette.panel.contentHeight(), height) << width;
    }
    palette.window.resize(540, 110); // where they only fit without a scroll bar
    palette.panel.setFrame({0, 0, 525, 110});
    EXPECT_EQ(palette.panel.contentHeight(), 110);
    qvPanel frame({}, &palette.window, "Palette", PalettePanel); // is laid out before it is shown
    frame.setChild(std::make_unique<VolmoPalettePanel>(qvRect(0, 0, 302, 190), &palette.window));
    frame.layout({0, 0, 540, 110}, true);
    EXPECT_EQ(frame.child()->frameRect().width(), 540);
}

// Else a command for the selected ones would reach it, too.
TEST(PalettePanel, WhatOnlyADockHasShownIsNotSelectedAnyMore)
{
    Palette palette;
    palette.preset(0)->setBinCell(-1, -1);
    play("click id:10801\nhold Shift\nclick id:10802\nlet Shift");
    palette.select({"cube"});
    EXPECT_EQ(palette.preset(0)->selection(), VolmoStyle::NotSelected);
    EXPECT_EQ(palette.preset(1)->selection(), VolmoStyle::Selected);
}

// The panels together, in their window
TEST(PalettePanel, SwatchesAreDraggedBetweenDocksAndEditor)
{
    const SetupWindow window([] {
        SceneX& scene = *currentScene();
        scene.select(ObjectP::makeCube(&scene, "cube", 10, 10, 10));
    });
    auto* below = new qvFrameTree; // the editor, and under it the palette
    below->initDetached(1, window.frames().frameWindow->rootRect());
    below->root->panelIds = {MaterialPanel};
    below->insert(*below->root, DockSide::Bottom, 0.4).panelIds = {PalettePanel};
    window.frames().setFrameTree(below);
    window.frames().applyCurrentWorkspace();
    window.frames().frameWindow->resize(700, 800);
    const auto& palette = window.panel<VolmoPalettePanel>(PalettePanel);
    const auto drag = [](const std::string& from, const std::string& to) {
        play("press " + from + "\nmove " + to + "\nmove " + to + " 20 20\nrelease\nwait 600");
    };
    const std::string editor = "class:VolmoMaterialPanel>id:3", dock = "class:VolmoPalettePanel>id:1080";
    const auto wears = [&](int slot) {
        return window.scene().findObject<Object>("cube")->materialRef(slot, true)->name();
    };

    drag(editor, dock + "1");
    const std::string name = editedMaterial()->name();
    EXPECT_EQ(palette.entry(0), editedMaterial());
    EXPECT_EQ(wears(0), name);
    EXPECT_EQ(window.undoSteps(), 1);
    drag(dock + "1", dock + "3");
    EXPECT_EQ(palette.entry(0), nullptr);
    EXPECT_EQ(wears(2), name);
    EXPECT_EQ(window.undoSteps(), 2);
    play("double " + dock + "3"); // is in the editor already
    EXPECT_EQ(editedMaterial(), palette.entry(2));
    play("choose class:VolmoMaterialPanel>id:2 \"New Material\"");
    EXPECT_NE(editedMaterial(), palette.entry(2));
    play("double " + dock + "3");
    EXPECT_EQ(editedMaterial(), palette.entry(2));
}
