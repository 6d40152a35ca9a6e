// The application as it runs in the filter, without a window and with empty settings folders.
#pragma once

#include "../tools/own_settings.h"
#include "app/plug.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "platform/own.h"
#include "timeline/track_manager.h"

#include <stdexcept>

class TestApplication : public OwnSettings
{
public:
    TestApplication()
    {
        if (plug->start(0))
            throw std::runtime_error("the application doesn't start");
        app = getApp();
    }
    ~TestApplication() { plug->destroyApp(); }

    std::string path(const char* name) const { return plat::fromLinux((folder / name).c_str()); }
    SceneX& scene() const { return *app->sceneManager->currentScene; }
    int undoSteps() const // that the user can take back
    {
        int undoCount, redoCount;
        getUndoRedoCounts(&scene(), undoCount, redoCount);
        return undoCount;
    }
    // After the selected objects were moved, as every caller does
    void finishMove() const { app->trackManager->checkEditAtPose(false, true, false, nullptr, nullptr, true); }

    const std::unique_ptr<VolumoraPlug> plug{newVolumoraPlug(3)};
    QuorvaneApp* app;
};
