// The menu of all objects. The letters of a text have a submenu, with the whole text on top.
//
// Selected objects are bold, and those that aren't shown are in italics.
#pragma once

#include <string>
#include <vector>

class qvMenu;

class ObjectList
{
public:
    explicit ObjectList(qvMenu& menu) : m_menu(menu) {}

    void fill();                      // from the current scene
    void choose(int id, bool extend); // selects what the item stands for; the caller tells the panels

private:
    struct Entry {
        int id;
        std::string name;
        bool isText;
    };
    int addEntry(const char* name, bool isText); // its id

    qvMenu& m_menu;
    std::vector<Entry> m_entries;
};
