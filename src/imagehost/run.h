// One run of a filter plug-in over a picture: from its first selector to its last.
#pragma once

#include "imagehost/images.h"
#include "imagehost/plugin.h"

#include <csignal>
#include <functional>
#include <optional>

struct RunSettings {
    Rect32 area{}; // the part of the picture to filter
    int mode = 3;  // the image mode to claim: 1 grey, 3 RGB, 4 CMYK, 9 Lab, ...
    int tileWidth = 256, tileHeight = 256;
    int32_t maxSpace = 100000000; // free bytes to tell the plug-in
    int playInfo = 1;             // 1 shows the plug-in's window
    int abortAfter = -1;          // progress reports until the run is aborted; -1 never
    bool smallOnly = false;       // offer no rectangles of 32 bits
    bool about = false;           // ask for the about box first
    // One 8-bit plane of the picture's size; 0 is outside. The plug-in keeps to the mask, the host to the selection.
    std::optional<Image> mask, selection;
    // Hears again and again how much of the picture is made, from the plug-in's report of 0 on; false stops the run.
    std::function<bool(double share)> progress = [](double) { return true; };
};

struct RunResult {
    int result = 0;    // the plug-in's own: 0 done, -128 cancelled
    bool sound = true; // everything was given back, nothing written outside
};

// Takes what the plug-in stores: early, when the user has pressed OK and the picture is still to come, or at the end.
// Then the run may have been cancelled.
using SceneKeeper = std::function<void(const std::string& scene, bool cancelled)>;

// The picture is changed in place, unless the result is other than 0. `scene` is the record to hand over, none for a
// first run.
RunResult runFilter(const Plugin&, const RunSettings&, Image& picture, const std::optional<std::string>& scene,
                    const SceneKeeper&);

extern volatile std::sig_atomic_t interrupted; // the user wants to stop
