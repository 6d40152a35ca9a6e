// Rotations, products and inverses.
#include "core/matrix.h"
#include "near.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

TEST(Matrix, EulerAnglesGiveTheirRotationBack)
{
    for (const char* order : {"xyz", "xzy", "yxz", "yzx", "zxy", "zyx"})
        for (double x = -180; x <= 180; x += 45)
            for (double y = -180; y <= 180; y += 45)
                for (double z = -180; z <= 180; z += 45) {
                    Matrix4 first, second;
                    double ax, ay, az;
                    first.setEulerRotation(x, y, z, order).getEulerRotation(ax, ay, az, order);
                    second.setEulerRotation(ax, ay, az, order);
                    ASSERT_LT(rotationDistanceSquared(first, second), 1e-12)
                        << order << " " << x << " " << y << " " << z;
                }
}

TEST(Matrix, LastLetterOfTheOrderTurnsFirst)
{
    const Vec3 x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    expectNear(y * Matrix4().setEulerRotation(90, 0, 0), z);
    expectNear(x * Matrix4().setEulerRotation(90, 0, 90), z);        // about z to y, then about x to z
    expectNear(x * Matrix4().setEulerRotation(90, 0, 90, "zyx"), y); // about x first: stays
    expectNear(x * Matrix4().setEulerRotation(90, 0, 90, "XYZ"), z);
    expectNear(x * Matrix4().setEulerRotation(90, 0, 90, "x-z"), y); // a foreign letter ends the order
    EXPECT_TRUE(Matrix4().setEulerRotation(90, 0, 90, "").isIdentity());

    double ax, ay, az;
    Matrix4().setEulerRotation(30, 90, 45).getEulerRotation(ax, ay, az);
    EXPECT_EQ(ax, 0); // of two angles about one axis, one takes it all
    EXPECT_NEAR(az, 75, 1e-4);
}

TEST(Matrix, AxisAngleFollowsTheRightHand)
{
    expectNear(Vec3(1, 0, 0) * Matrix4().setAxisAngle({0, 0, 2}, M_PI / 4), {0, 1, 0});
    expectNear(Vec3(1, 2, 3) * Matrix4().setRotationVector({1e-6, 0, 0}), {1, 2, 3});
    const Matrix4 turn = Matrix4().setRotationVector(Vec3(1, 1, 1) * (2 * M_PI / 3 / sqrt(3)));
    expectNear(Vec3(1, 2, 3) * turn, {3, 1, 2});
}

TEST(Matrix, ProductsAndInverseMayReplaceTheirArguments)
{
    Matrix4 m =
        Matrix4().setScale(2, 4, 8) * Matrix4().setEulerRotation(10, 20, 30) * Matrix4().setTranslation(1, 2, 3);
    const Vec3 p(5, -6, 7), moved = p * m;
    Vec3 point = p;
    transformPoint(point, m, point);
    expectNear(point, moved);

    Matrix4 inverse, transposed = m;
    invertMatrix(inverse, m);
    expectNear(moved * inverse, p);
    transposeMatrix(transposed, transposed);
    transformPointColumns(point, p, transposed);
    expectNear(point, moved);
    multiplyMatrices(inverse, m, inverse);
    EXPECT_TRUE(inverse.isIdentity());

    const Matrix4 flat = Matrix4().setScale(1, 0, 1);
    m = flat;
    EXPECT_EQ(m.invert(), -1);
    EXPECT_EQ(rotationDistanceSquared(m, flat), 0);
}

TEST(Angles, AreWrapped)
{
    const double infinity = std::numeric_limits<double>::infinity();
    const struct {
        double angle, wrapped;
    } cases[] = {{-30, 330},    {360, 0}, {725, 5}, {-1e-20, 0}, {3.6e300, std::fmod(3.6e300, 360)},
                 {infinity, 0}, {NAN, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(wrapDegrees(c.angle), c.wrapped) << c.angle;
}

TEST(Box, TakesItsBoundsFromThePoints)
{
    Box3 box, other;
    box.merge(other);
    EXPECT_GT(box.xmin, box.xmax);
    box.extend({1, 2, 3});
    other.extend({-1, 5, 3});
    box.merge(other);
    Vec3 corners[8];
    box.corners(corners);
    EXPECT_EQ(corners[0], Vec3(-1, 2, 3));
    EXPECT_EQ(corners[1], Vec3(1, 2, 3));
    EXPECT_EQ(corners[6], Vec3(-1, 5, 3));
}
