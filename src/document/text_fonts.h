// The fonts of a text block. While a text is edited, the index of an attribute is a place in the catalogue of installed
// fonts; after loadTextBlockFonts it is one in the block's own list.
#pragma once

class TextBlock;
class qvWindow;

// Looks up all fonts by name. With `show` the user is told which are missing, and may cancel: then it answers false.
// With `substitute`, missing ones give way to the default font.
bool reportMissingFonts(TextBlock& block, qvWindow* owner, bool show, bool substitute);
bool hasMissingFont(const TextBlock& block); // changes and shows nothing

void resolveTextBlockFontIndexes(TextBlock& block); // places in the catalogue, by name; 0 for a missing font
// Reads the font files, as far as the text needs them. A missing font is there by name, without characters.
void loadTextBlockFonts(TextBlock& block);
