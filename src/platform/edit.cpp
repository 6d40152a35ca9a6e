// The text field, class "EDIT".
//
// The text itself is the window's text; beside it stand only the two ends of the selection, the last change and how far
// the text is scrolled. A field tells its parent nothing: whoever needs to know has taken over its procedure.
#include "platform/context.h"
#include "platform/core.h"
#include "platform/encoding.h"

#include <algorithm>
#include <cstring>

using namespace plat;

namespace
{

constexpr size_t kMostCharacters = 255; // in a field that sets no limit of its own
constexpr int kMargin = 2;              // left and right of the text; the caret needs it
constexpr UINT kBlinkTimer = 1, kBlinkMs = 500;
constexpr COLORREF kSelection = RGB(45, 98, 232);

struct Edit : WindowData {
    struct State {
        std::string text;
        size_t caret = 0, anchor = 0; // the selection lies between them
    };
    size_t caret = 0, anchor = 0;
    std::optional<State> before; // the last change; undoing it can be undone itself
    bool typing = false;         // characters typed in a row are one change
    bool caretLit = true;
    POINT scroll{}; // of the text to the left and up
    HFONT font = nullptr;
    size_t most = kMostCharacters;
};

// Everything that a message does, for one field.
class Field
{
public:
    Field(Window& window, Edit& edit)
        : m_handle(window.handle), m_window(window), m_edit(edit), m_text(window.text), m_context(m_handle),
          m_font(m_context, edit.font)
    {
        TEXTMETRIC metrics;
        GetTextMetrics(m_context, &metrics);
        m_lineHeight = metrics.tmHeight;
    }

    void setText(const char* text)
    {
        m_text.assign(text, std::min(std::strlen(text), m_edit.most));
        m_edit.before.reset();
        m_edit.scroll = {};
        select(0, 0);
    }

    void select(size_t anchor, size_t caret)
    {
        m_edit.anchor = std::min(anchor, m_text.size());
        m_edit.caret = std::min(caret, m_text.size());
        m_edit.typing = false;
        m_edit.caretLit = true;
        scrollToCaret();
        InvalidateRect(m_handle, nullptr, FALSE);
    }

    void character(WPARAM code)
    {
        switch (code) {
        case 1:
            return select(0, m_text.size());
        case 3:
            return copy();
        case 24:
            copy();
            return replace("");
        case 22:
            return paste();
        case 26:
            return undo();
        case VK_BACK:
            if (first() == last())
                m_edit.anchor = step(m_edit.caret, -1);
            return replace("");
        case VK_RETURN:
            return multiLine() ? replace("\r\n") : void();
        }
        if (code < ' ' || GetKeyState(VK_CONTROL))
            return;
        bool continues = m_edit.typing;
        std::optional<Edit::State> before = m_edit.before;
        std::string letter;
        appendUtf8(letter, code > 255 ? char32_t(code) : unicodeOf(uint8_t(code)));
        insert(letter);
        if (continues)
            m_edit.before = before;
        m_edit.typing = true;
    }

    void key(WPARAM code)
    {
        size_t caret = m_edit.caret;
        const bool byWords = GetKeyState(VK_CONTROL);
        switch (code) {
        case VK_LEFT:
            caret = byWords ? wordBefore(caret) : step(caret, -1);
            break;
        case VK_RIGHT:
            caret = byWords ? wordAfter(caret) : step(caret, 1);
            break;
        case VK_HOME:
            caret = lineStart(caret);
            break;
        case VK_END:
            caret = lineEnd(caret);
            break;
        case VK_UP:
        case VK_DOWN: {
            POINT at = placeOf(caret);
            caret = positionAt({at.x, at.y + (code == VK_UP ? -1 : 1) * m_lineHeight + m_lineHeight / 2});
            break;
        }
        case VK_DELETE:
            if (first() == last())
                m_edit.anchor = step(caret, 1);
            return replace("");
        default:
            return;
        }
        select(GetKeyState(VK_SHIFT) ? m_edit.anchor : caret, caret);
    }

    void mouse(UINT message, POINT at)
    {
        size_t position = positionAt(at);
        if (message == WM_LBUTTONDBLCLK) {
            size_t from = position, to = position;
            while (from > 0 && !isBlank(from - 1))
                --from;
            while (to < m_text.size() && !isBlank(to))
                ++to;
            select(from, to);
        } else {
            bool extends = message == WM_MOUSEMOVE || GetKeyState(VK_SHIFT);
            select(extends ? m_edit.anchor : position, position);
        }
    }

