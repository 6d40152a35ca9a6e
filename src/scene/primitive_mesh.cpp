// Every part of a solid is a grid of vertices or a disc. Parts share no vertices, so that each keeps its own normals
// and texture; where they meet, their positions are equal.
#include "scene/primitive_mesh.h"

#include <cmath>

// The angle at a fraction of a full turn. The seam closes exactly.
static double turn(double fraction)
{
    return fraction < 1 ? 6.2831854 * fraction : 0;
}

namespace
{

struct Corner {
    Vec3 position, normal; // the normal of any length
    double u, v;
};

class Builder
{
public:
    Builder(const PrimitiveSettings& settings, PackedObjDB& mesh) : m_set(settings), m_mesh(mesh) {}

    void build();

private:
    void addVertex(const Corner& corner)
    {
        const Vec3 &p = corner.position, n = unit(corner.normal);
        m_mesh.addPackedVertex(float(p.x), float(p.y), float(p.z), float(corner.u),
                               float(m_set.flipV ? 1 - corner.v : corner.v), float(n.x), float(n.y), float(n.z));
    }

    // A grid of cells. cornerAt(f, t) makes the vertex at fraction f of the columns and t of the rows. `cells` tells
    // the polygons of a cell, and `oddCells` those of every other one: its corners are 1 (upper right), 2 (upper left),
    // 3 and 4 (lower right).
    template <class CornerAt>
    void addGrid(int columns, int rows, int group, const char* cells, CornerAt cornerAt, const char* oddCells = nullptr)
    {
        const int base = m_mesh.vertexCount();
        for (int j = 0; j <= rows; j++)
            for (int i = 0; i <= columns; i++)
                addVertex(cornerAt(double(i) / columns, double(j) / rows));
        for (int j = 1; j <= rows; j++)
            for (int i = 1; i <= columns; i++) {
                const int upper = base + j * (columns + 1) + i, lower = upper - columns - 1;
                const int corners[] = {upper, upper - 1, lower - 1, lower};
                int polygon[4], n = 0;
                for (const char* c = oddCells && (i + j) % 2 ? oddCells : cells; *c; c++) {
                    polygon[n++] = corners[*c - '1'];
                    if (c[1] == ' ' || !c[1]) {
                        m_mesh.addPackedPolygon(n, polygon, group, group, -1);
                        n = 0;
                        c += c[1] == ' ';
                    }
                }
            }
    }

    void addSphere();
    void addPlane();
    void addCube();
    void addTorus();
    void addLid(int group);
    void addCylinder();
    void addCone();
    void addPyramidSide(int part, const Vec2& from, const Vec2& to);
    void addPyramid3();
    void addPyramid4();

