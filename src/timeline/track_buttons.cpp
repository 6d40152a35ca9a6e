#include "timeline/track_buttons.h"

#include "core/feedback.h"
#include "document/app.h"
#include "timeline/track_timeline.h"
#include "ui/picture_button.h"

#include <algorithm>

VolmoTrackPictureButtonControl::VolmoTrackPictureButtonControl(qvWindow* parent, VolmoTrackControl& row, Column column)
    : qvControl({}, parent, "", 0), row(row), column(column)
{
    m_suppressReleaseNotify = true;
    autoRepeat = true; // a sweep that rests beside the rows goes on scrolling
    create();
}

// ---- The states of a track. `solo` and `vis` count 0 as on.

static constexpr int hidden = 1, notSolo = 1, lockedForEver = 2;

int VolmoTrackPictureButtonControl::state() const
{
    const AnimTrack& track = row.track;
    return column == Visibility ? track.vis : column == Solo ? track.solo : track.lock;
}

int VolmoTrackPictureButtonControl::nextState() const
{
    static constexpr int soloOrder[] = {2, 0, 1}; // on, ghost, off
    return column == Solo ? soloOrder[std::clamp(state(), 0, 2)] : !state();
}

bool VolmoTrackPictureButtonControl::canChange() const
{
    if (column == Lock)
        return state() != lockedForEver;
    return row.track.trackType == AnimTrack::ObjectTrack && (column == Visibility || row.track.vis != hidden);
}

bool VolmoTrackPictureButtonControl::setState(int state)
{
    if (!canChange())
        return false;
    if (state == this->state())
        return true;
    VolmoTrackManager& tracks = *getApp()->trackManager;
    if (column == Solo) {
        tracks.setTrackSolo(&row, state);
    } else if (column == Lock) {
        tracks.setTrackLock(&row, state);
    } else {
        tracks.setTrackVisibility(&row, state);
        if (state == hidden)
            tracks.setTrackSolo(&row, notSolo);
    }
    return true;
}

void VolmoTrackPictureButtonControl::onPaint()
{
    static constexpr int blank = 1201,
                         pictures[ColumnCount][3] = {{1175, 1174, 1174}, {1178, 1177, 1179}, {1181, 1180, 1181}};
    const bool isBlank = column != Lock && row.track.trackType != AnimTrack::ObjectTrack;
    paintPicture(*this, isBlank ? blank : pictures[column][std::clamp(state(), 0, 2)]);
}

// ---- Mouse

bool VolmoTrackPictureButtonControl::onMouseDown(qvEvent& event)
{
    qvControl::onMouseDown(event);
    if (!canChange()) {
        beep();
        return false;
    }
    getApp()->trackManager->recordUndo();
    m_sweeping = true;
    m_sweepState = nextState();
    m_lastRow = row.timeline.indexOfRow(row);
    setState(m_sweepState);
    row.timeline.redrawRows();
    return false;
}

bool VolmoTrackPictureButtonControl::onMouseMove(qvEvent& event)
{
    qvControl::onMouseMove(event);
    if (!m_sweeping || !isMouseDown())
        return false;
    VolmoMultiTrackControl& timeline = row.timeline;
    const int y = mapPointTo(event.point, timeline).y();
    timeline.scrollForDrag(y);
    const int reached = timeline.visibleRowAt(y), step = reached > m_lastRow ? 1 : -1;
    if (reached == m_lastRow)
        return false;
    while (m_lastRow != reached)
        timeline.button(m_lastRow += step, column).setState(m_sweepState);
    timeline.redrawRows();
    return false;
}

bool VolmoTrackPictureButtonControl::onMouseUp(qvEvent& event)
{
    m_sweeping = false;
    return qvControl::onMouseUp(event);
}
