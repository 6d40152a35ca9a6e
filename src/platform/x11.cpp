// The X11 outlet: each top-level window of the layer is one X window that shows the layer's image.
//
// Only this file and x11_keys know Xlib. Of the other headers they include outlet.h alone, since names collide.
#include "platform/outlet.h"
#include "platform/x11_keys.h"

#include <algorithm>
#include <chrono>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <map>
#include <poll.h>
#include <utility>

#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xlibint.h>
#include <X11/Xutil.h>
#include <X11/cursorfont.h>
#include <X11/keysym.h>
#undef max
#undef min

namespace plat
{
namespace
{

using Clock = std::chrono::steady_clock;

int millisecondsSince(Clock::time_point time)
{
    return int(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - time).count());
}

int reportError(Display* display, XErrorEvent* error) // Xlib's own handler would end the process
{
    char text[200];
    XGetErrorText(display, error->error_code, text, sizeof text);
    logLine("X11: " + std::string(text) + ", request " + std::to_string(error->request_code));
    return 0;
}

int reportEnd(Display*)
{
    logLine("X11: the connection to the display has broken");
    return 0;
}

constexpr unsigned AltMasks = Mod1Mask | Mod4Mask; // Alt and Super

// ---- The outlet

// Programs of today read from this setting how large the user wants them. Ours knows whole steps; half way it takes the
// smaller one, so that its windows fit on the screen.
int scaleOf(Display* display)
{
    const char* dotsPerInch = XGetDefault(display, "Xft", "dpi");
    return dotsPerInch ? std::clamp(int(std::ceil(atof(dotsPerInch) / 96 - 0.5)), 1, 8) : 1;
}

struct Shown {
    ::Window id = 0;
    XIC input = nullptr;
    WindowLook look;
    bool viewable = false;
    unsigned long placedAt = 0; // request number: older reports of its place are out of date
};

class X11Outlet : public Outlet
{
public:
    explicit X11Outlet(Display* display)
        : m_display(display), m_root(DefaultRootWindow(display)),
          m_visual(DefaultVisual(display, DefaultScreen(display))),
          m_depth(DefaultDepth(display, DefaultScreen(display))), m_scale(scaleOf(display))
    {
        XSetErrorHandler(reportError);
        // Without these two a broken connection ends the process, and the user's work with it.
        XSetIOErrorHandler(reportEnd);
        XSetIOErrorExitHandler(
            display, [](Display*, void* outlet) { static_cast<X11Outlet*>(outlet)->m_lost = true; }, this);
        XkbSetDetectableAutoRepeat(display, True, nullptr); // a held key sends no releases
        m_pen = XCreateGC(display, m_root, 0, nullptr);
        m_private = XCreateSimpleWindow(display, m_root, -10, -10, 1, 1, 0, 0, 0);
        openInputMethod();
    }
    ~X11Outlet() override { XCloseDisplay(m_display); }

    // The layer's images are copied as they are.
    bool canShow() const
    {
        return m_visual->c_class == TrueColor && m_depth >= 24 && m_visual->red_mask == 0xFF0000 &&
               m_visual->blue_mask == 0xFF;
    }

