#include "panels/setup_window.h"

#include "document/app.h"
#include "document/menu_commands.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"

#include <cctype>
#include <cstring>

namespace
{

enum Key {
    Backspace = 8,
    ControlEnter = 10,
    Enter = 13,
    LeftArrow = 1037,
    UpArrow = 1038,
    RightArrow = 1039,
    DownArrow = 1040,
    DeleteKey = 1046,
    FirstControlDigit = 1048 // Ctrl+0
};

// With Ctrl, as the menus show them, and the comma
constexpr struct {
    char key;
    int command;
} shortcuts[] = {{'n', NewSceneCommand},   {'o', OpenSceneCommand},       {'z', UndoCommand},
                 {'y', RedoCommand},       {'d', DuplicateCommand},       {'a', SelectAllCommand},
                 {'t', CreateTextCommand}, {'f', OpenIllustratorCommand}, {'p', CreatePrimitiveCommand},
                 {',', PreferencesCommand}};

}

// A key in the middle of a drag would change what is under way.
bool VolmoFrameWindow::onKeyDown(qvEvent& event)
{
    if (GetKeyState(VK_LBUTTON) < 0 || GetKeyState(VK_RBUTTON) < 0 || timelineKeyDown(event))
        return false;
    if (event.control)
        controlKeyDown(event);
    else if (event.keyCode == Backspace || event.keyCode == DeleteKey)
        getApp()->onCommand(DeleteCommand);
    else
        plainKeyDown(event);
    return false;
}

bool VolmoFrameWindow::onKeyUp(qvEvent& event)
{
    timelineKeyUp(event);
    return false;
}

void VolmoFrameWindow::controlKeyDown(const qvEvent& event)
{
    const int digit = event.keyCode - (event.keyCode >= FirstControlDigit ? int(FirstControlDigit) : '0');
    if (digit >= 1 && digit <= 9) {
        sendCommand(499 + digit); // the buttons of the workspaces
        return;
    }
    if (event.keyCode == Enter || event.keyCode == ControlEnter) {
        sendCommand(0); // OK
        return;
    }
    const int key = event.keyCode < 128 ? std::tolower(event.keyCode) : event.keyCode;
    for (const auto& shortcut : shortcuts) {
        if (shortcut.key != key)
            continue;
        const int command = key == 'z' && event.shift ? int(RedoCommand) : shortcut.command;
        if (!event.isRepeat() || command == UndoCommand || command == RedoCommand) // or a copy after the other
            getApp()->onCommand(command);
        return;
    }
    if (key != 'm') // would choose a tool
        plainKeyDown(event);
}

void VolmoFrameWindow::plainKeyDown(const qvEvent& event)
{
    static constexpr char modeKeys[] = "ocl", toolKeys[] = "trmdvzs"; // as ViewerMode and ViewerTool count
    static constexpr int arrows[] = {LeftArrow, RightArrow, UpArrow, DownArrow};
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    for (int i = 0; i < 4; i++)
        if (event.keyCode == arrows[i])
            return nudgeInView(i, event.shift, event.isRepeat());
    if (event.keyCode <= 0 || event.keyCode >= 128)
        return;
    const char key = char(std::tolower(event.keyCode));
    if (const char* mode = std::strchr(modeKeys, key))
        scenes.setViewerMode(int(mode - modeKeys));
    else if (const char* tool = std::strchr(toolKeys, key))
        scenes.setViewerTool(int(tool - toolKeys));
    else
        return;
    updatePanel(PreviewPanel);
}

// Whoever closes the window by the task bar or a key of the desktop keeps the work, as with OK.
bool VolmoFrameWindow::onOtherMessage(qvEvent& event)
{
    if (event.message != WM_CLOSE)
        return qvFrameWindow::onOtherMessage(event);
    sendCommand(0);
    return false;
}
