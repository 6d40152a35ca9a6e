// Panels and dialogs made from tables: one of controls, one of the settings that they show.
//
// A panel adds its rows of controls, fills them from the object that it shows, and hands each command to `apply`, which
// finds out what the user has changed, records one undo step an action, and sets the value in all targets:
//
//     using namespace kit;
//     constexpr ControlRow rows[] = {caption(9, 15, "Ball"), slider(46, 0, 30, "Radius", 0, 100, 20)};
//     const Setting<Ball> settings[] = {{46, [](Ball& b) { return b.radius; }, [](Ball& b, double v) { b.radius = v;
//     }}};
//
//     controls.fill(ball, settings);                                         // in update
//     switch (controls.apply(event, settings, selectedBalls(), recordUndo))  // in onControl
#pragma once

#include "ui/pane.h"
#include "ui/panel.h"

#include <functional>
#include <memory>
#include <span>
#include <type_traits>
#include <vector>

struct Choice {
    int id; // 0: a separator
    const char* text;
};

struct ControlRow {
    enum Kind {
        Caption,
        Outline, // made after what lies in it, like all that lies behind others
        Line,    // or, with two sides, a plain ground
        Number,  // with a label before it, if it has a width, and arrows, if there is a step
        Field,   // any text
        Button,
        Check,
        Radio, // the panel unchecks the others
        Menu,
        Slider,
        ColorWell,
        Dropper, // of the colour well made last
        PictureButton,
        Direction,
        Knob,
        Rotation,
        Scale
    };
    enum Flags : unsigned {
        TwoValues = 1, // sliders, knobs and directions
        Unlinked = 2,
        Grip = 4,
        Logarithmic = 8,
        WithField = 16,      // value controls
        TwoLines = 32,       // check boxes
        Latches = 64,        // picture buttons: each click switches them
        HoldsPlayback = 128, // the value belongs to a segment of the timeline
        ShowsChoice = 256,   // menus with a text: any choice but the first item takes its place
        Large = 512,         // the font
        AllowsEmpty = 1024,  // fields
        ManyLines = 2048,    // fields
        Centered = 4096      // captions
    };

    Kind kind;
    int id = 0, x = 0, y = 0, width = 0, height = 0; // 0: the usual size of the kind
    const char* text = "";                           // of a menu: in place of the choice
    double low = 0, high = 0, start = 0;             // typed numbers are kept within them, but not those of sliders
    int decimals = 0;
    double step = 0, bigStep = 0; // of the arrows beside a number
    std::span<const Choice> choices = {};
    int picture = 0, otherPicture = 0; // bitmaps: normal; pressed and latched
    const qvColor* color = nullptr;    // of the ground
    unsigned flags = 0;
    double secondStart = 100;
    int labelWidth = 0; // of numbers and rotations
    const char* tip = nullptr;

    // Copies with one thing more, for tables
    constexpr ControlRow named(int newId) const
    {
        ControlRow row = *this;
        row.id = newId;
        return row;
    }
    constexpr ControlRow sized(int newWidth, int newHeight = 0) const
    {
        ControlRow row = *this;
        row.width = newWidth;
        row.height = newHeight;
        return row;
    }
    constexpr ControlRow within(double newLow, double newHigh) const
    {
        ControlRow row = *this;
        row.low = newLow;
        row.high = newHigh;
        return row;
    }
    constexpr ControlRow with(unsigned moreFlags) const
    {
        ControlRow row = *this;
        row.flags |= moreFlags;
        return row;
    }
    constexpr ControlRow without(unsigned fewerFlags) const
    {
        ControlRow row = *this;
        row.flags &= ~fewerFlags;
        return row;
    }
    constexpr ControlRow rounded(int newDecimals) const
    {
        ControlRow row = *this;
        row.decimals = newDecimals;
        return row;
    }
    constexpr ControlRow on(const qvColor& ground) const
    {
        ControlRow row = *this;
        row.color = &ground;
        return row;
    }
    constexpr ControlRow explained(const char* newTip) const
    {
        ControlRow row = *this;
        row.tip = newTip;
        return row;
    }
};

