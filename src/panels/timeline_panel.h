// The timeline and, above it, what plays it, its frame range, and the menus for tracks and their presets.
//
// The ruler and the scene's AnimGlobals hold the same frames: showTimes() brings them from the scene to the ruler,
// frameChanged() from the ruler to the scene. All changes of the current frame end there: it shows the scene at it.
#pragma once

#include "document/panel_calls.h"
#include "panels/panel_kit.h"
#include "panels/playback.h"
#include "panels/track_presets.h"
#include "timeline/track_timeline.h"

#include <optional>

class VolmoAnimTimelinePanel : public TablePanel
{
public:
    VolmoAnimTimelinePanel(const qvRect& frame, qvWindow* parent);
    ~VolmoAnimTimelinePanel() override;

    using TablePanel::refresh;
    void refresh(int) override { showTimes(); }
    void update(int kind) override; // and shows the scene at the current frame
    void onSize() override;

    void setCurrentFrame(int frame);
    void goToCurrentSegmentStart();

    // ---- Playback
    PlaybackMode playbackMode() const { return m_standsStill ? NotPlaying : m_mode; }
    void play(PlaybackMode mode); // the present one: stops
    void stopPlayback();
    void beginInteraction() { m_standsStill = true; }
    void endInteraction() { m_standsStill = false; }

    // ---- Keys (timeline_keys.cpp)
    static bool takesKey(const qvEvent& event);
    void pressKey(const qvEvent& event);                     // one of those
    void releaseKey(const qvEvent& event, DWORD longestTap); // the space bar, after a tap, plays or stops
    void endSpaceTap() { m_spacePressed.reset(); }
    bool onKeyDown(qvEvent& event) override;
    bool onKeyUp(qvEvent& event) override;

private:
    void onControl(const qvEvent& event) override;
    void showTimes();
    void showTexts();
    void frameChanged();
    void storeView();
    void typeTime();
    void typeStart();
    void fitView(bool wholeRange);
    void scroll(const qvEvent& event);
    void toggleLoop(int id, int other);
    void step(int direction, bool far);
    void goToStart(bool ofWorkRange);
    void selectNeighbour(bool before, bool extend);

    PlayedRange playedRange() const;
    void startClock();
    void tick();
    void showPlayButtons();

    TrackPresets m_presets[2] = {TrackPresets(false), TrackPresets(true)};
    VolmoMultiTrackControl m_timeline;

    PlaybackMode m_mode = NotPlaying;
    bool m_standsStill = false; // the user holds a control for the current segment
    DWORD m_startTime = 0;      // when the start frame was shown
    int m_startFrame = 0;
    int m_shownFrame = 0; // by the last tick: another one means that the user has moved the marker
    std::optional<DWORD> m_spacePressed;
};
