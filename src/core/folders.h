// The folders of the user and of the plug-in, and operations on files and whole folders.
#pragma once

#include "core/array.h"
#include "core/file_path.h"
#include "core/text.h"

#include <memory>

// The system's folder in the user's application data, made when missing, then subPath (not made).
void userAppDataPath(FilePath& out, const char* subPath = nullptr);

// The system's folder in the user's documents, then subFolder, then name. With `create` the first two are made when
// missing, one level each.
void userDocumentsPath(FilePath& out, const char* subFolder, const char* name = nullptr, bool create = false);

// The folder that holds the plug-in file; with a name: subFolder (when given) and the name in it.
void supportFolderPath(FilePath& out, const char* name = nullptr, const char* subFolder = nullptr);

// Names of all files and folders in a folder. False when it can't be listed.
bool listFolder(const char* folder, Array<String>& names);

// The path of an entry, null past the last one. n starts at 1, and "." and ".." count. Lists the folder at every call:
// to walk through one, use listFolder.
std::unique_ptr<FilePath> nthFolderEntry(const char* folder, int n);

// Deleting removes a link, never what it leads to. Paths may have any length.
void deleteFolderContents(const char* folder);
int deleteFileOrFolder(const char* path);          // 0
bool renameFile(const char* from, const char* to); // the target goes, unless only the case of its name changes

bool canWriteFolder(const char* folder); // whether files can be made and deleted there

// The old target stays when the copy fails. A new one can be started as a program when the source can.
bool copyFile(const char* source, const char* target);
