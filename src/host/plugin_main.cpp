// The door of the plug-in: the routine that the image host calls several times in each run.
//
// One run is one life of the application. It is made by the first call that needs it, and everything happens in the
// call "start": reading the stored scene, the set-up window, and the picture. Only a handle survives between two calls.
// After an error the host calls no more, so whatever fails anywhere leads to closeRun().
#include "app/plug.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "host/filter_resources.h"
#include "host/host_record.h"
#include "host/tiled_output.h"
#include "images/image.h"
#include "platform/own.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "scene/scene.h"
#include "ui/alerts.h"
#include "ui/gl_context.h"

#include <algorithm>
#include <new>
#include <string>

namespace
{

enum Selector { About = 0, Parameters, Prepare, Start, Continue, Finish };

// No exception may reach the host.
template <class Work>
int16_t errorOf(Work work)
{
    try {
        work();
        return 0;
    } catch (const HostError& error) {
        return error.code;
    } catch (const std::bad_alloc&) {
        return OutOfMemory;
    } catch (...) {
        return BadParameters;
    }
}

class FilterCall
{
public:
    FilterCall(FilterRecord& record, intptr_t& data) : m_record(record), m_data(data)
    {
        if (record.bigDocumentData)
            record.bigDocumentData->PluginUsing32BitCoordinates = 1;
    }
    ~FilterCall();

    void carryOut(int selector);
    void closeRun(); // frees everything, and throws when the scene couldn't be stored

private:
    HostHandle handle() const { return reinterpret_cast<HostHandle>(m_data); }
    void makeState();
    void lockState();
    void sizeBuffers();
    void run();
    void keepDamagedScene();
    void storeScene();
    void showHostImage(const SelectionBox& box);

    FilterRecord& m_record;
    intptr_t& m_data; // the host keeps it between the calls: the handle of the state
    PluginState* m_state = nullptr;
};

}

FilterCall::~FilterCall()
{
    if (m_data)
        m_record.handleProcs->unlockProc(handle());
    if (m_record.parameters)
        m_record.handleProcs->unlockProc(m_record.parameters);
    setApp(nullptr);
    plat::quitWhen(nullptr);
}

void FilterCall::carryOut(int selector)
{
    if (selector == Continue)
        return requestNothing(m_record); // all is done
    if (selector > Finish)
        return;
    if (!m_data && selector <= Prepare)
        makeState();
    else
        lockState();
    if (selector == Prepare)
        sizeBuffers();
    if (selector == Start) {
        const int16_t error = errorOf([this] { run(); });
        requestNothing(m_record);
        deleteSharedGLContexts();
        checkHost(error);
    }
}

// ---- The state of the run

void FilterCall::makeState()
{
    const HandleProcs& handles = *m_record.handleProcs;
    const HostHandle made = handles.newProc(sizeof(PluginState));
    void* const memory = made ? handles.lockProc(made, true) : nullptr;
    if (!memory) {
        if (made)
            handles.disposeProc(made);
        throw std::bad_alloc();
    }
    m_data = reinterpret_cast<intptr_t>(made);
    m_state = new (memory) PluginState{nullptr, nullptr, true, false};
    m_state->plug = newVolumoraPlug(3);
    checkHost(m_state->plug->start(0) ? BadParameters : 0);
    m_state->app = getApp();
}

void FilterCall::lockState()
{
    m_state = m_data ? static_cast<PluginState*>(m_record.handleProcs->lockProc(handle(), true)) : nullptr;
    checkHost(m_state ? 0 : BadParameters);
    setApp(m_state->app);
}

void FilterCall::closeRun()
{
    if (!m_data)
        return;
    int16_t error = 0;
    if (!m_state) // the host couldn't lock it before
        error = errorOf([this] { lockState(); });
    if (m_state && m_state->plug) {
        error = errorOf([this] { storeScene(); });
        m_state->plug->destroyApp();
        delete m_state->plug;
    }
    m_record.handleProcs->disposeProc(handle());
    m_data = 0;
    checkHost(error);
}

// ---- The run

// Until the user has saved the scene as a project, or doesn't want to.
static void saveElsewhere(QuorvaneApp& app)
{
    const char* question = "The damaged scene that was stored before stays with the picture, as there is no room for a "
                           "copy.\rSave the new scene as a project, on another disk if need be.";
    while (alertBox(nullptr, question, "Save...", "Don't Save") == 1 &&
           app.sceneManager->saveProject(app.currentFile, true)) {
    }
}

// Tells the host how much memory its tiles may take.
void FilterCall::sizeBuffers()
{
    const Rect32 all = filterRect(m_record);
    const bool hasMask = m_record.maskData || (m_record.documentInfo && m_record.documentInfo->selection);
    const int tile = std::min(all.bottom - all.top, 256) * std::min(all.right - all.left, 256);
    m_record.bufferSpace = 0;
    m_record.maxSpace = std::min(m_record.maxSpace, 2 * (m_record.planes + hasMask) * tile);
}

