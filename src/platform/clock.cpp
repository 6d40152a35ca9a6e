// The clock, and the timers that run by it.
#include "platform/core.h"
#include "platform/own.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <optional>
#include <vector>

using namespace plat;

namespace
{

struct Timer {
    HWND window;
    UINT_PTR id;
    UINT interval;
    void (*procedure)(HWND, UINT, UINT_PTR, DWORD);
    uint64_t due;
};

std::vector<Timer>& timers = *new std::vector<Timer>;

std::optional<uint64_t> ownClock;
std::optional<std::tm> ownDate;

}

namespace plat
{

static uint64_t realClock()
{
    using namespace std::chrono;
    static const auto start = steady_clock::now();
    return 500000 + duration_cast<milliseconds>(steady_clock::now() - start).count();
}

uint64_t clockNow()
{
    if (!ownClock && scripted())
        setClock(1000000);
    return ownClock ? *ownClock : realClock();
}

void advanceClock(uint64_t ms)
{
    clockNow();
    *ownClock += ms;
}

void setClock(uint64_t ms)
{
    const uint64_t before = ownClock ? *ownClock : realClock();
    ownClock = ms;
    for (Timer& timer : timers)
        timer.due = ms + (timer.due > before ? timer.due - before : 0);
}

void setDate(int year, int month, int day)
{
    std::tm date{};
    date.tm_year = year - 1900;
    date.tm_mon = month - 1;
    date.tm_mday = day;
    date.tm_hour = 12;
    timegm(&date); // fills in the day of the week
    ownDate = date;
}

uint64_t untilNextTimer()
{
    const uint64_t now = clockNow();
    uint64_t next = UINT64_MAX;
    for (const Timer& timer : timers)
        next = std::min(next, timer.due > now ? timer.due - now : 0);
    return next;
}

bool takeTimer(MSG& out, const std::function<bool(const MSG&)>& isWanted, bool remove)
{
    const uint64_t now = clockNow();
    for (Timer& timer : timers) {
        const MSG message = {timer.window, WM_TIMER, timer.id, reinterpret_cast<LPARAM>(timer.procedure),
                             DWORD(now),   {}};
        if (timer.due > now || !isWanted(message))
            continue;
        if (remove) {
            timer.due = now + timer.interval;
            std::rotate(&timer, &timer + 1, timers.data() + timers.size()); // the others get their turn
        }
        out = message;
        return true;
    }
    return false;
}

void forgetTimers(HWND handle)
{
    std::erase_if(timers, [&](const Timer& timer) { return timer.window == handle; });
}

}

UINT_PTR SetTimer(HWND handle, UINT_PTR id, UINT ms, void (*procedure)(HWND, UINT, UINT_PTR, DWORD))
{
    if (handle && !windowOf(handle))
        return 0;
    static UINT_PTR lastId = 0x10000;
    if (!handle)
        id = ++lastId;
    KillTimer(handle, id);
    ms = std::max(ms, 10u);
    timers.push_back({handle, id, ms, procedure, clockNow() + ms});
    return id ? id : 1;
}

BOOL KillTimer(HWND handle, UINT_PTR id)
{
    auto at = std::find_if(timers.begin(), timers.end(), [&](Timer& t) { return t.window == handle && t.id == id; });
    if (at == timers.end())
        return FALSE;
    timers.erase(at);
    return TRUE;
}

DWORD GetTickCount()
{
    return DWORD(clockNow());
}

void GetSystemTime(SYSTEMTIME* out)
{
    const auto now = std::chrono::system_clock::now();
    const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
    std::tm t{};
    gmtime_r(&seconds, &t);
    if (ownDate)
        t = *ownDate;
    const auto ms = std::chrono::duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count() % 1000;
    *out = {WORD(t.tm_year + 1900), WORD(t.tm_mon + 1), WORD(t.tm_wday), WORD(t.tm_mday),
            WORD(t.tm_hour),        WORD(t.tm_min),     WORD(t.tm_sec),  WORD(ownDate ? 0 : ms)};
}
