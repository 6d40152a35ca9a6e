#include "ui/slider.h"

#include "ui/device.h"

#include <algorithm>
#include <cmath>

static const int margin = 10;    // beside the track: half a handle, and some room
static const int handleSize = 7; // half its width, and its height

static double limited(double v, double low, double high)
{
    return std::max(std::min(v, high), low); // the limits may stand the wrong way round
}

qvSlider::qvSlider(const char* title, const qvRect& frame, qvWindow* parent, int id, double minimum, double maximum,
                   double value, int decimals, int labelMode, bool withEditFields, bool logScale, bool twoValues,
                   bool unlinked, int secondValue, bool showRangeGrip)
    : qvValueControl(title, frame, parent, id), m_minimum(minimum), m_maximum(maximum), m_labelMode(labelMode),
      m_logScale(logScale), m_twoValues(twoValues), m_unlinked(unlinked), m_rangeGrip(showRangeGrip)
{
    m_values = {value, double(secondValue)};
    m_decimals = decimals;
    create();
    if (withEditFields)
        placeFields();
}

// ---- Values

void qvSlider::setValue(double v)
{
    m_values[0] = v;
    redrawControl();
}

void qvSlider::setSecondValue(double v)
{
    m_values[1] = m_twoValues && !m_unlinked ? std::max(v, value()) : v;
    redrawControl();
}

void qvSlider::setTwoValues(bool on)
{
    m_twoValues = on;
    if (hasFields())
        placeFields();
    setSecondValue(secondValue());
}

void qvSlider::setMaxSpan(double span)
{
    m_maxSpan = span;
    moveValue(0, value());
    redrawControl();
}

void qvSlider::setRange(double minimum, double maximum, int decimals)
{
    m_minimum = minimum;
    m_maximum = maximum;
    m_decimals = decimals;
    setValue(limited(value(), minimum, maximum));
}

void qvSlider::setLogScale(bool on)
{
    m_logScale = on;
    redrawControl();
}

void qvSlider::setLimits(double low, double high)
{
    m_limited = true;
    m_lowLimit = low;
    m_highLimit = high;
}

void qvSlider::moveValue(int i, double v)
{
    double& other = m_values[1 - i];
    if (m_twoValues && !m_unlinked)
        v = i ? std::max(v, other) : std::min(v, other);
    m_values[i] = v;
    if (m_twoValues && m_maxSpan >= 0)
        other = std::clamp(other, v - m_maxSpan, v + m_maxSpan);
}

void qvSlider::setTyped(int i, double number)
{
    moveValue(i, m_decimals ? number : std::round(number));
    for (double& v : m_values)
        if (m_limited)
            v = limited(v, m_lowLimit, m_highLimit);
}

// ---- Places

void qvSlider::placeFields()
{
    const int right = clientRect().right();
    const auto field = [=](int fromRight) { return qvRect(right - fromRight, 0, right - fromRight + 35, 16); };
    if (m_twoValues)
        qvValueControl::placeFields({field(80), field(40)});
    else
        qvValueControl::placeFields({field(40)});
}

void qvSlider::setFrame(const qvRect& frame)
{
    qvValueControl::setFrame(frame);
    if (hasFields())
        placeFields();
}

int qvSlider::trackLeft()
{
    const bool labelBefore = m_labelMode == LabelBefore && *title();
    return margin + (labelBefore ? measureText(title(), true) : 0);
}

int qvSlider::trackWidth()
{
    return std::max(clientRect().right() - margin - trackLeft(), 0);
}

int qvSlider::trackY() const
{
    return clientRect().bottom() - handleSize - 1;
}

int qvSlider::handleX(int i)
{
    return trackLeft() + int(std::lround(shareOf(m_values[size_t(i)]) * trackWidth()));
}

// A logarithmic track gives small values more room. When its range begins between 0 and 1, the left half leads up to 1.

bool qvSlider::beginsBelowOne() const
{
    return m_minimum >= 0 && m_minimum < 1 && m_maximum > 1;
}

double qvSlider::exponent() const
{
    return beginsBelowOne() ? std::log2(range() / (1 - m_minimum)) : std::sqrt(10.);
}

double qvSlider::shareOf(double value) const
{
    if (range() <= 0)
        return 0;
    const double linear = limited((value - m_minimum) / range(), 0, 1);
    if (!m_logScale)
        return linear;
    if (beginsBelowOne() && value < 1)
        return linear * range() / (1 - m_minimum) / 2;
    return std::pow(linear, 1 / exponent());
}

