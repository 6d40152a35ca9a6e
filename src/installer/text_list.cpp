#include "installer/text_list.h"

#include "ui/device.h"

#include <algorithm>

static constexpr int lineHeight = 15;
static constexpr int boxHeight = 16; // of a line's text, with the tails of its letters
static const qvColor ground{0xDCDC, 0xDCDC, 0xDCDC}, border{0x8000, 0x8000, 0x8000};

qvTextList::qvTextList(const qvRect& frame, qvWindow* parent, std::vector<std::string> lines)
    : qvControl(frame, parent, "qvTextList", 4), m_lines(std::move(lines))
{
    create();
    m_verticalBar = std::make_unique<qvScrollbar>(qvRect(), this, Vertical, true);
    m_horizontalBar = std::make_unique<qvScrollbar>(qvRect(), this, Horizontal, false);
    qvDevice device(this);
    qvFont font("Helvetica", 16);
    font.select(device);
    for (const std::string& line : m_lines)
        m_widest = std::max(m_widest, device.textWidth(line.c_str()));
    setBackgroundColor(ground);
    setFrame(frame);
}

int qvTextList::visibleLineCount() const
{
    return std::max((clientRect().height() - 2) / lineHeight, 0);
}

void qvTextList::setFrame(const qvRect& frame)
{
    qvControl::setFrame(frame);
    const qvRect area = clientRect();
    const int visible = visibleLineCount();
    m_verticalBar->setFrame({area.right() - 16, 1, area.right(), area.bottom() - 17});
    m_verticalBar->setPageStep(std::max(visible - 1, 1)); // the horizontal bar covers the last line
    m_verticalBar->setRange(0, std::max(0, int(m_lines.size()) - visible + 5));

    const qvRect bar(1, area.bottom() - 17, area.right() - 16, area.bottom() - 1);
    m_horizontalBar->setFrame(bar);
    m_horizontalBar->setPageStep(std::max(bar.width() - 5, 1));
    m_horizontalBar->setRange(0, std::max(0, int(m_widest - 0.9 * bar.width())));
    redrawWithChildren(true, true);
}

bool qvTextList::onCommand(qvEvent& event)
{
    if (event.controlId != Vertical && event.controlId != Horizontal)
        return false;
    qvScrollbar& bar = event.controlId == Vertical ? *m_verticalBar : *m_horizontalBar;
    switch (event.type) {
    case qvEvent::LineDown:
    case qvEvent::LineUp:
        bar.scrollSteps(event.type == qvEvent::LineDown ? 1 : -1);
        break;
    case qvEvent::PageDown:
    case qvEvent::PageUp:
        bar.scrollPages(event.type == qvEvent::PageDown ? 1 : -1);
        break;
    case qvEvent::ThumbPosition:
        bar.setPosition(int(event.value));
    }
    redrawWithChildren(true, true);
    return false;
}

void qvTextList::onPaint()
{
    qvPaintDevice screen(this);
    paintBackground(screen);
    const qvRect area = clientRect();
    screen.frameRect(area, border);
    qvFont font("Helvetica", 16);
    font.select(screen);
    const int left = 5 - m_horizontalBar->position();
    for (int row = 0; row < visibleLineCount(); row++) {
        const size_t line = size_t(m_verticalBar->position() + row);
        if (line < m_lines.size())
            screen.drawTextTransparent(m_lines[line].c_str(),
                                       {left, lineHeight * row, area.right() + 5, lineHeight * row + boxHeight});
    }
    screen.fillRect({area.right() - 16, area.bottom() - 17, area.right(), area.bottom() - 1}, border);
}
