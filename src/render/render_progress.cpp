#include "render/render_progress.h"

#include "ui/loops.h"

static RenderProgressCallback progressCallback = nullptr;
static void* callbackData = nullptr;
static bool abortWanted = false;
static int abortCode = 0;
static PatientRender* patient = nullptr;

void setRenderProgressCallback(RenderProgressCallback callback, void* userData)
{
    progressCallback = callback;
    callbackData = userData;
}

void setRenderAbort(bool abort, int code)
{
    abortWanted = abort;
    abortCode = code;
}

bool renderProgress(int done, int total)
{
    if (patient)
        patient->poll(done);
    if (progressCallback)
        progressCallback(callbackData, done, total);
    return abortWanted;
}

int renderAbortCode()
{
    return abortCode;
}

PatientRender::PatientRender() : m_outer(patient)
{
    patient = this;
}

PatientRender::~PatientRender()
{
    patient = m_outer;
    if (!patient)
        restoreArrowCursor();
}

void PatientRender::poll(int done)
{
    if (done == m_done) // some ask for every row of pixels
        return;
    m_done = done;
    if (isEscapeDown())
        setRenderAbort(true, 0);
    const auto now = std::chrono::steady_clock::now();
    if (now < m_nextStep)
        return;
    m_nextStep = now + std::chrono::milliseconds(50);
    m_cursor.step();
}
