// Popup menus.
//
// Each open level is a window of its own. The first one holds the mouse, so every press is seen, also those outside,
// and is then handed to the level under the pointer. The owner draws its own items; the layer draws the ground, the
// choice, separators, submenus and everything else around them.
#include "platform/context.h"
#include "platform/core.h"
#include "platform/encoding.h"
#include "platform/own.h"

#include <algorithm>
#include <cstdlib>

using namespace plat;

namespace
{

struct Item {
    UINT flags = 0, id = 0;
    HMENU submenu = nullptr;
    std::string text;
    bool can(bool choose) const { return !(flags & (MF_SEPARATOR | MF_GRAYED)) && (!choose || !submenu); }
};

struct Menu {
    std::vector<Item> items;
};

HandleTable<Menu>& menus()
{
    static auto& table = *new HandleTable<Menu>;
    return table;
}

constexpr int kBorder = 1, kPadding = 3; // around all items
constexpr int kRowPadding = 2;           // above and below each item
constexpr int kSeparatorHeight = 7;
constexpr int kTextLeft = 22, kTextRight = 22; // room for a mark, and for the arrow of a submenu
constexpr int kArrowHeight = 14;               // of the rows that scroll a menu higher than the screen
constexpr UINT kScrollTimer = 1, kScrollMs = 40, kOpenTimer = 2, kOpenMs = 200;
constexpr int kJitter = 4; // a hand that clicks moves so far
constexpr int kNone = -1;

HFONT menuFont()
{
    static HFONT font = CreateFont(14, 0, 0, 0, FW_NORMAL, 0, 0, 0, DEFAULT_CHARSET, 0, 0, 0, 0, "Arial");
    return font;
}

void fill(HDC context, const RECT& area, int grey)
{
    FillRect(context, &area, greyBrush(grey));
}

// A triangle with its tip at (x, y), `size` pixels high.
void drawArrow(HDC context, int x, int y, int dx, int dy, int size)
{
    for (int i = 0; i < size; ++i) {
        RECT line = dx ? RECT{x - dx * i, y - i, x - dx * i + 1, y + i + 1}
                       : RECT{x - i, y - dy * i, x + i + 1, y - dy * i + 1};
        fill(context, line, 0);
    }
}

// One open list of items.
struct Level {
    HWND window = nullptr;
    Menu* menu = nullptr;
    std::vector<int> tops; // of the items and, last, the end; before scrolling
    int selected = kNone;
    int openItem = kNone; // whose submenu is the next level
    int scroll = 0;
    bool scrolls = false;
    int width = 0, height = 0;

    int viewTop() const { return kBorder + kPadding + (scrolls ? kArrowHeight : 0); }
    int viewBottom() const { return height - viewTop(); }
    RECT itemRect(int i) const
    {
        int y = viewTop() - scroll;
        return {kBorder, y + tops[size_t(i)], width - kBorder, y + tops[size_t(i) + 1]};
    }
    int count() const { return int(menu->items.size()); }
    const Item& item(int i) const { return menu->items[size_t(i)]; }
    int checkedItem() const
    {
        int i = count() - 1;
        while (i >= 0 && !(item(i).flags & MF_CHECKED))
            --i;
        return i;
    }
    int itemAt(POINT at) const
    {
        for (int i = 0; i < count(); ++i)
            if (contains(itemRect(i), at.x, at.y) && at.y >= viewTop() && at.y < viewBottom())
                return i;
        return kNone;
    }
    bool scrollBy(int rows)
    {
        int most = std::max(0, tops.back() - (viewBottom() - viewTop()));
        return std::exchange(scroll, std::clamp(scroll + rows, 0, most)) != scroll;
    }
};

class PopupMenu : public Prompt
{
public:
    PopupMenu(HMENU menu, HWND owner, POINT at) : m_owner(owner), m_root(menus().find(menu))
    {
        GetCursorPos(&m_start);
        // A menu that hangs on a button opens above it when there is no room below. Else it would lie under the
        // pointer, and a click that slips would choose an item.
        RECT button;
        const bool hangs = GetWindowRect(owner, &button) && std::abs(at.y - button.bottom) <= 2;
        open(m_root, at, at.x, hangs ? button.top : at.y);
        setKeyTarget(m_levels.front().window);
        SetCapture(m_levels.front().window);
    }
    ~PopupMenu() override
    {
        setKeyTarget(nullptr);
        closeFrom(0);
    }

