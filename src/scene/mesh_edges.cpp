#include "scene/mesh_edges.h"

#include "core/place_finder.h"

#include <algorithm>
#include <bit>
#include <numeric>
#include <vector>

// The edges without a reverse, in their order. `placeOf` gives a number for each vertex, the same for those that meet.
template <class PlaceOf>
static Array<MeshEdge> unpairedEdges(const std::vector<MeshEdge>& edges, PlaceOf placeOf)
{
    struct Entry {
        uint64_t ends; // the same for an edge and its reverse
        int edge;
        bool forward;
    };
    // Sorted in small buckets, chosen by the lower end: one sort of them all would take most of the time.
    const size_t buckets = std::bit_ceil(edges.size() / 4 + 1);
    const auto forEachEdge = [&](auto use) {
        for (const MeshEdge& edge : edges) {
            const int start = placeOf(edge.start), end = placeOf(edge.end), low = std::min(start, end);
            if (start != end)
                use(size_t(low) % buckets, Entry{uint64_t(low) << 32 | uint32_t(std::max(start, end)),
                                                 int(&edge - edges.data()), start == low});
        }
    };
    std::vector<size_t> ends(buckets + 1);
    forEachEdge([&](size_t bucket, const Entry&) { ends[bucket + 1]++; });
    std::partial_sum(ends.begin(), ends.end(), ends.begin());
    std::vector<Entry> entries(ends.back());
    forEachEdge([&](size_t bucket, const Entry& entry) { entries[ends[bucket]++] = entry; });
    for (size_t bucket = 0, first = 0; bucket < buckets; first = ends[bucket++])
        std::sort(entries.data() + first, entries.data() + ends[bucket],
                  [](const Entry& a, const Entry& b) { return a.ends != b.ends ? a.ends < b.ends : a.edge < b.edge; });

    std::vector<int> unpaired;
    for (size_t first = 0, next; first < entries.size(); first = next) {
        int surplus = 0; // how many more run forward than back
        for (next = first; next < entries.size() && entries[next].ends == entries[first].ends; next++)
            surplus += entries[next].forward ? 1 : -1;
        for (size_t i = first; surplus; i++)
            if (entries[i].forward == (surplus > 0)) {
                unpaired.push_back(entries[i].edge);
                surplus += surplus > 0 ? -1 : 1;
            }
    }
    std::sort(unpaired.begin(), unpaired.end());

    Array<MeshEdge> out(int(unpaired.size()));
    for (int i : unpaired)
        out.append(edges[i]);
    return out;
}

Array<MeshEdge> boundaryEdges(const PackedObjDB& mesh, const Array<int>& polygons)
{
    std::vector<MeshEdge> edges;
    edges.reserve(size_t(mesh.indices.count()));
    for (int i : polygons)
        if (const PackedPolygon* polygon = mesh.polygonAt(i)) {
            const int* corners = mesh.indices.at(polygon->firstIndex);
            const int last = polygon->count - 1;
            for (int k = 0; k <= last; k++)
                edges.push_back(
                    {corners[k], corners[k < last ? k + 1 : 0], i, std::clamp(k - 1, 0, std::max(last - 2, 0))});
        }
    return unpairedEdges(edges, [](int vertex) { return vertex; });
}

Array<MeshEdge> silhouetteEdges(const PackedObjDB& mesh, const Array<Vec3f>& facing)
{
    if (facing.count() != mesh.vertexCount())
        return Array<MeshEdge>();
    std::vector<MeshEdge> edges;
    edges.reserve(3 * size_t(mesh.indices.count()));
    for (int i = 0; i < mesh.polygonCount(); i++) {
        const int* corners = mesh.indices.at(mesh.polygons[i].firstIndex);
        for (int k = 0; k + 2 < mesh.polygons[i].count; k++) {
            const int a = corners[0], b = corners[k + 1], c = corners[k + 2];
            if (cross(Vec3(facing[b]) - Vec3(facing[a]), Vec3(facing[c]) - Vec3(facing[a])).z > 0)
                edges.insert(edges.end(), {{a, b, i, k}, {b, c, i, k}, {c, a, i, k}});
        }
    }
    PlaceFinder places(mesh.vertices);
    return unpairedEdges(edges, [&](int vertex) { return places.placeOf(vertex); });
}
