#include "ui/window.h"

#include "platform/own.h"
#include "ui/alerts.h"
#include "ui/device.h"
#include "ui/picture.h"

#include <algorithm>
#include <cxxabi.h>
#include <sstream>
#include <typeinfo>
#include <vector>

static HMENU asMenu(int id)
{
    return reinterpret_cast<HMENU>(intptr_t(id));
}

static const char* registeredClass()
{
    static constexpr const char* name = "__qvWindowClassName";
    static const bool registered = [] {
        WNDCLASSEX c{};
        c.style = CS_DBLCLKS | CS_NOCLOSE;
        c.lpfnWndProc = windowProcedure;
        c.hInstance = plat::thisModule();
        c.hIcon = LoadIcon(c.hInstance, 209);
        c.hCursor = LoadCursor(nullptr, IDC_ARROW);
        c.hbrBackground = CreateSolidBrush(qvColor(1).highBytes());
        c.lpszClassName = name;
        // Scripts find windows by the name of their C++ class.
        plat::setWindowNamer([](HWND handle) {
            const qvWindow* window = qvWindow::of(handle);
            return window ? window->className() : std::string();
        });
        return RegisterClassEx(&c) != 0;
    }();
    return registered ? name : "";
}

// ---- Life

qvWindow::qvWindow(const qvRect& frame, qvWindow* parent, const char* title, unsigned flags)
    : m_parent(parent), m_frame(frame), m_flags(flags), m_title(title ? title : "")
{
    if (parent) {
        parent->addChild(this);
        if (parent->topLevel()->isWindowless())
            m_flags |= Windowless;
    }
}

qvWindow::~qvWindow()
{
    m_life.reset();
    for (qvWindow* child : m_children)
        child->m_parent = nullptr;
    if (m_parent)
        m_parent->removeChild(this);
    DestroyWindow(m_toolTip);
    RemoveProp(m_handle, windowProperty); // nothing more reaches the object
    DestroyWindow(m_handle);
}

