#include "panels/value_dialog.h"

#include "ui/button.h"
#include "ui/caption.h"
#include "ui/device.h"
#include "ui/edit_field.h"
#include "ui/loops.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

// A prompt, a field and two buttons. Derived classes make the field and the buttons with the ids given here.
class OneValueDialog : public qvWindow
{
public:
    struct Ids {
        int ok, cancel, field;
    };

    OneValueDialog(const char* title, int width, int height, const Ids& ids)
        : qvWindow({0, 0, width, height}, nullptr, title, Popup | Hidden), m_ids(ids)
    {
        create();
    }

    bool run(qvWindow* parent, const char* text) // false: cancelled
    {
        m_field->setText(text);
        show();
        m_field->beginEditing();
        runModal(*this);
        hide();
        if (parent)
            parent->focus();
        return m_accepted;
    }
    const qvEditField& field() const { return *m_field; }

    bool onCommand(qvEvent& event) override
    {
        if (event.controlId == m_ids.ok)
            end(true);
        else if (event.controlId == m_ids.cancel)
            end(false);
        else if (event.controlId == m_ids.field && event.value == qvControl::DoubleClicked) {
            if (m_field->commitKey() == VK_RETURN || m_field->commitKey() == VK_ESCAPE)
                end(m_field->commitKey() == VK_RETURN);
        }
        return false;
    }
    bool onKeyDown(qvEvent& event) override
    {
        if (event.keyCode == VK_ESCAPE || (event.control && event.keyCode == '.'))
            end(false);
        else if (event.keyCode == VK_RETURN)
            end(true);
        return false;
    }
    bool onOtherMessage(qvEvent& event) override
    {
        if (event.message != WM_CLOSE)
            return true;
        end(false);
        return false;
    }

protected:
    virtual bool isUsable() const { return true; } // else OK does nothing

    void end(bool accepted)
    {
        if (accepted && !isUsable())
            return m_field->beginEditing();
        m_accepted = accepted;
        endModal();
    }

    const Ids m_ids;
    std::unique_ptr<qvCaption> m_prompt;
    std::unique_ptr<qvEditField> m_field;
    std::unique_ptr<qvButton> m_cancel, m_ok;

private:
    bool m_accepted = false;
};

static qvRect place(int x, int y, int width, int height)
{
    return {x, y, x + width, y + height};
}

// ---- A line of text

static int promptWidth(const char* prompt)
{
    qvDevice screen;
    qvFont font(qvFont::Small);
    font.select(screen);
    return screen.textWidth(prompt);
}

class VolmoValueDialog : public OneValueDialog
{
public:
    VolmoValueDialog(const char* title, const char* prompt, int fieldWidth)
        : OneValueDialog(title, std::max(fieldWidth + promptWidth(prompt) + 30, 150), 68, {3, 4, 2})
    {
        const int textWidth = promptWidth(prompt), width = clientRect().width();
        m_prompt = std::make_unique<qvCaption>(place(10, 12, textWidth + 10, 16), this, prompt);
        m_field = std::make_unique<qvEditField>(place(textWidth + 20, 10, fieldWidth, 18), this, m_ids.field,
                                                qvEditField::AllowEmpty);
        m_cancel = std::make_unique<qvButton>(place(width / 4 - 30, 38, 60, 20), this, "Cancel", m_ids.cancel);
        m_ok = std::make_unique<qvButton>(place(width * 3 / 4 - 30, 38, 60, 20), this, "OK", m_ids.ok);
    }
    bool onCommand(qvEvent& event) override
    {
        if (event.controlId != m_ids.field || event.value != qvControl::TabPressed)
            return OneValueDialog::onCommand(event);
        end(true);
        return false;
    }
};

bool runValueDialog(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, const char* text,
                    char result[256])
{
    VolmoValueDialog dialog(title, prompt, fieldWidth);
    const bool accepted = dialog.run(parent, text);
    if (accepted)
        dialog.field().getText(result, 256);
    else if (result != text)
        std::snprintf(result, 256, "%s", text);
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

class VolmoLensDialog : public OneValueDialog
{
public:
    VolmoLensDialog() : OneValueDialog("", 190, 115, {1, 2, 3})
    {
        m_ok = std::make_unique<qvButton>(place(98, 78, 68, 20), this, "OK", m_ids.ok, true);
        m_cancel = std::make_unique<qvButton>(place(18, 78, 68, 20), this, "Cancel", m_ids.cancel, true);
        m_prompt = std::make_unique<qvCaption>(place(32, 10, 135, 16), this, "Focal Length (in mm)");
        m_field = std::make_unique<qvEditField>(place(63, 38, 58, 22), this, m_ids.field, qvEditField::AllowEmpty);
    }

protected:
    bool isUsable() const override { return field().getInt() > 1 && field().getInt() <= 10000; }
};

bool askFocalLength(qvWindow* parent, int& millimetres)
{
    VolmoLensDialog dialog;
    if (!dialog.run(parent, std::to_string(millimetres).c_str()))
        return false;
    millimetres = dialog.field().getInt();
    return true;
}
