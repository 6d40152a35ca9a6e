#include "render/line_renderer.h"

#include "render/line_quads.h"
#include "render/triangle_cover.h"
#include "scene/camera.h"
#include "scene/material.h"
#include "scene/object.h"

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr int tileSide = 32;

namespace
{

// A triangle or a line, as it is drawn
struct Primitive {
    int item, polygon, triangle;
    int line = -1; // of the item's quads
    bool back = false;
    SurfaceKind kind = SurfaceKind::Opaque; // of a line: Opaque or SeeThrough
};

struct ItemData {
    std::vector<CoverPoint> points; // the mesh's vertices
    std::vector<LineQuad> lines;
};

struct TileBin {
    int column, row;
    std::vector<int> primitives;
};

}

struct LineRenderer::Data {
    RenderView view;
    int samples = 1;
    bool isDepthPass = false;
    std::vector<RenderItem> items;
    std::vector<ItemData> itemData;
    std::vector<Primitive> primitives;
    std::vector<TileBin> bins;
    std::vector<std::unique_ptr<RenderTile>> tiles; // by bin; null while it isn't in use

    void triangleVertices(const Primitive& primitive, int out[3]) const
    {
        const PackedObjDB& mesh = *items[size_t(primitive.item)].mesh;
        const int* first = mesh.indices.at(mesh.polygons[primitive.polygon].firstIndex);
        out[0] = first[0];
        out[1] = first[primitive.triangle + 1];
        out[2] = first[primitive.triangle + 2];
    }
    TriangleCover coverOf(const Primitive& triangle) const
    {
        const RenderItem& item = items[size_t(triangle.item)];
        const std::vector<CoverPoint>& points = itemData[size_t(triangle.item)].points;
        int corners[3];
        triangleVertices(triangle, corners);
        return TriangleCover(view, points[size_t(corners[0])], points[size_t(corners[1])], points[size_t(corners[2])],
                             isDepthPass ? 0 : item.faceRetreat() * view.pixelScale);
    }
    const LineQuad& lineOf(const Primitive& line) const { return itemData[size_t(line.item)].lines[size_t(line.line)]; }

    void addItem(int index);
    void addTriangles(int index);
    void addLines(int index);
    void sortIntoTiles(const RenderContext& settings);
};

// ---- The picture

void LineRenderer::Data::addTriangles(int index)
{
    const RenderItem& item = items[size_t(index)];
    const NormalTransform normals(item.world);
    for (int i = 0; i < item.mesh->polygonCount(); i++) {
        const PackedPolygon& polygon = item.mesh->polygons[i];
        const RenderSurface& surface = *item.surface(polygon.group);
        if (polygon.kind != MeshFace || surface.kind == SurfaceKind::None ||
            (isDepthPass && surface.kind == SurfaceKind::LineHider))
            continue;
        for (int k = 0; k + 2 < polygon.count; k++) {
            Primitive triangle{index, i, k};
            triangle.kind = surface.kind;
            int corners[3];
            triangleVertices(triangle, corners);
            triangle.back = isSeenFromBehind(item, normals, view, corners);
            if (!triangle.back || item.bothSides || isDepthPass)
                primitives.push_back(triangle);
        }
    }
}

void LineRenderer::Data::addLines(int index)
{
    const RenderItem& item = items[size_t(index)];
    std::vector<LineQuad>& lines = itemData[size_t(index)].lines;
    buildLineQuads(item, view, samples, lines);
    const NormalTransform normals(item.world);
    for (size_t i = 0; i < lines.size(); i++) {
        const RenderSurface& surface = *item.surface(item.mesh->polygons[lines[i].polygon].group);
        if (isDepthPass && surface.material)
            continue; // the faces cast the shadow; their lines would lie in it
        Primitive line{index, lines[i].polygon, lines[i].triangle, int(i)};
        line.kind = surface.clearLines ? SurfaceKind::SeeThrough : SurfaceKind::Opaque;
        int corners[3];
        triangleVertices(line, corners);
        line.back = isSeenFromBehind(item, normals, view, corners);
        primitives.push_back(line);
    }
}

void LineRenderer::Data::addItem(int index)
{
    const RenderItem& item = items[size_t(index)];
    if (!isDepthPass)
        item.object->elementInterp(item.quality); // for interpolateElements
    std::vector<CoverPoint>& points = itemData[size_t(index)].points;
    for (const Vec3& p : eyePoints(item, view))
        points.push_back(CoverPoint(view, p));
    addTriangles(index);
    addLines(index);
}

