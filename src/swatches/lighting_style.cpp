#include "swatches/lighting_style.h"

#include "document/member_copy.h"
#include "document/member_names.h"
#include "document/scene_merge.h"
#include "render/scene_renderer.h"
#include "scene/camera.h"
#include "scene/keywords.h"
#include "scene/scene.h"
#include "swatches/preview_scenes.h"

#include <new>

static constexpr char newName[] = "New Lighting Style.";
static constexpr int pictureWidth = 110, pictureHeight = 73;

// A picture of the scene with its background
static void prepareRender(RenderContext& context, SceneX& scene, int width, int height)
{
    sceneRenderer().prepareSwatchRender(context, &scene, width, height);
    context.noAlphaMask = true;
}

VolmoLightingStyle::VolmoLightingStyle(SceneX* scene, SceneX* source) : VolmoStyle(scene)
{
    reserveName(newName);
    if (!source)
        return;
    copyLights(*source, CopyWithinScene);
    if (source == currentScene() && source->objectCount()) {
        RenderContext context;
        prepareRender(context, *source, pictureWidth, pictureHeight);
        setThumbnail(renderPicture(*source, context));
    }
    thumbnail(pictureWidth, pictureHeight);
}

VolmoLightingStyle::VolmoLightingStyle(SceneX* scene, VolmoLightingStyle& source, const char* name, CopyMode copyMode)
    : VolmoStyle(scene)
{
    if (*name && copyMode == CopyForLibrary)
        m_member = scene->reference(name);
    else
        reserveName(*name ? name : newName);
    setDescription(source.description());
    setPictureFrom(source);
    if (source.styleScene())
        copyLights(*source.styleScene(), copyMode);
    if (!m_thumbnail)
        thumbnail(pictureWidth, pictureHeight);
}

VolmoLightingStyle::~VolmoLightingStyle() = default;

void VolmoLightingStyle::copyLights(SceneX& source, CopyMode copyMode)
{
    m_lights = std::make_unique<SceneX>(name());
    for (SceneMember* light : source.members(LightMember))
        if (!copyMemberToScene(m_lights.get(), light, copyMode))
            throw std::bad_alloc();
}

VolmoStyle* VolmoLightingStyle::copyTo(SceneX* scene, const char* name, CopyMode copyMode)
{
    return new VolmoLightingStyle(scene, *this, name, copyMode);
}

SceneX* VolmoLightingStyle::styleScene() const
{
    return m_lights.get();
}

void VolmoLightingStyle::takeName(const char* name)
{
    m_member = scene()->reference(name);
    if (m_lights)
        m_lights->setName(name);
}

bool VolmoLightingStyle::rename(const char* name)
{
    if (sceneHasName(scene(), name))
        return false;
    takeName(name);
    return true;
}

// The ball, lit by these lights: the scene that they were made for may have others by now.
qvPicture* VolmoLightingStyle::renderThumbnail(int width, int height)
{
    if (!m_lights)
        return nullptr;
    const std::unique_ptr<SceneX> ball = makeMaterialPreviewScene("renderBalls", m_lights.get());
    CameraX& camera = *ball->cameraAt(0);
    camera.setAspect(double(width) / height);
    camera.frameAll(0.1, false);
    RenderContext context;
    prepareRender(context, *ball, width, height);
    return renderPicture(*ball, context);
}

// ---- Text

int VolmoLightingStyle::write(CommandIO& io)
{
    if (!m_lights)
        return -1;
    VolmoStyle::write(io);
    writeDescription(io);
    m_lights->writeAll = 1;
    return m_lights->writeBlock(io);
}

bool VolmoLightingStyle::readScene(CommandIO& io)
{
    m_lights = std::make_unique<SceneX>();
    if (!readSceneBlock(io, *m_lights)) {
        m_lights.reset();
        return false;
    }
    m_member = scene()->reference(m_lights->name());
    return true;
}

Registry& VolmoLightingStyle::keywordTable()
{
    static const CommandHandler readName = [](CommandIO& io, CommandEnabler& style) {
        return readValue<const char*>(
            io, [&](const char* name) { static_cast<VolmoLightingStyle&>(style).takeName(name); });
    };
    static Registry& table = newKeywordTable(addStyleKeywords, {{"Description", readDescription}, {"Name", readName}});
    return table;
}
