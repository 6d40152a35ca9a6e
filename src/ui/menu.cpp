#include "ui/menu.h"

#include "ui/alerts.h"
#include "ui/device.h"

#include <algorithm>
#include <cstdio>
#include <strings.h>

void (*menuPopupHook)();

// ---- Items

void qvMenuItems::addItem(const char* text, int id, bool bold, bool italic)
{
    if (!id)
        attentionBox("ALERT: 0-based menus aren't allowed. Contact Quorvane Tech Support.");
    m_items.emplace_back();
    m_items.back().text = text;
    m_items.back().id = id;
    m_items.back().bold = bold;
    m_items.back().italic = italic;
}

void qvMenuItems::addSeparator()
{
    m_items.emplace_back();
}

qvMenuItems& qvMenu::addSubmenu(const char* text)
{
    m_items.emplace_back();
    m_items.back().text = text;
    m_items.back().submenu = std::make_unique<qvMenuItems>();
    return *m_items.back().submenu;
}

void qvMenu::clearItems()
{
    m_items.clear();
}

const qvMenuItems::Item* qvMenu::itemAt(const Place& place) const
{
    const auto in = [](const std::vector<Item>& items, int i) {
        return i >= 0 && i < int(items.size()) ? &items[size_t(i)] : nullptr;
    };
    const Item* item = in(m_items, place.index);
    if (!item || place.inner < 0)
        return item;
    return item->submenu ? in(item->submenu->m_items, place.inner) : nullptr;
}

qvMenuItems::Item* qvMenu::itemAt(int index)
{
    return const_cast<Item*>(itemAt(Place{index}));
}

qvMenuItems::Item* qvMenu::itemById(int id)
{
    return const_cast<Item*>(itemAt(placeOfId(id)));
}

template <class Fits>
qvMenu::Place qvMenu::find(Fits fits) const
{
    for (Place place; const Item* item = itemAt(place); place.index++) {
        if (fits(*item, place))
            return place;
        if (item->submenu)
            for (Place inner{place.index, 0}; const Item* found = itemAt(inner); inner.inner++)
                if (fits(*found, inner))
                    return inner;
    }
    return nowhere;
}

qvMenu::Place qvMenu::placeOfId(int id) const
{
    return find([id](const Item& item, const Place&) { return item.id == id && id; });
}

qvMenu::Place qvMenu::placeOfText(const char* text) const
{
    return find([text](const Item& item, const Place&) { return item.id && !strcasecmp(item.text.c_str(), text); });
}

int qvMenu::indexOfText(const char* text) const
{
    return find([text](const Item& item, const Place& place) {
               return place.inner < 0 && !strcasecmp(item.text.c_str(), text);
           })
        .index;
}

int qvMenu::indexOfId(int id) const
{
    return find([id](const Item& item, const Place& place) { return place.inner < 0 && item.id == id; }).index;
}

int qvMenu::idOfText(const char* text) const
{
    const Item* item = itemAt(placeOfText(text));
    return item ? item->id : 0;
}

bool qvMenu::itemTextById(int id, char* buffer, int size) const
{
    const Item* item = itemAt(placeOfId(id));
    if (item)
        snprintf(buffer, size_t(size), "%s", item->text.c_str());
    return item;
}

void qvMenu::setItemTextById(int id, const char* text)
{
    if (Item* item = itemById(id))
        item->text = text;
}

void qvMenu::setItemTextAt(int index, const char* text)
{
    if (Item* item = itemAt(index))
        item->text = text;
}

static void setStyle(auto* item, bool bold, bool italic)
{
    if (item) {
        item->bold = bold;
        item->italic = italic;
    }
}

void qvMenu::setItemStyleById(int id, bool bold, bool italic)
{
    setStyle(itemById(id), bold, italic);
}

void qvMenu::setItemStyleAt(int index, bool bold, bool italic)
{
    setStyle(itemAt(index), bold, italic);
}

void qvMenu::setItemEnabledById(int id, bool enabled)
{
    if (Item* item = itemById(id))
        item->enabled = enabled;
}

void qvMenu::setItemEnabledAt(int index, bool enabled)
{
    if (Item* item = itemAt(index))
        item->enabled = enabled;
}

void qvMenu::setItemChecked(int index, bool on)
{
    if (Item* item = itemAt(index))
        item->checked = on;
}

bool qvMenu::isItemChecked(int index) const
{
    const Item* item = itemAt(Place{index});
    return item && item->checked;
}

