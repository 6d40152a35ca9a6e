#include "ui/caption_edit.h"

#include "ui/tabbed_window.h"

static const int height = 17;

qvCapEd::qvCapEd(qvWindow* parent, int id, const char* label, bool labelAbove, int x, int y, int labelWidth,
                 double value, double step, double bigStep, int fieldWidth)
    : qvControl({}, parent, label, id),
      m_caption(labelAbove ? qvRect(x, y - 18, x + labelWidth, y - 18 + height)
                           : qvRect(x - labelWidth, y + 2, x, y + 2 + height),
                parent, label, false, labelAbove ? qvCaption::CenterX : qvCaption::Left),
      m_field({x, y, x + fieldWidth, y + height}, parent, id, qvEditField::DigitsOnly),
      m_arrows({x + fieldWidth, y, x + fieldWidth + 14, y + height}, parent, id + 10000, m_field, step, bigStep)
{
    m_field.setSpacePassesToParent(true);
    m_field.setDouble(value);
    if (auto* tabbed = dynamic_cast<qvTabbedWindow*>(parent))
        tabbed->addTabStop(&m_field);
}

void qvCapEd::show()
{
    for (qvControl* part : parts())
        part->show();
}

void qvCapEd::hide()
{
    for (qvControl* part : parts())
        part->hide();
}

void qvCapEd::setBackgroundColor(const qvColor& color)
{
    for (qvControl* part : parts())
        part->setBackgroundColor(color);
}

void qvCapEd::disable()
{
    m_disabled = true;
    for (qvControl* part : parts())
        part->disable();
}

void qvCapEd::enable()
{
    m_disabled = false;
    for (qvControl* part : parts())
        part->enable();
}
