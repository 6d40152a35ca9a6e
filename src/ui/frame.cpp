#include "ui/frame.h"

#include "platform/own.h"
#include "ui/device.h"
#include "ui/frame_window.h"
#include "ui/picture.h"

#include <algorithm>

qvPicture* framePictures[12];
const qvColor frameGrey(15531, 15531, 15531);

static const qvColor dropMark(65535, 59636, 0);
static constexpr int border = 3, margin = 4, rowHeight = 16, edgeWidth = 10, closeBoxSize = 6, textMargin = 4;

namespace
{
enum FramePicture { ThumbLeft, ThumbFill, ThumbGrip, ThumbRight, SelectedTab, OtherTab = 7, CloseBox = 10 };
}

// A band along one side of an area
static qvRect band(qvRect area, DockSide side, int width)
{
    switch (side) {
    case DockSide::Left:
        area.setWidth(width);
        break;
    case DockSide::Right:
        area.setLeft(area.right() - width);
        break;
    case DockSide::Top:
        area.setHeight(width);
        break;
    case DockSide::Bottom:
        area.setTop(area.bottom() - width);
        break;
    default:
        return {};
    }
    return area;
}

static constexpr DockSide sides[] = {DockSide::Left, DockSide::Right, DockSide::Top, DockSide::Bottom};

// The side of an area in whose outermost pixels a point lies; None elsewhere.
static DockSide sideAt(const qvRect& area, const qvPoint& p)
{
    const auto holds = [&](const qvRect& r) {
        return r.left() <= p.x() && p.x() < r.right() && r.top() <= p.y() && p.y() < r.bottom();
    };
    for (const DockSide side : sides)
        if (holds(band(area, side, margin)))
            return side;
    return DockSide::None;
}

// ---- The frame

qvFrame::qvFrame(const qvRect& frame, qvFrameHolderWindow& holder) : qvWindow(frame, &holder)
{
    static int count = 0;
    m_number = ++count;
    setBackgroundColor(frameGrey);
    create();
}

qvFrame::~qvFrame()
{
    while (!m_panels.empty()) {
        m_panels.back()->hide();
        m_panels.back()->setParent(&holder());
        m_panels.pop_back();
    }
}

qvFrameHolderWindow& qvFrame::holder() const
{
    return static_cast<qvFrameHolderWindow&>(*parent());
}

void qvFrame::place(const qvRect& frame)
{
    setFrame(frame);
    scrollTo(m_scrolled);
    const qvRect all = holder().frameWindow().rootRect();
    const qvRect content = contentRect();
    for (int i = 0; i < int(m_panels.size()); i++) {
        qvPanel& panel = *m_panels[i];
        panel.layout(content, i == m_selected);
        if (all.area() > 0) {
            panel.placement[0] = double(frame.left() - all.left()) / all.width();
            panel.placement[1] = double(frame.top() - all.top()) / all.height();
            panel.placement[2] = double(frame.right() - all.left()) / all.width();
            panel.placement[3] = double(frame.bottom() - all.top()) / all.height();
        }
    }
}

void qvFrame::setNumber(int number)
{
    m_number = number;
    for (qvPanel* panel : m_panels)
        panel->frameNumber = number;
}

qvRect qvFrame::contentRect() const
{
    const qvRect client = clientRect();
    return {border, tabTop() + rowHeight, client.right() - border, client.bottom() - border};
}

// ---- Tabs

int qvFrame::indexOf(const qvPanel* panel) const
{
    const auto found = std::find(m_panels.begin(), m_panels.end(), panel);
    return found == m_panels.end() ? -1 : int(found - m_panels.begin());
}

void qvFrame::addPanels(const std::vector<qvPanel*>& panels, int selected)
{
    const int first = int(m_panels.size());
    for (qvPanel* panel : panels) {
        panel->setParent(this);
        m_panels.push_back(panel);
        panel->frameNumber = m_number;
    }
    if (!panels.empty())
        showTab(first + selected);
}

void qvFrame::selectTab(int i)
{
    if (i == m_selected)
        return;
    showTab(i);
    holder().frameWindow().focus();
}