// The tiles that a primitive may touch
static PixelArea tilesAround(const CoverBounds& bounds, const PixelArea& picture)
{
    const auto tile = [](double pixel, int low, int high) {
        return int(std::clamp(pixel, double(low), double(high))) / tileSide;
    };
    if (!(bounds.xmax >= picture.x0 && bounds.xmin < picture.x1 + 1 && bounds.ymax >= picture.y0 &&
          bounds.ymin < picture.y1 + 1))
        return {};
    return {tile(bounds.xmin, picture.x0, picture.x1), tile(bounds.ymin, picture.y0, picture.y1),
            tile(bounds.xmax, picture.x0, picture.x1), tile(bounds.ymax, picture.y0, picture.y1)};
}

void LineRenderer::Data::sortIntoTiles(const RenderContext& settings)
{
    PixelArea picture{0, 0, int(view.width) - 1, int(view.height) - 1};
    const int columns = picture.x1 / tileSide + 1, rows = picture.y1 / tileSide + 1;
    if (settings.restrictToRect)
        picture = picture.cut(settings.outputRect);
    if (picture.isEmpty())
        return;
    std::vector<std::vector<int>> lists(size_t(columns) * size_t(rows));
    for (size_t i = 0; i < primitives.size(); i++) {
        const Primitive& primitive = primitives[i];
        CoverBounds bounds;
        if (primitive.line >= 0) {
            for (const Vec3f& corner : lineOf(primitive).corners)
                bounds.add(view, CoverPoint(view, Vec3(corner)));
        } else {
            int corners[3];
            triangleVertices(primitive, corners);
            for (int corner : corners)
                bounds.add(view, itemData[size_t(primitive.item)].points[size_t(corner)]);
        }
        bounds.finish();
        const PixelArea tiles = tilesAround(bounds, picture);
        for (int row = tiles.y0; row <= tiles.y1; row++)
            for (int column = tiles.x0; column <= tiles.x1; column++)
                lists[size_t(row) * size_t(columns) + size_t(column)].push_back(int(i));
    }
    for (size_t i = 0; i < lists.size(); i++)
        if (!lists[i].empty())
            bins.push_back({int(i) % columns, int(i) / columns, std::move(lists[i])});
    tiles.resize(bins.size());
}

LineRenderer::LineRenderer(SceneX& scene, const RenderContext& settings, Camera* camera, bool isDepthPass)
    : m_data(std::make_unique<Data>())
{
    if (!camera)
        camera = renderCamera(scene, settings);
    if (!camera || settings.outputWidth < 1 || settings.outputHeight < 1)
        return;
    Data& data = *m_data;
    data.isDepthPass = isDepthPass;
    data.samples = isDepthPass ? 1 : std::clamp(settings.aaLevel, 1, 8);
    data.view = isDepthPass ? viewOfLight(*camera, int(settings.outputWidth), int(settings.outputHeight))
                            : viewOfPicture(*camera, settings);
    collectRenderItems(scene, settings, false, data.items);
    data.itemData.resize(data.items.size());
    for (size_t i = 0; i < data.items.size(); i++)
        data.addItem(int(i));
    data.sortIntoTiles(settings);
}

LineRenderer::~LineRenderer() = default;

int LineRenderer::tileCount() const
{
    return int(m_data->bins.size());
}

void LineRenderer::releaseTile(int i)
{
    m_data->tiles[size_t(i)].reset();
}

// ---- One tile

class TileRasterizer
{
public:
    TileRasterizer(const LineRenderer::Data& data, const TileBin& bin, RenderTile& tile);
    void listFragments();
    void listDepths();

private:
    // A primitive, and the plane of its triangle
    struct Shape {
        const Primitive* primitive;
        TriangleCover plane;
        int element = -1; // of the tile, once some sample sees it
    };
    // What one sample of the picture meets. Nearer things have a greater key.
    struct Hit {
        float key = -INFINITY;
        int shape = -1;
    };
    struct Layer {
        Hit hit;
        int next;
    };
    struct Ray { // a sample on its way from layer to layer
        int sample;
        int layer;       // -1: what comes next ends the way
        int column, row; // of its pixel's samples
    };

    template <class Visit>
    void cover(const Shape& shape, Visit visit) const;
    template <class Visit>
    void drawAll(std::initializer_list<SurfaceKind> kinds, Visit visit); // visit(sample, hit) for what isn't hidden
    const Fragment* makeList(Ray* rays, int count);
    Fragment makeFragment(Shape& shape, const Ray* rays, int count);
    int elementOf(Shape& shape);
    int shapeAt(const Ray& ray) const; // -1 for nothing

