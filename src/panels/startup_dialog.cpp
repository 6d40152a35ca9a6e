#include "panels/startup_dialog.h"

#include "core/feedback.h"
#include "document/app.h"
#include "document/object_manager.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "ui/device.h"
#include "ui/loops.h"

const VolmoStartupDialog::Row VolmoStartupDialog::rows[] = {{CreateText, 19, 45, 18, 200, 24, true},
                                                            {OpenIllustrator, 16, 45, 54, 200, 24, true},
                                                            {CreatePrimitive, 20, 45, 90, 200, 24, true},
                                                            {NewScene, 14, 45, 139, 200, 24, true},
                                                            {Cancel, 21, 185, 180, 60, 17, false}};

VolmoStartupDialog::VolmoStartupDialog(const char* title) : qvWindow({0, 0, 294, 210}, nullptr, title, Popup | Hidden)
{
    create();
    for (const Row& row : rows) {
        const qvRect place(row.x, row.y, row.x + row.width, row.y + row.height);
        m_buttons.push_back(std::make_unique<qvButton>(place, this, uiString(row.text), row.id, row.largeFont));
    }
    show();
    focus();
}

void VolmoStartupDialog::onPaint()
{
    qvPaintDevice screen(this);
    paintBackground(screen);
    screen.drawLines({{65, 126}, {225, 126}}, qvColor());
}

bool VolmoStartupDialog::onCommand(qvEvent& event)
{
    if (event.controlId < NewScene || event.controlId > Cancel)
        return false;
    if (event.controlId == RecentScene)
        m_recent = int(event.value) - 1;
    m_choice = event.controlId;
    endModal();
    return false;
}

bool VolmoStartupDialog::onKeyDown(qvEvent& event)
{
    static constexpr struct {
        int letter, choice;
    } keys[] = {{'n', NewScene}, {'o', OpenScene}, {'f', OpenIllustrator}, {'t', CreateText}, {'p', CreatePrimitive}};

    if (event.keyCode == VK_ESCAPE)
        sendCommand(Cancel);
    else if (event.control) {
        for (const auto& key : keys)
            if (key.letter == event.keyCode)
                sendCommand(key.choice);
    } else if (const int digit = event.keyCode - '0'; digit >= 1 && digit <= 9) {
        if (digit <= getApp()->prefs->recentProjectCount())
            sendCommand(RecentScene, digit);
        else
            beep();
    }
    return false;
}

bool VolmoStartupDialog::onOtherMessage(qvEvent& event)
{
    if (event.message != WM_CLOSE)
        return true;
    sendCommand(Cancel);
    return false;
}

int VolmoStartupDialog::performChoice()
{
    QuorvaneApp& app = *getApp();
    if (m_choice == OpenScene && app.sceneManager->openSceneDialog(app.currentFile, false))
        return 0;
    if (m_choice == RecentScene && m_recent < app.prefs->recentProjectCount())
        return app.openScene(app.prefs->recentProject(m_recent));
    if (const int result = app.openScene(nullptr))
        return result;
    switch (m_choice) {
    case OpenScene: // whoever has no scene may have a drawing
    case OpenIllustrator:
        return app.objectManager->openIllustratorFile(false, 0, false, nullptr);
    case CreateText:
        app.objectManager->editText(nullptr);
        return 0;
    case CreatePrimitive:
        return app.objectManager->createPrimitive(nullptr, true);
    }
    return 0;
}
