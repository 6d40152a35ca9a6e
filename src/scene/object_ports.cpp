#include "scene/object_ports.h"

#include "scene/material.h"
#include "scene/object.h"

#include <algorithm>
#include <cmath>
#include <vector>

// ---- Settings

bool WorldCoordinateSettings::differs(const Settings& held) const
{
    const Matrix4& other = static_cast<const WorldCoordinateSettings&>(held).matrix;
    return !std::equal(&matrix.m[0][0], &matrix.m[0][0] + 16, &other.m[0][0]);
}

std::unique_ptr<Settings> WorldCoordinateSettings::clone() const
{
    return std::make_unique<WorldCoordinateSettings>(*this);
}

static bool farApart(const Vec3& a, const Vec3& b)
{
    return std::abs(a.x - b.x) >= 1e-6 || std::abs(a.y - b.y) >= 1e-6 || std::abs(a.z - b.z) >= 1e-6;
}

bool DisplayGeometrySettings::differs(const Settings& settings) const
{
    const auto& held = static_cast<const DisplayGeometrySettings&>(settings);
    if (requests & Once || requests != held.requests)
        return true;
    if (requests & (CartoonCoordinates | SortedPolygons) && rotationDistanceSquared(matrix, held.matrix) != 0)
        return true;
    return (requests & CartoonCoordinates && farApart(viewDirection, held.viewDirection)) ||
           (requests & CutFaces && farApart(cellSize, held.cellSize)) ||
           (requests & SortedPolygons && farApart(eye, held.eye));
}

std::unique_ptr<Settings> DisplayGeometrySettings::clone() const
{
    return std::make_unique<DisplayGeometrySettings>(*this);
}

// ---- Edges

const Array<MeshEdge>& DisplayGeometry::groupEdges(int group) const
{
    static const Array<MeshEdge> none;
    const auto found = edges.find(group);
    return found == edges.end() ? none : found->second;
}

void DisplayGeometry::buildEdges()
{
    std::map<int, Array<int>> groups;
    for (int i = 0; i < polygons.count(); i++)
        if (polygons[i].group != -1)
            groups[polygons[i].group].append(i);
    edges.clear();
    for (const auto& [group, members] : groups)
        edges[group] = boundaryEdges(*this, members);
}

// ---- Gradients and normals

NormalTransform::NormalTransform(const Matrix4& world)
{
    const Vec3 a = world.axis(0), b = world.axis(1), c = world.axis(2);
    const double volume = world.volume(), scale = volume != 0 ? 1 / volume : 1; // 0: a flattened object
    x = cross(b, c) * scale;
    y = cross(c, a) * scale;
    z = cross(a, b) * scale;
}

int solveTextureGradients(const Vec3 position[3], const Vec2 uv[3], Vec3& gradientU, Vec3& gradientV)
{
    const Vec3 e1 = position[1] - position[0], e2 = position[2] - position[0], n = cross(e1, e2);
    if (!(length(n) > 0))
        return -1;
    // The directions in the plane that belong to e1 and e2: g · e1 = 1 and g · e2 = 0, and the other way round.
    const Vec3 g1 = cross(e2, n) * (1 / dot(n, n)), g2 = cross(n, e1) * (1 / dot(n, n));
    gradientU = g1 * (uv[1].x - uv[0].x) + g2 * (uv[2].x - uv[0].x);
    gradientV = g1 * (uv[1].y - uv[0].y) + g2 * (uv[2].y - uv[0].y);
    return 0;
}

// ---- Ports

bool BoundsPort::compute(Settings*)
{
    const auto* mesh = geometryInput.pull<PackedObjDB>();
    if (!mesh)
        return false;
    m_box = Box3();
    for (const PackedVertex& v : mesh->vertices)
        m_box.extend({v.x, v.y, v.z});
    if (!mesh->vertices.count())
        m_box = {0, 0, 0, 0, 0, 0};
    return true;
}

void DisplayGeometryPort::releaseData()
{
    m_geometry.clear();
    m_geometry.edges.clear();
    m_geometry.silhouette.clear();
}

