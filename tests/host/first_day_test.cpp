// A designer's first day: photos are opened in the image host, and all is done with mouse and keys in its window.
#include "../tools/own_settings.h"
#include "pictures.h"
#include "text_files.h"

namespace
{

struct FirstDay : testing::Test, protected TextFiles {
    OwnSettings settings;
    const std::string folder = settings.folder.string() + "/";

    std::string newPhoto(const std::string& name)
    {
        saveSmallPhoto(folder + name);
        return folder + name;
    }
    // Opens it, does what the script says, and answers the new picture.
    Picture work(const std::string& photo, const std::string& script)
    {
        const std::string result = folder + "result.png";
        std::filesystem::remove(result);
        write(folder + "script", script);
        const std::string command = "cd " + folder +
                                    " && QV_OUTLET=none QV_SCREEN=1280x1024 " IMAGEHOST " --plugin " PLUGIN
                                    " --script script " +
                                    photo + " " + result + " >said 2>&1";
        const int status = std::system(command.c_str());
        EXPECT_EQ(status, 0) << read(folder + "said").substr(0, 1000);
        return status ? Picture() : loadPicture(result);
    }
};

}

TEST_F(FirstDay, SummerSale)
{
    const std::string photo = newPhoto("photo.png");
    const Picture made = work(photo, R"(
click "text:Create 3D Text"
type "Summer Sale"
key ctrl+a
choose id:3 "Liberation/Sans Bold"
click id:13  # its size
answer menu=100
click text:OK
choose id:38 "Bevels/Bevel with Point"
press id:11209  # gold, dropped on the letters
move class:VolmoViewer 485 162
release
click id:10403  # objects are moved, then turned
click id:10410
drag class:VolmoViewer 430 260 440 290 3
click id:10408
drag class:VolmoViewer 430 260 400 250 3
choose id:4000 "Light Editor"
choose class:VolmoLightPanel>id:1 "Light 2"
click class:VolmoLightPanel>id:8>id:8
key ctrl+a
type 100
click text:OK)");
    expectPicture(made, "summer_sale");
    // It is all still there when the photo is opened again.
    expectPicture(work(photo, "click text:OK"), "summer_sale");
}

TEST_F(FirstDay, LogoWithItsShadowOnTheGround)
{
    const Picture made = work(newPhoto("photo.png"), R"(
click "text:Open Illustrator File"
answer "file=)" TEST_DATA R"(/data/logo.ai" ok
press id:11212  # chrome
move class:VolmoViewer 403 279
release
key ctrl+p
choose id:301 Plane
click id:302>id:302  # its width and height
key ctrl+a
type 2000
key Tab
key ctrl+a
type 2000
key Enter
click class:VolmoObjectPanel 9 154  # opens the pane with its place
click id:18
key ctrl+a
type -120
click id:21
key ctrl+a
type 90
key Enter
press id:11214  # the shadow catcher
move class:VolmoViewer 180 420
release
choose id:4000 "Light Editor"
click "text:Shadow Casting"
click text:OK)");
    expectPicture(made, "logo");
}

// Each bin is emptied first: then the own swatch is the first one.
TEST_F(FirstDay, OwnSwatchesGiveTheNextPhotoTheSameLook)
{
    const std::string title = R"(
key ctrl+t
type Own
key ctrl+Enter)";
    const std::string dropMaterial = R"(
choose id:4000 "Material Swatches"
press id:11200
move class:VolmoViewer 430 260
release
click text:OK)";
    const Picture first = work(newPhoto("first.png"), title + R"(
choose text:Swatch... "Clear Bin"
answer Yes
click class:VolmoMaterialPanel>id:5
answer color=90,220,180 ok
choose "text:Material Commands" "Save Material To Bin"
choose id:38 "Bevels/Bevel with Point"
choose id:4000 "Object Style Swatches"
choose text:Swatch... "Clear Bin"
answer Yes
choose text:Swatch... "Save Object Style"
type "My Style"
key Enter
choose id:4000 "Light Editor"
click class:VolmoLightPanel>id:6
answer color=255,120,120 ok
choose id:4000 "Lighting Style Swatches"
choose text:Swatch... "Clear Bin"
answer Yes
choose text:Swatch... "Save Lighting Style")" + dropMaterial);
    const Picture next = work(newPhoto("next.png"), title + R"(
choose id:4000 "Object Style Swatches"
click id:11400
choose text:Swatch... "Apply Object Style"
choose id:4000 "Lighting Style Swatches"
click id:11400
choose text:Swatch... "Apply Lighting Style")" + dropMaterial);
    EXPECT_LE(greatestDifference(next, first), 2);
    EXPECT_GT(greatestDifference(work(newPhoto("plain.png"), title + "\nclick text:OK"), first), 50);
}

TEST_F(FirstDay, EachUndoStepIsOneThingThatWasDone)
{
    const std::string steps[] = {
        "drag class:VolmoObjectPanel>id:46 25 20 70 20", // the depth
        "choose id:38 \"Bevels/Bevel with Point\"",
        "click \"text:Front Faces\"",
        "press id:11209\nmove class:VolmoViewer 430 260\nrelease", // gold
        "click id:10403\nclick id:10410\ndrag class:VolmoViewer 430 260 400 290 3",
        "click id:10408\ndrag class:VolmoViewer 430 260 400 250 3",
        "click id:10410\nhold Left\nhold Left\nhold Left\nlet Left",
        "choose text:Views Front",
        "click \"text:Edit Text\"\nkey ctrl+a\ntype Redo\nclick text:OK",
        "key ctrl+d",
        "key Delete",
        "key ctrl+p",
        "choose id:301 Cube",
        "choose id:4000 \"Light Editor\"\nclick \"text:Turn On This Light\"",
    };
    const int count = std::size(steps);
    std::string script = R"(
click "text:Create 3D Text"
type Undo
click text:OK
choose id:6000 Preferences...
click id:14  # the number of undos
key ctrl+a
type 49
click text:OK
)";
    const auto shoot = [&](const char* when, int i) {
        script += "shot " + std::string(when) + std::to_string(i) + ".png class:VolmoViewer\n";
    };
    shoot("done", 0);
    for (int i = 1; i <= count; i++) {
        script += steps[i - 1] + "\n";
        shoot("done", i);
    }
    for (int i = count - 1; i >= 0; i--) {
        script += "key ctrl+z\n";
        shoot("undone", i);
    }
    for (int i = 1; i <= count; i++) {
        script += "key ctrl+y\n";
        shoot("redone", i);
    }
    work(newPhoto("photo.png"), script + "click text:OK");
    const auto seen = [&](const char* when, int i) { return read(folder + when + std::to_string(i) + ".png"); };
    for (int i = 0; i < count; i++) {
        EXPECT_TRUE(seen("done", i + 1) != seen("done", i)) << steps[i];
        EXPECT_TRUE(seen("undone", i) == seen("done", i)) << "undone: " << steps[i];
        EXPECT_TRUE(seen("redone", i + 1) == seen("done", i + 1)) << "redone: " << steps[i];
    }
}

TEST_F(FirstDay, DeletedTextIsNotStoredWithThePhoto)
{
    work(newPhoto("photo.png"), R"(
key ctrl+t
type First
key ctrl+Enter
key Delete
key ctrl+t
type Sale
key ctrl+Enter
click text:OK)");
    const std::string stored = read(folder + "photo.png.qvscene"), outline = "begin ProfileT";
    int outlines = 0;
    for (size_t at = 0; (at = stored.find(outline, at)) != std::string::npos; at++)
        outlines++;
    EXPECT_EQ(outlines, 4);
}
