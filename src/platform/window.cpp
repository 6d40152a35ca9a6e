// Classes and the tree of windows: creation, places, order, visibility, destruction.
//
// Every change runs the window's own procedure, which may do anything, even destroy the window. So after a message only
// what is looked up by its handle again may be touched.
#include "platform/core.h"
#include "platform/encoding.h"
#include "platform/own.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <strings.h>
#include <unistd.h>

using namespace plat;

namespace
{

constexpr int captionHeight = 20, edgeWidth = 2;

HandleTable<Window> windows;
std::vector<Window*>& topLevels = *new std::vector<Window*>;

bool isShown(const Window& w)
{
    return w.style & WS_VISIBLE;
}

// ---- Classes

// The layer's own first. None ever goes, so windows point to theirs.
std::deque<WindowClass>& classes()
{
    auto own = [](const char* name, WNDPROC procedure, int cursor = IDC_ARROW,
                  WindowLook::Kind kind = WindowLook::Normal) {
        return WindowClass{name, CS_DBLCLKS, procedure, nullptr, nullptr, LoadCursor(nullptr, cursor), nullptr, kind};
    };
    static auto& all = *new std::deque<WindowClass>{
        own("EDIT", editProcedure, IDC_IBEAM),
        own("BUTTON", buttonProcedure),
        own("STATIC", staticProcedure),
        own("#form", formProcedure),
        own("#menu", menuProcedure, IDC_ARROW, WindowLook::Menu),
        own("tooltips_class32", tipProcedure, IDC_ARROW, WindowLook::Tip),
    };
    return all;
}

const WindowClass* findClass(const char* name, HINSTANCE module)
{
    for (const WindowClass& c : classes())
        if (c.module == module && !strcasecmp(c.name.c_str(), name ? name : ""))
            return &c;
    return nullptr;
}

// ---- The tree

std::vector<Window*>& siblingsOf(const Window& w)
{
    return w.parent ? w.parent->children : topLevels;
}

size_t indexOf(const std::vector<Window*>& list, const Window& w)
{
    return std::find(list.begin(), list.end(), &w) - list.begin();
}

bool isTopmost(const Window& w)
{
    return !w.parent && (w.exStyle & WS_EX_TOPMOST || w.cls->kind != WindowLook::Normal);
}

// Makes `w` number `to` among its siblings. Whoever gains pixels by that is repainted.
void reorder(Window& w, size_t to)
{
    std::vector<Window*>& list = siblingsOf(w);
    size_t from = indexOf(list, w);
    if (from == to)
        return;
    list.erase(list.begin() + from);
    list.insert(list.begin() + to, &w);
    windowLayout++;
    if (!w.parent || !w.visible())
        return;
    for (size_t i = std::min(from, to); i <= std::max(from, to); i++) {
        Window& gains = to < from ? w : *list[i];
        RECT client = gains.clientOnFrame(), both = common(w.frame, list[i]->frame);
        if (list[i] != &w && isShown(*list[i]))
            invalidate(gains, Region(moved(both, -gains.frame.left - client.left, -gains.frame.top - client.top)), true,
                       true);
    }
}

void showOnOutlet(Window& w)
{
    if (w.parent)
        return;
    OutletWindow id = OutletWindow(w.handle);
    if (!isShown(w)) {
        outlet().hide(id);
        return;
    }
    POINT at = w.clientOnScreen();
    WindowLook look;
    look.kind = w.cls->kind;
    look.client = {at.x, at.y, at.x + w.width(), at.y + w.height()};
    look.caption = (w.style & WS_CAPTION) == WS_CAPTION;
    look.resizable = w.style & WS_THICKFRAME;
    look.topmost = isTopmost(w);
    look.closable = !(w.cls->style & CS_NOCLOSE);
    look.takesFocus = w.takesFocus;
    look.title = textOutside(w.text);
    look.owner = OutletWindow(w.owner);
    look.icon = iconPicture(w.cls->icon);
    outlet().place(id, look);
}

void fitImage(Window& w)
{
    if (w.parent)
        w.image.reset();
    else if (!w.image)
        w.image = std::make_unique<Surface>(w.width(), w.height());
    else if (w.image->width() != w.width() || w.image->height() != w.height())
        w.image->resize(w.width(), w.height());
}

void sendSize(Window& w)
{
    SendMessage(w.handle, WM_SIZE, 0, LPARAM(uint32_t(w.height()) << 16 | (w.width() & 0xFFFF)));
}

// For changes of place, size and style: `change` makes them, everybody concerned hears of it.
template <class Change>
void reshape(Window& w, Change change)
{
    const RECT old = w.frame;
    const int width = w.width(), height = w.height();
    change();
    windowLayout++;
    const bool sized = w.width() != width || w.height() != height;
    fitImage(w);
    if (w.parent && isShown(w)) {
        Region left(old);
        left.subtract(Region(w.frame));
        uncover(*w.parent, left, indexOf(w.parent->children, w) + 1);
    }
    if (w.parent || sized)
        invalidateAll(w);
    showOnOutlet(w);
    if (sized)
        sendSize(w);
}

void setShown(Window& w, bool shown)
{
    w.style = shown ? w.style | WS_VISIBLE : w.style & ~WS_VISIBLE;
    windowLayout++;
    if (shown)
        invalidateAll(w);
    else if (w.parent)
        uncover(*w.parent, Region(w.frame), indexOf(w.parent->children, w) + 1);
    showOnOutlet(w);
    if (!shown)
        takeInputFrom(w);
}

void show(Window& w)
{
    const bool isNew = !isShown(w);
    // A dialog that set the focus before it was shown is the active window already; it keeps the owner it has.
    if (!w.parent && w.cls->kind == WindowLook::Normal && isNew && GetForegroundWindow() != w.handle)
        w.owner = GetForegroundWindow();
    if (isNew) {
        if (!w.parent)
            raise(w);
        setShown(w, true);
    }
    if (!w.parent && w.cls->kind == WindowLook::Normal && w.enabled() && w.takesFocus)
        activate(&w);
}

void remove(Window& w)
{
    std::vector<Window*>& list = siblingsOf(w);
    list.erase(list.begin() + indexOf(list, w));
    windowLayout++;
    HWND handle = w.handle;
    forgetMessages(handle);
    windows.take(handle);
}

void destroy(HWND handle)
{
    if (Window* w = windows.find(handle); !w->dying) {
        w->dying = true;
        SendMessage(handle, WM_DESTROY, 0, 0);
    }
    Window* w;
    while ((w = windows.find(handle)) && !w->children.empty())
        destroy(w->children.front()->handle);
    if (w)
        SendMessage(handle, WM_NCDESTROY, 0, 0);
    if ((w = windows.find(handle)))
        remove(*w);
}

// Handles instead of pointers: a callback may destroy windows.
void collect(const Window& w, std::vector<HWND>& out)
{
    for (const Window* child : w.children) {
        out.push_back(child->handle);
        collect(*child, out);
    }
}

BOOL enumerate(const std::vector<HWND>& handles, BOOL (*visit)(HWND, LPARAM), LPARAM data)
{
    for (HWND handle : handles)
        if (windows.find(handle) && !visit(handle, data))
            return FALSE;
    return TRUE;
}

int copyText(const std::string& text, char* out, int size)
{
    if (!out || size <= 0)
        return 0;
    int length = int(std::min(text.size(), size_t(size - 1)));
    memcpy(out, text.data(), length);
    out[length] = 0;
    return length;
}

}

