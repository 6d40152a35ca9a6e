#include "panels/panel_kit.h"

#include "ui/color_dropper.h"
#include "ui/loops.h"
#include "views/direction_view.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using Row = ControlRow;

static const qvColor lineGrey(0x6666, 0x6666, 0x6666);

// ---- Making controls

namespace
{

bool has(const Row& row, unsigned flag)
{
    return row.flags & flag;
}

struct Size {
    int width, height;
};

Size usualSize(const Row& row, qvWindow& window)
{
    const int textWidth = window.measureText(row.text, !has(row, Row::Large));
    const bool fields = has(row, Row::WithField);
    switch (row.kind) {
    case Row::Caption:
        return {textWidth, 15};
    case Row::Number:
    case Row::Field:
        return {45, row.step ? 17 : 16};
    case Row::Button:
        return {60, 16};
    case Row::Check:
    case Row::Radio:
        return {textWidth + 20, has(row, Row::TwoLines) ? 32 : 16};
    case Row::Menu:
        return {135, 16};
    case Row::Slider:
        return {142, 28};
    case Row::ColorWell:
        return {26, 20};
    case Row::Dropper:
        return {20, 20};
    case Row::PictureButton: {
        const qvPicture picture(row.picture);
        return {picture.width(), picture.height()};
    }
    case Row::Direction:
        return {45, 45};
    case Row::Knob:
        return {145, 60};
    case Row::Rotation:
        return {row.labelWidth + 60, fields ? 126 : 64};
    case Row::Scale:
        return fields ? Size{120, 100} : Size{70, 92};
    default:
        return {1, 1};
    }
}

// One of the two classes, made alike
template <class Plain, class Holder, class... Arguments>
std::unique_ptr<qvControl> make(const Row& row, const Arguments&... arguments)
{
    if (has(row, Row::HoldsPlayback))
        return std::make_unique<Holder>(arguments...);
    return std::make_unique<Plain>(arguments...);
}

std::unique_ptr<qvControl> makeValueControl(const Row& row, const qvRect& frame, qvWindow* parent)
{
    const bool two = has(row, Row::TwoValues), fields = has(row, Row::WithField);
    switch (row.kind) {
    case Row::Direction:
        return std::make_unique<VolmoDirectionControl>(row.text, frame, parent, row.id, row.start,
                                                       two ? row.secondStart : 0, two);
    case Row::Knob:
        return make<qvDirectionKnob, VolmoDirectionKnobControl>(row, row.text, frame, parent, row.id, row.start,
                                                                row.secondStart, two, fields);
    case Row::Rotation:
        return make<qvRotation, VolmoRotationControl>(row, row.text, frame, parent, row.id, row.start, row.start,
                                                      row.start, row.labelWidth, fields);
    case Row::Scale:
        return make<qvScale, VolmoScaleControl>(row, row.text, frame, parent, row.id, row.start, row.start, row.start,
                                                fields);
    default:
        return make<qvSlider, VolmoSliderControl>(row, row.text, frame, parent, row.id, row.low, row.high, row.start,
                                                  row.decimals, int(qvSlider::LabelAbove), fields,
                                                  has(row, Row::Logarithmic), two, has(row, Row::Unlinked),
                                                  int(row.secondStart), has(row, Row::Grip));
    }
}

std::unique_ptr<qvControl> makeMenu(const Row& row, const qvRect& frame, qvWindow* parent)
{
    auto control = make<qvMenu, VolmoMenuControl>(row, frame, parent, row.id, has(row, Row::Large), row.color);
    auto& menu = static_cast<qvMenu&>(*control);
    for (const Choice& choice : row.choices)
        if (choice.id)
            menu.addItem(choice.text, choice.id);
        else
            menu.addSeparator();
    if (*row.text)
        menu.setFixedCaption(row.text, has(row, Row::ShowsChoice), has(row, Row::ShowsChoice));
    if (row.start)
        menu.selectItemById(int(row.start));
    return control;
}

std::unique_ptr<qvControl> makeNumber(const Row& row, const qvRect& frame, qvTabbedWindow* parent)
{
    if (row.step || row.labelWidth)
        return std::make_unique<qvCapEd>(parent, row.id, row.text, false, frame.left(), frame.top(), row.labelWidth,
                                         row.start, row.step, row.bigStep, frame.width());
    auto field = std::make_unique<qvEditField>(frame, parent, row.id, qvEditField::DigitsOnly);
    field->setDouble(row.start);
    parent->addTabStop(field.get());
    return field;
}

std::unique_ptr<qvControl> makeControl(const Row& row, const qvRect& frame, qvTabbedWindow* parent,
                                       qvColorControl* colorWell)
{
    const bool large = has(row, Row::Large);
    switch (row.kind) {
    case Row::Caption:
        return std::make_unique<qvCaption>(frame, parent, row.text, large,
                                           qvCaption::CenterY | (has(row, Row::Centered) ? qvCaption::CenterX : 0),
                                           row.color, row.color != nullptr);
    case Row::Outline:
    case Row::Line:
        return std::make_unique<qvFill>(frame, parent, row.color ? *row.color : lineGrey, row.kind == Row::Outline);
    case Row::Number:
        return makeNumber(row, frame, parent);
    case Row::Field: {
        const unsigned options =
            has(row, Row::AllowsEmpty) * qvEditField::AllowEmpty | has(row, Row::ManyLines) * qvEditField::MultiLine;
        auto field = std::make_unique<qvEditField>(frame, parent, row.id, options);
        field->setText(row.text);
        parent->addTabStop(field.get());
        return field;
    }
    case Row::Button:
        return std::make_unique<qvButton>(frame, parent, row.text, row.id, large, row.color);
    case Row::Check:
    case Row::Radio: {
        auto box = make<qvCheckbox, VolmoCheckboxControl>(row, frame, parent, row.text, row.id, true,
                                                          row.kind == Row::Radio, row.color, large);
        if (row.start)
            static_cast<qvCheckbox&>(*box).check();
        return box;
    }
    case Row::Menu:
        return makeMenu(row, frame, parent);
    case Row::ColorWell:
        return std::make_unique<qvColorControl>(frame, parent, row.text, row.id, qvColor());
    case Row::Dropper:
        return std::make_unique<qvDropper>(frame, parent, row.id, colorWell);
    case Row::PictureButton: {
        auto button = std::make_unique<qvPictureButton>(frame, parent, row.id);
        button->setNormalPicture(row.picture);
        button->setPressedPicture(row.otherPicture);
        button->setLatchedPicture(row.otherPicture);
        if (row.start)
            button->latchOn();
        return button;
    }
    default:
        auto control = makeValueControl(row, frame, parent);
        if (has(row, Row::WithField))
            parent->addTabStop(control.get());
        return control;
    }
}

}