    const LineRenderer::Data& m_data;
    RenderTile& m_tile;
    const SampleGrid m_grid;
    Vec2 m_pixel; // the lower left corner of the one that is being listed
    std::vector<Shape> m_shapes;
    std::vector<Hit> m_nearest;    // by sample; in the colour pass the nearest that nothing shows through
    std::vector<float> m_hiders;   // lines of a smaller key are hidden; empty without any
    std::vector<int> m_firstLayer; // empty without any
    std::vector<Layer> m_layers;   // in front of the nearest, from front to back
};

TileRasterizer::TileRasterizer(const LineRenderer::Data& data, const TileBin& bin, RenderTile& tile)
    : m_data(data), m_tile(tile), m_grid{bin.column * tileSide,
                                         bin.row * tileSide,
                                         std::min(tileSide, int(data.view.width) - bin.column * tileSide),
                                         std::min(tileSide, int(data.view.height) - bin.row * tileSide),
                                         data.samples,
                                         data.isDepthPass ? 0 : 0.5},
      m_nearest(size_t(m_grid.count()))
{
    tile.x0 = m_grid.x;
    tile.y0 = m_grid.y;
    tile.x1 = m_grid.x + m_grid.width - 1;
    tile.y1 = m_grid.y + m_grid.height - 1;
    m_shapes.reserve(bin.primitives.size());
    for (int i : bin.primitives)
        m_shapes.push_back({&data.primitives[size_t(i)], data.coverOf(data.primitives[size_t(i)])});
}

// Calls visit(sample, key) for all samples that a shape covers.
template <class Visit>
void TileRasterizer::cover(const Shape& shape, Visit visit) const
{
    if (shape.primitive->line < 0) {
        shape.plane.visit(m_grid, m_data.view, visit);
        return;
    }
    CoverPoint corners[4];
    for (int i = 0; i < 4; i++)
        corners[i] = CoverPoint(m_data.view, Vec3(m_data.lineOf(*shape.primitive).corners[i]));
    TriangleCover(m_data.view, corners[0], corners[1], corners[2]).visit(m_grid, m_data.view, visit);
    TriangleCover(m_data.view, corners[0], corners[2], corners[3]).visit(m_grid, m_data.view, visit);
}

int TileRasterizer::elementOf(Shape& shape)
{
    if (shape.element < 0) {
        ElementKey key;
        key.polygon = shape.primitive->polygon;
        key.triangle = shape.primitive->triangle;
        key.back = shape.primitive->back;
        shape.element = m_tile.elements.append({m_data.items[size_t(shape.primitive->item)].objectIndex, key});
    }
    return shape.element;
}

// The shadow of an object that fades covers so many of the cells. These are evenly spread, also among every third or
// eighth cell, which are all that a sample of the OpenGL drawing reads of a soft shadow.
static bool castsShadowAt(int x, int y, double opacity)
{
    const double place = x * 0.147635 + y * 0.348588; // the best of many that were tried
    return place - std::floor(place) < opacity;
}