    UINT chosen() const { return m_chosen ? m_chosen->id : 0; }

    // ---- The answer of a script

    bool isMenu() const override { return true; }
    bool isOpen() const override { return !m_closed && (!m_owner || IsWindow(m_owner)); }
    HWND window() const override { return m_levels.front().window; }
    std::vector<std::string> texts() const override
    {
        std::vector<std::string> all;
        collectTexts(*m_root, all);
        return all;
    }
    bool set(const std::string& item, const std::string& value) override
    {
        if (item != "menu")
            return false;
        m_chosen = value == "none" ? nullptr : find(*m_root, value, "");
        m_closed = m_chosen || value == "none";
        return m_closed;
    }
    bool press(const std::string& button) override
    {
        if (button == "ok")
            key(VK_RETURN);
        m_closed = true;
        return button == "ok" || button == "cancel";
    }
    std::string answer() const override { return m_chosen ? label(*m_chosen) : ""; }

    // ---- Input

    LRESULT handle(HWND window, UINT message, WPARAM first, LPARAM second)
    {
        POINT at = pointOf(second);
        switch (message) {
        case WM_PAINT:
            paint(window);
            break;
        case WM_KILLFOCUS: // the user has gone to another window
            m_closed = true;
            break;
        case WM_MOUSEMOVE:
            ClientToScreen(window, &at);
            m_moved |= std::abs(at.x - m_start.x) + std::abs(at.y - m_start.y) > kJitter;
            hover(at);
            break;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDOWN:
        case WM_RBUTTONDBLCLK:
            ClientToScreen(window, &at);
            m_moved = true;
            m_ending = levelAt(at) == nullptr;
            hover(at);
            openSelected();
            break;
        case WM_LBUTTONUP:
        case WM_RBUTTONUP:
            ClientToScreen(window, &at);
            // A release outside only ends the menu when its press was there too; that press was meant for nobody else.
            if (m_ending)
                m_closed = true;
            else if (Level* level = levelAt(at); level && m_moved)
                choose(*level);
            break;
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN:
            key(first);
            break;
        }
        return 0;
    }

private:
    static void timer(HWND window, UINT, UINT_PTR id, DWORD)
    {
        auto* menu = reinterpret_cast<PopupMenu*>(GetWindowLongPtr(window, GWLP_USERDATA));
        if (!menu)
            return;
        if (id == kOpenTimer) {
            KillTimer(window, id);
            menu->openSelected();
        } else {
            POINT at;
            GetCursorPos(&at);
            menu->hover(at);
        }
    }

    // ---- Levels

