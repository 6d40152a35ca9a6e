#include "anim/show_frame.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "modeling/profile_sequence.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <algorithm>

void setSceneTime(SceneX& scene, double frame)
{
    AnimGlobals& globals = *scene.animGlobals();
    if (globals.currFrame() != frame)
        globals.setCurrFrame(frame);
    currentAnimationSeconds = frame / globals.framesPerSecond();
    setProfileSequenceFrame(int(std::clamp(frame - globals.frameStart(), 0.0, 1e7))); // below 0 it would stay
}

void showFrame(SceneX* scene, double frame, bool unsavedOnly)
{
    setSceneTime(*scene, frame);
    for (int i = 0; i < scene->trackCount(); i++)
        scene->trackAt(i)->evaluateAt(frame, unsavedOnly);
    for (int i = 0; i < scene->objectCount() && !unsavedOnly; i++)
        scene->objectAt(i)->setTime(frame, true);
}
