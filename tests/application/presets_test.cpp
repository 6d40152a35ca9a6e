// Presets: their pictures, their text, and what they give to others.
#include "../tools/swatch_sheet.h"
#include "application.h"
#include "member_text.h"
#include "pictures.h"
#include "text_files.h"

#include "core/file_stream.h"
#include "document/member_copy.h"
#include "document/undo.h"
#include "modeling/extruded_object.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/primitive_object.h"
#include "swatches/light_style.h"
#include "swatches/lighting_style.h"
#include "swatches/material_manager.h"
#include "swatches/material_style.h"
#include "swatches/member_scene.h"
#include "swatches/object_style.h"
#include "swatches/object_style_manager.h"
#include "swatches/preset_library.h"

#include <gtest/gtest.h>

class Presets : public testing::Test
{
protected:
    MaterialX& material(const char* name, const ColorF& color, int style = MaterialX::STANDARD)
    {
        auto* made = new MaterialX(&scene, name);
        made->setDiffuse(color);
        made->setSpecular(20, 0.5);
        made->style = style;
        return *made;
    }
    ObjectXStyle& objectStyle(const char* name, const char* bevel, const char* materialName)
    {
        auto* style = new ObjectXStyle(&scene, name);
        for (int i = 0; i < PresetLibrary::profileCount(); i++)
            if (!std::strcmp(PresetLibrary::profileName(i), bevel))
                copyMemberToScene(&scene, PresetLibrary::profile(i), CopyForLibrary);
        style->setPerimProfile(bevel);
        for (int slot = 0; slot < 6; slot++)
            style->setMaterial(slot, materialName, true);
        return *style;
    }
    // As a bin does it: the lines alone, without begin and end
    template <class Preset>
    std::string save(Preset& preset)
    {
        const std::string path = application.path("swatch");
        AFile file(path.c_str());
        file.openWrite();
        AFileIO io(&preset);
        io.setOutput(&file);
        EXPECT_EQ(preset.write(io), 0);
        return path;
    }
    void load(VolmoStyle& preset, const std::string& path)
    {
        AFile file(path.c_str());
        ASSERT_EQ(file.openRead(), 0);
        AFileIO io(&preset);
        io.setInput(&file);
        while (io.hasData() && !io.readAll())
            EXPECT_STREQ(commandMessage, "");
        EXPECT_EQ(io.blockStack().count(), 1);
    }

    TestApplication application;
    SceneX& scene = application.scene();
};

TEST_F(Presets, ShowWhatTheyStandFor)
{
    SwatchSheet sheet(340);
    const auto add = [&](VolmoStyle&& preset) { sheet.add(preset); };
    material("Red", {0.8f, 0.08f, 0.08f, 1});
    add(VolmoMaterialStyle(&scene, *scene.findMaterial("Red"), CopyShared));
    add(VolmoMaterialStyle(&scene, material("Cartoon", {0.2f, 0.5f, 0.9f, 1}, MaterialX::CARTOON), CopyShared));
    add(VolmoMaterialStyle(&scene, material("Wires", {0.1f, 0.3f, 0.1f, 1}, MaterialX::WIREFRAME), CopyShared));
    MaterialX& glass = material("Glass", {0.9f, 0.9f, 0.2f, 1});
    glass.setTransparency(0.6);
    add(VolmoMaterialStyle(&scene, glass, CopyShared));
    SceneX bin; // as the light bin
    LightX& green = *new LightX(&bin, "Green", *scene.findLight("Light 1"));
    green.setColor({0.3f, 1, 0.3f, 1});
    green.setFlag(true, LightX::Disabled);
    add(VolmoLightStyle(&bin, green, CopyShared));

    ObjectXStyle& red = objectStyle("Red Style", "Bevel, Medium", "Red");
    add(VolmoObjectStyle(&scene, red, true, CopyShared));
    auto& ball = *new ObjectP(&scene, "ball", static_cast<ObjectP&>(*PresetLibrary::object("sphere")));
    ball.setMaterialByName(0, "Red", true);
    auto& box = *new ObjectX(&scene, "box", static_cast<ObjectX&>(*PresetLibrary::object("defaultObjXStyleObject")));
    box.setStyle("Red Style");
    scene.select(&box);
    add(VolmoObjectStyle(&scene, red, false, CopyShared)); // the selected object alone

    // One made from the scene shows the scene; later it shows its own lights.
    VolmoLightingStyle lighting(&scene, &scene);
    sheet.add(lighting);
    lighting.setThumbnailDirty(true);
    sheet.add(lighting);
    expectPicture(sheet.picture(), "presets");
}