    // `otherSide`: where the right edge goes when there is no room on the right. `above`: where the lower edge goes
    // when there is none below, unless the menu must begin at `at` or there is no room above either.
    void open(Menu* menu, POINT at, int otherSide, int above)
    {
        Level level;
        level.menu = menu;
        measure(level);
        RECT screen = monitorAt({otherSide, at.y});
        level.scrolls = level.height > screen.bottom - screen.top;
        level.height = std::min<int>(level.height, screen.bottom - screen.top);
        if (at.x + level.width > screen.right)
            at.x = (otherSide < at.x ? otherSide : screen.right) - level.width;
        if (above < at.y && at.y + level.height > screen.bottom && above - level.height >= screen.top)
            at.y = above - level.height;
        at = {std::max(at.x, screen.left), std::max(std::min(at.y, screen.bottom - level.height), screen.top)};
        if (const int i = level.checkedItem(); level.scrolls && i != kNone)
            level.scrollBy(level.tops[size_t(i)] - (level.viewBottom() - level.viewTop()) / 2);

        level.window = CreateWindowEx(0, "#menu", "", WS_POPUP, at.x, at.y, level.width, level.height, m_owner, nullptr,
                                      nullptr, nullptr);
        SetWindowLongPtr(level.window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
        m_levels.push_back(level);
        ShowWindow(level.window, SW_SHOW);
    }

    void closeFrom(size_t first)
    {
        while (m_levels.size() > first) {
            HWND window = m_levels.back().window;
            m_levels.pop_back();
            DestroyWindow(window);
        }
        if (first)
            m_levels.back().openItem = kNone;
    }

    void measure(Level& level) const
    {
        ClientContext screen(nullptr);
        Selection font(screen, menuFont());
        int y = 0;
        for (const Item& item : level.menu->items) {
            level.tops.push_back(y);
            if (item.flags & MF_SEPARATOR) {
                y += kSeparatorHeight;
                continue;
            }
            MEASUREITEMSTRUCT size{item.id, 0, 0};
            if (item.flags & MF_OWNERDRAW) {
                SendMessage(m_owner, WM_MEASUREITEM, 0, reinterpret_cast<LPARAM>(&size));
            } else {
                DWORD extent = GetTabbedTextExtent(screen, item.text.data(), int(item.text.size()), 0, nullptr);
                size.itemWidth = kTextLeft + LOWORD(extent);
                size.itemHeight = HIWORD(extent);
            }
            level.width = std::max(level.width, int(size.itemWidth) + kTextRight + 2 * kBorder);
            y += int(size.itemHeight) + 2 * kRowPadding;
        }
        level.tops.push_back(y);
        level.height = y + 2 * (kBorder + kPadding);
    }

    Level* levelAt(POINT screen)
    {
        for (size_t i = m_levels.size(); i-- > 0;) {
            RECT frame;
            GetWindowRect(m_levels[i].window, &frame);
            if (contains(frame, screen))
                return &m_levels[i];
        }
        return nullptr;
    }

    void select(Level& level, int item)
    {
        if (item != kNone && !level.item(item).can(false))
            item = kNone;
        if (std::exchange(level.selected, item) != item)
            InvalidateRect(level.window, nullptr, FALSE);
    }

    // Scrolls so far that the selected item can be seen.
    void selectByKey(Level& level, int item)
    {
        select(level, item);
        RECT row = level.itemRect(item);
        level.scrollBy(std::min(row.top - level.viewTop(), 0) + std::max(row.bottom - level.viewBottom(), 0));
        InvalidateRect(level.window, nullptr, FALSE);
    }

    void hover(POINT screen)
    {
        Level* level = levelAt(screen);
        if (!level) {
            // What leads to an open submenu stays marked.
            select(m_levels.back(), kNone);
            return;
        }
        POINT at = screen;
        ScreenToClient(level->window, &at);
        int direction = !level->scrolls ? 0 : at.y < level->viewTop() ? -1 : at.y >= level->viewBottom() ? 1 : 0;
        if (direction && level->scrollBy(direction * 18)) {
            SetTimer(level->window, kScrollTimer, kScrollMs, timer);
            InvalidateRect(level->window, nullptr, FALSE);
        } else {
            KillTimer(level->window, kScrollTimer);
        }
        int item = level->itemAt(at);
        if (item == level->selected)
            return;
        select(*level, item);
        // Not at once: on its way into a submenu the pointer crosses other items.
        SetTimer(level->window, kOpenTimer, kOpenMs, timer);
    }

    // Shows the submenu of the item selected last and closes those of others.
    void openSelected()
    {
        POINT pointer;
        GetCursorPos(&pointer);
        Level* level = levelAt(pointer);
        if (level)
            openItem(size_t(level - m_levels.data()));
    }
    void openItem(size_t index)
    {
        Level& level = m_levels[index];
        int item = level.selected;
        if (item == kNone || item == level.openItem)
            return;
        closeFrom(index + 1);
        Menu* submenu = menus().find(level.item(item).submenu);
        if (!submenu)
            return;
        level.openItem = item;
        RECT row = level.itemRect(item);
        POINT at{row.right, row.top - kBorder - kPadding}, left{row.left, 0};
        ClientToScreen(level.window, &at);
        ClientToScreen(level.window, &left);
        open(submenu, at, left.x, at.y);
    }

    void choose(Level& level)
    {
        if (level.selected == kNone)
            return;
        if (!level.item(level.selected).can(true))
            return openItem(size_t(&level - m_levels.data()));
        m_chosen = &level.item(level.selected);
        m_closed = true;
    }

    void key(WPARAM code)
    {
        Level& level = m_levels.back();
        switch (code) {
        case VK_ESCAPE:
        case VK_LEFT:
            if (m_levels.size() > 1)
                closeFrom(m_levels.size() - 1);
            else
                m_closed |= code == VK_ESCAPE;
            break;
        case VK_RETURN:
        case VK_RIGHT: {
            bool submenu = level.selected != kNone && level.item(level.selected).submenu;
            if (submenu || code == VK_RETURN)
                choose(level);
            if (submenu && m_levels.back().selected == kNone)
                key(VK_DOWN);
            break;
        }
        case VK_UP:
        case VK_DOWN: {
            int step = code == VK_UP ? -1 : 1, count = level.count();
            int item = level.selected, checked = level.scrolls ? level.checkedItem() : kNone;
            if (item == kNone) // begins with the checked one, which can be seen
                item = checked != kNone ? checked - step : step < 0 ? count : kNone;
            for (int tries = 0; tries < count; ++tries) {
                item = (item + step + count) % count;
                if (level.item(item).can(false)) {
                    selectByKey(level, item);
                    break;
                }
            }
            break;
        }
        }
    }

    // ---- Drawing

    void paint(HWND window)
    {
        PaintContext context(window);
        auto found = std::find_if(m_levels.begin(), m_levels.end(), [&](const Level& l) { return l.window == window; });
        if (found == m_levels.end())
            return;
        const Level level = *found;
        RECT all{0, 0, level.width, level.height};
        fill(context, all, 255);
        for (int i = 0; i < level.count(); ++i) {
            RECT row = level.itemRect(i);
            if (row.bottom > level.viewTop() && row.top < level.viewBottom())
                drawItem(context, level.item(i), row, i == level.selected);
        }
        if (level.scrolls) {
            int middle = level.width / 2, top = level.viewTop(), bottom = level.viewBottom();
            fill(context, {0, 0, level.width, top}, 255);
            fill(context, {0, bottom, level.width, level.height}, 255);
            if (level.scroll > 0)
                drawArrow(context, middle, top - 9, 0, -1, 4);
            if (level.scroll + bottom - top < level.tops.back())
                drawArrow(context, middle, bottom + 9, 0, 1, 4);
        }
        FrameRect(context, &all, greyBrush(0x55));
    }

    void drawItem(HDC context, const Item& item, const RECT& row, bool selected) const
    {
        if (item.flags & MF_SEPARATOR) {
            int y = (row.top + row.bottom) / 2;
            fill(context, {row.left + 4, y, row.right - 4, y + 1}, 0xBB);
            return;
        }
        RECT inner{row.left, row.top + kRowPadding, row.right, row.bottom - kRowPadding};
        if (item.flags & MF_OWNERDRAW) {
            DRAWITEMSTRUCT draw{item.id, ODA_DRAWENTIRE, selected ? UINT(ODS_SELECTED) : 0, context, inner};
            SendMessage(m_owner, WM_DRAWITEM, 0, reinterpret_cast<LPARAM>(&draw));
        } else {
            Selection font(context, menuFont());
            RECT text = inner;
            if (item.flags & MF_CHECKED && !item.submenu) // its owner marks it
                DrawText(context, " \x95", 2, &text, DT_SINGLELINE);
            text.left += kTextLeft;
            DrawText(context, item.text.data(), int(item.text.size()), &text, DT_SINGLELINE);
        }
        if (item.submenu)
            drawArrow(context, inner.right - 8, (inner.top + inner.bottom) / 2, 1, 0, 4);
        if (selected) {
            // The owner has inverted its part itself.
            bool owners = item.flags & MF_OWNERDRAW;
            RECT above{row.left, row.top, row.right, owners ? inner.top : row.bottom};
            RECT below{row.left, owners ? inner.bottom : row.bottom, row.right, row.bottom};
            InvertRect(context, &above);
            InvertRect(context, &below);
        }
        if (item.flags & MF_GRAYED)
            forVisible(*contextOf(context), row, [](Surface& surface, int y, int left, int right) {
                for (int x = left; x < right; ++x)
                    surface.setPixel(x, y, (surface.pixel(x, y) >> 1 & 0x7F7F7F) + 0x808080);
            });
    }

    // ---- Texts, UTF-8

    // What an item shows, without its mark. An owner may draw what it never gave as a text.
    std::string label(const Item& item) const
    {
        std::string text = textOutside(item.text);
        if (text.empty() && item.flags & MF_OWNERDRAW) {
            BITMAPINFO info{};
            info.bmiHeader = {40, 600, 40, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
            HBITMAP bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, nullptr, nullptr, 0);
            HDC context = CreateCompatibleDC(nullptr);
            SelectObject(context, bitmap);
            drawItem(context, item, {0, 0, 600, 40}, false);
            for (const DrawnText& drawn : contextOf(context)->target().surface->texts())
                text += drawn.text;
            DeleteDC(context);
            DeleteObject(bitmap);
        }
        text.erase(0, text.find_first_not_of(" >\xE2\x80\xA2"));
        return text;
    }

    void collectTexts(const Menu& menu, std::vector<std::string>& all) const
    {
        for (const Item& item : menu.items) {
            if (!(item.flags & MF_SEPARATOR))
                all.push_back(label(item));
            if (const Menu* submenu = menus().find(item.submenu))
                collectTexts(*submenu, all);
        }
    }

    // By its text, "Group/Item" or its id, in all levels.
    const Item* find(const Menu& menu, const std::string& wanted, const std::string& group) const
    {
        size_t slash = wanted.find('/');
        for (const Item& item : menu.items) {
            std::string text = item.flags & MF_SEPARATOR ? "" : label(item);
            bool inGroup = slash != wanted.npos && sameLabel(group, wanted.substr(0, slash)) &&
                           sameLabel(text, wanted.substr(slash + 1));
            if (item.can(true) && (inGroup || sameLabel(text, wanted) || std::to_string(item.id) == wanted))
                return &item;
            const Menu* submenu = menus().find(item.submenu);
            if (const Item* found = submenu ? find(*submenu, wanted, text) : nullptr)
                return found;
        }
        return nullptr;
    }

    HWND m_owner;
    Menu* m_root;
    std::vector<Level> m_levels; // the first one is the menu itself
    const Item* m_chosen = nullptr;
    POINT m_start{};       // of the pointer when the menu opened
    bool m_moved = false;  // a release without a move chooses nothing
    bool m_ending = false; // pressed outside: the release ends it
    bool m_closed = false;
};

}

LRESULT plat::menuProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    auto* menu = reinterpret_cast<PopupMenu*>(GetWindowLongPtr(handle, GWLP_USERDATA));
    if (!menu || message == WM_DESTROY || message == WM_NCDESTROY)
        return DefWindowProc(handle, message, first, second);
    return menu->handle(handle, message, first, second);
}

