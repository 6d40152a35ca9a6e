#include "panels/timeline_panel.h"

#include "anim/anim_globals.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "panels/time_fields.h"
#include "panels/timeline_commands.h"
#include "render/scene_renderer.h"
#include "scene/scene.h"
#include "timeline/animation_colors.h"

#include <algorithm>

using namespace kit;

enum Id {
    ZoomIn = 10013,
    ZoomOut = 10014,
    Fit = 10015,
    Ruler = 10016,
    ScrollAcross = 10018,
    TrackCommands = 10028,
    ShowPaths = 10041,
    AddPose = TimelineAddPose,
    SetStart = 10051,
    ReverseArch = 10052,
    ConvertTrack = 10070,
    TimeTyped = 10075,
    Start = 10076,
    Duration = 10077,
    GoToStart = 10078,
    StepBack = 10079,
    PlayAll = TimelinePlayAll,
    StepForward = 10081,
    GoToEnd = 10082,
    Loop = 10083,
    LoopWithPause = 10084,
    PlayWorkRange = TimelinePlayWorkRange,
    ObjectAnimations = 10260,
    TryObjectAnimation = 10261,
    CameraAnimations = 10262,
    TryCameraAnimation = 10263,
    StartCaption = 1,
    DurationCaption = 2
};

static constexpr int dotsAndLines = 3, noPaths = 4; // motion paths in the 3D preview
static constexpr UINT_PTR playbackTimer = 1;
static constexpr int headerHeight = 68, leastWidth = 975, leastHeight = 143;

static constexpr ControlRow transport(int id, int x, int picture, int pressedPicture)
{
    return pictureButton(id, x, 37, picture, pressedPicture).sized(36, 22);
}

static const ControlRow rows[] = {
    menu(TrackCommands, 10, 39, {}, "Track Commands").sized(130, 17),
    menu(ObjectAnimations, 200, 7, {}, "Object Animations").sized(160, 25),
    button(TryObjectAnimation, 370, 7, "TRY").sized(35, 25).on(presetTryColor),
    menu(CameraAnimations, 429, 7, {}, "Camera Animations").sized(160, 25),
    button(TryCameraAnimation, 599, 7, "TRY").sized(35, 25).on(presetTryColor),
    transport(GoToStart, 200, 1029, 1030),
    transport(StepBack, 236, 1039, 1065),
    transport(PlayWorkRange, 272, 1040, 1041),
    transport(PlayAll, 308, 1042, 1031),
    transport(StepForward, 344, 1032, 1033),
    transport(GoToEnd, 380, 1034, 1035),
    transport(Loop, 429, 1036, 1037),
    transport(LoopWithPause, 465, 1050, 1043),
    transport(ShowPaths, 514, 1200, 1199),
    caption(0, 38, "Start").named(StartCaption),
    field(Start, 0, 37).sized(60, 17),
    caption(0, 38, "Duration").named(DurationCaption),
    field(Duration, 0, 37).sized(60, 17),
};
static constexpr struct {
    int id, fromRight;
} rightAligned[] = {{StartCaption, 320}, {Start, 290}, {DurationCaption, 218}, {Duration, 174}};

static AnimGlobals& times()
{
    return *currentScene()->animGlobals();
}

VolmoAnimTimelinePanel::VolmoAnimTimelinePanel(const qvRect& frame, qvWindow* parent)
    : TablePanel(frame, parent, "AnimWin", rows), m_timeline({0, headerHeight, leastWidth, leastHeight}, this)
{
    controls.find<qvMenu>(TrackCommands)->setFiller(fillTrackMenu);
    controls.find<qvMenu>(ObjectAnimations)->setFiller([this](qvMenu& menu) { m_presets[0].fillMenu(menu); });
    controls.find<qvMenu>(CameraAnimations)->setFiller([this](qvMenu& menu) { m_presets[1].fillMenu(menu); });
    controls.enable(Duration, false);
    controls.show(Loop, true);
    onSize();
    tracks().multiTrack = &m_timeline;
    showTimes();
}

