#include "timeline/track_timeline.h"

#include "anim/anim_globals.h"
#include "document/app.h"
#include "document/member_names.h"
#include "document/undo.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// The rows overlap by a pixel, so that they share their borders.
static constexpr int rulerHeight = 24, firstRowTop = rulerHeight + 5, rowHeight = 20, rowPitch = rowHeight - 1;
static constexpr int barSize = 16, nameColumn = 65, nameWidth = 130, segmentColumn = 200;

enum CommandId {
    ZoomIn = 10013,
    ZoomOut = 10014,
    Fit = 10015,
    Ruler = 10016,
    ScrollAcross = 10018,
    ScrollDown = 10019,
    NameTyped = 10025,
    TimeTyped = 10075,
    LabelTyped = 10101
};

static qvRect box(int x, int y, int width, int height)
{
    return {x, y, x + width, y + height};
}

VolmoMultiTrackControl::VolmoMultiTrackControl(const qvRect& frame, qvWindow* parent)
    : qvWindow(frame, parent, "Tracks"), m_ruler("Time", {}, this, Ruler, 0, 0, 300, 0, 300, 0, 300, false, 30, false),
      m_timeField(box(85, 2, 90, 22), this, TimeTyped), m_zoomOut({}, this, ZoomOut), m_zoomIn({}, this, ZoomIn),
      m_fit({}, this, Fit), m_acrossBar({}, this, ScrollAcross, false, 0, 10), m_downBar({}, this, ScrollDown, true),
      m_nameField({}, this, NameTyped), m_labelField({}, this, LabelTyped, qvEditField::AllowEmpty)
{
    tracks().clampToRange = false;
    for (int i = 0; i < VolmoTrackPictureButtonControl::ColumnCount; i++) {
        m_heads[i] = std::make_unique<qvPictureButton>(box(5 + 20 * i, 3, 20, 20), this, -1);
        m_heads[i]->setNormalPicture(1195 + i);
    }
    const auto setPictures = [](qvPictureButton& button, int normal, int pressed) {
        button.setNormalPicture(normal);
        button.setPressedPicture(pressed);
    };
    setPictures(m_zoomOut, 1070, 1072);
    setPictures(m_zoomIn, 1071, 1069);
    setPictures(m_fit, 1505, 1506);
    for (qvEditField* field : {&m_nameField, &m_labelField}) {
        field->setNotifyOnEveryFocusLoss(true);
        field->hide();
    }
    m_timeField.setSpacePassesToParent(true); // it plays
    layOut();
}

VolmoMultiTrackControl::~VolmoMultiTrackControl()
{
    m_named = nullptr;
    m_labelled = nullptr;
}

// ---- Layout

void VolmoMultiTrackControl::setFrame(const qvRect& frame)
{
    qvWindow::setFrame(frame);
    layOut();
}

void VolmoMultiTrackControl::layOut()
{
    const int width = clientRect().width(), height = clientRect().height();
    m_ruler.setFrame(box(segmentColumn - 4, 0, width - barSize - segmentColumn + 9, rulerHeight));
    int x = segmentColumn;
    for (qvPictureButton* button : {&m_zoomOut, &m_zoomIn, &m_fit}) {
        button->setFrame(box(x, height - barSize - 1, 25, barSize));
        x += 25;
    }
    m_acrossBar.setFrame(box(x, height - barSize, width - barSize - x, barSize));
    m_downBar.setFrame(box(width - barSize, firstRowTop, barSize, height - firstRowTop - barSize));
    layoutRows(m_firstRow);
}

int VolmoMultiTrackControl::visibleRowCount() const
{
    return std::max((clientRect().height() - firstRowTop - barSize - 1) / rowPitch, 0);
}

