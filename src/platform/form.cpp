#include "platform/form.h"
#include "platform/context.h"
#include "platform/encoding.h"
#include "platform/own.h"

#include <algorithm>

namespace plat
{

namespace
{

constexpr int kBox = 13; // side of a check box or radio button

struct Button : WindowData {
    int group = 0;
    bool checked = false, pressed = false;
};

Button* buttonOf(const Window* window)
{
    return window ? dynamic_cast<Button*>(window->data.get()) : nullptr;
}
ButtonKind kindOf(const Window& window)
{
    return ButtonKind(window.style & 0xF);
}
bool isPush(const Window& window)
{
    return window.cls->procedure == buttonProcedure && kindOf(window) <= DefaultButton;
}
bool isField(const Window& window)
{
    return window.cls->procedure == editProcedure;
}
bool takesFocus(const Window& window)
{
    auto* canvas = dynamic_cast<Canvas*>(window.data.get());
    return window.enabled() && (window.cls->procedure != staticProcedure || (canvas && canvas->key));
}

Form* formOf(HWND handle)
{
    return reinterpret_cast<Form*>(GetWindowLongPtr(handle, GWLP_USERDATA));
}

// ---- Drawing, after the buttons and boxes of the framework

class Pens
{
public:
    explicit Pens(HDC context) : m_context(context) {}
    void line(int grey, std::initializer_list<POINT> points, int width = 1) const
    {
        HPEN pen = CreatePen(PS_SOLID, width, RGB(grey, grey, grey));
        Selection selected(m_context, pen);
        Polyline(m_context, points.begin(), int(points.size()));
        DeleteObject(pen);
    }

private:
    HDC m_context;
};

void drawPushButton(HDC context, const Window& window, RECT area, bool pressed, bool isDefault)
{
    RECT label = area;
    if (isDefault) { // a second line around it
        Selection line(context, greyBrush(0));
        RoundRect(context, area.left, area.top, area.right, area.bottom, 10, 10);
        area = {area.left + 1, area.top + 1, area.right - 1, area.bottom - 1};
    }
    drawButtonFace(context, area, pressed, IsWindowEnabled(window.handle));
    SetTextColor(context, IsWindowEnabled(window.handle) ? 0 : RGB(0x99, 0x99, 0x99));
    DrawText(context, window.text.data(), int(window.text.size()), &label, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

void drawCheckBox(HDC context, int x, int y, const Button& button)
{
    Pens pens(context);
    int r = x + kBox, b = y + kBox;
    RECT inside{x + 2, y + 2, r - 2, b - 2};
    pens.line(0xFF, {{x, b - 1}, {r - 1, b - 1}, {r - 1, y}});
    pens.line(0x80, {{r - 2, y}, {x, y}, {x, b - 1}});
    pens.line(0xEE, {{x + 1, b - 2}, {r - 2, b - 2}, {r - 2, y + 1}});
    pens.line(0x00, {{r - 3, y + 1}, {x + 1, y + 1}, {x + 1, b - 2}});
    FillRect(context, &inside, greyBrush(button.pressed ? 0x80 : 0xFF));
    if (button.checked)
        pens.line(0x00, {{x + 3, y + 5}, {x + 5, b - 4}, {r - 3, y + 3}}, 2);
}

void drawRadioButton(HDC context, int x, int y, const Button& button)
{
    auto halfDisc = [&](int radius, float from, int grey) {
        Selection brush(context, greyBrush(grey));
        MoveToEx(context, x + kBox / 2, y + kBox / 2, nullptr);
        BeginPath(context);
        AngleArc(context, x + kBox / 2, y + kBox / 2, DWORD(radius), from, 180);
        EndPath(context);
        FillPath(context);
    };
    halfDisc(6, 45, 0x80);
    halfDisc(6, 225, 0xFF);
    halfDisc(5, 225, 0xEE);
    halfDisc(5, 45, 0x00);
    Selection noOutline(context, GetStockObject(NULL_PEN));
    Selection inside(context, greyBrush(button.pressed ? 0x80 : 0xFF));
    Ellipse(context, x + 2, y + 2, x + kBox - 2, y + kBox - 2);
    if (button.checked) {
        Selection dot(context, greyBrush(0));
        Ellipse(context, x + 4, y + 4, x + kBox - 4, y + kBox - 4);
    }
}

void drawButton(HDC context, const Window& window, const Button& button)
{
    RECT area{0, 0, window.width(), window.height()};
    const Form* form = formOf(GetParent(window.handle));
    FillRect(context, &area, greyBrush(kFormGround));
    SetBkMode(context, TRANSPARENT);
    if (isPush(window))
        return drawPushButton(context, window, area, button.pressed, form && form->defaultButton() == window.handle);
    int y = (area.bottom - kBox) / 2;
    (kindOf(window) == CheckBox ? drawCheckBox : drawRadioButton)(context, 0, y, button);
    SetTextColor(context, IsWindowEnabled(window.handle) ? 0 : RGB(0x55, 0x55, 0x55));
    RECT label{kBox + 5, 0, area.right, area.bottom};
    DrawText(context, window.text.data(), int(window.text.size()), &label, DT_VCENTER | DT_SINGLELINE);
    if (form && form->showsFocus() && GetFocus() == window.handle) {
        RECT around{label.left - 2, y - 1, std::min(label.left + textWidth(window.text) + 2, area.right), y + kBox + 1};
        DrawFocusRect(context, &around);
    }
}

void noteFocus(HWND control, UINT message)
{
    Form* form = message == WM_SETFOCUS ? formOf(GetParent(control)) : nullptr;
    if (form)
        form->gotFocus(control);
}

// The procedure of a form's field: it tells the form of every change, which plain fields never do.
LRESULT fieldProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    noteFocus(handle, message);
    Window* window = windowOf(handle);
    std::string before = window ? window->text : "";
    LRESULT result = editProcedure(handle, message, first, second);
    if (message != WM_SETTEXT && message != WM_CREATE && (window = windowOf(handle)) && window->text != before)
        if (Form* form = formOf(GetParent(handle)))
            form->changed(int(intptr_t(window->menuOrId)));
    return result;
}

}

// ---- Faces and sizes

void drawButtonFace(HDC context, const RECT& r, bool pressed, bool enabled)
{
    HPEN outline = CreatePen(PS_SOLID, 1, enabled ? 0 : RGB(0x88, 0x88, 0x88));
    {
        Selection pen(context, outline), face(context, greyBrush(pressed ? 0x66 : 0xB4));
        RoundRect(context, r.left, r.top, r.right, r.bottom, 8, 8);
    }
    DeleteObject(outline);
    if (!enabled)
        return;
    Pens pens(context);
    int light = pressed ? 0x55 : 0xFF, shadow = pressed ? 0x88 : 0x77;
    pens.line(light, {{r.left + 1, r.bottom - 4}, {r.left + 1, r.top + 2}});
    pens.line(light, {{r.left + 3, r.top + 1}, {r.right - 3, r.top + 1}});
    pens.line(shadow, {{r.left + 3, r.bottom - 2}, {r.right - 3, r.bottom - 2}});
    pens.line(shadow, {{r.right - 2, r.bottom - 4}, {r.right - 2, r.top + 2}});
}

int textWidth(const std::string& text)
{
    return LOWORD(GetTabbedTextExtent(ClientContext(nullptr), text.data(), int(text.size()), 0, nullptr));
}

int textHeight(const std::string& text, int width)
{
    RECT room{0, 0, width, 100000}; // the screen can't be drawn on
    return DrawText(ClientContext(nullptr), text.data(), int(text.size()), &room, DT_WORDBREAK);
}

// ---- Controls

LRESULT buttonProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    noteFocus(handle, message);
    Window* window = windowOf(handle);
    if (message == WM_CREATE)
        window->data = std::make_unique<Button>();
    Button* button = buttonOf(window);
    if (!button)
        return 0;
    auto press = [&](bool down) {
        if (std::exchange(button->pressed, down) != down)
            InvalidateRect(handle, nullptr, FALSE);
    };
    auto click = [&] {
        if (Form* form = formOf(GetParent(handle)))
            form->pressed(handle);
    };
    POINT at = pointOf(second);
    bool inside = contains({0, 0, window->width(), window->height()}, at);
    switch (message) {
    case WM_PAINT:
        drawButton(PaintContext(handle), *window, *button);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (!isPush(*window)) // after a click on "Up", Enter still means OK
            SetFocus(handle);
        SetCapture(handle);
        press(true);
        return 0;
    case WM_MOUSEMOVE:
        if (GetCapture() == handle)
            press(inside);
        return 0;
    case WM_LBUTTONUP:
        if (GetCapture() != handle)
            return 0;
        ReleaseCapture();
        press(false);
        if (inside)
            click();
        return 0;
    case WM_KEYDOWN:
        if (first == VK_SPACE)
            click();
        return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        InvalidateRect(handle, nullptr, FALSE);
        return 0;
    case WM_SETTEXT:
        InvalidateRect(handle, nullptr, FALSE);
        break;
    }
    return DefWindowProc(handle, message, first, second);
}

LRESULT staticProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    noteFocus(handle, message);
    Window* window = windowOf(handle);
    auto* canvas = window ? dynamic_cast<Canvas*>(window->data.get()) : nullptr;
    switch (message) {
    case WM_PAINT: {
        PaintContext context(handle);
        RECT area{0, 0, window->width(), window->height()};
        if (canvas) {
            canvas->paint(context, area);
            return 0;
        }
        FillRect(context, &area, greyBrush(kFormGround));
        SetBkMode(context, TRANSPARENT);
        SetTextColor(context, IsWindowEnabled(handle) ? 0 : RGB(0x55, 0x55, 0x55));
        DrawText(context, window->text.data(), int(window->text.size()), &area, DT_WORDBREAK);
        return 0;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_MOUSEMOVE:
    case WM_LBUTTONUP:
        if (!canvas || !canvas->mouse)
            return 0;
        if (message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK) {
            SetFocus(handle);
            SetCapture(handle);
        } else if (GetCapture() != handle) {
            return 0;
        } else if (message == WM_LBUTTONUP) {
            ReleaseCapture();
        }
        canvas->mouse(message, pointOf(second));
        return 0;
    case WM_KEYDOWN:
        if (canvas && canvas->key)
            canvas->key(first);
        return 0;
    case WM_CHAR:
        if (canvas && canvas->typed && first >= ' ' && first < 256)
            canvas->typed(char(first));
        return 0;
    case WM_MOUSEWHEEL:
        if (canvas && canvas->wheel)
            canvas->wheel(int16_t(HIWORD(first)) / 120);
        return 0;
    case WM_SETTEXT:
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        InvalidateRect(handle, nullptr, FALSE);
        break;
    }
    return DefWindowProc(handle, message, first, second);
}

LRESULT formProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    Form* form = formOf(handle);
    switch (message) {
    case WM_PAINT: {
        RECT area;
        GetClientRect(handle, &area);
        FillRect(PaintContext(handle), &area, greyBrush(kFormGround));
        return 0;
    }
    case WM_CLOSE:
        if (form)
            form->press("cancel");
        return 0;
    case WM_ACTIVATE:
        if (form && first == 1)
            form->takeFocus();
        return 0;
    }
    return DefWindowProc(handle, message, first, second);
}

