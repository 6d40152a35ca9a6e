// A bin of swatches: a list of presets, each with a cell in a grid, or without one.
//
// A preset without a cell is kept, but neither shown nor saved. The rows in use and the number of selected presets
// follow from the presets themselves.
#pragma once

#include "core/array.h"

class NamedRef;
class VolmoStyle;

class StyleList
{
public:
    static constexpr int NotPlaced = -1, NextFreeCell = -2; // as row and column

    explicit StyleList(int columns) : m_columns(columns) {}
    ~StyleList() { deleteAll(); }
    StyleList(const StyleList&) = delete;
    StyleList& operator=(const StyleList&) = delete;

    int count() const { return m_items.count(); }
    VolmoStyle* at(int i) const; // null outside the list
    int columns() const { return m_columns; }
    int rowCount() const;
    int selectedCount() const;

    VolmoStyle* findByName(const NamedRef& name) const;
    VolmoStyle* cellAt(int row, int column) const; // null for an empty cell
    VolmoStyle* firstSelected() const;             // one added to a selection only when there is no other; null: none
    void nextFreeCell(int& row, int& column) const;

    // Takes the preset over, or moves it; the one that had the cell loses it. When another one has its name, that takes
    // its member and, if there is one, the new cell, and the preset given is deleted: go on with the answer.
    VolmoStyle* place(VolmoStyle* style, int row, int column);
    VolmoStyle* addCopy(VolmoStyle* style, bool nextFree);  // under a free name
    void moveBefore(VolmoStyle* style, VolmoStyle* target); // and numbers all cells anew
    void packSlots();                                       // no empty cells, same order
    void setColumns(int n);                                 // packs when n is new
    void remove(VolmoStyle* style);                         // deletes it
    void deleteAll();

    // Alone, or with `extend` in addition; one that is selected is then deselected. Null: none.
    void select(VolmoStyle* style, bool extend);
    void deselect(VolmoStyle& style); // of the others one is the first then

private:
    bool take(VolmoStyle* style); // out of the list; whether it was there
    void numberCells();

    Array<VolmoStyle*> m_items; // owned
    int m_columns;
};
