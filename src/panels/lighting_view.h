// A small view of the scene's lights around a ball, from where the 3D preview looks. One of them can be turned with the
// mouse.
#pragma once

#include "ui/gl_window.h"
#include "views/orbit_helper.h"

class VolmoLightingViewer : public qvGLWindow
{
public:
    enum Notification { LightTurns, LightTurned }; // what the parent hears: during a drag, and at its end

    VolmoLightingViewer(const qvRect& frame, qvWindow* parent, int id);

    void setup();                                             // there is another scene
    void setLight(LightX* light) { m_orbit.setLight(light); } // the marked one; null: none
    void align();                                             // to the 3D preview

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press

private:
    OrbitHelper m_orbit{nullptr, {}};
    bool m_dragging = false;
};