    void paint(HDC context)
    {
        bool enabled = IsWindowEnabled(m_handle), focused = GetFocus() == m_handle;
        RECT client{0, 0, m_window.width(), m_window.height()};
        FillRect(context, &client, greyBrush(enabled ? 255 : 180));
        Selection font(context, m_edit.font);
        SetBkColor(context, kSelection);
        for (size_t start = 0;; start = lineEnd(start) + 2) {
            // Before, in and after the selection.
            size_t end = lineEnd(start), from = std::clamp(first(), start, end), to = std::clamp(last(), start, end);
            size_t edges[] = {start, focused ? from : end, focused ? to : end, end};
            for (int part = 0; part < 3; ++part) {
                if (edges[part] == edges[part + 1])
                    continue;
                bool selected = part == 1;
                POINT at = placeOf(edges[part]);
                RECT box{at.x, at.y, at.x + widthOf(edges[part], edges[part + 1]), at.y + m_lineHeight};
                SetBkMode(context, selected ? OPAQUE : TRANSPARENT);
                SetTextColor(context, selected ? 0xFFFFFF : enabled ? 0 : RGB(100, 100, 100));
                DrawText(context, piece(edges[part], edges[part + 1]).c_str(), -1, &box, DT_SINGLELINE);
            }
            if (end == m_text.size())
                break;
        }
        if (focused && m_edit.caretLit && first() == last()) {
            POINT at = placeOf(m_edit.caret);
            RECT line{at.x, at.y, at.x + 1, at.y + m_lineHeight};
            FillRect(context, &line, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
        }
    }

private:
    bool multiLine() const { return m_window.style & ES_MULTILINE; }
    size_t first() const { return std::min(m_edit.caret, m_edit.anchor); }
    size_t last() const { return std::max(m_edit.caret, m_edit.anchor); }
    size_t lineStart(size_t at) const
    {
        size_t before = at ? m_text.rfind('\n', at - 1) : m_text.npos;
        return before == m_text.npos ? 0 : before + 1;
    }
    size_t lineEnd(size_t at) const { return std::min(m_text.find("\r\n", at), m_text.size()); }

    // The next place for the caret; a line end counts as one, and so do the bytes of a letter.
    size_t step(size_t at, int direction) const
    {
        if (direction < 0)
            at = at < 2 || m_text.compare(at - 2, 2, "\r\n") ? at - (at > 0) : at - 2;
        else if (at < m_text.size())
            at += m_text.compare(at, 2, "\r\n") ? 1 : 2;
        while (keptAsUtf8(m_text) && at < m_text.size() && (m_text[at] & 0xC0) == 0x80)
            at += size_t(direction);
        return at;
    }

    // A part of the text, as a text of its own and for the rest of the machine
    std::string piece(size_t from, size_t to) const
    {
        const std::string part = m_text.substr(from, to - from);
        return keptAsUtf8(m_text) ? textInside(part) : part;
    }
    std::string outside(size_t from, size_t to) const
    {
        const std::string part = m_text.substr(from, to - from);
        return keptAsUtf8(m_text) ? part : toUtf8(part);
    }

    bool isBlank(size_t at) const { return strchr(" \r\n", m_text[at]); }
    size_t wordBefore(size_t at) const
    {
        while (at > 0 && isBlank(at - 1))
            at--;
        while (at > 0 && !isBlank(at - 1))
            at--;
        return at;
    }
    size_t wordAfter(size_t at) const
    {
        while (at < m_text.size() && !isBlank(at))
            at++;
        while (at < m_text.size() && isBlank(at))
            at++;
        return at;
    }

    int widthOf(size_t from, size_t to) const
    {
        const std::string text = piece(from, to);
        return LOWORD(GetTabbedTextExtent(m_context, text.data(), int(text.size()), 0, nullptr));
    }

    // Where the first line begins: a single line stands in the middle, one row higher when it doesn't fit.
    int top() const
    {
        int spare = m_window.height() - m_lineHeight;
        return multiLine() ? std::min(spare, 1) : spare >= 0 ? spare / 2 : (spare - 1) / 2;
    }
    POINT placeOf(size_t position) const
    {
        size_t start = lineStart(position);
        int line = int(std::count(m_text.begin(), m_text.begin() + ptrdiff_t(start), '\n'));
        return {kMargin + widthOf(start, position) - m_edit.scroll.x, top() + line * m_lineHeight - m_edit.scroll.y};
    }
    size_t positionAt(POINT at) const
    {
        size_t start = 0;
        while (placeOf(start).y + m_lineHeight <= at.y && lineEnd(start) != m_text.size())
            start = lineEnd(start) + 2;
        size_t position = start, end = lineEnd(start);
        for (size_t next; position < end; position = next) {
            next = step(position, 1);
            if (placeOf(position).x + widthOf(position, next) / 2 >= at.x)
                break;
        }
        return position;
    }

    void scrollToCaret()
    {
        POINT at = placeOf(m_edit.caret);
        int right = m_window.width() - kMargin, bottom = std::max(m_window.height(), top() + m_lineHeight);
        int widest = 0;
        for (size_t start = 0; start <= m_text.size(); start = lineEnd(start) + 2)
            widest = std::max(widest, widthOf(start, lineEnd(start)));
        m_edit.scroll.x += std::min(at.x - kMargin, 0) + std::max(at.x - right, 0);
        m_edit.scroll.x = std::clamp(m_edit.scroll.x, 0, std::max(0, kMargin + widest - right));
        m_edit.scroll.y += std::min(at.y - top(), 0) + std::max(at.y + m_lineHeight - bottom, 0);
    }

    // Puts a text in the place of the selection, as much of it as the field can hold.
    void replace(std::string text)
    {
        if (keptAsUtf8(m_text))
            return replaceWithin(toUtf8(text));
        text.resize(std::min(text.size(), m_edit.most - (m_text.size() - (last() - first()))));
        if (text.ends_with('\r'))
            text.pop_back();
        if (text.empty() && first() == last())
            return;
        m_edit.before = now();
        size_t start = first();
        m_text.replace(start, last() - start, text);
        select(start + text.size(), start + text.size());
    }

    // The whole text changes its form when the first letter comes that Windows-1252 hasn't got, or the last one goes.
    void replaceWithin(const std::string& utf8)
    {
        const std::string before = outside(0, first()) + utf8;
        const std::string text = textInside(before + outside(last(), m_text.size()));
        if (text.size() > m_edit.most || (utf8.empty() && first() == last()))
            return;
        m_edit.before = now();
        m_text = text;
        const size_t caret = (keptAsUtf8(text) ? before : textInside(before)).size();
        select(caret, caret);
    }

    void insert(const std::string& utf8)
    {
        std::string text;
        if (fromUtf8(utf8, text))
            replace(text);
        else
            replaceWithin(utf8);
    }

    Edit::State now() const { return {m_text, m_edit.caret, m_edit.anchor}; }

    void undo()
    {
        if (!m_edit.before)
            return;
        Edit::State after = now();
        m_text = m_edit.before->text;
        select(m_edit.before->anchor, m_edit.before->caret);
        m_edit.before = after;
    }

    void copy()
    {
        if (first() < last())
            setClipboardText(utf16FromUtf8(outside(first(), last())));
    }

    void paste()
    {
        std::string text = utf8FromUtf16(clipboardText());
        if (!multiLine())
            text.resize(std::min(text.find_first_of("\r\n"), text.size()));
        if (!text.empty())
            insert(text);
    }

    HWND m_handle;
    Window& m_window;
    Edit& m_edit;
    std::string& m_text;
    ClientContext m_context;
    Selection m_font;
    int m_lineHeight = 0;
};

void blink(HWND handle, UINT, UINT_PTR, DWORD)
{
    if (Window* window = windowOf(handle)) {
        Edit& edit = static_cast<Edit&>(*window->data);
        edit.caretLit = !edit.caretLit;
        InvalidateRect(handle, nullptr, FALSE);
    }
}

}

LRESULT plat::editProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    Window* window = windowOf(handle);
    if (!window)
        return 0;
    if (message == WM_CREATE) {
        auto edit = std::make_unique<Edit>();
        edit->font = static_cast<HFONT>(GetStockObject(DEFAULT_FONT));
        window->data = std::move(edit);
        window->text.resize(std::min(window->text.size(), kMostCharacters));
        return 0;
    }
    if (!window->data)
        return DefWindowProc(handle, message, first, second);
    Edit& edit = static_cast<Edit&>(*window->data);
    switch (message) {
    case WM_SETTEXT:
        Field(*window, edit).setText(reinterpret_cast<const char*>(second));
        return TRUE;
    case WM_SETFONT:
        edit.font = reinterpret_cast<HFONT>(first);
        InvalidateRect(handle, nullptr, FALSE);
        return 0;
    case EM_SETLIMITTEXT:
        edit.most = first;
        return 0;
    case EM_SETSEL: {
        // (0, -1) selects everything, (-1, 0) nothing.
        bool none = int(first) < 0;
        Field(*window, edit).select(none ? edit.caret : size_t(first), none ? edit.caret : size_t(second));
        return 0;
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        edit.caretLit = true;
        if (outlet().hasDisplay() && message == WM_SETFOCUS)
            SetTimer(handle, kBlinkTimer, kBlinkMs, blink);
        else
            KillTimer(handle, kBlinkTimer);
        InvalidateRect(handle, nullptr, FALSE);
        return 0;
    case WM_CHAR:
        Field(*window, edit).character(first);
        return 0;
    case WM_KEYDOWN:
        Field(*window, edit).key(first);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        SetFocus(handle);
        if (message == WM_LBUTTONDOWN)
            SetCapture(handle);
        if ((window = windowOf(handle)))
            Field(*window, edit).mouse(message, pointOf(second));
        return 0;
    case WM_MOUSEMOVE:
        if (GetCapture() == handle)
            Field(*window, edit).mouse(message, pointOf(second));
        return 0;
    case WM_LBUTTONUP:
        if (GetCapture() == handle)
            ReleaseCapture();
        return 0;
    case WM_PAINT:
        Field(*window, edit).paint(PaintContext(handle));
        return 0;
    }
    return DefWindowProc(handle, message, first, second);
}
