#include "render/paint_list.h"

#include "render/line_quads.h"
#include "render/mesh_store.h"
#include "render/shadow_map.h"
#include "scene/material.h"
#include "scene/object_ports.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

static void toFloats(float out[4][4], const Matrix4& m)
{
    std::copy_n(&m.m[0][0], 16, &out[0][0]);
}

// ---- Vertices

struct VertexPart {
    GLuint attribute;
    int floats;
    size_t offset;
};
static const VertexPart faceLayout[] = {
    {0, 2, offsetof(PackedVertex, u)}, {1, 3, offsetof(PackedVertex, nx)}, {2, 3, offsetof(PackedVertex, x)}};
static const VertexPart lineLayout[] = {
    {0, 3, offsetof(LineVertex, corner)},     {1, 1, offsetof(LineVertex, along)},
    {2, 2, offsetof(LineVertex, distances)},  {3, 3, offsetof(LineVertex, points[0])},
    {4, 3, offsetof(LineVertex, points[1])},  {5, 3, offsetof(LineVertex, normals[0])},
    {6, 3, offsetof(LineVertex, normals[1])}, {7, 2, offsetof(LineVertex, uvs[0])},
    {8, 2, offsetof(LineVertex, uvs[1])}};

// ---- Setting up

PaintList::PaintList(SceneX& scene, const std::vector<RenderItem>& items, const RenderView& view,
                     const PaintQuality& quality)
    : m_view(view), m_quality(quality), m_lights(collectLights(scene, quality.lights, !quality.forView))
{
    meshStore().startFrame();
    for (const RenderItem& source : items) {
        Item& item = m_items.emplace_back();
        item.source = &source;
        item.toEye = source.world * view.toEye;
    }
    for (Item& item : m_items) {
        place(item);
        if (item.area.isEmpty())
            continue;
        addFaces(item);
        if (quality.mode != RenderContext::Wireframe)
            addLines(item);
    }

    // Depths are told apart best between narrow limits. Lines lie a thousandth nearer to the eye.
    m_farthest += 0.002 * std::abs(m_farthest);
    m_nearest -= 0.002 * std::abs(view.perspective ? m_nearest : m_farthest);
    m_nearest = std::max(m_nearest, view.nearClip);
    m_farthest = std::min(m_farthest, view.farClip);
    if (view.perspective)
        m_nearest = std::max(m_nearest, m_farthest / 10000);

    m_lineBuffer.fill(m_lines);
    for (const auto& [attribute, floats, offset] : lineLayout)
        m_lineArray.read(attribute, floats, m_lineBuffer.name, sizeof(LineVertex), offset);
    m_surfaceBuffer.fill(m_blocks);
    m_lights.lights.resize(LightBlock::maxLights);
    m_lightBuffer.fill(m_lights.lights);
    glBindBufferBase(GL_UNIFORM_BUFFER, LightBinding, m_lightBuffer.name);
    if (!m_lights.maps.empty())
        uploadShadowMaps();
}

static double heightOver(const Plane& plane, const Vec3& p)
{
    return dot(plane.normal(), p) + plane.d;
}

// Leaves the part of a convex polygon to which the plane's normal points.
static void cutAt(const Plane& plane, std::vector<Vec3>& polygon)
{
    std::vector<Vec3> part;
    for (size_t i = 0; i < polygon.size(); i++) {
        const Vec3 &p = polygon[i], &next = polygon[(i + 1) % polygon.size()];
        const double a = heightOver(plane, p), b = heightOver(plane, next);
        if (a >= 0)
            part.push_back(p);
        if ((a >= 0) != (b >= 0))
            part.push_back(p + (next - p) * (a / (a - b)));
    }
    polygon = std::move(part);
}

