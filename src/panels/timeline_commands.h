// The commands of the timeline that change tracks and segments. They need its rows.
#pragma once

class VolmoTrackControl;
class qvMenu;

// ---- The menu "Track Commands"
void fillTrackMenu(qvMenu& menu);
void chooseTrackCommand(int item);
void addCameraTrack();

// ---- Segments
enum class NewPose {
    WithUndo,
    Recorded, // the caller has recorded the undo step
    Quiet     // and shows the scene itself
};
// At the current frame; about a second long, for a camera one frame. A transition there is divided.
void addPose(VolmoTrackControl* row, NewPose how);            // null: the user is asked to select a track
void setStartingPositions();                                  // of the current pose: where its objects are now
void takeStartingPositions(VolmoTrackControl& row, int pose); // the same without undo
void reverseArchDirection();                                  // of the selected objects, in the current transition
void convertSelectedTrack();                                  // to the new animation format
