// The application as it runs in the filter, without a window and with empty settings folders.
#pragma once

#include "host/app.h"
#include "host/plug.h"
#include "managers/scene_manager.h"
#include "platform/own.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

#include <unistd.h>

class TestApplication
{
public:
    TestApplication() : folder(std::filesystem::temp_directory_path() / ("quorvane-" + std::to_string(getpid())))
    {
        std::filesystem::remove_all(folder);
        for (const char* setting : {"QV_APPDATA", "QV_DOCUMENTS"}) {
            std::filesystem::create_directories(folder / setting);
            setenv(setting, (folder / setting).c_str(), 1);
        }
        plug.reset(newVolumoraPlug(3));
        if (plug->start(0))
            throw std::runtime_error("the application doesn't start");
        app = getApp();
    }
    ~TestApplication()
    {
        plug->destroyApp();
        std::filesystem::remove_all(folder);
    }

    std::string path(const char* name) const { return plat::fromLinux((folder / name).c_str()); }
    SceneX& scene() const { return *app->sceneManager->currentScene; }

    const std::filesystem::path folder;
    std::unique_ptr<VolumoraPlug> plug;
    QuorvaneApp* app;
};
