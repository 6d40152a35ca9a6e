#include "timeline/track_name.h"

#include "core/feedback.h"
#include "document/app.h"
#include "document/panel_calls.h"
#include "timeline/track_timeline.h"
#include "ui/device.h"

VolmoTrackEditControl::VolmoTrackEditControl(qvWindow* parent, VolmoTrackControl& row)
    : qvControl({}, parent, "", 0), row(row)
{
    m_suppressReleaseNotify = true;
    autoRepeat = true; // a drag that rests beside the rows goes on scrolling
    create();
}

void VolmoTrackEditControl::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    const auto grey = [](int n) { return qvColor(n * 257, n * 257, n * 257); };
    const qvRect area = clientRect();
    image.fillRect(area, grey(row.isSelected() ? 192 : 238));
    image.frameRect(area, isDisabled() ? grey(100) : qvColor(6));
    qvFont font(qvFont::Small);
    font.select(image);
    image.drawTextTransparent(row.track.name(), {3, 3, area.right() - 2, area.bottom()}, qvDevice::Left, true);
    const int bar = 3;
    if (const int side = row.timeline.dropMark(row); side < 0)
        image.fillRect({0, 0, area.right(), bar}, qvColor(6));
    else if (side > 0)
        image.fillRect({0, area.bottom() - bar, area.right(), area.bottom()}, qvColor(6));
    image.copyTo(screen);
}

bool VolmoTrackEditControl::onMouseDown(qvEvent& event)
{
    qvControl::onMouseDown(event);
    VolmoTrackManager& tracks = *getApp()->trackManager;
    tracks.selectTrackRows(&row, event.shift);
    if (event.control)
        tracks.selectObjectsOfSelectedTracks(nullptr);
    updatePanel(AnimationControlPanel); // other rows have lost their selected segments
    m_dragging = !row.isLocked() && row.track.trackType != AnimTrack::CameraTrack; // its row stays the first one
    if (row.isLocked())
        beep();
    return false;
}

bool VolmoTrackEditControl::onMouseMove(qvEvent& event)
{
    qvControl::onMouseMove(event);
    if (m_dragging && isMouseDown())
        row.timeline.dragRow(row, mapPointTo(event.point, row.timeline));
    return false;
}

bool VolmoTrackEditControl::onMouseUp(qvEvent& event)
{
    qvControl::onMouseUp(event);
    if (std::exchange(m_dragging, false))
        row.timeline.dropRow(row);
    return false;
}

bool VolmoTrackEditControl::onDoubleClick(qvEvent&)
{
    row.timeline.editName(row);
    return false;
}
