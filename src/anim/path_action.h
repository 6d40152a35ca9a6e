// What objects do by themselves during a pose or a transition: they turn, tumble, roll by like the titles of a film.
#pragma once

#include "anim/anim_settings.h"
#include "anim/anim_units.h"

// How far an action has come.
struct ActionProgress {
    Array<double> shares;   // of each unit, from 0 to 1
    bool comesBack = false; // in a transition only whole turns stay: at its end all stands as the next pose wants it
    double seconds = 0;     // that the action lasts
};

// All actions but those that face a direction
void act(const AnimPathAction& action, const ActionProgress& progress, const AnimUnits& units,
         Array<AnimState>& states);
