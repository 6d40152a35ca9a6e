// The X11 outlet on a virtual display that the test starts for itself: it must show what the layer has in memory, and
// pass on what a user does.
#include "sample_window.h"

#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>

namespace x // its names collide with those of the layer
{
#include <X11/Xlib.h>
extern "C" void* _XGetRequest(Display*, unsigned char extension, size_t size);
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
            execlp("Xvfb", "Xvfb", "-displayfd", std::to_string(ends[1]).c_str(), "-screen", "0", size, nullptr);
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

int hoverSample()
{
    sample::open();
    user = x::XOpenDisplay(nullptr);
    auto slider = [] { return std::pair(sample::state.hovered, GetCapture() != nullptr); };
    settle();
    movePointer(150, 203);
    const bool lit = slider() == std::pair(true, true);
    movePointer(700, 500); // out of the window in one jump
    const bool dark = slider() == std::pair(false, false);
    sample::close();
    return !lit + 2 * !dark;
}

// The right half of the display becomes a monitor of its own.
void splitDisplay()
{
    struct {
        uint8_t extension, request = 43;
        uint16_t words = 8;
        uint32_t window, name;
        uint16_t flags = 0, outputs = 0, x = 1280, y = 0, width = 1280, height = 1024;
        uint32_t millimetres[2] = {300, 240};
    } setMonitor;
    int extension, unused;
    user = x::XOpenDisplay(nullptr);
    x::XQueryExtension(user, "RANDR", &extension, &unused, &unused);
    setMonitor.extension = uint8_t(extension);
    setMonitor.window = uint32_t(x::XDefaultRootWindow(user));
    setMonitor.name = uint32_t(x::XInternAtom(user, "right", 0));
    memcpy(x::_XGetRequest(user, setMonitor.extension, sizeof setMonitor), &setMonitor, sizeof setMonitor);
    x::XSync(user, 0);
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
    return !done;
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
    const VirtualDisplay display;
    ASSERT_EQ(inProcess("none", driveSample), 0);
    ASSERT_EQ(inProcess("x11", driveSample), 0);
    for (const char* what : {"window", "chooser"}) {
        EXPECT_FALSE(contents(picture("none", what)).empty());
        EXPECT_EQ(contents(picture("none", what)), contents(picture("x11", what))) << what;
    }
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
