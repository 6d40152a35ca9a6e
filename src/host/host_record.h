// The scene that the image host keeps between two runs: one item of the filter's script parameters.
#pragma once

#include "host/filter_api.h"

class QuorvaneApp;
class QuorvanePlug;

// What the filter keeps from one call of the host to the next, in a handle of the host.
struct PluginState {
    QuorvanePlug* plug; // both owned
    QuorvaneApp* app;
    bool firstRun;         // until the user has been asked
    bool hadScene = false; // the host had one stored, and it was read
};

// Reads the stored scene, if there is one, and answers whether the set-up window is wanted. A scene that can't be read
// whole is an error without the window; with it, the document holds what could be read, or the default scene. Only a
// whole scene, or none, lets the application replace the record later.
bool readSceneFromDescriptor(const FilterRecord& record, PluginState& state);

// Copies the stored scene to a new file in the user's folder, or where there is room, and tells him where it is. False
// when there is none.
bool rescueStoredScene(const FilterRecord& record);

// Puts the present scene in place of the stored one, which an error leaves as it was.
void writeSceneToDescriptor(const FilterRecord& record, QuorvanePlug& plug);