VolmoAnimTimelinePanel::~VolmoAnimTimelinePanel()
{
    KillTimer(handle(), playbackTimer);
    if (getApp() && getApp()->trackManager)
        tracks().multiTrack = nullptr;
}

void VolmoAnimTimelinePanel::onSize()
{
    const int width = std::max(clientRect().width(), leastWidth), height = std::max(clientRect().height(), leastHeight);
    for (const auto& [id, fromRight] : rightAligned)
        controls.find(id)->moveTo(width - fromRight, controls.find(id)->frameRect().top());
    m_timeline.setFrame({0, headerHeight, clientRect().width(), height});
}

// ---- What the scene says

void VolmoAnimTimelinePanel::showTexts()
{
    const AnimGlobals& time = times();
    showFrames(m_timeline.timeField(), m_timeline.ruler().currentFrame());
    showFrames(*controls.find<qvEditField>(Start), time.frameStart());
    showFrames(*controls.find<qvEditField>(Duration), time.frameEnd() - time.frameStart());
}

// The range comes first, since it cuts off the others, and the current frame last.
void VolmoAnimTimelinePanel::showTimes()
{
    if (!currentScene())
        return;
    const AnimGlobals& time = times();
    qvTimeline& ruler = m_timeline.ruler();
    if (ruler.showsFrameNumbers() != time.displayAsFrames())
        ruler.setShowsFrameNumbers(time.displayAsFrames());
    if (ruler.frameRate() != time.framesPerSecond())
        ruler.setFrameRate(time.framesPerSecond());
    const struct {
        int (qvTimeline::*get)() const;
        void (qvTimeline::*set)(int);
        int frame;
    } frames[] = {
        {&qvTimeline::rangeStart, &qvTimeline::setRangeStart, time.frameStart()},
        {&qvTimeline::rangeEnd, &qvTimeline::setRangeEnd, time.frameEnd()},
        {&qvTimeline::viewStart, &qvTimeline::setViewStart, time.visibleFrameStart()},
        {&qvTimeline::viewEnd, &qvTimeline::setViewEnd, time.visibleFrameEnd()},
        {&qvTimeline::inPoint, &qvTimeline::setInPoint, time.workFrameStart()},
        {&qvTimeline::outPoint, &qvTimeline::setOutPoint, time.workFrameEnd()},
        {&qvTimeline::currentFrame, &qvTimeline::setCurrentFrame, int(time.currFrame())},
    };
    for (const auto& [get, set, frame] : frames) // each setter draws
        if ((ruler.*get)() != frame)
            (ruler.*set)(frame);
    showTexts();
    controls.show(ShowPaths, sceneRenderer().current.displayPathType != noPaths);
    m_timeline.layoutSegments();
    m_timeline.updateScrollbars();
}

void VolmoAnimTimelinePanel::update(int)
{
    showTimes();
    frameChanged();
}

// ---- What the user changes

void VolmoAnimTimelinePanel::setCurrentFrame(int frame)
{
    m_timeline.ruler().setCurrentFrame(frame);
    frameChanged();
}

void VolmoAnimTimelinePanel::frameChanged()
{
    if (!currentScene())
        return;
    const qvTimeline& ruler = m_timeline.ruler();
    tracks().setCurrentTime(ruler.currentFrame());
    AnimGlobals& time = times();
    if (time.workFrameStart() != ruler.inPoint())
        time.setWorkFrameStart(ruler.inPoint());
    if (time.workFrameEnd() != ruler.outPoint())
        time.setWorkFrameEnd(ruler.outPoint());
    storeView();
    showTexts();
    updatePanel(PreviewPanel, 1);
    if (panelOpen(PreviewPanel))
        alignLightView();
}

void VolmoAnimTimelinePanel::storeView()
{
    const qvTimeline& ruler = m_timeline.ruler();
    AnimGlobals& time = times();
    if (time.visibleFrameStart() == ruler.viewStart() && time.visibleFrameEnd() == ruler.viewEnd())
        return;
    time.setVisibleFrameStart(ruler.viewStart());
    time.setVisibleFrameEnd(ruler.viewEnd());
    m_timeline.layoutSegments();
    m_timeline.updateScrollbars();
}

