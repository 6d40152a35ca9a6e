// Takes whole scenes in: from command text, and into other scenes.
#pragma once

#include "scene/globals.h"

#include <functional>

class CommandIO;
class SceneMember;

// What becomes of a member whose name is taken. With ForAllConflicts added, of all that follow, too.
enum ConflictAnswer { IgnoreMember = 1, ReplaceMember = 2, RenameMember = 4, ForAllConflicts = 16 };
// Asked about two members of one class, but not about texts and pictures: these are renamed.
using ConflictCallback = std::function<int(SceneMember* existing, SceneMember* incoming)>;

// Copies all members of the source. Where a name is taken, the callback decides; without one the member is renamed, in
// the source, too. Tracks replace all those of the target. Answers what was said for all conflicts, else 0.
int mergeScene(SceneX* target, SceneX* source, const ConflictCallback& callback = nullptr);
bool holdsLayerCycle(const SceneX& scene);
// Before a merge: what clashes with the current scene takes a free name, letters with their text.
void renameForImport(SceneX* imported, SceneX* current);

// The header of a scene text: sets its format's number, and legacyThumbnailRows. False for one from a newer version.
constexpr char sceneHeader[] = "Volumora WIN32 Scene Format 4.0"; // that this version writes
constexpr char newerFileMessage[] = "File version error. This file was created with a newer version of the software.";
bool acceptHeader(const char* text, int& formatMajor);
// For format 3 and older, which extruded to the front. Tracks know that themselves: their objects stay.
void moveOldObjects(SceneX& scene);

// Reads the block of a scene, whose "begin" line has been read, into the scene. False on an error, which it shows.
bool readSceneBlock(CommandIO& io, SceneX& scene);

// What belongs to a scene whose text has been read, also only in part.
void finishReadScene(SceneX& scene);

void tellInvalidFile();  // that a file is none of the program's
void tellDamagedScene(); // that only a part of the host's scene could be read

// Image files of one path become one; then missing ones are looked for, and the user is asked only with `mayAsk`.
// Whether any was missing.
bool checkSceneImages(SceneX* scene, bool mayAsk);
