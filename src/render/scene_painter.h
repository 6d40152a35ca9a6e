// Draws render items with OpenGL, shaded per pixel by the same formula as in the software path.
#pragma once

#include "render/render_context.h"
#include "render/render_items.h"
#include "render/render_view.h"

#include <climits>

class RasterImage;
class SceneX;

struct PaintQuality {
    int samples = 1;    // n × n a pixel
    int layers = 4;     // see-through surfaces behind one another
    bool floats = true; // colours in floats, else in 8 bits
    bool mipmaps = true;
    int mode = RenderContext::Textured; // GLRenderMode
    bool forView = false; // without shadows; SHADOW_CATCHER can be seen, and the tones of CARTOON come from a texture
    int lights = INT_MAX; // only the first so many of the scene's list count; of those, 128 may be on
};

// Both need a current context, and the directions of the lights, unless `forView` their shadow maps too. They leave the
// state of the context as it was and answer 0, or -1 when the driver can't do it.
//
// Adds the picture, premultiplied and times `weight`, to an image of kind ARGBFloat and the view's size, whose top row
// is the first. `part` limits what is drawn. Polls the progress; a stopped render answers 0, too.
int paintItems(SceneX& scene, const std::vector<RenderItem>& items, const RenderView& view, const PaintQuality& quality,
               RasterImage& out, double weight = 1, const PixelArea* part = nullptr);

// Lays the picture over what the current framebuffer shows. (x, y) is the lower left corner there.
int paintItemsOver(SceneX& scene, const std::vector<RenderItem>& items, const RenderView& view,
                   const PaintQuality& quality, int x = 0, int y = 0);