bool DisplayGeometryPort::compute(Settings* settings)
{
    auto* wanted = static_cast<DisplayGeometrySettings*>(settings);
    if (!wanted)
        return false;
    const int requests = wanted->requests & ~DisplayGeometrySettings::Once;
    const Array<Vec3f>* facing = wanted->facing;
    wanted->requests = requests & ~DisplayGeometrySettings::Silhouette; // its input is good for this time only
    wanted->facing = nullptr;
    const auto* mesh = geometryInput.pull<PackedObjDB>();
    if (!mesh)
        return false;
    releaseData();
    if (!requests)
        return true;

    Object& object = static_cast<Object&>(*owner());
    const auto hasStyle = [&](int group, std::initializer_list<int> styles) {
        const MaterialX* material = object.material(group, true);
        return material && std::find(styles.begin(), styles.end(), material->style) != styles.end();
    };
    if (requests & DisplayGeometrySettings::CutFaces) {
        const double cell[3] = {wanted->cellSize.x, wanted->cellSize.y, wanted->cellSize.z};
        m_geometry.copyClipped(*mesh, cell, [&](int group) {
            return hasStyle(group, {MaterialX::WIREFRAME, MaterialX::HIDDENLINE});
        });
    } else {
        m_geometry.vertices = mesh->vertices;
        m_geometry.indices = mesh->indices;
        m_geometry.polygons = mesh->polygons;
    }
    m_geometry.flags = mesh->flags;
    if (requests & DisplayGeometrySettings::GroupEdges)
        m_geometry.buildEdges();
    if (requests & DisplayGeometrySettings::Silhouette && facing)
        m_geometry.silhouette = silhouetteEdges(*mesh, *facing);
    if (requests & DisplayGeometrySettings::CartoonCoordinates)
        m_geometry.setCartoonCoordinates([&](int group) { return hasStyle(group, {MaterialX::CARTOON}); },
                                         wanted->viewDirection, wanted->matrix);
    if (requests & DisplayGeometrySettings::SortedPolygons)
        m_geometry.sortPolygonsByDistance(wanted->eye, wanted->matrix);
    return true;
}

bool WorldVertexPort::compute(Settings* settings)
{
    const auto* mesh = geometryInput.pull<PackedObjDB>();
    if (!mesh || !settings)
        return false;
    const Matrix4& world = static_cast<WorldCoordinateSettings*>(settings)->matrix;
    m_points.setCount(mesh->vertexCount());
    for (int i = 0; i < m_points.count(); i++) {
        const PackedVertex& v = mesh->vertices[i];
        m_points[i] = Vec3f(Vec3(v.x, v.y, v.z) * world);
    }
    return true;
}

bool WorldNormalPort::compute(Settings* settings)
{
    const auto* mesh = geometryInput.pull<PackedObjDB>();
    if (!mesh || !settings)
        return false;
    const NormalTransform toWorld(static_cast<WorldCoordinateSettings*>(settings)->matrix);
    m_normals.setCount(mesh->normalCount());
    for (int i = 0; i < m_normals.count(); i++) {
        const PackedVertex& v = mesh->vertices[i];
        m_normals[i] = Vec3f(toWorld({v.nx, v.ny, v.nz}));
    }
    return true;
}

void GradientsPort::releaseData()
{
    m_gradients.u.release();
    m_gradients.v.release();
}

bool GradientsPort::compute(Settings*)
{
    const auto* mesh = geometryInput.pull<PackedObjDB>();
    if (!mesh)
        return false;
    std::vector<Vec3> u(mesh->texCoordCount()), v(u.size());
    for (const PackedPolygon& polygon : mesh->polygons)
        for (int k = 2; k < polygon.count && !u.empty(); k++) {
            const int* first = mesh->indices.at(polygon.firstIndex);
            const int corners[3] = {first[0], first[k - 1], first[k]};
            Vec3 position[3], gradientU, gradientV;
            Vec2 uv[3];
            for (int i = 0; i < 3; i++) {
                const PackedVertex& vertex = mesh->vertices[corners[i]];
                position[i] = {vertex.x, vertex.y, vertex.z};
                uv[i] = {vertex.u, vertex.v};
            }
            if (solveTextureGradients(position, uv, gradientU, gradientV))
                continue;
            for (int corner : corners) {
                u[corner] += gradientU;
                v[corner] += gradientV;
            }
        }
    const auto store = [](Array<Vec3f>& out, const std::vector<Vec3>& sums) {
        out.setCount(static_cast<int>(sums.size()));
        for (int i = 0; i < out.count(); i++) {
            Vec3 unit;
            normalizeVec3(unit, sums[i]);
            out[i] = Vec3f(unit);
        }
    };
    store(m_gradients.u, u);
    store(m_gradients.v, v);
    return true;
}

