#include "document/text_manager.h"

#include "document/font_catalogue.h"
#include "document/scene_manager.h"
#include "modeling/text_block.h"
#include "platform/encoding.h"
#include "scene/scene.h"
#include "ui/menu.h"

#include <algorithm>
#include <cstring>

const std::vector<FontRecord>& VolmoTextManager::fonts()
{
    static const std::vector<FontRecord> catalogue = findInstalledFonts();
    return catalogue;
}

int VolmoTextManager::findFont(const char* faceName, bool* found)
{
    auto font = std::ranges::find(fonts(), std::string_view(faceName), &FontRecord::faceName);
    if (font == fonts().end() && std::strchr(faceName, '?')) // older scenes have it for each letter that isn't Latin
        font = std::ranges::find_if(fonts(), [faceName](const FontRecord& font) {
            std::string name;
            plat::fromUtf8(plat::textOutside(font.faceName), name);
            return name == faceName;
        });
    if (found)
        *found = font != fonts().end();
    return font == fonts().end() ? 0 : int(font - fonts().begin());
}

void VolmoTextManager::buildFontMenu(qvMenu& menu)
{
    const int count = int(fonts().size());
    for (int i = 0, end; i < count; i = end) {
        const std::string family = fontFamilyName(fonts()[i].menuName);
        for (end = i + 1; end < count && std::string_view(fonts()[end].menuName).starts_with(family);)
            end++;
        qvMenuItems* submenu = end > i + 1 ? &menu.addSubmenu(family.c_str()) : nullptr;
        for (int k = i; k < end; k++) {
            const char* name = fonts()[k].menuName;
            if (submenu)
                submenu->addItem(fontStyleLabel(family.c_str(), name).c_str(), k + 1);
            else
                menu.addItem(name, k + 1);
        }
    }
}

void VolmoTextManager::clearCharOrigIndexes()
{
    if (SceneX* scene = currentScene())
        for (int i = 0; i < scene->textBlockCount(); i++)
            scene->textBlockAt(i)->clearOrigIndexes();
}
