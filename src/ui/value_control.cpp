#include "ui/value_control.h"

#include "ui/device.h"

#include <cmath>

bool realtimeSlidersFlag = true;

qvValueControl::qvValueControl(const char* title, const qvRect& frame, qvWindow* parent, int id)
    : qvControl(frame, parent, title, id)
{
    m_suppressReleaseNotify = true; // onMouseUp does it
}

// ---- Fields

void qvValueControl::placeFields(const std::vector<qvRect>& places)
{
    m_fields.resize(places.size());
    for (size_t i = 0; i < places.size(); i++) {
        if (m_fields[i]) {
            m_fields[i]->setFrame(places[i]);
            continue;
        }
        m_fields[i] =
            std::make_unique<qvEditField>(places[i], this, childId() + int(i) * nextField, qvEditField::DigitsOnly);
        if (isDisabled())
            m_fields[i]->disable();
    }
    showNumbers();
}

void qvValueControl::showNumbers()
{
    for (size_t i = 0; i < m_fields.size(); i++) {
        const std::string number = text(int(i));
        if (m_fields[i]->savedText() != number) // else the user may be typing there
            m_fields[i]->setText(number.c_str());
    }
}

std::string qvValueControl::text(int i, bool withZeros) const
{
    const double value = m_values[size_t(i)];
    char number[330]; // holds the longest one
    snprintf(number, sizeof number, "%.*f", m_decimals, m_decimals ? value : std::round(value));
    std::string result = number;
    if (m_decimals > 0 && !withZeros) {
        result.erase(result.find_last_not_of('0') + 1);
        if (result.back() == '.')
            result.pop_back();
    }
    return result == "-0" ? "0" : result;
}

// From one field to the next or the one before; from elsewhere to the first or last one.
bool qvValueControl::focusField(int step)
{
    const int count = int(m_fields.size());
    int next = step > 0 ? 0 : count - 1;
    for (int i = 0; i < count; i++)
        if (m_fields[size_t(i)]->hasFocus())
            next = i + step;
    if (next < 0 || next >= count)
        return false;
    m_fields[size_t(next)]->beginEditing();
    return true;
}

bool qvValueControl::focusFirstField()
{
    return focusField(1);
}

bool qvValueControl::focusLastField()
{
    return focusField(-1);
}

void qvValueControl::beginEditing()
{
    if (hasFields())
        m_fields[0]->beginEditing();
}

int qvValueControl::commitKey() const
{
    return m_reporting < m_fields.size() ? m_fields[m_reporting]->commitKey() : 0;
}

void qvValueControl::disable()
{
    for (auto& field : m_fields)
        field->disable();
    qvControl::disable();
}

void qvValueControl::enable()
{
    for (auto& field : m_fields)
        field->enable();
    qvControl::enable();
}

bool qvValueControl::onCommand(qvEvent& event)
{
    if (event.value != DoubleClicked && event.value != TabPressed)
        return false;
    const int i = (event.controlId - childId()) / nextField;
    if (i < 0 || i >= int(m_fields.size()))
        return false;
    m_reporting = size_t(i);
    const qvEditField& field = *m_fields[m_reporting];
    if (field.savedText() != text(i)) { // else the value may be more exact than its text
        const double number = field.getDouble();
        const WindowWatch watch(*this);
        notifyParent(EditBegins);
        if (!watch)
            return false;
        setTyped(i, number);
        redrawControl();
    }
    notifyParent(event.value);
    return false;
}

// ---- Mouse

bool qvValueControl::onMouseDown(qvEvent& event)
{
    if (isDisabled())
        return false;
    m_press = event.point;
    m_moved = false;
    m_part = partAt(event.point);
    qvControl::onMouseDown(event); // shows what is held, before the parent begins to work
    const WindowWatch watch(*this);
    notifyParent(EditBegins);
    if (!watch)
        return false;
    m_start = m_values;
    return onMouseMove(event);
}

bool qvValueControl::onMouseMove(qvEvent& event)
{
    const WindowWatch watch(*this);
    qvControl::onMouseMove(event);
    if (!watch || !isMouseDown() || isDisabled())
        return false;
    m_moved |= !(event.point == m_press);
    const Values old = m_values;
    if (m_moved && m_part)
        drag(event);
    if (m_values == old)
        return false;
    redrawControl();
    if (realtimeSlidersFlag != event.shift)
        notifyParent(Clicked);
    return false;
}

bool qvValueControl::onMouseUp(qvEvent& event)
{
    if (!isMouseDown())
        return false;
    m_part = 0;
    qvControl::onMouseUp(event);
    tellRelease();
    return false;
}

// ---- Drawing

void qvValueControl::redrawControl()
{
    showNumbers();
    qvControl::redrawControl();
}

void qvValueControl::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    paintBackground(image);
    draw(image);
    image.copyTo(screen);
}

void qvValueControl::drawLabel(qvDevice& device, const char* label, const qvRect& area, int flags) const
{
    qvFont font(qvFont::Small);
    font.select(device);
    SetTextColor(device.dc(), paletteColor(isDisabled() ? 10 : 13));
    device.drawTextTransparent(label, area, flags, true);
}
