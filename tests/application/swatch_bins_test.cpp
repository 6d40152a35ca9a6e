// The user's swatches: their files, bins that are loaded beside a scene, and libraries.
#include "../tools/typed_text.h"
#include "play.h"
#include "swatches.h"
#include "text_files.h"

#include "core/replacing_file.h"
#include "document/default_scene.h"
#include "document/member_names.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_merge.h"
#include "modeling/extrusion_style.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "swatches/material_style.h"
#include "swatches/member_scene.h"
#include "swatches/style_library.h"

#include <functional>
#include <map>

namespace fs = std::filesystem;

class Swatches : public SwatchBins
{
protected:
    static std::string settings(SwatchKind kind)
    {
        std::string text;
        const StyleList& bin = binOf(kind);
        for (int i = 0; i < bin.count(); i++)
            text += savedText(*bin.at(i));
        return text;
    }

    fs::path folder(SwatchKind kind)
    {
        FilePath path;
        VolmoSceneManager::swatchPath(kind, "x", path);
        return fs::path(plat::toLinux(path)).parent_path();
    }
    std::map<std::string, std::string> files() // of all bins
    {
        std::map<std::string, std::string> found;
        for (const fs::path& path : fs::recursive_directory_iterator(folder(MaterialSwatch).parent_path()))
            if (fs::is_regular_file(path))
                found[path.filename()] = TextFiles::read(path);
        return found;
    }
    void loadBins() // as at the start of the window, beside the present scene
    {
        scenes.releaseBins();
        scenes.loadSwatchBins(true);
    }
};

TEST_F(Swatches, LieInOneFolderAKind)
{
    EXPECT_FALSE(scenes.swatchFileExists(MaterialSwatch, "Gold"));
    TextFiles::write(folder(MaterialSwatch) / "Gold.qvm", "");
    EXPECT_TRUE(scenes.swatchFileExists(MaterialSwatch, "Gold"));
    EXPECT_FALSE(scenes.swatchFileExists(LightSwatch, "Gold"));
    FilePath path;
    scenes.swatchPath(MaterialSwatch, "..", path);
    EXPECT_TRUE(path.isEmpty());

    add(MaterialSwatch, "Red");
    scenes.saveSwatchBin(MaterialSwatch, nullptr, false);
    EXPECT_EQ(scenes.renameSwatchFile(MaterialSwatch, "Red", "red"), 0);
    EXPECT_TRUE(files().count("red.qvm"));
    EXPECT_EQ(scenes.renameSwatchFile(MaterialSwatch, "red", "Gold"), 0); // in place of the other one
    EXPECT_GT(files()["Gold.qvm"].size(), 100u);
}

TEST_F(Swatches, ComeBackInTheirOrder)
{
    const std::string longName(150, 'x');
    for (const char* name : {"Zinc", "../a", "a:b", "a_b", "Gold", "gold", longName.c_str(), "Amber"})
        add(MaterialSwatch, name);
    binOf(MaterialSwatch)
        .place(new VolmoMaterialStyle(&scene, *new MaterialX(&scene, "Shown"), CopyForLibrary), -1, -1);
    ASSERT_EQ(scenes.saveSwatchBin(MaterialSwatch, nullptr, false), 0);
    const std::string saved = cells(MaterialSwatch);
    EXPECT_EQ(saved, "Zinc00 .._a01 a_b.102 a_b03 Gold04 gold.110 " + longName.substr(0, 100) + "11 Amber12");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder(MaterialSwatch)), {}), 9);
    loadBins();
    EXPECT_EQ(cells(MaterialSwatch), saved);

    // The index names a file that is gone, and doesn't name a new one.
    const fs::path bin = folder(MaterialSwatch);
    fs::remove(bin / "a_b.qvm");
    fs::copy_file(bin / "Gold.qvm", bin / "Copy of Gold.qvm");
    TextFiles::write(bin / ".hidden.qvm", "x");
    TextFiles::write(bin / "notes.txt", "x");
    loadBins();
    EXPECT_EQ(cells(MaterialSwatch),
              "Zinc00 .._a01 a_b.102 Gold03 gold.104 " + longName.substr(0, 100) + "10 Amber11 Copy of Gold12");
    scenes.saveSwatchBin(MaterialSwatch, nullptr, true);
    EXPECT_TRUE(files()["_Material Swatches.idx"].ends_with("Amber\nCopy of Gold\n"));
}

