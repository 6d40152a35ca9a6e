// The native text field does the typing. Its procedure is replaced by one that decides what the keys mean that end it.
//
// Focus changes and notifications set each other off, and either may delete the field. So whatever happens first brings
// texts and focus to their final state, and tells the parent last: a loss of the focus on the way finds nothing new.
#include "ui/edit_field.h"

#include "ui/device.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

static bool beginsWithNumber(const std::string& text)
{
    char* end;
    return std::isfinite(strtod(text.c_str(), &end)) && end != text.c_str();
}

qvEditField::qvEditField(const qvRect& frame, qvWindow* parent, int id, unsigned options)
    : qvControl(frame, parent, "", id), m_options(options)
{
    create();
    m_originalProcedure = reinterpret_cast<WNDPROC>(
        SetWindowLongPtr(handle(), GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(&fieldProcedure)));
    static const qvFont font("MS Sans Serif", 10);
    SendMessage(handle(), WM_SETFONT, reinterpret_cast<WPARAM>(font.object()), 0);
}

qvEditField::~qvEditField()
{
    // What the native window still hears reaches nobody.
    SetWindowLongPtr(handle(), GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(m_originalProcedure));
}

const char* qvEditField::windowClassName() const
{
    return "EDIT";
}

DWORD qvEditField::windowStyle() const
{
    const DWORD style = WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL;
    return m_options & MultiLine ? style | ES_MULTILINE : style;
}

DWORD qvEditField::extendedStyle() const
{
    return WS_EX_CLIENTEDGE;
}

// ---- Texts

std::string qvEditField::text() const
{
    char buffer[256];
    getText(buffer, sizeof buffer);
    return buffer;
}

void qvEditField::getText(char* buffer, int size) const
{
    GetWindowText(handle(), buffer, size);
}

void qvEditField::setText(const char* newText)
{
    if (text() != newText) {
        SetWindowText(handle(), newText);
        if (hasFocus()) // what is typed next takes its place
            SendMessage(handle(), EM_SETSEL, 0, -1);
    }
    m_savedText = m_notifiedText = text();
}

void qvEditField::setInt(int n)
{
    setText(std::to_string(n).c_str());
}

std::string numberText(double x)
{
    char number[32];
    const bool whole = x == std::trunc(x) && std::abs(x) < 1e15;
    snprintf(number, sizeof number, whole ? "%.0f" : "%g", x + 0.0); // + 0.0: no "-0"
    return number;
}

void qvEditField::setDouble(double x)
{
    setText(numberText(x).c_str());
}

