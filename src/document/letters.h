// The letters of a 3D text: the extruded objects that show its characters. text_objects.cpp makes them,
// text_refresh.cpp keeps them in step with their text.
#pragma once

#include "core/array.h"

class ObjectX;
class SceneMember;
class TextBlock;

// Lists of letters have one object for each character, null for one without.

// How far to the right of the layout the outlines are: text that is all on the left begins at 0, and text that is all
// on the right ends there. Alignments are those of TextBlock::alignmentSummary.
double outlineOffset(const TextBlock& block, int alignment);

// Gives the letters outlines and pivots where the layout has put the characters. Their matrices stay, but letters that
// stood in a line move along it, and none moves because the outlines had another offset before.
// The fonts of the block are loaded. True when one of them lacks a character that is typed with a single key.
bool shapeLetters(TextBlock& block, const Array<ObjectX*>& letters, int alignmentBefore);

// For a text that was read. Files don't tell whether its blanks have objects. Those of older versions have an Origin
// that the outlines of the letters contain: it goes into the placements, for new outlines are made without it.
void takeReadText(TextBlock& block);

// Numbers the letters, and lists them in the scene one after the other, from that position on.
void orderLetters(TextBlock& block, const Array<ObjectX*>& letters, int position);

// The texts of the letters among the objects, then the objects: in this order an undo step makes them anew.
Array<SceneMember*> withTheirTexts(const Array<SceneMember*>& objects);
