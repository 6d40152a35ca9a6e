// The lines of the scene document: the settings of renderer, views and preferences, then the scene, the stored views,
// and the blocks of other managers.
//
// In the preferences mode of the scene, only its time settings are written of it, and neither a version nor what
// belongs to one project. Reading knows no modes: each line goes where it belongs.
#include "anim/anim_globals.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/frame_manager.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/scene_merge.h"
#include "document/text_manager.h"
#include "render/scene_renderer.h"
#include "scene/image_map.h"
#include "scene/keywords.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "swatches/style_kinds.h"
#include "timeline/forces_manager.h"
#include "timeline/track_manager.h"
#include "ui/value_control.h"

#include <cctype>
#include <cstring>

static const char* const modeWords[] = {"OBJECT", "CAMERA", "LIGHT"};
static const char* const toolWords[] = {"TUMBLE", "ROLL", "TRACK", "DOLLY", "PICK", "ZOOM", "SCALE"};

// ---- Reading. A value that can't be read leaves the old one.

struct SceneText {
    using Manager = VolmoSceneManager;

    static Manager& managerOf(CommandEnabler& object) { return static_cast<Manager&>(object); }

    // Handlers for one value: `use` takes it; or it goes to a field of the manager, the renderer or the preferences.
    template <class Value>
    static int read(CommandIO& io, CommandEnabler& object, void (*use)(Manager&, Value))
    {
        return readValue<Value>(io, [&](const auto& value) { use(managerOf(object), value); });
    }
    template <auto Use>
    static int value(CommandIO& io, CommandEnabler& object)
    {
        return read(io, object, +Use);
    }
    template <auto Field>
    static int render(CommandIO& io, CommandEnabler& object)
    {
        RenderContext& settings = managerOf(object).renderer->current;
        return readValue<decltype(settings.*Field)>(io, [&](const auto& value) { settings.*Field = value; });
    }
    template <auto Field>
    static int preference(CommandIO& io, CommandEnabler&)
    {
        VolmoPrefs& prefs = *getApp()->prefs;
        return readValue<decltype(prefs.*Field)>(io, [&](const auto& value) { prefs.*Field = value; });
    }

    template <void (Manager::*Set)(int), auto& Words>
    static int word(CommandIO& io, CommandEnabler& object)
    {
        const int i = readWord(io, Words);
        if (i < 0)
            return -1;
        (managerOf(object).*Set)(i);
        return 0;
    }

    // Two numbers, truncated
    template <auto Use>
    static int pair(CommandIO& io, CommandEnabler& object)
    {
        double v[2];
        if (!io.readVec2(v))
            Use(managerOf(object), int(std::clamp(v[0], -1e9, 1e9)), int(std::clamp(v[1], -1e9, 1e9)));
        return 0;
    }

    static int version(CommandIO& io, CommandEnabler& object);
    static int simulation(CommandIO& io, CommandEnabler&);
    static int recentProject(CommandIO& io, CommandEnabler&);
    static int versionCheck(CommandIO& io, CommandEnabler& object);
    static int begin(CommandIO& io, CommandEnabler& object);
    static Registry& table();
};

int SceneText::version(CommandIO& io, CommandEnabler& object)
{
    Manager& manager = managerOf(object);
    char text[256];
    if (io.readToken(text, sizeof text) || acceptHeader(text, manager.m_formatMajor))
        return 0;
    getApp()->showMessage(manager.m_readingPrefs
                              ? "Prefs file version error. The 'Quorvane VMRX Prefs' file was created "
                                "with a newer version of the software."
                              : newerFileMessage,
                          false);
    return VolmoSceneManager::ReadingReported;
}

// These lines always stand, so they don't count as a change of the scene's time settings.
template <class Set>
static void setMotionBlur(VolmoSceneManager& manager, Set set)
{
    if (!manager.currentScene)
        return;
    AnimGlobals& time = *manager.currentScene->animGlobals();
    const bool wasModified = time.isModified();
    set(time);
    time.setModified(wasModified);
}

int SceneText::simulation(CommandIO& io, CommandEnabler&)
{
    return readValue<bool>(io, [](bool on) {
        getApp()->trackManager->simulationOn = on;
        getApp()->trackManager->invalidateClothObjects();
    });
}

int SceneText::recentProject(CommandIO& io, CommandEnabler&)
{
    char text[sizeof(FilePath) + 32];
    if (io.readToken(text, sizeof text))
        return -1;
    FilePath path;
    path.assignStripSuffix(text);
    getApp()->prefs->appendRecentProject(path);
    return 0;
}

int SceneText::versionCheck(CommandIO& io, CommandEnabler& object)
{
    for (int& part : managerOf(object).lastVersionCheck)
        if (io.readInt(part))
            return -1;
    return 0;
}

