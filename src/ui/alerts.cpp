#include "ui/alerts.h"

#include "core/feedback.h"
#include "platform/own.h"
#include "ui/window.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

static constexpr const char* parameterProperty = "parameter"; // what a dialog was opened with

// ---- Questions

namespace
{

enum : int { AlertTemplate = 1000, ThirdButton = 10, MessageItem = 11 }; // ids of the template

struct Alert {
    HWND owner;
    const char *message, *ok, *cancel, *third, *title;
};

void showItem(HWND dialog, int id, const char* text)
{
    if (text)
        SetDlgItemText(dialog, id, text);
    else
        ShowWindow(GetDlgItem(dialog, id), SW_HIDE);
}

// In the middle of the monitor on which the owner lies
void centerAlert(HWND dialog, HWND owner)
{
    RECT place, around;
    GetWindowRect(dialog, &place);
    GetWindowRect(IsWindowVisible(owner) ? owner : dialog, &around);
    qvRect frame(place);
    const qvRect screen = plat::monitorAt({qvRect(around).centerX(), qvRect(around).centerY()});
    frame.centerOn(screen.centerX(), screen.centerY());
    SetWindowPos(dialog, nullptr, frame.left(), frame.top(), 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

INT_PTR alertProcedure(HWND dialog, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_INITDIALOG) {
        const Alert& alert = *reinterpret_cast<const Alert*>(second);
        SetProp(dialog, parameterProperty, reinterpret_cast<HANDLE>(second));
        showItem(dialog, IDOK, alert.ok);
        showItem(dialog, IDCANCEL, alert.cancel);
        showItem(dialog, ThirdButton, alert.third);
        showItem(dialog, MessageItem, plat::shownText(alert.message).c_str());
        if (alert.title && *alert.title)
            SetWindowText(dialog, alert.title);
        centerAlert(dialog, alert.owner);
        return TRUE;
    }
    if (message != WM_COMMAND)
        return FALSE;
    const Alert& alert = *static_cast<const Alert*>(GetProp(dialog, parameterProperty));
    const bool escape = first == IDCANCEL && !second;
    if (first == ThirdButton || (escape && alert.third && !strcmp(alert.third, "Cancel")))
        EndDialog(dialog, 3);
    else
        EndDialog(dialog, first == IDOK ? 1 : 2);
    return TRUE;
}

}

int alertBox(qvWindow* window, const char* message, const char* ok, const char* cancel, const char* third, int,
             const char* title)
{
    beep();
    Alert alert{window ? window->handle() : nullptr, message, ok, cancel, third, title};
    return int(DialogBoxParam(plat::thisModule(), AlertTemplate, alert.owner, alertProcedure,
                              reinterpret_cast<LPARAM>(&alert)));
}

void attentionBox(const char* message, qvWindow* window)
{
    MessageBox(window ? window->handle() : GetForegroundWindow(), message, "Attention !", MB_OK);
}

// ---- One line of text

qvInputDialog::qvInputDialog(int resourceId, qvWindow* owner, const char* prompt, int promptId, int editId,
                             const char* initialText, const char* title)
    : m_resourceId(resourceId), m_promptId(promptId), m_editId(editId), m_owner(owner), m_prompt(prompt ? prompt : ""),
      m_title(title ? title : ""), m_text(initialText ? initialText : "")
{
}

INT_PTR qvInputDialog::procedure(HWND dialog, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_INITDIALOG) {
        const qvInputDialog& input = *reinterpret_cast<qvInputDialog*>(second);
        SetProp(dialog, parameterProperty, reinterpret_cast<HANDLE>(second));
        SetWindowText(dialog, input.m_title.c_str());
        SetDlgItemText(dialog, input.m_promptId, input.m_prompt.c_str());
        SetDlgItemText(dialog, input.m_editId, input.m_text.c_str());
        const HWND field = GetDlgItem(dialog, input.m_editId);
        SendMessage(field, EM_SETSEL, 0, -1);
        SetFocus(field);
        return FALSE; // the focus stays there
    }
    if (message != WM_COMMAND)
        return FALSE;
    qvInputDialog& input = *static_cast<qvInputDialog*>(GetProp(dialog, parameterProperty));
    if (first == IDOK) {
        char text[256];
        GetDlgItemText(dialog, input.m_editId, text, sizeof text);
        input.m_text = text;
    }
    EndDialog(dialog, first == IDOK ? 0 : -1);
    return TRUE;
}

int qvInputDialog::run()
{
    return int(DialogBoxParam(plat::thisModule(), m_resourceId, m_owner ? m_owner->handle() : nullptr, procedure,
                              reinterpret_cast<LPARAM>(this)));
}

int qvInputDialog::askText(char* text, int size)
{
    if (run())
        return -1;
    snprintf(text, size_t(size), "%s", m_text.c_str());
    return 0;
}

int qvInputDialog::askInt(int& value)
{
    if (run())
        return -1;
    return sscanf(m_text.c_str(), "%d", &value) == 1 ? 0 : -1;
}