DWORD qvWindow::create()
{
    if (m_handle) {
        attentionBox("Double create!");
        RemoveProp(m_handle, windowProperty);
        DestroyWindow(m_handle);
    }
    if (isWindowless())
        return 0;
    const bool popup = m_flags & Popup;
    const DWORD style = windowStyle();
    RECT area = m_frame.toRECT();
    if (popup)
        AdjustWindowRectEx(&area, style, FALSE, extendedStyle());
    m_handle =
        CreateWindowEx(extendedStyle(), windowClassName(), title(), style, area.left, area.top, area.right - area.left,
                       area.bottom - area.top, m_parent && !popup ? m_parent->handle() : nullptr, asMenu(m_id),
                       plat::thisModule(), this);
    if (!m_handle)
        return GetLastError();
    SetProp(m_handle, windowProperty, this);
    if (popup && centerOnCreation) {
        const qvRect outer = screenRect();
        POINT pointer;
        GetCursorPos(&pointer);
        const qvRect monitor = plat::monitorAt(pointer);
        SetWindowPos(m_handle, nullptr, monitor.left() + (monitor.width() - outer.width()) / 2,
                     monitor.top() + 2 * (monitor.height() - outer.height()) / 6, 0, 0,
                     SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    return 0;
}

const char* qvWindow::windowClassName() const
{
    return registeredClass();
}

DWORD qvWindow::windowStyle() const
{
    DWORD style = WS_CLIPSIBLINGS | WS_CLIPCHILDREN;
    style |= m_flags & Popup ? WS_POPUP | WS_CAPTION | WS_SYSMENU : WS_CHILD;
    return m_flags & Hidden ? style : style | WS_VISIBLE;
}

DWORD qvWindow::extendedStyle() const
{
    return m_flags & Popup ? DWORD(WS_EX_DLGMODALFRAME) : 0;
}

std::string qvWindow::className() const
{
    int status;
    char* readable = abi::__cxa_demangle(typeid(*this).name(), nullptr, nullptr, &status);
    const std::string name = readable ? readable : "";
    free(readable);
    return name;
}

void qvWindow::makeResizable()
{
    SetWindowLongPtr(m_handle, GWL_STYLE, GetWindowLongPtr(m_handle, GWL_STYLE) | WS_THICKFRAME);
}

void qvWindow::makePopup()
{
    SetWindowLongPtr(m_handle, GWL_STYLE, WS_POPUP);
}

// ---- Tree

HWND qvWindow::handle() const
{
    return isWindowless() && m_parent ? m_parent->handle() : m_handle;
}

qvWindow* qvWindow::of(HWND handle)
{
    return static_cast<qvWindow*>(GetProp(handle, windowProperty));
}

qvWindow* qvWindow::topLevel()
{
    qvWindow* window = this;
    while (window->m_parent && !(window->m_flags & Popup))
        window = window->m_parent;
    return window;
}

qvWindow* qvWindow::focusedTopLevel()
{
    qvWindow* focused = of(GetFocus());
    return focused ? focused->topLevel() : nullptr;
}

void qvWindow::addChild(qvWindow* window)
{
    if (m_children.indexOf(window) < 0)
        m_children.append(window);
}

void qvWindow::removeChild(qvWindow* window)
{
    const int i = m_children.indexOf(window);
    if (i >= 0)
        m_children.removeRange(i, 1);
}

void qvWindow::forEachChild(const std::function<void(qvWindow&)>& visit) const
{
    const WindowWatch self(*this);
    for (qvWindow* child : std::vector<qvWindow*>(m_children.begin(), m_children.end())) {
        if (!self)
            return;
        if (m_children.indexOf(child) >= 0)
            visit(*child);
    }
}

qvWindow* qvWindow::setParent(qvWindow* parent)
{
    qvWindow* old = m_parent;
    if (old)
        old->removeChild(this);
    m_parent = parent;
    if (parent)
        parent->addChild(this);
    setNativeParent(parent ? parent->handle() : nullptr);
    return old;
}

HWND qvWindow::setNativeParent(HWND parent)
{
    return ::SetParent(m_handle, parent);
}

// ---- Texts and look

void qvWindow::setTitle(const char* text)
{
    m_title = text ? text : "";
    if (m_flags & Popup)
        SetWindowText(m_handle, title());
}

void qvWindow::setToolTip(const char* text)
{
    DestroyWindow(m_toolTip);
    m_toolTip = nullptr;
    m_toolTipText = text ? text : "";
    std::replace(m_toolTipText.begin(), m_toolTipText.end(), '\r', '\n');
    if (m_toolTipText.empty())
        return;
    m_toolTip = CreateWindowEx(WS_EX_TOPMOST, "tooltips_class32", "", DWORD(WS_POPUP) | TTS_NOPREFIX | TTS_ALWAYSTIP, 0,
                               0, 0, 0, handle(), nullptr, plat::thisModule(), nullptr);
    const int anySize = 100000;
    TOOLINFO tool{TTF_SUBCLASS, handle(), 0, {0, 0, anySize, anySize}, toolTipText()};
    SendMessage(m_toolTip, TTM_ADDTOOL, 0, reinterpret_cast<LPARAM>(&tool));
    SendMessage(m_toolTip, TTM_SETMAXTIPWIDTH, 0, 500);
}

void qvWindow::setBackgroundResource(int id)
{
    setBackgroundPicture(id ? new qvPicture(id) : nullptr);
}

void qvWindow::setBackgroundPicture(qvPicture* picture)
{
    if (picture != m_backgroundPicture.get())
        m_backgroundPicture.reset(picture);
}

void qvWindow::setBackgroundColor(const qvColor& color)
{
    m_backgroundColor = color;
}

void qvWindow::paintBackground(qvDevice& device)
{
    device.fillRect(clientRect(), m_backgroundColor);
    const qvWindow* window = this;
    while (window && !window->m_backgroundPicture)
        window = window->m_flags & Popup ? nullptr : window->m_parent;
    if (!window)
        return;
    const qvPicture& picture = *window->m_backgroundPicture;
    const qvPoint corner = window->mapPointTo({0, window->clientRect().height() - picture.height()}, *this);
    picture.draw(device, corner.x(), corner.y());
}

int qvWindow::measureText(const char* text, bool smallFont)
{
    qvDevice device(this);
    qvFont font(smallFont ? qvFont::Small : qvFont::Large);
    font.select(device);
    int widest = 0;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line, '\r');)
        widest = std::max(widest, device.textWidth(line.c_str()));
    return widest;
}

// ---- Place

void qvWindow::setFrame(const qvRect& frame)
{
    m_frame = frame;
    if (!(m_flags & Popup))
        MoveWindow(m_handle, frame.left(), frame.top(), frame.width(), frame.height(), TRUE);
}

