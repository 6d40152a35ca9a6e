// A button that shows a choice and opens a popup menu to change it.
//
// Each item has an id, which is what the parent hears when it is chosen. Items can lead to a submenu. Indexes count the
// items of the menu itself from 0, with separators and submenus; a wrong one is ignored. Operations that look for an id
// or a text search the submenus, too, and take the first match from the top; case doesn't count.
#pragma once

#include "ui/button.h"
#include "ui/picture_button.h"

#include <compare>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class qvMenuItems
{
public:
    // Ids aren't 0: that would mean "nothing chosen".
    void addItem(const char* text, int id, bool bold = false, bool italic = false);
    void addSeparator();

protected:
    friend class qvMenu;

    struct Item {
        std::string text; // empty for a separator
        int id = 0;
        bool bold = false, italic = false, enabled = true, checked = false;
        std::unique_ptr<qvMenuItems> submenu;

        bool canBeChosen() const { return enabled && !submenu && !text.empty(); }
    };
    std::vector<Item> m_items;
};

class qvMenu : public qvPictureButton, public qvMenuItems
{
public:
    qvMenu(const qvRect& frame, qvWindow* parent, int id, bool largeFont = false, const qvColor* color = nullptr);

    // ---- Items
    qvMenuItems& addSubmenu(const char* text); // lives until clearItems()
    void clearItems();
    // Makes the items anew whenever the menu opens, so that they are never out of date.
    void setFiller(std::function<void(qvMenu&)> fill) { m_fill = std::move(fill); }
    int itemCount() const { return int(m_items.size()); }
    int indexOfText(const char* text) const; // these two don't search submenus; -1 without a match
    int indexOfId(int id) const;
    int idOfText(const char* text) const;                          // 0 without a match
    bool itemTextById(int id, char* buffer, int size = 256) const; // false without a match
    void setItemTextById(int id, const char* text);
    void setItemTextAt(int index, const char* text);
    void setItemStyleById(int id, bool bold, bool italic);
    void setItemStyleAt(int index, bool bold, bool italic);
    void setItemEnabledById(int id, bool enabled);
    void setItemEnabledAt(int index, bool enabled);

    // ---- The choice: the first item, until another one is chosen. These redraw and don't report.
    void selectIndex(int index);
    void selectItemById(int id);                 // without a match the first item
    bool selectItemByText(const char* text);     // without a match it changes nothing and answers false
    int selectedId(int* second = nullptr) const; // -1 without an item that can be chosen
    int selectedIndex() const;                   // within its submenu, if it is in one
    // The items from an index on are a group with a choice and a mark of its own, at first its first item: selectedId
    // also tells that one. Caption, keys and what the parent hears are those of the group before it.
    void setSecondGroupStart(int index);
    void setFocusAfterChoice(bool on) { m_focusAfterChoice = on; } // so that the arrow keys go on choosing

    // ---- Marks in the popup menu
    void hideCheckMarks() { m_showCheck = false; }     // of the choice
    void setMultiCheck(bool on) { m_multiCheck = on; } // each item has a mark of its own, which a choice switches
    void setItemChecked(int index, bool on);
    bool isItemChecked(int index) const;
    bool marksSelectedSubmenu() const { return m_marksSubmenu; } // with a ">"; on until switched off
    void setMarkSelectedSubmenu(bool on) { m_marksSubmenu = on; }

    // ---- Look
    // A text in place of the choice; null shows the choice. With `showsChoice` any choice but the first item is shown.
    void setFixedCaption(const char* text, bool showCheck = true, bool showsChoice = false);
    void setPlainFace(); // flat, for menu bars; menuPopupHook is called before it opens

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press
    bool onKeyDown(qvEvent& event) override; // with the keyboard focus, the arrow keys choose
    void onFocusLost() override;
    void onIdle() override;
    bool onOtherMessage(qvEvent& event) override;

private:
    // Of an item: its index, and the index in its submenu, if it leads to one. The items of a submenu follow it.
    struct Place {
        int index = 0, inner = -1;
        auto operator<=>(const Place&) const = default;
    };
    static constexpr Place nowhere{-1, -1};

    const Item* itemAt(const Place& place) const; // null when there is none
    Item* itemAt(int index);
    Item* itemById(int id);
    template <class Fits>
    Place find(Fits fits) const; // the first item for which fits(item, place) is true, or nowhere
    Place placeOfId(int id) const;
    Place placeOfText(const char* text) const;
    Place& choiceOf(const Place& place); // that of the group in which a place lies
    void select(const Place& place);

    HMENU makePopup(const std::vector<Item>& items, int chosen) const; // a long one opens at the chosen item
    void drawArrows(qvDevice& device, bool pressed) const;
    std::string caption() const;

    std::function<void(qvMenu&)> m_fill; // null: the items stay
    ButtonFace m_face;
    bool m_largeFont, m_plainFace = false;
    bool m_showCheck = true, m_captionShowsChoice = false, m_multiCheck = false, m_marksSubmenu = true;
    std::string m_fixedCaption;
    Place m_choice, m_secondChoice = nowhere;
    int m_secondStart = 0; // 0: there is one group
    bool m_focusAfterChoice = false;
    bool m_arrowsLit = false; // they blink while the menu has the keyboard focus
};

// Called before a menu with a plain face opens, to bring it up to date. Null without one.
extern void (*menuPopupHook)();
