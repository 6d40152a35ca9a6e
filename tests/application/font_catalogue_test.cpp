// The catalogue of installed fonts, and how their names are sorted into families.
#include "document/font_catalogue.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <set>
#include <string>

#include "platform/own.h"

TEST(FontCatalogue, KnowsTheInstalledFonts)
{
    const std::vector<FontRecord> fonts = findInstalledFonts();
    std::set<std::string> names;
    for (size_t i = 0; i < fonts.size(); i++) {
        EXPECT_TRUE(names.insert(fonts[i].faceName).second) << fonts[i].faceName << " stands twice";
        EXPECT_TRUE(std::filesystem::exists(plat::toLinux(fonts[i].path))) << fonts[i].path;
        if (i) {
            EXPECT_LE(std::strcmp(fonts[i - 1].menuName, fonts[i].menuName), 0) << fonts[i].menuName;
        }
    }
    const std::string inter = names.contains("Inter Italic") ? "Inter" : "Inter Variable"; // in newer versions
    const struct {
        std::string face, family;
        int weight;
        bool italic;
    } known[] = {
        {"Liberation Sans", "Liberation Sans", 400, false},
        {"Liberation Sans Bold", "Liberation Sans", 700, false},
        {"DejaVu Sans Condensed Bold Oblique", "DejaVu Sans Condensed", 700, true},
        {"DejaVu Sans Bold Oblique", "DejaVu Sans", 700, true},
        {inter + " Italic", inter, 400, true},     // a variable font
        {"Arial Bold Italic", "Arial", 700, true}, // has a stand-in
        {"Times New Roman", "Times New Roman", 400, false},
    };
    for (const auto& [face, family, weight, italic] : known) {
        const auto font =
            std::find_if(fonts.begin(), fonts.end(), [face = face](const FontRecord& f) { return f.faceName == face; });
        ASSERT_NE(font, fonts.end()) << face;
        EXPECT_EQ(font->family, family);
        EXPECT_EQ(font->weight, weight) << face;
        EXPECT_EQ(font->italic, italic) << face;
        EXPECT_EQ(font->menuName, face); // none of them ends in a word that only means a plain face
    }
}

TEST(FontCatalogue, SplitsNamesIntoFamilyAndStyle)
{
    const struct {
        const char *name, *family, *style;
    } cases[] = {
        {"Arial", "Arial", "Plain"},
        {"Arial Bold Italic", "Arial", "Bold Italic"},
        {"Futura-BoldOblique", "Futura", "BoldOblique"}, // a glued word goes with the separate one before it
        {"Gill SansMT", "Gill SansMT", "Plain"},         // and stays alone
        {"Gill SansMT Light", "Gill SansMT", "Light"},
        {"Copperplate33bc", "Copperplate", "33bc"},
        {"Bold", "Bold", "Plain"},
        {"", "", "Plain"},
    };
    for (const auto& [name, family, style] : cases) {
        EXPECT_EQ(fontFamilyName(name), family);
        EXPECT_EQ(fontStyleLabel(family, name), style) << name;
    }
}
