// The mouse tools of a view: a press, drag steps and the release become an edit of the selected members, of a light or
// of the view's camera. Arrow keys do the same in steps of fixed size.
//
// Every step starts from what was there at the press, so nothing adds up. One manipulation is one undo step, and so is
// a held arrow key. A click selects what lies under it.
#pragma once

#include "core/array.h"
#include "views/camera_tools.h"
#include "views/member_tools.h"
#include "views/orbit_helper.h"

#include <optional>

class ViewManipulator
{
public:
    enum Target { Members = 0, LightTarget = 1, CameraTarget = 2 };
    enum Mode { Tumble = 0, Roll = 1, Track = 2, Dolly = 3, Zoom = 4, Select = 5, Scale = 6 };

    ViewManipulator(Camera* camera, const ViewportBounds& viewport);
    // With a null camera only the size changes. The light stays the same one as long as the scene has it.
    void setView(Camera* camera, const ViewportBounds& viewport);
    Camera* camera() const { return memberAs<Camera>(m_camera); } // null: none, or it is gone

    // These leave a manipulation in progress alone.
    void setTarget(int target); // a light can only be tumbled
    int target() const { return m_target; }
    void setMode(int mode) { m_mode = mode; }
    int mode() const { return m_mode; }
    void setObjectAxisMode(bool on); // members move and turn along their own axes; the scene manager notes it, too
    void setOrbitLight(int index);   // the light that is turned; a wrong index gives light 0

    // In pixels of the view, from its upper left corner. Ctrl exchanges tumble with roll and track with dolly; Shift
    // keeps to one direction; Alt takes the members' own axes, and zooms out.
    void begin(double x, double y, bool shift, bool control, bool alt);
    // `isAmount`: x and y (upwards) are not places but the change itself. Whether a band is being drawn.
    bool drag(double x, double y, bool shift, bool control, bool alt, bool isAmount = false);
    void end(bool alt, bool control); // nothing without a press

    enum Direction { Left, Right, Up, Down };
    void nudge(Direction direction, bool shift, bool isRepeat); // isRepeat: the key is held

private:
    struct Press {
        int target, mode;
        Vec2 start, current;
        bool shift, alt;
        bool moved = false;      // a step has left the press point
        bool changed = false;    // a step has changed something
        bool isRecorded = false; // as an undo step of its own
        bool isRefused = false;  // the camera's track is locked
        MemberDrag::ScaleAxes scaleAxes = MemberDrag::WidthAndHeight;
        std::optional<MemberDrag> members = {};
        std::optional<CameraDrag> camera = {};
    };
    // What was recorded for the last arrow key, while it is still the newest step.
    struct KeyStep {
        const void* step = nullptr;
        Array<SceneMember*> members;
    };

    Vec2 shareOf(const Vec2& point) const; // of the view's size, from the lower left
    DragStep stepTo(const Press& press) const;
    Vec2 constrained(const Press& press, const Vec2& point) const;
    bool recordUndo(const Array<SceneMember*>& members, bool sharesProfiles);
    void recordCamera(Press& press);
    void turnLight(double x, double y, bool isAmount);
    void dragCamera(Press& press, CameraTool tool, const DragStep& step);
    void dragMembers(Press& press, int tool, const DragStep& step);
    void finishEdit(const Press& press, bool ofCamera);
    void zoom(Press& press);
    void select(const Press& press, bool alt, bool control);

    NamedRef m_camera;
    ViewportBounds m_viewport;
    OrbitHelper m_orbit;
    int m_light = 1; // light 0 is the ambient one
    int m_target = CameraTarget, m_mode = Track;
    bool m_objectAxisMode = false;
    std::optional<Press> m_press;
    KeyStep m_keyStep;
    bool m_isRepeat = false;
};
