// The set-up window, open and waiting for the user.
#pragma once

#include "application.h"
#include "document/frame_manager.h"
#include "document/panel_calls.h"
#include "ui/frame_window.h"
#include "ui/panel.h"

struct SetupWindow : TestApplication {
    // `prepare` makes what the scene holds.
    template <class Prepare>
    explicit SetupWindow(Prepare prepare)
    {
        prepare();
        frames().buildWindows(true, true);
        app->sceneManager->afterSceneLoad(true);
        frames().showFrameWindow();
        frames().frameWindow->resize(700, 420); // small views are drawn sooner
    }
    ~SetupWindow() { frames().destroyWindows(); }

    VolmoFrameManager& frames() const { return *app->frameManager; }
    template <class Panel>
    Panel& panel(PanelId id) const
    {
        return dynamic_cast<Panel&>(*frames().panel(id));
    }
};