void VolmoAnimTimelinePanel::goToCurrentSegmentStart()
{
    if (const VolmoTrackSegmentControl* segment = tracks().currentSelectedSegmentControl())
        setCurrentFrame(segment->segment->frameStart);
}

void VolmoAnimTimelinePanel::typeTime()
{
    if (const auto frame = typedFrames(m_timeline.timeField()))
        setCurrentFrame(*frame);
    showTexts();
}

// The range moves, and what lies outside of it then is no work range.
void VolmoAnimTimelinePanel::typeStart()
{
    AnimGlobals& time = times();
    const int length = time.frameEnd() - time.frameStart();
    const int start = std::min(typedFrames(*controls.find<qvEditField>(Start)).value_or(time.frameStart()),
                               VolmoTrackManager::frameLimit - length);
    if (start != time.frameStart()) {
        recordUndoChangeOne(&time, true);
        time.setFrameStart(start);
        time.setFrameEnd(start + length);
        time.setWorkFrameStart(std::clamp(time.workFrameStart(), start, start + length));
        time.setWorkFrameEnd(std::min(time.workFrameEnd(), start + length));
        if (time.workFrameEnd() <= time.workFrameStart())
            time.setWorkFrameEnd(start + length);
    }
    showTimes();
}

void VolmoAnimTimelinePanel::fitView(bool wholeRange)
{
    int first = -1, last = -1;
    if (!wholeRange)
        tracks().segmentFrameSpan(first, last);
    m_timeline.ruler().setView(first, last + 1);
    frameChanged(); // it has moved into the view
}

// The bar leads two seconds past the last frame in which something happens.
void VolmoAnimTimelinePanel::scroll(const qvEvent& event)
{
    const AnimGlobals& time = times();
    const int start = time.visibleFrameStart(), length = std::max(time.visibleFrameEnd() - start, 0);
    int wanted = start;
    switch (event.type) {
    case qvEvent::LineDown:
        wanted++;
        break;
    case qvEvent::LineUp:
        wanted--;
        break;
    case qvEvent::PageDown:
        wanted += length;
        break;
    case qvEvent::PageUp:
        wanted -= length;
        break;
    case qvEvent::ThumbPosition:
        wanted = int(event.value);
        break;
    }
    const int end = int(2 * time.framesPerSecond() + tracks().lastAnimatedFrame() + 0.5);
    wanted = std::clamp(wanted, 0, std::max(end - length, start));
    m_timeline.ruler().setViewStart(wanted);
    m_timeline.ruler().setViewEnd(wanted + length);
    storeView();
}

void VolmoAnimTimelinePanel::onControl(const qvEvent& event)
{
    if (!currentScene())
        return;
    qvTimeline& ruler = m_timeline.ruler();
    switch (event.controlId) {
    case Ruler:
        return frameChanged();
    case TimeTyped:
        return typeTime();
    case Start:
        return typeStart();
    case ZoomIn:
        ruler.zoomIn();
        return storeView();
    case ZoomOut:
        ruler.zoomOut();
        return storeView();
    case Fit:
        return fitView(event.shift);
    case ScrollAcross:
        return scroll(event);

    case GoToStart:
        return setCurrentFrame(ruler.rangeStart());
    case StepBack:
        return setCurrentFrame(std::max(ruler.currentFrame() - 1, 0));
    case StepForward:
        return setCurrentFrame(ruler.currentFrame() + 1);
    case GoToEnd:
        return setCurrentFrame(ruler.rangeEnd());
    case PlayAll:
        return play(PlayingAll);
    case PlayWorkRange:
        return play(PlayingWorkRange);
    case Loop:
        return toggleLoop(Loop, LoopWithPause);
    case LoopWithPause:
        return toggleLoop(LoopWithPause, Loop);
    case ShowPaths:
        controls.show(ShowPaths, !controls.value(ShowPaths));
        sceneRenderer().current.displayPathType = controls.value(ShowPaths) ? dotsAndLines : noPaths;
        return updatePanel(PreviewPanel, 1);

    case TrackCommands:
        return chooseTrackCommand(int(event.value));
    case ObjectAnimations:
        return m_presets[0].chooseItem(int(event.value));
    case CameraAnimations:
        return m_presets[1].chooseItem(int(event.value));
    case TryObjectAnimation:
        return m_presets[0].tryNext(event.alt);
    case TryCameraAnimation:
        return m_presets[1].tryNext(event.alt);
    case AddPose:
        return addPose(tracks().trackControlAt(tracks().firstSelectedRowIndex(true)),
                       event.value == PoseWithUndo     ? NewPose::WithUndo
                       : event.value == PoseInUndoStep ? NewPose::Recorded
                                                       : NewPose::Quiet);
    case SetStart:
        return setStartingPositions();
    case ReverseArch:
        return reverseArchDirection();
    case ConvertTrack:
        return convertSelectedTrack();
    }
}

