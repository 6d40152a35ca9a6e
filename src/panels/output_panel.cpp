#include "panels/output_panel.h"

#include "document/camera_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "images/image.h"
#include "render/scene_renderer.h"
#include "scene/scene.h"
#include "ui/picture.h"

enum { AntiAliasMenu = 7, PresetCount = 17, FirstPresetText = 121, UsualPreset = 6 };

VolmoOutputPanel::VolmoOutputPanel(const qvRect& frame, qvWindow* parent) : qvPanelChild(frame, parent)
{
    create();
    m_antiAlias = std::make_unique<qvMenu>(qvRect(5, 12, 130, 29), this, AntiAliasMenu);
    for (int i = 0; i < PresetCount; i++)
        m_antiAlias->addItem(uiString(FirstPresetText + i), 1 + i);
    m_antiAlias->selectItemById(UsualPreset);
    m_rendererName = std::make_unique<qvCaption>(qvRect(5, 34, 130, 51), this, "Standard Renderer");
    setContentWidth(135);
    setContentHeight(61);
}

void VolmoOutputPanel::update(int)
{
    m_antiAlias->selectItemById(sceneRenderer().antiAliasPreset());
    sceneRenderer().current.rendererType = RenderContext::Software;
}

bool VolmoOutputPanel::onCommand(qvEvent& event)
{
    if (event.controlId != AntiAliasMenu)
        return false;
    sceneRenderer().setAntiAliasPreset(int(event.value));
    updatePanel(PreviewPanel, 1);
    return true;
}

void showRenderedPreview()
{
    int viewWidth = 0, viewHeight = 0;
    SceneX* scene = currentScene();
    if (!scene || !viewSize(PreviewPanel, viewWidth, viewHeight))
        return;
    RenderContext context = sceneRenderer().current;
    const double shape = context.frameShape();
    const bool isHigh = shape * viewHeight <= viewWidth;
    const int width = isHigh ? int(shape * viewHeight) : viewWidth;
    const int height = isHigh ? viewHeight : int(viewWidth / shape);
    if (width < 1 || height < 1)
        return;
    if (const CameraX* camera = currentCamera())
        context.camera = scene->reference(camera->name());
    sceneRenderer().preparePreviewRender(context, scene, width, height);
    context.noAlphaMask = true;
    try {
        const std::unique_ptr<RasterImage> image(sceneRenderer().render(scene, context));
        if (image)
            showInView(*std::unique_ptr<qvPicture>(image->toPicture()));
    } catch (...) { // the picture isn't there, which the user sees
    }
}
