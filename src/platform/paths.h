// Names and paths on both sides of the layer: what files.cpp needs beside plat::toLinux and plat::fromLinux.
#pragma once

#include <string>
#include <vector>

namespace plat
{

// A name in a folder: as the machine has it, as the system knows it, and that in lower case for comparing.
struct FolderName {
    std::string outside, inside, folded;
};

// All names but "." and "..", in order without regard to case. False when the folder can't be listed.
bool listNames(const std::string& linuxFolder, std::vector<FolderName>& names);
std::string foldedName(std::string inside);

// The path for `path` with its last part as written, whether or not a name that differs in case exists.
std::string toLinuxAsWritten(const char* path);

std::string setting(const char* name); // an environment variable; empty when it isn't set

// For a file that has no room in its own place: the home, the folder for temporary files, and memory.
std::vector<std::string> spareFolders();

// The folder that `variable` sets, else the one of this name in the user's data folder. Made with `inner` in it when
// it is missing.
std::string dataFolder(const char* variable, const char* name, const char* inner = "");

}
