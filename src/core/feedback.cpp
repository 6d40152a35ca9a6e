#include "core/feedback.h"

#include "platform/own.h"

static const UINT warningSound = 0x30;

void beep()
{
    MessageBeep(warningSound);
}

BusyCursor::BusyCursor(bool show, bool secondStyle)
    : m_first(secondStyle ? 600 : 209), m_last(secondStyle ? 606 : 216), m_frame(m_first), m_shown(show)
{
    if (show)
        SetCursor(LoadCursor(plat::thisModule(), m_frame));
}

void BusyCursor::step(int direction)
{
    if (!m_shown)
        m_frame = m_last + 1;
    m_shown = true;
    if (m_frame > m_last)
        m_frame = m_first;
    else if (m_frame < m_first)
        m_frame = m_last;
    SetCursor(LoadCursor(plat::thisModule(), m_frame));
    m_frame += direction < 0 ? -1 : 1;
}

void restoreArrowCursor()
{
    SetCursor(LoadCursor(nullptr, IDC_ARROW));
}
