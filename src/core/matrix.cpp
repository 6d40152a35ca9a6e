#include "core/matrix.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// Stored scenes hold angles made with this value: the full-precision one would turn them a little further.
static const double radiansPerDegree = 3.1415927 / 180;

Matrix4& Matrix4::zero()
{
    memset(m, 0, sizeof m);
    return *this;
}

Matrix4& Matrix4::setIdentity()
{
    return *this = Matrix4();
}

Matrix4& Matrix4::setScale(double sx, double sy, double sz)
{
    return setFrame({}, {sx, 0, 0}, {0, sy, 0}, {0, 0, sz});
}

Matrix4& Matrix4::setTranslation(double tx, double ty, double tz)
{
    return setFrame({tx, ty, tz}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
}

Matrix4& Matrix4::setFrame(const Vec3& origin, const Vec3& axisX, const Vec3& axisY, const Vec3& axisZ)
{
    const Vec3 rows[4] = {axisX, axisY, axisZ, origin};
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++)
            m[r][c] = c < 3 ? rows[r].component(c) : r == 3;
    return *this;
}

Matrix4& Matrix4::setRotationVector(const Vec3& v)
{
    Vec3 n;
    double angle;
    normalizeVec3(n, v, &angle);
    if (angle < 0.00001)
        return setIdentity();
    const double c = cos(angle), s = sin(angle), t = 1 - c;
    return setFrame({}, {c + t * n.x * n.x, t * n.x * n.y + s * n.z, t * n.x * n.z - s * n.y},
                    {t * n.x * n.y - s * n.z, c + t * n.y * n.y, t * n.y * n.z + s * n.x},
                    {t * n.x * n.z + s * n.y, t * n.y * n.z - s * n.x, c + t * n.z * n.z});
}

Matrix4& Matrix4::setAxisAngle(const Vec3& axis, double radians)
{
    return setRotationVector(axis * radians);
}

Matrix4& Matrix4::setEulerRotation(double ax, double ay, double az, const char* order)
{
    if (!order)
        order = "xyz";
    setIdentity();
    for (size_t i = strlen(order); i-- > 0;) {
        const int axis = (order[i] | 0x20) - 'x';
        if (axis < 0 || axis > 2)
            break;
        const double angle = Vec3(ax, ay, az).component(axis) * radiansPerDegree;
        const double c = cos(angle), s = sin(angle);
        // The turn takes the first of the other two axes to the second.
        const int from = (axis + 1) % 3, to = (axis + 2) % 3;
        for (auto& row : m) {
            const double a = row[from], b = row[to];
            row[from] = a * c - b * s;
            row[to] = b * c + a * s;
        }
    }
    return *this;
}

void Matrix4::getEulerRotation(double& ax, double& ay, double& az, const char* order) const
{
    int found = 0;
    static const char* const orders[] = {"xyz", "xzy", "yxz", "yzx", "zxy", "zyx"};
    for (int n = 0; order && n < 6; n++)
        if (!strncmp(order, orders[n], 3))
            found = n;

    // For the order i, j, k the matrix is Rk × Rj × Ri. Orders that run backwards round x, y, z turn the signs.
    const int i = orders[found][0] - 'x', j = orders[found][1] - 'x', k = orders[found][2] - 'x';
    const int sign = j == (i + 1) % 3 ? 1 : -1;
    double angle[3];
    angle[j] = asin(std::clamp(sign * m[k][i], -1.0, 1.0));
    if (std::abs(cos(angle[j])) >= 0.001) {
        angle[i] = atan2(-sign * m[k][j], m[k][k]);
        angle[k] = atan2(-sign * m[j][i], m[i][i]);
    } else {
        // The outer two turn about one axis: one of them takes it all.
        const bool first = !strcmp(orders[found], "xzy") || !strcmp(orders[found], "yxz");
        angle[first ? k : i] = 0;
        angle[first ? i : k] = atan2(sign * (first ? m[j][k] : m[i][j]), m[j][j]);
    }
    ax = angle[0] / radiansPerDegree;
    ay = angle[1] / radiansPerDegree;
    az = angle[2] / radiansPerDegree;
}

Vec3 Matrix4::axis(int i) const
{
    return i >= 0 && i < 3 ? Vec3(m[i][0], m[i][1], m[i][2]) : Vec3();
}

Vec3 Matrix4::translation() const
{
    return {m[3][0], m[3][1], m[3][2]};
}

double Matrix4::volume() const
{
    return dot(axis(0), cross(axis(1), axis(2)));
}

bool Matrix4::isIdentity() const
{
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++)
            if (!(std::abs(m[r][c] - (r == c)) <= 0.00001))
                return false;
    return true;
}

// Gauss-Jordan elimination beside an identity
int Matrix4::invert()
{
    Matrix4 left = *this, right;
    for (int c = 0; c < 4; c++) {
        int pivot = c;
        for (int r = c + 1; r < 4; r++)
            if (std::abs(left.m[r][c]) > std::abs(left.m[pivot][c]))
                pivot = r;
        const double divisor = left.m[pivot][c];
        if (divisor == 0)
            return -1;
        std::swap(left.m[c], left.m[pivot]);
        std::swap(right.m[c], right.m[pivot]);
        for (int i = 0; i < 4; i++) {
            left.m[c][i] /= divisor;
            right.m[c][i] /= divisor;
        }
        for (int r = 0; r < 4; r++) {
            const double factor = left.m[r][c];
            for (int i = 0; r != c && i < 4; i++) {
                left.m[r][i] -= factor * left.m[c][i];
                right.m[r][i] -= factor * right.m[c][i];
            }
        }
    }
    *this = right;
    return 0;
}

void multiplyMatrices(Matrix4& out, const Matrix4& a, const Matrix4& b)
{
    Matrix4 product;
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++)
            product.m[r][c] =
                a.m[r][0] * b.m[0][c] + a.m[r][1] * b.m[1][c] + a.m[r][2] * b.m[2][c] + a.m[r][3] * b.m[3][c];
    out = product;
}

void scaleMatrix(Matrix4& out, const Matrix4& m, double s)
{
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++)
            out.m[r][c] = m.m[r][c] * s;
}

void transposeMatrix(Matrix4& out, const Matrix4& m)
{
    const Matrix4 from = m;
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++)
            out.m[r][c] = from.m[c][r];
}

void invertMatrix(Matrix4& out, const Matrix4& m)
{
    out = m;
    out.invert();
}

double rotationDistanceSquared(const Matrix4& a, const Matrix4& b)
{
    double sum = 0;
    for (int i = 0; i < 3; i++) {
        const Vec3 difference = a.axis(i) - b.axis(i);
        sum += dot(difference, difference);
    }
    return sum;
}

void transformPoint(Vec3& out, const Matrix4& m, const Vec3& p)
{
    const auto& e = m.m;
    out = {p.x * e[0][0] + p.y * e[1][0] + p.z * e[2][0] + e[3][0],
           p.x * e[0][1] + p.y * e[1][1] + p.z * e[2][1] + e[3][1],
           p.x * e[0][2] + p.y * e[1][2] + p.z * e[2][2] + e[3][2]};
}

void transformPointF(Vec3f& out, const Matrix4& m, const Vec3f& p)
{
    out = Vec3f(Vec3(p) * m);
}

void transformPoint2D(Vec2& out, const Matrix4& m, double x, double y)
{
    const Vec3 point = Vec3(x, y, 0) * m;
    out = {point.x, point.y};
}

void transformPointColumns(Vec3& out, const Vec3& p, const Matrix4& m)
{
    Matrix4 rows;
    transposeMatrix(rows, m);
    transformPoint(out, rows, p);
}