// The window asks when it opens: once is enough.
TEST_F(Swatches, DontAskForLostPicturesBeforeThereIsAWindow)
{
    static_cast<VolmoMaterialStyle&>(add(MaterialSwatch, "Photo"))
        .setMap(MaterialX::ColorMap, "C:\\lost\\photo.tga", nullptr);
    scenes.saveAllSwatchBins();
    bool isLoaded = false;
    addStep("look", [&] { EXPECT_TRUE(isLoaded); }); // too early while a box is open
    const auto load = [&] {
        loadBins();
        isLoaded = true;
    };
    play(load, "look");
}

TEST_F(Swatches, TellOnceThatTheyCantBeSaved)
{
    add(MaterialSwatch, "Red");
    scenes.saveAllSwatchBins();
    fs::remove(folder(MaterialSwatch) / "Red.qvm");
    fs::create_directory(folder(MaterialSwatch) / "Red.qvm"); // is in the way
    add(MaterialSwatch, "Green");
    int result = 0;
    const auto save = [&] { result = scenes.saveAllSwatchBins(); };
    play(save, "expect \"*Unable to save:*Red.qvm*\" text active\nanswer OK");
    EXPECT_EQ(result, -1);
    EXPECT_TRUE(files().count("Green.qvm"));
    save();
    EXPECT_EQ(result, -1);
    fs::remove(folder(MaterialSwatch) / "Red.qvm");
    save();
    EXPECT_EQ(result, 0);
}

TEST_F(Swatches, TellOnceThatTheyCantBeRead)
{
    add(MaterialSwatch, "Gold");
    add(MaterialSwatch, "Red");
    scenes.saveAllSwatchBins();
    const fs::path gold = folder(MaterialSwatch) / "Gold.qvm";
    const std::string sound = TextFiles::read(gold);
    TextFiles::write(gold, "no swatch");
    bool isLoaded = false;
    addStep("look", [&] { EXPECT_TRUE(isLoaded); }); // too early while a box is open
    const auto load = [&] {
        isLoaded = false;
        loadBins();
        isLoaded = true;
    };
    play(load, "expect \"*Unable to load*Gold.qvm*\" text active\nanswer OK");
    play(load, "look");
    scenes.saveAllSwatchBins();
    play(load, "look");
    EXPECT_EQ(cells(MaterialSwatch), "Red00");
    TextFiles::write(gold, sound);
    loadBins();
    EXPECT_EQ(cells(MaterialSwatch), "Red00 Gold01");
}

// A second window has saved one under the same name.
TEST_F(Swatches, LeaveFilesOfOthersAlone)
{
    for (const StyleKind& kind : styleKinds) {
        SCOPED_TRACE(kind.word);
        const std::string name = std::string("New ") + kind.word;
        TextFiles::write(folder(kind.kind) / (name + kind.extension), "theirs");
        VolmoStyle& own = add(kind.kind, name.c_str());
        for (int i = 0; i < 2; i++) { // as a new one, and after an edit
            scenes.saveSwatchBin(kind.kind, &own, false);
            EXPECT_EQ(own.name(), name + ".1");
        }
        EXPECT_EQ(files()[name + kind.extension], "theirs");
        EXPECT_GT(files()[name + ".1" + kind.extension].size(), 100u);
    }

    // And under one that this window has given up
    VolmoStyle& red = add(MaterialSwatch, "Red");
    scenes.saveSwatchBin(MaterialSwatch, &red, false);
    ASSERT_TRUE(renamePreset(red, MaterialSwatch, "Blue"));
    TextFiles::write(folder(MaterialSwatch) / "Red.qvm", "theirs");
    scenes.undo(); // of the renaming
    EXPECT_STREQ(red.name(), "Red.1");
    scenes.saveSwatchBin(MaterialSwatch, &add(MaterialSwatch, "Red"), false);
    EXPECT_EQ(files()["Red.qvm"], "theirs");
    EXPECT_TRUE(files().count("Red.1.qvm") && !files().count("Blue.qvm"));
}

