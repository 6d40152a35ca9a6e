#include "render/render_view.h"

#include "render/render_context.h"
#include "scene/camera.h"

#include <algorithm>

double pixelScaleOf(double width, double height)
{
    return std::max({1.0, width / 800, height / 800});
}

RenderView viewThrough(Camera& camera, const ViewWindow& window, double width, double height)
{
    RenderView view;
    view.toWorld = camera.worldMatrix();
    invertMatrix(view.toEye, view.toWorld);
    view.perspective = camera.getProjection() == Camera::PERSPECTIVE;
    view.nearClip = camera.getNearClip();
    view.farClip = camera.getFarClip();
    const double scale = view.perspective ? 1 / view.nearClip : 1;
    view.left = window.left * scale;
    view.right = window.right * scale;
    view.bottom = window.bottom * scale;
    view.top = window.top * scale;
    view.width = width;
    view.height = height;
    return view;
}

RenderView viewOfPicture(Camera& camera, const RenderContext& context)
{
    const double width = int(context.outputWidth), height = int(context.outputHeight);
    ViewWindow window;
    camera.projectionForImage(context.pixelAspect, width / height, 0, 0, &window);
    RenderView view = viewThrough(camera, window, width, height);
    view.pixelScale = pixelScaleOf(width, height);
    return view;
}

RenderView viewOfLight(Camera& camera, double width, double height)
{
    ViewWindow window;
    camera.projectionForImage(1, width / height, 0, 0, &window);
    const bool isSpot = camera.getProjection() == Camera::PERSPECTIVE;
    if (!isSpot)
        camera.orthoExtents(window.left, window.right, window.bottom, window.top);
    RenderView view = viewThrough(camera, window, width, height);
    if (!isSpot) {
        view.nearClip = -1e30;
        view.farClip = 1e30;
    }
    return view;
}
