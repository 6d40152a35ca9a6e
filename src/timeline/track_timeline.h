// The timeline: a ruler, and below it a row for each track: buttons, name and segments.
//
// It scrolls its rows itself. All other commands go on to the parent, with these ids:
//   10013 zoom in, 10014 zoom out, 10015 fit   10016 the ruler   10018 the scroll bar below   10075 the time was typed
#pragma once

#include "timeline/track_buttons.h"
#include "timeline/track_name.h"
#include "timeline/track_row.h"
#include "ui/edit_field.h"
#include "ui/picture_button.h"
#include "ui/scroll_bar.h"
#include "ui/timeline.h"

class VolmoMultiTrackControl : public qvWindow
{
public:
    VolmoMultiTrackControl(const qvRect& frame, qvWindow* parent);
    ~VolmoMultiTrackControl() override;

    void setFrame(const qvRect& frame) override; // all in it follows

    qvTimeline& ruler() { return m_ruler; }
    qvEditField& timeField() { return m_timeField; }

    // ---- Rows
    int rowCount() const { return int(m_rows.size()); }
    VolmoTrackControl* trackControl(int i) const; // null out of range
    int indexOfRow(const VolmoTrackControl& row) const;
    VolmoTrackPictureButtonControl& button(int row, VolmoTrackPictureButtonControl::Column column) const;
    VolmoTrackControl& addTrackRow(AnimTrack& track); // shows it as it is. Cameras go first
    void removeRow(VolmoTrackControl& row);           // with its track, whose objects go to its first pose
    void removeAllRows(bool deleteTracks);
    void moveTrackRow(int from, int before); // rowCount(): to the end. Nothing goes before the camera's

    int visibleRowCount() const; // that there is room for
    int firstVisibleRow() const { return m_firstRow; }
    void layoutRows(int first); // or as near as may be
    void layoutSegments(), updateScrollbars(), redrawRows();

    // ---- Names and labels are typed in a field over them. Closing it stores the text; a taken name is refused.
    void editName(VolmoTrackControl& row);
    void editLabel(VolmoTrackSegmentControl& segment);
    void closeEditors();
    void forgetSegment(const VolmoTrackSegmentControl& segment); // it is about to go

    // ---- Places, for presses and drags
    // Segments and fields overlap: the pointer is in the topmost window alone. The point counts from that window.
    bool isTopmostAt(const qvWindow& window, const qvPoint& p);
    int frameNear(int x) const;    // x on a row. The current frame attracts within 10 pixels
    int visibleRowAt(int y) const; // or the nearest one
    void scrollForDrag(int y);     // by a row when y lies beyond the visible ones, but not too fast
    void dragRow(const VolmoTrackControl& row, const qvPoint& p);
    void dropRow(const VolmoTrackControl& row);
    int dropMark(const VolmoTrackControl& row) const; // where it shows the bar: -1 above, 1 below, 0 nowhere

    bool onCommand(qvEvent& event) override;

private:
    struct Row {
        std::unique_ptr<VolmoTrackPictureButtonControl> buttons[VolmoTrackPictureButtonControl::ColumnCount];
        std::unique_ptr<VolmoTrackEditControl> name;
        std::unique_ptr<VolmoTrackControl> segments;
    };
    void layOut();
    void updateRange(); // of the scroll bar below
    int lastVisibleRow() const { return std::min(m_firstRow + visibleRowCount(), rowCount()) - 1; }
    void openField(qvEditField& field, const qvWindow& over, qvRect place, const char* text);
    void rename(AnimTrack& track, const char* name);
    void scrollRows(const qvEvent& event);
    void snapRuler();

    const DWORD m_created = create(); // first: what lies in it needs its window
    qvTimeline m_ruler;
    qvEditField m_timeField;
    std::unique_ptr<qvPictureButton> m_heads[VolmoTrackPictureButtonControl::ColumnCount];
    qvPictureButton m_zoomOut, m_zoomIn, m_fit;
    qvScrollbar m_acrossBar, m_downBar;
    qvEditField m_nameField, m_labelField;          // before the rows, so they lie over them
    VolmoTrackControl* m_named = nullptr;           // whose name is being typed
    VolmoTrackSegmentControl* m_labelled = nullptr; // whose label is being typed

    std::vector<Row> m_rows;
    int m_firstRow = 0;
    int m_dropPlace = -1; // before that row; -1: nowhere
    DWORD m_lastScroll = 0;
};
