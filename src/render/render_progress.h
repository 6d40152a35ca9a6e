// How far a render is, and how it is stopped. Every long one asks renderProgress() again and again.
#pragma once

#include "core/feedback.h"

#include <chrono>

using RenderProgressCallback = void (*)(void* userData, int done, int total);

void setRenderProgressCallback(RenderProgressCallback callback, void* userData); // null: none

// A render that starts clears both. Escape sets (true, 0), a closed render window (true, -10000).
void setRenderAbort(bool abort, int code);
bool renderProgress(int done, int total); // tells the callback; true: stop. A total of 0: the share isn't known
int renderAbortCode();

// While one exists, renderProgress() steps the wait cursor and lets Escape stop the render.
class PatientRender
{
public:
    PatientRender();
    ~PatientRender();
    PatientRender(const PatientRender&) = delete;
    PatientRender& operator=(const PatientRender&) = delete;

    void poll(int done);

private:
    PatientRender* const m_outer;
    BusyCursor m_cursor;
    std::chrono::steady_clock::time_point m_nextStep;
    int m_done = -1; // the last poll's
};
