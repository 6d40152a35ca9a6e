// The 4 × 4 transformation matrix.
//
// Points are row vectors: p' = p × M, and A × B applies A first. Rows 0 to 2 are the images of the axes, row 3 is the
// translation. All results may be stored in an argument.
#pragma once

#include "core/vectors.h"

class Matrix4
{
public:
    double m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}; // [row][column]

    // Each replaces the whole matrix and answers it.
    Matrix4& zero();
    Matrix4& setIdentity();
    Matrix4& setScale(double sx, double sy, double sz);
    Matrix4& setTranslation(double tx, double ty, double tz);
    Matrix4& setTranslation(const Vec3& v) { return setTranslation(v.x, v.y, v.z); }
    Matrix4& setFrame(const Vec3& origin, const Vec3& axisX, const Vec3& axisY, const Vec3& axisZ);
    Matrix4& setRotationVector(const Vec3& v); // about v by |v| radians, counter-clockwise seen from its tip
    Matrix4& setAxisAngle(const Vec3& axis, double radians); // a longer axis turns further

    // Angles in degrees. The order's last letter turns first ("xyz" when null): z, then y, then x.
    Matrix4& setEulerRotation(double ax, double ay, double az, const char* order = nullptr);
    // The angles that set this matrix's rotation. An unknown order counts as "xyz".
    void getEulerRotation(double& ax, double& ay, double& az, const char* order = nullptr) const;

    Vec3 axis(int i) const; // row i of 0 to 2, else the zero vector
    Vec3 translation() const;
    double volume() const;   // that a cube of size 1 gets; below 0 when it is mirrored
    bool isIdentity() const; // to 0.00001
    int invert();            // 0, or -1 for a singular matrix, which stays as it is
};

void multiplyMatrices(Matrix4& out, const Matrix4& a, const Matrix4& b); // a × b
void scaleMatrix(Matrix4& out, const Matrix4& m, double s);              // every element × s
void transposeMatrix(Matrix4& out, const Matrix4& m);
void invertMatrix(Matrix4& out, const Matrix4& m);                  // m itself when it is singular
double rotationDistanceSquared(const Matrix4& a, const Matrix4& b); // over rows and columns 0 to 2

void transformPoint(Vec3& out, const Matrix4& m, const Vec3& p);
void transformPointF(Vec3f& out, const Matrix4& m, const Vec3f& p);
void transformPoint2D(Vec2& out, const Matrix4& m, double x, double y); // of (x, y, 0)
void transformPointColumns(Vec3& out, const Vec3& p, const Matrix4& m); // for a matrix made for column vectors

// The same two as values
inline Matrix4 operator*(const Matrix4& a, const Matrix4& b)
{
    Matrix4 out;
    multiplyMatrices(out, a, b);
    return out;
}
inline Vec3 operator*(const Vec3& p, const Matrix4& m)
{
    Vec3 out;
    transformPoint(out, m, p);
    return out;
}