// ---- The window record

namespace plat
{

Window* windowOf(HWND handle)
{
    Window* window = windows.find(handle);
    if (!window)
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    return window;
}

const std::vector<Window*>& topLevelWindows()
{
    return topLevels;
}

RECT Window::clientOnFrame() const
{
    RECT r = {0, 0, frame.right - frame.left, frame.bottom - frame.top};
    if (!parent && (style & WS_CAPTION) == WS_CAPTION)
        r.top = captionHeight;
    if (parent && exStyle & WS_EX_CLIENTEDGE)
        r = {edgeWidth, edgeWidth, r.right - edgeWidth, r.bottom - edgeWidth};
    r.right = std::max(r.left, r.right);
    r.bottom = std::max(r.top, r.bottom);
    return r;
}

POINT Window::clientOnScreen() const
{
    POINT at{};
    for (const Window* w = this; w; w = w->parent) {
        RECT client = w->clientOnFrame();
        at.x += w->frame.left + client.left;
        at.y += w->frame.top + client.top;
    }
    return at;
}

bool Window::visible() const
{
    return style & WS_VISIBLE && (!parent || parent->visible());
}

bool Window::enabled() const
{
    return !(style & WS_DISABLED) && (!parent || parent->enabled());
}

Window& Window::topLevel()
{
    return parent ? parent->topLevel() : *this;
}

bool Window::isInside(const Window& ancestor) const
{
    return this == &ancestor || (parent && parent->isInside(ancestor));
}

void raise(Window& w)
{
    const std::vector<Window*>& list = siblingsOf(w);
    size_t to = 0;
    while (!isTopmost(w) && to < list.size() && isTopmost(*list[to]))
        to++;
    reorder(w, std::min(to, indexOf(list, w)));
    if (!w.parent && isShown(w))
        outlet().raise(OutletWindow(w.handle));
}

void placedByUser(Window& w, const RECT& client)
{
    RECT inner = w.clientOnFrame();
    RECT frame = {client.left - inner.left, client.top - inner.top, client.right, client.bottom};
    if (memcmp(&frame, &w.frame, sizeof frame))
        reshape(w, [&] { w.frame = frame; });
}

Window* windowAt(POINT screen, bool onlyEnabled)
{
    auto shownAt = [&](const std::vector<Window*>& list, POINT at) {
        auto found = std::find_if(list.begin(), list.end(),
                                  [&](Window* w) { return isShown(*w) && contains(w->frame, at.x, at.y); });
        return found == list.end() || (onlyEnabled && (*found)->parent && !(*found)->enabled()) ? nullptr : *found;
    };
    Window* found = nullptr;
    for (Window* next = shownAt(topLevels, screen); next;) {
        found = next;
        POINT at = found->clientOnScreen();
        at = {screen.x - at.x, screen.y - at.y};
        next =
            contains(RECT{0, 0, found->width(), found->height()}, at.x, at.y) ? shownAt(found->children, at) : nullptr;
    }
    return found;
}

}

