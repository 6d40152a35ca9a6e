// Meshes in OpenGL. Each is uploaded once; a moved object or camera uploads nothing.
#pragma once

#include "core/packed_mesh.h"
#include "ui/gl_context.h"

#include <unordered_map>
#include <vector>

struct RenderItem;

struct StoredMesh {
    struct Range {
        int group, first, count; // indices
    };

    GLName vertices;         // PackedVertex
    GLName triangles, edges; // 32-bit indices, sorted by group. Triangles run counter-clockwise around their normals,
                             // and an edge that polygons of a group share is there once
    std::vector<Range> triangleRanges, edgeRanges;
    GLName gradients; // of the texture: two Vec3f a vertex, for u and for v
};

class MeshStore
{
public:
    enum Parts { Triangles = 1, Edges = 2, Gradients = 4 };

    // Uploads what is missing, with a context current. The answer holds until the next call.
    const StoredMesh& mesh(const RenderItem& item, int parts);
    void startFrame(); // beyond 256 MB, frees meshes that 100 frames haven't drawn
    void clear();      // with a context current

private:
    struct Entry {
        int stamp = 0;
        int lastFrame = 0;
        size_t bytes = 0;
        StoredMesh stored;
    };
    static void release(const Entry& entry);

    std::unordered_map<const PackedObjDB*, Entry> m_entries;
    int m_frame = 0;
};

MeshStore& meshStore();
int meshUploads(); // so far, of the whole process: vertex tables, index lists and gradients
