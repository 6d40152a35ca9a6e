#include "app/plug.h"

#include "core/memory_stream.h"
#include "core/support_files.h"
#include "core/temporarily.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "images/image.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "scene/scene.h"

#include <algorithm>
#include <new>

static constexpr size_t leadingBytes = 8; // of a record, before the text

QuorvanePlug::QuorvanePlug()
{
    installSupportFiles(productFolder, false);
}

QuorvanePlug::~QuorvanePlug() = default;

int QuorvanePlug::start(int arg)
{
    QuorvaneApp& app = *new QuorvaneApp;
    if (arg)
        return 0;
    app.init(true);
    return app.sceneManager->loadScene(nullptr, false, false, false, true);
}

int QuorvanePlug::destroyApp()
{
    delete getApp();
    return 0;
}

// ---- The record

std::unique_ptr<char[]> QuorvanePlug::saveSceneToMemory(int& size)
{
    size = 0;
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    if (!scenes.currentScene)
        return nullptr;
    const std::unique_ptr<std::remove_pointer_t<HGLOBAL>, decltype(&GlobalFree)> block(
        GlobalAlloc(GMEM_MOVEABLE, leadingBytes), GlobalFree);
    MemCmdIO io(&scenes);
    if (io.setOutput(block.get(), leadingBytes))
        throw std::bad_alloc();
    scenes.currentScene->markUsedMembers();
    const Temporarily<unsigned char> thumbnails(saveModeFlag, 0); // as bytes
    if (scenes.writeBlock(io))
        return nullptr;
    io.finish();
    size = int(GlobalSize(block.get()));
    auto record = std::make_unique<char[]>(size_t(size));
    std::copy_n(static_cast<const char*>(GlobalLock(block.get())), size, record.get());
    return record;
}

int QuorvanePlug::loadSceneFromMemory(HGLOBAL block)
{
    QuorvaneApp& app = *getApp();
    MemCmdIO io(&app);
    if (io.setInput(block, leadingBytes))
        return -1;
    app.sceneManager->closeScene(true, true);
    return app.sceneManager->readSceneFromMemory(nullptr, false, 0, false, &io);
}

// ---- Window and picture

bool QuorvanePlug::runSetupWindow(const char* title)
{
    return getApp()->runWindow(title, true);
}

RasterImage* QuorvanePlug::renderFrame(bool useGL)
{
    const QuorvaneApp& app = *getApp();
    VolmoSceneManager& scenes = *app.sceneManager;
    VolmoSceneRenderer& renderer = *scenes.renderer;
    SceneX* scene = scenes.currentScene.get();
    const int width = int(renderer.current.outputWidth), height = int(renderer.current.outputHeight);
    app.prefs->showTexturesComp = true;
    app.cameraManager->updateCameraAspects(width, height);

    RenderContext context = renderer.current;
    renderer.prepareFinalRender(context, scene, width, height, context.pixelAspect);
    context.rendererType = useGL ? RenderContext::OpenGL : RenderContext::Software;
    if (const CameraX* camera = currentCamera())
        context.camera = scene->reference(camera->name());
    context.blurShutter = context.blurPhase = 0;
    // Neither a background nor the look of the views gets into the user's image.
    context.noAlphaMask = context.useBackgroundMedia = false;
    context.glRenderMode = RenderContext::Textured;
    RasterImage* picture = renderer.render(scene, context);
    scenes.textureCache->clearSceneTextures(true, false);
    return picture;
}

RasterImage* VolumoraPlug::renderFrame(bool)
{
    getApp()->sceneManager->textureCache->clearSceneTextures(true, false);
    RasterImage* picture = QuorvanePlug::renderFrame(true);
    if (SceneX* scene = currentScene())
        scene->deleteUnusedMembers();
    return picture;
}

VolumoraPlug* newVolumoraPlug(int)
{
    return new VolumoraPlug;
}
