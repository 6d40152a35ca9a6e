// Swatches: what their frames say, and which drags they take.
#include "application.h"
#include "play.h"
#include "swatches/style.h"
#include "ui/picture.h"
#include "views/swatch_control.h"

namespace
{

struct Preset : VolmoStyle {
    qvPicture* thumbnail(int width, int height) override // white
    {
        picture = std::make_unique<qvPicture>(width, height, 24);
        for (int y = 0; y < height; y++)
            std::fill_n(picture->pixelAddress(0, y), 3 * width, 0xFF);
        return picture.get();
    }
    bool hasMissingImages() override { return isMissing; }

    std::unique_ptr<qvPicture> picture;
    bool isMissing = false;
};

struct Swatches : testing::Test {
    TestApplication application;
    TestDialog dialog;
    Preset preset, other;

    // The second pixel of a swatch's frame, and one on the left of its picture
    static std::string colors(int id)
    {
        const std::string point = " pixel id:" + std::to_string(id);
        std::string seen;
        for (const char* place : {" 2 2", " 9 30"})
            for (const auto& [name, color] : {std::pair("plain ", "199 199 199"),
                                              {"red ", "252 0 0"},
                                              {"green ", "0 252 0"},
                                              {"picture ", "255 255 255"},
                                              {"room ", "109 109 109"}})
                if (plat::playScript(("expect \"pixel " + std::string(color) + "\"" + point + place).c_str()))
                    seen += name;
        return seen;
    }
};

}

TEST_F(Swatches, FramesShowTheSelection)
{
    const struct {
        bool showSelection, hasPreset;
        int selection;
        const char* colors;
    } cases[] = {
        {true, true, VolmoStyle::NotSelected, "plain picture "},
        {true, true, VolmoStyle::Selected, "red picture "},
        {true, true, VolmoStyle::AddedToSelection, "green picture "},
        {false, true, VolmoStyle::Selected, "plain picture "},
        {true, false, VolmoStyle::Selected, "plain room "},
    };
    for (const auto& c : cases) {
        VolmoSwatchControl swatch({10, 10, 70, 70}, &dialog, 1, MaterialDrag, c.showSelection, false, true, true);
        preset.setSelection(c.selection);
        swatch.setStyle(c.hasPreset ? &preset : nullptr, true);
        EXPECT_EQ(colors(1), c.colors) << c.showSelection << c.selection;
    }
}

TEST_F(Swatches, TakeDragsOfTheirOwnKind)
{
    const struct {
        int kind;
        VolmoStyle* shown;
        bool alwaysHighlight, acceptOnFilled;
        const char* colors; // while the drag is over it
    } cases[] = {
        {MaterialDrag, nullptr, false, false, "red room "},
        {MaterialDrag, &other, false, true, "plain room "}, // where it would go
        {MaterialDrag, &other, true, true, "red picture "},
        {MaterialDrag, &other, false, false, "plain picture "},
        {MaterialDrag, &preset, false, true, "plain picture "}, // itself
        {LightDrag, nullptr, true, true, "plain room "},
    };
    for (const auto& c : cases) {
        VolmoSwatchControl source({10, 10, 70, 70}, &dialog, 1, MaterialDrag, true, false, true, true);
        VolmoSwatchControl target({100, 10, 160, 70}, &dialog, 2, SwatchDrag(c.kind), true, c.alwaysHighlight,
                                  c.acceptOnFilled, true);
        source.setStyle(&preset, true);
        target.setStyle(c.shown, true);
        const std::string before = colors(2);
        play("press id:1\nmove id:2 50 50");
        EXPECT_EQ(colors(2), c.colors) << c.kind << c.alwaysHighlight << c.acceptOnFilled;
        play("move active 5 200\nrelease");
        EXPECT_EQ(colors(2), before);
    }
}

TEST_F(Swatches, ForgetAPresetThatGoes)
{
    VolmoSwatchControl source({10, 10, 70, 70}, &dialog, 1, MaterialDrag, true, false, true, true);
    VolmoSwatchControl target({100, 10, 160, 70}, &dialog, 2, MaterialDrag, true, false, true, true);
    auto gone = std::make_unique<Preset>();
    source.setStyle(gone.get(), true);
    play("press id:1\nmove id:2");
    gone.reset();
    EXPECT_EQ(source.style(), nullptr);
    play("release"); // with nothing to drop
    EXPECT_EQ(target.style(), nullptr);
    EXPECT_EQ(colors(1), "plain room ");
    EXPECT_EQ(colors(2), "plain room ");
}

TEST_F(Swatches, OfferToRepairMissingImages)
{
    VolmoSwatchControl swatch({10, 10, 70, 70}, &dialog, 1, LightDrag, true, false, true, true);
    preset.isMissing = true;
    swatch.setStyle(&preset, true);
    play("click id:1 8 50");
    EXPECT_EQ(dialog.take(), "") << "the press was for the warning";
    play("click id:1 50 8");
    EXPECT_EQ(dialog.take(), "1:0 ");
}