// Makers of rows. Of numbers, x is the left edge of the field, and the label ends there.
namespace kit
{
// clang-format off
constexpr ControlRow caption(int x, int y, const char* text)
{ return {.kind = ControlRow::Caption, .x = x, .y = y, .text = text}; }
constexpr ControlRow outline(int x, int y, int width, int height)
{ return {.kind = ControlRow::Outline, .x = x, .y = y, .width = width, .height = height}; }
constexpr ControlRow line(int x, int y, int width, int height)
{ return {.kind = ControlRow::Line, .x = x, .y = y, .width = width, .height = height}; }
constexpr ControlRow number(int id, int x, int y, int labelWidth, const char* label, double start, double step,
                            double bigStep)
{ return {.kind = ControlRow::Number, .id = id, .x = x, .y = y, .text = label, .start = start, .step = step,
          .bigStep = bigStep, .labelWidth = labelWidth}; }
constexpr ControlRow field(int id, int x, int y, int width = 0)
{ return {.kind = ControlRow::Field, .id = id, .x = x, .y = y, .width = width}; }
constexpr ControlRow button(int id, int x, int y, const char* text)
{ return {.kind = ControlRow::Button, .id = id, .x = x, .y = y, .text = text}; }
constexpr ControlRow check(int id, int x, int y, const char* text, bool on = false)
{ return {.kind = ControlRow::Check, .id = id, .x = x, .y = y, .text = text, .start = double(on)}; }
constexpr ControlRow radio(int id, int x, int y, const char* text, bool on = false)
{ return {.kind = ControlRow::Radio, .id = id, .x = x, .y = y, .text = text, .start = double(on)}; }
constexpr ControlRow menu(int id, int x, int y, std::span<const Choice> choices = {}, const char* text = "")
{ return {.kind = ControlRow::Menu, .id = id, .x = x, .y = y, .text = text, .choices = choices}; }
constexpr ControlRow slider(int id, int x, int y, const char* text, double low, double high, double start)
{ return {.kind = ControlRow::Slider, .id = id, .x = x, .y = y, .text = text, .low = low, .high = high, .start = start,
          .flags = ControlRow::WithField}; }
constexpr ControlRow colorWell(int id, int x, int y)
{ return {.kind = ControlRow::ColorWell, .id = id, .x = x, .y = y}; }
constexpr ControlRow dropper(int id, int x, int y)
{ return {.kind = ControlRow::Dropper, .id = id, .x = x, .y = y}; }
constexpr ControlRow pictureButton(int id, int x, int y, int picture, int otherPicture = 0)
{ return {.kind = ControlRow::PictureButton, .id = id, .x = x, .y = y, .picture = picture,
          .otherPicture = otherPicture}; }
// clang-format on
}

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
// fields: id + nextField, id + 2 * nextField. `apply` takes the settings of one control together.
class Controls
{
public:
    void add(qvTwirlyPane& pane, std::span<const ControlRow> rows);
    void add(qvTabbedWindow& window, std::span<const ControlRow> rows);

    qvControl* find(int id) const; // null: none
    template <class Control>
    Control* find(int id) const // null, too, when it is of another class
    {
        return dynamic_cast<Control*>(find(id));
    }
    double value(int id) const;              // a switch: 0 or 1; a menu: the id chosen
    void show(int id, double value);         // tells nobody
    std::string text(int id) const;          // of a field
    void showText(int id, const char* text); // of a field; of others the label
    void enable(int id, bool on);
    void setVisible(int id, bool on);
    qvControl* onlyField() const; // the one in which something can be typed; null without one, and with several

    // Whether a text or number was entered, and not given up with Escape.
    bool isEntered(const qvEvent& event) const;

    template <class T>
    void fill(T& source, std::type_identity_t<std::span<const Setting<T>>> settings);
    // Sets what the user has changed in all targets; `record` comes before the first change of an action. The first
    // target is the one that is shown. Targets that would look the same keep their value, which may be more exact.
    template <class T>
    Edit apply(const qvEvent& event, std::type_identity_t<std::span<const Setting<T>>> settings,
               const std::vector<T*>& targets, const std::function<void()>& record);

private:
    struct Entry {
        std::unique_ptr<qvControl> control; // null for none
        ControlRow row;
        std::array<double, 3> known; // what it showed when the program or an edit set it last

