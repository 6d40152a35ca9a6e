// The only way from the managers to the panels. All of this does nothing, or answers as for a closed panel, while there
// is no set-up window or the panel isn't open.
#pragma once

#include "core/registry.h"
#include "document/panel_ids.h"
#include "ui/event.h"

#include <cstdint>

class CameraX;
class ObjectXStyle;
class VolmoStyle;
class qvPicture;

// Kinds of update: 0 everything, 1 only the drawing; of a swatch panel 1 makes the swatches anew.
void updatePanel(PanelId panel, int kind = 0);
void sendPanelCommand(PanelId panel, int id, intptr_t value = 0, int type = qvEvent::Other);
bool panelOpen(PanelId panel);                 // it is built, shown or not
void bringForward(PanelId panel);              // shows it, in front
void redrawSwatches(PanelId panel);            // of a bin
void showSwatch(VolmoStyle& preset);           // its bin scrolls there
void forgetSwatches(const VolmoStyle& preset); // it goes: they are empty then

void panelsTakeScene();  // there is another current scene
void clearStylePanels(); // the swatch bins are about to be emptied

void renderPreview(); // as the output panel's button

// A question over the set-up window: the number of the button, or `unasked` where nobody may be asked.
int askUser(int unasked, const char* question, const char* first, const char* second, const char* third = nullptr);

// Timeline and animation controls
enum PlaybackMode { NotPlaying = 0, PlayingAll = 1, PlayingWorkRange = 2 };
PlaybackMode playbackMode();
void stopPlayback();
void showTimelineFrame(int frame);
// Keys of the frame window that act on the timeline: Ctrl with an arrow; Alt with an arrow, Home, Backspace or Delete;
// the space bar. True for these, also without the panel: the frame window then does nothing more.
bool timelineKeyDown(const qvEvent& event);
void timelineKeyUp(const qvEvent& event);
void endSpaceTap();      // it lends a view its hand, and won't start the playback
void beginInteraction(); // playback stands still,
void endInteraction();   // and goes on
void goToCurrentSegmentStart();
void rebuildPresetMenus();
void showSegmentTimes(); // during a drag, in place of an update

// 3D preview and profile viewer
CameraX* viewCamera();                                  // of the 3D preview; null without one
bool viewSize(PanelId panel, int& width, int& height);  // of the view in it; false, and both stay
void frameProfileView();                                // the profile fills it
void showOfflineState(bool on);                         // in the check box of the 3D preview
void showInView(const qvPicture& picture);              // until the view paints again
void nudgeInView(int arrow, bool shift, bool isRepeat); // an arrow key: 0 left, 1 right, 2 up, 3 down
void setOrbitLight(int index);                          // the light that the tool of the 3D preview turns
void showProfileStyle(ObjectXStyle* style);
ObjectXStyle* shownProfileStyle(); // null: none

// Objects and their styles
void showPlacement();                                 // the time has changed
void refreshSwatchOfStyle(const ObjectXStyle* style); // draws and saves it; null: nothing
void refreshSwatchesOfSelection();                    // after an edit of the selected objects' styles

// Editors
VolmoStyle* editedMaterial(); // null: none
void showMaterial(VolmoStyle* style);
bool releaseMaterial(); // asks about the edited one, which would go with the scene. False: the user wants to go on
void showStyleName();   // of the edited material
void reloadMaterial();
VolmoStyle* editedLight(); // null: none
void reloadLight();
void alignLightView();     // to the camera of the 3D preview
bool namesAndNotesShown(); // in the bin of object styles

// Material palette: docks 0 to 5
VolmoStyle* paletteStyle(int dock);                                      // null: none
void setPaletteStyle(int dock, VolmoStyle* style, int emptiedDock = -1); // the selected objects take it
void showPaletteStyle(int dock, VolmoStyle* style);                      // only the dock shows it
