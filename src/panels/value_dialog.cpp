#include "panels/value_dialog.h"

#include "panels/panel_kit.h"
#include "ui/device.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

enum { ValueField = 3 };

// ---- A line of text

class VolmoValueDialog : public TableDialog
{
public:
    using TableDialog::TableDialog;

    bool run(const char* text)
    {
        controls.showText(ValueField, text);
        return TableDialog::run();
    }
    std::string text() const { return controls.text(ValueField); }

    bool onCommand(qvEvent& event) override
    {
        if (event.controlId != ValueField || event.value != qvControl::TabPressed)
            return TableDialog::onCommand(event);
        end(true); // there is no other field
        return false;
    }
};

static int textWidth(const char* text)
{
    qvDevice screen;
    qvFont font(qvFont::Small);
    font.select(screen);
    return screen.textWidth(text);
}

bool runValueDialog(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, const char* text,
                    char result[256])
{
    using namespace kit;
    const int promptWidth = textWidth(prompt), width = std::max(fieldWidth + promptWidth + 30, 150);
    const ControlRow rows[] = {
        caption(10, 12, prompt).sized(promptWidth + 10, 16),
        field(ValueField, promptWidth + 20, 10).sized(fieldWidth, 18).with(ControlRow::AllowsEmpty),
        button(TableDialog::Cancel, width / 4 - 30, 38, "Cancel").sized(60, 20),
        button(TableDialog::Ok, width * 3 / 4 - 30, 38, "OK").sized(60, 20),
    };
    VolmoValueDialog dialog(width, 68, title, rows);
    const bool accepted = dialog.run(text);
    if (parent)
        parent->focus();
    if (accepted || result != text)
        std::snprintf(result, 256, "%s", accepted ? dialog.text().c_str() : text);
    return accepted;
}

bool runValueDialogInt(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, int value, int& result)
{
    char text[256];
    std::snprintf(text, sizeof text, "%d", value);
    const bool accepted = runValueDialog(parent, title, prompt, fieldWidth, text, text);
    result = accepted ? std::atoi(text) : value;
    return accepted;
}

bool runValueDialogDouble(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, double value,
                          double& result)
{
    char text[256];
    std::snprintf(text, sizeof text, "%g", value);
    const bool accepted = runValueDialog(parent, title, prompt, fieldWidth, text, text);
    result = accepted ? std::atof(text) : value;
    return accepted;
}

// ---- The focal length

class VolmoLensDialog : public TableDialog
{
public:
    explicit VolmoLensDialog(int millimetres) : TableDialog(190, 115, "", rows)
    {
        controls.show(ValueField, millimetres);
    }
    int length() const { return std::atoi(controls.text(ValueField).c_str()); }

protected:
    bool accept() override
    {
        if (length() > 1 && length() <= 10000)
            return true;
        controls.find(ValueField)->beginEditing();
        return false;
    }

private:
    static const ControlRow rows[4];
};

const ControlRow VolmoLensDialog::rows[4] = {
    kit::button(Ok, 98, 78, "OK").sized(68, 20).with(ControlRow::Large),
    kit::button(Cancel, 18, 78, "Cancel").sized(68, 20).with(ControlRow::Large),
    kit::caption(32, 10, "Focal Length (in mm)").sized(135, 16),
    kit::field(ValueField, 63, 38).sized(58, 22).with(ControlRow::AllowsEmpty),
};

bool askFocalLength(qvWindow* parent, int& millimetres)
{
    VolmoLensDialog dialog(millimetres);
    const bool accepted = dialog.run();
    if (parent)
        parent->focus();
    if (accepted)
        millimetres = dialog.length();
    return accepted;
}