// ---- Life

ATOM RegisterClassEx(const WNDCLASSEX* wanted)
{
    if (!wanted || !wanted->lpszClassName || !wanted->lpfnWndProc) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    if (findClass(wanted->lpszClassName, wanted->hInstance)) {
        SetLastError(ERROR_ALREADY_EXISTS);
        return 0;
    }
    classes().push_back({wanted->lpszClassName, wanted->style, wanted->lpfnWndProc, wanted->hInstance, wanted->hIcon,
                         wanted->hCursor, wanted->hbrBackground, WindowLook::Normal});
    return ATOM(classes().size());
}

HWND CreateWindowEx(DWORD exStyle, const char* cls, const char* text, DWORD style, int x, int y, int w, int h,
                    HWND parent, HMENU menuOrId, HINSTANCE module, void* param)
{
    const WindowClass* own = findClass(cls, module);
    if (!own && !(own = findClass(cls, nullptr))) {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return nullptr;
    }
    Window* above = style & WS_CHILD ? windows.find(parent) : nullptr;
    if (style & WS_CHILD && !above) {
        SetLastError(ERROR_TLW_WITH_WSCHILD);
        return nullptr;
    }
    auto orZero = [](int v) { return v == CW_USEDEFAULT ? 0 : v; };
    x = orZero(x), y = orZero(y), w = std::max(0, orZero(w)), h = std::max(0, orZero(h));

    auto record = std::make_unique<Window>();
    Window& window = *record;
    window.cls = own;
    window.procedure = window.cls->procedure;
    window.style = style & ~WS_VISIBLE; // shown when it is complete
    window.exStyle = exStyle;
    window.menuOrId = menuOrId;
    window.text = text ? text : "";
    window.parent = above;
    window.frame = {x, y, x + w, y + h};
    const HWND handle = window.handle = static_cast<HWND>(windows.add(std::move(record)));
    // The first child made lies on top: boxes are listed after the controls inside them.
    siblingsOf(window).push_back(&window);
    if (!above)
        raise(window);
    windowLayout++;
    fitImage(window);

    CREATESTRUCT creation = {param, module, parent, x, y, w, h, LONG(style)};
    if (SendMessage(handle, WM_CREATE, 0, reinterpret_cast<LPARAM>(&creation)) == -1) {
        DestroyWindow(handle);
        return nullptr;
    }
    if (Window* made = windows.find(handle))
        sendSize(*made);
    if (style & WS_VISIBLE)
        ShowWindow(handle, SW_SHOW);
    return windows.find(handle) ? handle : nullptr;
}