void VolmoMultiTrackControl::layoutRows(int first)
{
    closeEditors();
    const int room = visibleRowCount(), hiddenRows = std::max(rowCount() - room, 0);
    m_firstRow = std::clamp(first, 0, hiddenRows);
    const auto place = [](qvControl& control, const qvRect& frame, bool isShown) {
        if (isShown) {
            if (!(control.frameRect() == frame))
                control.setFrame(frame);
            if (control.isHidden())
                control.show();
        } else if (control.isMouseDown()) {
            control.moveTo(frame.left(), -100); // hidden, it would lose the mouse
        } else {
            control.hide();
        }
    };
    for (int i = 0; i < rowCount(); i++) {
        const bool isShown = i >= m_firstRow && i < m_firstRow + room;
        const int y = firstRowTop + rowPitch * (i - m_firstRow);
        for (const auto& button : m_rows[i].buttons)
            place(*button, box(5 + 20 * button->column, y, 20, rowHeight), isShown);
        place(*m_rows[i].name, box(nameColumn, y, nameWidth, rowHeight), isShown);
        place(*m_rows[i].segments, box(segmentColumn, y, clientRect().width() - barSize - segmentColumn, rowHeight),
              isShown);
    }
    m_downBar.setRangeAndPosition(0, hiddenRows, m_firstRow);
    m_downBar.setPageStep(room);
    m_downBar.redrawControl();
}

void VolmoMultiTrackControl::layoutSegments()
{
    for (const Row& row : m_rows)
        row.segments->layoutSegmentControls();
}

void VolmoMultiTrackControl::updateScrollbars()
{
    updateRange();
    redrawRows();
}

void VolmoMultiTrackControl::updateRange()
{
    if (!currentScene())
        return;
    const AnimGlobals& time = *currentScene()->animGlobals();
    const int last = tracks().lastAnimatedFrame(), visible = time.visibleFrameEnd() - time.visibleFrameStart();
    const int end = std::max(time.visibleFrameEnd(), int(2 * time.framesPerSecond() + last + 0.5));
    m_ruler.setContentEnd(last);
    m_acrossBar.setRangeAndPosition(0, end - visible, time.visibleFrameStart());
    m_acrossBar.setPageStep(visible);
    m_acrossBar.redrawControl();
}

void VolmoMultiTrackControl::redrawRows()
{
    for (const Row& row : m_rows) {
        for (const auto& button : row.buttons)
            button->refresh();
        row.name->refresh();
        if (!row.segments->isHidden())
            row.segments->redrawWithChildren(true, true);
    }
}

// ---- Rows

VolmoTrackControl* VolmoMultiTrackControl::trackControl(int i) const
{
    return i >= 0 && i < rowCount() ? m_rows[i].segments.get() : nullptr;
}

int VolmoMultiTrackControl::indexOfRow(const VolmoTrackControl& row) const
{
    for (int i = 0; i < rowCount(); i++)
        if (m_rows[i].segments.get() == &row)
            return i;
    return -1;
}

VolmoTrackPictureButtonControl& VolmoMultiTrackControl::button(int row,
                                                               VolmoTrackPictureButtonControl::Column column) const
{
    return *m_rows[row].buttons[column];
}

VolmoTrackControl& VolmoMultiTrackControl::addTrackRow(AnimTrack& track)
{
    Row row;
    row.segments = std::make_unique<VolmoTrackControl>(qvRect(), *this, track);
    row.name = std::make_unique<VolmoTrackEditControl>(this, *row.segments);
    for (auto column : {VolmoTrackPictureButtonControl::Visibility, VolmoTrackPictureButtonControl::Solo,
                        VolmoTrackPictureButtonControl::Lock})
        row.buttons[column] = std::make_unique<VolmoTrackPictureButtonControl>(this, *row.segments, column);
    VolmoTrackControl& made = *row.segments;
    const bool isFirst = track.trackType == AnimTrack::CameraTrack;
    m_rows.insert(isFirst ? m_rows.begin() : m_rows.end(), std::move(row));
    layoutRows(m_firstRow);
    updateRange(); // other rows stay as they are
    return made;
}

void VolmoMultiTrackControl::removeRow(VolmoTrackControl& row)
{
    closeEditors();
    tracks().applyFirstPoseFrom(&row, 0);
    AnimTrack& track = row.track;
    m_rows.erase(m_rows.begin() + indexOfRow(row));
    track.scene()->deleteMember(&track);
    layoutRows(m_firstRow);
    updateScrollbars();
}

