#include "panels/forces_panel.h"

#include "anim/anim_globals.h"
#include "core/feedback.h"
#include "document/app.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "scene/scene.h"
#include "timeline/forces_manager.h"
#include "timeline/track_manager.h"

#include <cmath>
#include <optional>

using namespace kit;

enum Id { WindPreset = 1, WindSpeed, DirectionPreset, Ball, Angle, Elevation, Gravity, Azimuth = Ball + nextField };

static constexpr int constantWind = 1;
static constexpr Choice windPresets[] = {
    {constantWind, "Use Wind Speed Slider"},
    {0, ""},
    {2, "Lazy - Variable"},
    {3, "Lazy - Steady"},
    {4, "Breezy - Variable"},
    {5, "Breezy - Steady"},
    {6, "Windy - Variable"},
    {7, "Windy - Steady"},
    {8, "Gusty - Variable"},
    {9, "Gusty - Steady"},
};

static constexpr struct {
    double elevation, azimuth; // of the ball
} directions[] = {{5, 95}, {5, 265}, {5, 5}, {5, 185}, {90, 185}, {-90, 185}};
static constexpr Choice directionPresets[] = {{1, "Left"}, {2, "Right"}, {3, "Forward"},
                                              {4, "Back"}, {5, "Up"},    {6, "Down"}};

static constexpr ControlRow force(int id, int y, const char* text, double low, double high, double start)
{
    return slider(id, 20, y, text, low, high, start).sized(150, 28).rounded(1);
}

static const ControlRow rows[] = {
    caption(5, 5, "Wind Speed").sized(100),
    menu(WindPreset, 20, 30, windPresets).sized(150, 16),
    force(WindSpeed, 55, "Wind Speed", 0, 20, 11),
    outline(15, 20, 160, 70),
    caption(5, 100, "Wind Direction").sized(100),
    menu(DirectionPreset, 20, 125, directionPresets, "Presets").sized(150, 16),
    {.kind = ControlRow::Direction, .id = Ball, .x = 70, .y = 145, .flags = ControlRow::TwoValues},
    force(Angle, 205, "Wind Dir Angle", -180, 180, 0),
    force(Elevation, 240, "Wind Dir Elevation", -90, 90, 0),
    outline(15, 115, 160, 165),
    caption(5, 285, "Gravity").sized(100),
    force(Gravity, 310, "Gravity", 0, 15, 9.8),
    outline(15, 300, 160, 50),
};

using Forces = VolmoForcesManager;

static void setAzimuth(Forces& forces, double azimuth)
{
    forces.windDirAngle = std::remainder(180 - azimuth, 360);
}

static const Setting<Forces> settings[] = {
    {WindSpeed, [](Forces& f) { return f.windSpeed; }, [](Forces& f, double speed) { f.windSpeed = speed; }},
    {Ball, [](Forces& f) { return f.windDirElevation; }, [](Forces& f, double e) { f.windDirElevation = e; }},
    {Azimuth, [](Forces& f) { return 180 - f.windDirAngle; }, setAzimuth},
    {Angle, [](Forces& f) { return -f.windDirAngle; }, [](Forces& f, double angle) { f.windDirAngle = -angle; }},
    {Elevation, [](Forces& f) { return f.windDirElevation; }, [](Forces& f, double e) { f.windDirElevation = e; }},
    {Gravity, [](Forces& f) { return f.gravity; }, [](Forces& f, double gravity) { f.gravity = gravity; }},
};

static Forces& manager()
{
    return *getApp()->forcesManager;
}

VolmoForcesPanel::VolmoForcesPanel(const qvRect& frame, qvWindow* parent) : TablePanel(frame, parent, "Forces", rows)
{
    update(0);
}

void VolmoForcesPanel::update(int)
{
    controls.show(WindPreset, manager().hasGusts() ? manager().currentWindSpeedPreset : constantWind);
    controls.enable(WindSpeed, !manager().hasGusts());
    controls.fill(manager(), settings);
}

void VolmoForcesPanel::onControl(const qvEvent& event)
{
    if (event.value == qvControl::HoverChanged)
        return;
    if (event.controlId == WindPreset) {
        const AnimGlobals* time = currentScene() ? currentScene()->animGlobals() : nullptr;
        manager().windGeneratorSeed = GetTickCount();
        manager().setWindSpeedPreset(int(event.value), time ? time->frameEnd() : 0,
                                     time ? time->framesPerSecond() : 30);
        return afterEdit(Edit::Done);
    }
    if (event.controlId == DirectionPreset) {
        const auto& direction = directions[event.value - 1];
        manager().windDirElevation = direction.elevation;
        setAzimuth(manager(), direction.azimuth);
        return afterEdit(Edit::Done);
    }
    afterEdit(controls.apply(event, settings, std::vector{&manager()}, [] {}));
}

// Flags move anew from their first frame. When that takes long, they wait for the end of a drag.
void VolmoForcesPanel::afterEdit(Edit edit)
{
    constexpr DWORD longTime = 100;
    if (edit == Edit::None)
        return;
    update(0);
    const bool isSlow = m_flagTime >= longTime;
    if (isSlow && edit == Edit::Live)
        return;
    const DWORD start = GetTickCount();
    std::optional<WaitCursor> cursor;
    if (isSlow)
        cursor.emplace(1);
    VolmoTrackManager& tracks = *getApp()->trackManager;
    tracks.setCurrentTime(tracks.currentFrame());
    updatePanel(PreviewPanel, 1);
    m_flagTime = GetTickCount() - start;
}
