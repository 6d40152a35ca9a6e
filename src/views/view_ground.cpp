#include "views/view_ground.h"

#include "document/scene_manager.h"
#include "render/scene_renderer.h"
#include "scene/scene.h"
#include "ui/device.h"
#include "ui/gl_window.h"

bool glDrawing = true;

qvColor viewGround()
{
    const ColorF& ground = sceneRenderer().current.background;
    return {int(ground.r * 65535), int(ground.g * 65535), int(ground.b * 65535)};
}

bool paintGroundOnly(qvGLWindow& view)
{
    if (glDrawing && currentScene() && currentScene()->cameraCount())
        return false;
    qvDevice(&view).fillRect(view.clientRect(), viewGround());
    return true;
}