BOOL DestroyWindow(HWND handle)
{
    Window* w = windowOf(handle);
    if (!w || w->dying)
        return w != nullptr;
    if (isShown(*w))
        setShown(*w, false);
    else
        takeInputFrom(*w);
    if (windows.find(handle))
        destroy(handle);
    return TRUE;
}

BOOL IsWindow(HWND handle)
{
    return windows.find(handle) != nullptr;
}

// ---- Tree

HWND SetParent(HWND handle, HWND newParent)
{
    Window *w = windowOf(handle), *parent = newParent ? windowOf(newParent) : nullptr;
    if (!w || (newParent && !parent))
        return nullptr;
    if (parent && parent->isInside(*w)) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    HWND old = GetParent(handle);
    std::vector<Window*>& before = siblingsOf(*w);
    const size_t index = indexOf(before, *w);
    before.erase(before.begin() + index);
    windowLayout++;
    if (w->parent && isShown(*w))
        uncover(*w->parent, Region(w->frame), index);
    if (!w->parent)
        outlet().hide(OutletWindow(handle));
    w->parent = parent;
    siblingsOf(*w).push_back(w);
    raise(*w);
    fitImage(*w);
    invalidateAll(*w);
    showOnOutlet(*w);
    SetLastError(ERROR_SUCCESS);
    return old;
}

HWND GetParent(HWND handle)
{
    const Window* w = windowOf(handle);
    return w && w->parent ? w->parent->handle : nullptr;
}

BOOL IsChild(HWND ancestor, HWND handle)
{
    const Window *above = windowOf(ancestor), *w = windowOf(handle);
    return above && w && w != above && w->isInside(*above);
}

BOOL EnumChildWindows(HWND handle, BOOL (*visit)(HWND, LPARAM), LPARAM data)
{
    std::vector<HWND> handles;
    if (const Window* w = windowOf(handle))
        collect(*w, handles);
    return enumerate(handles, visit, data);
}

BOOL EnumThreadWindows(DWORD, BOOL (*visit)(HWND, LPARAM), LPARAM data)
{
    std::vector<HWND> handles;
    for (const Window* w : topLevels)
        if (w->cls->kind == WindowLook::Normal)
            handles.push_back(w->handle);
    return enumerate(handles, visit, data);
}

DWORD GetCurrentThreadId()
{
    return DWORD(gettid());
}

HWND ChildWindowFromPointEx(HWND handle, POINT at, UINT flags)
{
    const Window* w = windowOf(handle);
    if (!w)
        return nullptr;
    for (const Window* child : w->children)
        if (contains(child->frame, at.x, at.y) && !(flags & CWP_SKIPINVISIBLE && !isShown(*child)) &&
            !(flags & CWP_SKIPDISABLED && child->style & WS_DISABLED))
            return child->handle;
    // The right and bottom edge count as inside: the framework's controls do the same.
    return at.x >= 0 && at.y >= 0 && at.x <= w->width() && at.y <= w->height() ? handle : nullptr;
}

// ---- Visibility, place, order

BOOL ShowWindow(HWND handle, int how)
{
    Window* w = windowOf(handle);
    const bool before = w && isShown(*w);
    if (w && how != SW_HIDE)
        show(*w);
    else if (before)
        setShown(*w, false);
    return before;
}

BOOL IsWindowVisible(HWND handle)
{
    const Window* w = windowOf(handle);
    return w && w->visible();
}