void VolmoMultiTrackControl::removeAllRows(bool deleteTracks)
{
    closeEditors();
    std::vector<AnimTrack*> shown;
    for (const Row& row : m_rows)
        shown.push_back(&row.segments->track);
    m_rows.clear();
    if (deleteTracks)
        for (AnimTrack* track : shown)
            track->scene()->deleteMember(track);
}

void VolmoMultiTrackControl::moveTrackRow(int from, int before)
{
    const auto isCamera = [&](int i) { return trackControl(i)->track.trackType == AnimTrack::CameraTrack; };
    if (!trackControl(from) || isCamera(from))
        return;
    before = std::clamp(before, int(isCamera(0)), rowCount());
    if (before == from || before == from + 1)
        return;
    tracks().recordUndo();
    AnimTrack& track = m_rows[from].segments->track;
    SceneX& scene = *track.scene();
    const int place = before - (before > from);
    scene.removeMember(&track, AnimTrackMember);
    scene.insertMember(&track, AnimTrackMember, place - 1);
    Row row = std::move(m_rows[from]);
    m_rows.erase(m_rows.begin() + from);
    m_rows.insert(m_rows.begin() + place, std::move(row));
    layoutRows(m_firstRow);
}

// ---- Names and labels

void VolmoMultiTrackControl::openField(qvEditField& field, const qvWindow& over, qvRect place, const char* text)
{
    const qvPoint corner = over.mapPointTo({place.left(), place.top()}, *this);
    place.moveTo(corner.x(), corner.y());
    place.setWidth(std::max(place.width(), 60));
    field.setFrame(place);
    field.setText(text);
    field.show();
    field.beginEditing();
}

void VolmoMultiTrackControl::editName(VolmoTrackControl& row)
{
    closeEditors();
    const int i = indexOfRow(row);
    m_named = &row;
    openField(m_nameField, *m_rows[i].name, m_rows[i].name->clientRect(), row.track.name());
}

void VolmoMultiTrackControl::editLabel(VolmoTrackSegmentControl& segment)
{
    closeEditors();
    m_labelled = &segment;
    qvRect place = segment.clientRect();
    place.inset(5, 1);
    openField(m_labelField, segment, place, segment.segment->description);
}

// First it forgets whom the text is for: a field that is hidden reports once more, and a question may come up.
void VolmoMultiTrackControl::closeEditors()
{
    char text[256];
    if (const VolmoTrackControl* row = std::exchange(m_named, nullptr)) {
        m_nameField.getText(text, sizeof text);
        m_nameField.hide();
        rename(row->track, text);
    }
    if (VolmoTrackSegmentControl* control = std::exchange(m_labelled, nullptr)) {
        m_labelField.getText(text, sizeof text);
        m_labelField.hide();
        if (std::strcmp(text, control->segment->description)) {
            tracks().recordUndo();
            control->segment->setDescription(text);
            control->refresh();
        }
    }
}

void VolmoMultiTrackControl::forgetSegment(const VolmoTrackSegmentControl& segment)
{
    if (m_labelled != &segment)
        return;
    m_labelled = nullptr;
    m_labelField.hide();
}

void VolmoMultiTrackControl::rename(AnimTrack& track, const char* name)
{
    char clean[256];
    std::snprintf(clean, sizeof clean, "%s", name);
    SceneMember::sanitizeName(clean);
    if (!*clean || !std::strcmp(clean, track.name()))
        return;
    if (sceneHasName(track.scene(), clean)) {
        return getApp()->showMessage("That name already exists. Please choose another.");
    }
    recordUndoRename(track.scene(), track.name(), clean);
    track.rename(clean);
    redrawRows();
}

// ---- Places

bool VolmoMultiTrackControl::isTopmostAt(const qvWindow& window, const qvPoint& p)
{
    const qvPoint there = window.mapPointTo(p, *topLevel());
    return topLevel()->childAt(there.x(), there.y()) == &window;
}

int VolmoMultiTrackControl::frameNear(int x) const
{
    const int current = int(tracks().currentFrame());
    const bool isNear = m_ruler.frameAtClientX(x - 10) <= current && current <= m_ruler.frameAtClientX(x + 10);
    return isNear ? current : std::max(m_ruler.frameAtClientX(x), 0);
}

