#include "views/view_manipulator.h"

#include "core/feedback.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/object_manager.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "scene/light.h"
#include "scene/scene.h"
#include "scene/undo_history.h"
#include "timeline/track_manager.h"
#include "views/selection_tools.h"

#include <algorithm>
#include <numbers>

// The camera of the profile viewer is on no track.
static bool isOffline(const Camera& camera)
{
    return getApp()->sceneManager->cameraOffline && !isProfileCamera(camera);
}

static bool isLocked(const Camera& camera)
{
    return !isProfileCamera(camera) && getApp()->cameraManager->isViewLocked();
}

static int exchanged(int mode, bool control)
{
    using Tool = ViewManipulator;
    static constexpr int partner[] = {Tool::Roll, Tool::Tumble, Tool::Dolly, Tool::Track};
    return control && mode <= Tool::Dolly ? partner[mode] : mode;
}

// ---- View, target and tool

ViewManipulator::ViewManipulator(Camera* camera, const ViewportBounds& viewport) : m_orbit(camera, viewport)
{
    setView(camera, viewport);
}

void ViewManipulator::setView(Camera* camera, const ViewportBounds& viewport)
{
    m_viewport = viewport;
    if (!camera)
        return;
    const bool isOtherScene = m_camera.registry() != camera->ref().registry();
    m_camera = camera->ref();
    m_orbit.init(camera, viewport);
    setOrbitLight(isOtherScene || !camera->scene()->lightAt(m_light) ? 1 : m_light);
}

void ViewManipulator::setTarget(int target)
{
    m_target = target;
    if (target == LightTarget)
        m_mode = Tumble;
}

void ViewManipulator::setObjectAxisMode(bool on)
{
    m_objectAxisMode = on;
    getApp()->sceneManager->setObjectAxisMode(on);
}

void ViewManipulator::setOrbitLight(int index)
{
    if (!camera())
        return;
    SceneX& scene = *camera()->scene();
    m_light = scene.lightAt(index) ? index : 0;
    m_orbit.setLight(scene.lightAt(m_light));
}

// ---- Places

// The viewport's height is negative: so shares grow upwards.
Vec2 ViewManipulator::shareOf(const Vec2& point) const
{
    const int width = m_viewport.right - m_viewport.left, height = m_viewport.top - m_viewport.bottom;
    return {width ? (point.x - m_viewport.left) / width : 0, height ? (point.y - m_viewport.bottom) / height : 0};
}

DragStep ViewManipulator::stepTo(const Press& press) const
{
    const Vec2 way = shareOf(press.current) - shareOf(press.start);
    return {way.x, way.y};
}

// Onto the direction nearest to that of the drag. Scaling knows diagonals, too, which size both axes alike.
Vec2 ViewManipulator::constrained(const Press& press, const Vec2& point) const
{
    static constexpr Vec2 directions[] = {{1, 0},         {0, 1},          {-1, 0},          {0, -1},
                                          {0.707, 0.707}, {-0.707, 0.707}, {-0.707, -0.707}, {0.707, -0.707}};
    const bool isScale = press.mode == Scale;
    const Vec2 way = point - press.start;
    const auto* best = std::max_element(directions, directions + (isScale ? 8 : 4),
                                        [&](const Vec2& a, const Vec2& b) { return dot(way, a) < dot(way, b); });
    Vec2 shift = *best * dot(way, *best);
    const int height = m_viewport.bottom - m_viewport.top;
    if (isScale && height)
        shift.x *= double(m_viewport.right - m_viewport.left) / height;
    return press.start + shift;
}

// ---- Manipulation

void ViewManipulator::begin(double x, double y, bool shift, bool control, bool alt)
{
    m_press.reset();
    Camera* camera = this->camera();
    if (!camera)
        return;
    m_press = Press{.target = m_target, .mode = m_mode, .start = {x, y}, .current = {x, y}, .shift = shift, .alt = alt};
    Press& press = *m_press;
    if (press.target == LightTarget)
        return m_orbit.begin(x, y);
    if (press.mode == Zoom || press.mode == Select)
        return;
    if (press.target == CameraTarget) {
        press.isRefused = isLocked(*camera);
        if (press.isRefused)
            return beep();
        press.camera.emplace(*camera);
        return;
    }
    press.members.emplace(*camera, camera->scene()->selection(), m_objectAxisMode || alt);
    if (control)
        press.scaleAxes = shift ? MemberDrag::AllAxes : MemberDrag::DepthOnly;
}

bool ViewManipulator::drag(double x, double y, bool shift, bool control, bool alt, bool isAmount)
{
    if (!m_press || !camera())
        return false;
    Press& press = *m_press;
    press.shift = shift;
    press.alt = alt;
    const bool isFree = press.mode == Roll || press.mode == Select || (press.mode == Dolly && !control) || isAmount;
    press.current = shift && !isFree ? constrained(press, {x, y}) : Vec2{x, y};
    press.moved |= press.current != press.start;
    if (press.mode == Select)
        return true;
    if (!press.moved)
        return false;

    const DragStep step = isAmount ? DragStep{x, y, true} : stepTo(press);
    const int tool = exchanged(press.mode, control);
    if (press.target == LightTarget)
        turnLight(x, y, isAmount);
    else if (press.camera && tool <= Dolly)
        dragCamera(press, CameraTool(tool), step);
    else if (press.members)
        dragMembers(press, tool, step);
    return false;
}