    const PrimitiveSettings& m_set;
    PackedObjDB& m_mesh;
    const double m_a = m_set.primVal1, m_b = m_set.primVal2, m_c = m_set.primVal3;
    const int m_n = m_set.segments;
    const int m_around = 4 * (m_n / 2) + 4; // columns of round solids
};

void Builder::addSphere()
{
    const int rows = 2 * (m_n / 2) + 2;
    addGrid(2 * rows, rows, 0, "3412", [&](double f, double t) {
        const double y = -std::cos(3.1415927 * t), radius = std::sin(3.1415927 * t);
        const Vec3 p(-std::sin(turn(f)) * radius * m_a, y * m_b, -std::cos(turn(f)) * radius * m_c);
        return Corner{p, p, f, t};
    });
}

void Builder::addPlane()
{
    static const char* const cells[][2] = {{"1234", "1234"}, {"123 134", "123 134"}, {"124 234", "124 234"},
                                           {"", ""},         {"124", "124"},         {"123 134", "124 234"}};
    const int type = m_set.meshType >= 0 && m_set.meshType <= 5 ? m_set.meshType : 3;
    const int columns = m_set.gridColumns > 0 ? m_set.gridColumns : m_n;
    const int rows = m_set.gridRows > 0 ? m_set.gridRows : m_n;
    const auto cornerAt = [&](double f, double t) {
        return Corner{{m_a * f - m_a / 2, m_b * t - m_b / 2, 0}, {0, 0, 1}, f, t};
    };
    addGrid(columns, rows, 0, cells[type][0], cornerAt, cells[type][1]);
}

void Builder::addCube()
{
    static const struct {
        int part, group;
        Vec3 right, up;
    } faces[] = {
        {0, 0, {1, 0, 0}, {0, 1, 0}}, {3, 1, {-1, 0, 0}, {0, 1, 0}}, {1, 2, {1, 0, 0}, {0, 0, -1}},
        {4, 3, {1, 0, 0}, {0, 0, 1}}, {5, 5, {0, 0, -1}, {0, 1, 0}}, {2, 4, {0, 0, 1}, {0, 1, 0}},
    };
    for (const auto& [part, group, right, up] : faces)
        if (m_set.faceOn[part])
            addGrid(m_n, m_n, group, "1234", [&, r = right, u = up](double f, double t) {
                const Vec3 normal = cross(r, u), p = normal + r * (2 * f - 1) + u * (2 * t - 1);
                return Corner{{p.x * m_a / 2, p.y * m_b / 2, p.z * m_c / 2}, normal, f, t};
            });
}

void Builder::addTorus()
{
    addGrid(m_around, 4 * (6 * m_n / 4) + 4, 0, "2143", [&](double f, double t) {
        const Vec3 out(-std::sin(turn(t)), 0, -std::cos(turn(t)));
        const Vec3 normal = out * std::sin(turn(f)) + Vec3(0, -std::cos(turn(f)), 0);
        return Corner{Vec3(out.x * m_a, 0, out.z * m_b) + normal * m_c, normal, t, f};
    });
}

// The round lid of a cylinder: group 1 is the upper one, 2 the lower.
void Builder::addLid(int group)
{
    const int centre = m_mesh.vertexCount();
    const bool top = group == 1;
    const double y = top ? m_b / 2 : -m_b / 2;
    const Vec3 normal(0, top ? 1 : -1, 0);
    addVertex({{0, y, 0}, normal, 0.5, 0.5});
    for (int i = 0; i <= m_around; i++) {
        const double angle = turn(double(i) / m_around), x = -std::sin(angle), z = -std::cos(angle);
        const double u = m_a != 0 ? x / 2 + 0.5 : 0.5, v = m_c != 0 ? z / 2 + 0.5 : 0.5;
        addVertex({{x * m_a, y, z * m_c}, normal, u, top ? 1 - v : v});
        const int ring = centre + i, corners[] = {centre, top ? ring : ring + 1, top ? ring + 1 : ring};
        if (i > 0)
            m_mesh.addPackedPolygon(3, corners, group, group, -1);
    }
}

void Builder::addCylinder()
{
    if (m_set.faceOn[0])
        addGrid(m_around, m_around - 3, 0, "3412", [&](double f, double t) {
            const Vec3 p(-std::sin(turn(f)) * m_a, m_b * t - m_b / 2, -std::cos(turn(f)) * m_c);
            return Corner{p, {p.x, 0, p.z}, f, t};
        });
    if (m_set.faceOn[1])
        addLid(1);
    if (m_set.faceOn[2])
        addLid(2);
}

void Builder::addCone()
{
    const double slope = m_a != 0 ? m_b / m_a : 1;
    if (m_set.faceOn[0])
        addGrid(m_around, m_around - 3, 0, "3412", [&](double f, double t) {
            const double x = -std::sin(turn(f)), z = -std::cos(turn(f)), radius = m_a - t * m_a;
            const Vec3 p(x * radius, m_b * t - m_b / 2, z * (m_c - t * m_c));
            const Vec3 normal = radius > 0 ? Vec3(slope * p.x, radius, slope * p.z) : Vec3(slope * x, 1, slope * z);
            return Corner{p, normal, f, t};
        });
    if (m_set.faceOn[1])
        addLid(2);
}

// From an edge of the base, given as x and z, up to the tip.
void Builder::addPyramidSide(int part, const Vec2& from, const Vec2& to)
{
    const Vec3 normal = cross(Vec3(to.x - from.x, 0, to.y - from.y), Vec3(-from.x, m_b, -from.y));
    if (m_set.faceOn[part])
        addGrid(m_n, m_n, part, "1234", [&](double f, double t) {
            const Vec2 p = (from + (to - from) * f) * (1 - t);
            return Corner{{p.x, m_b * t - m_b / 2, p.y}, normal, f, t};
        });
}

void Builder::addPyramid3()
{
    const double x = std::sqrt(0.1875) * m_a, front = m_c / 2, back = -m_c / 4;
    addPyramidSide(0, {0, front}, {x, back});
    addPyramidSide(1, {-x, back}, {0, front});
    addPyramidSide(2, {x, back}, {-x, back});
    if (m_set.faceOn[3])
        addGrid(m_n, m_n, 3, "1234", [&](double f, double t) {
            return Corner{{(2 * f - 1) * x * (1 - t), -m_b / 2, back + (front - back) * t}, {0, -1, 0}, f, t};
        });
}

void Builder::addPyramid4()
{
    const double x = m_a / 2, z = m_c / 2;
    addPyramidSide(0, {-x, z}, {x, z});
    addPyramidSide(1, {x, -z}, {-x, -z});
    addPyramidSide(2, {x, z}, {x, -z});
    addPyramidSide(3, {-x, -z}, {-x, z});
    if (m_set.faceOn[4])
        addGrid(m_n, m_n, 4, "1234", [&](double f, double t) {
            return Corner{{m_a * f - x, -m_b / 2, m_c * t - z}, {0, -1, 0}, f, t};
        });
}

void Builder::build()
{
    static void (Builder::*const solids[])() = {&Builder::addSphere,   &Builder::addPlane,   &Builder::addCube,
                                                &Builder::addCylinder, &Builder::addCone,    &Builder::addTorus,
                                                &Builder::addPyramid3, &Builder::addPyramid4}; // from PrimitiveSphere
    if (m_set.kind >= PrimitiveSphere && m_set.kind <= PrimitivePyramid4)
        (this->*solids[m_set.kind - PrimitiveSphere])();
}

}

void buildPrimitive(const PrimitiveSettings& settings, PackedObjDB& mesh)
{
    mesh.clear();
    mesh.flags = PackedObjDB::HasTexCoords | PackedObjDB::HasNormals;
    Builder(settings, mesh).build();
    if (settings.hardShadingAngle >= 0)
        mesh.smoothNormals(settings.hardShadingAngle);
}

bool PrimitivePort::compute(Settings* settings)
{
    if (settings)
        buildPrimitive(static_cast<RecordSettings<PrimitiveSettings>*>(settings)->record, m_mesh);
    return true;
}
