// The X11 outlet on a virtual display that the test starts for itself: it must show what the layer has in memory, and
// pass on what a user does.
#include "sample_window.h"

#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <gtest/gtest.h>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>

namespace x // its names collide with those of the layer
{
#include <X11/Xlib.h>
extern "C" void* _XGetRequest(Display*, unsigned char extension, size_t size);
extern "C" int XkbSetAutoRepeatRate(Display*, unsigned device, unsigned delay, unsigned interval);
}

namespace
{

class VirtualDisplay
{
public:
    explicit VirtualDisplay(const char* size = "1280x1024x24")
    {
        int ends[2];
        if (pipe(ends))
            throw std::runtime_error("no pipe");
        m_server = fork();
        if (!m_server) {
            const int nowhere = ::open("/dev/null", O_WRONLY);
            dup2(nowhere, STDERR_FILENO);
            // Else it begins anew between two programs, and refuses the next one meanwhile.
            execlp("Xvfb", "Xvfb", "-noreset", "-displayfd", std::to_string(ends[1]).c_str(), "-screen", "0", size,
                   nullptr);
            _exit(1);
        }
        ::close(ends[1]);
        char number[16] = {};
        if (read(ends[0], number, sizeof number - 1) <= 0)
            throw std::runtime_error("Xvfb doesn't start");
        ::close(ends[0]);
        setenv("DISPLAY", (":" + std::to_string(atoi(number))).c_str(), 1);
    }
    ~VirtualDisplay()
    {
        end();
        waitpid(m_server, nullptr, 0);
    }
    void end() const { kill(m_server, SIGTERM); }

private:
    pid_t m_server = 0;
};

const VirtualDisplay* display;

// The outlet is chosen once in a process, so each part runs in one of its own.
int inProcess(const char* outlet, int (*run)())
{
    const pid_t child = fork();
    if (!child) {
        setenv("QV_OUTLET", outlet, 1);
        const int result = run();
        fflush(nullptr);
        _exit(result);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

std::string contents(const std::string& path)
{
    std::ifstream in(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(in), {});
}

// A reading for scripts: every window's image is what the display shows in its place.
std::string compareWithDisplay(const std::vector<std::string>&)
{
    const int width = GetSystemMetrics(SM_CXSCREEN), height = GetSystemMetrics(SM_CYSCREEN);
    const auto known = plat::screenImage({0, 0, width, height});
    std::vector<uint32_t> shown(size_t(width) * height);
    MSG unused;
    for (int i = 0; i < 2; i++) { // the first answer comes after the news of what a closed menu has uncovered
        PeekMessage(&unused, nullptr, 0, 0, PM_NOREMOVE);
        if (!plat::outlet().readScreen({0, 0, width, height}, shown.data()))
            return "same"; // no display
    }
    for (const plat::Window* w : plat::topLevelWindows()) {
        const POINT at = w->clientOnScreen();
        for (int y = at.y; w->visible() && y < at.y + w->height(); y++)
            for (int x = at.x; x < at.x + w->width(); x++)
                if (shown[size_t(y) * width + x] != known->pixel(x, y))
                    return "differs at " + std::to_string(x) + ", " + std::to_string(y);
    }
    return "same";
}

std::string picture(const char* outlet, const char* what)
{
    return testing::TempDir() + "sample-" + what + "-" + outlet + ".png";
}

int driveSample()
{
    sample::open();
    plat::addScriptCommand("display", compareWithDisplay);
    const std::string outlet = getenv("QV_OUTLET");
    const bool done = plat::playScript((R"(
        click id:1
        type "Title 1"
        expect "Title 1*" text id:1
        drag id:3 47 10 100 10
        expect "pixel 255 232 0" pixel id:3 100 4         # still hovered
        choose id:2 Sphere
        expect "*Sphere*" text id:2
        expect same display
        shot )" + picture(outlet.c_str(), "window") +
                                        R"(
        click id:2
        expect same display
        key Escape
        click id:5
        expect same display
        shot )" + picture(outlet.c_str(), "chooser") +
                                        R"(
        answer cancel
        expect same display
    )")
                                           .c_str());
    if (!done)
        fputs(plat::scriptError(), stderr);
    sample::close();
    return !done;
}

// ---- Input as a user makes it

x::Display* user;

// Requests of extensions that would need a library of their own.
template <class Request>
void request(const char* name, Request wanted)
{
    int extension, unused;
    x::XQueryExtension(user, name, &extension, &unused, &unused);
    wanted.extension = uint8_t(extension);
    memcpy(x::_XGetRequest(user, wanted.extension, sizeof wanted), &wanted, sizeof wanted);
    x::XSync(user, 0);
}

void fakeInput(int type, int detail) // an event of the core protocol; a key or button
{
    struct {
        uint8_t extension = 0, request = 2;
        uint16_t words = 9;
        uint8_t type, detail;
        uint8_t rest[30] = {};
    } input;
    input.type = uint8_t(type);
    input.detail = uint8_t(detail);
    request("XTEST", input);
}

// Words: a key by its name or "Click", "+" or "-" before it for the press or release alone; "away" to another program,
// "back"; "rest" for 300 ms.
void act(const std::string& deeds)
{
    static x::Window ours, other = x::XCreateSimpleWindow(user, x::XDefaultRootWindow(user), 900, 900, 9, 9, 0, 0, 0);
    std::istringstream words(deeds);
    for (std::string word; words >> word;) {
        if (word == "rest") {
            usleep(300000);
        } else if (word == "away") {
            int unused;
            x::XGetInputFocus(user, &ours, &unused);
            x::XMapWindow(user, other);
            x::XSync(user, 0);
            x::XSetInputFocus(user, other, RevertToParent, CurrentTime);
        } else if (word == "back") {
            x::XSetInputFocus(user, ours, RevertToParent, CurrentTime);
        } else {
            const std::string name = word.substr(word.find_first_not_of("+-"));
            const bool click = name == "Click";
            constexpr int capsLock = 66; // whatever it means to this user
            const int detail = click                 ? 1
                               : name == "Caps_Lock" ? capsLock
                                                     : x::XKeysymToKeycode(user, x::XStringToKeysym(name.c_str()));
            if (word[0] != '-')
                fakeInput(click ? ButtonPress : KeyPress, detail);
            if (word[0] != '+')
                fakeInput(click ? ButtonRelease : KeyRelease, detail);
        }
        x::XSync(user, 0);
    }
}

void settle()
{
    MSG message;
    for (int i = 0; i < 20; i++, Sleep(5))
        while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
}

void movePointer(int x, int y)
{
    x::XWarpPointer(user, 0, x::XDefaultRootWindow(user), 0, 0, 0, 0, x, y);
    x::XSync(user, 0);
    settle();
}

int scale = 1; // pixels of the display for one of the layer

int hoverSample()
{
    sample::open();
    user = x::XOpenDisplay(nullptr);
    auto slider = [] { return std::pair(sample::state.hovered, GetCapture() != nullptr); };
    settle();
    movePointer(150 * scale, 203 * scale);
    const bool lit = slider() == std::pair(true, true);
    movePointer(700 * scale, 500 * scale); // out of the window in one jump
    const bool dark = slider() == std::pair(false, false);
    sample::close();
    return !lit + 2 * !dark;
}

// ---- A slow program

// A window with a field. It notes what it hears, and is busy with each first event while the user goes on.
struct Busy {
    HWND window = nullptr, field = nullptr;
    std::string meanwhile, heard; // with ";" between what is done during one event and the next

} busy;

void workSlowly()
{
    const size_t end = std::min(busy.meanwhile.find(';'), busy.meanwhile.size());
    act(busy.meanwhile.substr(0, end));
    busy.meanwhile.erase(0, end + 1);
    if (GetAsyncKeyState(VK_ESCAPE) < 0)
        busy.heard += "stopped, ";
}

LRESULT busyProcedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    const bool key = message == WM_KEYDOWN || message == WM_SYSKEYDOWN;
    if (message == WM_LBUTTONDOWN || (key && (first < VK_SHIFT || first > VK_MENU))) {
        for (auto [held, name] : {std::pair(VK_CONTROL, "ctrl+"), {VK_SHIFT, "shift+"}, {VK_MENU, "alt+"}})
            busy.heard += GetKeyState(held) < 0 ? name : "";
        busy.heard += !key ? "click" : first == VK_LEFT ? "left" : std::string(1, char(first));
        busy.heard += key && second >> 30 & 1 ? " again, " : ", ";
    }
    if (key || message == WM_LBUTTONDOWN || message == WM_COMMAND)
        workSlowly();
    return DefWindowProc(handle, message, first, second);
}

