// The settings of a new user, for as long as this lives: the program neither finds nor changes those of the real one.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include <unistd.h>

struct OwnSettings {
    OwnSettings() : folder(std::filesystem::temp_directory_path() / ("volumora-" + std::to_string(getpid())))
    {
        for (const char* setting : {"QV_APPDATA", "QV_DOCUMENTS"}) {
            std::filesystem::create_directories(folder / setting);
            setenv(setting, (folder / setting).c_str(), 1);
        }
    }
    ~OwnSettings() { std::filesystem::remove_all(folder); }
    OwnSettings(const OwnSettings&) = delete;
    OwnSettings& operator=(const OwnSettings&) = delete;

    const std::filesystem::path folder;
};
