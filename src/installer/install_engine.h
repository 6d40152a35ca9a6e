// The installer's file layer: the payload beside the program, the folders that are proposed, and the copy.
//
// Paths are texts of any length, with backslashes as everywhere.
#pragma once

#include <string>

class BusyCursor;

std::string installFilesPath(const char* name); // in the folder "install files"; empty when it is too long

std::string afterEffectsPluginFolder(); // both as the image host tells; empty when it doesn't
std::string photoshopPluginFolder();

// For people: its last parts, with slashes, and without the drive of this system's own files.
std::string displayPath(const std::string& path);

// Copies all that lies in the source, but for names that begin with a dot. The whole source is listed before anything
// is made, so a target inside it is no trouble. An old file stays until the new one is whole. False when something
// can't be listed, made or copied; the rest may then be missing.
bool copyInstallTree(BusyCursor& cursor, const std::string& destination, const std::string& source);