void FilterCall::run()
{
    if (m_record.outTileWidth < 1 || m_record.outTileHeight < 1 || !m_record.advanceState)
        throw HostError{BadParameters};
    plat::quitWhen(m_record.abortProc); // the host may want to end while the user is in a window
    const HostSuite<ChannelPortsSuite> ports(m_record, "Photoshop ChannelPorts Suite for Plug-ins", 3);
    const HostSuite<BufferSuite> buffers(m_record, "Photoshop Buffer Suite for Plug-ins", 1);
    bool showWindow = readSceneFromDescriptor(m_record, *m_state);
    advanceTo(m_record, filterRect(m_record), 0); // for the mask
    const SelectionBox box = selectionBox(m_record, *ports, *buffers);
    if (box.isEmpty())
        return;

    QuorvaneApp& app = *m_state->app;
    VolmoSceneManager& scenes = *app.sceneManager;
    const std::string title = std::string(productName) + " for Photoshop";
    scenes.renderer->setFrameSize(box.width(), box.height(), true); // for the view of a first title
    bool isNewTitle = false; // from the first dialog, which also comes when the stored scene is empty
    if (showWindow && m_state->firstRun && !scenes.currentScene->objectCount()) {
        showWindow = app.runStartupDialog(title.c_str()) == 0;
        isNewTitle = showWindow && scenes.currentScene->objectCount();
        app.mayWriteRecord &= showWindow; // its Cancel leaves what is stored
    }
    m_state->firstRun = false;

    if (!m_state->hadScene)
        scenes.renderer->current.useBackgroundMedia = true; // a new title stands over its photo
    if (const int16_t error = errorOf([&] { showHostImage(box); })) {
        if (isNewTitle)
            keepDamagedScene();
        else // nothing has been worked on
            app.mayWriteRecord = false;
        throw HostError{error};
    }
    scenes.renderer->current.pixelAspect = 1;
    scenes.renderer->setFrameSize(box.width(), box.height(), true);
    if (showWindow) {
        const bool isDone = m_state->plug->runSetupWindow(title.c_str());
        const bool isUntouched = app.leftUntouched && !isNewTitle;
        if (!isDone || isUntouched) {
            // The stored one would be written anew, and not quite the same; or it is another window's by now.
            app.mayWriteRecord &= (isNewTitle || !m_state->hadScene) && !isUntouched;
            throw HostError{UserCancelled};
        }
        keepDamagedScene();
        if (!app.mayWriteRecord)
            saveElsewhere(app);
    }
    storeScene(); // whatever becomes of the long rendering, the user's work is safe
    reportProgress(m_record, 0, 1);
    renderTiles(m_record, *m_state->plug, box);
    scenes.textureCache->clearExternal(false, false);
    scenes.textureCache->purgeUnused();
}

// A stored scene that couldn't be read whole is copied before a new one may replace it.
void FilterCall::keepDamagedScene()
{
    QuorvaneApp& app = *m_state->app;
    if (!app.mayWriteRecord)
        errorOf([&] { app.mayWriteRecord = rescueStoredScene(m_record); });
}

// Puts the scene in place of the host's, once, if it may be.
void FilterCall::storeScene()
{
    QuorvaneApp* app = getApp();
    if (!app || !app->mayWriteRecord)
        return;
    writeSceneToDescriptor(m_record, *m_state->plug);
    app->mayWriteRecord = false;
}

// Puts the image of the host behind the scene.
void FilterCall::showHostImage(const SelectionBox& box)
{
    VolmoSceneManager& scenes = *m_state->app->sceneManager;
    std::unique_ptr<RasterImage> image = hostImageToBackground(m_record, box);
    scenes.renderer->current.hostBackgroundFlag = image != nullptr;
    if (image) {
        scenes.setBackgroundImage(image->name, nullptr, true);
        scenes.textureCache->addExternalImage(image.release(), 0, false);
    }
}

// ---- What the host calls

#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED void PluginMain(int16_t selector, void* record, intptr_t* data, int16_t* result)
{
    if (selector == About) // there is no box to show, and the record is another one
        return;
    FilterCall call(*static_cast<FilterRecord*>(record), *data);
    int16_t error = errorOf([&] { call.carryOut(selector); });
    if (error || selector == Finish) {
        const int16_t closing = errorOf([&] { call.closeRun(); });
        error = error ? error : closing;
    }
    if (error)
        *result = error;
}

EXPORTED const void* PluginResource(const char* type, int32_t id, int32_t* size)
{
    return filterResource(type, id, *size);
}
