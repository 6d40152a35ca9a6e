// The final renderer and the drawing of the three views. The scene manager owns one.
#pragma once

#include "render/render_context.h"

class Camera;
class RasterImage;
class SceneX;
class SceneMember;
class qvGLWindow;
struct ProfileEditorState;

class VolmoSceneRenderer
{
public:
    explicit VolmoSceneRenderer(bool shadows = false);

    RenderContext current; // the settings that panels and scene files change

    // ---- Settings by menu item
    void setPixelAspectPreset(int item); // 1 to 10; others change nothing
    int pixelAspectPreset() const;       // 1 when none fits
    void setAntiAliasPreset(int item);   // 1 to 17; others change nothing
    int antiAliasPreset() const;         // 1 when none fits

    // Output and full size of `current`. Once the host has set them, only the host changes them, and the pixel aspect.
    void setFrameSize(double width, double height, bool fromHost);

    // ---- These fill a context for a picture of a size, with no overlays and no restriction to a part.
    // The final frame; it starts from the context as it is. 2.
    int prepareFinalRender(RenderContext& context, SceneX* scene, double width, double height, double pixelAspect);
    void preparePreviewRender(RenderContext& context, SceneX* scene, double width, double height); // "Render Preview"
    // Small pictures of presets, in software; they start from a new context.
    void prepareSwatchRender(RenderContext& context, SceneX* scene, double width, double height);
    void prepareDirectionPreviewRender(RenderContext& context, SceneX* scene, double width, double height);
    // The views. The first keeps overlays and full size.
    void prepareDraftPreview(RenderContext& context, SceneX* scene, double width, double height);
    void prepareProfileView(RenderContext& context, SceneX* scene, double width, double height);
    void prepareLightingPreview(RenderContext& context, SceneX* scene, double width, double height);

    // A new image of kind ARGBFloat, its top row first, which the caller deletes. Its colours are straight unless the
    // context keeps them premultiplied; where nothing stands, all four floats are exactly 0. Null when nothing could
    // be rendered, and for a render that was stopped. May throw std::bad_alloc and eBaseError.
    RasterImage* render(SceneX* scene, const RenderContext& context);

    // ---- Views. Nothing happens for a hidden window.
    void drawPreview(qvGLWindow& window, SceneX* scene, const RenderContext& context, bool highQuality = false);
    void drawProfileView(qvGLWindow& window, SceneX* scene, const RenderContext& context, Camera* camera,
                         ProfileEditorState& editor);
    void drawLightingPreview(qvGLWindow& window, SceneX* scene, const RenderContext& context, Camera* camera,
                             SceneMember* selectedLight);

    void releaseDrawingCache(); // frees the uploaded meshes

private:
    bool m_sizeFromHost = false;
};

// Frees all meshes and programs, and the two hidden OpenGL contexts.
void deleteSharedGLContexts();
