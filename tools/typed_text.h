// 3D text for programs: what the text dialog does, without its window. There is an application with a scene.
#pragma once

#include "document/app.h"
#include "document/object_manager.h"
#include "document/scene_manager.h"
#include "modeling/text_block.h"
#include "modeling/text_layout.h"
#include "scene/scene.h"

#include <cstdio>
#include <string_view>

// As the dialog, an empty name takes the default font.
inline TextAttr textAttr(const char* font, double size, int alignment = AlignCenter)
{
    TextAttr attr;
    if (*font)
        std::snprintf(attr.name, sizeof attr.name, "%s", font);
    attr.size = size;
    attr.alignment = alignment;
    attr.emWidthValue = attr.emWidth();
    return attr;
}

inline void insertText(TextBlock& text, int at, std::string_view characters, const TextAttr& attr)
{
    for (char c : characters)
        text.insertChar(at++, static_cast<unsigned char>(c), attr);
}

// The new text, whose objects are selected. Null when there was nothing to show.
inline TextBlock* typeText(std::string_view characters, const TextAttr& attr, bool centre, bool whitespaces = false)
{
    auto* block = new TextBlock(currentScene(), "TextBlock");
    SceneX scratch;
    auto* edited = new TextBlock(&scratch, "edited");
    insertText(*edited, 0, characters, attr);
    layoutTextBlock(*edited);
    return getApp()->objectManager->commitText(*block, *edited, nullptr, centre, whitespaces) ? nullptr : block;
}

// change(text) edits a copy, which the text then takes. False: nothing was left, and the text is gone.
template <class Change>
inline bool editText(TextBlock& block, Change change)
{
    SceneX scratch;
    auto* before = new TextBlock(&scratch, "before", block);
    auto* edited = new TextBlock(&scratch, "edited", block);
    edited->numberOrigIndexes();
    change(*edited);
    layoutTextBlock(*edited);
    return !getApp()->objectManager->commitText(block, *edited, before, edited->centerTextBlock,
                                                edited->createWhitespaces);
}