BOOL EnableWindow(HWND handle, BOOL enable)
{
    Window* w = windowOf(handle);
    const bool wasDisabled = w && w->style & WS_DISABLED;
    if (!w || wasDisabled == !enable)
        return wasDisabled;
    w->style = enable ? w->style & ~WS_DISABLED : w->style | WS_DISABLED;
    if (w->parent) // controls show it
        invalidateAll(*w);
    if (!enable)
        takeInputFrom(*w);
    return wasDisabled;
}

BOOL IsWindowEnabled(HWND handle)
{
    const Window* w = windowOf(handle);
    return w && !(w->style & WS_DISABLED);
}

BOOL MoveWindow(HWND handle, int x, int y, int w, int h, BOOL)
{
    return SetWindowPos(handle, nullptr, x, y, w, h, SWP_NOZORDER | SWP_NOACTIVATE);
}

BOOL SetWindowPos(HWND handle, HWND after, int x, int y, int width, int height, UINT flags)
{
    Window* w = windowOf(handle);
    if (!w)
        return FALSE;
    if (!(flags & SWP_NOZORDER)) {
        if (after == HWND_TOPMOST)
            w->exStyle |= WS_EX_TOPMOST;
        const Window* above = after == HWND_TOP || after == HWND_TOPMOST ? nullptr : windowOf(after);
        const std::vector<Window*>& list = siblingsOf(*w);
        if (!above)
            raise(*w);
        else if (size_t to = indexOf(list, *above); to < list.size() && above != w)
            reorder(*w, to < indexOf(list, *w) ? to + 1 : to);
    }
    RECT frame = w->frame;
    if (flags & SWP_NOMOVE)
        x = frame.left, y = frame.top;
    if (flags & SWP_NOSIZE)
        width = frame.right - frame.left, height = frame.bottom - frame.top;
    frame = {x, y, x + std::max(0, width), y + std::max(0, height)};
    if (memcmp(&frame, &w->frame, sizeof frame))
        reshape(*w, [&] { w->frame = frame; });
    if (flags & SWP_HIDEWINDOW)
        ShowWindow(handle, SW_HIDE);
    else if (flags & SWP_SHOWWINDOW && flags & SWP_NOACTIVATE && (w = windows.find(handle))) {
        if (!isShown(*w))
            setShown(*w, true);
    } else if (flags & SWP_SHOWWINDOW)
        ShowWindow(handle, SW_SHOW);
    return TRUE;
}

// ---- Geometry

BOOL AdjustWindowRectEx(RECT* r, DWORD style, BOOL, DWORD)
{
    if ((style & WS_CAPTION) == WS_CAPTION)
        r->top -= captionHeight;
    return TRUE;
}

BOOL GetClientRect(HWND handle, RECT* out)
{
    const Window* w = windowOf(handle);
    *out = w ? RECT{0, 0, w->width(), w->height()} : RECT{};
    return w != nullptr;
}

BOOL GetWindowRect(HWND handle, RECT* out)
{
    const Window* w = windowOf(handle);
    *out = {};
    if (!w)
        return FALSE;
    POINT parent = w->parent ? w->parent->clientOnScreen() : POINT{};
    *out = moved(w->frame, parent.x, parent.y);
    return TRUE;
}

BOOL ClientToScreen(HWND handle, POINT* at)
{
    return IsWindow(handle) && (MapWindowPoints(handle, nullptr, at, 1), TRUE);
}

BOOL ScreenToClient(HWND handle, POINT* at)
{
    return IsWindow(handle) && (MapWindowPoints(nullptr, handle, at, 1), TRUE);
}

int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count)
{
    auto origin = [](HWND handle) {
        const Window* w = handle ? windowOf(handle) : nullptr;
        return w ? w->clientOnScreen() : POINT{};
    };
    POINT a = origin(from), b = origin(to);
    for (UINT i = 0; i < count; i++) {
        points[i].x += a.x - b.x;
        points[i].y += a.y - b.y;
    }
    return int(uint32_t(a.y - b.y) << 16 | ((a.x - b.x) & 0xFFFF));
}

