// Short questions and messages that wait for an answer.
#pragma once

#include "platform/api.h"

#include <string>

class qvWindow;

// A question with up to three buttons; a null label leaves its button out. Answers 1, 2 or 3. Enter is the first
// button, Escape the one named "Cancel", else the second.
int alertBox(qvWindow* window, const char* message, const char* ok, const char* cancel = nullptr,
             const char* third = nullptr, int count = 0, const char* title = nullptr); // `count` isn't used

// A message titled "Attention !". Without a window it belongs to the one in front.
void attentionBox(const char* message, qvWindow* window = nullptr);

// Asks for one line in a dialog of the module's resources.
class qvInputDialog
{
public:
    qvInputDialog(int resourceId, qvWindow* owner, const char* prompt, int promptId, int editId,
                  const char* initialText, const char* title);

    // 0, or -1 on Cancel; the variable then stays. So it does for a text that doesn't begin with a number.
    int askText(char* text, int size);
    int askInt(int& value);

private:
    static INT_PTR procedure(HWND dialog, UINT message, WPARAM first, LPARAM second);
    int run(); // 0 or -1

    int m_resourceId, m_promptId, m_editId;
    qvWindow* m_owner;
    std::string m_prompt, m_title, m_text; // the text asked for
};