// An older project or a second window brings one under the name of another kind.
TEST_F(Swatches, OfEachKindAreThereBesideEqualNames)
{
    for (const SwatchKind kind : {LightingStyleSwatch, ObjectStyleSwatch, MaterialSwatch}) {
        add(kind, "Gold", 1);
        scenes.saveSwatchBin(kind, nullptr, false);
        scenes.releaseBins();
    }
    for (int run = 0; run < 2; run++) {
        loadBins();
        EXPECT_EQ(cells(MaterialSwatch), "Gold00");
        EXPECT_EQ(cells(ObjectStyleSwatch), "Gold.100");
        EXPECT_EQ(cells(LightingStyleSwatch), "Gold.200");
        EXPECT_EQ(scene.findMaterial("Gold")->getDiffuse().r, 1);
        EXPECT_EQ(scene.findObjectStyle("Gold.1")->depth(), 100);
        const auto saved = files();
        EXPECT_EQ(saved.size(), 7u); // with the four indexes
        for (const char* name : {"Gold.qvm", "Gold.1.qvs", "Gold.2.qvi"})
            EXPECT_TRUE(saved.count(name)) << name;
    }
}

// What is tried out on a title that wears a saved style
TEST_F(Swatches, ChangeWithATitleThatIsKept)
{
    typeText("A", textAttr("Liberation Sans", 90), true);
    ObjectXStyle& worn = *application.app->objectManager->currentStyle();
    binOf(ObjectStyleSwatch).place(new VolmoObjectStyle(&scene, worn, true, CopyForLibrary), -2, -2);
    scenes.saveAllSwatchBins();
    for (const auto& [depth, button] : {std::pair(60, "OK"), {90, "Cancel"}}) {
        const auto before = files();
        addStep("edit", [&, depth = depth] {
            worn.setDepth(depth);
            refreshSwatchOfStyle(&worn);
        });
        play([&] { application.app->runWindow(nullptr, true); }, "edit\nclick text:" + std::string(button));
        EXPECT_EQ(files() == before, button == std::string("Cancel"));
    }
}

