// What every new scene starts from: its cameras, lights, default material and style; and the presets for views, lenses
// and bevels. (With an undo step, for the camera in use: VolmoCameraManager.)
#pragma once

#include "scene/globals.h"

#include <memory>

class Camera;
class Profile;
class SceneMember;

// Throws std::bad_alloc. With a bevel, the default style has "Bevel, Medium".
std::unique_ptr<SceneX> makeDefaultScene(const char* name, bool withBevel);
void keepDefaultMembers(SceneX* scene); // default material and style survive purges
// These two, built-in bevels and maps of the host's pictures mean the same in every scene: copies by name neither
// change nor double them.
bool isStandardMember(const SceneMember& member);

enum LightRig { FullRig = 0, ThreeLights = 1 };
void createDefaultLights(SceneX* scene, LightRig rig);
void configureLightRig(SceneX* scene, LightRig rig); // the scene's first lights; what is missing is skipped

// Presets. A null camera and an unknown preset change nothing.
enum ViewPreset {
    FrontView = 0,
    RightView,
    LeftView,
    TopView,
    HighRightView,
    LowRightView,
    HighLeftView,
    LowLeftView,
    LightEditorView
};
enum LensPreset {
    OrthographicLens = 0,
    FisheyeLens,
    WideAngleLens,
    NormalLens,
    PortraitLens,
    TelephotoLens,
    WildlifeLens
};
void applyViewPreset(Camera* camera, int preset, bool fitAll, bool localBounds); // fitAll: else the selected objects
void applyLensPreset(Camera* camera, int preset);
void applyLensText(Camera* camera, const char* text); // a preset's number, or "#" and the millimetres

// Built-in bevels, by their place in the library
int libraryProfileIndex(const char* name);            // of "Bevel, Medium" for an unknown name; -1 without a library
Profile* libraryProfileInScene(SceneX* scene, int i); // the scene's own one of that name, made when missing; or null
