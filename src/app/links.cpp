#include "app/links.h"

#include "anim/anim_globals.h"
#include "document/app.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/text_manager.h"
#include "formats/model_formats.h"
#include "modeling/app_links.h"
#include "panels/render_buffer.h"
#include "render/render_host.h"
#include "render/texture.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "swatches/preset_library.h"
#include "timeline/forces_manager.h"
#include "timeline/track_manager.h"

static VolmoTrackManager* trackManager()
{
    const QuorvaneApp* app = getApp();
    return app ? app->trackManager : nullptr;
}

static VolmoSceneManager* sceneManager()
{
    const QuorvaneApp* app = getApp();
    return app ? app->sceneManager : nullptr;
}

namespace
{

struct RenderLinks : RenderHost {
    SceneX* currentScene() override { return ::currentScene(); }
    bool isCameraOffline() override { return sceneManager() && sceneManager()->cameraOffline; }
    bool isTimelinePlaying() override { return playbackMode() != NotPlaying; }
    bool isObjectShown(Object& object) override { return !trackManager() || trackManager()->isObjectShown(&object); }
    bool isObjectRenderable(Object& object) override
    {
        return !trackManager() || trackManager()->isObjectRenderable(&object);
    }
    void applyTrackVisibility() override
    {
        if (trackManager())
            trackManager()->applyTrackVisibility();
    }
    Object* presetObject(const char* name) override { return PresetLibrary::object(name); }
    bool hasRenderWindows() override { return true; }
    qvGLWindow* makeRenderWindow(const qvRect& frame, const char* title, const ColorF& fill) override
    {
        return new VolmoGLRenderWindow(frame, title, fill);
    }

    // Without a run, the answers of a program without managers
    static VolmoForcesManager* forces() { return getApp() ? getApp()->forcesManager : nullptr; }
    double windSpeedAt(int frame) override
    {
        if (!forces())
            return RenderHost::windSpeedAt(0);
        if (const SceneX* scene = currentScene())
            forces()->fitGusts(scene->animGlobals()->frameEnd(), scene->animGlobals()->framesPerSecond());
        return forces()->windSpeedAt(frame);
    }
    double windDirAngle() override { return forces() ? forces()->windDirAngle : RenderHost::windDirAngle(); }
    double windDirElevation() override
    {
        return forces() ? forces()->windDirElevation : RenderHost::windDirElevation();
    }
    double gravity() override { return forces() ? forces()->gravity : RenderHost::gravity(); }
    bool simulationOn() override { return !trackManager() || trackManager()->simulationOn; }
};

}

static TextureCache* textureCache()
{
    return sceneManager() ? sceneManager()->textureCache.get() : nullptr;
}

static const FontRecord* fontRecord(int i)
{
    const std::vector<FontRecord>& fonts = VolmoTextManager::fonts();
    return i >= 0 && i < int(fonts.size()) ? &fonts[size_t(i)] : nullptr;
}

void linkSubsystems()
{
    static RenderLinks renderLinks;
    setRenderHost(&renderLinks);
    setSceneTextures(textureCache);
    appLinks.findFont = VolmoTextManager::findFont;
    appLinks.fontRecord = fontRecord;
    appLinks.readObj = read_obj_materials;
}
