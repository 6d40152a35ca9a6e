#include "swatches/light_style.h"

#include "core/feedback.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "render/scene_renderer.h"
#include "scene/light.h"
#include "scene/scene.h"
#include "swatches/preset_library.h"
#include "swatches/preview_scenes.h"

static constexpr char newName[] = "New Light.";

VolmoLightStyle::VolmoLightStyle(SceneX* scene) : VolmoStyle(scene, LightMember)
{
    reserveName(newName);
}

VolmoLightStyle::VolmoLightStyle(SceneX* scene, VolmoLightStyle& source, const char* name, CopyMode copyMode)
    : VolmoStyle(scene, LightMember)
{
    takeCopy(source, *name ? name : newName, copyMode);
}

VolmoLightStyle::VolmoLightStyle(SceneX* scene, LightX& light, CopyMode copyMode) : VolmoStyle(scene, LightMember)
{
    takeMember(light, copyMode);
}

VolmoStyle* VolmoLightStyle::copyTo(SceneX* scene, const char* name, CopyMode copyMode)
{
    return new VolmoLightStyle(scene, *this, name, copyMode);
}

LightX* VolmoLightStyle::light() const
{
    return memberAs<LightX>(m_member);
}

void VolmoLightStyle::applyToLight(LightX& target)
{
    if (!light())
        return;
    const bool wasEnabled = target.isEnabled();
    target.copyFrom(*light());
    target.setFlag(!wasEnabled, LightX::Disabled);
}

void VolmoLightStyle::applyToPreset(VolmoLightStyle& target)
{
    if (!light() || !target.light() || &target == this)
        return;
    if ((light()->getType() == LightX::AMBIENT) != (target.light()->getType() == LightX::AMBIENT))
        return beep(); // the ambient light stays one, and no other becomes one
    recordUndoChangeOne(target.light(), true);
    applyToLight(*target.light());
    target.setPictureFrom(*this);
}

// The ball, lit by this light alone
qvPicture* VolmoLightStyle::renderThumbnail(int width, int height)
{
    if (!light())
        return nullptr;
    SceneX lights("tempLightScene");
    (new LightX(&lights, "renderlight", *light()))->setFlag(false, LightX::Disabled);
    const std::unique_ptr<SceneX> ball = makeMaterialPreviewScene("renderBalls", &lights);
    RenderContext context;
    sceneRenderer().prepareSwatchRender(context, ball.get(), width, height);
    return renderPicture(*ball, context, swatchBackdrop(1));
}

int VolmoLightStyle::write(CommandIO& io)
{
    if (!light())
        return -1;
    VolmoStyle::write(io);
    return writeMember(io, "Light Swatch");
}