double qvSlider::valueAt(double share) const
{
    share = limited(share, 0, 1);
    if (m_logScale && beginsBelowOne() && share < 0.5)
        return m_minimum + (1 - m_minimum) * share * 2;
    return m_minimum + range() * (m_logScale ? std::pow(share, exponent()) : share);
}

// ---- Mouse

int qvSlider::partAt(const qvPoint& p)
{
    const auto isOn = [&](int i) { return std::abs(handleX(i) - p.x()) < handleSize; };
    int part = Nothing;
    if (m_twoValues && value() == m_minimum && secondValue() == m_minimum)
        part = Second; // the first one couldn't be moved
    else if (isOn(0))
        part = First;
    else if (m_twoValues && isOn(1))
        part = Second;
    else if (m_twoValues && m_rangeGrip && std::abs(gripX() - p.x()) <= 4)
        part = Both;
    else if (!m_twoValues) { // the handle jumps to the pointer
        m_moved = true;
        m_grab = 0;
        return First;
    }
    m_grab = handleX(part == Second) - p.x();
    return part;
}

void qvSlider::drag(const qvEvent& event)
{
    if (range() <= 0 || trackWidth() == 0)
        return;
    double v = valueAt(double(event.point.x() + m_grab - trackLeft()) / trackWidth());
    if (m_snapValue && std::abs(v - *m_snapValue) < 3)
        v = *m_snapValue;
    if (m_decimals == 0)
        v = limited(std::round(v), m_minimum, m_maximum);
    if (m_part != Both)
        return moveValue(m_part == Second, v);
    const double span = m_start[1] - m_start[0];
    m_values[0] = limited(v, m_minimum - std::min(span, 0.), m_maximum - std::max(span, 0.));
    m_values[1] = m_values[0] + span;
}

void qvSlider::tellRelease()
{
    if (m_moved)
        notifyParent(DragEnded);
}

// ---- Drawing

void qvSlider::drawLabels(qvDevice& device)
{
    if (m_labelMode == LabelBefore)
        return drawLabel(device, title(), clientRect(), qvDevice::CenterY);
    if (m_labelMode != LabelAbove)
        return;
    const int right = clientRect().right();
    std::string label = title();
    if (!hasFields())
        label += (label.empty() ? "" : ": ") + text(0, true);
    // Too long for the usual place, it begins further left.
    const int rest = hasFields() ? (m_twoValues ? 80 : 40) : 0;
    const int left = std::clamp(right - rest - measureText(label.c_str(), true), 0, margin);
    drawLabel(device, label.c_str(), {left, 0, right - rest, 15});
    if (m_twoValues && !hasFields()) {
        const std::string second = text(1, true);
        const int end = right - margin;
        drawLabel(device, second.c_str(), {end - measureText(second.c_str(), true), 0, end, 15});
    }
}

void qvSlider::drawHandle(qvDevice& device, int i)
{
    const int x = handleX(i), y = trackY(), base = y + handleSize;
    const int greys[][2] = {{0xE4, 0xC4}, {0x60, 0x44}}; // at rest and held
    const int level = greys[i][m_part == (i ? Second : First)] * 257;
    device.drawPolygon({{x, y}, {x - handleSize, base}, {x + handleSize, base}}, {level, level, level}, qvColor(6));
}

void qvSlider::drawGrip(qvDevice& device)
{
    const int x = gripX(), y = trackY();
    device.fillRect({x - 2, y - 3, x + 3, y + 5}, qvColor(6));
    device.fillRect({x - 1, y - 2, x + 2, y + 4}, qvColor(m_part == Both ? 7 : 13));
}

void qvSlider::draw(qvDevice& device)
{
    drawLabels(device);
    const int left = trackLeft(), right = left + trackWidth() + 1, y = trackY();
    device.fillRect({left, y, right, y + 1}, qvColor::fromRef(paletteColor(isDisabled() ? 10 : 13)));
    device.fillRect({left, y + 1, right, y + 2}, qvColor(5));
    if (isDisabled())
        return;
    if (m_twoValues && m_rangeGrip)
        drawGrip(device);
    if (m_twoValues)
        drawHandle(device, 1);
    drawHandle(device, 0);
}
