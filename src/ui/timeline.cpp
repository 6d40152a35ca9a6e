#include "ui/timeline.h"

#include "ui/device.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

static const int longestView = 10'000'000; // frames

static int toInt(double v)
{
    return int(std::clamp(v, -1e9, 1e9));
}

static int limited(int v, int low, int high)
{
    return std::max(std::min(v, high), low); // the limits may stand the wrong way round
}

static double validRate(double frameRate)
{
    return frameRate > 0 ? frameRate : 30;
}

std::string timecodeText(int frame, double frameRate, bool withHours)
{
    const double rate = validRate(frameRate);
    const int total = toInt(frame / rate), frames = toInt(frame - total * rate);
    const int hours = total / 3600, minutes = total / 60 % 60, seconds = total % 60;
    char text[64];
    if (withHours || hours)
        snprintf(text, sizeof text, "%d:%02d:%02d:%02d", hours, minutes, seconds, frames);
    else if (minutes)
        snprintf(text, sizeof text, "%02d:%02d:%02d", minutes, seconds, frames);
    else
        snprintf(text, sizeof text, "%02d:%02d", seconds, frames);
    return text;
}

qvTimeline::qvTimeline(const char* title, const qvRect& frame, qvWindow* parent, int id, int currentFrame,
                       int rangeStart, int rangeEnd, int inPoint, int outPoint, int viewStart, int viewEnd,
                       bool showsFrameNumbers, double frameRate, bool clampToRange)
    : qvControl(frame, parent, title, id), m_currentFrame(currentFrame), m_rangeStart(rangeStart), m_rangeEnd(rangeEnd),
      m_inPoint(inPoint), m_outPoint(outPoint), m_viewStart(viewStart), m_viewEnd(viewEnd), m_frameRate(frameRate),
      m_showsFrameNumbers(showsFrameNumbers), m_clamps(clampToRange)
{
    create();
}

// ---- Frames

void qvTimeline::setCurrentFrame(int frame)
{
    const int before = std::exchange(m_currentFrame, m_clamps ? limited(frame, m_rangeStart, m_rangeEnd) : frame);
    const bool leavesView = m_clamps && !isInView(m_currentFrame);
    if (leavesView)
        fitView(m_currentFrame, viewFrames());
    if (leavesView || m_currentFrame != before)
        redrawControl();
}

void qvTimeline::setRangeStart(int frame)
{
    const int frames = viewFrames();
    m_rangeStart = frame;
    m_inPoint = std::max(m_inPoint, frame);
    m_outPoint = std::max(m_outPoint, m_inPoint);
    m_currentFrame = std::max(m_currentFrame, frame);
    m_viewStart = std::max(m_viewStart, frame);
    m_viewEnd = std::min(m_rangeEnd, m_viewStart + frames);
    redrawControl();
}

void qvTimeline::setRangeEnd(int frame)
{
    m_rangeEnd = frame;
    m_outPoint = std::min(m_outPoint, frame);
    m_inPoint = std::min(m_inPoint, m_outPoint);
    m_currentFrame = std::min(m_currentFrame, frame);
    m_viewEnd = std::min(std::max(m_viewEnd, m_viewStart + 5), frame);
    redrawControl();
}

void qvTimeline::setInPoint(int frame)
{
    m_inPoint = std::max(frame, m_rangeStart);
    redrawControl();
}

void qvTimeline::setOutPoint(int frame)
{
    m_outPoint = std::min(frame, m_rangeEnd);
    redrawControl();
}

// ---- View

void qvTimeline::setViewStart(int frame)
{
    m_viewStart = frame;
    redrawControl();
}

void qvTimeline::setViewEnd(int frame)
{
    m_viewEnd = frame;
    redrawControl();
}

void qvTimeline::setView(int start, int end)
{
    m_viewStart = start == -1 ? m_rangeStart : start;
    m_viewEnd = start == -1 ? m_rangeEnd : end;
    m_currentFrame = limited(m_currentFrame, m_viewStart, m_viewEnd);
    redrawControl();
}

void qvTimeline::fitView(int start, int frames)
{
    if (m_clamps) {
        frames = std::min(frames, m_rangeEnd - m_rangeStart);
        start = limited(start, m_rangeStart, m_rangeEnd - frames);
    }
    m_viewStart = m_clamps ? start : std::max(start, 0);
    m_viewEnd = start + frames;
}