int SceneText::begin(CommandIO& io, CommandEnabler& object)
{
    const QuorvaneApp& app = *getApp();
    Manager& manager = managerOf(object);
    char name[256];
    if (io.readToken(name, sizeof name) || !manager.currentScene)
        return -1;

    if (!std::strcmp(name, "SceneX")) {
        if (!readSceneBlock(io, *manager.currentScene))
            return VolmoSceneManager::ReadingReported;
        if (ImageMap* background = manager.backgroundImageMap())
            background->forceAlpha = 1;
        return 0;
    }
    if (const StyleKind* kind = styleKindOf(name)) // older projects bring their swatches along
        return readPreset(io, kind->kind, sceneOf(kind->kind), binOf(kind->kind));
    if (!std::strcmp(name, "VolmoCameraView")) {
        auto view = std::make_unique<VolmoCameraView>();
        const int depth = io.blockStack().count(), result = io.readBlock(view.get());
        if (result || io.blockStack().count() > depth)
            return -1; // also for a text that ends in the block
        app.cameraManager->takeView(std::move(view));
        return 0;
    }
    const std::pair<const char*, CommandEnabler*> others[] = {{"VolmoForcesManager", app.forcesManager},
                                                              {"VolmoFrameManager", app.frameManager}};
    for (const auto& [className, other] : others)
        if (!std::strcmp(name, className)) {
            io.pushBlock(other);
            return 0;
        }
    return -1;
}

