// Message boxes, and dialogs made from a template that the program runs with a procedure of its own.
#include "platform/form.h"
#include "platform/own.h"

#include <algorithm>

using namespace plat;

namespace
{

// Sizes and places are in units of a quarter of an average character across and an eighth of a line down.
struct TemplateItem {
    enum Kind { Text, Field, Button, Default } kind;
    int id;
    const char* text;
    int x, y, width, height;
};
struct Template {
    const char* title;
    int width, height;
    TemplateItem items[4];
};

constexpr Template kAlert = {"Quorvane",
                             231,
                             97,
                             {{TemplateItem::Default, 1, "OK", 165, 70, 50, 14},
                              {TemplateItem::Button, 2, "Cancel", 92, 70, 50, 14},
                              {TemplateItem::Button, 10, "Button3", 23, 70, 50, 14},
                              {TemplateItem::Text, 11, "Static", 13, 7, 211, 52}}};
constexpr Template kAsk = {"Quorvane",
                           172,
                           135,
                           {{TemplateItem::Text, 1004, "", 8, 8, 156, 72},
                            {TemplateItem::Field, 1003, "", 8, 84, 156, 14},
                            {TemplateItem::Button, 2, "Cancel", 60, 112, 48, 14},
                            {TemplateItem::Default, 1, "OK", 116, 112, 48, 14}}};

const bool templatesAdded = [] {
    addResource(1000, RT_DIALOG, &kAlert, sizeof kAlert);
    addResource(1083, RT_DIALOG, &kAsk, sizeof kAsk);
    return true;
}();

constexpr int across(int units)
{
    return (units * 6 + 2) / 4;
}
constexpr int down(int units)
{
    return (units * 13 + 4) / 8;
}

class TemplateDialog : public Form
{
public:
    using Procedure = INT_PTR (*)(HWND, UINT, WPARAM, LPARAM);

    TemplateDialog(const Template& from, HWND owner, Procedure procedure)
        : Form(owner, from.title, across(from.width), down(from.height)), m_procedure(procedure)
    {
        for (const TemplateItem& item : from.items) {
            RECT place{across(item.x), down(item.y), across(item.x + item.width), down(item.y + item.height)};
            switch (item.kind) {
            case TemplateItem::Text:
                addText(item.id, item.text, place);
                break;
            case TemplateItem::Field:
                addField(item.id, item.text, place);
                break;
            case TemplateItem::Button:
            case TemplateItem::Default:
                addButton(item.id, item.text, place, item.kind == TemplateItem::Default ? DefaultButton : PushButton);
                break;
            }
        }
    }

    INT_PTR run(LPARAM parameter)
    {
        // 0: the focus stays where the procedure has set it.
        if (m_procedure(window(), WM_INITDIALOG, reinterpret_cast<WPARAM>(item(IDOK)), parameter))
            gotFocus(nullptr);
        Form::run();
        return m_result;
    }
    void end(INT_PTR result)
    {
        m_result = result;
        close();
    }

protected:
    void command(int id, HWND button) override
    {
        m_procedure(window(), WM_COMMAND, WPARAM(id), reinterpret_cast<LPARAM>(button));
    }

private:
    Procedure m_procedure;
    INT_PTR m_result = 0;
};

class Message : public Form
{
public:
    Message(HWND owner, const std::string& text, const std::string& title, const std::vector<std::string>& labels,
            int defaultButton, int width, int height)
        : Form(owner, title, width + 2 * kFormEdge, height + kButtonHeight + 3 * kFormEdge)
    {
        int count = int(labels.size()), row = count * (kButtonWidth + kFormGap) - kFormGap;
        int left = kFormEdge + (width - row) / 2, top = height + 2 * kFormEdge;
        addText(0, text, {kFormEdge, kFormEdge, kFormEdge + width, kFormEdge + height});
        for (int i = 0; i < count; ++i, left += kButtonWidth + kFormGap)
            addButton(i + 1, labels[size_t(i)], {left, top, left + kButtonWidth, top + kButtonHeight},
                      i == defaultButton ? DefaultButton : PushButton);
    }
    int pressedIndex() const { return m_index; }

protected:
    void command(int id, HWND button) override
    {
        m_index = button ? id - 1 : -1;
        close();
    }

private:
    int m_index = -1;
};

// Dialogs that run, the innermost last.
std::vector<TemplateDialog*>& dialogs()
{
    static auto& open = *new std::vector<TemplateDialog*>;
    return open;
}

}

int plat::showMessage(HWND owner, const std::string& text, const std::string& title,
                      const std::vector<std::string>& labels, int defaultButton)
{
    constexpr int kNarrowest = 220, kWidest = 420;
    int width = std::clamp(textWidth(text), kNarrowest, kWidest);
    Message message(owner, text, title, labels, defaultButton, width, textHeight(text, width));
    message.run();
    return message.pressedIndex();
}

int MessageBox(HWND owner, const char* text, const char* title, UINT)
{
    showMessage(owner, shownText(text ? text : ""), title ? title : "", {"OK"});
    return IDOK;
}

INT_PTR DialogBoxParam(HINSTANCE module, int id, HWND owner, INT_PTR (*procedure)(HWND, UINT, WPARAM, LPARAM),
                       LPARAM parameter)
{
    auto* from = static_cast<const Template*>(LockResource(LoadResource(module, FindResource(module, id, RT_DIALOG))));
    if (!from || !procedure)
        return -1;
    struct Listed {
        explicit Listed(TemplateDialog* dialog) { dialogs().push_back(dialog); }
        ~Listed() { dialogs().pop_back(); }
    };
    TemplateDialog dialog(*from, owner, procedure);
    Listed listed(&dialog);
    return dialog.run(parameter);
}

BOOL EndDialog(HWND window, INT_PTR result)
{
    for (TemplateDialog* dialog : dialogs())
        if (dialog->window() == window) {
            dialog->end(result);
            return TRUE;
        }
    return FALSE;
}

HWND GetDlgItem(HWND handle, int id)
{
    if (const Window* window = windowOf(handle))
        for (const Window* child : window->children)
            if (intptr_t(child->menuOrId) == id)
                return child->handle;
    return nullptr;
}

BOOL SetDlgItemText(HWND window, int id, const char* text)
{
    return SetWindowText(GetDlgItem(window, id), text);
}

UINT GetDlgItemText(HWND window, int id, char* out, int size)
{
    return UINT(GetWindowText(GetDlgItem(window, id), out, size));
}
