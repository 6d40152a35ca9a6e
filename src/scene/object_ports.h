// What the drawing and the renderer ask of every object, as ports on the object's mesh: bounds, a mesh to draw, world
// coordinates, directions of the texture, and the data of single triangles. Each object has one set per RenderQuality.
#pragma once

#include "core/matrix.h"
#include "core/packed_mesh.h"
#include "scene/mesh_edges.h"
#include "scene/port.h"

#include <map>

class MaterialX;
class Object;
struct ShadingSample;

// The directions in which u and v of a triangle grow, lying in its plane, with the growth per unit as length.
// -1 when the triangle has no area.
int solveTextureGradients(const Vec3 position[3], const Vec2 uv[3], Vec3& gradientU, Vec3& gradientV);

// How normals and gradients go into the world: by the inverse transposed matrix. Their length changes.
struct NormalTransform {
    NormalTransform() = default;
    explicit NormalTransform(const Matrix4& world);
    Vec3 operator()(const Vec3f& normal) const { return x * normal.x + y * normal.y + z * normal.z; }

    Vec3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}; // where the axes go
};

class DisplayGeometry : public PackedObjDB
{
public:
    const Array<MeshEdge>& groupEdges(int group) const; // the border of a polygon group; empty for an unknown one
    void buildEdges();

    Array<MeshEdge> silhouette;           // its vertices and polygons are those of the object's mesh
    std::map<int, Array<MeshEdge>> edges; // by polygon group
};

struct TextureGradients {
    Array<Vec3f> u, v; // one each per packed vertex, of unit length, or zero
};

class WorldCoordinateSettings : public Settings
{
public:
    explicit WorldCoordinateSettings(const Matrix4& world) : matrix(world) {}
    bool differs(const Settings& held) const override; // any number of the matrix
    std::unique_ptr<Settings> clone() const override;

    Matrix4 matrix;
};

class DisplayGeometrySettings : public Settings
{
public:
    enum Request {
        CartoonCoordinates = 1, // texture coordinates from the view direction for cartoon materials
        CutFaces = 2,           // faces cut into cells; line materials stay whole
        GroupEdges = 4,
        Silhouette = 8,
        SortedPolygons = 0x10, // far to near, as seen from the eye
        Once = 0x40            // compute again, although nothing else changed; holds for one request
    };

    bool differs(const Settings& held) const override; // not symmetrical: ask the new settings about the held ones
    std::unique_ptr<Settings> clone() const override;

    int requests = 0;
    Vec3 viewDirection;                   // for CartoonCoordinates
    Matrix4 matrix;                       // for CartoonCoordinates and SortedPolygons
    Vec3 cellSize;                        // for CutFaces
    Vec3 eye;                             // for SortedPolygons
    const Array<Vec3f>* facing = nullptr; // for Silhouette: the vertices as seen, z to the viewer. Read at once
};

// The common part: a port that reads the object's mesh.
class MeshReaderPort : public OutputPort
{
public:
    using OutputPort::OutputPort;
    InputPort geometryInput{this}; // linked to a port whose data is a PackedObjDB
};

class BoundsPort : public MeshReaderPort
{
public:
    using MeshReaderPort::MeshReaderPort;
    void* data() override { return &m_box; } // Box3: empty before the first mesh, 0 for an empty mesh

protected:
    bool compute(Settings*) override;

private:
    Box3 m_box;
};

class DisplayGeometryPort : public MeshReaderPort
{
public:
    using MeshReaderPort::MeshReaderPort;
    void* data() override { return &m_geometry; } // DisplayGeometry
    void releaseData() override;

protected:
    bool compute(Settings* settings) override;

private:
    DisplayGeometry m_geometry;
};

class WorldVertexPort : public MeshReaderPort
{
public:
    using MeshReaderPort::MeshReaderPort;
    void* data() override { return &m_points; } // Array<Vec3f>
    void releaseData() override { m_points.release(); }

protected:
    bool compute(Settings* settings) override;

private:
    Array<Vec3f> m_points;
};

class WorldNormalPort : public MeshReaderPort
{
public:
    using MeshReaderPort::MeshReaderPort;
    void* data() override { return &m_normals; } // Array<Vec3f>, not of unit length; empty without normals
    void releaseData() override { m_normals.release(); }

protected:
    bool compute(Settings* settings) override;

private:
    Array<Vec3f> m_normals;
};

class GradientsPort : public MeshReaderPort
{
public:
    using MeshReaderPort::MeshReaderPort;
    void* data() override { return &m_gradients; } // TextureGradients; empty without texture coordinates
    void releaseData() override;

protected:
    bool compute(Settings*) override;

private:
    TextureGradients m_gradients;
};

// All that single triangles are made from. Owned by the ports; valid until the object changes.
struct ElementData {
    Object* owner = nullptr;
    const PackedObjDB* mesh = nullptr;
    const Array<Vec3f>* points = nullptr;        // in the world
    const Array<Vec3f>* normals = nullptr;       // in the world
    const TextureGradients* gradients = nullptr; // in the object
    NormalTransform toWorld;                     // for the gradients
};

class ElementInterpPort : public MeshReaderPort
{
public:
    using MeshReaderPort::MeshReaderPort;
    void* data() override { return &m_data; } // ElementData

    InputPort pointsInput{this}, normalsInput{this}, gradientsInput{this};

protected:
    bool compute(Settings* settings) override; // WorldCoordinateSettings

private:
    ElementData m_data;
};

// An object's ports for one quality. They are named by it: "PreviewBounds", "RenderWorldVertex" and so on.
class ObjectPorts
{
public:
    ObjectPorts(Object* owner, int quality);
    void link(const NamedRef& owner, const char* geometryPort); // to the mesh port of this name, and to one another

    BoundsPort bounds;
    DisplayGeometryPort display;
    WorldVertexPort points;
    WorldNormalPort normals;
    GradientsPort gradients;
    ElementInterpPort elements;
};

// One triangle of a mesh, as the software renderer asks for it.
struct ElementKey {
    int polygon = 0;
    int triangle = 0; // k: the corners 0, k + 1 and k + 2
    int back = 0;     // its back side is seen
    int needs = 0;    // what the material reads: 1 texture, 2 gradients, 4 corners of the pixel
};

// A value over a triangle: at the weights (u, v) of its corners 0 and 1 it is u × edge1 + v × edge2 + origin.
struct ElementTerms {
    Vec3f edge1, edge2, origin;
};

struct ElementInterpRecord {
    // Fills a sample at the weights u, v, and at those of the four corners of its pixel. Defined by the renderer.
    void interpolate(ShadingSample& sample, double u, double v, const double cornerU[4], const double cornerV[4]) const;

    ElementTerms position, normal;
    int back = 0;
    ElementTerms texture, gradientU, gradientV; // zero when the material doesn't need them
    int needs = 0;
    MaterialX* material = nullptr;
    Object* owner = nullptr;
};

// Fills the record of one triangle; the material's needs go into the key and the record. -1 for a triangle that the
// mesh doesn't have.
int fillElementRecord(const ElementData& data, ElementKey& key, ElementInterpRecord& record);
