// The tile rasteriser: finds out which surfaces and lines every pixel shows, and to what share.
//
// The picture is cut into tiles. A tile is rasterised when it is asked for, and shares no data with the others.
#pragma once

#include "render/render_context.h"
#include "render/render_items.h"
#include "render/render_view.h"
#include "scene/object_ports.h"

#include <deque>
#include <memory>

// A triangle, or a line that belongs to it
struct TileElement {
    int object; // in the scene's object list
    ElementKey key;
};

struct Fragment {
    int element = 0;                         // of the tile; below -1: the fill of element -2 - value
    double weight = 0;                       // share of the pixel
    double u = 0, v = 0;                     // weights of the triangle's corners 0 and 1 at the fragment's middle
    double cornerU[4] = {}, cornerV[4] = {}; // the same under the corners of a pixel around it: counter-clockwise
                                             // from the lower left. Only for materials that read them
    const Fragment* next = nullptr;
    const Fragment* behind = nullptr; // what is seen through it; these weights count in the pixel, too
};

// What a light meets in one direction, nearest first
struct DepthHit {
    int element = 0;
    float depth = 0;
    const DepthHit* next = nullptr;
};

class RenderTile
{
public:
    int x0 = 0, y0 = 0, x1 = -1, y1 = -1; // pixels, both ends included; row 0 is the bottom one
    Array<TileElement> elements;          // only those that are seen

    // The first of a pixel's list, or null. Pixels count from the lower left corner of the picture.
    const Fragment* fragments(int x, int y) const { return m_fragments.empty() ? nullptr : m_fragments[indexOf(x, y)]; }
    const DepthHit* depths(int x, int y) const
    {
        return m_depths.empty() ? nullptr : m_depths[indexOf(x, y)];
    } // 2 at most

private:
    friend class TileRasterizer;
    size_t indexOf(int x, int y) const { return size_t(y - y0) * size_t(x1 - x0 + 1) + size_t(x - x0); }

    std::vector<const Fragment*> m_fragments; // by pixel
    std::vector<const DepthHit*> m_depths;
    std::deque<Fragment> m_fragmentPool;
    std::deque<DepthHit> m_depthPool;
};

class LineRenderer
{
public:
    // Looks through the context's camera, or the one given. The depth pass, for a light's shadow, samples each pixel at
    // its lower left corner, and lists where the nearest solid begins and ends. That may be see-through, and more than
    // one object: see listDepths.
    LineRenderer(SceneX& scene, const RenderContext& settings, Camera* camera, bool isDepthPass = false);
    ~LineRenderer();

    int tileCount() const; // of those that hold something
    RenderTile& tile(int i);
    void releaseTile(int i);

private:
    friend class TileRasterizer;
    struct Data;
    std::unique_ptr<Data> m_data;
};