static int pitchesBelow(int top, int y)
{
    return int(std::floor(double(y - top) / rowPitch));
}

int VolmoMultiTrackControl::visibleRowAt(int y) const
{
    return std::clamp(m_firstRow + pitchesBelow(firstRowTop, y), m_firstRow, lastVisibleRow());
}

void VolmoMultiTrackControl::scrollForDrag(int y)
{
    constexpr DWORD pause = 200; // ms
    const int row = m_firstRow + pitchesBelow(firstRowTop, y);
    const int step = row < m_firstRow ? -1 : row > lastVisibleRow();
    if (!step || GetTickCount() - m_lastScroll < pause)
        return;
    m_lastScroll = GetTickCount();
    layoutRows(m_firstRow + step);
}

void VolmoMultiTrackControl::dragRow(const VolmoTrackControl& row, const qvPoint& p)
{
    scrollForDrag(p.y());
    const int from = indexOfRow(row), top = firstRowTop - rowPitch / 2;
    int place = std::clamp(m_firstRow + pitchesBelow(top, p.y()), m_firstRow, lastVisibleRow() + 1);
    place = std::max(place, int(m_rows[0].segments->track.trackType == AnimTrack::CameraTrack));
    const bool isBeside = p.x() < nameColumn || p.x() >= nameColumn + nameWidth;
    m_dropPlace = isBeside || place == from || place == from + 1 ? -1 : place;
    for (const Row& each : m_rows)
        each.name->refresh();
}

void VolmoMultiTrackControl::dropRow(const VolmoTrackControl& row)
{
    if (const int place = std::exchange(m_dropPlace, -1); place >= 0)
        moveTrackRow(indexOfRow(row), place);
    redrawRows();
}

int VolmoMultiTrackControl::dropMark(const VolmoTrackControl& row) const
{
    const int i = indexOfRow(row);
    if (m_dropPlace < 0 || i < 0)
        return 0;
    return m_dropPlace == i ? -1 : m_dropPlace == i + 1 && i == lastVisibleRow();
}

// ---- Commands

void VolmoMultiTrackControl::scrollRows(const qvEvent& event)
{
    const int page = visibleRowCount();
    switch (event.type) {
    case qvEvent::LineDown:
        return layoutRows(m_firstRow + 1);
    case qvEvent::LineUp:
        return layoutRows(m_firstRow - 1);
    case qvEvent::PageDown:
        return layoutRows(m_firstRow + page);
    case qvEvent::PageUp:
        return layoutRows(m_firstRow - page);
    case qvEvent::ThumbPosition:
        return layoutRows(int(event.value));
    }
}

// With Shift, what is dragged on the ruler meets the segments. Neither end of the work range passes the other.
void VolmoMultiTrackControl::snapRuler()
{
    const auto snap = [&](int frame, bool toCurrentFrame, void (qvTimeline::*set)(int), int least = 0,
                          int most = VolmoTrackManager::frameLimit) {
        tracks().buildSnapPoints(m_ruler.currentFrame(), toCurrentFrame, false, nullptr);
        const int snapped = tracks().snapToMarker(frame);
        if (snapped != frame && least <= snapped && snapped <= most)
            (m_ruler.*set)(snapped);
    };
    if (m_ruler.dragTarget() == qvTimeline::CurrentFrame)
        snap(m_ruler.currentFrame(), false, &qvTimeline::setCurrentFrame);
    else if (m_ruler.dragTarget() == qvTimeline::InPoint)
        snap(m_ruler.inPoint(), true, &qvTimeline::setInPoint, 0, m_ruler.outPoint());
    else if (m_ruler.dragTarget() == qvTimeline::OutPoint)
        snap(m_ruler.outPoint(), true, &qvTimeline::setOutPoint, m_ruler.inPoint());
}

bool VolmoMultiTrackControl::onCommand(qvEvent& event)
{
    switch (event.controlId) {
    case NameTyped:
    case LabelTyped:
        closeEditors();
        return false;
    case ScrollDown:
        scrollRows(event);
        return false;
    case Ruler:
        if (event.shift)
            snapRuler();
        break;
    }
    return !parent() || parent()->onCommand(event);
}