    bool hasDisplay() const override { return true; }
    bool isLost() const override { return m_lost; }
    bool screenSize(int& width, int& height) override;
    std::vector<Area> monitors() override;
    bool readScreen(const Area&, uint32_t* pixels) override;
    void place(OutletWindow, const WindowLook&) override;
    void hide(OutletWindow) override;
    void raise(OutletWindow) override;
    void takeFocus(OutletWindow) override;
    void copy(OutletWindow, const uint32_t* pixels, int stride, const Area&) override;
    void flush() override { XFlush(m_display); }
    void poll(OutletListener&, int timeoutMs) override;
    bool keyDown(int key, bool& down) override;
    bool pointer(int& x, int& y) override;
    void setCursor(int id, const Picture*) override;
    void beep() override;
    void offerClipboard(const std::string&) override;
    bool ownsClipboard() const override { return m_ownsClipboard; }
    bool fetchClipboard(std::string&) override;

private:
    // The layer's pixels are `m_scale` times as large as those of the display, on their way in and out.
    int inner(int value) const { return value >= 0 ? value / m_scale : -((m_scale - 1 - value) / m_scale); }
    Area inner(const Area& area) const // what it touches
    {
        return {inner(area.left), inner(area.top), inner(area.right + m_scale - 1), inner(area.bottom + m_scale - 1)};
    }
    Area outer(const Area& area) const
    {
        return {area.left * m_scale, area.top * m_scale, area.right * m_scale, area.bottom * m_scale};
    }
    Atom atom(const char* name) { return XInternAtom(m_display, name, False); }
    void setProperty(::Window window, const char* name, Atom type, const std::vector<long>& values)
    {
        XChangeProperty(m_display, window, atom(name), type, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(values.data()), int(values.size()));
    }
    OutletWindow windowOf(::Window id) const
    {
        for (auto& [window, shown] : m_windows)
            if (shown.id == id)
                return window;
        return 0;
    }
    ::Window focusHolder() const // at this moment: a busy program hasn't heard of a change yet
    {
        ::Window holder;
        int revert;
        XGetInputFocus(m_display, &holder, &revert);
        return holder;
    }
    void openInputMethod();
    void create(Shown&, const WindowLook&);
    void describe(Shown&, const WindowLook&);
    void grabForMenu();
    void handle(XEvent&, OutletListener&);
    void handleKey(XKeyEvent&, OutletListener&);
    void reportFocus(OutletListener&);
    void focusIsIn(OutletWindow);
    void answerSelection(const XSelectionRequestEvent&);
    Cursor makeCursor(const Picture&);
    void look(bool fresh);
    KeySym signOf(unsigned keycode);
    std::vector<unsigned> waitingPresses();

    Display* const m_display;
    const ::Window m_root;
    Visual* const m_visual;
    const int m_depth;
    const int m_scale;
    std::vector<uint32_t> m_enlarged;
    GC m_pen;
    ::Window m_private; // never shown; owns the clipboard
    XIM m_method = nullptr;
    bool m_lost = false;

    std::map<OutletWindow, Shown> m_windows;
    std::vector<OutletWindow> m_menus; // open ones, innermost last
    std::map<int, Cursor> m_cursors;
    Cursor m_cursor = 0;
    std::map<unsigned, int> m_pressed; // keys by their place on the keyboard: the sign may change while one is held

    OutletWindow m_focus = 0, m_reportedFocus = 0, m_wantsFocus = 0;
    Clock::time_point m_focusLost;
    unsigned long m_focusTakenAt = 0; // request number: older reports of the focus are out of date
    bool m_left = false;              // the pointer has left a window and entered no other of ours yet
    int m_leftX = 0, m_leftY = 0;

    Clock::time_point m_looked{}; // when the state below was asked for
    char m_keys[32] = {};
    unsigned m_state = 0; // buttons and modifiers
    int m_x = 0, m_y = 0;

