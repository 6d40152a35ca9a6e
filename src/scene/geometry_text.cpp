#include "scene/geometry_text.h"

#include "core/mesh_tools.h"

#include <climits>
#include <cstdlib>
#include <cstring>
#include <string>

static constexpr int maxCorners = 65535;

// ---- Reading

static PackedObjDB& meshOf(CommandEnabler& block)
{
    return static_cast<GeometryCmd&>(block).mesh;
}

template <int (PackedObjDB::*Add)(const Vec3&)>
static int readVector(CommandIO& io, CommandEnabler& block)
{
    float value[3];
    if (io.readFloats(value, 3))
        return -1;
    (meshOf(block).*Add)({value[0], value[1], value[2]});
    return 0;
}

static int readPackedVertex(CommandIO& io, CommandEnabler& block)
{
    float first[4], second[4];
    if (io.readFloats(first, 4) || io.readFloats(second, 4))
        return -1;
    const auto [x, y, z, u] = first;
    const auto [v, nx, ny, nz] = second;
    PackedObjDB& mesh = meshOf(block);
    mesh.addPackedVertex(x, y, z, u, v, nx, ny, nz);
    mesh.flags |= (u != 0 || v != 0 ? PackedObjDB::HasTexCoords : 0) |
                  (nx != 0 || ny != 0 || nz != 0 ? PackedObjDB::HasNormals : 0);
    return 0;
}

// The keywords with the number 0 tell their corner count, the others have it in their name.
static int readCounts(CommandIO& io, int& count, int& group)
{
    return (!count && io.readInt(count)) || count < 1 || count > maxCorners || io.readInt(group) ? -1 : 0;
}

static int toIndex(const char* text)
{
    return int(std::clamp(std::strtol(text, nullptr, 10), -1L, long(INT_MAX)));
}

// "position/texture/normal", where texture and normal may be missing: 7//, 7//2, 7/5/.
static bool addCorner(PolygonBuilder& polygon, const char* token)
{
    const char* texture = std::strchr(token, '/');
    const char* normal = texture ? std::strchr(texture + 1, '/') : nullptr;
    if (!normal)
        return false;
    polygon.addVertexIndex(toIndex(token));
    if (normal > texture + 1)
        polygon.addTexCoordIndex(toIndex(texture + 1));
    if (normal[1] >= '0' && normal[1] <= '9')
        polygon.addNormalIndex(toIndex(normal + 1));
    return true;
}

template <int Kind, int Count>
static int readPolygon(CommandIO& io, CommandEnabler& block)
{
    int count = Count, group;
    if (readCounts(io, count, group))
        return -1;
    PolygonBuilder polygon(meshOf(block), Kind);
    polygon.setGroup(group);
    for (int i = 0; i < count; i++) {
        char token[256];
        if (io.readToken(token, sizeof token) || !addCorner(polygon, token))
            return -1;
    }
    return polygon.commit() < 0 ? -1 : 0;
}

template <int Count>
static int readPackedFace(CommandIO& io, CommandEnabler& block)
{
    PackedObjDB& mesh = meshOf(block);
    int count = Count, group;
    if (readCounts(io, count, group))
        return -1;
    Array<int> corners;
    for (int i = 0, corner; i < count; i++) {
        if (io.readInt(corner) || corner < 0 || corner >= mesh.vertexCount())
            return -1;
        corners.append(corner);
    }
    mesh.addPackedPolygon(count, corners.begin(), group, group, -1);
    return 0;
}

static int readEnd(CommandIO& io, CommandEnabler& block)
{
    const int result = endBlock(io, block);
    if (!result)
        meshOf(block).clearSourceArrays();
    return result;
}

Registry& GeometryCmd::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"v", readVector<&PackedObjDB::addVertex>},
        {"vn", readVector<&PackedObjDB::addNormal>},
        {"vt", readVector<&PackedObjDB::addTexCoord>},
        {"f3", readPolygon<MeshFace, 3>},
        {"f4", readPolygon<MeshFace, 4>},
        {"fn", readPolygon<MeshFace, 0>},
        {"l2", readPolygon<MeshLine, 2>},
        {"l3", readPolygon<MeshLine, 3>},
        {"l4", readPolygon<MeshLine, 4>},
        {"ln", readPolygon<MeshLine, 0>},
        {"p", readPolygon<MeshPoints, 1>},
        {"pn", readPolygon<MeshPoints, 0>},
        {"pv", readPackedVertex},
        {"pf3", readPackedFace<3>},
        {"pf4", readPackedFace<4>},
        {"pfn", readPackedFace<0>},
        {"end", readEnd},
    });
    return table;
}

// ---- Writing

int GeometryCmd::write(CommandIO& io)
{
    Array<int> numbers; // 1 and up, in order of first use
    numbers.setCount(mesh.vertexCount());
    int count = 0;
    for (const PackedPolygon& polygon : mesh.polygons)
        for (int i = 0; i < polygon.count; i++) {
            const int corner = mesh.indices[polygon.firstIndex + i];
            if (numbers[corner])
                continue;
            numbers[corner] = ++count;
            const PackedVertex& v = mesh.vertices[corner];
            io.printNumbers("pv", v.x, v.y, v.z, v.u, v.v, v.nx, v.ny, v.nz);
        }
    io.print("# %d packed vertices \n", count);

    for (const PackedPolygon& polygon : mesh.polygons) {
        if (polygon.kind != MeshFace)
            continue;
        std::string line = polygon.count == 3 || polygon.count == 4 ? "pf" : "pfn ";
        line += std::to_string(polygon.count) + ' ' + std::to_string(polygon.group);
        for (int i = 0; i < polygon.count; i++) {
            if (line.size() > 40000) { // the stream cuts longer lines
                io.print("%s\n", line.c_str());
                line.clear();
            }
            line += ' ' + std::to_string(numbers[mesh.indices[polygon.firstIndex + i]] - 1);
        }
        io.print("%s\n", line.c_str());
    }
    return io.print("# %d elements\n", mesh.polygonCount());
}