int qvEditField::getInt() const
{
    return int(std::clamp<long>(strtol(text().c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

double qvEditField::getDouble() const
{
    return beginsWithNumber(text()) ? strtod(text().c_str(), nullptr) : 0;
}

// ---- The end of typing

bool qvEditField::accept()
{
    const std::string typed = text();
    const bool usable = typed.empty() ? bool(m_options & AllowEmpty)
                                      : !(m_options & DigitsOnly) || typed == m_savedText || beginsWithNumber(typed);
    const std::string notified = m_notifiedText;
    setText(usable ? typed.c_str() : savedText());
    return m_notifiedText != notified;
}

void qvEditField::report(int key)
{
    m_commitKey = key;
    runHandler([this] { notifyParent(DoubleClicked); });
}

void qvEditField::giveFocusTo(qvWindow& window)
{
    const WindowWatch watch(*this);
    m_givesFocus = true;
    window.focus();
    if (watch)
        m_givesFocus = false;
}

void qvEditField::commit()
{
    accept();
    const WindowWatch watch(*this);
    if (m_options & ReselectOnCommit)
        SendMessage(handle(), EM_SETSEL, 0, -1);
    else
        giveFocusTo(*topLevel());
    if (watch)
        report(VK_RETURN);
}

void qvEditField::revert()
{
    setText(savedText());
    const WindowWatch watch(*this);
    if (parent())
        giveFocusTo(*parent());
    if (watch)
        report(VK_ESCAPE);
}

bool endTyping()
{
    const bool isPress = GetKeyState(VK_LBUTTON) < 0;
    if (auto* field = dynamic_cast<qvEditField*>(qvWindow::of(GetFocus())))
        field->topLevel()->focus();
    return !isPress || GetKeyState(VK_LBUTTON) < 0;
}

// ---- Focus

bool qvEditField::hasFocus() const
{
    return GetFocus() == handle();
}

void qvEditField::beginEditing()
{
    if (!isDisabled())
        focus();
}

bool qvEditField::focusFirstField()
{
    if (hasFocus() || isDisabled())
        return false;
    beginEditing();
    return true;
}

void qvEditField::redrawControl()
{
    redraw();
}

void qvEditField::disable()
{
    m_disabled = true;
    EnableWindow(handle(), FALSE);
}

void qvEditField::enable()
{
    m_disabled = false;
    EnableWindow(handle(), TRUE);
}

// ---- Messages

// With Ctrl
static bool isEditingKey(int character)
{
    static constexpr int keys[] = {'A' - '@', 'C' - '@', 'V' - '@', 'X' - '@', VK_BACK, VK_ESCAPE};
    return std::ranges::count(keys, character);
}

void qvEditField::passToWindow(UINT message, WPARAM key, LPARAM details)
{
    const HWND window = topLevel()->handle();
    if (accept())
        report(0);
    if (GetKeyState(VK_CONTROL) < 0) // else this has led to a question: the letter alone would choose a tool
        SendMessage(window, message, key, details);
}

bool qvEditField::handleCharacter(int& character, LPARAM details)
{
    if (GetKeyState(VK_CONTROL) < 0) {
        const bool isUndo = character == 'Z' - '@' || character == 'Y' - '@';
        const bool isForText = isUndo ? text() != m_savedText : isEditingKey(character); // is there typing to undo?
        if (isForText)
            return true;
        passToWindow(WM_CHAR, WPARAM(character), details);
        return false;
    }
    const bool keypad = details >> 24 & 1;
    const WindowWatch watch(*this);
    switch (character) {
    case VK_ESCAPE:
        revert();
        return false;
    case VK_TAB:
        if (accept())
            report(VK_TAB);
        if (watch)
            runHandler([this] { notifyParent(TabPressed); });
        return false;
    case VK_RETURN:
        if (m_options & MultiLine && !keypad) {
            const std::string lines = text();
            return !m_maxLines || std::count(lines.begin(), lines.end(), '\r') + 1 < m_maxLines;
        }
        commit();
        return false;
    case ' ':
        if (!m_spacePassesToParent || !parent())
            break;
        const HWND above = parent()->handle();
        SetFocus(above);
        SendMessage(above, WM_CHAR, ' ', 0);
        return false;
    }
    if (m_options & DigitsOnly && character == ',') // so keypads of many countries write it
        character = '.';
    const bool digit = (character >= '0' && character <= '9') || character == '.' || character == '-';
    if (m_options & DigitsOnly && !digit && character >= ' ')
        return false;
    if (m_options & UpperCase && character >= 'a' && character <= 'z')
        character += 'A' - 'a';
    return true;
}

LRESULT qvEditField::fieldProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    auto* field = static_cast<qvEditField*>(qvWindow::of(handle));
    if (!field)
        return 0;
    const WNDPROC original = field->m_originalProcedure;
    const WindowWatch watch(*field);
    switch (message) {
    case WM_DESTROY: // the parent's native window goes first
        RemoveProp(handle, windowProperty);
        SetWindowLongPtr(handle, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(original));
        break;
    case WM_SETFOCUS:
        CallWindowProc(original, handle, message, first, second);
        if (std::exchange(field->m_leftForProgram, false)) // whoever comes back types on where he was
            return 0;
        return SendMessage(handle, EM_SETSEL, 0, -1);
    case WM_KILLFOCUS:
        field->m_leftForProgram = !first;
        SendMessage(handle, EM_SETSEL, WPARAM(-1), 0);
        CallWindowProc(original, handle, message, first, second);
        if (field->accept() || (field->m_notifyEveryLoss && !field->m_givesFocus && !field->isHidden()))
            field->report(0);
        return 0;
    case WM_LBUTTONDOWN:
        // The click that gives the focus selects everything; the next one sets the caret.
        if (field->hasFocus())
            CallWindowProc(original, handle, message, first, second);
        else
            field->focus();
        if (watch && GetKeyState(VK_CONTROL) < 0) {
            field->m_notifiedText = field->text();
            runHandler([field] { field->notifyParent(reinterpret_cast<intptr_t>(field)); });
        }
        return 0;
    case WM_KEYDOWN: // digits with Ctrl type nothing
        if (GetKeyState(VK_CONTROL) < 0 && first >= '0' && first <= '9') {
            field->passToWindow(message, first, second);
            return 0;
        }
        break;
    case WM_CHAR: {
        int character = int(first);
        if (!field->handleCharacter(character, second))
            return 0;
        first = WPARAM(character);
        break;
    }
    }
    return CallWindowProc(original, handle, message, first, second);
}