// What a scene brings along under a swatch's name keeps its look, and so does the swatch.
TEST_F(Swatches, StayAsTheyAreBesideOtherScenes)
{
    for (const char* picture : {"sky.jpg", "room.jpg"})
        TextFiles::write(application.folder / picture, "");
    const auto wear = [&](MaterialX& material, const char* picture) {
        auto* map = new ImageMap(material.scene(), "ImageMap");
        map->setImagePath(application.path(picture).c_str());
        material.setReflectionMap(map->name());
        material.flags |= MaterialX::ReflectionMapFlag;
    };
    add(MaterialSwatch, "Gold", 1);
    auto& wires = *memberAs<MaterialX>(add(MaterialSwatch, "Wires").memberRef());
    wires.style = MaterialX::WIREFRAME;
    wires.setLineWidth(5);
    wear(*memberAs<MaterialX>(add(MaterialSwatch, "Metal").memberRef()), "sky.jpg");
    auto& bands = *memberAs<ObjectXStyle>(add(ObjectStyleSwatch, "Bands").memberRef());
    bands.setPerimProfile(libraryProfileInScene(&scene, 0)->name());
    bands.setMaterial(1, "Gold", true);
    add(LightSwatch, "Lamp");
    add(LightingStyleSwatch, "Evening");
    ASSERT_EQ(scenes.saveAllSwatchBins(), 0);
    const auto before = files();
    ASSERT_EQ(before.size(), 10u);

    // Another scene, with an object in a gold of its own
    scenes.releaseBins();
    scene.deleteUnusedMembers();
    auto& ball = *new ObjectP(&scene, "ball");
    auto* green = new MaterialX(&scene, "Gold");
    green->setDiffuse({0, 1, 0, 1});
    ball.setMaterialByName(0, "Gold", true);
    auto* thin = new MaterialX(&scene, "Wires");
    thin->style = MaterialX::WIREFRAME;
    thin->setDiffuse({0.5f, 0, 0, 1});
    ball.setMaterialByName(1, "Wires", true);
    auto* metal = new MaterialX(&scene, "Metal");
    metal->setDiffuse({0.5f, 0, 0, 1});
    wear(*metal, "room.jpg");
    ball.setMaterialByName(2, "Metal", true);
    loadBins();

    EXPECT_EQ(cells(MaterialSwatch), "Gold00 Wires01 Metal02");
    EXPECT_EQ(ball.material(0, true), green);
    EXPECT_STREQ(green->name(), "Gold.1");
    EXPECT_EQ(scene.findMaterial("Gold")->getDiffuse().r, 1);
    EXPECT_EQ(scene.findObjectStyle("Bands")->material(1, true), scene.findMaterial("Gold"));
    EXPECT_EQ(scene.findMaterial("Wires")->getLineWidth(), 5);
    EXPECT_EQ(thin->getLineWidth(), 1);
    EXPECT_STREQ(metal->getReflectionMap()->getImagePath()->text(), application.path("room.jpg").c_str());
    ASSERT_EQ(scenes.saveAllSwatchBins(), 0);
    EXPECT_EQ(files(), before);

    // With an equal one the scene and the bin share it.
    loadBins();
    loadBins();
    EXPECT_EQ(scene.materialCount(), 7); // three of each, and the default
    EXPECT_EQ(scenes.saveAllSwatchBins(), 0);
    EXPECT_EQ(files(), before);
}

// A photo's title has a "New Material.", too, and gets another name for it: not that of the style's second one.
TEST_F(Swatches, KeepAllTheirMaterials)
{
    auto& bands = *memberAs<ObjectXStyle>(add(ObjectStyleSwatch, "Bands").memberRef());
    int slot = 0;
    for (const char* name : {"New Material.1", "New Material."}) {
        (new MaterialX(&scene, name))->setDiffuse({float(slot == 0), float(slot == 1), 0, 1});
        bands.setMaterial(slot++, name, true);
    }
    ASSERT_EQ(scenes.saveAllSwatchBins(), 0);
    const auto before = files();

    scenes.releaseBins();
    scene.deleteUnusedMembers();
    (new MaterialX(&scene, "New Material."))->setDiffuse({0, 0, 1, 1});
    (new ObjectP(&scene, "ball"))->setMaterialByName(0, "New Material.", true);
    loadBins();
    const ObjectXStyle& loaded = *scene.findObjectStyle("Bands");
    EXPECT_EQ(loaded.material(0, true)->getDiffuse().r, 1);
    EXPECT_EQ(loaded.material(1, true)->getDiffuse().g, 1);
    EXPECT_EQ(scenes.saveAllSwatchBins(), 0);
    EXPECT_EQ(files(), before);
}

// The program's own swatches name photos that each user has in a folder of his own.
TEST_F(Swatches, FindTheirPictures)
{
    auto& gold = static_cast<VolmoMaterialStyle&>(add(MaterialSwatch, "Gold"));
    gold.setMap(MaterialX::ReflectionMap, "Z:\\nowhere\\room.jpg", nullptr);
    scenes.saveSwatchBin(MaterialSwatch, nullptr, false);
    const fs::path photos = folder(MaterialSwatch).parent_path().parent_path() / "Quorvane Environments";
    fs::create_directories(photos);
    TextFiles::write(photos / "room.jpg", "");

    loadBins(); // a question would end the test
    auto& loaded = static_cast<VolmoMaterialStyle&>(*binOf(MaterialSwatch).at(0));
    EXPECT_FALSE(loaded.hasMissingImages());
    EXPECT_EQ(plat::toLinux(loaded.mapPath(MaterialX::ReflectionMap)), photos / "room.jpg");
}

