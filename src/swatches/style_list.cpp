#include "swatches/style_list.h"

#include "swatches/style.h"

#include <cstring>
#include <vector>

static bool isPlaced(const VolmoStyle& style)
{
    return style.binRow() >= 0 && style.binColumn() >= 0;
}

VolmoStyle* StyleList::at(int i) const
{
    return i >= 0 && i < count() ? m_items[i] : nullptr;
}

int StyleList::rowCount() const
{
    int rows = 0;
    for (const VolmoStyle* style : m_items)
        if (isPlaced(*style))
            rows = std::max(rows, style->binRow() + 1);
    return rows;
}

int StyleList::selectedCount() const
{
    return int(std::count_if(m_items.begin(), m_items.end(), [](VolmoStyle* style) { return style->selection(); }));
}

VolmoStyle* StyleList::findByName(const NamedRef& name) const
{
    for (VolmoStyle* style : m_items)
        if (!std::strcmp(style->name(), name.name()))
            return style;
    return nullptr;
}

VolmoStyle* StyleList::cellAt(int row, int column) const
{
    for (VolmoStyle* style : m_items)
        if (style->binRow() == row && style->binColumn() == column)
            return style;
    return nullptr;
}

VolmoStyle* StyleList::firstSelected() const
{
    VolmoStyle* added = nullptr;
    for (VolmoStyle* style : m_items)
        if (style->selection() == VolmoStyle::Selected)
            return style;
        else if (style->selection() && !added)
            added = style;
    return added;
}

void StyleList::nextFreeCell(int& row, int& column) const
{
    std::vector<bool> taken(size_t(rowCount()) * m_columns);
    for (const VolmoStyle* style : m_items)
        if (isPlaced(*style) && style->binColumn() < m_columns)
            taken[size_t(style->binRow()) * m_columns + style->binColumn()] = true;
    const int cell = int(std::find(taken.begin(), taken.end(), false) - taken.begin());
    row = cell / m_columns;
    column = cell % m_columns;
}

VolmoStyle* StyleList::place(VolmoStyle* style, int row, int column)
{
    VolmoStyle* kept = findByName(style->memberRef());
    const bool nextFree = row == NextFreeCell || column == NextFreeCell;
    const bool isUnplaced = row < 0 || column < 0;
    if (kept && isPlaced(*kept) && isUnplaced && (nextFree || kept != style))
        row = kept->binRow(), column = kept->binColumn();
    else if (nextFree)
        nextFreeCell(row, column);

    if (VolmoStyle* other = row >= 0 ? cellAt(row, column) : nullptr; other && other != kept)
        other->setBinCell(NotPlaced, NotPlaced);

    if (!kept) {
        m_items.append(style);
        kept = style;
    } else if (kept != style) {
        // A preset that has a cell marks its member to be kept, and one that is deleted takes the mark away.
        if (!(kept->memberRef() == style->memberRef())) {
            kept->setBinCell(NotPlaced, NotPlaced);
            kept->setMember(style->memberRef(), style->scene());
        }
        style->setMember(NamedRef(), nullptr);
        take(style);
        delete style;
        if (row < 0)
            return kept;
    }
    kept->setBinCell(row, column);
    return kept;
}

VolmoStyle* StyleList::addCopy(VolmoStyle* style, bool nextFree)
{
    const int cell = nextFree ? NextFreeCell : NotPlaced;
    return place(style->clone(), cell, cell);
}

void StyleList::moveBefore(VolmoStyle* style, VolmoStyle* target)
{
    if (style == target || m_items.indexOf(target) < 0 || !take(style))
        return;
    m_items.insertAfter(style, m_items.indexOf(target) - 1);
    style->setBinCell(0, 0);
    numberCells();
}

void StyleList::packSlots()
{
    m_items.sort([](const VolmoStyle* a, const VolmoStyle* b) {
        if (!isPlaced(*a) || !isPlaced(*b))
            return isPlaced(*b) - isPlaced(*a);
        return a->binRow() != b->binRow() ? a->binRow() - b->binRow() : a->binColumn() - b->binColumn();
    });
    numberCells();
}

void StyleList::numberCells()
{
    int cell = 0;
    for (VolmoStyle* style : m_items)
        if (isPlaced(*style)) {
            style->setBinCell(cell / m_columns, cell % m_columns);
            cell++;
        }
}

void StyleList::setColumns(int n)
{
    if (n == m_columns)
        return;
    m_columns = n;
    packSlots();
}

bool StyleList::take(VolmoStyle* style)
{
    const int i = m_items.indexOf(style);
    if (i >= 0)
        m_items.removeRange(i, 1);
    return i >= 0;
}

void StyleList::remove(VolmoStyle* style)
{
    if (take(style))
        delete style;
}

void StyleList::deleteAll()
{
    const Array<VolmoStyle*> items = std::move(m_items); // a preset's destructor may look into the list
    for (VolmoStyle* style : items)
        delete style;
}

void StyleList::select(VolmoStyle* style, bool extend)
{
    if (!extend)
        for (VolmoStyle* other : m_items)
            other->setSelection(VolmoStyle::NotSelected);
    if (!style)
        return;
    if (style->selection())
        deselect(*style);
    else
        style->setSelection(selectedCount() ? VolmoStyle::AddedToSelection : VolmoStyle::Selected);
}

void StyleList::deselect(VolmoStyle& style)
{
    style.setSelection(VolmoStyle::NotSelected);
    if (VolmoStyle* first = firstSelected())
        first->setSelection(VolmoStyle::Selected);
}