    std::string m_clipboard;
    bool m_ownsClipboard = false;
};

void X11Outlet::openInputMethod()
{
    const char* current = setlocale(LC_CTYPE, nullptr);
    const std::string before = current ? current : "C";
    setlocale(LC_CTYPE, "C.UTF-8");
    for (const char* modifiers : {"", "@im=none"})
        if (!m_method && XSetLocaleModifiers(modifiers))
            m_method = XOpenIM(m_display, nullptr, nullptr, nullptr);
    setlocale(LC_CTYPE, before.c_str());
}

// ---- Windows

void X11Outlet::create(Shown& shown, const WindowLook& look)
{
    XSetWindowAttributes wanted{};
    wanted.background_pixmap = None; // no flash of an empty window
    wanted.bit_gravity = NorthWestGravity;
    wanted.override_redirect = look.kind != WindowLook::Normal;
    wanted.cursor = m_cursor;
    wanted.event_mask = KeyPressMask | KeyReleaseMask | ButtonPressMask | ButtonReleaseMask | PointerMotionMask |
                        EnterWindowMask | LeaveWindowMask | ExposureMask | StructureNotifyMask | FocusChangeMask |
                        KeymapStateMask;
    const Area client = outer(look.client);
    shown.id = XCreateWindow(m_display, m_root, client.left, client.top, std::max(1, client.width()),
                             std::max(1, client.height()), 0, m_depth, InputOutput, m_visual,
                             CWBackPixmap | CWBitGravity | CWOverrideRedirect | CWCursor | CWEventMask, &wanted);
    if (m_method)
        shown.input = XCreateIC(m_method, XNInputStyle, XIMPreeditNothing | XIMStatusNothing, XNClientWindow, shown.id,
                                XNFocusWindow, shown.id, nullptr);
    Atom close = atom("WM_DELETE_WINDOW");
    XSetWMProtocols(m_display, shown.id, &close, 1);
    XClassHint name = {const_cast<char*>("volumora"), const_cast<char*>("Volumora")};
    XSetClassHint(m_display, shown.id, &name);
}

void X11Outlet::describe(Shown& shown, const WindowLook& look)
{
    XStoreName(m_display, shown.id, look.title.c_str());
    XChangeProperty(m_display, shown.id, atom("_NET_WM_NAME"), atom("UTF8_STRING"), 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(look.title.data()), int(look.title.size()));

    // With static gravity the place of the client area counts, whatever frame the window manager adds.
    XSizeHints size{};
    size.flags = USPosition | PPosition | PSize | PWinGravity | (look.resizable ? 0 : PMinSize | PMaxSize);
    size.win_gravity = StaticGravity;
    const Area client = outer(look.client);
    size.x = client.left;
    size.y = client.top;
    size.width = size.min_width = size.max_width = std::max(1, client.width());
    size.height = size.min_height = size.max_height = std::max(1, client.height());
    XSetWMNormalHints(m_display, shown.id, &size);
    enum { Functions = 1, Decorations = 2, Resize = 2, Move = 4, Minimize = 8, Maximize = 16, Close = 32 };
    setProperty(shown.id, "_MOTIF_WM_HINTS", atom("_MOTIF_WM_HINTS"),
                {Functions | Decorations, Resize | Move | Minimize | Maximize | (look.closable ? Close : 0),
                 look.caption, 0, 0});

    auto owner = m_windows.find(look.owner);
    if (owner != m_windows.end())
        XSetTransientForHint(m_display, shown.id, owner->second.id);
    setProperty(shown.id, "_NET_WM_WINDOW_TYPE", XA_ATOM,
                {long(atom(look.kind == WindowLook::Menu  ? "_NET_WM_WINDOW_TYPE_POPUP_MENU"
                           : look.kind == WindowLook::Tip ? "_NET_WM_WINDOW_TYPE_TOOLTIP"
                           : owner != m_windows.end()     ? "_NET_WM_WINDOW_TYPE_DIALOG"
                                                          : "_NET_WM_WINDOW_TYPE_NORMAL"))});
    if (!look.takesFocus) {
        XWMHints hints{};
        hints.flags = InputHint;
        hints.input = False;
        XSetWMHints(m_display, shown.id, &hints);
    }
    if (look.topmost)
        setProperty(shown.id, "_NET_WM_STATE", XA_ATOM, {long(atom("_NET_WM_STATE_ABOVE"))});
    if (look.icon) {
        std::vector<long> icon = {look.icon->width, look.icon->height};
        icon.insert(icon.end(), look.icon->pixels.begin(), look.icon->pixels.end());
        setProperty(shown.id, "_NET_WM_ICON", XA_CARDINAL, icon);
    }
}

void X11Outlet::place(OutletWindow window, const WindowLook& look)
{
    Shown& shown = m_windows[window];
    const bool isNew = !shown.id;
    if (isNew)
        create(shown, look);
    else if (shown.look == look)
        return;
    const Area old = std::exchange(shown.look, look).client;
    describe(shown, look);
    if (isNew) {
        XMapRaised(m_display, shown.id);
        if (look.kind == WindowLook::Menu) {
            m_menus.push_back(window);
            grabForMenu();
        }
    } else if (old != look.client) {
        shown.placedAt = NextRequest(m_display);
        const Area client = outer(look.client);
        XMoveResizeWindow(m_display, shown.id, client.left, client.top, std::max(1, client.width()),
                          std::max(1, client.height()));
    }
}

void X11Outlet::hide(OutletWindow window)
{
    auto found = m_windows.find(window);
    if (found == m_windows.end())
        return;
    if (found->second.input)
        XDestroyIC(found->second.input);
    XDestroyWindow(m_display, found->second.id);
    m_windows.erase(found);
    if (m_focus == window) {
        m_focus = 0;
        m_focusLost = Clock::now();
    }
    if (auto menu = std::find(m_menus.begin(), m_menus.end(), window); menu != m_menus.end()) {
        m_menus.erase(menu);
        grabForMenu();
    }
    XFlush(m_display); // it must go at once, also when the program now works for long
}

// An open menu takes all mouse input; presses outside it are told by their place.
void X11Outlet::grabForMenu()
{
    if (m_menus.empty())
        XUngrabPointer(m_display, CurrentTime);
    else
        XGrabPointer(m_display, m_windows[m_menus.back()].id, True,
                     ButtonPressMask | ButtonReleaseMask | PointerMotionMask, GrabModeAsync, GrabModeAsync, None, None,
                     CurrentTime);
    XFlush(m_display);
}

void X11Outlet::raise(OutletWindow window)
{
    if (auto found = m_windows.find(window); found != m_windows.end())
        XRaiseWindow(m_display, found->second.id);
}

void X11Outlet::takeFocus(OutletWindow window)
{
    auto found = m_windows.find(window);
    m_wantsFocus = window;
    if (found == m_windows.end() || !found->second.viewable)
        return; // as soon as it can be seen
    m_wantsFocus = 0;
    const ::Window holder = focusHolder();
    // Never from another program.
    if (holder == None || holder == PointerRoot || holder == m_root || windowOf(holder)) {
        m_focusTakenAt = NextRequest(m_display);
        XSetInputFocus(m_display, found->second.id, RevertToParent, CurrentTime);
        focusIsIn(window);
    }
}

void X11Outlet::focusIsIn(OutletWindow window)
{
    m_focus = window;
    if (XIC input = m_windows[window].input)
        XSetICFocus(input);
}

void X11Outlet::copy(OutletWindow window, const uint32_t* pixels, int stride, const Area& area)
{
    auto found = m_windows.find(window);
    if (found == m_windows.end())
        return;
    Area from = area, to = outer(area);
    if (m_scale > 1) {
        from = {0, 0, to.width(), to.height()};
        m_enlarged.resize(size_t(from.right) * size_t(from.bottom));
        for (int y = 0; y < from.bottom; y++) {
            const uint32_t* row = pixels + ptrdiff_t(area.top + y / m_scale) * stride + area.left;
            for (int x = 0; x < from.right; x++)
                m_enlarged[size_t(y) * size_t(from.right) + size_t(x)] = row[x / m_scale];
        }
        pixels = m_enlarged.data();
        stride = from.right;
    }
    XImage image{};
    image.width = stride;
    image.height = from.bottom;
    image.format = ZPixmap;
    image.data = const_cast<char*>(reinterpret_cast<const char*>(pixels));
    image.byte_order = image.bitmap_bit_order = LSBFirst;
    image.bitmap_unit = image.bitmap_pad = image.bits_per_pixel = 32;
    image.depth = m_depth;
    image.bytes_per_line = stride * 4;
    if (XInitImage(&image))
        XPutImage(m_display, found->second.id, m_pen, &image, from.left, from.top, to.left, to.top, to.width(),
                  to.height());
}

// ---- The screen

bool X11Outlet::screenSize(int& width, int& height)
{
    width = DisplayWidth(m_display, DefaultScreen(m_display)) / m_scale;
    height = DisplayHeight(m_display, DefaultScreen(m_display)) / m_scale;
    return true;
}

// The extension that tells the monitors has a library of its own. For its one request this is shorter than a package.
std::vector<Area> X11Outlet::monitors()
{
    std::vector<Area> found;
    constexpr CARD8 queryScreens = 5;
    int extension, unused;
    if (!XQueryExtension(m_display, "XINERAMA", &extension, &unused, &unused))
        return found;
    xGenericReply reply;
    LockDisplay(m_display);
    static_cast<xReq*>(_XGetRequest(m_display, CARD8(extension), sizeof(xReq)))->data = queryScreens;
    if (_XReply(m_display, reinterpret_cast<xReply*>(&reply), 0, xFalse))
        for (CARD32 i = 0; i < reply.data00; i++) {
            xRectangle monitor;
            _XRead(m_display, reinterpret_cast<char*>(&monitor), sizeof monitor);
            found.push_back({inner(monitor.x), inner(monitor.y), inner(monitor.x + monitor.width),
                             inner(monitor.y + monitor.height)});
        }
    UnlockDisplay(m_display);
    return found;
}

bool X11Outlet::readScreen(const Area& area, uint32_t* pixels)
{
    const Area from = outer(area);
    XImage* image = XGetImage(m_display, m_root, from.left, from.top, from.width(), from.height(), AllPlanes, ZPixmap);
    if (!image)
        return false;
    for (int y = 0; y < area.height(); y++)
        for (int x = 0; x < area.width(); x++)
            *pixels++ = XGetPixel(image, x * m_scale, y * m_scale) & 0xFFFFFF;
    XDestroyImage(image);
    return true;
}

// ---- Events

void X11Outlet::poll(OutletListener& listener, int timeout)
{
    XFlush(m_display);
    if (m_focus != m_reportedFocus)
        timeout = std::min(timeout, 50);
    if (timeout > 0 && !XPending(m_display)) {
        pollfd connection = {ConnectionNumber(m_display), POLLIN, 0};
        ::poll(&connection, 1, timeout);
    }
    while (XPending(m_display)) {
        XEvent event;
        XNextEvent(m_display, &event);
        m_looked = {};
        if (!XFilterEvent(&event, None))
            handle(event, listener);
    }
    if (std::exchange(m_left, false))
        listener.pointerLeft(m_leftX, m_leftY);
    reportFocus(listener);
}

// The state that X11 tells is the one before the event. Many window managers keep Alt with the mouse for themselves, so
// Super does the same.
void tellModifiers(unsigned state, OutletListener& listener)
{
    listener.modifiersHeld(state & ShiftMask, state & ControlMask, state & AltMasks);
}

void X11Outlet::handle(XEvent& event, OutletListener& listener)
{
    const OutletWindow window = windowOf(event.xany.window);
    if (event.type == SelectionRequest)
        answerSelection(event.xselectionrequest);
    else if (event.type == SelectionClear)
        m_ownsClipboard = false;
    else if (event.type == MappingNotify)
        XRefreshKeyboardMapping(&event.xmapping);
    else if (event.type == KeymapNotify) // follows a new focus: other keys were let go in another program
        std::erase_if(m_pressed, [&](const auto& key) {
            return !(event.xkeymap.key_vector[key.first / 8] >> (key.first % 8) & 1);
        });
    if (!window)
        return;
    Shown& shown = m_windows[window];
    switch (event.type) {
    case KeyPress:
    case KeyRelease:
        reportFocus(listener); // the key is for the window that has it now
        tellModifiers(event.xkey.state, listener);
        handleKey(event.xkey, listener);
        break;
    case ButtonPress:
    case ButtonRelease: {
        const XButtonEvent& button = event.xbutton;
        tellModifiers(button.state, listener);
        reportFocus(listener);
        static const int keys[] = {0, 1, 4, 2}; // left, middle, right; the next two are the wheel
        const int x = inner(button.x_root), y = inner(button.y_root);
        if (button.button >= 1 && button.button <= 3)
            listener.buttonChanged(keys[button.button], event.type == ButtonPress, x, y, uint32_t(button.time));
        else if (event.type == ButtonPress && (button.button == Button4 || button.button == Button5))
            listener.wheelTurned(button.button == Button4 ? 1 : -1, x, y);
        // While a button is held all moves are told. Now the pointer may be over another program.
        const Area area = outer(shown.look.client);
        if (event.type == ButtonRelease &&
            (button.x < 0 || button.y < 0 || button.x >= area.width() || button.y >= area.height()))
            m_left = true, m_leftX = x, m_leftY = y;
        break;
    }
    case MotionNotify:
        m_left = false;
        tellModifiers(event.xmotion.state, listener);
        listener.pointerMoved(inner(event.xmotion.x_root), inner(event.xmotion.y_root));
        break;
    case EnterNotify:
        m_left = false;
        tellModifiers(event.xcrossing.state, listener);
        if (event.xcrossing.mode != NotifyGrab)
            listener.pointerMoved(inner(event.xcrossing.x_root), inner(event.xcrossing.y_root));
        break;
    case LeaveNotify:
        if (event.xcrossing.mode != NotifyGrab)
            m_left = true, m_leftX = inner(event.xcrossing.x_root), m_leftY = inner(event.xcrossing.y_root);
        break;
    case Expose: {
        const XExposeEvent& part = event.xexpose;
        listener.exposed(window, inner({part.x, part.y, part.x + part.width, part.y + part.height}));
        break;
    }
    case MapNotify:
        shown.viewable = true;
        if (m_wantsFocus == window)
            takeFocus(window);
        break;
    case UnmapNotify:
        shown.viewable = false;
        break;
    case ConfigureNotify: {
        while (XCheckTypedWindowEvent(m_display, shown.id, ConfigureNotify, &event))
            ; // only the last one matters while the user drags an edge
        if (event.xany.serial < shown.placedAt)
            break;
        int x, y;
        ::Window unused;
        XTranslateCoordinates(m_display, shown.id, m_root, 0, 0, &x, &y, &unused);
        const int left = inner(x), top = inner(y);
        const Area size = inner({0, 0, event.xconfigure.width, event.xconfigure.height});
        const Area now = {left, top, left + size.right, top + size.bottom};
        if (std::exchange(shown.look.client, now) != now)
            listener.placed(window, now);
        break;
    }
    case ClientMessage:
        if (Atom(event.xclient.data.l[0]) == atom("WM_DELETE_WINDOW"))
            listener.closeRequested(window);
        break;
    case FocusIn:
    case FocusOut:
        if (event.xany.serial < m_focusTakenAt || event.xfocus.mode == NotifyGrab ||
            event.xfocus.mode == NotifyUngrab || event.xfocus.detail == NotifyPointer)
            break;
        if (event.type == FocusIn)
            focusIsIn(window);
        else if (m_focus == window) {
            m_focus = 0;
            m_focusLost = Clock::now();
        }
        break;
    }
}

// Between two windows of ours the focus is nowhere for a moment. That is no change to another program.
void X11Outlet::reportFocus(OutletListener& listener)
{
    if (m_focus == m_reportedFocus || (!m_focus && millisecondsSince(m_focusLost) < 200))
        return;
    m_reportedFocus = m_focus;
    listener.focusChanged(m_focus);
}

void X11Outlet::handleKey(XKeyEvent& event, OutletListener& listener)
{
    const bool down = event.type == KeyPress;
    char typed[1024] = {}; // an input method may hand over whole sentences
    int length = 0;
    if (down) {
        const Shown& shown = m_windows[windowOf(event.window)];
        Status status = 0;
        KeySym unused;
        length = shown.input ? Xutf8LookupString(shown.input, &event, typed, sizeof typed, &unused, &status)
                             : XLookupString(&event, typed, sizeof typed, &unused, nullptr);
        length = status == XBufferOverflow ? 0 : length;
    }
    const KeySym sign = signOf(event.keycode);
    int key = keyOf(sign);
    const bool keypad = sign >= XK_KP_Space && sign <= XK_KP_9;
    const bool types = length && static_cast<unsigned char>(typed[0]) >= 32 && typed[0] != 127;
    if (!key || (keypad && types)) // with Num Lock the keypad types digits
        key = OtherKey;
    const bool repeats = down && m_pressed.count(event.keycode);
    if (down && event.keycode) // what dead keys and input methods compose comes with 0: no key is held
        m_pressed[event.keycode] = key;
    else if (auto pressed = m_pressed.find(event.keycode); pressed != m_pressed.end()) {
        key = pressed->second;
        m_pressed.erase(pressed);
    }
    listener.keyChanged({key, down, repeats, keypad, std::string(typed, length)});
}

// ---- Live state

void X11Outlet::look(bool fresh)
{
    if (!fresh && millisecondsSince(m_looked) < 2) // some loops ask for several keys in a row
        return;
    m_looked = Clock::now();
    ::Window unused;
    int x, y;
    XQueryPointer(m_display, m_root, &unused, &unused, &m_x, &m_y, &x, &y, &m_state);
    if (windowOf(focusHolder()))
        XQueryKeymap(m_display, m_keys);
    else // another program's keys
        std::fill(std::begin(m_keys), std::end(m_keys), 0);
}

// The key's own sign, without Shift. On other alphabets the Latin one counts: Ctrl+C works everywhere.
KeySym X11Outlet::signOf(unsigned keycode)
{
    KeySym sign = XkbKeycodeToKeysym(m_display, KeyCode(keycode), 0, 0);
    for (int i = 0; i < 8 && !keyOf(sign); i++) // at last with Shift: French keyboards have the digits there
        sign = XkbKeycodeToKeysym(m_display, KeyCode(keycode), i % 4, i / 4);
    return sign;
}

bool X11Outlet::keyDown(int key, bool& down)
{
    static const std::map<int, unsigned> masks = {{1, Button1Mask},      {2, Button3Mask},          {4, Button2Mask},
                                                  {KeyShift, ShiftMask}, {KeyControl, ControlMask}, {KeyAlt, AltMasks}};
    look(false);
    if (auto mask = masks.find(key); mask != masks.end()) {
        down = m_state & mask->second;
        return true;
    }
    std::vector<unsigned> keycodes = key == KeyEscape ? waitingPresses() : std::vector<unsigned>();
    for (unsigned code = 8; code < 256; code++)
        if (m_keys[code / 8] >> (code % 8) & 1)
            keycodes.push_back(code);
    down = std::any_of(keycodes.begin(), keycodes.end(), [&](unsigned code) { return keyOf(signOf(code)) == key; });
    return true;
}

// Long operations ask for Escape now and then. A short press between two questions waits here, and stays.
std::vector<unsigned> X11Outlet::waitingPresses()
{
    std::vector<unsigned> keycodes;
    XEvent unused;
    XCheckIfEvent(
        m_display, &unused,
        [](Display*, XEvent* event, XPointer found) {
            if (event->type == KeyPress)
                reinterpret_cast<std::vector<unsigned>*>(found)->push_back(event->xkey.keycode);
            return False;
        },
        reinterpret_cast<XPointer>(&keycodes));
    return keycodes;
}

bool X11Outlet::pointer(int& x, int& y)
{
    look(true);
    x = inner(m_x);
    y = inner(m_y);
    return true;
}

// ---- Cursor, sound

Cursor X11Outlet::makeCursor(const Picture& picture)
{
    // X11's own cursors have two colours and clear pixels.
    const int width = picture.width * m_scale, height = picture.height * m_scale, stride = (width + 7) / 8;
    std::vector<char> black(size_t(stride) * height), seen = black;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const uint32_t pixel = picture.pixels[size_t(y / m_scale) * picture.width + x / m_scale];
            const size_t at = size_t(y) * stride + x / 8;
            seen[at] |= char((pixel >> 31) << x % 8);
            black[at] |= char((pixel >> 15 & 1 ? 0 : 1) << x % 8);
        }
    auto bitmap = [&](std::vector<char>& bits) {
        return XCreateBitmapFromData(m_display, m_root, bits.data(), width, height);
    };
    const Pixmap source = bitmap(black), mask = bitmap(seen);
    XColor dark{}, light{};
    light.red = light.green = light.blue = 0xFFFF;
    const Cursor cursor =
        XCreatePixmapCursor(m_display, source, mask, &dark, &light, picture.hotX * m_scale, picture.hotY * m_scale);
    XFreePixmap(m_display, source);
    XFreePixmap(m_display, mask);
    return cursor;
}

