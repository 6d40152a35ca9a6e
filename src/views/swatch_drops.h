// What the style managers are told when a swatch is dropped onto a view.
#pragma once

#include "ui/geometry.h"

class Camera;
class VolmoStyle;

struct SwatchDrop { // onto a view
    VolmoStyle* style = nullptr;
    qvRect view; // its client area
    qvPoint point;
    bool share = false;       // the object takes the preset's own member in place of a copy
    Camera* camera = nullptr; // null: "dflt_cam"
};
