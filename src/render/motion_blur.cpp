#include "render/motion_blur.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "render/render_context.h"
#include "render/render_host.h"
#include "scene/scene.h"

MotionPasses::MotionPasses(SceneX& scene, const RenderContext& context)
    : m_scene(scene), m_count(context.blurShutter > 0 && context.blurPasses >= 2 ? context.blurPasses : 1),
      m_shutter(context.blurShutter), m_phase(context.blurPhase), m_seconds(currentAnimationSeconds)
{
    if (const AnimGlobals* globals = scene.animGlobals()) {
        m_frame = globals->currFrame();
        if (globals->framesPerSecond() > 0)
            m_rate = globals->framesPerSecond();
    }
}

MotionPasses::~MotionPasses()
{
    if (m_count > 1)
        showFrame(m_frame);
    currentAnimationSeconds = m_seconds;
}

void MotionPasses::enter(int pass)
{
    if (m_count > 1)
        showFrame(m_frame + m_phase + m_shutter * (pass + 0.5) / m_count);
}

void MotionPasses::showFrame(double frame)
{
    currentAnimationSeconds = frame / m_rate;
    const bool moveCameras = !renderHost().isCameraOffline();
    for (int i = 0; i < m_scene.trackCount(); i++) {
        AnimTrack& track = *m_scene.trackAt(i);
        if (moveCameras || track.trackType != AnimTrack::CameraTrack)
            track.evaluateAt(frame);
    }
}
