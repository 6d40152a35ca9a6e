// What a frame of many moving letters costs.
#include "anim/anim_pose.h"
#include "anim/anim_track.h"
#include "anim/anim_transition.h"
#include "ratio.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

// One frame of a title whose letters fly in one after the other and tumble on their way.
static double millisecondsAFrame()
{
    SceneX scene;
    AnimTrack& track = *new AnimTrack(&scene, "Object Track");
    Array<SceneMember*> letters;
    for (int i = 0; i < 300; i++) {
        Object* letter = new ObjectP(&scene, ("letter" + std::to_string(i)).c_str());
        letter->transform().setTranslation({i % 30 * 20.0, i / 30 * 30.0, 0});
        letters.append(letter);
    }
    track.setAssociatedObjects(letters);
    const Array<SceneMember*> none;
    AnimPose& start = *static_cast<AnimPose*>(track.segment(track.insertSegment(letters, none, PoseSegment, 0, 9)));
    start.settings.distributeType = AnimPoseSettings::CircleZ;
    track.insertSegment(letters, none, PoseSegment, 1010, 1019);
    AnimTransition& flight =
        *static_cast<AnimTransition*>(track.segment(track.insertSegment(letters, none, TransitionSegment, 10, 1009)));
    flight.sequence.overlap = 50;
    flight.path.bowAmount = 50;
    flight.action.actionType = AnimPathAction::FreeTumble;
    flight.action.amount1 = 300;

    track.evaluateAt(9.5);
    return secondsOf([&] { // of 1,000 frames
        for (int frame = 10; frame < 1010; frame++)
            track.evaluateAt(frame);
    });
}

static FigureBenchmark letters("300 letters in a transition", "ms a frame", 2, millisecondsAFrame);
