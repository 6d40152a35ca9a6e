// Selecting in a view with the mouse. The panels hear of it from the view (VolmoObjectManager::selectionChanged).
#pragma once

#include "core/vectors.h"

class Camera;
class TextBlock;

struct SelectionKeys {
    bool shift = false;   // the rest stays selected; a click switches
    bool control = false; // a click takes the whole track
    bool alt = false;     // whole texts
};

// What stands, with any part of it, in a rectangle of the view. Its corners are shares of the view's size, from the
// lower left.
void selectInBand(Camera& camera, const Vec2& from, const Vec2& to, const SelectionKeys& keys);
// What lies under a pixel, counted from the upper left.
void selectAtPixel(Camera& camera, int width, int height, int x, int y, const SelectionKeys& keys);
// That of the letter under such a pixel; null without one, or when a click can't select it.
TextBlock* textAtPixel(Camera& camera, int width, int height, int x, int y);
