// Points, directions and bounds in two and three dimensions.
#pragma once

#include <cmath>

struct Vec2 {
    double x = 0, y = 0;

    bool operator==(const Vec2&) const = default;
    bool differs(const Vec2& other) const; // by a millionth or more in x or in y

    friend Vec2 operator+(const Vec2& a, const Vec2& b) { return {a.x + b.x, a.y + b.y}; }
    friend Vec2 operator-(const Vec2& a, const Vec2& b) { return {a.x - b.x, a.y - b.y}; }
    friend Vec2 operator*(const Vec2& v, double s) { return {v.x * s, v.y * s}; }
    friend double dot(const Vec2& a, const Vec2& b) { return a.x * b.x + a.y * b.y; }
    friend double cross(const Vec2& a, const Vec2& b) { return a.x * b.y - a.y * b.x; } // above 0: b lies left of a
};
struct Vec2f {
    float x = 0, y = 0;
};
struct Vec3f {
    float x = 0, y = 0, z = 0;
};
struct Vec3 {
    double x = 0, y = 0, z = 0;

    Vec3() = default;
    Vec3(double x, double y, double z) : x(x), y(y), z(z) {}
    explicit Vec3(const Vec3f& v) : x(v.x), y(v.y), z(v.z) {}
    explicit operator Vec3f() const { return {float(x), float(y), float(z)}; }

    bool operator==(const Vec3&) const = default;
    double component(int i) const { return i == 0 ? x : i == 1 ? y : z; }

    friend Vec3 operator+(const Vec3& a, const Vec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vec3 operator-(const Vec3& a, const Vec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vec3 operator-(const Vec3& v) { return {-v.x, -v.y, -v.z}; }
    friend Vec3 operator*(const Vec3& v, double s) { return {v.x * s, v.y * s, v.z * s}; }
    friend Vec3& operator+=(Vec3& a, const Vec3& b) { return a = a + b; }
    friend double dot(const Vec3& a, const Vec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
    friend Vec3 cross(const Vec3& a, const Vec3& b)
    {
        return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
    }
};

inline double length(const Vec2& v)
{
    return std::sqrt(dot(v, v));
}
inline double length(const Vec3& v)
{
    return std::sqrt(dot(v, v));
}

// Stores v at unit length in `out`, and its old length. A zero vector stays as it is.
void normalizeVec3(Vec3& out, const Vec3& v, double* length = nullptr);
void normalizeVec3f(Vec3f& out, const Vec3f& v, float* length = nullptr);
inline Vec3 unit(const Vec3& v)
{
    Vec3 out;
    normalizeVec3(out, v);
    return out;
}
inline Vec2 unit(const Vec2& v)
{
    const double size = length(v);
    return size > 0 ? v * (1 / size) : v;
}

// Turned by a quarter
inline Vec2 leftOf(const Vec2& v)
{
    return {-v.y, v.x};
}
inline Vec2 rightOf(const Vec2& v)
{
    return {v.y, -v.x};
}

// The same angle from 0 to below 360; 0 for one that isn't finite.
double wrapDegrees(double angle);

// New boxes are empty: their min is above their max, so that the first point sets both.
struct Box2 {
    double xmin = 1e20, xmax = -1e20, ymin = 1e20, ymax = -1e20;

    void extend(double x, double y);
    Vec2 centre() const { return {(xmin + xmax) / 2, (ymin + ymax) / 2}; }
};
struct Box3 {
    double xmin = 1e20, xmax = -1e20, ymin = 1e20, ymax = -1e20, zmin = 1e20, zmax = -1e20;

    void extend(const Vec3& p);
    void merge(const Box3& box);
    Vec3 centre() const { return {(xmin + xmax) / 2, (ymin + ymax) / 2, (zmin + zmax) / 2}; }
    void corners(Vec3 out[8]) const; // x varies fastest, then y, then z
};