TEST_F(Presets, ComeBackFromTheirText)
{
    SceneX other;
    MaterialX& red = material("Red 1", {0.8f, 0.08f, 0.08f, 1});
    red.setColorMap((new ImageMap(&scene, "ImageMap"))->name());
    red.getColorMap()->setImagePath("C:\\sky.jpg");
    objectStyle("Red Style", "Bevel, Medium", red.name());

    VolmoMaterialStyle material(&scene, red, CopyShared), material2(&other);
    VolmoObjectStyle style(&scene, *scene.findObjectStyle("Red Style"), false, CopyShared), style2(&other);
    VolmoLightStyle light(&scene, *scene.findLight("Light 1"), CopyShared), light2(&other);
    VolmoLightingStyle lighting(&scene, &scene), lighting2(&other, nullptr);
    style.needsUpdate = true;
    lighting.styleScene()->lightAt(1)->setFlag(true, LightX::Disabled);
    lighting.rename("Evening");
    const std::pair<VolmoStyle*, VolmoStyle*> pairs[] = {
        {&material, &material2}, {&style, &style2}, {&light, &light2}, {&lighting, &lighting2}};
    for (const auto& [saved, loaded] : pairs) {
        const bool hasNotes = saved == &style || saved == &lighting;
        if (hasNotes)
            saved->setDescription("For \"big\" titles,\non C:\\");
        saved->thumbnail(50, 50);
        load(*loaded, save(*saved));
        EXPECT_STREQ(loaded->name(), saved->name());
        EXPECT_STREQ(loaded->description(), hasNotes ? "For \"big\" titles,\non C:" : "");
        qvPicture* picture = loaded->thumbnail(-1, -1);
        ASSERT_TRUE(picture) << saved->name();
        EXPECT_EQ(picture->width(), 50);
    }
    EXPECT_EQ(contentOf(*material2.material()), contentOf(red));
    EXPECT_STREQ(material2.mapPath(MaterialX::ColorMap), "C:\\sky.jpg");
    EXPECT_EQ(textOf(*style2.extrusionStyle()), textOf(*style.extrusionStyle()));
    EXPECT_TRUE(style2.extrusionStyle()->material(0, true)->sameSettings(red));
    EXPECT_FALSE(style2.needsUpdate || style2.useDefaultScene); // its picture was drawn anew
    EXPECT_EQ(textOf(*light2.light()), textOf(*light.light()));
    ASSERT_EQ(lighting2.styleScene()->lightCount(), scene.lightCount());
    EXPECT_FALSE(lighting2.styleScene()->lightAt(1)->isEnabled());
}

TEST_F(Presets, ReadOlderAndDamagedText)
{
    const std::string longNotes(255, 'x'), rows(110 * 6, 'A');
    std::string older = "ThumbnailSize 110 73\nThumbnail\n";
    for (int y = 0; y < 73; y++)
        older += rows + "\n";
    const std::string style = "begin SceneX\nbegin ObjectXStyle\nname \"Old\"\nend ObjectXStyle\nend SceneX\n";
    const struct {
        std::string lines;
        int pictureWidth;
        const char *name, *notes;
    } cases[] = {
        {"BinPosition 3 4\nDescription \"" + longNotes + "\"\n" + style, 0, "Old", ""},
        {"JPEGBinaryThumbnail\n9\nend a\nxyz\nDescription \"A\"\n" + style, 0, "Old", "A"}, // nobody told its size
        {older + "Description \"B\"\n" + style, 64, "Old", "B"},
        {"Description \"C\"\n", 0, "New Object Style.", "C"},
    };
    for (const auto& [lines, width, name, notes] : cases) {
        SceneX other;
        VolmoObjectStyle preset(&other);
        TextFiles::write(application.folder / "old", lines);
        load(preset, application.path("old"));
        EXPECT_STREQ(preset.name(), name);
        EXPECT_STREQ(preset.description(), notes);
        const qvPicture* picture = preset.thumbnail(-1, -1);
        EXPECT_EQ(picture ? picture->width() : 0, width) << notes;
        EXPECT_EQ(preset.binRow(), StyleList::NextFreeCell);
    }
}