int GetSystemMetrics(int index)
{
    int width = 0, height = 0;
    if (!outlet().screenSize(width, height)) {
        const char* size = getenv("QV_SCREEN");
        if (!size || sscanf(size, "%dx%d", &width, &height) != 2 || width < 1 || height < 1)
            width = 1280, height = 1024;
    }
    return index == SM_CXSCREEN ? width : index == SM_CYSCREEN ? height : 0;
}

static std::vector<RECT> monitors() // at least one
{
    std::vector<RECT> areas;
    for (const Area& area : outlet().monitors())
        areas.push_back({area.left, area.top, area.right, area.bottom});
    if (areas.empty())
        areas.push_back({0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)});
    return areas;
}

RECT plat::monitorAt(POINT at)
{
    for (const RECT& monitor : monitors())
        if (contains(monitor, at.x, at.y))
            return monitor;
    return {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
}

RECT plat::primaryMonitor()
{
    return monitors().front();
}

// ---- What belongs to a window

BOOL SetProp(HWND handle, const char* name, HANDLE value)
{
    Window* w = windowOf(handle);
    return w && (w->properties[name] = value, TRUE);
}

HANDLE GetProp(HWND handle, const char* name)
{
    const Window* w = windowOf(handle);
    return w && w->properties.count(name) ? w->properties.at(name) : nullptr;
}

HANDLE RemoveProp(HWND handle, const char* name)
{
    HANDLE value = GetProp(handle, name);
    if (Window* w = windows.find(handle))
        w->properties.erase(name);
    return value;
}

LONG_PTR GetWindowLongPtr(HWND handle, int which)
{
    const Window* w = windowOf(handle);
    return !w                       ? 0
           : which == GWL_STYLE     ? LONG_PTR(w->style)
           : which == GWLP_WNDPROC  ? reinterpret_cast<LONG_PTR>(w->procedure)
           : which == GWLP_USERDATA ? w->userData
                                    : 0;
}

LONG_PTR SetWindowLongPtr(HWND handle, int which, LONG_PTR value)
{
    LONG_PTR old = GetWindowLongPtr(handle, which);
    Window* w = windowOf(handle);
    if (!w)
        return 0;
    if (which == GWLP_WNDPROC)
        w->procedure = reinterpret_cast<WNDPROC>(value);
    else if (which == GWLP_USERDATA)
        w->userData = value;
    else if (which == GWL_STYLE && value != old) {
        const bool shown = value & WS_VISIBLE;
        reshape(*w, [&] { w->style = (DWORD(value) & ~WS_VISIBLE) | (w->style & WS_VISIBLE); });
        if ((w = windows.find(handle)) && isShown(*w) != shown)
            setShown(*w, shown);
    }
    return old;
}

BOOL SetWindowText(HWND handle, const char* text)
{
    return IsWindow(handle) && SendMessage(handle, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text ? text : ""));
}

int GetWindowText(HWND handle, char* out, int size)
{
    if (out && size > 0)
        *out = 0;
    return int(SendMessage(handle, WM_GETTEXT, WPARAM(std::max(0, size)), reinterpret_cast<LPARAM>(out)));
}

// ---- Default processing

LRESULT DefWindowProc(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    Window* w = windowOf(handle);
    if (!w)
        return 0;
    switch (message) {
    case WM_PAINT:
        w->invalid = {};
        w->erase = false;
        return 0;
    case WM_ERASEBKGND: {
        RECT client = {0, 0, w->width(), w->height()};
        return w->cls->background && FillRect(reinterpret_cast<HDC>(first), &client, w->cls->background);
    }
    case WM_ACTIVATE:
        if (first == 1) {
            const Window* last = windows.find(w->lastFocus);
            SetFocus(last && last->isInside(*w) && last->visible() && last->enabled() ? last->handle : handle);
        }
        return 0;
    case WM_SETCURSOR:
        SetCursor(w->cls->cursor);
        return TRUE;
    case WM_SETTEXT:
        w->text = reinterpret_cast<const char*>(second);
        showOnOutlet(*w);
        return TRUE;
    case WM_GETTEXT:
        return copyText(w->text, reinterpret_cast<char*>(second), int(first));
    case WM_CLOSE:
        if (!(w->cls->style & CS_NOCLOSE))
            DestroyWindow(handle);
        return 0;
    }
    return 0;
}