// ---- Playback

void VolmoAnimTimelinePanel::toggleLoop(int id, int other)
{
    controls.show(id, !controls.value(id));
    if (controls.value(id))
        controls.show(other, false);
}

void VolmoAnimTimelinePanel::showPlayButtons()
{
    const struct {
        PlaybackMode mode;
        int id, play, playPressed, stop, stopPressed;
    } buttons[] = {{PlayingAll, PlayAll, 1042, 1031, 1053, 1054},
                   {PlayingWorkRange, PlayWorkRange, 1040, 1041, 1060, 1061}};
    for (const auto& b : buttons) {
        auto& button = *controls.find<qvPictureButton>(b.id);
        button.setNormalPicture(m_mode == b.mode ? b.stop : b.play);
        button.setPressedPicture(m_mode == b.mode ? b.stopPressed : b.playPressed);
    }
}

PlayedRange VolmoAnimTimelinePanel::playedRange() const
{
    const AnimGlobals& time = times();
    if (m_mode == PlayingWorkRange)
        return {time.workFrameStart(), time.workFrameEnd()};
    return {time.frameStart(), time.frameEnd()};
}

void VolmoAnimTimelinePanel::play(PlaybackMode mode)
{
    const bool isStop = m_mode == mode;
    stopPlayback();
    if (isStop || !currentScene())
        return;
    m_mode = mode;
    showPlayButtons();
    startClock();
    SetTimer(handle(), playbackTimer, 33, [](HWND window, UINT, UINT_PTR, DWORD) {
        runHandler([&] {
            auto& panel = static_cast<VolmoAnimTimelinePanel&>(*qvWindow::of(window));
            try {
                panel.tick();
            } catch (...) { // else each tick would report it
                panel.stopPlayback();
                throw;
            }
        });
    });
    tick();
}

void VolmoAnimTimelinePanel::stopPlayback()
{
    if (m_mode == NotPlaying)
        return;
    m_mode = NotPlaying;
    KillTimer(handle(), playbackTimer);
    showPlayButtons();
    updatePanel(PreviewPanel, 1); // with the motion paths
}

void VolmoAnimTimelinePanel::startClock()
{
    m_startTime = GetTickCount();
    m_startFrame = m_shownFrame = m_timeline.ruler().currentFrame();
}

// While a dialog is open, half a scene may be loaded.
void VolmoAnimTimelinePanel::tick()
{
    const bool standsStill = m_standsStill || !currentScene() || !IsWindowEnabled(topLevel()->handle());
    const int current = m_timeline.ruler().currentFrame();
    if (standsStill || current != m_shownFrame)
        startClock();
    if (standsStill)
        return;
    const AtEnd atEnd = controls.value(Loop)            ? AtEnd::Loops
                        : controls.value(LoopWithPause) ? AtEnd::Pauses
                                                        : AtEnd::Stops;
    const PlayedFrame next =
        playedFrame(GetTickCount() - m_startTime, m_startFrame, times().framesPerSecond(), playedRange(), atEnd);
    if (next.state == PlayedFrame::StartsAnew) {
        m_startTime = GetTickCount();
        m_startFrame = next.frame;
    }
    m_shownFrame = next.frame;
    if (next.frame != current)
        setCurrentFrame(next.frame);
    if (next.state == PlayedFrame::Ends)
        stopPlayback();
}