void Controls::add(qvTwirlyPane& pane, std::span<const Row> rows)
{
    add(pane.contents(), rows);
}

void Controls::add(qvTabbedWindow& window, std::span<const Row> rows)
{
    for (const Row& row : rows) {
        const Size usual = usualSize(row, window);
        const int width = row.width ? row.width : usual.width, height = row.height ? row.height : usual.height;
        qvColorControl* colorWell = nullptr;
        for (const auto& entry : m_entries)
            if (entry->row.kind == Row::ColorWell)
                colorWell = static_cast<qvColorControl*>(entry->control.get());
        auto entry = std::make_unique<Entry>();
        entry->row = row;
        entry->control = makeControl(row, {row.x, row.y, row.x + width, row.y + height}, &window, colorWell);
        if (!row.color)
            entry->control->setBackgroundColor(window.backgroundColor());
        if (row.tip)
            entry->control->setToolTip(row.tip);
        m_entries.push_back(std::move(entry));
    }
}

// ---- Finding them

Controls::Place Controls::placeOf(int id) const
{
    for (int part = 0; part < 3; part++)
        for (const auto& entry : m_entries)
            if (entry->row.id && entry->row.id == id - part * nextField)
                return {entry.get(), part};
    return {nullptr, 0};
}

qvControl* Controls::find(int id) const
{
    const Place place = placeOf(id);
    return place.entry && place.part == 0 ? place.entry->control.get() : nullptr;
}

qvControl* Controls::onlyField() const
{
    qvControl* found = nullptr;
    for (const auto& entry : m_entries) {
        const Row& row = entry->row;
        if (row.kind != Row::Number && row.kind != Row::Field && !has(row, Row::WithField))
            continue;
        if (found)
            return nullptr;
        found = entry->control.get();
    }
    return found;
}

void Controls::enable(int id, bool on)
{
    qvControl* control = find(id);
    if (!control || control->isDisabled() != on)
        return;
    if (on)
        control->enable();
    else
        control->disable();
}

void Controls::setVisible(int id, bool on)
{
    if (qvControl* control = find(id)) {
        if (on)
            control->show();
        else
            control->hide();
    }
}

// ---- Their values

static qvEditField* fieldOf(qvControl& control)
{
    if (auto* number = dynamic_cast<qvCapEd*>(&control))
        return &number->field();
    return dynamic_cast<qvEditField*>(&control);
}