void ViewManipulator::turnLight(double x, double y, bool isAmount)
{
    if (!isAmount)
        return m_orbit.drag(x, y);
    if (!m_orbit.canTurn())
        return;
    Array<SceneMember*> light;
    light.append(m_orbit.light());
    recordUndo(light, false);
    m_orbit.turnBy(x, -y);
}

// Undo knows no offline views.
void ViewManipulator::recordCamera(Press& press)
{
    if (isOffline(*camera()))
        return;
    Array<SceneMember*> changed;
    changed.append(camera());
    press.isRecorded = recordUndo(withTracks(*camera()->scene(), changed), false);
}

void ViewManipulator::dragCamera(Press& press, CameraTool tool, const DragStep& step)
{
    if (!press.changed)
        recordCamera(press);
    press.changed = true;
    press.camera->apply(*camera(), tool, step);
}

void ViewManipulator::dragMembers(Press& press, int tool, const DragStep& step)
{
    if (!press.changed) {
        Array<SceneMember*> members = press.members->members(), held;
        if (!members.count())
            return;
        VolmoObjectManager::expandGroups(held, members); // a pose hands a group's placement on to what it holds
        members.appendArray(held);
        press.isRecorded = recordUndo(withTracks(*camera()->scene(), members), true);
    }
    press.changed = true;
    if (tool == Tumble)
        press.members->tumble(step);
    else if (tool == Roll)
        press.members->roll(step);
    else if (tool == Scale)
        press.members->scale(step, press.scaleAxes);
    else
        press.members->move(step, tool == Dolly);
}

void ViewManipulator::end(bool alt, bool control)
{
    if (!m_press)
        return;
    Press press = std::move(*m_press);
    m_press.reset(); // what follows may ask the user, and handle messages meanwhile
    if (!camera() || press.target == LightTarget)
        return;
    if (press.mode == Zoom)
        return zoom(press);
    if (!press.moved && m_target == LightTarget) // nor does a click with a borrowed camera tool pick
        return;
    if (press.mode == Select || !press.moved)
        return select(press, alt, control);
    if (press.isRefused)
        return beep();
    if (press.changed)
        finishEdit(press, press.target == CameraTarget);
}

// The poses of the tracks take up the edit.
void ViewManipulator::finishEdit(const Press& press, bool ofCamera)
{
    SceneX& scene = *camera()->scene();
    if (!isProfileCamera(*camera()))
        getApp()->trackManager->checkEditAtPose(ofCamera, !ofCamera, false, nullptr, nullptr, true);
    if (press.isRecorded)
        forgetStepWithoutMove(scene);
}

void ViewManipulator::zoom(Press& press)
{
    if (isLocked(*camera()))
        return beep();
    if (!canZoom(*camera(), press.alt))
        return;
    recordCamera(press);
    zoomCamera(*camera(), shareOf(press.current) - Vec2{0.5, 0.5}, press.alt);
    finishEdit(press, true);
}

void ViewManipulator::select(const Press& press, bool alt, bool control)
{
    if (isProfileCamera(*camera())) // the scene isn't what this view shows
        return;
    const SelectionKeys keys{.shift = press.shift, .control = control, .alt = alt};
    if (!press.moved)
        return selectAtPixel(*camera(), m_viewport.right - m_viewport.left, m_viewport.bottom - m_viewport.top,
                             int(press.start.x) - m_viewport.left, int(press.start.y) - m_viewport.top, keys);
    // A band has some width, however it was drawn.
    const Vec2 size{press.current.x == press.start.x ? 1.0 : 0, press.current.y == press.start.y ? 1.0 : 0};
    selectInBand(*camera(), shareOf(press.start), shareOf(press.current + size), keys);
}

// ---- Arrow keys

static constexpr double radiansPerDegree = std::numbers::pi / 180;

void ViewManipulator::nudge(Direction direction, bool shift, bool isRepeat)
{
    if (m_press || m_mode == Zoom || m_mode == Select)
        return;
    double size = shift ? 10 : 1;
    if (m_mode == Tumble || m_mode == Roll)
        size = (shift ? 15 : 5) * (m_target == Members ? radiansPerDegree : 1);
    else if (m_mode == Scale)
        size = shift ? 0.1 : 0.01;
    static constexpr Vec2 ways[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
    const Vec2 way = ways[direction] * size;
    m_isRepeat = isRepeat;
    begin(0, 0, shift, false, false);
    drag(way.x, way.y, shift, false, false, true);
    m_isRepeat = false;
    end(false, false);
}

static const void* newestStep(SceneX& scene)
{
    UndoHistory& history = scene.undoHistory();
    return history.current ? history.level(history.current - 1).snapshot.get() : nullptr;
}

// The repeats of a held key belong to the step of its press, as long as that is the newest one.
bool ViewManipulator::recordUndo(const Array<SceneMember*>& members, bool sharesProfiles)
{
    SceneX& scene = *camera()->scene();
    if (m_isRepeat && m_keyStep.step && m_keyStep.step == newestStep(scene) && members.equals(m_keyStep.members))
        return false;
    recordUndoChange(members, sharesProfiles);
    m_keyStep = {newestStep(scene), members};
    return true;
}
