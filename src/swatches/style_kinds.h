// What the four kinds of presets have in common. Each has a manager with its bin, a panel that shows the bin, and
// files.
#pragma once

#include "document/panel_ids.h"
#include "document/scene_manager.h"
#include "swatches/style_list.h"

#include <memory>

struct StyleKind {
    SwatchKind kind;
    const char* className; // of the presets
    int memberType;        // -1 for lightings, which have scenes
    PanelId panel;         // of the bin
    const char* word;      // as the user reads it
    const char* folder;    // of the swatch files
    const char* extension;
};
// In the order in which bins are saved
extern const StyleKind styleKinds[4];
const StyleKind& styleKind(SwatchKind kind);
const StyleKind* styleKindOf(const char* className); // null: no preset

StyleList& binOf(SwatchKind kind);
SceneX* sceneOf(SwatchKind kind); // where the members of the bin live

std::unique_ptr<VolmoStyle> newPreset(SwatchKind kind, SceneX* scene); // to be read
// Reads the block of a preset, whose "begin" line has been read, and gives it the next free cell. One that holds
// nothing is left out. 0, or -1.
int readPreset(CommandIO& io, SwatchKind kind, SceneX* scene, StyleList& list);

// Those of a bin, or the selected ones, and what nothing uses then. Materials that other panels show stay, without a
// cell. With `deleteFiles` their files go, too, and the bin is packed and saved.
void deletePresets(SwatchKind kind, bool selectedOnly, bool deleteFiles);
