// The timeline alone in a window, without its panel. Each object track holds a sphere.
#pragma once

#include "application.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "timeline/track_timeline.h"
#include "ui/tabbed_window.h"

#include <cstdio>
#include <string>

// "P0-9 T10-29": a pose and a transition. Needs the rows of a timeline.
inline VolmoTrackControl& makeTrack(const char* name, const char* segments, int type = AnimTrack::ObjectTrack)
{
    VolmoTrackManager& tracks = *getApp()->trackManager;
    Array<SceneMember*> objects;
    if (type == AnimTrack::ObjectTrack)
        objects.append(new ObjectP(currentScene(), "Sphere"));
    const AnimTrack* track = tracks.addTrack(name, objects, type, true, false, false);
    int i = 0;
    while (tracks.trackAt(i) != track)
        i++;
    VolmoTrackControl& row = *tracks.trackControlAt(i);
    char kind;
    for (int first, last, n; std::sscanf(segments, " %c%d-%d%n", &kind, &first, &last, &n) == 3; segments += n)
        tracks.insertSegment(&row, kind == 'P' ? PoseSegment : TransitionSegment, first, last, nullptr, false, false);
    return row;
}

inline std::string segmentsOf(const VolmoTrackControl& row)
{
    std::string out;
    for (const auto& s : row.track.segments)
        out += (s->segmentKind() == PoseSegment ? " P" : " T") + std::to_string(s->frameStart) + "-" +
               std::to_string(s->lastFrame());
    return out.empty() ? out : out.substr(1);
}

struct TimelineRows : TestApplication {
    TimelineRows()
    {
        window.create();
        window.show();
        timeline = std::make_unique<VolmoMultiTrackControl>(window.clientRect(), &window);
        tracks.multiTrack = timeline.get();
        scene().animGlobals()->setVisibleFrameEnd(400);
        timeline->ruler().setViewEnd(400);
    }
    ~TimelineRows() { tracks.multiTrack = nullptr; }

    VolmoTrackControl& addTrack(const char* name, const char* segments, int type = AnimTrack::ObjectTrack)
    {
        return makeTrack(name, segments, type);
    }
    static std::string text(const VolmoTrackControl& row) { return segmentsOf(row); }

    VolmoTrackManager& tracks = *app->trackManager;
    qvTabbedWindow window{{0, 0, 1016, 300}, nullptr, "Timeline", qvWindow::Popup | qvWindow::Hidden};
    std::unique_ptr<VolmoMultiTrackControl> timeline;
};