// How near to the eye an item comes inside a perspective picture. A ground often reaches behind the eye, but is first
// seen far ahead.
static double nearestSeen(const RenderItem& item, const RenderView& view)
{
    const double reach = item.lineWidth * view.pixelScale + 1; // lines reach farther
    const double x = reach * (view.right - view.left) / view.width;
    const double y = reach * (view.top - view.bottom) / view.height;
    const Plane limits[] = {{0, 0, -1, -view.nearClip},
                            {1, 0, view.left - x, 0},
                            {-1, 0, -view.right - x, 0},
                            {0, 1, view.bottom - y, 0},
                            {0, -1, -view.top - y, 0}};
    const std::vector<Vec3> points = eyePoints(item, view);
    std::vector<unsigned> beyond; // for each point, a bit for each limit: few triangles need to be cut
    for (const Vec3& p : points) {
        unsigned bits = 0;
        for (size_t i = 0; i < std::size(limits); i++)
            bits |= unsigned(heightOver(limits[i], p) < 0) << i;
        beyond.push_back(bits);
    }
    std::vector<Vec3> part;
    double nearest = 1e30;
    for (const PackedPolygon& polygon : item.mesh->polygons) {
        const int* corners = item.mesh->indices.at(polygon.firstIndex);
        for (int i = 2; i < polygon.count; i++) {
            const size_t a = size_t(corners[0]), b = size_t(corners[i - 1]), c = size_t(corners[i]);
            if (beyond[a] & beyond[b] & beyond[c])
                continue;
            part = {points[a], points[b], points[c]};
            for (size_t limit = 0; limit < std::size(limits); limit++)
                if ((beyond[a] | beyond[b] | beyond[c]) >> limit & 1)
                    cutAt(limits[limit], part);
            for (const Vec3& p : part)
                nearest = std::min(nearest, -p.z);
        }
    }
    return nearest;
}

// Where the item may be seen. What reaches before the near distance may be anywhere.
void PaintList::place(Item& item)
{
    Vec3 corners[8];
    item.source->bounds.corners(corners);
    Box2 seen;
    double nearest = 1e30;
    for (const Vec3& corner : corners) {
        const Vec3 p = corner * m_view.toEye;
        nearest = std::min(nearest, -p.z);
        m_farthest = std::max(m_farthest, -p.z);
        if (m_view.perspective && -p.z < m_view.nearClip) {
            seen.extend(-1e9, -1e9);
            seen.extend(1e9, 1e9);
        } else {
            const Vec3 pixel = m_view.project(p);
            seen.extend(pixel.x, pixel.y);
        }
    }
    if (m_view.perspective && nearest < m_view.nearClip)
        nearest = nearestSeen(*item.source, m_view);
    m_nearest = std::min(m_nearest, nearest);
    const double reach = item.source->lineWidth * m_view.pixelScale + 1, width = m_view.width, height = m_view.height;
    item.area = {int(std::clamp(seen.xmin - reach, 0.0, width)), int(std::clamp(seen.ymin - reach, 0.0, height)),
                 int(std::clamp(seen.xmax + reach, -1.0, width - 1)),
                 int(std::clamp(seen.ymax + reach, -1.0, height - 1))};
}

const SurfaceLook& PaintList::look(MaterialX& material, Shape shape, bool isFlat)
{
    const auto [entry, isNew] = m_looks.try_emplace({&material, shape, isFlat});
    if (isNew) {
        LookOptions options;
        options.plain = shape == Shape::Edges;
        options.maps = m_quality.mode == RenderContext::Textured;
        options.mipmaps = m_quality.mipmaps;
        options.forView = m_quality.forView;
        options.isLine = shape == Shape::Lines;
        options.isFlat = isFlat;
        entry->second = lookOf(material, m_lights, options);
    }
    return entry->second;
}

void PaintList::addDraw(const Item& item, MaterialX* material, SurfaceKind kind, Shape shape, int first, int count)
{
    Draw draw{&item, kind, shape, first, count, nullptr, {}, m_blocks.size()};
    if (material && kind != SurfaceKind::Matte) {
        const RenderItem& source = *item.source;
        draw.look = &look(*material, shape, item.isFlat);
        draw.program = surfaceProgram(draw.look->defines + (kind == SurfaceKind::SeeThrough ? "#define LAYER\n" : ""));
        SurfaceBlock block = draw.look->block;
        toFloats(block.toWorld, source.world);
        const NormalTransform normals(source.world);
        setFloats(block.normalToWorld[0], normals.x);
        setFloats(block.normalToWorld[1], normals.y);
        setFloats(block.normalToWorld[2], normals.z);
        setFloats(block.eye, m_view.eye());
        block.samples = float(m_quality.samples);
        block.pixelScale = float(m_view.pixelScale);
        block.opacity = float(source.opacity);
        m_blocks.push_back(block);
    }
    m_draws.push_back(draw);
}

