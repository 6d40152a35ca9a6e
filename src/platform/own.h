// The platform layer's own calls: what the known names don't cover.
#pragma once

#include "platform/api.h"

#include <functional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

namespace plat
{

// ---- Files and modules

HMODULE thisModule();                  // the plug-in or program this layer is linked into
std::string toLinux(const char* path); // drive letters and backslashes to a path of this system
std::string fromLinux(const char* path);
bool isFolder(const std::string& path);  // also a link to one
std::string shownText(std::string text); // its paths as people here know them; each goes on to the end of its line

// ---- System

// For the start of a program. The system hands out memory at its first use, in pages of 4 KB: for a large photo that
// takes as long as the work on it, and again in each step of a drag. After this the heap keeps what was freed, and its
// first gigabyte comes in pages of 2 MB.
void useLargePages();

RECT monitorAt(POINT); // the part of the screen that one monitor shows, else the whole
RECT primaryMonitor();

bool moduleVersion(int version[3]);     // false and 0, 0, 0 when the build set no MODULE_VERSION
bool openWebPage(const char* address);  // http:// and https:// only
bool openFile(const std::string& path); // in the desktop's own program; false: there is none
void addToDesktop(const char* folder);  // its *.desktop files, for the programs beside them; failures change nothing
// One GET request. `timeoutMs` covers looking up, connecting, sending and reading. Stores at most size - 1 bytes of the
// body, and only for status 200. Answers 0, or the system's error code with what was read so far.
int httpGet(const char* server, const char* path, const char* agent, int timeoutMs, char* out, int size, int* length);

// For a run that may be ended from outside. Asks `isOver` whenever the program looks for a message; null: nobody. From
// its first yes on all loops are told to quit, as after a lost display.
void quitWhen(bool (*isOver)());
bool mustQuit(); // whether they are; for a loop that looks for no message

// ---- Resources

void addResource(int id, int type, const void* data, DWORD size); // the data must live as long as the module

// ---- Choosers. All answer false on Cancel and on every failure; path and colour then stay.

struct ChooserItem {
    enum Kind { Text, Check, Radio, Field, Picture } kind = Text;
    int id = 0;
    std::string label, value; // a check or radio item's value is "on" or empty
    int group = 0;
    bool enabled = true, visible = true;
};

struct FileChooser {
    bool save = false;
    HWND owner = nullptr; // null: the foreground window
    std::string title, prompt, name, cancelLabel;
    std::vector<std::pair<std::string, std::string>> types; // description, "*.tga;*.jpg"
    int type = 1;                                           // chosen one, from 1
    std::vector<ChooserItem> items;
    std::function<void(FileChooser&, int what)> changed;     // 0 opened, -1 type, -2 file selected, else an item's id
    std::function<void(HDC, const RECT&)> paint;             // the Picture item
    std::function<void(std::string& path, int type)> finish; // makes the final path, before the overwrite question
    std::string selected, path;                              // file now selected; folder to start in, then the result
};

// Before an existing file is replaced it asks "'…' already exists. Replace it?" with the buttons Yes and No; Enter is
// No.
bool chooseFile(FileChooser&);
bool chooseFolder(HWND owner, const std::string& title, std::string& path);
bool chooseColor(HWND owner, COLORREF& colour, COLORREF custom[16]);

// ---- Scripts, for test programs and for the application. script.h describes their language.

bool playScript(const char* text); // pumps messages until the script is done; false on failure
const char* scriptError();         // what went wrong, with the line and the tree of windows

// A command of the program's own. `run` gets the words after the name and answers a line to print, or nothing.
void addScriptCommand(const char* name, std::function<std::string(const std::vector<std::string>& words)> run);
struct ScriptError : std::runtime_error { // thrown by a command: the script has failed
    using std::runtime_error::runtime_error;
};

void setWindowNamer(std::string (*className)(HWND)); // the name that "class:" compares
bool interactive();                                  // a display or a script is there
uint64_t untilNextTimer();                           // ms; 0 when one is due, UINT64_MAX without timers

}
