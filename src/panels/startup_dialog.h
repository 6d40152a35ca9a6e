// What the user sees first when there is no scene yet: buttons for the ways to begin one. Keys also open a scene file
// (Ctrl+O) or one of the recent projects (1 to 9).
#pragma once

#include "ui/button.h"

#include <memory>
#include <vector>

class VolmoStartupDialog : public qvWindow
{
public:
    explicit VolmoStartupDialog(const char* title); // to be run modally

    // ---- Afterwards
    bool isCancelled() const { return m_choice == Cancel; }
    int performChoice(); // 0, or what went wrong; -1 also when the user has cancelled it

    bool onCommand(qvEvent& event) override;
    bool onKeyDown(qvEvent& event) override;
    bool onOtherMessage(qvEvent& event) override;
    void onPaint() override;

private:
    enum Choice {
        NewScene = 1,
        OpenScene = 2,
        OpenIllustrator = 3,
        CreateText = 6,
        CreatePrimitive = 8,
        RecentScene = 10, // the value counts from 1
        Cancel = 11
    };
    struct Row {
        int id, text, x, y, width, height;
        bool largeFont;
    };
    static const Row rows[];

    std::vector<std::unique_ptr<qvButton>> m_buttons;
    int m_choice = Cancel, m_recent = -1;
};
