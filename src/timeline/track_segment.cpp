#include "timeline/track_segment.h"

#include "core/feedback.h"
#include "document/panel_calls.h"
#include "platform/own.h"
#include "timeline/animation_colors.h"
#include "timeline/track_timeline.h"
#include "ui/device.h"

#include <algorithm>

VolmoTrackSegmentControl::VolmoTrackSegmentControl(VolmoTrackControl& row, AnimTrackSegment& segment)
    : qvControl({}, &row, "Segment", 0), row(row), segment(&segment)
{
    m_suppressReleaseNotify = true;
    create();
}

VolmoTrackSegmentControl::~VolmoTrackSegmentControl()
{
    row.timeline.forgetSegment(*this);
}

void VolmoTrackSegmentControl::setSelected(bool on)
{
    segment->selected = on;
    invalidate();
}

void VolmoTrackSegmentControl::setCurrent(bool on)
{
    segment->current = on;
    invalidate();
}

void VolmoTrackSegmentControl::editLabel()
{
    row.timeline.editLabel(*this);
}

// ---- Place

qvRect VolmoTrackSegmentControl::bar() const
{
    qvRect bar = row.frameSpanRect(segment->frameStart, segment->lastFrame());
    if (segment->segmentKind() == PoseSegment)
        bar.setWidth(std::max(bar.width(), 4));
    return bar;
}

void VolmoTrackSegmentControl::layOut()
{
    constexpr int margin = 20; // its ends are out of reach when they can't be seen
    qvRect frame = bar();
    const int right = row.clientRect().right() + margin;
    frame.setLeft(std::clamp(frame.left(), -margin, right));
    frame.setRight(std::clamp(frame.right(), -margin, right));
    if (!(frame == frameRect()))
        setFrame(frame);
}

bool VolmoTrackSegmentControl::containsPoint(const qvPoint& p) const
{
    return row.timeline.isTopmostAt(*this, p);
}

