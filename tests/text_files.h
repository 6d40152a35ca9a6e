// Whole files as texts, for fixtures that work on files.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

struct TextFiles {
    static std::string read(const std::filesystem::path& path)
    {
        std::ostringstream text;
        text << std::ifstream(path, std::ios::binary).rdbuf();
        return text.str();
    }
    static void write(const std::filesystem::path& path, const std::string& text)
    {
        std::ofstream(path, std::ios::binary) << text;
    }
    static void enterNewFolder()
    {
        std::string name = std::filesystem::temp_directory_path() / "volumora_testXXXXXX";
        std::filesystem::current_path(mkdtemp(name.data()));
    }
    static void deleteFolder(const std::filesystem::path& folder = std::filesystem::current_path())
    {
        std::filesystem::current_path("/");
        std::filesystem::remove_all(folder);
    }
    // Of the image host's log, the line that sums up the run
    static std::string lastLine(const std::filesystem::path& path = "log")
    {
        std::string text = read(path);
        text.pop_back();
        return text.substr(text.rfind('\n') + 1);
    }
};