// Narrow fields have room for seven characters, and nobody wants to read -2.8e-14.
static std::string shownNumber(double value)
{
    return numberText(std::abs(value) < 1e12 ? std::round(value * 100) / 100 : value);
}

double Controls::Entry::read(int part) const
{
    qvControl& c = *control;
    switch (row.kind) {
    case Row::Number:
    case Row::Field: {
        const double value = fieldOf(c)->getDouble();
        return row.low < row.high ? std::clamp(value, row.low, row.high) : value;
    }
    case Row::Check:
    case Row::Radio:
        return static_cast<qvCheckbox&>(c).isChecked();
    case Row::PictureButton:
        return static_cast<qvPictureButton&>(c).isLatched();
    case Row::Menu:
        return static_cast<qvMenu&>(c).selectedId();
    case Row::Slider:
        return part == 0 ? static_cast<qvSlider&>(c).value() : static_cast<qvSlider&>(c).secondValue();
    case Row::Direction: {
        double angles[2];
        static_cast<qvDirection&>(c).angles(angles[0], angles[1]);
        return angles[part != 0];
    }
    case Row::Knob: {
        auto& knob = static_cast<qvDirectionKnob&>(c);
        return part == 0 ? knob.firstAngle() : knob.secondAngle();
    }
    case Row::Rotation:
    case Row::Scale: {
        const Vec3 values = static_cast<qvAxisControl&>(c).values();
        return part == 0 ? values.x : part == 1 ? values.y : values.z;
    }
    default:
        return 0;
    }
}

void Controls::Entry::write(int part, double value)
{
    qvControl& c = *control;
    known[size_t(part)] = value;
    if (row.kind == Row::Number || row.kind == Row::Field) {
        qvEditField& field = *fieldOf(c);
        if (const std::string number = shownNumber(value); field.savedText() != number) // else it may be typed in
            field.setText(number.c_str());
        return;
    }
    if (read(part) == value)
        return;
    switch (row.kind) {
    case Row::Check:
    case Row::Radio:
        value ? static_cast<qvCheckbox&>(c).check() : static_cast<qvCheckbox&>(c).uncheck();
        break;
    case Row::PictureButton:
        value ? static_cast<qvPictureButton&>(c).latchOn() : static_cast<qvPictureButton&>(c).latchOff();
        break;
    case Row::Menu:
        static_cast<qvMenu&>(c).selectItemById(int(value));
        break;
    case Row::Slider:
        part == 0 ? static_cast<qvSlider&>(c).setValue(value) : static_cast<qvSlider&>(c).setSecondValue(value);
        break;
    case Row::Direction:
        static_cast<qvDirection&>(c).setAngles(part == 0 ? value : read(0), part == 0 ? read(1) : value);
        break;
    case Row::Knob: {
        auto& knob = static_cast<qvDirectionKnob&>(c);
        part == 0 ? knob.setFirstAngle(value) : knob.setSecondAngle(value);
        break;
    }
    case Row::Rotation:
    case Row::Scale: {
        auto& axes = static_cast<qvAxisControl&>(c);
        Vec3 values = axes.values();
        (part == 0 ? values.x : part == 1 ? values.y : values.z) = value;
        axes.setValues(values.x, values.y, values.z);
        break;
    }
    default:
        break;
    }
}

double Controls::value(int id) const
{
    const Place place = placeOf(id);
    return place.entry ? place.entry->read(place.part) : 0;
}

void Controls::show(int id, double value)
{
    if (const Place place = placeOf(id); place.entry)
        place.entry->write(place.part, value);
}

std::string Controls::text(int id) const
{
    char text[256] = "";
    qvControl* control = find(id);
    if (const qvEditField* field = control ? fieldOf(*control) : nullptr)
        field->getText(text, sizeof text);
    return text;
}

void Controls::showText(int id, const char* text)
{
    qvControl* control = find(id);
    if (!control)
        return;
    if (qvEditField* field = fieldOf(*control)) {
        if (strcmp(field->savedText(), text) != 0) // else it may be typed in
            field->setText(text);
    } else if (auto* menu = dynamic_cast<qvMenu*>(control))
        menu->setFixedCaption(text);
    else if (strcmp(control->title(), text) != 0) {
        control->setTitle(text);
        control->redrawControl();
    }
}

// ---- What they tell

static bool isValueControl(const Row& row)
{
    return row.kind == Row::Slider || row.kind >= Row::Direction;
}

bool Controls::Entry::holdsNumber() const
{
    const qvEditField& field = *fieldOf(*control);
    char text[64], *end;
    field.getText(text, sizeof text);
    return std::isfinite(strtod(text, &end)) && end != text;
}