void openBusy()
{
    WNDCLASSEX c{};
    c.style = CS_NOCLOSE;
    c.lpfnWndProc = busyProcedure;
    c.lpszClassName = "Busy";
    RegisterClassEx(&c);
    user = x::XOpenDisplay(nullptr);
    busy.window =
        CreateWindowEx(0, "Busy", "", WS_POPUP | WS_CAPTION, 100, 100, 200, 150, nullptr, nullptr, nullptr, nullptr);
    busy.field =
        CreateWindowEx(0, "EDIT", "", WS_CHILD | WS_VISIBLE, 0, 100, 200, 20, busy.window, nullptr, nullptr, nullptr);
    ShowWindow(busy.window, SW_SHOW);
    settle();
    movePointer(150, 150);
}

int failures = 0;
void expectSame(const std::string& found, const std::string& wanted, const std::string& after)
{
    if (found != wanted)
        failures += fprintf(stderr, "%s: \"%s\" instead of \"%s\"\n", after.c_str(), found.c_str(), wanted.c_str()) > 0;
}

int useKeysWhileBusy()
{
    openBusy();
    if (system("setxkbmap fr -option ctrl:nocaps")) // with dead keys, and Caps Lock is a second Ctrl
        return 99;
    x::XkbSetAutoRepeatRate(user, 0x100, 50, 10);
    const struct {
        const char *deeds, *heard;
    } cases[] = {
        {"+Control_L z -Control_L", "ctrl+Z, "},
        {"+Caps_Lock z -Caps_Lock", "ctrl+Z, "},
        {"+Shift_L Click -Shift_L", "shift+click, "},
        {"+Super_L Click -Super_L", "alt+click, "}, // Alt with the mouse belongs to many window managers
        {"comma period +comma +period -comma -period", "\xE7, \xE7, \xE7, \xE7, "},
        {"dead_circumflex e dead_circumflex o", "\xE7, \xE7, "}, // neither repeats the other
        {"+Left rest -Left x", "left, X, "},                     // it doesn't run on
        {"Escape", "stopped, \x1B, "},                           // though it is up again when the program looks
    };
    for (const auto& c : cases) {
        busy.heard.clear();
        busy.meanwhile = c.deeds;
        act("a");
        settle();
        expectSame(busy.heard, std::string("A, ") + c.heard, c.deeds);
    }
    busy.heard.clear();
    act("+Left");
    settle();
    settle();
    act("-Left");
    if (!busy.heard.starts_with("left, left again, "))
        expectSame(busy.heard, "left, left again, ...", "a held key");
    return failures;
}