void qvFrame::moveTab(int from, int to)
{
    qvPanel* const shown = m_panels[m_selected];
    qvPanel* const panel = m_panels[from];
    m_panels.erase(m_panels.begin() + from);
    m_panels.insert(m_panels.begin() + to, panel);
    m_selected = indexOf(shown);
    scrollIntoView(indexOf(panel));
    invalidate();
}

qvPanel* qvFrame::removePanelAt(int i)
{
    qvPanel* panel = m_panels[i];
    m_panels.erase(m_panels.begin() + i);
    panel->hide();
    panel->setParent(&holder());
    if (i < m_selected)
        m_selected--;
    showTab(std::min(m_selected, int(m_panels.size()) - 1));
    return panel;
}

void qvFrame::showTab(int i)
{
    m_selected = i;
    place(frameRect());
    invalidate();
    for (int n = 0; n < int(m_panels.size()); n++)
        if (n != i)
            m_panels[n]->hide();
    if (i < 0)
        return;
    scrollIntoView(i);
    qvPanel& panel = *m_panels[i];
    const bool isNew = panel.isHidden();
    panel.show();
    if (isNew && panel.child()) {
        panel.child()->show();
        panel.child()->update(0);
    }
}

// ---- Places

int qvFrame::tabWidth(int i) const
{
    return edgeWidth + closeBoxSize + textMargin + m_panels[i]->titleWidth() + textMargin + edgeWidth;
}

int qvFrame::tabStart(int i) const
{
    int x = border - m_scrolled;
    for (int n = 0; n < i; n++)
        x += tabWidth(n) + 1;
    return x;
}

int qvFrame::tabAt(int x) const
{
    for (int i = 0; i < int(m_panels.size()); i++)
        if (tabStart(i) <= x && x <= tabStart(i) + tabWidth(i))
            return i;
    return -1;
}

int qvFrame::tabTop() const
{
    return hiddenWidth() ? 13 : 5;
}

bool qvFrame::isOnTabRow(const qvPoint& p) const
{
    return border <= p.x() && p.x() <= clientRect().right() - border && border <= p.y() &&
           p.y() <= tabTop() + rowHeight;
}

bool qvFrame::isOnCloseBox(const qvPoint& p) const
{
    if (m_selected < 0)
        return false;
    const int x = tabStart(m_selected) + edgeWidth, y = tabTop() + 6;
    return qvRect(x, y, x + closeBoxSize, y + closeBoxSize).contains(p);
}

int qvFrame::hiddenWidth() const
{
    int width = -1;
    for (int i = 0; i < int(m_panels.size()); i++)
        width += tabWidth(i) + 1;
    return std::max(0, width - (clientRect().width() - 2 * border));
}

// As long as its share of the tabs
int qvFrame::thumbWidth() const
{
    const int room = clientRect().width() - 2 * border;
    return std::max(37, room * room / std::max(1, room + hiddenWidth()));
}

int qvFrame::thumbRoom() const
{
    return hiddenWidth() ? std::max(0, clientRect().width() - 2 * border - thumbWidth()) : 0;
}

int qvFrame::thumbStart() const
{
    return border + (hiddenWidth() ? (thumbRoom() * m_scrolled + hiddenWidth() / 2) / hiddenWidth() : 0);
}

void qvFrame::setThumbStart(int x)
{
    const int room = thumbRoom();
    scrollTo(room ? hiddenWidth() * std::clamp(x - border, 0, room) / room : 0);
}

void qvFrame::scrollTo(int x)
{
    m_scrolled = thumbRoom() ? std::clamp(x, 0, hiddenWidth()) : 0;
}

void qvFrame::scrollIntoView(int tab)
{
    const int start = tabStart(tab), end = start + tabWidth(tab), right = clientRect().right() - border;
    if (start < border || tabWidth(tab) > right - border)
        scrollTo(m_scrolled + start - border);
    else if (end > right)
        scrollTo(m_scrolled + end - right);
}