// In its own space, along an axis: so lies the ground, which catches shadows and is seen through.
static bool liesInPlane(const PackedObjDB& mesh)
{
    Box3 box;
    for (const PackedVertex& v : mesh.vertices) {
        box.extend({v.x, v.y, v.z});
        if (box.xmin < box.xmax && box.ymin < box.ymax && box.zmin < box.zmax)
            return false;
    }
    return true;
}

void PaintList::addFaces(Item& item)
{
    const RenderItem& source = *item.source;
    item.isFlat = !(source.mesh->flags & PackedObjDB::HasNormals);
    item.isPlane = liesInPlane(*source.mesh);
    const bool isWireframe = m_quality.mode == RenderContext::Wireframe;
    const int parts = isWireframe ? MeshStore::Edges : MeshStore::Triangles;
    const StoredMesh& mesh = meshStore().mesh(source, parts);
    item.vertices = std::make_unique<GLVertexArray>();
    for (const auto& [attribute, floats, offset] : faceLayout)
        item.vertices->read(attribute, floats, mesh.vertices.get(), sizeof(PackedVertex), offset);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, isWireframe ? mesh.edges.get() : mesh.triangles.get());
    bool needsGradients = false;
    for (const StoredMesh::Range& range : isWireframe ? mesh.edgeRanges : mesh.triangleRanges) {
        const RenderSurface& surface = *source.surface(range.group);
        MaterialX* material = surface.material;
        SurfaceKind kind = surface.kind;
        if (isWireframe) {
            material = material ? material : surface.lines;
            kind = material ? SurfaceKind::Opaque : SurfaceKind::None;
        }
        if (kind == SurfaceKind::None)
            continue;
        addDraw(item, material, kind, isWireframe ? Shape::Edges : Shape::Faces, range.first, range.count);
        needsGradients |= m_draws.back().look && m_draws.back().look->needsGradients;
    }
    if (!needsGradients)
        return;
    const GLuint gradients = meshStore().mesh(source, parts | MeshStore::Gradients).gradients.get();
    for (GLuint i = 0; i < 2; i++)
        item.vertices->read(3 + i, 3, gradients, 2 * sizeof(Vec3f), i * sizeof(Vec3f));
}

// Of a triangle in a mesh without normals
static Vec3 normalOf(const RenderItem& item, const int corners[3])
{
    Vec3 points[3];
    for (int i = 0; i < 3; i++) {
        const PackedVertex& v = item.mesh->vertices[corners[i]];
        points[i] = Vec3(v.x, v.y, v.z) * item.world;
    }
    return cross(points[1] - points[0], points[2] - points[0]);
}

void PaintList::addLines(Item& item)
{
    const RenderItem& source = *item.source;
    const PackedObjDB& mesh = *source.mesh;
    const auto groupOf = [&](const LineQuad& quad) { return mesh.polygons[quad.polygon].group; };
    std::vector<LineQuad> quads;
    buildLineQuads(source, m_view, m_quality.samples, quads);
    std::stable_sort(quads.begin(), quads.end(),
                     [&](const LineQuad& a, const LineQuad& b) { return groupOf(a) < groupOf(b); });

    const NormalTransform normals(source.world);
    int first = int(m_lines.size());
    for (size_t i = 0; i < quads.size(); i++) {
        const LineQuad& quad = quads[i];
        const int* polygon = mesh.indices.at(mesh.polygons[quad.polygon].firstIndex);
        const int corners[3] = {polygon[0], polygon[quad.triangle + 1], polygon[quad.triangle + 2]};
        const double side = isSeenFromBehind(source, normals, m_view, corners) ? -1 : 1;
        const Vec3 ownNormal = item.isFlat ? normalOf(source, corners) : Vec3();
        const PackedVertex &a = mesh.vertices[quad.start], &b = mesh.vertices[quad.end];
        LineVertex vertex{};
        for (int end = 0; end < 2; end++) {
            const float t = end ? quad.cutEnd : quad.cutStart;
            const auto at = [=](float from, float to) { return from + t * (to - from); };
            vertex.points[end] = Vec3f(Vec3(at(a.x, b.x), at(a.y, b.y), at(a.z, b.z)) * source.world);
            const Vec3 normal = normals({at(a.nx, b.nx), at(a.ny, b.ny), at(a.nz, b.nz)});
            vertex.normals[end] = Vec3f((item.isFlat ? ownNormal : normal) * side);
            vertex.uvs[end] = {at(a.u, b.u), at(a.v, b.v)};
            vertex.distances[end] = quad.distance[end];
        }
        for (int corner : {0, 1, 2, 0, 2, 3}) { // as the software path divides the quad
            vertex.corner = quad.corners[corner];
            vertex.along = quad.along[corner / 2];
            m_lines.push_back(vertex);
        }
        if (i + 1 < quads.size() && groupOf(quads[i + 1]) == groupOf(quad))
            continue;
        const RenderSurface& surface = *source.surface(groupOf(quad));
        addDraw(item, surface.lines, surface.clearLines ? SurfaceKind::SeeThrough : SurfaceKind::Opaque, Shape::Lines,
                first, int(m_lines.size()) - first);
        first = int(m_lines.size());
    }
}