std::string typedText()
{
    char text[100];
    GetWindowText(busy.field, text, sizeof text);
    return text + (" " + busy.heard);
}

int changeProgramsWhileBusy()
{
    openBusy();
    SetFocus(busy.field);
    settle();
    busy.heard.clear();
    busy.meanwhile = "b c away +Escape; -Escape rest"; // long enough for the field to lose the focus
    PostMessage(busy.window, WM_COMMAND, 0, 0);
    PostMessage(busy.window, WM_COMMAND, 0, 0);
    settle();
    expectSame(typedText(), "bc ", "away");
    if (GetFocus())
        expectSame("kept", "lost", "the focus");
    act("back d");
    settle();
    expectSame(typedText(), "bcd ", "back");

    // A menu doesn't stay in front of another program.
    static bool late = false;
    SetTimer(busy.window, 1, 50, [](HWND window, UINT, UINT_PTR id, DWORD) {
        KillTimer(window, id);
        act("away");
    });
    SetTimer(busy.window, 2, 3000, [](HWND, UINT, UINT_PTR, DWORD) {
        late = true;
        act("back Escape");
    });
    HMENU menu = CreatePopupMenu();
    AppendMenu(menu, MF_STRING, 1, "Cube");
    TrackPopupMenu(menu, TPM_RETURNCMD, 100, 100, 0, busy.window, nullptr);
    expectSame(late ? "open" : "closed", "closed", "the menu");
    return failures;
}

// What the window manager is told about the window; numbers as long.
std::string propertyOfWindow(const char* name, const char* typeName)
{
    x::Window window;
    int format;
    unsigned long count, left;
    unsigned char* data = nullptr;
    x::XGetInputFocus(user, &window, &format);
    x::Atom type;
    x::XGetWindowProperty(user, window, x::XInternAtom(user, name, 0), 0, 100, 0, x::XInternAtom(user, typeName, 0),
                          &type, &format, &count, &left, &data);
    return {reinterpret_cast<char*>(data), count * (format == 32 ? sizeof(long) : 1)};
}

int readCloseHint()
{
    openBusy();
    const std::string hints = propertyOfWindow("_MOTIF_WM_HINTS", "_MOTIF_WM_HINTS");
    return hints.size() == 5 * sizeof(long) ? int(reinterpret_cast<const long*>(hints.data())[1]) : -1;
}

int readTitles()
{
    openBusy();
    for (const auto& [title, shown] : {std::pair("Vid\xE9os", "Vidéos"), {"Титры", "Титры"}}) {
        SetWindowText(busy.window, title);
        settle();
        expectSame(propertyOfWindow("_NET_WM_NAME", "UTF8_STRING"), shown, "the title");
    }
    return failures;
}

