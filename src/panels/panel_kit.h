// Panels made from tables: one of controls, one of the settings that they show.
//
// A panel adds its rows of controls, fills them from the object that it shows, and hands each command to `apply`, which
// finds out what the user has changed, records one undo step an action, and sets the value in all targets.
#pragma once

#include "ui/pane.h"
#include "ui/panel.h"

#include <functional>
#include <memory>
#include <span>
#include <vector>

struct Choice {
    int id; // 0: a separator
    const char* text;
};

struct ControlRow {
    enum Kind {
        Caption,
        Outline,
        Line,
        Number,
        Field,
        Button,
        Check,
        Radio,
        Menu,
        Slider,
        ColorWell,
        Dropper,
        PictureButton,
        Direction,
        Knob,
        Rotation,
        Scale
    };
    enum Flags : unsigned {
        TwoValues = 1,
        Unlinked = 2,
        Grip = 4,
        Logarithmic = 8,
        WithField = 16,     // sliders
        TwoLines = 32,      // check boxes
        Latches = 64,       // picture buttons
        HoldsPlayback = 128 // one of the value-bound controls
    };

    Kind kind;
    int id = 0, x = 0, y = 0, width = 0, height = 0; // 0: the usual size of the kind
    const char* text = "";
    double low = 0, high = 0, start = 0;
    int decimals = 0;
    double step = 0, bigStep = 0; // of the arrows beside a number
    std::span<const Choice> choices = {};
    int picture = 0, otherPicture = 0; // bitmaps: normal; pressed and latched
    const qvColor* color = nullptr;    // of the ground
    unsigned flags = 0;
};

template <class T>
struct Setting { // one number of a T, in the unit that the control shows
    int id;
    double (*get)(T&);
    void (*set)(T&, double);
};

enum class Edit {
    None, // nothing has changed
    Live, // a drag goes on: redraw what the user looks at
    Done  // the action is complete: all the rest
};

// Makes controls from rows, finds them by id and knows their kinds. Further values of one control have the ids of its
// fields: id + 20000, id + 40000. `apply` takes the settings of one control together.
class Controls
{
public:
    void add(qvTwirlyPane& pane, std::span<const ControlRow> rows);
    void add(qvTabbedWindow& window, std::span<const ControlRow> rows);

    qvControl* find(int id) const; // null: none
    double value(int id) const;
    void show(int id, double value); // tells nobody
    template <class T>
    void fill(T& source, std::span<const Setting<T>> settings);
    // Sets what the user has changed in all targets; `record` comes before the first change of an action.
    template <class T>
    Edit apply(const qvEvent& event, std::span<const Setting<T>> settings, const std::vector<T*>& targets,
               const std::function<void()>& record);

private:
    std::vector<std::unique_ptr<qvControl>> m_controls;
};

template <class T>
void Controls::fill(T& source, std::span<const Setting<T>> settings)
{
    for (const Setting<T>& setting : settings)
        show(setting.id, setting.get(source));
}

template <class T>
Edit Controls::apply(const qvEvent&, std::span<const Setting<T>>, const std::vector<T*>&, const std::function<void()>&)
{
    return Edit::None;
}

class TablePanel : public qvPanelChild
{
public:
    TablePanel(const qvRect& frame, qvWindow* parent, const char* title, std::span<const ControlRow> rows);
    bool onCommand(qvEvent& event) final; // Tab, the end of typing, then onControl

protected:
    virtual void onControl(const qvEvent& event) = 0;

    Controls controls;
};
