// The fonts installed on this machine, and which of them stands for a name that a scene or a dialog asks for.
#pragma once

#include <string>
#include <vector>

namespace plat
{

struct FontFace {
    std::string family, fullName; // UTF-8, English if there are such names: "Liberation Sans", "Liberation Sans Bold"
    std::string style;            // "Bold"
    std::string path;             // of this system
    int index = 0;                // of the face within its file
    int weight = 400;             // 100 to 900; from 600 on it is bold
    bool italic = false;
    bool trueType = false; // TrueType outlines; else PostScript ones
    bool bold() const { return weight >= 600; }
};

// Every face with outlines, without the named instances of variable fonts and what is packed for web pages; by family,
// the regular face of each first. No two of one format have the same full name.
const std::vector<FontFace>& installedFonts();

// The face for a family or full name (UTF-8, without regard to case), a stand-in for a name that isn't installed, or
// the interface's own font. Null only on a machine without any font.
const FontFace* findFont(const std::string& name, int weight, bool italic);

// The sans serif font that this machine would take for the character; it may lack it, too. Only path and index are set.
FontFace fontWith(char32_t character);

// Names that stored scenes use and that have a stand-in here, of the families only: "Arial", "Times New Roman",
// "Courier New". Those that are really installed are left out.
std::vector<std::string> standInFamilies();

}
