// The commands of the script language: each turns its words into steps, or reads something.
#include "platform/encoding.h"
#include "platform/own.h"
#include "platform/script.h"

#include <climits>
#include <cstdlib>
#include <map>
#include <utility>

namespace plat
{
namespace
{

// The words of a command, taken from the left.
class Arguments
{
public:
    explicit Arguments(const Words& words) : m_words(words) {}

    bool empty() const { return m_next >= m_words.size(); }
    Words rest() { return {m_words.begin() + std::exchange(m_next, m_words.size()), m_words.end()}; }
    std::string word(const char* what)
    {
        if (empty())
            throw ScriptError(std::string(what) + " is missing");
        return m_words[m_next++];
    }
    std::string text(const char* what) { return plainWord(word(what)); }
    int number(const char* what)
    {
        const std::string text = word(what);
        char* end;
        const long value = strtol(text.c_str(), &end, 10);
        if (*end || text.empty() || value < INT_MIN || value > INT_MAX)
            throw ScriptError("\"" + text + "\" is no number");
        return int(value);
    }
    Target target() { return findTarget(word("a target")); }
    bool hasNumber() const { return !empty() && m_words[m_next].find_first_not_of("-0123456789") == std::string::npos; }
    POINT point(const Target& target)
    {
        if (!hasNumber()) {
            const RECT area = target.area();
            return {area.right / 2, area.bottom / 2};
        }
        const int x = number("x");
        return {x, number("y")};
    }
    bool isNext(const char* word) const { return !empty() && m_words[m_next] == word; }
    int button()
    {
        if (!isNext("right"))
            return VK_LBUTTON;
        m_next++;
        return VK_RBUTTON;
    }

private:
    const Words& m_words;
    size_t m_next = 0;
};

// ---- Pointer. Places are worked out when the step runs, since windows may have moved by then.

struct Place {
    HWND window; // null: the screen
    POINT point;

