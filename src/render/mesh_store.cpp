#include "render/mesh_store.h"

#include "render/render_items.h"
#include "scene/object.h"

#include <algorithm>
#include <map>

static int uploads = 0;

static constexpr size_t memoryLimit = 256 << 20; // in bytes
static constexpr int framesToKeep = 100;

MeshStore& meshStore()
{
    static MeshStore store;
    return store;
}

int meshUploads()
{
    return uploads;
}

// ---- Index lists

using IndexLists = std::map<int, std::vector<GLuint>>; // by group

// Corners run counter-clockwise around their normals, whatever their order in the mesh.
static IndexLists listTriangles(const PackedObjDB& mesh)
{
    const auto place = [&](int i) { return Vec3(mesh.vertices[i].x, mesh.vertices[i].y, mesh.vertices[i].z); };
    const auto normal = [&](int i) { return Vec3(mesh.vertices[i].nx, mesh.vertices[i].ny, mesh.vertices[i].nz); };
    IndexLists lists;
    for (const PackedPolygon& polygon : mesh.polygons)
        for (int k = 2; k < polygon.count; k++) {
            const int* corners = mesh.indices.at(polygon.firstIndex);
            int a = corners[0], b = corners[k - 1], c = corners[k];
            const Vec3 around = cross(place(b) - place(a), place(c) - place(a));
            if (dot(around, normal(a) + normal(b) + normal(c)) < 0)
                std::swap(b, c);
            std::vector<GLuint>& list = lists[polygon.group];
            list.insert(list.end(), {GLuint(a), GLuint(b), GLuint(c)});
        }
    return lists;
}

static IndexLists listEdges(const PackedObjDB& mesh)
{
    std::map<int, std::vector<std::pair<GLuint, GLuint>>> edges;
    for (const PackedPolygon& polygon : mesh.polygons)
        for (int i = 0; i < polygon.count; i++) {
            const int* corners = mesh.indices.at(polygon.firstIndex);
            edges[polygon.group].push_back(
                std::minmax({GLuint(corners[i]), GLuint(corners[i + 1 < polygon.count ? i + 1 : 0])}));
        }
    IndexLists lists;
    for (auto& [group, list] : edges) {
        std::sort(list.begin(), list.end());
        list.erase(std::unique(list.begin(), list.end()), list.end());
        for (const auto& [from, to] : list)
            lists[group].insert(lists[group].end(), {from, to});
    }
    return lists;
}

// ---- Uploads

// Through a target that no drawing state hangs on.
static size_t upload(GLName& buffer, const void* data, size_t bytes)
{
    GLuint name;
    glGenBuffers(1, &name);
    glBindBuffer(GL_COPY_WRITE_BUFFER, name);
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(bytes), data, GL_STATIC_DRAW);
    buffer.set(name);
    uploads++;
    return bytes;
}

static size_t upload(GLName& buffer, std::vector<StoredMesh::Range>& ranges, const IndexLists& lists)
{
    std::vector<GLuint> all;
    for (const auto& [group, list] : lists) {
        ranges.push_back({group, int(all.size()), int(list.size())});
        all.insert(all.end(), list.begin(), list.end());
    }
    return upload(buffer, all.data(), all.size() * sizeof all[0]);
}

static size_t uploadGradients(StoredMesh& stored, const RenderItem& item)
{
    std::vector<Vec3f> gradients(2 * size_t(item.mesh->vertexCount()));
    const ElementData* data = item.object ? item.object->elementInterp(item.quality) : nullptr;
    for (int i = 0; data && i < data->gradients->u.count(); i++) {
        gradients[size_t(2 * i)] = data->gradients->u[i];
        gradients[size_t(2 * i + 1)] = data->gradients->v[i];
    }
    return upload(stored.gradients, gradients.data(), gradients.size() * sizeof gradients[0]);
}

const StoredMesh& MeshStore::mesh(const RenderItem& item, int parts)
{
    Entry& entry = m_entries[item.mesh];
    if (entry.stamp != item.stamp || !entry.stored.vertices.get()) {
        release(entry);
        entry = {};
    }
    entry.stamp = item.stamp;
    entry.lastFrame = m_frame;
    StoredMesh& stored = entry.stored;
    const Array<PackedVertex>& vertices = item.mesh->vertices;
    if (!stored.vertices.get())
        entry.bytes += upload(stored.vertices, vertices.begin(), size_t(vertices.count()) * sizeof(PackedVertex));
    if (parts & Triangles && !stored.triangles.get())
        entry.bytes += upload(stored.triangles, stored.triangleRanges, listTriangles(*item.mesh));
    if (parts & Edges && !stored.edges.get())
        entry.bytes += upload(stored.edges, stored.edgeRanges, listEdges(*item.mesh));
    if (parts & Gradients && !stored.gradients.get())
        entry.bytes += uploadGradients(stored, item);
    return stored;
}

// ---- Memory

void MeshStore::release(const Entry& entry)
{
    const StoredMesh& stored = entry.stored;
    for (const GLName* buffer : {&stored.vertices, &stored.triangles, &stored.edges, &stored.gradients})
        if (const GLuint name = buffer->get())
            glDeleteBuffers(1, &name);
}

void MeshStore::startFrame()
{
    m_frame++;
    size_t bytes = 0;
    for (const auto& [mesh, entry] : m_entries)
        bytes += entry.bytes;
    if (bytes > memoryLimit)
        std::erase_if(m_entries, [this](const auto& held) {
            const bool isOld = m_frame - held.second.lastFrame > framesToKeep;
            if (isOld)
                release(held.second);
            return isOld;
        });
}

void MeshStore::clear()
{
    for (const auto& [mesh, entry] : m_entries)
        release(entry);
    m_entries.clear();
}
