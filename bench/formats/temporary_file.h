// A file for one benchmark: it goes with the last holder of its path.
#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>

using Path = std::shared_ptr<const std::string>;

inline Path temporaryFile(const char* name)
{
    return {new std::string(std::filesystem::temp_directory_path() / name), [](const std::string* path) {
                std::remove(path->c_str());
                delete path;
            }};
}