Registry& SceneText::table()
{
    using M = Manager;
    using R = RenderContext;
    using P = VolmoPrefs;
    static Registry& table = newKeywordTable({
        {"Version", version},
        {"ViewerMode", word<&M::setViewerMode, modeWords>},
        {"ViewerTool", word<&M::setViewerTool, toolWords>},
        {"ObjectAxisMode", setting<&M::m_objectAxisMode>},

        {"GLRenderMode", render<&R::glRenderMode>},
        {"RenderSize", skipTokens<2>},
        {"RenderResolution", skipTokens<1>},
        {"RenderWhat", value<[](M& m, int n) { m.renderer->current.renderWhat = n < 1 ? 1 : n; }>},
        {"RenderFields", value<[](M& m, int n) { m.renderer->current.renderFields = n < 1 ? 4 : n; }>},
        {"RenderAlphaCheckers", render<&R::alphaCheckers>},
        {"RenderActionSafe", render<&R::actionSafe>},
        {"RenderTitleSafe", render<&R::titleSafe>},
        {"RenderLowerThird", render<&R::lowerThird>},
        {"RenderUpperThird", render<&R::upperThird>},
        {"Render12FieldGrid", render<&R::fieldGrid>},
        {"Render4x3Inside16x9", render<&R::inside4x3>},
        {"ShowPaths", skipTokens<1>},
        {"DisplayPathType", render<&R::displayPathType>},
        {"PixelAspect", value<[](M& m, int item) { m.renderer->setPixelAspectPreset(item < 1 ? 1 : item); }>},
        {"MotionBlurPasses", value<[](M& m, int n) {
             m.renderer->current.blurPasses = n;
             setMotionBlur(m, [=](AnimGlobals& time) { time.setMotionBlurPasses(n); });
         }>},
        {"MotionBlurShutter", value<[](M& m, double degrees) {
             m.renderer->current.blurShutter = degrees / 360;
             setMotionBlur(m, [=](AnimGlobals& time) { time.setMotionBlurShutter(degrees); });
         }>},
        {"RenderDPI", skipTokens<1>},
        {"AntiAliasLevel", value<[](M& m, int item) { m.renderer->setAntiAliasPreset(item); }>},
        {"RenderMethod", value<[](M& m, int n) { m.renderer->current.rendererType = n < 1 ? 1 : n; }>},
        {"UseAlphaMask", value<[](M& m, bool on) { m.renderer->current.noAlphaMask = !on; }>},
        {"RenderShadows", render<&R::shadows>},
        {"BackgroundColor",
         [](CommandIO& io, CommandEnabler& object) {
             float c[3];
             if (!io.readFloats(c, 3))
                 managerOf(object).renderer->current.background = {c[0], c[1], c[2], 1};
             return 0;
         }},
        {"BackgroundMedia", skipTokens<1>},
        {"UseBackgroundMedia", render<&R::useBackgroundMedia>},
        {"CompBackgroundMedia", value<[](M& m, bool on) { m.renderer->current.useBackgroundMedia |= on; }>},

        {"DefaultGroup", preference<&P::defaultGroup>},
        {"ShadowQuality", value<[](M&, int size) { getApp()->prefs->setShadowQuality(size); }>},
        {"DuplicationOffset", preference<&P::duplicationOffset>},
        {"GroundPlane",
         [](CommandIO& io, CommandEnabler&) {
             int on, height;
             if (!io.readInt(on) && !io.readInt(height))
                 getApp()->prefs->setGroundPlane(on, height);
             return 0;
         }},
        {"NumberUndos", value<[](M&, int n) { getApp()->prefs->setNumberUndos(n); }>},
        {"AdvancedGLLighting", skipTokens<1>},
        {"HighQualityGLTextures", value<[](M& m, bool on) {
             getApp()->prefs->highQualityGLTextures = m.renderer->current.highQualityTextures = on;
         }>},
        {"HideGLRenderWindows", value<[](M& m, bool on) {
             getApp()->prefs->hideGLRenderWindows = m.renderer->current.hideRenderWindow = on;
         }>},
        {"ShowTexturesECW", preference<&P::showTexturesECW>},
        {"ShowTexturesComp", preference<&P::showTexturesComp>},
        {"ShowTexturesSetup", preference<&P::showTexturesSetup>},
        {"SaveMode", value<[](M&, bool on) { saveModeFlag = getApp()->prefs->saveMode = on; }>},
        {"HardShadingAngle", value<[](M&, double degrees) {
             getApp()->prefs->hardShadingAngle = degrees;
             Object::setDefaultHardShadingAngle(degrees);
         }>},
        {"RetainTexturesBetweenRenders", preference<&P::retainTexturesBetweenRenders>},
        {"RealtimeSliders", value<[](M&, bool on) { realtimeSlidersFlag = getApp()->prefs->realtimeSliders = on; }>},
        {"AlertUsersOfOffscreenWindows", preference<&P::alertUsersOfOffscreenWindows>},
        {"DoIAlertAboutTweaks", preference<&P::doIAlertAboutTweaks>},
        {"DoIMentionWebUpdates", preference<&P::doIMentionWebUpdates>},
        {"SimulationOn", simulation},
        {"RecentProject", recentProject},
        {"LastVersionCheck", versionCheck},

        {"OptionsWindowPos", skipTokens<2>},
        {"OptionsWindowSize", skipTokens<2>},
        {"AnimationWindowPos", skipTokens<2>},
        {"AnimationWindowSize", skipTokens<2>},
        {"AnimationWindowIsAdvanced", setting<&M::m_animationWindowAdvanced>},
        {"OuterWindowPos", pair<[](M& m, int x, int y) { m.setOuterWindowRect(x, y, -1000, -1000); }>},
        {"OuterWindowSize", pair<[](M& m, int w, int h) { m.setOuterWindowRect(-1000, -1000, w, h); }>},
        {"TextDialogPos", pair<[](M&, int x, int y) {
             getApp()->textManager->dialogX = x;
             getApp()->textManager->dialogY = y;
         }>},
        {"TextDialogSize", pair<[](M&, int width, int height) {
             getApp()->textManager->dialogWidth = width;
             getApp()->textManager->dialogHeight = height;
         }>},
        {"TextDialogLastFontUsed", value<[](M&, const char* name) { getApp()->textManager->lastFontUsed = name; }>},
        {"ShowObjectStyleNamesAndNotes", setting<&M::m_showStyleNamesAndNotes>},
        {"ObjectStyleSwatchScroll", skipTokens<1>},
        {"MaterialSwatchScroll", skipTokens<1>},
        {"LightingSwatchScroll", skipTokens<1>},
        {"LightingStyleSwatchScroll", skipTokens<1>},
        {"BlurOption", skipTokens<1>},
        {"BlurRadius", skipTokens<1>},
        {"BlurContrast", skipTokens<1>},

        {"begin", begin},
        {"end", endBlock},
    });
    return table;
}

Registry& VolmoSceneManager::keywordTable()
{
    return SceneText::table();
}

// ---- Writing

int VolmoSceneManager::write(CommandIO& io)
{
    if (!currentScene)
        return -1;
    if (currentScene->prefsMode)
        userSettings.write(io);
    else
        writePresent(io);
    VolmoFrameManager& frames = *getApp()->frameManager;
    frames.captureCurrentTree(nullptr);
    frames.writeBlock(io);
    return 0;
}