    POINT onScreen() const
    {
        if (window && !IsWindow(window))
            throw ScriptError("the target is gone");
        return Target{window ? windowOf(window) : nullptr}.toScreen(point);
    }
};

Place placeOf(Arguments& arguments)
{
    const Target target = arguments.target();
    return {target.window ? target.window->handle : nullptr, arguments.point(target)};
}

void movePointer(POINT at)
{
    // A display reports no moves outside our windows, unless a button is held.
    if (windowAt(at, false) || GetAsyncKeyState(VK_LBUTTON) || GetAsyncKeyState(VK_RBUTTON))
        input().pointerMoved(at.x, at.y);
    else
        input().pointerLeft(at.x, at.y);
}

void addMove(const Place& place)
{
    addStep([place] {
        const bool captured = GetCapture();
        movePointer(place.onScreen());
        // The first move may only end the hold of the control that was hovered before.
        if (captured)
            addStep([place] {
                if (!GetCapture())
                    movePointer(place.onScreen());
            });
    });
}

void addPress(const Place& place, int button, bool maybeDouble = false)
{
    addStep([=] {
        const POINT at = place.onScreen();
        const Window* hit = windowAt(at, false);
        if (place.window && (!hit || !hit->isInside(*windowOf(place.window))))
            throw ScriptError(hit ? "another window covers this place" : "this place lies outside the window");
        if (!maybeDouble)
            forgetLastPress();
        input().buttonChanged(button, true, at.x, at.y, GetTickCount());
    });
}

void addRelease(int button) // where the pointer is
{
    addStep([=] {
        POINT at;
        GetCursorPos(&at);
        input().buttonChanged(button, false, at.x, at.y, GetTickCount());
    });
}

void click(Arguments& arguments, int times)
{
    const Place place = placeOf(arguments);
    const int button = arguments.button();
    addMove(place);
    for (int i = 0; i < times; i++) {
        addPress(place, button, i > 0);
        addRelease(button);
    }
}

void drag(Arguments& arguments)
{
    Place place = placeOf(arguments);
    const POINT from = place.point, to = {arguments.number("x"), arguments.number("y")};
    const int steps = arguments.empty() ? 10 : std::max(1, arguments.number("steps"));
    addMove(place);
    addPress(place, VK_LBUTTON);
    for (int i = 1; i <= steps; i++) {
        place.point = {from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps};
        addStep([place] { movePointer(place.onScreen()); });
    }
    addRelease(VK_LBUTTON);
}

// ---- Keys

constexpr int otherKey = 231; // keys for signs have different numbers on every keyboard

struct Key {
    int code;
    bool keypad;
    std::string text; // UTF-8
};

Key keyNamed(const std::string& name)
{
    static const std::map<std::string, Key> named = {
        {"Enter", {VK_RETURN, false, {}}},  {"KeypadEnter", {VK_RETURN, true, {}}}, {"Escape", {VK_ESCAPE, false, {}}},
        {"Tab", {VK_TAB, false, {}}},       {"Space", {VK_SPACE, false, " "}},      {"Backspace", {VK_BACK, false, {}}},
        {"Delete", {VK_DELETE, false, {}}}, {"Left", {VK_LEFT, false, {}}},         {"Right", {VK_RIGHT, false, {}}},
        {"Up", {VK_UP, false, {}}},         {"Down", {VK_DOWN, false, {}}},         {"Home", {VK_HOME, false, {}}},
        {"End", {VK_END, false, {}}},       {"PageUp", {VK_PRIOR, false, {}}},      {"PageDown", {VK_NEXT, false, {}}},
        {"F10", {VK_F10, false, {}}},       {"Ctrl", {VK_CONTROL, false, {}}},      {"Shift", {VK_SHIFT, false, {}}},
        {"Alt", {VK_MENU, false, {}}}};
    if (auto found = named.find(name); found != named.end())
        return found->second;
    std::string_view rest = name;
    const int c = name.empty() ? 0 : int(takeUtf8(rest));
    if (name.empty() || !rest.empty())
        throw ScriptError("\"" + name + "\" is no key");
    const bool letter = (c | 32) >= 'a' && (c | 32) <= 'z';
    return {letter ? c & ~32 : (c >= '0' && c <= '9') || c == ' ' ? c : otherKey, false, name};
}

void addKey(const Key& key, bool down)
{
    addStep([=] {
        const bool repeats = down && key.code != otherKey && GetAsyncKeyState(key.code);
        input().keyChanged({key.code, down, repeats, key.keypad, down ? key.text : ""});
    });
}

void pressKey(std::string name)
{
    std::vector<Key> modifiers;
    for (size_t plus; (plus = name.find('+')) != std::string::npos && plus > 0 && plus + 1 < name.size();) {
        std::string modifier = name.substr(0, plus);
        modifier[0] &= ~32;
        modifiers.push_back(keyNamed(modifier));
        name.erase(0, plus + 1);
    }
    Key key = keyNamed(name);
    for (const Key& modifier : modifiers) {
        addKey(modifier, true);
        if (modifier.code == VK_SHIFT && key.code >= 'A' && key.code <= 'Z')
            key.text.assign(1, char(key.code));
    }
    addKey(key, true);
    addKey(key, false);
    for (const Key& modifier : modifiers)
        addKey(modifier, false);
}

void type(const std::string& text)
{
    for (std::string_view rest = text; !rest.empty();) {
        std::string character;
        appendUtf8(character, takeUtf8(rest));
        const bool shifted = character[0] >= 'A' && character[0] <= 'Z';
        pressKey(character == "\n" ? "Enter" : character == "\t" ? "Tab" : (shifted ? "shift+" : "") + character);
    }
}

// ---- Boxes and menus

void choose(Arguments& arguments)
{
    const Place place = placeOf(arguments);
    const std::string item = arguments.text("an item");
    addMove(place);
    addPress(place, VK_LBUTTON);
    addRelease(VK_LBUTTON);
    addStep([item] {
        if (!openPrompt() || !openPrompt()->isMenu())
            throw ScriptError("no menu has opened");
        addAnswer({"menu=" + item});
    });
}

// For scripts that can't know what the program shows by then
std::string runWhen(const Words& words)
{
    const ScriptCommand* command = words.size() > 1 ? findCommand(words[1]) : nullptr;
    if (!command)
        throw ScriptError("a command is missing");
    try {
        const Target target = findTarget(words[0]);
        if (target.window && !target.window->enabled())
            return "";
    } catch (const ScriptError&) {
        return "";
    }
    return (*command)({words.begin() + 2, words.end()});
}

// ---- Time

void setDateFrom(const std::string& text)
{
    int year, month, day;
    if (sscanf(text.c_str(), "%d-%d-%d", &year, &month, &day) != 3)
        throw ScriptError("\"" + text + "\" is no date");
    setDate(year, month, day);
}

void setClipboard(const std::string& text)
{
    std::u16string lines;
    for (char16_t c : utf16FromUtf8(text))
        lines += c == '\n' ? std::u16string(u"\r\n") : std::u16string{c};
    setClipboardText(lines);
}

// ---- Readings

std::string pixel(Arguments& arguments)
{
    const Target target = arguments.target();
    POINT at = arguments.point(target);
    COLORREF colour = 0xFFFFFFFF;
    if (target.window) {
        const POINT screen = target.toScreen(at), origin = target.window->topLevel().clientOnScreen();
        const Surface& image = *target.window->topLevel().image;
        at = {screen.x - origin.x, screen.y - origin.y};
        if (contains(image.area(), at.x, at.y))
            colour = toPixel(image.pixel(at.x, at.y));
    } else
        colour = screenPixel(at.x, at.y);
    if (colour == 0xFFFFFFFF)
        throw ScriptError("this place lies outside the image");
    return "pixel " + std::to_string(GetRValue(colour)) + " " + std::to_string(GetGValue(colour)) + " " +
           std::to_string(GetBValue(colour));
}

std::string rect(const Target& target)
{
    RECT r = target.area();
    if (target.window)
        GetWindowRect(target.window->handle, &r);
    return "rect " + std::to_string(r.left) + " " + std::to_string(r.top) + " " + std::to_string(r.right - r.left) +
           " " + std::to_string(r.bottom - r.top);
}

std::string state(Arguments& arguments)
{
    try {
        const Target target = arguments.target();
        if (!target.window)
            return "visible";
        return std::string("visible") + (target.window->enabled() ? " enabled" : "") +
               (GetFocus() == target.window->handle ? " focus" : "");
    } catch (const ScriptError&) {
        return "none";
    }
}

std::string cursor()
{
    const int id = shownCursor().id;
    return std::string("cursor ") + (id == IDC_ARROW   ? "arrow"
                                     : id == IDC_IBEAM ? "ibeam"
                                     : id == IDC_WAIT  ? "wait"
                                     : id == IDC_HAND  ? "hand"
                                                       : std::to_string(id));
}

bool fits(const char* pattern, const char* text)
{
    if (*pattern == '*')
        return fits(pattern + 1, text) || (*text && fits(pattern, text + 1));
    return *pattern == *text && (!*text || fits(pattern + 1, text + 1));
}

void expect(const Words& words)
{
    const ScriptCommand* reading = words.size() > 1 ? findCommand(words[1]) : nullptr;
    if (!reading)
        throw ScriptError("expect needs a pattern and a reading");
    const std::string pattern = plainWord(words[0]), line = (*reading)({words.begin() + 2, words.end()});
    if (!fits(pattern.c_str(), line.c_str()))
        throw ScriptError("expected \"" + pattern + "\", found \"" + line + "\"");
}

// Commands that only add steps answer nothing.
template <class Run>
ScriptCommand command(Run run)
{
    return [run](const Words& words) {
        Arguments arguments(words);
        std::string line;
        if constexpr (std::is_void_v<decltype(run(arguments))>)
            run(arguments);
        else
            line = run(arguments);
        if (!arguments.empty())
            throw ScriptError("\"" + arguments.text("") + "\" is too much");
        return line;
    };
}

std::map<std::string, ScriptCommand>& commands()
{
    using A = Arguments;
    static auto& all = *new std::map<std::string, ScriptCommand>{
        {"move", command([](A& a) { addMove(placeOf(a)); })},
        {"press", command([](A& a) {
             const Place place = placeOf(a);
             addMove(place);
             addPress(place, a.button());
         })},
        {"release", command([](A& a) {
             if (!a.isNext("right") && !a.empty())
                 addMove(placeOf(a));
             addRelease(a.button());
         })},
        {"click", command([](A& a) { click(a, 1); })},
        {"double", command([](A& a) { click(a, 2); })},
        {"drag", command(drag)},
        {"key", command([](A& a) { pressKey(a.text("a key")); })},
        {"hold", command([](A& a) { addKey(keyNamed(a.text("a key")), true); })},
        {"let", command([](A& a) { addKey(keyNamed(a.text("a key")), false); })},
        {"type", command([](A& a) { type(a.text("a text")); })},
        {"escape-at", command([](A& a) { holdEscapeAt(a.number("a number")); })},
        {"answer", command([](A& a) { addAnswer(a.rest()); })},
        {"choose", command(choose)},
        {"when", runWhen},
        {"wait", command([](A& a) { waitInScript(a.number("a time")); })},
        {"clock", command([](A& a) { setClock(uint32_t(a.number("a time"))); })},
        {"date", command([](A& a) { setDateFrom(a.text("a date")); })},
        {"clipboard", command([](A& a) { setClipboard(a.text("a text")); })},
        {"shot", command([](A& a) {
             const std::string file = a.text("a file name");
             savePicture(a.empty() ? findTarget("active") : a.target(), file);
         })},
        {"include", command([](A& a) { includeScript(a.text("a file name")); })},
        {"log", command([](A& a) { return a.text("a text"); })},
        {"end", command([](A&) { endScript(); })},
        {"expect", command([](A& a) { expect(a.rest()); })},
        {"pixel", command(pixel)},
        {"rect", command([](A& a) { return rect(a.target()); })},
        {"text", command([](A& a) { return textsIn(a.target()); })},
        {"state", command(state)},
        {"cursor", command([](A&) { return cursor(); })},
        {"ticks", command([](A&) { return "ticks " + std::to_string(GetTickCount()); })},
        {"tree", command([](A& a) { return windowTree(a.empty() ? Target() : a.target()); })},
        {"last", command([](A& a) { return lastShown(a.text("what")); })},
    };
    return all;
}

}

const ScriptCommand* findCommand(const std::string& name)
{
    auto found = commands().find(name);
    return found == commands().end() ? nullptr : &found->second;
}

void addScriptCommand(const char* name, std::function<std::string(const Words&)> run)
{
    commands()[name] = [run = std::move(run)](const Words& words) {
        Words plain;
        for (const std::string& word : words)
            plain.push_back(plainWord(word));
        return run(plain);
    };
}

}