void VolmoTrackSegmentControl::bringToTop()
{
    SetWindowPos(handle(), HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

// ---- Look

static qvColor rgb(int red, int green, int blue)
{
    return {red * 257, green * 257, blue * 257};
}

static const qvColor& bodyColor(int trackType, bool isPose)
{
    switch (trackType) {
    case AnimTrack::CameraTrack:
        return isPose ? cameraPoseColor : cameraTransitionColor;
    case AnimTrack::LightTrack:
        return isPose ? lightPoseColor : lightTransitionColor;
    default:
        return isPose ? objectPoseColor : objectTransitionColor;
    }
}

int hatchPhase()
{
    return -int(GetTickCount() / 50 % 8); // the hatch repeats after 8 pixels
}

static void drawSelection(qvDevice& device, const qvRect& area, bool isCurrent)
{
    SetBkColor(device.dc(), isCurrent ? RGB(255, 0, 0) : RGB(0, 168, 47));
    SetBrushOrgEx(device.dc(), 0, hatchPhase(), nullptr);
    const HBRUSH hatch = CreateHatchBrush(HS_FDIAGONAL, RGB(255, 255, 255));
    const RECT r = area.toRECT();
    FrameRect(device.dc(), &r, hatch);
    DeleteObject(hatch);
    SetBrushOrgEx(device.dc(), 0, 0, nullptr);
}

// A circle with a stroke through it, in relief: nothing can be put here.
static void drawRefusal(qvDevice& device, const qvRect& area, bool isPose)
{
    const auto draw = [&](int x, int y, const qvColor& color, int stroke) {
        qvPen pen(2, color);
        pen.select(device);
        const HGDIOBJ brush = SelectObject(device.dc(), GetStockObject(NULL_BRUSH));
        Ellipse(device.dc(), x - 5, y - 4, x + 5, y + 6);
        SelectObject(device.dc(), brush);
        device.moveTo(x - 3, y + stroke);
        device.lineTo(x + 2, y + stroke - 7);
    };
    const auto grey = [](int n) { return rgb(n, n, n); };
    draw(area.centerX(), area.centerY(), grey(isPose ? 119 : 153), 5);
    draw(area.centerX() - 1, area.centerY() - 1, grey(isPose ? 187 : 119), 4);
}

// As much of the label as there is room for
static void drawLabel(qvDevice& device, const char* label, const qvRect& bar)
{
    const qvRect area(bar.left() + 8, bar.top() + 3, bar.right() - 5, bar.bottom());
    if (!*label || area.width() <= 0)
        return;
    qvFont font(qvFont::Small);
    font.select(device);
    std::string text = label;
    const auto fits = [&](const std::string& text) { return device.textWidth(text.c_str()) <= area.width(); };
    if (!fits(text)) {
        size_t shown = 0;
        for (size_t step = 128; step; step /= 2)
            if (shown + step < text.size() && fits(text.substr(0, shown + step) + "..."))
                shown += step;
        text = text.substr(0, shown) + "...";
        if (!fits(text))
            return;
    }
    device.drawTextTransparent(text.c_str(), area);
}

void VolmoTrackSegmentControl::drawSegment(qvDevice& device, const qvRect& bar) const
{
    const bool isPose = segment->segmentKind() == PoseSegment;
    const int l = bar.left(), t = bar.top(), r = bar.right(), b = bar.bottom();
    device.fillRect(bar, bodyColor(row.track.trackType, isPose));
    const qvColor light = isPose ? rgb(202, 214, 236) : rgb(213, 220, 236);
    const qvColor dark = isPose ? rgb(63, 74, 95) : rgb(118, 125, 143);
    device.fillRect({l, t, r, t + 2}, light);
    device.fillRect({l, t, l + 1, b}, light);
    device.fillRect({r - 1, t, r, b}, dark);
    device.fillRect({l + 1, b - 2, r, b}, dark);
    if (copying && copying->blocked)
        drawRefusal(device, bar, isPose);
    if (isSelected())
        drawSelection(device, bar, isCurrent());
    drawLabel(device, segment->description, bar);
}

void VolmoTrackSegmentControl::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    qvRect area = bar();
    area.offset(-frameRect().left(), -frameRect().top());
    drawSegment(image, area);
    image.copyTo(screen);
}

// ---- Mouse

VolmoTrackManager::DragMode VolmoTrackSegmentControl::modeAt(int x) const
{
    const qvRect bar = this->bar();
    const int edge = bar.width() < 15 ? bar.width() / 3 : 5;
    if (x < bar.left() + edge)
        return VolmoTrackManager::DragStart;
    return x >= bar.right() - edge ? VolmoTrackManager::DragEnd : VolmoTrackManager::DragBody;
}

static void showCursor(bool isEdge)
{
    SetCursor(isEdge ? LoadCursor(plat::thisModule(), 217) : LoadCursor(nullptr, IDC_ARROW));
}

bool VolmoTrackSegmentControl::onMouseDown(qvEvent& event)
{
    if (row.track.lock != 1) {
        beep();
        return false;
    }
    if (event.control) {
        tracks().selectTrackRows(&row, event.shift);
        tracks().selectObjectsOfSelectedTracks(nullptr);
        updatePanel(AnimationControlPanel);
        return false;
    }
    const WindowWatch watch(*this);
    row.timeline.closeEditors(); // may ask
    if (!watch)
        return false;
    bringToTop();
    m_pressX = mapPointTo(event.point, row).x();
    m_shift = event.shift;
    m_alt = event.alt;
    m_dragging = true;
    tracks().beginMultiRowDrag(*this, modeAt(m_pressX), m_shift, m_alt);
    return qvControl::onMouseDown(event);
}

bool VolmoTrackSegmentControl::onMouseMove(qvEvent& event)
{
    qvControl::onMouseMove(event);
    const int x = mapPointTo(event.point, row).x();
    if (!m_dragging || !isMouseDown())
        showCursor(isPointerInside() && !row.isLocked() && modeAt(x) != VolmoTrackManager::DragBody);
    else
        tracks().continueMultiRowDrag(x - m_pressX, event.shift);
    return false;
}

bool VolmoTrackSegmentControl::onMouseUp(qvEvent& event)
{
    const WindowWatch watch(*this);
    const int x = mapPointTo(event.point, row).x();
    qvControl::onMouseUp(event);
    if (!std::exchange(m_dragging, false) || tracks().endMultiRowDrag() || !watch)
        return false;
    m_alt ? addPoseAt(x) : click(m_shift);
    return false;
}

// With Shift, what was selected is taken out.
void VolmoTrackSegmentControl::click(bool shift)
{
    const int start = segment->frameStart;
    tracks().updateSegmentSelection(this, !(isSelected() && shift), shift, true);
    if (isSelected() && isCurrent())
        showTimelineFrame(start);
}

void VolmoTrackSegmentControl::addPoseAt(int x)
{
    const bool hasRoom = segment->segmentKind() == TransitionSegment && segment->length > 2;
    const int frame = row.timeline.frameNear(x);
    click(m_shift); // which moves the time marker
    showTimelineFrame(frame);
    if (!hasRoom)
        return beep();
    tracks().selectTrackRows(&row, false);
    tracks().recordUndo();
    sendPanelCommand(TimelinePanel, TimelineAddPose, PoseInUndoStep); // this control may be gone after that
}

bool VolmoTrackSegmentControl::onDoubleClick(qvEvent&)
{
    if (row.track.lock != 1) {
        beep();
        return false;
    }
    tracks().deselectAllSegments(nullptr);
    updatePanel(AnimationControlPanel);
    editLabel();
    return false;
}