bool Controls::Entry::looksSame(double a, double b) const
{
    if (row.kind == Row::Number || row.kind == Row::Field)
        return shownNumber(a) == shownNumber(b);
    const double unit = !isValueControl(row) ? 1 : row.kind == Row::Slider ? std::pow(10, row.decimals) : 100;
    return std::round(a * unit) == std::round(b * unit);
}

// A choice, a click and an entered number count for all targets, a drag only where it has moved something.
bool Controls::Entry::isChanged(int part, const qvEvent& event) const
{
    if (!isValueControl(row) || read(part) != known[size_t(part)])
        return true;
    return event.value == qvControl::DoubleClicked &&
           static_cast<const qvValueControl&>(*control).reportingField() == part;
}

// What ended the typing in a control, see qvEditField
static int commitKey(qvControl& control)
{
    if (const auto* value = dynamic_cast<const qvValueControl*>(&control))
        return value->commitKey();
    const qvEditField* field = fieldOf(control);
    return field ? field->commitKey() : VK_ESCAPE;
}

bool Controls::isEntered(const qvEvent& event) const
{
    qvControl* const sender = find(event.controlId);
    return sender && event.value == qvControl::DoubleClicked && commitKey(*sender) != VK_ESCAPE;
}

Controls::Told Controls::hear(const qvEvent& event, const Entry& sender) const
{
    const intptr_t value = event.value;
    if (sender.row.kind == Row::Menu)
        return Told::Ends; // the value is the id chosen, whatever it looks like
    if (value == qvControl::DoubleClicked)
        return isEntered(event) && (isValueControl(sender.row) || sender.holdsNumber()) ? Told::Ends : Told::Nothing;
    if (!isValueControl(sender.row))
        return value == qvControl::Clicked ? Told::Ends : Told::Nothing;
    if (value == qvControl::EditBegins)
        return Told::Begins;
    if (value == qvControl::Clicked)
        return sender.control->isMouseDown() ? Told::Changes : Told::Ends;
    return value == qvControl::DragEnded ? Told::Ends : Told::Nothing;
}

// ---- Panels

TablePanel::TablePanel(const qvRect& frame, qvWindow* parent, const char* title, std::span<const Row> rows)
    : qvPanelChild(frame, parent, title)
{
    create();
    controls.add(*this, rows);
}

bool TablePanel::onCommand(qvEvent& event)
{
    if (!qvPanelChild::onCommand(event))
        onControl(event);
    return false;
}

// ---- Dialogs

TableDialog::TableDialog(int width, int height, const char* title, std::span<const Row> rows)
    : qvTabbedWindow({0, 0, width, height}, nullptr, title, Popup | Hidden)
{
    create();
    controls.add(*this, rows);
}

bool TableDialog::run()
{
    qvWindow* const before = focusedTopLevel();
    m_ended = m_accepted = false;
    show();
    focus();
    beginEditing();
    runModal(*this);
    if (!m_ended)
        m_accepted = onQuit();
    hide();
    if (before)
        before->focus();
    return m_accepted;
}

void TableDialog::beginEditing()
{
    if (qvControl* field = controls.onlyField())
        field->beginEditing();
}

void TableDialog::end(bool ok)
{
    if (m_ended || (ok && !accept()))
        return;
    m_ended = true;
    m_accepted = ok;
    endModal();
}

bool TableDialog::onCommand(qvEvent& event)
{
    if (qvTabbedWindow::onCommand(event))
        return false;
    if (event.controlId == Ok || event.controlId == Cancel) {
        end(event.controlId == Ok);
        return false;
    }
    onControl(event);
    // The only field: what ends its typing ends the dialog, but for a click elsewhere and another program.
    qvControl* const field = controls.onlyField();
    if (!field || event.controlId != field->childId() || event.value != qvControl::DoubleClicked)
        return false;
    const int key = commitKey(*field);
    if (key == VK_RETURN || key == VK_ESCAPE)
        end(key == VK_RETURN);
    return false;
}

bool TableDialog::onKeyDown(qvEvent& event)
{
    const bool isRepeat = event.second >> 30 & 1; // of the key that ended the typing
    if (event.keyCode != VK_RETURN && event.keyCode != VK_ESCAPE)
        return true;
    if (!isRepeat)
        end(event.keyCode == VK_RETURN);
    return false;
}

bool TableDialog::onOtherMessage(qvEvent& event)
{
    if (event.message != WM_CLOSE)
        return true;
    end(false);
    return false;
}
