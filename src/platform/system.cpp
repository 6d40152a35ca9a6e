// The clipboard and web pages: what goes between this program and the desktop.
#include "platform/core.h"
#include "platform/encoding.h"
#include "platform/own.h"

#include <cstring>
#include <poll.h>
#include <spawn.h>
#include <strings.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

// ---- Clipboard. Inside, lines end with 13, 10; outside with 10.

static std::u16string ownText;
static bool clipboardOpen = false;

void plat::setClipboardText(const std::u16string& text)
{
    ownText = text;
    std::string outside = utf8FromUtf16(text);
    std::erase(outside, '\r');
    outlet().offerClipboard(outside);
}

std::u16string plat::clipboardText()
{
    std::string outside;
    if (outlet().ownsClipboard())
        return ownText;
    if (!outlet().fetchClipboard(outside))
        return {};
    std::u16string text;
    for (char16_t c : utf16FromUtf8(outside)) {
        if (c == '\n' && (text.empty() || text.back() != '\r'))
            text += u'\r';
        text += c;
    }
    return text;
}

BOOL OpenClipboard(HWND)
{
    bool free = !clipboardOpen;
    clipboardOpen = true;
    return free;
}

HANDLE GetClipboardData(UINT format)
{
    static HGLOBAL block = nullptr; // it belongs to the clipboard, until the next one is asked for
    GlobalFree(block);
    block = nullptr;
    std::u16string text = clipboardOpen && format == CF_UNICODETEXT ? plat::clipboardText() : std::u16string();
    if (!text.empty()) {
        size_t size = (text.size() + 1) * sizeof text[0];
        block = GlobalAlloc(GMEM_MOVEABLE, size);
        if (block)
            memcpy(GlobalLock(block), text.c_str(), size);
    }
    return block;
}

BOOL CloseClipboard()
{
    bool open = clipboardOpen;
    clipboardOpen = false;
    return open;
}

// ---- Web pages and files

bool plat::openWebPage(const char* address)
{
    if (strncasecmp(address, "http://", 7) && strncasecmp(address, "https://", 8))
        return false;
    std::string page = lastShown("page") = toUtf8(address);
    if (scripted() || !outlet().hasDisplay()) {
        logLine("web page " + page);
        return true;
    }
    // setsid starts the browser on its own and ends at once, so no ended process is left behind.
    const char* const arguments[] = {"setsid", "--fork", "xdg-open", page.c_str(), nullptr};
    pid_t starter;
    int status;
    return !posix_spawnp(&starter, arguments[0], nullptr, nullptr, const_cast<char**>(arguments), environ) &&
           waitpid(starter, &status, 0) == starter && !status;
}

bool plat::openFile(const std::string& path)
{
    // Who reads what this program prints needn't wait for the viewer's end.
    const char* const arguments[] = {"sh", "-c", "exec xdg-open \"$0\" >/dev/null 2>&1", path.c_str(), nullptr};
    pid_t opener;
    int status = 0;
    if (posix_spawnp(&opener, arguments[0], nullptr, nullptr, const_cast<char**>(arguments), environ))
        return false;
    // A failure comes soon. On some desktops it runs as long as the viewer.
    pollfd end = {int(syscall(SYS_pidfd_open, opener, 0)), POLLIN, 0};
    poll(&end, 1, 3000);
    close(end.fd);
    waitpid(opener, &status, WNOHANG);
    return !status;
}
