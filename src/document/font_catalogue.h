// Finds the installed fonts, and what their names tell about family and style.
#pragma once

#include "modeling/app_links.h"

#include <string>
#include <vector>

std::vector<FontRecord> findInstalledFonts(); // TrueType only, sorted by menu name

std::string fontFamilyName(const char* menuName);                         // without the words of style
std::string fontStyleLabel(const char* familyName, const char* menuName); // "Plain" when nothing is left
