// Lays out 3D text: breaks it into lines and gives every character its place. The extruded letters and the text dialog
// follow the same layout.
//
// A character of size s is measured with the font of its attribute at s pixels. x = 0 lies in the middle of the wrap
// width, y grows downwards from the top.
#pragma once

#include "core/array.h"
#include "modeling/text_block.h"

// Where and how to draw while the characters are placed.
struct TextDrawing {
    HDC device = nullptr;
    int offsetY = 0, scrollX = 0, scrollY = 0;
};

// Both passes. `lines` is made anew; `defaultAttr` stands for the first character in an empty block.
void layoutTextBlock(TextBlock& block, Array<TextLine>& lines, int maxWidth, const TextAttr& defaultAttr,
                     const TextDrawing* drawing = nullptr);
void layoutTextBlock(TextBlock& block); // its own lines, wrapped at its own width

void breakLines(TextBlock& block, Array<TextLine>& lines, int maxWidth, const TextAttr& defaultAttr);
// Justified lines get wider characters, so each call needs new lines.
void placeCharacters(TextBlock& block, Array<TextLine>& lines, int maxWidth, const TextAttr& defaultAttr,
                     const TextDrawing* drawing = nullptr);
