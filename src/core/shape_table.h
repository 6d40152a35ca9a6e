// Flattened profiles: a table of points, normals and texture coordinates, and polylines with one index list for each.
#pragma once

#include "core/array.h"
#include "core/vectors.h"

class Geo2Interface
{
public:
    virtual ~Geo2Interface() = default;

    virtual void clear() = 0;

    virtual int addPoint(const Vec2& point) = 0;
    virtual int addNormal(const Vec2& normal) = 0;
    virtual int addTexCoord(const Vec2& texCoord) = 0;
    virtual int addPolygon(int kind, int group, int nP, const int* p, int nT, const int* t, int nN, const int* n) = 0;

    virtual int pointCount() const = 0;
    virtual int texCoordCount() const = 0;
    virtual int normalCount() const = 0;
    virtual int polygonCount() const = 0;

    // Into the tables: valid until the next addition.
    virtual const Vec2* point(int i) const = 0;
    virtual const Vec2* texCoord(int i) const = 0;
    virtual const Vec2* normal(int i) const = 0;

    // Copies the lists into buffers that must be large enough. Shape2DB::polygon gives lists of any length.
    virtual void getPolygon(int i, int* kind, int* group, int* nP, int* pOut, int* nT, int* tOut, int* nN,
                            int* nOut) const = 0;
};

struct Shape2Polygon {
    enum Kind { Closed = 0, Open = 2, NoOutline = 3 }; // the last can't be measured

    double length = 0; // set by measurePolygon
    int kind = Closed;
    int group = 0;
    Array<int> points;
    Array<int> texCoords;
    Array<int> normals;
};

class Shape2DB : public Geo2Interface
{
public:
    void clear() override;

    int addPoint(const Vec2& point) override;
    int addNormal(const Vec2& normal) override;
    int addTexCoord(const Vec2& texCoord) override;
    int addPolygon(int kind, int group, int nP, const int* p, int nT, const int* t, int nN, const int* n) override;

    int pointCount() const override;
    int texCoordCount() const override;
    int normalCount() const override;
    int polygonCount() const override;

    const Vec2* point(int i) const override;
    const Vec2* texCoord(int i) const override;
    const Vec2* normal(int i) const override;
    void getPolygon(int i, int* kind, int* group, int* nP, int* pOut, int* nT, int* tOut, int* nN,
                    int* nOut) const override;

    const Shape2Polygon& polygon(int i) const;
    Box2& polygonBounds(Box2& out, int i) const;

    // Places along polygon i are fractions of its length: measure it first. -1 for a polygon without an outline.
    void measurePolygon(int i);
    int nearestPoint(int i, const Vec2& p, Vec2& outPoint, Vec2& outNormal) const;
    int lengthFraction(int i, const Vec2& p, double* out) const;            // of the point nearest to p
    int extractSpan(int i, double from, double to, Array<Vec2>& out) const; // appends; -1 for no polygon too

private:
    struct Place {
        int corner = 0;    // the segment's first one
        double t = 0;      // 0 to 1 along the segment
        double before = 0; // length of the segments before it
    };

    Place nearestPlace(const Shape2Polygon& polygon, const Vec2& p) const;
    double segmentLength(const Shape2Polygon& polygon, int corner) const;

    Array<Vec2> m_points;
    Array<Vec2> m_normals;
    Array<Vec2> m_texCoords;
    Array<Shape2Polygon> m_polygons;
};
