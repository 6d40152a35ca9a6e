#include "scene/undo_history.h"

#include "scene/scene.h"

#include <algorithm>

UndoLevel::UndoLevel() = default;
UndoLevel::~UndoLevel() = default;
UndoLevel::UndoLevel(UndoLevel&&) = default;
UndoLevel& UndoLevel::operator=(UndoLevel&&) = default;

void UndoHistory::setLength(int n)
{
    length = std::max(n, 0);
    current = redoCount = 0;
    m_levels.clear();
    m_levels.resize(length ? length + 1 : 0);
}

int UndoHistory::claimLevel()
{
    if (!length)
        return -1;
    dropRedo();
    clearLevel(length);
    if (current == length) {
        std::rotate(m_levels.begin(), m_levels.begin() + 1, m_levels.end());
        current--;
    }
    return current;
}

void UndoHistory::dropLast()
{
    if (!current)
        return;
    clearLevel(--current);
    if (!m_levels[length].snapshot)
        return;
    std::rotate(m_levels.begin(), m_levels.end() - 1, m_levels.end());
    current++;
}

void UndoHistory::setLevel(int i, int kind, int tag, SceneX* snapshot)
{
    m_levels[i].kind = kind;
    m_levels[i].tag = tag;
    m_levels[i].snapshot.reset(snapshot);
    m_levels[i].entries.clear();
}

void UndoHistory::swapLevels(int i, int j)
{
    std::swap(m_levels[i], m_levels[j]);
}

void UndoHistory::clearLevel(int i)
{
    if (i < 0 || i >= static_cast<int>(m_levels.size()))
        return;
    m_levels[i].entries.clear();
    m_levels[i].snapshot.reset();
}

void UndoHistory::dropRedo()
{
    for (int i = 0; i < redoCount; i++)
        clearLevel(current + i);
    redoCount = 0;
}

void UndoHistory::clearAll()
{
    for (int i = 0; i <= length; i++)
        clearLevel(i);
    current = redoCount = 0;
}
