// What readers and writers of model files do with any mesh: collect a polygon, split polygons into fans, take out a
// group, give every corner one number.
#pragma once

#include "core/array.h"
#include "core/mesh_table.h"

// Collects the index lists of one polygon and hands them over in one call.
class PolygonBuilder
{
public:
    explicit PolygonBuilder(GeometryInterface& target, int kind = MeshFace) : m_target(target), m_kind(kind) {}

    void setKind(int kind) { m_kind = kind; }
    void setGroup(int group) { m_group = group; }
    void addVertexIndex(int i) { m_positions.append(i); }
    void addTexCoordIndex(int i) { m_texCoords.append(i); }
    void addNormalIndex(int i) { m_normals.append(i); }

    void reset();       // for the next polygon of this kind
    int commit() const; // the polygon's index in the target, or what else addPolygon answers; the lists stay

private:
    GeometryInterface& m_target;
    int m_kind;
    int m_group = -1;
    Array<int> m_positions;
    Array<int> m_texCoords;
    Array<int> m_normals;
};

class Comparable
{
public:
    virtual ~Comparable() = default;
    virtual int compare(const Comparable& other) const = 0; // negative, 0 or positive
};

// One corner of a polygon; -1 stands for no texture coordinate or normal.
class UnifiedVertex : public Comparable
{
public:
    int position = -1;
    int texCoord = -1;
    int normal = -1;

    int compare(const Comparable& other) const override; // with another UnifiedVertex
};

// The distinct ones of some items, in sorted order, and for each item its place among them. Owns no item.
class UniqueComparables
{
public:
    explicit UniqueComparables(const Array<Comparable*>& items);

    Array<Comparable*> distinct;
    Array<int> map;
};

// All polygons as fans of at most maxSides corners (3 or more); those of fewer than 3 corners are dropped.
void quadrangulate(const GeometryInterface& source, GeometryInterface& destination, int maxSides);

// The polygons of one group with what they use, numbered in order of use. Their group becomes 0.
void extractGroup(const GeometryInterface& source, GeometryInterface& destination, int group);

// Faces only. Position, texture coordinate and normal of one number belong together afterwards.
void unifyVertices(const GeometryInterface& source, GeometryInterface& destination);
