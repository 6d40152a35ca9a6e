#include "ui/panel.h"

#include "core/temporarily.h"
#include "ui/device.h"

#include <algorithm>

static constexpr int barWidth = 15, horizontalId = 1010, verticalId = 1011;

// A panel that is still being made lies elsewhere.
static void relayoutAround(const qvPanelChild& child)
{
    if (auto* panel = dynamic_cast<qvPanel*>(child.parent()))
        panel->relayout();
}

void qvPanelChild::setContentWidth(int width, bool relayout)
{
    m_contentWidth = width;
    if (relayout)
        relayoutAround(*this);
}

void qvPanelChild::setContentHeight(int height, bool relayout)
{
    m_contentHeight = height;
    if (relayout)
        relayoutAround(*this);
}

qvPanel::qvPanel(const qvRect& frame, qvWindow* parent, const char* title, int panelNumber)
    : qvWindow(frame, parent, title, Hidden), m_panelNumber(panelNumber)
{
    setBackgroundColor({50632, 50632, 50632});
    create();
    m_titleWidth = measureText(title, true);
}

void qvPanel::setChild(std::unique_ptr<qvPanelChild> child)
{
    m_child = std::move(child);
    if (m_child)
        m_child->setParent(this);
}

void qvPanel::setScrolling(bool horizontal, bool vertical)
{
    m_horizontal = horizontal;
    m_vertical = vertical;
}

void qvPanel::layout(const qvRect& frame, bool apply)
{
    setFrame(frame);
    if (!apply || !m_child)
        return;
    const Temporarily applying(m_isApplying, true);
    // A bar takes room away, so that the other one may be needed, too.
    const int contentWidth = m_horizontal ? m_child->contentWidth() : 0;
    const int contentHeight = m_vertical ? m_child->contentHeight() : 0;
    const auto room = [](int size, bool hasBar) { return std::max(0, size - (hasBar ? barWidth : 0)); };
    bool needsVertical = contentHeight > frame.height();
    const bool needsHorizontal = contentWidth > room(frame.width(), needsVertical);
    needsVertical = contentHeight > room(frame.height(), needsHorizontal);
    const int width = room(frame.width(), needsVertical), height = room(frame.height(), needsHorizontal);

    const int x =
        layoutBar(m_horizontalBar, needsHorizontal, {0, height, width, height + barWidth}, false, contentWidth - width);
    const int y =
        layoutBar(m_verticalBar, needsVertical, {width, 0, width + barWidth, height}, true, contentHeight - height);
    const qvRect before = m_child->frameRect(), now(-x, -y, width, height);
    m_child->setFrame(now);
    if (before == now)
        m_child->onSize(); // a change would have told it
}

int qvPanel::layoutBar(std::unique_ptr<qvScrollbar>& bar, bool isNeeded, const qvRect& frame, bool vertical, int range)
{
    if (!isNeeded) {
        if (bar) {
            bar->setPosition(0);
            bar->hide();
        }
        return 0;
    }
    if (!bar) {
        bar = std::make_unique<qvScrollbar>(frame, this, vertical ? verticalId : horizontalId, vertical);
        bar->setPageStep(100);
        bar->setArrowStep(20);
    }
    bar->setRange(0, range);
    bar->setFrame(frame);
    bar->show();
    bar->invalidate();
    return bar->position();
}

bool qvPanel::onCommand(qvEvent& event)
{
    qvScrollbar* bar = event.controlId == horizontalId ? m_horizontalBar.get()
                       : event.controlId == verticalId ? m_verticalBar.get()
                                                       : nullptr;
    if (bar && bar->follow(event))
        relayout();
    return true;
}