// To the light, objects that overlap are one solid: letters and the plate in which they lie don't darken each other.
// It ends at its back, or else at the next surface within it, so that the shadow of raised letters begins at their
// foot. Lines don't darken each other: wide ones rise above the front on which they lie.
void TileRasterizer::listDepths()
{
    struct Solid {      // as the light meets it at one place
        Hit start, end; // the same for an open mesh, or lines alone
        Hit inner;      // the next surface within it
    };
    const RenderView& view = m_data.view;
    const auto join = [&](Solid& solid, const Solid& deeper) { // false when they don't overlap
        // Two cells, as a difference of keys
        const double flat = 2 * (view.right - view.left) / view.width * (view.perspective ? solid.start.key : 1);
        const bool isInPlane = solid.start.key - deeper.start.key <= flat;
        if (!isInPlane && !(deeper.start.key > solid.end.key + flat))
            return false;
        const Hit& inner = isInPlane ? deeper.inner : deeper.start;
        if (inner.key > solid.inner.key)
            solid.inner = inner;
        if (deeper.end.key < std::min(deeper.start.key, solid.end.key))
            solid.end = deeper.end;
        return true;
    };
    const auto isLine = [&](const Solid& solid) { return m_shapes[size_t(solid.end.shape)].primitive->line >= 0; };

    const size_t count = m_nearest.size();
    std::vector<Solid> nearest(count), next(count); // what is behind these hardly ever counts
    std::vector<Solid> own(count);                  // of one object
    for (size_t i = 0; i < m_shapes.size();) {
        const int item = m_shapes[i].primitive->item;
        const double opacity = m_data.items[size_t(item)].opacity;
        for (; i < m_shapes.size() && m_shapes[i].primitive->item == item; i++)
            cover(m_shapes[i], [&](int sample, float key) {
                if (opacity < 1 &&
                    !castsShadowAt(m_grid.x + sample % m_grid.width, m_grid.y + sample / m_grid.width, opacity))
                    return;
                Hit hit{key, int(i)};
                Solid& solid = own[size_t(sample)];
                if (hit.key > solid.start.key)
                    std::swap(hit, solid.start);
                // Lines come after the faces: so neither a line counts as a back, nor the face on which it lies.
                if (hit.key > solid.end.key && m_shapes[i].primitive->line < 0)
                    solid.end = hit;
            });
        for (size_t k = 0; k < count; k++) {
            if (own[k].start.shape < 0)
                continue;
            Solid solid = std::exchange(own[k], {});
            if (solid.end.shape < 0)
                solid.end = solid.start;
            if (solid.start.key > nearest[k].start.key)
                std::swap(solid, nearest[k]);
            if (!join(nearest[k], solid)) {
                if (solid.start.key > next[k].start.key && !(isLine(solid) && isLine(nearest[k])))
                    std::swap(solid, next[k]);
                join(next[k], solid);
            } else if (join(nearest[k], next[k])) {
                next[k] = {};
            }
        }
    }

    const auto add = [&](const Hit& hit, const DepthHit* behind) -> const DepthHit* {
        if (hit.shape < 0)
            return nullptr;
        const float distance = view.perspective ? 1 / hit.key : -hit.key;
        m_tile.m_depthPool.push_back({elementOf(m_shapes[size_t(hit.shape)]), distance, behind});
        return &m_tile.m_depthPool.back();
    };
    for (size_t k = 0; k < count; k++) {
        auto& [start, back, inner] = nearest[k];
        Hit end = back.key < start.key ? back : next[k].start;
        if (inner.shape >= 0) { // close to the surface within: else a letter darkens the round bevel of its neighbour
            end = inner;
            start.key = inner.key + (start.key - inner.key) / 5;
        }
        m_tile.m_depths.push_back(add(start, add(end, nullptr)));
    }
}

template <class Visit>
void TileRasterizer::drawAll(std::initializer_list<SurfaceKind> kinds, Visit visit)
{
    for (size_t i = 0; i < m_shapes.size(); i++) {
        const Primitive& primitive = *m_shapes[i].primitive;
        if (std::find(kinds.begin(), kinds.end(), primitive.kind) == kinds.end())
            continue;
        const float* hiders = primitive.line < 0 || m_hiders.empty() ? nullptr : m_hiders.data();
        cover(m_shapes[i], [&](int sample, float key) {
            if (key > m_nearest[size_t(sample)].key && !(hiders && key < hiders[sample]))
                visit(size_t(sample), Hit{key, int(i)});
        });
    }
}

// A surface is shaded once for all samples of a pixel that show it, at their middle.
Fragment TileRasterizer::makeFragment(Shape& shape, const Ray* rays, int count)
{
    int columns = 0, rows = 0;
    for (int k = 0; k < count; k++) {
        columns += rays[k].column;
        rows += rays[k].row;
    }
    const auto middle = [&](int sum) { return (double(sum) / count + m_grid.offset) / m_grid.samples; };
    Vec2 place = m_pixel + Vec2{middle(columns), middle(rows)};

    const Primitive& primitive = *shape.primitive;
    const RenderItem& item = m_data.items[size_t(primitive.item)];
    Vec2 weights;
    if (primitive.line < 0) {
        shape.plane.weightsAt(place, weights);
    } else {
        // The nearest point of the edge
        const LineQuad& line = m_data.lineOf(primitive);
        int corners[3];
        m_data.triangleVertices(primitive, corners);
        const auto weightsOf = [&](int vertex) {
            return Vec2{double(vertex == corners[0]), double(vertex == corners[1])};
        };
        const auto& points = m_data.itemData[size_t(primitive.item)].points;
        const double t = line.placeOnEdge(line.alongAt(m_data.view, place));
        weights = weightsOf(line.start) * (1 - t) + weightsOf(line.end) * t;
        place = mixPoints(points[size_t(line.start)], points[size_t(line.end)], t);
    }

    const RenderSurface& surface = *item.surface(item.mesh->polygons[primitive.polygon].group);
    const bool isFill = primitive.line < 0 && surface.lines;
    Fragment fragment;
    fragment.element = isFill ? -2 - elementOf(shape) : elementOf(shape);
    fragment.weight = double(count) / (m_grid.samples * m_grid.samples);
    fragment.u = weights.x;
    fragment.v = weights.y;
    ElementKey read;
    (primitive.line < 0 ? surface.material : surface.lines)->vertexDataNeeds(read);
    if (!(read.needs & (MaterialX::NeedsTexture | MaterialX::NeedsCorners)))
        return fragment;
    static constexpr Vec2 pixelCorners[4] = {{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}};
    for (int corner = 0; corner < 4; corner++) {
        Vec2 there = weights;
        if (primitive.line < 0) // a line shows its edge alone, and nothing from around it
            shape.plane.weightsAt(place + pixelCorners[corner], there);
        fragment.cornerU[corner] = there.x;
        fragment.cornerV[corner] = there.y;
    }
    return fragment;
}

