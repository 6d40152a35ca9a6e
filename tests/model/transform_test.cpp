// Placements: a matrix and the values that make it.
#include "near.h"
#include "scene/transform.h"

#include <cmath>
#include <gtest/gtest.h>

struct Placement {
    Vec3 origin, translation, rotation, scale;
    const char* order = "xyz";

    Transform make() const
    {
        Transform out(order);
        out.setOrigin(origin);
        out.setTranslation(translation);
        out.setRotation(rotation);
        out.setScale(scale);
        return out;
    }
};

static const Placement placements[] = {
    {{0, 0, 0}, {5, 0, 0}, {10, 20, 30}, {1, 2, 3}},
    {{1, 2, 3}, {5, -6, 7}, {0, 90, 10}, {1, 1, 1}},
    {{1, 2, 3}, {5, -6, 7}, {30, -90, 45}, {2, 1, 3}},
    {{1, 2, 3}, {5, -6, 7}, {170, 95, -200}, {-1, 1, 1}},
    {{-9, 2, 3}, {5, 6, 7}, {20, 95, 400}, {2, -0.5, -3}, "zyx"},
    {{-9, 2, 3}, {5, 6, 7}, {-20, 50, 40}, {-1, -1, -1}, "zyx"},
    {{1, 2, 3}, {5, 6, 7}, {20, 30, 40}, {2, 0, 3}},
    {{1, 2, 3}, {5, 6, 7}, {20, 30, 40}, {0, 0, 0}},
};

TEST(Transform, PlacesPoints)
{
    const struct {
        Vec3 origin, rotation, scale, from, to;
    } cases[] = {
        {{0, 0, 0}, {0, 0, 0}, {1, 1, 1}, {3, 4, 5}, {3, 4, 5}},
        {{1, 0, 0}, {0, 0, 90}, {1, 1, 1}, {2, 0, 0}, {1, 1, 0}},
        {{1, 0, 0}, {0, 0, 90}, {1, 1, 1}, {1, 0, 0}, {1, 0, 0}},
        {{1, 0, 0}, {0, 0, 0}, {2, 2, 2}, {2, 0, 0}, {3, 0, 0}},
        {{0, 0, 0}, {0, 0, 90}, {3, 1, 1}, {1, 0, 0}, {0, 3, 0}}, // scaled first, then turned
    };
    for (const auto& c : cases)
        expectNear(c.from * Placement{c.origin, {}, c.rotation, c.scale}.make().matrix(), c.to, 1e-6);
}

TEST(Transform, ComponentsFollowTheMatrix)
{
    for (const Placement& p : placements) {
        SCOPED_TRACE(testing::Message() << "rotation " << p.rotation.x << " " << p.rotation.y << " " << p.rotation.z);
        const Matrix4 matrix = p.make().matrix();

        // The same matrix keeps every component, whatever else would make it.
        Transform same = p.make();
        same.setMatrix(matrix);
        EXPECT_EQ(same.rotation(), p.rotation);
        expectNear(same.scale(), p.scale, 1e-9);
        expectNear(same.translation(), p.translation, 1e-9);

        // Components that know nothing of it, as after reading: a mirrored node stays mirrored.
        Transform fresh;
        fresh.setMatrix(matrix);
        fresh.setScale(fresh.scale());
        EXPECT_LT(distance(fresh.matrix(), matrix), 1e-5);

        // Moved under a turned group and back again: the way a node changes its parent.
        const Matrix4 group = Placement{{}, {10, 20, 30}, {0, 0, 90}, {1, 1, 1}}.make().matrix();
        Matrix4 toGroup;
        invertMatrix(toGroup, group);
        Transform moved = p.make();
        moved.setMatrix(matrix * toGroup);
        moved.setScale(moved.scale()); // makes the matrix from the components
        EXPECT_LT(distance(moved.matrix() * group, matrix), 1e-5);
        moved.setMatrix(moved.matrix() * group);
        moved.setScale(moved.scale());
        EXPECT_LT(distance(moved.matrix(), matrix), 1e-5);
    }
}