void X11Outlet::setCursor(int id, const Picture* picture)
{
    if (!m_cursors.count(id))
        m_cursors[id] = picture ? makeCursor(*picture)
                                : XCreateFontCursor(m_display, id == TextCursor   ? XC_xterm
                                                               : id == WaitCursor ? XC_watch
                                                               : id == HandCursor ? XC_hand2
                                                                                  : XC_left_ptr);
    m_cursor = m_cursors[id];
    for (auto& [window, shown] : m_windows)
        XDefineCursor(m_display, shown.id, m_cursor);
    XFlush(m_display); // also while no messages are handled
}

void X11Outlet::beep()
{
    XBell(m_display, 0);
    XFlush(m_display);
}

// ---- Clipboard

void X11Outlet::offerClipboard(const std::string& text)
{
    m_clipboard = text;
    XSetSelectionOwner(m_display, atom("CLIPBOARD"), m_private, CurrentTime);
    m_ownsClipboard = XGetSelectionOwner(m_display, atom("CLIPBOARD")) == m_private;
}

void X11Outlet::answerSelection(const XSelectionRequestEvent& request)
{
    XSelectionEvent reply{};
    reply.type = SelectionNotify;
    reply.requestor = request.requestor;
    reply.selection = request.selection;
    reply.target = request.target;
    reply.time = request.time;
    reply.property = request.property ? request.property : request.target;
    if (request.target == atom("TARGETS")) {
        const long targets[] = {long(atom("TARGETS")), long(atom("UTF8_STRING"))};
        XChangeProperty(m_display, request.requestor, reply.property, XA_ATOM, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(targets), 2);
    } else if (request.target == atom("UTF8_STRING"))
        XChangeProperty(m_display, request.requestor, reply.property, request.target, 8, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(m_clipboard.data()), int(m_clipboard.size()));
    else
        reply.property = None;
    XSendEvent(m_display, request.requestor, False, 0, reinterpret_cast<XEvent*>(&reply));
}

