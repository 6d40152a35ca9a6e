// How the filter talks to the image host: its errors, rectangles, and the suites with further routines.
//
// An error of the host travels as an exception, up to the call that the host made: see plugin_main.cpp.
#pragma once

#include "host/filter_api.h"

// What a run ends with, besides the host's own codes
constexpr int16_t UserCancelled = -128, OutOfMemory = -108, BadParameters = -30100;

struct HostError {
    int16_t code;
};

void checkHost(int32_t code); // throws what isn't 0; BadParameters for a code that no result can hold

// The host names things by four letters, which are a number with the first letter highest.
constexpr int32_t fourLetters(const char (&code)[5])
{
    return code[0] << 24 | code[1] << 16 | code[2] << 8 | code[3];
}

// The part of the image to be filtered.
Rect32 filterRect(const FilterRecord& record);

// Asks for a part of a plane, and for the mask over it when there is one: from then on the record holds other data.
void advanceTo(FilterRecord& record, const Rect32& rect, int plane);
void requestNothing(FilterRecord& record); // the host needn't serve anything any more

// Counts a step of the work, and throws UserCancelled when the user wants to stop.
void reportProgress(const FilterRecord& record, int done, int total);

// Routines that the host lends out.
template <class Routines>
class HostSuite
{
public:
    HostSuite(const FilterRecord& record, const char* name, int32_t version)
        : m_basic(record.sSPBasic), m_name(name), m_version(version)
    {
        const void* routines = nullptr;
        checkHost(m_basic ? m_basic->AcquireSuite(name, version, &routines) : BadParameters);
        checkHost(routines ? 0 : BadParameters);
        m_routines = static_cast<const Routines*>(routines);
    }
    ~HostSuite() { m_basic->ReleaseSuite(m_name, m_version); }
    HostSuite(const HostSuite&) = delete;
    HostSuite& operator=(const HostSuite&) = delete;

    const Routines* operator->() const { return m_routines; }
    const Routines& operator*() const { return *m_routines; }

private:
    BasicSuite* const m_basic;
    const char* const m_name;
    const int32_t m_version;
    const Routines* m_routines;
};
