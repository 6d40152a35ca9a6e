// What the arranging and moving of many objects works on: their states, and which of them go together.
#pragma once

#include "anim/placement.h"

// What a segment makes of one of its elements at a frame.
struct AnimState {
    bool placed = false; // not: cameras, and objects that are gone or not on the track
    Placement placement;
    double opacity = 1;
};

// Things that are arranged and moved as one: single elements and hard groups.
struct AnimUnits {
    Array<int> unitOf; // of each element; -1: it takes no part
    int count = 0;

    // The mean of the places of each one's members
    Array<Vec3> places(const Array<AnimState>& states) const;
};