void PaintList::uploadShadowMaps() const
{
    int width = 0, height = 0;
    for (const ShadowMap* map : m_lights.maps) {
        width = std::max(width, map->width);
        height = std::max(height, map->height);
    }
    const auto upload = [&](const GLTexture& texture, int unit, GLenum channels, int side, auto dataOf) {
        const auto cells = [=](int count) { return (count + side - 1) / side; };
        texture.bind(unit, GL_TEXTURE_2D_ARRAY);
        glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, channels == GL_RED ? GL_R32F : GL_RG32F, cells(width), cells(height),
                     GLsizei(m_lights.maps.size()), 0, channels, GL_FLOAT, nullptr);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        GLint layer = 0;
        for (const ShadowMap* map : m_lights.maps)
            glTexSubImage3D(GL_TEXTURE_2D_ARRAY, 0, 0, 0, layer++, cells(map->width), cells(map->height), 1, channels,
                            GL_FLOAT, dataOf(*map));
    };
    upload(m_shadowDepths, ShadowDepths, GL_RED, 1, [](const ShadowMap& map) { return map.depths().data(); });
    upload(m_shadowBlocks, ShadowBlocks, GL_RG, ShadowMap::blockSide,
           [](const ShadowMap& map) { return map.blocks().data(); });
}

// ---- Tiles

PixelArea PaintList::area() const
{
    PixelArea all{1 << 30, 1 << 30, -1, -1};
    for (const Item& item : m_items)
        if (!item.area.isEmpty())
            all = {std::min(all.x0, item.area.x0), std::min(all.y0, item.area.y0), std::max(all.x1, item.area.x1),
                   std::max(all.y1, item.area.y1)};
    return all;
}

// From eye coordinates to those of OpenGL
static Matrix4 projection(const RenderView& view, const PixelArea& part, double nearest, double farthest)
{
    const auto place = [](double low, double high, double share) { return low + (high - low) * share; };
    const double left = place(view.left, view.right, part.x0 / view.width);
    const double right = place(view.left, view.right, (part.x1 + 1) / view.width);
    const double bottom = place(view.bottom, view.top, part.y0 / view.height);
    const double top = place(view.bottom, view.top, (part.y1 + 1) / view.height);
    const double depth = farthest - nearest, x = (right + left) / (right - left), y = (top + bottom) / (top - bottom);
    Matrix4 out;
    out.m[0][0] = 2 / (right - left);
    out.m[1][1] = 2 / (top - bottom);
    if (view.perspective) {
        out.m[2][0] = x;
        out.m[2][1] = y;
        out.m[2][2] = -(farthest + nearest) / depth;
        out.m[2][3] = -1;
        out.m[3][2] = -2 * farthest * nearest / depth;
        out.m[3][3] = 0;
    } else {
        out.m[2][2] = -2 / depth;
        out.m[3][0] = -x;
        out.m[3][1] = -y;
        out.m[3][2] = -(farthest + nearest) / depth;
    }
    return out;
}

