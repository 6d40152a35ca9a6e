// Where a scene's undo steps are kept: a row of levels, each with a snapshot scene. What a step means, and how it is
// undone, is up to the recorder.
//
// Levels 0 to current - 1 hold the undo steps, the oldest first; the redoCount levels after them the redo steps, the
// next one first. Level `length` is spare: the recorder builds the opposite of a step there and exchanges the two.
// Until then it holds the step that the last one has pushed out, which comes back if that one is dropped.
#pragma once

#include "scene/globals.h"

#include <memory>
#include <vector>

class SceneMember;

// A member that a step concerns, and its parent, by their numbers in the live scene.
struct UndoEntry {
    int member = 0;
    SceneMember* copy = nullptr; // in the snapshot; null: the member wasn't there
    int parent = 0;              // of a node
    int position = -1;           // in the scene's list of its kind; -1: it doesn't matter
};

struct UndoLevel {
    UndoLevel();
    ~UndoLevel();
    UndoLevel(UndoLevel&&);
    UndoLevel& operator=(UndoLevel&&);

    int kind = 3;   // the recorder's kind of step
    int tag = 0;    // a second word of the recorder's
    int number = 0; // of the step, in the order in which they were recorded; its opposite has the same
    std::unique_ptr<SceneX> snapshot;
    std::vector<UndoEntry> entries;
};

class UndoHistory
{
public:
    UndoHistory() { setLength(5); }

    void setLength(int n); // all steps are lost; 0 or less: nothing is recorded
    int claimLevel();      // drops the redo steps and, when full, pushes the oldest step out; -1 without levels
    void dropLast();       // the undo step that was recorded last
    void setLevel(int i, int kind, int tag, SceneX* snapshot);           // the level owns the snapshot
    int levelCount() const { return static_cast<int>(m_levels.size()); } // length + 1, or 0
    UndoLevel& level(int i) { return m_levels[i]; }
    void swapLevels(int i, int j);
    void clearLevel(int i); // snapshot and entries; an index without a level is ignored
    void dropRedo();
    void clearAll();

    int length = 0;
    int current = 0; // undo steps held, and the level that the next one goes into
    int redoCount = 0;
    int newestStep = 0; // the greatest number

private:
    std::vector<UndoLevel> m_levels; // length + 1, or none
};