int TileRasterizer::shapeAt(const Ray& ray) const
{
    return ray.layer >= 0 ? m_layers[size_t(ray.layer)].hit.shape : m_nearest[size_t(ray.sample)].shape;
}

// Samples that show the same surface first share a fragment; what is behind it is listed for them alone.
const Fragment* TileRasterizer::makeList(Ray* rays, int count)
{
    const Fragment* first = nullptr;
    for (int same; count > 0; rays += same, count -= same) {
        const int shape = shapeAt(rays[0]);
        const auto isSame = [&](const Ray& ray) { return shapeAt(ray) == shape; };
        same = int(std::partition(rays + 1, rays + count, isSame) - rays);
        if (shape < 0)
            continue;
        Fragment fragment = makeFragment(m_shapes[size_t(shape)], rays, same);
        if (rays[0].layer >= 0) { // so it is for all of them
            for (int i = 0; i < same; i++)
                rays[i].layer = m_layers[size_t(rays[i].layer)].next;
            fragment.behind = makeList(rays, same);
        }
        fragment.next = first;
        m_tile.m_fragmentPool.push_back(fragment);
        first = &m_tile.m_fragmentPool.back();
    }
    return first;
}

void TileRasterizer::listFragments()
{
    drawAll({SurfaceKind::LineHider}, [&](size_t sample, const Hit& hit) {
        m_hiders.resize(m_nearest.size(), -INFINITY);
        m_hiders[sample] = std::max(m_hiders[sample], hit.key);
    });
    drawAll({SurfaceKind::Opaque, SurfaceKind::Matte}, [&](size_t sample, const Hit& hit) { m_nearest[sample] = hit; });
    drawAll({SurfaceKind::SeeThrough}, [&](size_t sample, const Hit& hit) {
        m_firstLayer.resize(m_nearest.size(), -1);
        int before = -1, next = m_firstLayer[sample];
        while (next >= 0 && m_layers[size_t(next)].hit.key >= hit.key) {
            before = next;
            next = m_layers[size_t(next)].next;
        }
        m_layers.push_back({hit, next});
        (before < 0 ? m_firstLayer[sample] : m_layers[size_t(before)].next) = int(m_layers.size()) - 1;
    });

    const int n = m_grid.samples;
    std::vector<Ray> rays(size_t(n * n));
    for (int y = 0; y < m_grid.height; y++)
        for (int x = 0; x < m_grid.width; x++) {
            m_pixel = {double(m_grid.x + x), double(m_grid.y + y)};
            for (int row = 0, i = 0; row < n; row++)
                for (int column = 0; column < n; column++) {
                    const int sample = (y * n + row) * m_grid.columns() + x * n + column;
                    const int layer = m_firstLayer.empty() ? -1 : m_firstLayer[size_t(sample)];
                    rays[size_t(i++)] = {sample, layer, column, row};
                }
            m_tile.m_fragments.push_back(makeList(rays.data(), n * n));
        }
}

RenderTile& LineRenderer::tile(int i)
{
    std::unique_ptr<RenderTile>& tile = m_data->tiles[size_t(i)];
    if (!tile) {
        tile = std::make_unique<RenderTile>();
        TileRasterizer rasterizer(*m_data, m_data->bins[size_t(i)], *tile);
        if (m_data->isDepthPass)
            rasterizer.listDepths();
        else
            rasterizer.listFragments();
    }
    return *tile;
}