// ---- The choice

qvMenu::qvMenu(const qvRect& frame, qvWindow* parent, int id, bool largeFont, const qvColor* color)
    : qvPictureButton(frame, parent, id), m_face(color), m_largeFont(largeFont)
{
}

void qvMenu::setSecondGroupStart(int index)
{
    m_secondStart = std::max(index, 0);
    m_secondChoice = m_secondStart ? Place{m_secondStart} : nowhere;
}

qvMenu::Place& qvMenu::choiceOf(const Place& place)
{
    return m_secondStart && place.index >= m_secondStart && place.inner < 0 ? m_secondChoice : m_choice;
}

void qvMenu::select(const Place& place)
{
    choiceOf(place) = place;
    redrawControl();
}

void qvMenu::selectIndex(int index)
{
    select({index});
}

void qvMenu::selectItemById(int id)
{
    const Place place = placeOfId(id);
    select(place == nowhere ? Place() : place);
}

bool qvMenu::selectItemByText(const char* text)
{
    const Place place = placeOfText(text);
    if (place != nowhere)
        select(place);
    return place != nowhere;
}

int qvMenu::selectedId(int* second) const
{
    const auto idAt = [this](const Place& place) {
        const Item* item = itemAt(place);
        return item && item->id ? item->id : -1;
    };
    if (second)
        *second = idAt(m_secondChoice);
    return idAt(m_choice);
}

int qvMenu::selectedIndex() const
{
    return m_choice.inner < 0 ? m_choice.index : m_choice.inner;
}

bool qvMenu::onKeyDown(qvEvent& event)
{
    const bool back = event.keyCode == 1000 + VK_LEFT || event.keyCode == 1000 + VK_UP;
    if (!back && event.keyCode != 1000 + VK_RIGHT && event.keyCode != 1000 + VK_DOWN) {
        if (!parent())
            return true;
        parent()->focus();
        return parent()->onKeyDown(event);
    }
    Place next = nowhere;
    find([&](const Item& item, const Place& place) {
        if (item.canBeChosen() && &choiceOf(place) == &m_choice && (back ? place < m_choice : place > m_choice))
            next = place;
        return !back && next != nowhere;
    });
    if (next != nowhere) {
        select(next);
        notifyParent(selectedId());
    }
    return false;
}

// ---- The popup menu

static const int textLeft = 31, markLeft = 2; // in line with the submenus, which the system draws

HMENU qvMenu::makePopup(const std::vector<Item>& items, int chosen) const
{
    const HMENU menu = CreatePopupMenu();
    for (int i = 0; i < int(items.size()); i++) {
        const Item& item = items[size_t(i)];
        const UINT checked = i == chosen ? UINT(MF_CHECKED) : 0;
        if (item.submenu) {
            const int inner = checked ? m_choice.inner : -1;
            AppendMenu(menu, MF_POPUP | checked, reinterpret_cast<UINT_PTR>(makePopup(item.submenu->m_items, inner)),
                       ((m_marksSubmenu && inner >= 0 ? "> " : "   ") + item.text).c_str());
        } else if (item.text.empty())
            AppendMenu(menu, MF_SEPARATOR, 0, nullptr);
        else
            AppendMenu(menu, MF_OWNERDRAW | checked | (item.enabled ? 0u : UINT(MF_GRAYED)), UINT(item.id),
                       item.text.c_str());
    }
    return menu;
}

bool qvMenu::onMouseDown(qvEvent&)
{
    if (isDisabled())
        return false;
    const WindowWatch watch(*this);
    m_mouseDown = m_pointerInside = true;
    redrawControl();
    if (m_plainFace && menuPopupHook)
        menuPopupHook();
    if (watch && m_fill) {
        clearItems();
        m_fill(*this);
    }
    int id = 0;
    if (watch) {
        POINT corner{1, clientRect().bottom()};
        ClientToScreen(handle(), &corner);
        const std::unique_ptr<std::remove_pointer_t<HMENU>, BOOL (*)(HMENU)> popup(makePopup(m_items, m_choice.index),
                                                                                   DestroyMenu);
        id = TrackPopupMenu(popup.get(), TPM_RETURNCMD, corner.x, corner.y, 0, handle(), nullptr);
    }
    if (!watch)
        return false;
    m_mouseDown = m_pointerInside = false;
    const Place place = placeOfId(id);
    if (place == nowhere) {
        redrawControl();
        return false;
    }
    Item& item = *itemById(id);
    if (m_multiCheck)
        item.checked = !item.checked;
    select(place);
    notifyParent(selectedId());
    if (watch && m_focusAfterChoice)
        focus();
    return false;
}