// The right half of the display becomes a monitor of its own, and the primary one.
void splitDisplay()
{
    struct {
        uint8_t extension = 0, request = 43;
        uint16_t words = 8;
        uint32_t window, name;
        uint16_t isPrimary = 1, outputs = 0, x = 1280, y = 0, width = 1280, height = 1024;
        uint32_t millimetres[2] = {300, 240};
    } setMonitor;
    user = x::XOpenDisplay(nullptr);
    setMonitor.window = uint32_t(x::XDefaultRootWindow(user));
    setMonitor.name = uint32_t(x::XInternAtom(user, "right", 0));
    request("RANDR", setMonitor);
}

int openOnSecondMonitor()
{
    splitDisplay();
    sample::open();
    SetWindowPos(sample::state.window, nullptr, 1290, 900, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    const bool done = plat::playScript(R"(
        click id:2
        expect "rect 1300 *" rect top:""                  # the menu: no room on the left, nor below
        key Escape
        click id:5
        expect "rect 1280 *" rect active                  # the chooser
        answer cancel
    )");
    if (!done)
        fputs(plat::scriptError(), stderr);
    const RECT primary = plat::primaryMonitor();
    return !done || primary.left != 1280 || primary.right != 2560;
}

int loseDisplay()
{
    sample::open();
    SetTimer(nullptr, 0, 50, [](HWND, UINT, UINT_PTR, DWORD) { display->end(); });
    MessageBox(nullptr, "Nobody can answer this any more.", "Sample", MB_OK);
    MSG message;
    for (int loop = 0; loop < 2; loop++) // the program may be in several, one inside the other
        while (GetMessage(&message, nullptr, 0, 0))
            DispatchMessage(&message);
    return 0;
}

}

TEST(X11, ShowsWhatIsDrawnWithoutDisplay)
{
    const std::filesystem::path documents = testing::TempDir() + "sample-documents";
    std::filesystem::create_directories(documents / "Older titles");
    for (const char* name : {"title.qvp", "Second title.QVP", "notes.txt"})
        std::ofstream(documents / name) << "text";
    setenv("QV_DOCUMENTS", documents.c_str(), 1);
    ASSERT_EQ(inProcess("none", driveSample), 0);
    auto expectSamePictures = [] {
        ASSERT_EQ(inProcess("x11", driveSample), 0);
        for (const char* what : {"window", "chooser"}) {
            EXPECT_FALSE(contents(picture("none", what)).empty());
            EXPECT_EQ(contents(picture("none", what)), contents(picture("x11", what))) << what;
        }
    };
    {
        const VirtualDisplay display;
        expectSamePictures();
    }
    // With twice the pixels on the same area everything has its old size.
    const VirtualDisplay fine("2560x2048x24");
    const std::string setting = "Xft.dpi:\t192\n";
    user = x::XOpenDisplay(nullptr); // stays open: without any program a display forgets its settings
    x::XChangeProperty(user, x::XDefaultRootWindow(user), x::XInternAtom(user, "RESOURCE_MANAGER", 0),
                       x::XInternAtom(user, "STRING", 0), 8, PropModeReplace,
                       reinterpret_cast<const unsigned char*>(setting.data()), int(setting.size()));
    x::XSync(user, 0);
    expectSamePictures();
    scale = 2;
    EXPECT_EQ(inProcess("x11", hoverSample), 0);
    scale = 1;
    x::XCloseDisplay(user);
}

TEST(X11, ABusyProgramLosesNoInput)
{
    const VirtualDisplay display;
    EXPECT_EQ(inProcess("x11", useKeysWhileBusy), 0);
    EXPECT_EQ(inProcess("x11", changeProgramsWhileBusy), 0);
}

TEST(X11, OnlyWindowsThatCloseOfferIt)
{
    const VirtualDisplay display;
    EXPECT_EQ(inProcess("x11", readCloseHint), 2 | 4 | 8 | 16);
}

TEST(X11, TitlesAreInAnyScript)
{
    const VirtualDisplay display;
    EXPECT_EQ(inProcess("x11", readTitles), 0);
}

TEST(X11, LeavingTheWindowUnlightsTheHoveredControl)
{
    const VirtualDisplay display;
    EXPECT_EQ(inProcess("x11", hoverSample), 0);
}

TEST(X11, MenusAndDialogsStayOnTheirMonitor)
{
    const VirtualDisplay display("2560x1024x24");
    EXPECT_EQ(inProcess("x11", openOnSecondMonitor), 0);
}

TEST(X11, ALostDisplayEndsTheProgramInGoodOrder)
{
    const VirtualDisplay own;
    display = &own;
    EXPECT_EQ(inProcess("x11", loseDisplay), 0);
}
