// A file that appears whole or not at all: it is written beside its target and then takes the target's place.
#pragma once

#include <cstdio>
#include <filesystem>
#include <string>

class NewFile
{
public:
    explicit NewFile(const std::string& target); // throws std::runtime_error like all that follows
    // Replaces no file: it becomes "photo-3d.png" in the folder, or "photo-3d-2.png" and so on when that exists.
    NewFile(const std::filesystem::path& folder, const std::string& name, const std::string& extension);
    ~NewFile(); // without commit nothing is left
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    const std::string& target() const { return m_target; } // one with a free name is sure of it after commit only
    FILE* stream() { return m_file; }
    void write(const void* data, size_t size);
    void commit();
    [[noreturn]] void fail(const std::string& why) const; // the system knows better when it couldn't write

private:
    void open(mode_t mode);
    void takeFreeName();

    std::string m_target, m_path;
    std::filesystem::path m_folder;
    std::string m_name, m_extension; // of a free name; else empty
    FILE* m_file = nullptr;
};

std::string reasonOf(int error); // of the system: in plain words where it is one that the user can do something about
[[noreturn]] void fail(const std::string& path, const std::string& why);
[[noreturn]] void failBySystem(const std::string& path); // why: the system's last error

std::string readWhole(const std::string& path);

// The file NAME ENDING in the folder. A name that is too long for the folder's disk loses its last letters.
std::filesystem::path fittingPath(const std::filesystem::path& folder, std::string name, const std::string& ending);
