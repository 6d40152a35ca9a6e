#include "timeline/track_row.h"

#include "anim/anim_globals.h"
#include "core/feedback.h"
#include "document/app.h"
#include "document/panel_calls.h"
#include "scene/scene.h"
#include "timeline/track_timeline.h"
#include "ui/device.h"

#include <algorithm>

VolmoTrackControl::VolmoTrackControl(const qvRect& frame, VolmoMultiTrackControl& timeline, AnimTrack& track)
    : qvControl(frame, &timeline, track.name(), 1), timeline(timeline), track(track)
{
    m_suppressReleaseNotify = true;
    create();
    updateSegmentControls();
}

void VolmoTrackControl::setSelected(bool on)
{
    track.selected = on;
    if (!on)
        selectSegment(nullptr, false, false);
}

// ---- Segments

VolmoTrackSegmentControl* VolmoTrackControl::segmentControl(int i) const
{
    return i >= 0 && i < segmentControlCount() ? m_segments[i].get() : nullptr;
}

int VolmoTrackControl::indexOfSegmentControl(const VolmoTrackSegmentControl& control) const
{
    for (int i = 0; i < segmentControlCount(); i++)
        if (m_segments[i].get() == &control)
            return i;
    return -1;
}

int VolmoTrackControl::firstSelectedSegment() const
{
    for (int i = 0; i < segmentControlCount(); i++)
        if (m_segments[i]->isSelected())
            return i;
    return -1;
}

int VolmoTrackControl::lastSelectedSegment() const
{
    for (int i = segmentControlCount() - 1; i >= 0; i--)
        if (m_segments[i]->isSelected())
            return i;
    return -1;
}

void VolmoTrackControl::selectSegment(VolmoTrackSegmentControl* control, bool select, bool extend)
{
    if (!control && select)
        return;
    int first = firstSelectedSegment(), last = lastSelectedSegment();
    if (!extend || !select || !control)
        for (const auto& segment : m_segments)
            segment->setSelected(false);
    if (!control)
        return;
    if (!extend)
        return control->setSelected(select);

    const int i = std::max(indexOfSegmentControl(*control), 0);
    if (first < 0)
        first = last = i;
    if (select) {
        first = std::min(first, i);
        last = std::max(last, i);
    } else if (i == first) {
        first++;
    } else {
        last = i - 1;
    }
    for (int k = first; k <= last; k++)
        m_segments[k]->setSelected(true);
}

void VolmoTrackControl::updateSegmentControls()
{
    auto& segments = track.segments;
    std::stable_sort(segments.begin(), segments.end(), [](const auto& a, const auto& b) {
        return a->frameStart != b->frameStart ? a->frameStart < b->frameStart : a->length < b->length;
    });
    std::vector<std::unique_ptr<VolmoTrackSegmentControl>> old;
    old.swap(m_segments);
    for (const auto& segment : segments) {
        const auto present = std::find_if(
            old.begin(), old.end(), [&](const auto& control) { return control && control->segment == segment.get(); });
        m_segments.push_back(present != old.end() ? std::move(*present)
                                                  : std::make_unique<VolmoTrackSegmentControl>(*this, *segment));
    }
    old.clear();
    layoutSegmentControls();
    for (const auto& segment : m_segments) // narrow ones lie over their neighbours
        if (segment->segment->segmentKind() == PoseSegment && segment->bar().width() <= 4)
            segment->bringToTop();
}

// ---- Frames and pixels

qvRect VolmoTrackControl::frameSpanRect(int first, int last) const
{
    const AnimGlobals& time = *track.scene()->animGlobals();
    const double start = time.visibleFrameStart(), frames = std::max(time.visibleFrameEnd() - start, 1.0);
    const auto place = [&](double frame) {
        return int(std::clamp((clientRect().width() - 2) * (frame - start) / frames, -1e9, 1e9));
    };
    return {place(first) + 1, 1, place(last + 1.0) + 1, clientRect().height() - 1};
}

int VolmoTrackControl::frameAtX(int x) const
{
    const AnimGlobals& time = *track.scene()->animGlobals();
    const double start = time.visibleFrameStart(), frames = std::max(time.visibleFrameEnd() - start, 1.0);
    return int(std::clamp((x - 2) * frames / std::max(clientRect().width() - 4, 1) + start + 0.5, -1e9, 1e9));
}

void VolmoTrackControl::layoutSegmentControls()
{
    for (const auto& segment : m_segments)
        segment->layOut();
}

bool VolmoTrackControl::containsPoint(const qvPoint& p) const
{
    return timeline.isTopmostAt(*this, p);
}

void VolmoTrackControl::setFrame(const qvRect& frame)
{
    const bool resized = frame.width() != frameRect().width();
    qvControl::setFrame(frame);
    if (resized)
        layoutSegmentControls();
}

// ---- Look

void VolmoTrackControl::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    paintBackground(image);
    const auto grey = [](int n) { return qvColor(n * 257, n * 257, n * 257); };
    const qvRect area = clientRect();
    qvRect inside = area;
    inside.inset(1, 1);
    if (isSelected())
        image.fillRect(inside, grey(187));
    else
        image.frameRect(inside, grey(180));
    image.frameRect(area, qvColor(6));
    const int l = area.left(), t = area.top(), r = area.right(), b = area.bottom();
    image.drawLines({{l + 2, b - 2}, {r - 2, b - 2}, {r - 2, t + 1}}, qvColor(10));
    image.drawLines({{l + 1, b - 2}, {l + 1, t + 1}, {r - 2, t + 1}}, grey(119));
    for (const auto& segment : m_segments)
        if (const auto copying = segment->copying; copying && copying->last >= copying->first) {
            segment->copying.reset(); // no mark where it came from
            segment->drawSegment(image, frameSpanRect(copying->first, copying->last));
            segment->copying = copying;
        }
    image.copyTo(screen);
}

void VolmoTrackControl::onIdle()
{
    const int phase = hatchPhase();
    if (std::exchange(m_shownHatch, phase) == phase)
        return;
    for (const auto& segment : m_segments)
        if (segment->isSelected())
            segment->refresh();
}

// ---- Mouse

bool VolmoTrackControl::onMouseDown(qvEvent& event)
{
    if (isLocked()) {
        beep();
        return false;
    }
    VolmoTrackManager& tracks = *getApp()->trackManager;
    if (!event.shift)
        selectSegment(nullptr, false, false);
    tracks.selectTrackRows(this, event.shift);
    if (event.control)
        tracks.selectObjectsOfSelectedTracks(nullptr);
    updatePanel(AnimationControlPanel);
    updatePanel(PreviewPanel, 1);
    tracks.refreshTracks(nullptr);
    return false;
}

bool VolmoTrackControl::onDoubleClick(qvEvent& event)
{
    if (isLocked()) {
        beep();
        return false;
    }
    getApp()->trackManager->selectTrackRows(this, false);
    showTimelineFrame(timeline.frameNear(event.point.x()));
    sendPanelCommand(TimelinePanel, TimelineAddPose, PoseWithUndo);
    return false;
}