bool qvMenu::onOtherMessage(qvEvent& event)
{
    if (event.message == WM_MEASUREITEM) {
        auto& size = *reinterpret_cast<MEASUREITEMSTRUCT*>(event.second);
        if (const Item* item = itemById(int(size.itemID))) {
            qvDevice device(this);
            qvFont font("Arial", 14, item->bold, item->italic);
            font.select(device);
            size.itemWidth = UINT(textLeft + device.textWidth(item->text.c_str()));
            size.itemHeight = UINT(device.textHeight("X"));
        }
        return false;
    }
    if (event.message != WM_DRAWITEM)
        return true;
    const auto& draw = *reinterpret_cast<const DRAWITEMSTRUCT*>(event.second);
    const Item* item = itemById(int(draw.itemID));
    if (!item)
        return false;
    qvDevice device(draw.hDC);
    qvFont font("Arial", 14, item->bold, item->italic);
    font.select(device);
    qvRect area(draw.rcItem);
    area.setLeft(area.left() + markLeft);
    if (m_multiCheck ? item->checked : m_showCheck && (item == itemAt(m_choice) || item == itemAt(m_secondChoice)))
        device.drawTextTransparent(" \x95", area);
    area.setLeft(area.left() + textLeft - markLeft);
    device.drawTextTransparent(item->text.c_str(), area);
    if (draw.itemState & ODS_SELECTED)
        device.invertRect(draw.rcItem);
    return false;
}

// ---- Look

void qvMenu::setFixedCaption(const char* text, bool showCheck, bool showsChoice)
{
    m_fixedCaption = text ? text : "";
    m_showCheck = showCheck;
    m_captionShowsChoice = showsChoice;
    redrawControl();
}

void qvMenu::setPlainFace()
{
    m_plainFace = true;
    redrawControl();
}

void qvMenu::onFocusLost()
{
    m_arrowsLit = false;
    redrawControl();
}

void qvMenu::onIdle()
{
    const bool lit = GetFocus() == handle() && GetTickCount() / 500 % 2;
    if (lit != m_arrowsLit) {
        m_arrowsLit = lit;
        redrawControl();
    }
}

std::string qvMenu::caption() const
{
    if (!m_fixedCaption.empty() && !(m_captionShowsChoice && m_choice != Place()))
        return m_fixedCaption;
    const Item* item = itemAt(m_choice);
    return item ? item->text.substr(item->text.find(':') + 1) : ""; // without a label in front
}

// One up, one down, and the groove that divides them from the caption.
void qvMenu::drawArrows(qvDevice& device, bool pressed) const
{
    const qvRect area = clientRect();
    const bool small = area.height() < 18;
    const auto grey = [](int index) { return qvColor::fromRef(paletteColor(index)); };
    const int groove = area.right() - (small ? 19 : 22), end = area.bottom() - 2;
    device.drawLines({{groove - 1, 2}, {groove - 1, end}}, grey(pressed ? 8 : 5));
    if (!isDisabled())
        device.drawLines({{groove, 2}, {groove, end}}, grey(pressed ? 7 : 1));

    const qvColor color = grey(isDisabled() ? 7 : pressed ? 0 : m_arrowsLit ? 18 : 13);
    const int middle = area.right() - (small ? 10 : 12), rows = small ? 2 : 3;
    const int top = (area.height() - (2 * rows + 4)) / 2, bottom = top + 2 * rows + 3;
    for (int i = 1; i <= rows; i++)
        for (int y : {top + i, bottom - i})
            device.drawLines({{middle - i, y}, {middle + i, y}}, color);
}

void qvMenu::onPaint()
{
    if (picture(Normal))
        return qvPictureButton::onPaint();
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    qvRect area = clientRect();
    const bool pressed = isPressedInside();
    paintBackground(image);
    if (!m_plainFace) {
        m_face.draw(image, area, pressed, isDisabled());
        drawArrows(image, pressed);
        area = {8, 0, area.right() - 20, area.bottom()};
    } else if (const auto& color = m_face.color(pressed))
        image.fillRect(area, *color);
    drawButtonText(image, caption().c_str(), area, m_largeFont, isDisabled());
    image.copyTo(screen);
}
