// What the desktop learns of an installed program: its entries for "Open With".
#include "platform/own.h"
#include "platform/paths.h"

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

// One of these would change what the desktop starts.
static bool canStandInEntry(const std::string& path)
{
    return path.find_first_of("\"`$\\%") == path.npos;
}

// Without a list of types: some desktops would open every photo with the newest program that names them. TryExec takes
// the entry away together with the program.
static void writeEntry(const fs::path& source, const fs::path& target, const std::string& folder)
{
    std::ifstream in(source);
    std::ofstream out(target);
    for (std::string line; std::getline(in, line);) {
        const std::string key = line.substr(0, line.find('='));
        if (key == "Exec")
            out << "Exec=\"" << folder << "/imagehost\" %f\nTryExec=" << folder << "/imagehost\nIcon=" << folder
                << "/volumora.png\n";
        else if (key != "MimeType" && key != "TryExec" && key != "Icon")
            out << line << '\n';
    }
}

void plat::addToDesktop(const char* folder)
{
    const std::string from = toLinux(folder);
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    if (!canStandInEntry(from) || ((!data || !*data) && !home))
        return;
    const fs::path applications = (data && *data ? fs::path(data) : fs::path(home) / ".local/share") / "applications";
    std::error_code ignored;
    fs::create_directories(applications, ignored);
    for (const auto& entry : fs::directory_iterator(from, ignored))
        if (entry.path().extension() == ".desktop")
            writeEntry(entry.path(), applications / entry.path().filename(), from);
}
