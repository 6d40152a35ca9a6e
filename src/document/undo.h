// Undo and redo. Whoever changes the scene records one step just before; creating alone is recorded after.
//
// A step brings back the members concerned, with their order, their parents and the outlines that change. It goes into
// the history of the scene that holds the first member of the list. Nothing is recorded for an empty list. One track
// stands for all tracks of the scene.
#pragma once

#include "core/array.h"
#include "scene/globals.h"

class SceneMember;
struct UndoLevel;

// The numbers are those of UndoLevel::kind.
enum UndoStepKind {
    UndoCreated = 0,
    UndoDeleted = 1,
    UndoChanged = 3,
    UndoRenamed = 4,
    UndoRegrouped = 5,
    UndoTextEdited = 6
};

// `sharesProfiles`: the change leaves the members' outlines alone, so the step needs no copies of these.
void recordUndoCreated(const Array<SceneMember*>& members);
void recordUndoCreatedOne(SceneMember* member);
void recordUndoDeleted(const Array<SceneMember*>& members);
void recordUndoChange(const Array<SceneMember*>& members, bool sharesProfiles);
void recordUndoChangeOne(SceneMember* member, bool sharesProfiles);
// All tracks of the scene, also when it has none yet, and what else changes with them.
void recordUndoTracks(SceneX& scene, const Array<SceneMember*>& others);
// What was made after a step was recorded, and is to go with it
void addToLastStep(const Array<SceneMember*>& made);
void keepInLastStep(SceneMember& member); // which is about to change with what the step was recorded for
// The text block first, then all tracks of the scene, then the block's objects.
void recordUndoTextEdit(const Array<SceneMember*>& members, bool sharesProfiles);
void recordUndoRename(SceneX* scene, const char* oldName, const char* newName);
void recordUndoRegroup(const Array<SceneMember*>& members); // the objects, and the group when its pivot will move

// For an edit of placements, which the poses of the tracks hold, too
Array<SceneMember*> withTracks(const SceneX& scene, const Array<SceneMember*>& members);

// What was undone, for the panels to follow: a MemberType. -1: nothing to undo, or memory ran out and all steps are
// lost. Texts are to be refreshed afterwards (VolmoObjectManager::refreshAllTextBlocks).
int undoLastStep(SceneX* scene);
int redoNextStep(SceneX* scene);
// That one of them takes next. Those that concern nobody any more are passed over. Null: there is none.
UndoLevel* nextStep(SceneX* scene, bool back);

void getUndoRedoCounts(SceneX* scene, int& undoCount, int& redoCount); // 0 and 0 without a scene
void forgetLastStep(SceneX& scene);                                    // after which nothing has changed
// For the step just recorded for an edit of placements: forgets it when all stands where it stood. So it is after a
// drag that came back, and after an edit that the tracks have refused.
void forgetStepWithoutMove(SceneX& scene);
void clearUndoHistory(SceneX* scene);
void setUndoLevels(SceneX* scene, int n); // 1 to 100; all steps are lost
