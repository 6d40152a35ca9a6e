#include "platform/choices.h"
#include "platform/context.h"
#include "platform/encoding.h"

#include <algorithm>
#include <strings.h>

namespace plat
{

namespace
{

constexpr int kRow = 16, kBar = 13, kSmallestThumb = 16, kTextLeft = 22;
constexpr COLORREF kSelection = RGB(45, 98, 232);

void drawFolder(HDC context, int x, int y, bool lit)
{
    RECT tab{x, y, x + 6, y + 2}, body{x, y + 2, x + 13, y + 10};
    FillRect(context, &tab, greyBrush(lit ? 0xFF : 0x66));
    FillRect(context, &body, greyBrush(lit ? 0xFF : 0x88));
    FrameRect(context, &body, greyBrush(lit ? 0xFF : 0x66));
}

void drawDocument(HDC context, int x, int y, bool lit)
{
    RECT sheet{x + 2, y - 1, x + 11, y + 11};
    FrameRect(context, &sheet, greyBrush(lit ? 0xFF : 0x88));
    for (int line = y + 2; line < y + 9; line += 2) {
        RECT text{x + 4, line, x + 9, line + 1};
        FillRect(context, &text, greyBrush(lit ? 0xFF : 0xAA));
    }
}

}

// ---- List

void List::addTo(Form& form, int id, const RECT& place)
{
    auto canvas = std::make_unique<Canvas>();
    canvas->paint = [this](HDC context, const RECT& area) { paint(context, area); };
    canvas->mouse = [this](UINT message, POINT at) { mouse(message, at); };
    canvas->key = [this](WPARAM code) { key(code); };
    canvas->typed = [this](char character) { type(character); };
    canvas->wheel = [this](int steps) { scrollTo(m_scroll - 3 * steps * kRow); };
    m_window = form.addCanvas(id, place, std::move(canvas), true);
}

void List::setRows(std::vector<Row> rows)
{
    m_rows = std::move(rows);
    m_selected = -1;
    scrollTo(0);
}

void List::select(int row)
{
    m_selected = row;
    if (row >= 0)
        scrollTo(std::clamp(m_scroll, (row + 1) * kRow - height(), row * kRow));
    InvalidateRect(m_window, nullptr, FALSE);
}

int List::height() const
{
    const Window* window = windowOf(m_window);
    return window ? window->height() : 0;
}

int List::mostScroll() const
{
    return std::max(0, int(m_rows.size()) * kRow - height());
}

void List::scrollTo(int y)
{
    m_scroll = std::clamp(y, 0, mostScroll());
    InvalidateRect(m_window, nullptr, FALSE);
}

// In the client area; empty when everything fits.
RECT List::thumb() const
{
    if (!mostScroll())
        return {};
    int total = int(m_rows.size()) * kRow, size = std::max(height() * height() / total, kSmallestThumb);
    int top = (height() - size) * m_scroll / mostScroll(), right = windowOf(m_window)->width();
    return {right - kBar, top, right, top + size};
}

void List::choose(int row)
{
    row = std::clamp(row, 0, int(m_rows.size()) - 1);
    if (m_rows.empty() || row == m_selected)
        return;
    select(row);
    if (selected)
        selected();
}

void List::mouse(UINT message, POINT at)
{
    RECT grip = thumb();
    bool press = message != WM_MOUSEMOVE && message != WM_LBUTTONUP;
    if (press && !isEmpty(grip) && at.x >= grip.left) {
        if (contains(grip, at))
            m_grip = at.y - grip.top;
        else
            scrollTo(m_scroll + (at.y < grip.top ? -height() : height()));
    } else if (m_grip >= 0) {
        int room = height() - (grip.bottom - grip.top);
        scrollTo(room > 0 ? (at.y - m_grip) * mostScroll() / room : 0);
        if (message == WM_LBUTTONUP)
            m_grip = -1;
    } else if (press) {
        int row = (at.y + m_scroll) / kRow;
        if (row >= int(m_rows.size()))
            return;
        choose(row);
        if (message == WM_LBUTTONDBLCLK && chosen)
            chosen();
    }
}

void List::key(WPARAM code)
{
    int page = std::max(height() / kRow - 1, 1), count = int(m_rows.size());
    switch (code) {
    case VK_UP:
        return choose(m_selected - 1);
    case VK_DOWN:
        return choose(m_selected + 1);
    case VK_PRIOR:
        return choose(m_selected - page);
    case VK_NEXT:
        return choose(m_selected + page);
    case VK_HOME:
        return choose(0);
    case VK_END:
        return choose(count - 1);
    }
}

// Chooses the next name that begins with what was typed within a second; the chosen one stays while it still fits. A
// letter typed again and again goes through all names that it begins.
void List::type(char character)
{
    const DWORD now = GetTickCount();
    if (now - m_typedAt > 1000)
        m_typed.clear();
    m_typedAt = now;
    m_typed += character;
    auto chooseNext = [&](int first, size_t length) {
        for (int i = 0, count = int(m_rows.size()); i < count; ++i) {
            const int row = (first + i) % count;
            std::string name;
            fromUtf8(m_rows[size_t(row)].text, name);
            if (!strncasecmp(name.c_str(), m_typed.c_str(), length)) {
                choose(row);
                return true;
            }
        }
        return false;
    };
    const bool goesOn = m_typed.size() > 1;
    if (!chooseNext(goesOn ? std::max(m_selected, 0) : m_selected + 1, m_typed.size()) && goesOn &&
        m_typed.find_first_not_of(character) == m_typed.npos)
        chooseNext(m_selected + 1, 1);
}

void List::paint(HDC context, const RECT& area)
{
    FillRect(context, &area, greyBrush(0xFF));
    RECT grip = thumb();
    int right = isEmpty(grip) ? area.right : grip.left;
    SetBkMode(context, TRANSPARENT);
    for (int i = m_scroll / kRow; i < int(m_rows.size()) && i * kRow - m_scroll < area.bottom; ++i) {
        const Row& row = m_rows[size_t(i)];
        RECT place{0, i * kRow - m_scroll, right, (i + 1) * kRow - m_scroll};
        bool lit = i == m_selected;
        if (lit) {
            HBRUSH blue = CreateSolidBrush(kSelection);
            FillRect(context, &place, blue);
            DeleteObject(blue);
        }
        (row.folder ? drawFolder : drawDocument)(context, 4, place.top + 3, lit);
        SetTextColor(context, lit ? 0xFFFFFF : 0);
        std::u16string text = utf16FromUtf8(row.text);
        place.left = kTextLeft;
        DrawTextExW(context, text.data(), int(text.size()), &place, DT_VCENTER | DT_SINGLELINE, nullptr);
    }
    if (isEmpty(grip))
        return;
    RECT track{grip.left, 0, grip.right, area.bottom};
    FillRect(context, &track, greyBrush(0xCC));
    drawButtonFace(context, grip, m_grip >= 0, true);
}

// ---- Choice button

void ChoiceButton::addTo(Form& form, int id, const RECT& place)
{
    auto canvas = std::make_unique<Canvas>();
    canvas->paint = [this](HDC context, const RECT& area) { paint(context, area); };
    canvas->mouse = [this](UINT message, POINT) {
        if (message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK)
            open();
    };
    canvas->key = [this](WPARAM code) {
        if (code == VK_SPACE || code == VK_DOWN)
            open();
    };
    m_window = form.addCanvas(id, place, std::move(canvas));
}

void ChoiceButton::setChoices(std::vector<std::string> labels, int shown)
{
    m_labels = std::move(labels);
    m_shown = shown;
    InvalidateRect(m_window, nullptr, FALSE);
}

void ChoiceButton::open()
{
    struct Menu {
        HMENU handle = CreatePopupMenu();
        bool& open;
        explicit Menu(bool& shown) : open(shown) { open = true; }
        ~Menu()
        {
            DestroyMenu(handle);
            open = false;
        }
    } menu(m_open);
    for (size_t i = 0; i < m_labels.size(); ++i)
        AppendMenu(menu.handle, int(i) == m_shown ? MF_CHECKED : MF_STRING, i + 1, m_labels[i].c_str());
    InvalidateRect(m_window, nullptr, FALSE);
    POINT at{1, windowOf(m_window)->height()};
    ClientToScreen(m_window, &at);
    int choice = TrackPopupMenu(menu.handle, TPM_RETURNCMD, at.x, at.y, 0, m_window, nullptr);
    InvalidateRect(m_window, nullptr, FALSE);
    if (choice && chosen)
        chosen(choice - 1);
}

void ChoiceButton::paint(HDC context, const RECT& area)
{
    constexpr int kArrows = 20;
    FillRect(context, &area, greyBrush(kFormGround));
    drawButtonFace(context, area, m_open, true);
    int middle = area.bottom / 2, x = area.right - kArrows / 2 - 1;
    for (int i = 0; i < 4; ++i) {
        RECT up{x - i, middle - 6 + i, x + i + 1, middle - 5 + i},
            down{x - i, middle + 5 - i, x + i + 1, middle + 6 - i};
        FillRect(context, &up, greyBrush(m_open ? 0xFF : 0));
        FillRect(context, &down, greyBrush(m_open ? 0xFF : 0));
    }
    RECT rule{area.right - kArrows, 2, area.right - kArrows + 1, area.bottom - 2};
    FillRect(context, &rule, greyBrush(0x88));
    if (m_shown < 0 || m_shown >= int(m_labels.size()))
        return;
    SetBkMode(context, TRANSPARENT);
    const std::string& label = m_labels[size_t(m_shown)];
    RECT text{kFormGap, 0, rule.left - 2, area.bottom};
    DrawText(context, label.data(), int(label.size()), &text, DT_VCENTER | DT_SINGLELINE);
}

}
