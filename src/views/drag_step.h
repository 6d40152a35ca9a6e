// How far a tool has been dragged since the press.
#pragma once

struct DragStep {
    double x = 0, y = 0;   // to the right and up
    bool isAmount = false; // of an arrow key: units, degrees or the like; else shares of the view's width and height
};