// All but the layout of the window
void VolmoSceneManager::writePresent(CommandIO& io)
{
    const QuorvaneApp& app = *getApp();
    const VolmoPrefs& prefs = *app.prefs;
    const RenderContext& render = renderer->current;
    const AnimGlobals& time = *currentScene->animGlobals();
    const bool isProject = !currentScene->prefsMode;

    using Lines = std::initializer_list<std::pair<const char*, int>>;
    constexpr char quoted[] = "%s \"%d\"\n", plain[] = "%s %d\n";
    const auto print = [&](const char* format, Lines lines) {
        for (const auto& [keyword, value] : lines)
            io.print(format, keyword, value);
    };

    if (isProject)
        io.print("Version \"%s\"\n", sceneHeader);
    io.print("ViewerMode \"%s\"\n", modeWords[m_viewerMode]);
    io.print("ViewerTool \"%s\"\n", toolWords[m_viewerTool]);
    print(quoted, {{"ObjectAxisMode", m_objectAxisMode}, {"GLRenderMode", render.glRenderMode}});
    io.printNumbers("RenderSize", render.outputWidth, render.outputHeight);
    print(quoted, {{"RenderResolution", render.resolution},
                   {"RenderMethod", render.rendererType},
                   {"RenderWhat", render.renderWhat},
                   {"RenderFields", render.renderFields},
                   {"PixelAspect", renderer->pixelAspectPreset()}});
    if (isProject) {
        io.print("MotionBlurPasses %d\n", time.motionBlurPasses());
        io.printNumbers("MotionBlurShutter", time.motionBlurShutter());
    }
    io.printNumbers("RenderDPI", render.dpi);
    print(quoted, {{"AntiAliasLevel", renderer->antiAliasPreset()},
                   {"RenderAlphaCheckers", render.alphaCheckers},
                   {"RenderActionSafe", render.actionSafe},
                   {"RenderTitleSafe", render.titleSafe},
                   {"RenderLowerThird", render.lowerThird},
                   {"RenderUpperThird", render.upperThird},
                   {"Render12FieldGrid", render.fieldGrid},
                   {"Render4x3Inside16x9", render.inside4x3}});
    if (isProject)
        print(quoted, {{"UseAlphaMask", !render.noAlphaMask},
                       {"RenderShadows", render.shadows},
                       {"DisplayPathType", render.displayPathType}});
    io.print("HardShadingAngle \"%s\"\n", exactNumber(prefs.hardShadingAngle).c_str());
    io.printNumbers("BackgroundColor", render.background.r, render.background.g, render.background.b);
    if (isProject && backgroundImageMap())
        io.print("BackgroundMedia \"%s\"\n", Escaped(backgroundImageMap()->name()).text);
    print(plain, {{"UseBackgroundMedia", isProject && render.useBackgroundMedia}});
    if (!isProject)
        print(plain, {{"CompBackgroundMedia", 0}});

    print(quoted, {{"DefaultGroup", prefs.defaultGroup}, {"ShadowQuality", prefs.shadowQuality}});
    const Vec3& offset = prefs.duplicationOffset;
    io.printNumbers("DuplicationOffset", offset);
    io.print("GroundPlane %d %d\n", prefs.groundPlane, prefs.groundPlaneValue);
    print(plain, {{"NumberUndos", prefs.numberUndos},
                  {"ShowTexturesECW", prefs.showTexturesECW},
                  {"ShowTexturesComp", prefs.showTexturesComp},
                  {"ShowTexturesSetup", prefs.showTexturesSetup},
                  {"SaveMode", prefs.saveMode},
                  {"RetainTexturesBetweenRenders", prefs.retainTexturesBetweenRenders},
                  {"RealtimeSliders", prefs.realtimeSliders},
                  {"AlertUsersOfOffscreenWindows", prefs.alertUsersOfOffscreenWindows}});
    if (!isProject)
        print(plain, {{"DoIAlertAboutTweaks", prefs.doIAlertAboutTweaks},
                      {"DoIMentionWebUpdates", prefs.doIMentionWebUpdates}});

    if (isProject)
        print(plain, {{"SimulationOn", app.trackManager->simulationOn}});
    print(plain, {{"AnimationWindowIsAdvanced", m_animationWindowAdvanced}});
    if (m_outerRect.isKnown()) {
        io.print("OuterWindowPos %d %d\n", m_outerRect.x, m_outerRect.y);
        io.print("OuterWindowSize %d %d\n", m_outerRect.width, m_outerRect.height);
    }
    const VolmoTextManager& text = *app.textManager;
    if (text.dialogWidth && text.dialogHeight) {
        io.print("TextDialogPos %d %d\n", text.dialogX, text.dialogY);
        io.print("TextDialogSize %d %d\n", text.dialogWidth, text.dialogHeight);
        io.print("TextDialogLastFontUsed \"%s\"\n", Escaped(text.lastFontUsed.c_str()).text);
    }
    if (!isProject) {
        for (int i = 0; i < prefs.recentProjectCount(); i++)
            printStoredPath(io, "RecentProject", prefs.recentProject(i));
        io.print("LastVersionCheck %d %d %d\n", lastVersionCheck[0], lastVersionCheck[1], lastVersionCheck[2]);
    }

    if (isProject) {
        currentScene->writeBlock(io);
        for (const auto& view : app.cameraManager->views())
            view->writeBlock(io);
    } else {
        io.print("begin SceneX\n");
        currentScene->animGlobals()->writeBlock(io);
        io.print("end SceneX\n");
    }
    app.forcesManager->writeBlock(io);
}