void qvTimeline::zoomIn(int frame)
{
    const int frames = viewFrames(), f = frame == -1 ? m_currentFrame : frame;
    if (frames <= 10)
        return;
    fitView(isInView(f) ? f - (f - m_viewStart) / 2 : f - frames / 4, frames / 2);
    redrawControl();
}

void qvTimeline::zoomOut(int frame)
{
    const int frames = viewFrames(), f = frame == -1 ? m_currentFrame : frame;
    if (frames > longestView / 2)
        return;
    fitView(isInView(f) ? f - (f - m_viewStart) * 2 : f - frames, frames * 2);
    redrawControl();
}

void qvTimeline::setShowsFrameNumbers(bool on)
{
    m_showsFrameNumbers = on;
    redrawControl();
}

void qvTimeline::setFrameRate(double fps)
{
    m_frameRate = fps;
    redrawControl();
}

// ---- Frames and pixels

qvRect qvTimeline::rulerRect() const
{
    const qvRect area = clientRect();
    return {5, 3, area.right() - 7, area.bottom() - 2};
}

int qvTimeline::viewFrames() const
{
    return std::max(toInt(double(m_viewEnd) - m_viewStart), 1);
}

double qvTimeline::pixelsPerFrame() const
{
    return double(std::max(rulerRect().width(), 1)) / viewFrames();
}

int qvTimeline::frameToX(int frame) const
{
    return rulerRect().left() + toInt(pixelsPerFrame() * (double(frame) - m_viewStart));
}

int qvTimeline::xToFrame(int x) const
{
    return toInt((x - rulerRect().left()) / pixelsPerFrame() + m_viewStart + 0.5);
}

// ---- Mouse

qvTimeline::DragTarget qvTimeline::targetAt(int x)
{
    const auto isHeld = [&](int frame, int before, int behind) {
        m_grab = x - frameToX(frame);
        return isInView(frame) && -before <= m_grab && m_grab <= behind;
    };
    if (isHeld(m_currentFrame, 5, 7))
        return CurrentFrame;
    // Both at one end of the view: only one of them can be pulled out of there, wherever the press is.
    if (m_inPoint == m_outPoint && (m_inPoint == m_viewStart || m_inPoint == m_viewEnd)) {
        m_grab = x - frameToX(m_inPoint);
        return m_inPoint == m_viewStart ? OutPoint : InPoint;
    }
    if (isHeld(m_inPoint, 0, 7))
        return InPoint;
    if (isHeld(m_outPoint, 6, 2))
        return OutPoint;
    m_grab = 0; // the current frame jumps here
    m_moved = true;
    return CurrentFrame;
}

// The view follows.
void qvTimeline::moveTarget(int frame)
{
    if (m_dragTarget == InPoint)
        m_inPoint = frame = limited(frame, m_rangeStart, m_outPoint);
    else if (m_dragTarget == OutPoint)
        m_outPoint = frame = limited(frame, m_inPoint, m_rangeEnd);
    else if (m_clamps)
        m_currentFrame = frame = limited(frame, m_rangeStart, m_rangeEnd);
    else
        m_currentFrame = frame =
            limited(frame, 0, std::max(m_viewEnd, toInt(m_contentEnd + 2 * validRate(m_frameRate) + 0.5)));
    if (!isInView(frame))
        fitView(frame < m_viewStart ? frame : frame - viewFrames(), viewFrames());
}

bool qvTimeline::onMouseDown(qvEvent& event)
{
    if (isDisabled())
        return false;
    m_pressX = event.point.x();
    m_moved = false;
    m_dragTarget = targetAt(m_pressX);
    qvControl::onMouseDown(event);
    return onMouseMove(event);
}

bool qvTimeline::onMouseMove(qvEvent& event)
{
    const WindowWatch watch(*this);
    qvControl::onMouseMove(event);
    if (!watch || !isMouseDown() || isDisabled())
        return false;
    m_moved |= event.point.x() != m_pressX;
    if (!m_moved)
        return false;
    const int oldStart = m_viewStart, oldEnd = m_viewEnd;
    moveTarget(xToFrame(event.point.x() - m_grab));
    redrawControl();
    notifyParent(m_viewStart != oldStart || m_viewEnd != oldEnd);
    return false;
}

