// The base of controls for numbers: what a drag tells the parent, and the fields in which the numbers can be typed.
//
// The parent hears (see qvControl::Notification)
//   EditBegins                  at a press, and before a typed number counts: the time to note an undo step
//   Clicked                     a value has changed. During a drag that depends on realtimeSlidersFlag and Shift; the
//                               release always tells the last values
//   DoubleClicked, TabPressed   from a field, whether or not its number is a new one
// What the program sets is not reported.
#pragma once

#include "ui/edit_field.h"

#include <array>
#include <memory>
#include <vector>

// Drags report each change at once. While Shift is held it is the other way round. A preference of the user.
extern bool realtimeSlidersFlag;

// The first field of a control has its id; each further one, and the value in it, this much more.
constexpr int nextField = 20000;

class qvValueControl : public qvControl
{
public:
    qvValueControl(const char* title, const qvRect& frame, qvWindow* parent, int id);

    void beginEditing() override; // in the first field
    bool focusFirstField() override;
    bool focusLastField() override;
    int commitKey() const;                                  // of the field that reported last, see qvEditField
    int reportingField() const { return int(m_reporting); } // which one that was
    void disable() override;
    void enable() override;

    void redrawControl() override; // the fields, too

    bool onCommand(qvEvent& event) override;
    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override { return onMouseDown(event); } // a quick second press

protected:
    using Values = std::array<double, 3>; // of which a control may use fewer

    // ---- For the derived control to say
    virtual int partAt(const qvPoint& p) = 0;    // what a press there takes hold of; 0 for nothing
    virtual void drag(const qvEvent& event) = 0; // sets the values. It comes with the first movement
    virtual void tellRelease() { notifyParent(Clicked); }
    virtual void setTyped(int i, double number) { m_values[i] = number; }
    virtual void draw(qvDevice&) {} // on the background

    // One field for each place, for the values in their order. Fields that exist move there, others go.
    void placeFields(const std::vector<qvRect>& places);
    bool hasFields() const { return !m_fields.empty(); }
    std::string text(int i, bool withZeros = false) const; // rounded; in fields without zeros at the end
    void drawLabel(qvDevice& device, const char* label, const qvRect& area, int flags = 0) const; // in lines

    Values m_values{};
    int m_decimals = 2;
    // Of the drag that is under way
    int m_part = 0;
    bool m_moved = false; // a press that changes something at once sets it in partAt
    qvPoint m_press;
    Values m_start{};

private:
    bool focusField(int step);
    void showNumbers();

    std::vector<std::unique_ptr<qvEditField>> m_fields;
    size_t m_reporting = 0; // the field that did it last
};
