// Two more controls for forms: a list of names that scrolls, and a button that opens a menu of choices.
#pragma once

#include "platform/form.h"

namespace plat
{

class List
{
public:
    struct Row {
        std::string text; // UTF-8
        bool folder = false;
    };

    // The list must live as long as the form runs.
    void addTo(Form&, int id, const RECT& place);
    void setRows(std::vector<Row>); // nothing is selected then
    const std::vector<Row>& rows() const { return m_rows; }
    int selection() const { return m_selected; } // -1: none
    void select(int row);                        // and scrolls to it
    void key(WPARAM);                            // arrows and their like move the selection

    std::function<void()> selected, chosen; // by a click or key; by a double click

private:
    void paint(HDC, const RECT&);
    void mouse(UINT message, POINT);
    void type(char);
    int height() const;
    int mostScroll() const;
    RECT thumb() const;
    void scrollTo(int y);
    void choose(int row);

    HWND m_window = nullptr;
    std::vector<Row> m_rows;
    int m_selected = -1, m_scroll = 0;
    int m_grip = -1; // where the thumb is held, from its top; -1: it isn't
    std::string m_typed;
    DWORD m_typedAt = 0;
};

class ChoiceButton
{
public:
    void addTo(Form&, int id, const RECT& place);
    void setChoices(std::vector<std::string> labels, int shown);
    const std::vector<std::string>& labels() const { return m_labels; }

    std::function<void(int)> chosen;

private:
    void paint(HDC, const RECT&);
    void open();

    HWND m_window = nullptr;
    std::vector<std::string> m_labels;
    int m_shown = 0;
    bool m_open = false;
};

}