        bool holdsNumber() const; // its text is one
        double read(int part) const;
        void write(int part, double value);
        bool looksSame(double a, double b) const;
        bool isChanged(int part, const qvEvent& event) const;
    };
    struct Place { // of one value
        Entry* entry;
        int part;
    };
    enum class Told { Nothing, Begins, Changes, Ends };

    void add(qvTabbedWindow& window, const ControlRow& row, const qvColor& ground);
    Place placeOf(int id) const; // a null entry: none
    Told hear(const qvEvent& event, const Entry& sender) const;

    std::vector<std::unique_ptr<Entry>> m_entries;
    int m_recorded = 0; // the control whose drag has its undo step
};

// One that is also a window's child: a panel of the set-up window.
class TablePanel : public qvPanelChild
{
public:
    TablePanel(const qvRect& frame, qvWindow* parent, const char* title, std::span<const ControlRow> rows);
    bool onCommand(qvEvent& event) final; // Tab, then onControl

protected:
    virtual void onControl(const qvEvent& event) = 0;

    Controls controls;
};

// A modal dialog, in the middle of the screen. Its rows hold the buttons OK and, unless it can only be closed, Cancel.
// Return is OK and Escape Cancel; in a field they only end the typing, unless there is no other field.
class TableDialog : public qvTabbedWindow
{
public:
    enum { Ok = 1, Cancel = 2 };

    TableDialog(int width, int height, const char* title, std::span<const ControlRow> rows);
    bool run(); // true: OK

    void beginEditing() override; // when it opens
    bool onCommand(qvEvent& event) override;
    bool onKeyDown(qvEvent& event) override;
    bool onOtherMessage(qvEvent& event) override;

protected:
    virtual void onControl(const qvEvent&) {} // of all but the two buttons
    virtual bool accept() { return true; }    // OK: takes over what was set. False: the dialog stays
    virtual bool onQuit() { return false; }   // the run is ended from outside. True: as with OK, but without a question
    void end(bool ok);

    Controls controls;

private:
    bool m_ended = false, m_accepted = false;
};

// ---- Templates

template <class T>
void Controls::fill(T& source, std::type_identity_t<std::span<const Setting<T>>> settings)
{
    for (const Setting<T>& setting : settings)
        show(setting.id, setting.get(source));
}

template <class T>
Edit Controls::apply(const qvEvent& event, std::type_identity_t<std::span<const Setting<T>>> settings,
                     const std::vector<T*>& targets, const std::function<void()>& record)
{
    const Place sender = placeOf(event.controlId);
    const Told told = sender.entry ? hear(event, *sender.entry) : Told::Nothing;
    if (told == Told::Begins) {
        m_recorded = 0;
        for (int part = 0; part < 3; part++)
            sender.entry->known[part] = sender.entry->read(part);
    }
    if (told != Told::Changes && told != Told::Ends)
        return Edit::None;

    bool concerned = false;
    for (const Setting<T>& setting : settings) {
        const auto [entry, part] = placeOf(setting.id);
        if (entry != sender.entry)
            continue;
        concerned = true;
        if (!entry->isChanged(part, event))
            continue;
        const double value = entry->read(part);
        entry->known[part] = value;
        for (T* target : targets) {
            if (entry->looksSame(setting.get(*target), value))
                continue;
            if (m_recorded != event.controlId)
                record();
            m_recorded = event.controlId;
            setting.set(*target, value);
        }
    }
    if (!concerned)
        return Edit::None;
    const bool changed = m_recorded == event.controlId;
    if (told == Told::Changes)
        return changed ? Edit::Live : Edit::None;
    if (sender.entry->row.kind != ControlRow::Direction) // a double click there goes on with its first click
        m_recorded = 0;
    // What was typed may lie outside of what is allowed.
    for (const Setting<T>& setting : settings)
        if (!targets.empty() && placeOf(setting.id).entry == sender.entry)
            show(setting.id, setting.get(*targets[0]));
    return changed ? Edit::Done : Edit::None;
}