std::optional<qvFrame::Border> qvFrame::borderAt(const qvPoint& p) const
{
    const qvRect& frame = frameRect();
    qvPoint rail(frame.left() + p.x(), frame.top() + p.y());
    qvRect inside = holder().layoutArea();
    inside.inset(border, border);
    if (!inside.contains(rail))
        return {};
    const bool left = p.x() < border, top = p.y() < border;
    const bool right = frame.width() - border < p.x(), bottom = frame.height() - border < p.y();
    if (left || right)
        rail.set(left ? frame.left() : frame.right(), rail.y());
    if (top || bottom)
        rail.set(rail.x(), top ? frame.top() : frame.bottom());
    const int cursor = (left || right) && (top || bottom) ? 362 : left || right ? 363 : top || bottom ? 364 : 0;
    return cursor ? std::optional(Border{rail, cursor}) : std::nullopt;
}

// ---- Drawing

void qvFrame::onPaint()
{
    qvPaintDevice screen(this);
    if (!framePictures[SelectedTab])
        return;
    const qvRect client = clientRect();
    screen.fillRect(client, frameGrey);
    if (hiddenWidth())
        paintThumb(screen);
    for (int i = 0; i < int(m_panels.size()); i++)
        paintTab(screen, i);
    for (const DockSide side : sides) // what tabs have drawn there
        screen.fillRect(band(client, side, border), side == m_mark ? dropMark : frameGrey);
    if (m_mark == DockSide::Tab) {
        qvRect row(0, 0, client.right(), tabTop() + rowHeight);
        for (int i = 0; i < border; i++, row.inset(1, 1))
            screen.frameRect(row, dropMark);
    }
}

void qvFrame::paintThumb(qvDevice& device) const
{
    int x = thumbStart();
    const auto draw = [&](FramePicture part, int width) {
        framePictures[part]->draw(device, x, 5, width);
        x += width;
    };
    const int fill = thumbWidth() - 21;
    draw(ThumbLeft, 3);
    draw(ThumbFill, fill / 2);
    draw(ThumbGrip, 15);
    draw(ThumbFill, fill - fill / 2);
    draw(ThumbRight, 3);
}

void qvFrame::paintTab(qvDevice& device, int i) const
{
    const int x = tabStart(i), y = tabTop(), textWidth = m_panels[i]->titleWidth();
    qvPicture** const parts = framePictures + (i == m_selected ? SelectedTab : OtherTab);
    parts[0]->draw(device, x, y);
    parts[1]->draw(device, x + edgeWidth, y, tabWidth(i) - 2 * edgeWidth);
    parts[2]->draw(device, x + tabWidth(i) - edgeWidth, y);
    if (i == m_selected)
        framePictures[CloseBox]->draw(device, x + edgeWidth, y + 6);
    const int textStart = x + edgeWidth + closeBoxSize + textMargin;
    qvFont font(qvFont::Small);
    font.select(device);
    device.drawTextTransparent(m_panels[i]->title(), {textStart, y + 2, textStart + textWidth, y + rowHeight});
}

// ---- The mouse

static void setCursor(int id)
{
    SetCursor(id ? LoadCursor(plat::thisModule(), id) : LoadCursor(nullptr, IDC_ARROW));
}

bool qvFrame::onOtherMessage(qvEvent& event)
{
    if (event.message != WM_SETCURSOR)
        return true;
    POINT p;
    GetCursorPos(&p);
    ScreenToClient(handle(), &p);
    const std::optional<Border> border = borderAt(p);
    setCursor(border ? border->cursor : 0);
    return false;
}

bool qvFrame::onMouseDown(qvEvent& event)
{
    const qvPoint& p = event.point;
    captureMouse();
    m_press = p;
    m_hasMoved = false;
    m_drag = NoDrag;
    if (const std::optional<Border> border = borderAt(p)) {
        m_drag = RailMoves;
        m_press = mapPointTo(p, holder());
        m_rail = border->rail;
        holder().frameWindow().tree().grabRails(m_rail, event.control);
    } else if (hiddenWidth() && p.y() < tabTop()) {
        const int start = thumbStart(), width = thumbWidth();
        if (start <= p.x() && p.x() <= start + width) {
            m_drag = ThumbMoves;
            m_thumbAtPress = start;
        } else
            setThumbStart(p.x() < start ? start - width : start + width);
        invalidate();
    } else if (isOnCloseBox(p))
        m_drag = CloseBoxPressed;
    else if (isOnTabRow(p) && (m_pressedTab = tabAt(p.x())) >= 0)
        m_drag = TabPressed;
    return false;
}