TEST_F(Presets, GiveTheirSettingsToOthers)
{
    StyleList& bin = application.app->materialManager->styles;
    const auto add = [&](MaterialX & material) -> auto&
    {
        return static_cast<VolmoMaterialStyle&>(
            *bin.place(new VolmoMaterialStyle(&scene, material, CopyShared), -2, -2));
    };
    VolmoMaterialStyle& gold = add(material("Gold", {1, 0.8f, 0.2f, 1}));
    VolmoMaterialStyle& plain = add(material("Plain", {1, 1, 1, 1}, MaterialX::CARTOON));
    gold.setMap(MaterialX::ReflectionMap, "|ExtMap 1", nullptr);
    gold.setReflectivity(85, false);
    ImageMap* map = gold.map(MaterialX::ReflectionMap);
    plain.setMap(MaterialX::ReflectionMap, "|ExtMap 1", nullptr); // one for each picture of the host
    EXPECT_EQ(plain.map(MaterialX::ReflectionMap), map);
    plain.setMap(MaterialX::ColorMap, "C:\\sky.jpg", nullptr);

    clearUndoHistory(&scene);
    gold.thumbnail(50, 50);
    gold.applyToPreset(plain);
    EXPECT_EQ(plain.diffuseColor(), gold.diffuseColor());
    EXPECT_EQ(plain.reflectivity(), 85);
    EXPECT_EQ(plain.shadingStyle(), MaterialX::CARTOON);
    EXPECT_FALSE(plain.map(MaterialX::ColorMap) || plain.hasMissingImages());
    const auto middleRow = [](VolmoStyle& preset) {
        return std::string(reinterpret_cast<char*>(preset.thumbnail(50, 50)->pixelAddress(0, 25)), 150);
    };
    const std::string shown = middleRow(plain);
    EXPECT_FALSE(shown == middleRow(gold)); // it keeps its own way of shading
    application.app->sceneManager->undo();
    EXPECT_FALSE(shown == middleRow(plain));
    EXPECT_EQ(plain.diffuseColor(), qvColor(65535, 65535, 65535));
    EXPECT_STREQ(plain.mapPath(MaterialX::ColorMap), "C:\\sky.jpg");

    VolmoLightStyle light(&scene, *scene.findLight("Light 1"), CopyShared);
    LightX& off = *scene.findLight("Light 2");
    off.setFlag(true, LightX::Disabled);
    light.applyToLight(off);
    EXPECT_TRUE(off.sameSettings(*light.light()) && !off.isEnabled());
}

TEST_F(Presets, KeepAndRenameTheirMembers)
{
    MaterialX& red = material("Red", {1, 0, 0, 1});
    StyleList& bin = application.app->materialManager->styles;
    VolmoStyle* preset = bin.place(new VolmoMaterialStyle(&scene, red, CopyShared), 0, 0);
    clearUndoHistory(&scene);
    EXPECT_FALSE(preset->rename("Red"));
    EXPECT_EQ(application.undoSteps(), 0);
    EXPECT_TRUE(preset->rename("Dark/Red"));
    EXPECT_STREQ(red.name(), "Dark_Red");
    undoLastStep(&scene);
    EXPECT_STREQ(preset->name(), "Red");

    VolmoStyle* copy = bin.addCopy(preset, true);
    EXPECT_STREQ(copy->name(), "Red.1");
    clearUndoHistory(&scene);
    scene.deleteUnusedMembers();
    EXPECT_TRUE(scene.findMaterial("Red") && scene.findMaterial("Red.1"));
    preset->setBinCell(-1, -1);
    bin.remove(copy);
    scene.deleteUnusedMembers();
    EXPECT_FALSE(scene.findMaterial("Red") || scene.findMaterial("Red.1"));

    // Without its preset the default material is still there.
    bin.remove(bin.place(new VolmoMaterialStyle(&scene, *scene.findMaterial("defaultMtl"), CopyShared), 0, 0));
    scene.deleteUnusedMembers();
    EXPECT_TRUE(scene.findMaterial("defaultMtl"));
}
