#include "views/text_history.h"

#include <algorithm>

void TextHistory::clear()
{
    m_states.clear();
    m_current = -1;
}

void TextHistory::push(TextState state, int levels)
{
    levels = std::max(levels, 1);
    if (!state.text &&
        (canRedo() || (m_current >= 0 && (m_current + 1 >= levels || !m_states[size_t(m_current)].text))))
        return;
    m_states.resize(size_t(m_current + 1));
    if (int(m_states.size()) >= levels)
        m_states.erase(m_states.begin(), m_states.end() - (levels - 1));
    m_states.push_back(std::move(state));
    m_current = int(m_states.size()) - 1;
}

TextState* TextHistory::back()
{
    return m_current < 0 ? nullptr : &m_states[size_t(m_current--)];
}

TextState* TextHistory::forward()
{
    return canRedo() ? &m_states[size_t(++m_current)] : nullptr;
}