bool PaintList::enterTile(const PixelArea& tile)
{
    if (!(m_nearest < m_farthest))
        return false;
    const Matrix4 toClip = projection(m_view, tile, m_nearest, m_farthest);
    toFloats(m_eyeToClip, toClip);
    bool found = false;
    for (Item& item : m_items) {
        item.isSeen = !item.area.cut(tile).isEmpty();
        if (item.isSeen)
            toFloats(item.toClip, item.toEye * toClip);
        found |= item.isSeen;
    }
    return found;
}

bool PaintList::has(SurfaceKind kind) const
{
    return std::any_of(m_draws.begin(), m_draws.end(),
                       [=](const Draw& draw) { return draw.kind == kind && draw.item->isSeen; });
}

int PaintList::mostLayers() const
{
    int count = 0;
    for (const Draw& draw : m_draws)
        if (draw.kind == SurfaceKind::SeeThrough && draw.item->isSeen) {
            if (draw.shape != Shape::Faces || !draw.item->isPlane)
                return INT_MAX;
            count++;
        }
    return count;
}

// ---- Drawing

void PaintList::draw(const Draw& draw, const SurfaceProgram& program) const
{
    const Item& item = *draw.item;
    const bool isLine = draw.shape == Shape::Lines;
    glUseProgram(program.name);
    glUniformMatrix4fv(program.toClip, 1, GL_FALSE, isLine ? &m_eyeToClip[0][0] : &item.toClip[0][0]);
    glBindVertexArray(isLine ? m_lineArray.name : item.vertices->name);
    if (isLine) {
        glDisable(GL_CULL_FACE);
        glDisable(GL_POLYGON_OFFSET_FILL);
        glDrawArrays(GL_TRIANGLES, draw.first, draw.count);
        return;
    }
    // The order of the corners only tells the front in a mesh that isn't mirrored, or has nothing else to go by.
    const Matrix4& m = item.toEye;
    const bool isMirrored = m.volume() < 0;
    glFrontFace(isMirrored && !item.isFlat ? GL_CW : GL_CCW);
    (item.source->bothSides ? glDisable : glEnable)(GL_CULL_FACE);
    (item.source->lineWidth > 0 ? glEnable : glDisable)(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(float(item.source->faceRetreat() * m_view.pixelScale * m_quality.samples), 0);
    glDrawElements(draw.shape == Shape::Edges ? GL_LINES : GL_TRIANGLES, draw.count, GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(size_t(draw.first) * sizeof(GLuint)));
}

void PaintList::drawDepths(std::initializer_list<SurfaceKind> kinds, bool isLayer) const
{
    glDrawBuffer(GL_NONE); // with a mask alone, drivers still read and write the colours
    glDepthMask(GL_TRUE);
    glDepthFunc(GL_LESS);
    const std::string forFaces = isLayer ? "#define DEPTH\n#define LAYER\n" : "#define DEPTH\n";
    const std::string forLines = forFaces + "#define LINES\n" + (has(SurfaceKind::LineHider) ? "#define HIDERS\n" : "");
    for (const Draw& each : m_draws)
        if (each.item->isSeen && std::find(kinds.begin(), kinds.end(), each.kind) != kinds.end())
            draw(each, surfaceProgram(each.shape == Shape::Lines ? forLines : forFaces));
}

void PaintList::drawColors(SurfaceKind kind) const
{
    glDrawBuffer(GL_COLOR_ATTACHMENT0);
    glDepthMask(GL_FALSE);
    glDepthFunc(GL_EQUAL);
    for (const Draw& each : m_draws) {
        if (!each.item->isSeen || each.kind != kind)
            continue;
        for (int i = 0; i <= ToneTexture; i++)
            if (const GLuint texture = each.look->textures[i]) {
                glActiveTexture(GLenum(GL_TEXTURE0 + i));
                glBindTexture(GL_TEXTURE_2D, texture);
            }
        glBindBufferRange(GL_UNIFORM_BUFFER, SurfaceBinding, m_surfaceBuffer.name,
                          GLintptr(each.block * sizeof(SurfaceBlock)), sizeof(SurfaceBlock));
        draw(each, each.program);
    }
}
