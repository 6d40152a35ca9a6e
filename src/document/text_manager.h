// The installed fonts, and what is remembered of the text dialog from one time to the next.
#pragma once

#include "modeling/app_links.h"
#include "modeling/text_attributes.h"

#include <string>
#include <vector>

class qvMenu;

class VolmoTextManager
{
public:
    virtual ~VolmoTextManager() = default;

    // The catalogue, sorted by menu name. It is read once a process, at its first use.
    static const std::vector<FontRecord>& fonts();
    static int findFont(const char* faceName, bool* found = nullptr); // its place there; 0 when there is none
    static void buildFontMenu(qvMenu& menu); // families as submenus; the ids are the places + 1

    void clearCharOrigIndexes(); // of all texts of the current scene: their objects are numbered anew

    // Of the text dialog. The preferences keep them.
    int dialogX = 100, dialogY = 100, dialogWidth = 750, dialogHeight = 500;
    std::string lastFontUsed;
};
