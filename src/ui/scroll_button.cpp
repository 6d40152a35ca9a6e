#include "ui/scroll_button.h"

#include "ui/picture_button.h"

#include <cstdlib>

qvScrollButton::qvScrollButton(const qvRect& frame, qvWindow* parent, int id, qvEditField& field, double step,
                               double bigStep)
    : qvControl(frame, parent, "", id), m_field(field), m_step(step), m_bigStep(bigStep)
{
    m_suppressReleaseNotify = true;
    create();
}

void qvScrollButton::onPaint()
{
    paintPicture(*this, !isMouseDown() ? 1087 : m_lower ? 1089 : 1088, isDisabled());
}

bool qvScrollButton::onMouseDown(qvEvent& event)
{
    char text[64];
    m_field.getText(text, sizeof text);
    const bool computed = *text == '('; // shown in parentheses as long as it follows something else
    char* end;
    const double value = strtod(text + computed, &end);
    if (isDisabled() || end == text + computed)
        return false;
    m_lower = event.point.y() > clientRect().height() / 2;
    qvControl::onMouseDown(event);
    const double step = event.shift ? m_bigStep : m_step;
    m_field.setDouble(value + (m_lower ? -step : step));
    if (parent())
        parent()->sendCommand(m_field.childId());
    return false;
}
