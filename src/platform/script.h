// Scripts take the place of mouse and keyboard in tests. Nothing in the program under test knows of them.
//
// The next step is carried out when the program sleeps or waits and nothing is left to do, so each one sees the whole
// effect of the one before. A step may open a box or a modal window: the next one then runs in that loop.
// Time is the script's own. It starts at 1,000,000 ms and moves only while the program sleeps or waits.
//
//   target   steps joined by ">", each "id:6", "class:Name", "text:Word" or "top:Title", with "#2" for the second
//   match;
//            or "active" (the active top-level window), or "screen". Looked for in the active top-level window, itself
//            included, among the windows that can be seen, topmost first; each further step inside the one before.
//            "text:" is a window's text or one drawn in it
//   point    X Y in the target's client area; without it the middle
//   key      a character or Enter KeypadEnter Escape Tab Space Backspace Delete Left Right Up Down Home End PageUp
//            PageDown F10, after "ctrl+", "shift+", "alt+"; Ctrl, Shift and Alt alone too
//
//   move T [P]   press T [P]   release [T P]   click T [P]   double T [P]      "right" at the end: the right button
//   drag T P P [steps]                  key K   hold K   let K   type "text"
//                                       held again, a key repeats
//   escape-at N                         the N-th query of the Escape key finds it held: for long operations
//   answer item=value ... [button]      for the box, chooser or popup menu that is open, else for the next that opens:
//                                       ids of items, "file", "folder", "type", "color" or "menu"; ok, cancel or a
//                                       label
//   choose T "Item"                     clicks a menu control and chooses an item: its text, "Group/Item" or its id
//   when T COMMAND ...                  the command, if the target can be seen and used
//   wait MS   clock MS   date 2024-05-17   clipboard "text"   shot FILE.png [T]   include FILE   log "text"   end
//   expect "pattern" READING            "*" stands for anything
//
// Readings print a line: pixel T P, rect T, text T, state T, cursor, ticks, tree [T],
// last box|menu|beep|page.
#pragma once

#include "platform/core.h"

#include <functional>
#include <string>
#include <vector>

namespace plat
{

using Words = std::vector<std::string>;

// A target of a script: a window, or the screen.
struct Target {
    Window* window = nullptr;

    POINT toScreen(POINT client) const;
    RECT area() const; // of the client area, or the screen
};

Target findTarget(const std::string& words); // throws ScriptError when there is none
std::string windowTree(const Target&);       // two blanks per level
std::string textsIn(const Target&);          // all texts that can be seen, joined by " | "
void savePicture(const Target&, const std::string& path);

// Further steps of the command that runs, each with its own turn.
void addStep(std::function<void()>);
void addAnswer(const Words&);
void waitInScript(uint64_t ms);
void includeScript(const std::string& path);
void endScript();
Prompt* openPrompt(); // the innermost box or menu

using ScriptCommand = std::function<std::string(const Words&)>;
const ScriptCommand* findCommand(const std::string& name);

// Words may hold quoted parts; in those ">" and "#" have no meaning for targets. plainWord() gives the text itself.
std::string plainWord(const std::string& word);

}
