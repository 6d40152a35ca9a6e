#include "views/view_ground.h"

#include "document/scene_manager.h"
#include "render/scene_renderer.h"
#include "scene/scene.h"
#include "ui/device.h"
#include "ui/float_color.h"
#include "ui/gl_window.h"

bool glDrawing = true;

qvColor viewGround()
{
    return toUiColor(sceneRenderer().current.background);
}

bool paintGroundOnly(qvGLWindow& view)
{
    if (glDrawing && currentScene() && currentScene()->cameraCount())
        return false;
    qvDevice(&view).fillRect(view.clientRect(), viewGround());
    return true;
}