bool qvFrame::onMouseMove(qvEvent& event)
{
    const qvPoint& p = event.point;
    if (m_drag == RailMoves) {
        const qvPoint now = mapPointTo(p, holder());
        qvPoint rail = m_rail;
        rail.offset(now.x() - m_press.x(), now.y() - m_press.y());
        holder().frameWindow().tree().dragRails(rail);
        return false;
    }
    m_hasMoved |= std::max(std::abs(p.x() - m_press.x()), std::abs(p.y() - m_press.y())) > 10;
    if (!m_hasMoved)
        return false;
    if (m_drag == ThumbMoves) {
        setThumbStart(m_thumbAtPress + p.x() - m_press.x());
        invalidate();
    } else if (m_drag == TabPressed || m_drag == TabMoves || m_drag == TabLeaves)
        dragTab(p);
    return false;
}

void qvFrame::dragTab(const qvPoint& p)
{
    m_drag = isOnTabRow(p) ? TabMoves : TabLeaves;
    setCursor(m_drag == TabMoves ? 360 : 361);
    holder().frameWindow().dragPanelOver(*this, mapPointTo(p, holder()));
    const int under = tabAt(p.x());
    if (m_drag == TabLeaves || under < 0 || under == m_pressedTab)
        return;
    const bool behind = p.x() > tabStart(under) + tabWidth(under) / 2;
    const int to = under + behind - (m_pressedTab < under);
    moveTab(m_pressedTab, to);
    m_pressedTab = to;
}

// The last tab may go, and the frame with it: nothing of it is touched after that.
bool qvFrame::onMouseUp(qvEvent& event)
{
    const Drag drag = std::exchange(m_drag, NoDrag);
    const qvPoint p = event.point;
    qvFrameWindow& window = holder().frameWindow();
    releaseMouse();
    setCursor(0);
    if (drag == TabMoves || drag == TabLeaves)
        window.dropPanel(*this, m_pressedTab, mapPointTo(p, holder()));
    else if (drag == CloseBoxPressed && isOnCloseBox(p))
        window.removePanel(m_panels[m_selected]);
    else if (drag == TabPressed && isOnTabRow(p) && tabAt(p.x()) >= 0)
        selectTab(tabAt(p.x()));
    return false;
}

// ---- Dropping tabs

DockSide qvFrame::dropSideAt(const qvPoint& p, const qvFrame& source) const
{
    const DockSide side = sideAt(frameRect(), p);
    if (side != DockSide::None)
        return side;
    const qvPoint here = holder().mapPointTo(p, *this);
    const bool isInside = &source == this ? isOnTabRow(here) : clientRect().contains(here);
    return isInside ? DockSide::Tab : DockSide::None;
}

void qvFrame::markDropSide(DockSide side)
{
    if (std::exchange(m_mark, side) != side)
        invalidate();
}

// ---- The holder

qvFrameHolderWindow::qvFrameHolderWindow(const qvRect& frame, qvFrameWindow& window)
    : qvWindow(frame, &window, "Frame Holder"), m_frameWindow(window)
{
    setBackgroundColor(frameGrey);
    create();
}

qvRect qvFrameHolderWindow::layoutArea() const
{
    qvRect area = clientRect();
    area.inset(margin, margin);
    return area;
}

// Beyond the edge counts, too: so it is easy to hit.
DockSide qvFrameHolderWindow::dropSideAt(const qvPoint& p) const
{
    const qvRect area = layoutArea();
    return p.x() < area.left()      ? DockSide::Left
           : p.x() >= area.right()  ? DockSide::Right
           : p.y() < area.top()     ? DockSide::Top
           : p.y() >= area.bottom() ? DockSide::Bottom
                                    : DockSide::None;
}

void qvFrameHolderWindow::markDropSide(DockSide side)
{
    if (std::exchange(m_mark, side) != side)
        invalidate();
}

void qvFrameHolderWindow::onPaint()
{
    qvPaintDevice screen(this);
    screen.fillRect(clientRect(), frameGrey);
    screen.fillRect(band(clientRect(), m_mark, margin), dropMark);
}
