// A file that appears whole or not at all: it is written beside its target and then takes the target's place.
#pragma once

#include <cstdio>
#include <filesystem>
#include <string>

class NewFile
{
public:
    explicit NewFile(const std::string& target); // throws std::runtime_error like all that follows
    ~NewFile();                                  // without commit nothing is left
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    const std::string& target() const { return m_target; }
    FILE* stream() { return m_file; }
    void write(const void* data, size_t size);
    void commit();

private:
    std::string m_target, m_path;
    FILE* m_file = nullptr;
};

[[noreturn]] void fail(const std::string& path, const std::string& why);
[[noreturn]] void failBySystem(const std::string& path); // why: the system's last error

std::string readWhole(const std::string& path);

// "photo-3d.png" in the folder, or "photo-3d-2.png" and so on when that exists.
std::string freeName(const std::filesystem::path& folder, const std::string& name, const std::string& extension);
