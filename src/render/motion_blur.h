// The passes of a picture with motion blur.
#pragma once

class SceneX;
struct RenderContext;

// Puts the animated members of a scene where they stand in each pass, and back at the end. Cloth isn't simulated.
class MotionPasses
{
public:
    MotionPasses(SceneX& scene, const RenderContext& context);
    ~MotionPasses();
    MotionPasses(const MotionPasses&) = delete;
    MotionPasses& operator=(const MotionPasses&) = delete;

    int count() const { return m_count; } // 1: nothing moves
    void enter(int pass);

private:
    void showFrame(double frame);

    SceneX& m_scene;
    const int m_count;
    const double m_shutter, m_phase; // in frames
    double m_frame = 0, m_rate = 30, m_seconds;
};