TEST_F(Swatches, ComeBackFromLibraries)
{
    for (const StyleKind& row : styleKinds) {
        const SwatchKind kind = row.kind;
        for (const char* name : {"Gold", "Silver", "Copper"})
            add(kind, name, 0.3f);
        binOf(kind).moveBefore(binOf(kind).at(2), binOf(kind).at(0));
        for (int i = 0; i < 3; i++)
            binOf(kind).at(i)->thumbnail(50, 50);
        scenes.saveSwatchBin(kind, nullptr, false);
        const std::string savedCells = cells(kind), savedSettings = settings(kind);
        const std::string path = application.path("library");
        {
            ReplacingFile file(path.c_str());
            ASSERT_EQ(file.openWrite(), 0);
            ASSERT_EQ(writeStyleLibrary(kind, file), 0);
            ASSERT_EQ(file.commit(), 0);
        }

        // Garbage changes nothing.
        const auto savedFiles = files();
        TextFiles::write(application.folder / "garbage", "begin nonsense\nof a kind\n" + std::string(5000, 'x') + " y");
        AFile garbage(application.path("garbage").c_str());
        ASSERT_EQ(garbage.openRead(), 0);
        EXPECT_EQ(readStyleLibrary(kind, garbage, true), -1);
        EXPECT_EQ(cells(kind), savedCells);
        EXPECT_EQ(files(), savedFiles);

        deletePresets(kind, false, true);
        EXPECT_EQ(cells(kind), "");
        AFile library(path.c_str());
        ASSERT_EQ(library.openRead(), 0);
        EXPECT_EQ(readStyleLibrary(kind, library, false), 0);
        EXPECT_EQ(cells(kind), savedCells);
        EXPECT_TRUE(settings(kind) == savedSettings);
        loadBins(); // the next start
        EXPECT_EQ(cells(kind), savedCells);
        EXPECT_TRUE(settings(kind) == savedSettings);
        deletePresets(kind, false, true); // their names are free for the next kind
    }
}

// The library has another Gold than the bin.
TEST_F(Swatches, AskOnceWhatBecomesOfTakenNames)
{
    const struct {
        SwatchKind kind;
        const char *answer, *cells;
        double gold; // what Gold looks like then
    } cases[] = {
        {MaterialSwatch, "Replace old", "Tin00 Gold01 Lead02 New03", 0.75},
        {MaterialSwatch, "Rename new", "Tin00 Gold01 Lead02 Gold.103 Lead.104 New10", 0.25},
        {MaterialSwatch, "Ignore new", "Tin00 Gold01 Lead02", 0.25},
        {ObjectStyleSwatch, "Replace old", "Tin00 Gold10 Lead20 New30", 0.75},
        {ObjectStyleSwatch, "Rename new", "Tin00 Gold10 Lead20 Gold.130 Lead.140 New50", 0.25},
        {ObjectStyleSwatch, "Ignore new", "Tin00 Gold10 Lead20 New30", 0.25},
        {LightSwatch, "", "Tin00 Gold01 Lead02 Gold.103 Lead.104 New10", 0.25}, // lights are always renamed
        {LightingStyleSwatch, "Replace old", "Tin00 Gold10 Lead20 New30", 0.75},
        {LightingStyleSwatch, "Rename new", "Tin00 Gold10 Lead20 Gold.130 Lead.140 New50", 0.25},
        {LightingStyleSwatch, "Ignore new", "Tin00 Gold10 Lead20 New30", 0.25},
    };
    const auto look = [](VolmoStyle& preset) {
        if (const auto* material = memberAs<MaterialX>(preset.memberRef()))
            return double(material->getDiffuse().r);
        if (const auto* style = memberAs<ObjectXStyle>(preset.memberRef()))
            return style->depth() / 100;
        const auto* lighting = dynamic_cast<VolmoLightingStyle*>(&preset);
        return (lighting ? lighting->styleScene()->lightAt(0) : memberAs<LightX>(preset.memberRef()))->getIntensity();
    };
    for (const auto& [kind, answer, wanted, gold] : cases) {
        SCOPED_TRACE(styleKind(kind).word + std::string(": ") + answer);
        const std::string path = application.path("library");
        for (const char* name : {"Gold", "Lead", "New"})
            add(kind, name, 0.75f);
        AFile file(path.c_str());
        ASSERT_EQ(file.openWrite(), 0);
        writeStyleLibrary(kind, file);
        file.close();
        deletePresets(kind, false, true);

        for (const char* name : {"Tin", "Gold", "Lead"})
            add(kind, name, 0.25f);
        ASSERT_EQ(file.openRead(), 0);
        const std::string script = *answer ? "answer \"" + std::string(answer) + "\"" : "";
        play([&] { readStyleLibrary(kind, file, false); }, script);
        EXPECT_EQ(cells(kind), wanted);
        EXPECT_EQ(look(*binOf(kind).findByName(sceneOf(kind)->reference("Gold"))), gold);
        deletePresets(kind, false, true);
    }
}