void qvWindow::moveTo(int x, int y)
{
    m_frame.moveTo(x, y);
    SetWindowPos(m_handle, nullptr, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void qvWindow::resize(int width, int height)
{
    m_frame.setWidth(width);
    m_frame.setHeight(height);
    RECT outer{0, 0, width, height};
    if (m_flags & Popup)
        AdjustWindowRectEx(&outer, DWORD(GetWindowLongPtr(m_handle, GWL_STYLE)), FALSE, extendedStyle());
    SetWindowPos(m_handle, nullptr, 0, 0, outer.right - outer.left, outer.bottom - outer.top,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void qvWindow::moveOnScreen(int x, int y)
{
    const qvWindow& top = *topLevel();
    const int lowest = screenHeight() - top.screenRect().height();
    SetWindowPos(top.m_handle, nullptr, x, std::min(y, lowest), 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

qvRect qvWindow::clientRect() const
{
    if (isWindowless())
        return {0, 0, m_frame.width(), m_frame.height()};
    RECT area{};
    GetClientRect(m_handle, &area);
    return area;
}

qvRect qvWindow::screenRect() const
{
    RECT area{};
    GetWindowRect(handle(), &area);
    return area;
}

qvRect qvWindow::clientOnScreen() const
{
    POINT corner{};
    ClientToScreen(handle(), &corner);
    qvRect area = clientRect();
    area.offset(corner.x, corner.y);
    return area;
}

qvPoint qvWindow::mapPointTo(const qvPoint& p, const qvWindow& other) const
{
    POINT mapped = p.toPOINT();
    MapWindowPoints(handle(), other.handle(), &mapped, 1);
    return mapped;
}

qvRect qvWindow::hostRect()
{
    qvRect area = clientRect();
    if (isWindowless())
        for (const qvWindow* window = this; window; window = window->m_parent)
            area.offset(window->m_frame.left(), window->m_frame.top());
    else {
        const qvPoint corner = mapPointTo({}, *topLevel());
        area.moveTo(corner.x(), corner.y());
    }
    return area;
}

// The topmost visible child at a point of the screen, null without one.
static HWND nativeChildAt(HWND parent, POINT screen)
{
    struct Search {
        HWND parent;
        POINT screen;
        HWND found = nullptr;
    } search{parent, screen};
    EnumChildWindows(
        parent,
        [](HWND child, LPARAM data) -> BOOL {
            Search& search = *reinterpret_cast<Search*>(data);
            POINT p = search.screen;
            RECT area;
            if (GetParent(child) == search.parent && IsWindowVisible(child) && ScreenToClient(child, &p) &&
                GetClientRect(child, &area) && p.x >= 0 && p.y >= 0 && p.x < area.right && p.y < area.bottom)
                search.found = child;
            return !search.found;
        },
        reinterpret_cast<LPARAM>(&search));
    return search.found;
}

qvWindow* qvWindow::childAt(int x, int y)
{
    if (isWindowless()) {
        for (qvWindow* child : m_children) {
            if (child->isHidden())
                continue;
            if (qvWindow* inside = child->childAt(x, y))
                return inside;
            const qvRect area = child->hostRect();
            if (area.left() <= x && x < area.right() && area.top() <= y && y < area.bottom())
                return child;
        }
        return nullptr;
    }
    POINT screen{x, y};
    ClientToScreen(topLevel()->m_handle, &screen);
    HWND found = nullptr;
    for (HWND next = m_handle; (next = nativeChildAt(next, screen));)
        found = next;
    return of(found);
}

// ---- Show

void qvWindow::show()
{
    m_flags &= ~Hidden;
    ShowWindow(m_handle, SW_SHOW);
}

void qvWindow::hide()
{
    m_flags |= Hidden;
    ShowWindow(m_handle, SW_HIDE);
}

bool qvWindow::isHidden() const
{
    return isWindowless() ? m_flags & Hidden : !IsWindowVisible(m_handle);
}

void qvWindow::invalidate()
{
    InvalidateRect(m_handle, nullptr, FALSE);
}

void qvWindow::redraw()
{
    invalidate();
    UpdateWindow(m_handle);
}

void qvWindow::refresh()
{
    if (!isHidden())
        redraw();
}

void qvWindow::redrawWithChildren(bool children, bool self)
{
    const WindowWatch watch(*this);
    if (children)
        forEachChild([](qvWindow& child) {
            if (!child.isHidden())
                child.redrawWithChildren(true, true);
        });
    if (self && watch)
        refresh();
}

void qvWindow::onPaint()
{
    qvPaintDevice screen(this);
    paintBackground(screen);
}

// ---- Input

void qvWindow::focus()
{
    ::SetFocus(handle());
}

void qvWindow::captureMouse()
{
    SetCapture(m_handle);
}

void qvWindow::releaseMouse()
{
    if (GetCapture() == m_handle)
        ReleaseCapture();
}

bool qvWindow::sendCommand(int id, intptr_t value, int type)
{
    qvEvent event(this, 0, 0, 0);
    event.controlId = id;
    event.value = value;
    event.type = type == qvEvent::Other ? qvEvent::Command : type;
    return onCommand(event);
}

bool qvWindow::onKeyDown(qvEvent& event)
{
    return m_parent && !(m_flags & Popup) && m_parent->onKeyDown(event);
}

bool qvWindow::onKeyUp(qvEvent& event)
{
    return m_parent && !(m_flags & Popup) && m_parent->onKeyUp(event);
}

int screenWidth()
{
    return GetSystemMetrics(SM_CXSCREEN);
}

int screenHeight()
{
    return GetSystemMetrics(SM_CYSCREEN);
}

qvRect primaryMonitor()
{
    return plat::primaryMonitor();
}
