// The only way from the managers to the panels. All of this does nothing, or answers as told, while there is no set-up
// window or the panel isn't open.
#pragma once

#include "core/registry.h"
#include "panels/panel_ids.h"

#include <cstdint>

class CameraX;
class ObjectXStyle;
class VolmoStyle;

// Kinds of update: 0 everything, 1 only the drawing; of a swatch panel 1 makes the swatches anew.
void updatePanel(PanelId panel, int kind = 0);
void sendPanelCommand(PanelId panel, int id, intptr_t value = 0);

void panelsTakeScene();  // there is another current scene
void clearStylePanels(); // the swatch bins are about to be emptied

// Timeline
enum PlaybackMode { NotPlaying = 0, PlayingAll = 1, PlayingWorkRange = 2 };
PlaybackMode playbackMode();
void stopPlayback();
void showTimelineFrame(int frame);

// 3D preview and profile viewer
CameraX* viewCamera();                                 // of the 3D preview; null without one
bool viewSize(PanelId panel, int& width, int& height); // of the view in it; false, and both stay
void frameProfileView();                               // the profile fills it
void showOfflineState(bool on);                        // in the check box of the 3D preview
void showProfileStyle(ObjectXStyle* style);
ObjectXStyle* shownProfileStyle(); // null: none

// Editors
VolmoStyle* editedMaterial(); // null: none
void showMaterial(VolmoStyle* style);
void reloadMaterial();
void reloadLight();
bool namesAndNotesShown(); // in the bin of object styles
void swapPalette();        // its two chosen materials
void resetPalette();       // the default material in the chosen places