// ---- The form

Form::Form(HWND owner, const std::string& title, int width, int height)
{
    RECT frame{0, 0, width, height};
    constexpr DWORD kStyle = WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_CLIPCHILDREN;
    AdjustWindowRectEx(&frame, kStyle, FALSE, 0);
    height = frame.bottom - frame.top;
    POINT at;
    GetCursorPos(&at);
    RECT around = monitorAt(at);
    if (IsWindowVisible(owner)) {
        GetWindowRect(owner, &around);
        at = middle(around);
    }
    const RECT screen = monitorAt(at);
    int x = (around.left + around.right - width) / 2, y = (around.top + around.bottom - height) / 2;
    x = std::max<int>(std::min<int>(x, screen.right - width), screen.left);
    y = std::max<int>(std::min<int>(y, screen.bottom - height), screen.top);
    m_window = CreateWindowEx(WS_EX_DLGMODALFRAME, "#form", title.c_str(), kStyle, x, y, width, height, owner, nullptr,
                              nullptr, nullptr);
    SetWindowLongPtr(m_window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    if (Window* window = windowOf(m_window))
        window->owner = GetForegroundWindow();
}

Form::~Form()
{
    // When something was thrown out of run(), the program's windows only hear now that they are active again. What they
    // throw can't leave a destructor; the second attempt finds the form hidden and finishes.
    SetWindowLongPtr(m_window, GWLP_USERDATA, 0);
    for (int attempt = 0; attempt < 2 && IsWindow(m_window); ++attempt) {
        try {
            enableOthers();
            DestroyWindow(m_window);
        } catch (...) {
        }
    }
}

HWND Form::add(const char* cls, int id, const std::string& text, const RECT& r, DWORD style, bool sunken)
{
    return CreateWindowEx(sunken ? DWORD(WS_EX_CLIENTEDGE) : 0, cls, text.c_str(), WS_CHILD | WS_VISIBLE | style,
                          r.left, r.top, r.right - r.left, r.bottom - r.top, m_window,
                          reinterpret_cast<HMENU>(intptr_t(id)), nullptr, nullptr);
}

HWND Form::addText(int id, const std::string& text, const RECT& place)
{
    return add("STATIC", id, text, place, 0);
}

HWND Form::addButton(int id, const std::string& label, const RECT& place, ButtonKind kind, int group)
{
    HWND button = add("BUTTON", id, label, place, kind);
    buttonOf(windowOf(button))->group = group;
    return button;
}

void Form::addAnswers(int right, int top, const std::string& ok, const std::string& cancel)
{
    int middle = right - kButtonWidth;
    addButton(IDCANCEL, cancel, {middle - kFormGap - kButtonWidth, top, middle - kFormGap, top + kButtonHeight});
    addButton(IDOK, ok, {middle, top, right, top + kButtonHeight}, DefaultButton);
}

HWND Form::addField(int id, const std::string& text, const RECT& place)
{
    HWND field = add("EDIT", id, text, place, ES_AUTOHSCROLL, true);
    SetWindowLongPtr(field, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(fieldProcedure));
    return field;
}

HWND Form::addCanvas(int id, const RECT& place, std::unique_ptr<Canvas> canvas, bool sunken)
{
    HWND window = add("STATIC", id, "", place, 0, sunken);
    windowOf(window)->data = std::move(canvas);
    return window;
}

HWND Form::item(int id) const
{
    return GetDlgItem(m_window, id);
}

std::string Form::text(int id) const
{
    const Window* window = windowOf(item(id));
    return window ? window->text : "";
}

void Form::setText(int id, const std::string& text)
{
    if (this->text(id) != text)
        SetWindowText(item(id), text.c_str());
}

bool Form::checked(int id) const
{
    const Button* button = buttonOf(windowOf(item(id)));
    return button && button->checked;
}

void Form::setChecked(int id, bool on)
{
    auto set = [](const Window& window, bool value) {
        if (std::exchange(buttonOf(&window)->checked, value) != value)
            InvalidateRect(window.handle, nullptr, FALSE);
    };
    const Window* changed = windowOf(item(id));
    if (!buttonOf(changed))
        return;
    set(*changed, on);
    if (!on || kindOf(*changed) != RadioButton)
        return;
    for (const Window* other : changed->parent->children)
        if (other != changed && buttonOf(other) && kindOf(*other) == RadioButton &&
            buttonOf(other)->group == buttonOf(changed)->group)
            set(*other, false);
}

std::vector<Window*> Form::controls() const
{
    std::vector<Window*> shown;
    if (const Window* form = windowOf(m_window))
        for (Window* child : form->children)
            if (child->style & WS_VISIBLE)
                shown.push_back(child);
    return shown;
}

HWND Form::defaultButton() const
{
    const Window* focused = windowOf(GetFocus());
    if (focused && focused->parent == windowOf(m_window) && isPush(*focused))
        return focused->handle;
    for (const Window* window : controls())
        if (isPush(*window) && kindOf(*window) == DefaultButton)
            return window->handle;
    return nullptr;
}

void Form::run()
{
    ShowWindow(m_window, SW_SHOW);
    EnumThreadWindows(
        GetCurrentThreadId(),
        [](HWND window, LPARAM data) {
            auto& form = *reinterpret_cast<Form*>(data);
            if (window != form.m_window && IsWindowEnabled(window)) {
                form.m_disabled.push_back(window);
                EnableWindow(window, FALSE);
            }
            return TRUE;
        },
        reinterpret_cast<LPARAM>(this));
    waitForAnswer(*this);
    enableOthers();
    ShowWindow(m_window, SW_HIDE);
}

void Form::gotFocus(HWND control)
{
    m_focus = control;
    for (const Window* window : controls()) // another one may be the default now
        if (isPush(*window))
            InvalidateRect(window->handle, nullptr, FALSE);
}

void Form::takeFocus()
{
    for (const Window* window : controls())
        if (!IsWindow(m_focus) && takesFocus(*window) && (!isPush(*window) || kindOf(*window) == DefaultButton))
            m_focus = window->handle;
    SetFocus(m_focus);
}

void Form::enableOthers()
{
    while (!m_disabled.empty()) {
        HWND window = m_disabled.back();
        m_disabled.pop_back();
        EnableWindow(window, TRUE);
    }
}

void Form::pressed(HWND handle)
{
    const Window* window = windowOf(handle);
    if (!window || !window->enabled())
        return;
    int id = int(intptr_t(window->menuOrId));
    if (isPush(*window)) {
        m_answer = textOutside(window->text);
        return command(id, handle);
    }
    bool on = kindOf(*window) == RadioButton || !checked(id);
    if (on != checked(id)) {
        setChecked(id, on);
        changed(id);
    }
}

bool Form::filter(const MSG& message)
{
    const Window *window = windowOf(message.hwnd), *form = windowOf(m_window);
    if (message.message != WM_KEYDOWN || !window || !form || !window->isInside(*form))
        return false;
    switch (message.wParam) {
    case VK_TAB: {
        std::vector<Window*> stops = controls();
        std::erase_if(stops, [](const Window* w) { return !takesFocus(*w); });
        if (stops.empty())
            return true;
        size_t at = size_t(std::find(stops.begin(), stops.end(), window) - stops.begin()), count = stops.size();
        at = GetKeyState(VK_SHIFT) ? (at + count - 1) % count : at + 1 < count ? at + 1 : 0;
        m_showsFocus = true;
        SetFocus(stops[at]->handle);
        if (isField(*stops[at]))
            SendMessage(stops[at]->handle, EM_SETSEL, 0, -1);
        return true;
    }
    case VK_RETURN:
        pressed(defaultButton());
        return true;
    case VK_ESCAPE:
        press("cancel");
        return true;
    }
    return false;
}

// ---- The answer of a script

std::vector<std::string> Form::texts() const
{
    std::vector<std::string> all;
    if (const Window* form = windowOf(m_window))
        all.push_back(textOutside(form->text));
    for (const Window* window : controls())
        if (!window->text.empty())
            all.push_back(textOutside(window->text));
    return all;
}

int Form::buttonCount() const
{
    std::vector<Window*> shown = controls();
    return int(std::count_if(shown.begin(), shown.end(), [](const Window* w) { return isPush(*w); }));
}

bool Form::set(const std::string& name, const std::string& value)
{
    for (const Window* window : controls()) {
        int id = int(intptr_t(window->menuOrId));
        if (std::to_string(id) != name || !window->enabled())
            continue;
        if (isField(*window)) {
            setText(id, textInside(value));
            changed(id);
            return true;
        }
        if (buttonOf(window) && !isPush(*window)) {
            bool on = value == "on" || value == "1";
            if (on != checked(id))
                pressed(window->handle);
            return on == checked(id);
        }
    }
    return false;
}

bool Form::press(const std::string& button)
{
    if (button == "cancel") {
        m_answer.clear();
        command(IDCANCEL, nullptr);
        return true;
    }
    HWND found = button == "ok" ? defaultButton() : nullptr;
    for (const Window* window : controls())
        if (!found && isPush(*window) && window->enabled() && sameLabel(textOutside(window->text), button))
            found = window->handle;
    if (found)
        pressed(found);
    return found != nullptr;
}

}