bool X11Outlet::fetchClipboard(std::string& text)
{
    const Atom property = atom("VOLUMORA_CLIPBOARD");
    XConvertSelection(m_display, atom("CLIPBOARD"), atom("UTF8_STRING"), property, m_private, CurrentTime);
    XFlush(m_display);
    const Clock::time_point start = Clock::now();
    XEvent event;
    while (!XCheckTypedWindowEvent(m_display, m_private, SelectionNotify, &event)) {
        const int left = 500 - millisecondsSince(start);
        if (left <= 0)
            return false;
        pollfd connection = {ConnectionNumber(m_display), POLLIN, 0};
        ::poll(&connection, 1, std::min(left, 20));
    }
    if (event.xselection.property == None)
        return false;
    Atom type;
    int format;
    unsigned long count, left;
    unsigned char* data = nullptr;
    XGetWindowProperty(m_display, m_private, property, 0, 1 << 24, True, AnyPropertyType, &type, &format, &count, &left,
                       &data);
    const bool isText = data && format == 8;
    if (isText)
        text.assign(reinterpret_cast<char*>(data), count);
    if (data)
        XFree(data);
    return isText;
}

}

std::unique_ptr<Outlet> openX11()
{
    Display* display = XOpenDisplay(nullptr);
    if (!display) {
        logLine("X11: the display cannot be opened");
        return nullptr;
    }
    auto outlet = std::make_unique<X11Outlet>(display);
    if (!outlet->canShow()) {
        logLine("X11: the display has no 24-bit colours");
        return nullptr;
    }
    return outlet;
}

}