// Older projects hold swatches. Those that the user hasn't got join his own, and none of these changes.
TEST_F(Swatches, ComeFromOlderProjects)
{
    for (const char* name : {"Gold", "Silver", "Tin"})
        add(MaterialSwatch, name, 1);
    add(LightingStyleSwatch, "Evening", 1);
    scenes.saveAllSwatchBins();
    const auto before = files();
    auto& box = *new ObjectP(&scene, "box");
    int slot = 0;
    for (const auto& [name, red] : {std::pair("Gold", 0.2f), {"Silver", 1.0f}, {"Copper", 0.2f}}) {
        if (!scene.findMaterial(name))
            new MaterialX(&scene, name);
        scene.findMaterial(name)->setDiffuse({red, 0, 0, 1});
        box.setMaterialByName(slot++, name, true);
    }

    qvFileSpec file(application.path("old.qvp").c_str());
    ASSERT_EQ(scenes.saveProject(file, false), 0);
    std::string project = TextFiles::read(application.folder / "old.qvp");
    const size_t end = project.find("begin VolmoCameraView");
    ASSERT_NE(end, std::string::npos);
    std::string presets;
    for (const char* name : {"Gold", "Silver", "Copper"})
        presets +=
            "begin VolmoMaterialStyle\nBinPosition 0 0\nName \"" + std::string(name) + "\"\nend VolmoMaterialStyle\n";
    presets += "begin VolmoLightingStyle\nbegin SceneX\nname \"Evening\"\nbegin LightX\nname \"L\"\nend LightX\n"
               "end SceneX\nend VolmoLightingStyle\n"
               "begin VolmoObjectStyle\nbegin SceneX\nbegin ObjectXStyle\nname \"Tin\"\nend ObjectXStyle\n"
               "end SceneX\nend VolmoObjectStyle\n";
    TextFiles::write(application.folder / "old.qvp", project.insert(end, presets));

    play([&] { scenes.loadScene(application.path("old.qvp").c_str(), true, true, false, true); },
         "expect \"New swatches have been found and added:*Materials (2)*Object Styles (1)*Lighting Styles (1)*\" "
         "text active\nanswer OK");
    auto after = files();
    for (const auto& [name, text] : before)
        EXPECT_TRUE(name.ends_with(".idx") || after[name] == text) << name;
    EXPECT_EQ(cells(MaterialSwatch), "Gold00 Silver01 Tin02 Gold.103 Copper04");
    EXPECT_EQ(cells(ObjectStyleSwatch), "Tin.100");
    EXPECT_EQ(cells(LightingStyleSwatch), "Evening00 Evening.110");
    EXPECT_STREQ(application.scene().objectAt(0)->material(0, true)->name(), "Gold.1");
}