HMENU CreatePopupMenu()
{
    return static_cast<HMENU>(menus().add(std::make_unique<Menu>()));
}

BOOL AppendMenu(HMENU handle, UINT flags, UINT_PTR idOrSubmenu, const char* text)
{
    Menu* menu = menus().find(handle);
    if (!menu)
        return FALSE;
    Item item;
    item.flags = flags;
    item.text = text && !(flags & MF_SEPARATOR) ? text : "";
    if (flags & MF_POPUP)
        item.submenu = reinterpret_cast<HMENU>(idOrSubmenu);
    else
        item.id = UINT(idOrSubmenu);
    menu->items.push_back(std::move(item));
    return TRUE;
}

BOOL DestroyMenu(HMENU handle)
{
    std::unique_ptr<Menu> menu = menus().take(handle);
    if (!menu)
        return FALSE;
    for (const Item& item : menu->items)
        DestroyMenu(item.submenu);
    return TRUE;
}

int TrackPopupMenu(HMENU handle, UINT, int x, int y, int, HWND owner, const RECT*)
{
    Menu* menu = menus().find(handle);
    if (!menu || menu->items.empty())
        return 0;
    PopupMenu popup(handle, owner, {x, y});
    waitForAnswer(popup);
    return int(popup.chosen());
}
