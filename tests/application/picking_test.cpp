// What is picked, and nodes moved to places. (That picking meets what the views show: views_test.)
#include "application.h"
#include "scene/camera.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "views/picking.h"

#include <gtest/gtest.h>

// Cubes in a row behind one another, the first one in front
struct Cubes : SceneX {
    Cubes()
    {
        for (double z : {0, -50, -50})
            ObjectP::makeCube(this, "cube", 20, 20, 20)->transform().setTranslation({0, 0, z});
        camera.setDistance(300);
    }
    CameraX& camera = *new CameraX(this, "camera");
};

TEST(Picking, TakesTheNearestThatIsShown)
{
    const TestApplication application;
    Cubes scene;
    const auto pick = [&](int width, int height, double x, double y) {
        const Object* object = pickAtPixel(&scene.camera, width, height, x, y, false, false).object;
        return object ? scene.objectIndex(object->name()) : -1;
    };
    EXPECT_EQ(pick(101, 101, 50, 50), 0);
    EXPECT_EQ(pick(101, 101, 0, 50), -1);
    EXPECT_EQ(pick(1, 1, 0, 0), 0);
    EXPECT_EQ(pick(1, 101, 0, 0), -1);
    scene.objectAt(0)->setOpacity(0);
    EXPECT_EQ(pick(101, 101, 50, 50), 1); // the third one lies as near
    scene.objectAt(0)->setOpacity(1);
    scene.objectAt(0)->setFlag(true, DAGNode::Disabled);
    EXPECT_EQ(pick(101, 101, 50, 50), 1);

    Array<Object*> list;
    list.append(scene.objectAt(2));
    EXPECT_EQ(pickAtPixel(&scene.camera, 101, 101, 50, 50, true, false, &list).object, list[0]);
    EXPECT_EQ(scene.camera.getAspect(), 1);

    Object* object;
    EXPECT_GE(pickMaterialSlotAtPixel(&scene.camera, 101, 101, 50, 50, object), 0);
    EXPECT_EQ(object, scene.objectAt(1));
    EXPECT_EQ(pickMaterialSlotAtPixel(&scene.camera, 101, 101, 0, 50, object), -1);
    EXPECT_EQ(object, nullptr);

    scene.camera.setClip(0.1, 200);
    EXPECT_EQ(pick(101, 101, 50, 50), -1);
}

TEST(Placement, NodesReachTheirPlaceUnderAnyParent)
{
    Cubes scene;
    Group& group = *new Group(&scene, "group");
    group.transform().setRotation({10, 20, 30});
    group.transform().setScale({2, 2, 2});
    group.transform().setTranslation({4, 5, 6});
    Array<DAGNode*> cubes;
    for (SceneMember* cube : scene.members(ObjectMember)) {
        cubes.append(static_cast<DAGNode*>(cube));
        cubes[cubes.count() - 1]->setParentByName("group");
    }
    const auto distance = [](DAGNode& node, const Vec3& p) { return length(worldPivot(node) - p); };
    movePivotTo(*cubes[0], {7, 8, 9});
    EXPECT_LT(distance(*cubes[0], {7, 8, 9}), 1e-9);
    EXPECT_LT(distance(*cubes[1], {0, 0, -50}), 1e-9);

    centreMembersAtOrigin(cubes, true);
    EXPECT_LT(distance(*cubes[0], {3.5, 4, 9}), 1e-9);
    EXPECT_LT(distance(*cubes[1], {-3.5, -4, -50}), 1e-9);
    centreMembersAtOrigin(cubes, false);
    EXPECT_LT(distance(*cubes[0], {3.5, 4, 29.5}), 1e-9);

    EXPECT_TRUE(centreGroupPivot(&group, false));
    EXPECT_LT(distance(group, {}), 1e-9);
    EXPECT_LT(distance(*cubes[0], {3.5, 4, 29.5}), 1e-9);
    EXPECT_FALSE(centreGroupPivot(new Group(&scene, "empty"), false));
    EXPECT_FALSE(centreGroupPivot(nullptr, false));
}