bool ElementInterpPort::compute(Settings* settings)
{
    if (!settings)
        return false;
    pointsInput.setSettings(*settings);
    normalsInput.setSettings(*settings);
    m_data.owner = static_cast<Object*>(owner());
    m_data.mesh = geometryInput.pull<PackedObjDB>();
    m_data.points = pointsInput.pull<Array<Vec3f>>();
    m_data.normals = normalsInput.pull<Array<Vec3f>>();
    m_data.gradients = gradientsInput.pull<TextureGradients>();
    m_data.toWorld = NormalTransform(static_cast<WorldCoordinateSettings*>(settings)->matrix);
    return m_data.mesh && m_data.points && m_data.normals && m_data.gradients;
}

static constexpr const char* portNames[3][6] = {
    // by RenderQuality
    {"PreviewBounds", "PreviewDisplayGeometry", "PreviewWorldVertex", "PreviewWorldNormal", "PreviewGradients",
     "PreviewElementInterp"},
    {"RenderBounds", "RenderDisplayGeometry", "RenderWorldVertex", "RenderWorldNormal", "RenderGradients",
     "RenderElementInterp"},
    {"Preview2DBounds", "Preview2DDisplayGeometry", "Preview2DWorldVertex", "Preview2DWorldNormal",
     "Preview2DGradients", "Preview2DElementInterp"},
};

ObjectPorts::ObjectPorts(Object* owner, int quality)
    : bounds(portNames[quality][0], owner), display(portNames[quality][1], owner), points(portNames[quality][2], owner),
      normals(portNames[quality][3], owner), gradients(portNames[quality][4], owner),
      elements(portNames[quality][5], owner)
{
}

void ObjectPorts::link(const NamedRef& owner, const char* geometryPort)
{
    for (MeshReaderPort* port : {static_cast<MeshReaderPort*>(&bounds), static_cast<MeshReaderPort*>(&display),
                                 static_cast<MeshReaderPort*>(&points), static_cast<MeshReaderPort*>(&normals),
                                 static_cast<MeshReaderPort*>(&gradients), static_cast<MeshReaderPort*>(&elements)})
        port->geometryInput.link(owner, geometryPort);
    elements.pointsInput.link(owner, points.name());
    elements.normalsInput.link(owner, normals.name());
    elements.gradientsInput.link(owner, gradients.name());
}

// ---- Single triangles

static ElementTerms termsOf(const Vec3& a, const Vec3& b, const Vec3& c)
{
    return {Vec3f(a - c), Vec3f(b - c), Vec3f(c)};
}

int fillElementRecord(const ElementData& data, ElementKey& key, ElementInterpRecord& record)
{
    const PackedPolygon* polygon = data.mesh->polygonAt(key.polygon);
    if (!polygon || key.triangle < 0 || key.triangle + 2 >= polygon->count)
        return -1;
    const int* first = data.mesh->indices.at(polygon->firstIndex);
    const int corners[3] = {first[0], first[key.triangle + 1], first[key.triangle + 2]};
    const auto terms = [&](const auto& valueAt) {
        return termsOf(valueAt(corners[0]), valueAt(corners[1]), valueAt(corners[2]));
    };

    record = ElementInterpRecord();
    record.owner = data.owner;
    record.back = key.back != 0;
    record.material = data.owner->materialOrDefault(polygon->group, true);
    if (record.material)
        record.material->vertexDataNeeds(key);
    record.needs = key.needs;

    record.position = terms([&](int i) { return Vec3((*data.points)[i]); });
    const double side = record.back ? -1 : 1;
    if (data.normals->count()) {
        record.normal = terms([&](int i) { return Vec3((*data.normals)[i]) * side; });
    } else {
        Vec3 normal;
        normalizeVec3(normal, cross(Vec3(record.position.edge1), Vec3(record.position.edge2)));
        record.normal.origin = Vec3f(normal * side);
    }
    if (!data.mesh->texCoordCount())
        return 0;
    if (key.needs & 1)
        record.texture = terms([&](int i) { return Vec3(data.mesh->vertices[i].u, data.mesh->vertices[i].v, 0); });
    if (key.needs & 2) {
        const auto inWorld = [&](const Array<Vec3f>& gradients) {
            return terms([&](int i) {
                Vec3 unit;
                normalizeVec3(unit, data.toWorld(gradients[i]));
                return unit;
            });
        };
        record.gradientU = inWorld(data.gradients->u);
        record.gradientV = inWorld(data.gradients->v);
    }
    return 0;
}
