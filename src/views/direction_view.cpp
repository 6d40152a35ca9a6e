#include "views/direction_view.h"

#include "document/app.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "render/scene_renderer.h"
#include "scene/node.h"
#include "scene/scene.h"
#include "ui/device.h"

// The picture is kept until something in it changes: a render takes longer than all the rest of the panel.
void VolmoDirectionControl::draw(qvDevice& device)
{
    const int width = clientRect().width(), height = clientRect().height();
    const bool fits = m_picture && m_picture->width() == width && m_picture->height() == height;
    if (!fits || m_shown != m_values || m_showsBall != isTwoAngle())
        render(width, height);
    if (!m_picture)
        return;
    if (isDisabled())
        m_picture->drawPale(device, 0, 0, backgroundColor());
    else
        m_picture->draw(device, 0, 0);
}

void VolmoDirectionControl::render(int width, int height)
{
    m_picture.reset();
    SceneX* scene = getApp() ? getApp()->prefs->lightDirectionScene.get() : nullptr;
    Group* arrow = scene ? scene->groupAt(0) : nullptr;
    if (!arrow || width <= 0 || height <= 0)
        return;
    m_shown = m_values;
    m_showsBall = isTwoAngle();
    Matrix4 turn;
    if (m_showsBall)
        turn.setEulerRotation(-m_values[0], -m_values[1], 0, "zyx");
    else
        turn.setEulerRotation(-90, -m_values[0], 0, "xyz");
    arrow->transform().setMatrix(turn);

    VolmoSceneRenderer& renderer = sceneRenderer();
    RenderContext context;
    renderer.prepareDirectionPreviewRender(context, scene, width, height);
    if (const std::unique_ptr<RasterImage> image(renderer.render(scene, context)); image)
        m_picture.reset(image->toPicture(&m_ground));
}