TEST(Transform, NewOriginMovesTheNode)
{
    Transform t;
    t.setMatrix(Placement{{}, {5, 0, 0}, {0, 0, 90}, {1, 1, 1}}.make().matrix());
    t.setOrigin({1, 0, 0});
    expectNear(t.translation(), {5, 0, 0}, 1e-9);
    expectNear(Vec3(1, 0, 0) * t.matrix(), {6, 0, 0}, 1e-6);
}

TEST(Transform, NearestAnglesMakeTheSameRotation)
{
    const Vec3 near[] = {{0, 0, 0}, {180, 0, 180}, {-700, 100, 35}, {90, 90, 90}};
    for (const char* order : {"xyz", "xzy", "yxz", "yzx", "zxy", "zyx"})
        for (const Vec3& goal : near) {
            const Matrix4 matrix = Matrix4().setEulerRotation(25, -40, 160, order);
            const Vec3 found = nearestEuler(matrix, goal, order);
            EXPECT_LT(rotationDistanceSquared(Matrix4().setEulerRotation(found.x, found.y, found.z, order), matrix),
                      1e-10);
            for (int i = 0; i < 3; i++)
                EXPECT_LE(std::abs(found.component(i) - goal.component(i)), 180.001);
        }
    expectNear(nearestEuler(Matrix4().setEulerRotation(10, 20, 30), {190, 160, 210}), {190, 160, 210}, 1e-5);
    expectNear(nearestEuler(Matrix4().setEulerRotation(0, 0, 0), {360, 0, -360}), {360, 0, -360}, 1e-5);
}

TEST(Transform, InterpolatesTheShortWay)
{
    const auto turned = [](double x, double y, double z) { return Placement{{}, {}, {x, y, z}, {1, 1, 1}}.make(); };
    expectNear(turned(10, 0, 0).interpolate(turned(350, 0, 0), 0.5, false).rotation(), {180, 0, 0}, 1e-6);
    expectNear(turned(10, 0, 0).interpolate(turned(350, 0, 0), 0.5, true).rotation(), {0, 0, 0}, 1e-4);
    // Both are the same turn about y: nothing may move.
    expectNear(turned(180, 170, 180).interpolate(turned(0, 10, 0), 1, true).rotation(), {180, 170, 180}, 1e-4);

    Transform a, b;
    b.setTranslation({8, 0, 0});
    b.setOrigin({0, 4, 0});
    b.setScale({3, 1, 1});
    const Transform half = a.interpolate(b, 0.25, true);
    expectNear(half.translation(), {2, 0, 0}, 1e-9);
    expectNear(half.origin(), {0, 1, 0}, 1e-9);
    expectNear(half.scale(), {1.5, 1, 1}, 1e-9);
}

TEST(Transform, LooksAtItsTarget)
{
    const Vec3 targets[] = {{0, 0, -9}, {3, 0, 0}, {-2, 5, 4}, {0, 7, 0}, {0, -7, 0}, {1, -8, 0.5}};
    for (const Vec3& place : targets) {
        Transform target;
        target.setTranslation(place);
        const Transform look = Transform().lookAt(target, false, true);
        expectNear(Vec3(0, 0, -1) * look.matrix(), place, 1e-4);
        EXPECT_GT((Vec3(0, 1, 0) * look.matrix()).y, -1e-4); // not upside down
    }
    Transform above;
    above.setTranslation({0, 7, 0});
    EXPECT_EQ(Transform().lookAt(above, false, false).rotation(), Vec3(90, 0, 0));
    Transform pivot;
    pivot.setOrigin({0, 0, 5});
    EXPECT_EQ(pivot.lookAt(above, false, false).rotation(), Vec3(90, 0, 0));
    EXPECT_NEAR(pivot.lookAt(above, true, false).rotation().x, 54.46, 0.01);
}