bool qvTimeline::onMouseUp(qvEvent& event)
{
    const WindowWatch watch(*this);
    qvControl::onMouseUp(event);
    if (watch)
        m_dragTarget = NoTarget;
    return false;
}

// ---- Drawing

std::string qvTimeline::label(int frame) const
{
    return m_showsFrameNumbers ? std::to_string(frame) : timecodeText(frame, m_frameRate);
}

int qvTimeline::labelStep(const qvDevice& device) const
{
    const int width = device.textWidth(label(m_viewEnd).c_str()); // none is wider
    const int count = std::max(int(rulerRect().width() / (width * 1.3)), 1);
    const double least = double(viewFrames()) / count;

    static const std::vector<int> numbers{25, 50, 100, 200, 500, 1000, 5000, 10000};
    static const std::vector<int> seconds{1, 2, 5, 10, 30, 60, 120, 300, 600, 1800, 3600, 7200, 18000, 36000, 108000};
    double step = 0; // the first of them that is long enough
    for (int frames : {1, 2, 5, 10})
        if (step < least)
            step = frames;
    for (int n : m_showsFrameNumbers ? numbers : seconds)
        if (step < least)
            step = n * (m_showsFrameNumbers ? 1 : validRate(m_frameRate));
    while (step < least)
        step *= 2;
    return std::max(int(step + 0.5), 1);
}

void qvTimeline::drawGround(qvDevice& device) const
{
    const qvRect ruler = rulerRect();
    const int left = ruler.left(), right = ruler.right();
    const auto fill = [&](int fromFrame, int toFrame, const qvColor& color) {
        const int from = std::clamp(frameToX(fromFrame), left, std::max(left, right));
        const int to = std::clamp(frameToX(toFrame), from, std::max(from, right));
        device.fillRect({from, ruler.top(), to, ruler.bottom()}, color);
    };
    device.frameRect({left - 1, ruler.top() - 1, right + 1, ruler.bottom() + 1}, qvColor(6));
    const qvColor paper(2);
    device.fillRect(ruler, m_clamps ? paper : qvColor::fromRef(RGB(128, 100, 100)));
    fill(m_rangeStart, m_rangeEnd, paper);
    if (!isDisabled())
        fill(m_inPoint, m_outPoint, qvColor(28));
}

void qvTimeline::drawLabels(qvDevice& device) const
{
    const qvRect ruler = rulerRect();
    qvFont font(qvFont::Small);
    font.select(device);
    const int step = labelStep(device);
    for (int64_t next = int64_t(step) * (m_viewStart / step + 1); next < m_viewEnd; next += step) {
        const int frame = int(next), x = frameToX(frame);
        device.drawLines({{x, ruler.top()}, {x, ruler.top() + 3}}, qvColor(6));
        const std::string text = label(frame);
        const int width = device.textWidth(text.c_str()), left = x - width / 2 + 1;
        if (ruler.left() < left && left + width < ruler.right())
            device.drawTextTransparent(text.c_str(), {left, ruler.top() + 6, left + width, ruler.bottom()});
    }
}

void qvTimeline::drawMarks(qvDevice& device) const
{
    const qvColor black(6);
    const int top = rulerRect().top();
    const auto drawFlag = [&](int frame, int direction, const qvColor& color) {
        const int x = frameToX(frame), y = top - 1, middle = x + 2 * direction;
        if (isInView(frame))
            device.drawPolygon({{x, y}, {middle, y}, {middle + 3 * direction, y + 3}, {middle, y + 6}, {x, y + 6}},
                               color, black);
    };
    drawFlag(m_outPoint, -1, {0xFFFF, 0, 0});
    drawFlag(m_inPoint, 1, {0, 0x5555, 0});
    const int x = frameToX(m_currentFrame), y = top - 3;
    if (isInView(m_currentFrame))
        device.drawPolygon(
            {{x - 4, y}, {x + 4, y}, {x + 5, y + 1}, {x + 5, y + 4}, {x, y + 9}, {x - 5, y + 4}, {x - 5, y + 1}},
            {0xFFFF, 0xFFFF, 0}, black);
}

void qvTimeline::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    paintBackground(image);
    drawGround(image);
    if (!isDisabled()) {
        drawLabels(image);
        drawMarks(image);
    }
    image.copyTo(screen);
}
