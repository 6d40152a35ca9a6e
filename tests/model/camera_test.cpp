// Cameras: where they stand, what they see, and how they frame objects.
#include "anim/flag_cluster.h"
#include "member_text.h"
#include "near.h"
#include "scene/camera.h"
#include "scene/frustum.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <cmath>
#include <gtest/gtest.h>

// Where a point lies in the picture: 0 to 1 from left to right and from bottom to top
static Vec2 placeInPicture(Camera& camera, const Matrix4& projection, const Vec3& point)
{
    Matrix4 toCamera;
    invertMatrix(toCamera, camera.worldMatrix());
    const Vec3 seen = point * toCamera, clip = seen * projection;
    const double w = seen.z * projection.m[2][3] + projection.m[3][3];
    return {(clip.x / w + 1) / 2, (clip.y / w + 1) / 2};
}

TEST(Camera, StandsWhereItsModeSays)
{
    const struct {
        int mode;
        double leftRight, upDown, roll;
        Vec3 eye, place, ahead, up;
    } cases[] = {
        {Camera::ORBIT, 0, 0, 0, {9, 9, 9}, {1, 0, 100}, {0, 0, -1}, {0, 1, 0}},
        {Camera::ORBIT, 90, 0, 0, {9, 9, 9}, {101, 0, 0}, {-1, 0, 0}, {0, 1, 0}},
        {Camera::ORBIT, 0, -90, 0, {9, 9, 9}, {1, 100, 0}, {0, -1, 0}, {0, 0, -1}},
        {Camera::ORBIT, 0, 0, 90, {9, 9, 9}, {1, 0, 100}, {0, 0, -1}, {-1, 0, 0}},
        {Camera::HANDHELD, 90, 0, 0, {2, 3, 4}, {2, 3, 4}, {-1, 0, 0}, {0, 1, 0}},
        {Camera::LOOKAT, 50, 50, 0, {1, 0, -7}, {1, 0, -7}, {0, 0, 1}, {0, 1, 0}},
        {Camera::LOOKAT, 0, 0, 90, {1, 0, 7}, {1, 0, 7}, {0, 0, -1}, {-1, 0, 0}},
        {Camera::LOOKAT, 0, 0, 0, {1, 5, 0}, {1, 5, 0}, {0, -1, 0}, {0, 0, -1}}, // straight from above
        {Camera::LOOKAT, 0, 0, 0, {1, 0, 0}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}},  // at its own target
    };
    SceneX scene;
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        CameraX camera(&scene, "camera");
        camera.setTarget({1, 0, 0});
        camera.setMode(c.mode);
        camera.setTumbleLeftRight(c.leftRight);
        camera.setTumbleUpDown(c.upDown);
        camera.setRoll(c.roll);
        camera.setEye(c.eye);
        const Matrix4 world = camera.worldMatrix();
        expectNear(world.translation(), c.place, 1e-5);
        expectNear(-world.axis(2), c.ahead, 1e-5);
        expectNear(world.axis(1), c.up, 1e-5);

        // A copy that takes its placement from its own transform stands there too.
        CameraX copy(&scene, "copy", camera);
        copy.setMode(Camera::TRANSFORM);
        EXPECT_LT(rotationDistanceSquared(copy.worldMatrix(), world), 1e-10);
        copy.transform().setScale({1, 1, 1});
        EXPECT_LT(rotationDistanceSquared(copy.worldMatrix(), world), 1e-10);
    }
}

TEST(Camera, RaysMeetThePointsOfThePicture)
{
    SceneX scene;
    CameraX camera(&scene, "camera");
    camera.setTumbleLeftRight(30);
    camera.setTumbleUpDown(-20);
    camera.setAspect(1.5);
    for (int projection : {Camera::PERSPECTIVE, Camera::ORTHOGRAPHIC})
        for (const Vec2& p : {Vec2{0, 0}, Vec2{0.5, 0.5}, Vec2{0.9, 0.2}, Vec2{1, 1}}) {
            camera.setProjection(projection);
            const Segment3 ray = camera.worldRay(p.x, p.y);
            for (double depth : {0.0, 0.01, 1.0}) {
                const Vec3 point = ray.start + (ray.end - ray.start) * depth;
                for (const Matrix4& matrix :
                     {camera.projectionForImage(1, 1.5, 0, 0), camera.projectionFitted(1, 0, 0, 0),
                      camera.projectionMatrix(1.5), camera.projectionForImageFit(1, 1.5, 0, 0)}) {
                    const Vec2 seen = placeInPicture(camera, matrix, point);
                    EXPECT_NEAR(seen.x, p.x, 1e-6);
                    EXPECT_NEAR(seen.y, p.y, 1e-6);
                }
            }
        }
}

TEST(Camera, WiderViewsKeepTheFrame)
{
    SceneX scene;
    CameraX camera(&scene, "camera");
    ViewWindow frame, wide, tile, upright;
    camera.setAspect(1);
    camera.projectionFitted(1, 0, 0, 1, &frame);
    camera.setAspect(2); // a view twice as wide as the frame
    camera.projectionFitted(1, 0, 0, 1, &wide);
    EXPECT_NEAR(wide.right, 2 * frame.right, 1e-12);
    EXPECT_NEAR(wide.top, frame.top, 1e-12);
    camera.projectionForImage(1, 2, 0.5, -1, &tile);
    EXPECT_NEAR(tile.left, 0, 1e-12);
    EXPECT_NEAR(tile.top, -frame.right / 2, 1e-12);
    camera.setProjection(Camera::ORTHOGRAPHIC);
    camera.projectionVertical(1, 0, 0, 0, &upright); // the ortho width is the height
    EXPECT_NEAR(upright.top, 200, 1e-9);
    EXPECT_NEAR(upright.right, 400, 1e-9);
}

class Block : public Object
{
public:
    Block(SceneX* scene) : Object(scene, "block") {}
    Box3 geometryBounds(int) override { return {-50, 50, -20, 20, -30, 30}; }
    Registry& keywordTable() override { return newKeywordTable({}); }
    const char* className() const override { return "Block"; }
};

// How far the objects reach from the middle of the picture; 0.5 is its edge.
static double widestOf(Camera& camera, const Array<Object*>& objects)
{
    double widest = 0;
    for (Object* object : objects) {
        const Box3 bounds = object->geometryBounds(PreviewQuality);
        Vec3 corners[8];
        bounds.corners(corners);
        for (const Vec3& corner : corners) {
            const Vec2 p = placeInPicture(camera, camera.projectionForImage(1, camera.getAspect(), 0, 0),
                                          corner * object->worldMatrix());
            widest = std::max({widest, std::abs(p.x - 0.5), std::abs(p.y - 0.5)});
        }
    }
    return widest;
}

TEST(Camera, FramesAllObjects)
{
    SceneX scene;
    auto *near = new Block(&scene), *far = new Block(&scene), *hidden = new Block(&scene);
    far->transform().setTranslation({300, 50, -80});
    far->transform().setRotation({20, 30, 40});
    hidden->transform().setTranslation({90000, 0, 0});
    hidden->setFlag(true, DAGNode::Disabled);
    far->setFlag(true, DAGNode::Hidden); // as the last render left it
    Array<Object*> shown;
    shown.append(near);
    shown.append(far);

    auto* camera = new CameraX(&scene, "camera");
    for (int mode : {Camera::ORBIT, Camera::HANDHELD, Camera::LOOKAT})
        for (int projection : {Camera::PERSPECTIVE, Camera::ORTHOGRAPHIC})
            for (double aspect : {0.5, 2.0}) {
                camera->setMode(mode);
                camera->setProjection(projection);
                camera->setAspect(aspect);
                camera->setTumbleLeftRight(25);
                camera->setTumbleUpDown(-35);
                camera->frameAll(0.1, false);
                EXPECT_NEAR(widestOf(*camera, shown), 0.5 / 1.1, 0.001)
                    << "mode " << mode << ", projection " << projection << ", aspect " << aspect;
            }

    // Flat and empty boxes
    const double width = camera->getOrthoWidth();
    camera->frameBoxPoints({5, 5, 5, 5, 5, 5}, Array<Vec3>(), 0.1, false);
    EXPECT_EQ(camera->getOrthoWidth(), width);
    Array<Vec3> line;
    line.append({-30, 0, 0});
    line.append({30, 0, 0});
    camera->setMode(Camera::ORBIT);
    camera->setTumbleLeftRight(0);
    camera->setAspect(2);
    camera->frameBoxPoints({-30, 30, 0, 0, 0, 0}, line, 0.5, true);
    EXPECT_NEAR(camera->getOrthoWidth(), 45, 1e-6); // as a height
}

TEST(Camera, FramesWhatIsSelected)
{
    SceneX scene;
    auto* camera = new CameraX(&scene, "camera");
    auto *single = new Block(&scene), *left = new Block(&scene), *right = new Block(&scene);
    auto* group = new Group(&scene, "group");
    single->transform().setTranslation({0, 900, 0});
    left->transform().setTranslation({-500, 0, 0});
    for (Object* object : {left, right})
        object->setParent(group->ref());
    auto* flag = new FlagCluster(&scene, "flag");
    flag->transform().setTranslation({0, 0, 700});
    flag->worldBounds();

    const auto fills = [&](std::initializer_list<Object*> objects) {
        Array<Object*> list;
        for (Object* object : objects)
            list.append(object);
        EXPECT_NEAR(widestOf(*camera, list), 0.5 / 1.1, 0.001);
    };
    const auto frame = [&](SceneMember* member) {
        scene.select(member);
        camera->frameSelection(0.1, false);
    };
    frame(single);
    fills({single});
    frame(group);
    fills({left, right});
    const auto part = [&](const char* name) { return scene.findObject(name); };
    frame(flag);
    fills({part("flag|Flag"), part("flag|Pole1"), part("flag|Cap1")}); // it has places for more
    flag->flagUnit().showFlagpole = false;
    flag->setChange(0x1800);
    flag->worldBounds();
    frame(flag);
    fills({part("flag|Flag")});

    flag->setFlag(true, DAGNode::Disabled); // its parts don't say so themselves
    camera->frameAll(0.1, false);
    fills({single, left, right});
}

TEST(Camera, FramesObjectsOfAnySize)
{
    for (double size : {1e-5, 1.0, 300.0, 1e5}) {
        SceneX scene;
        auto* camera = new CameraX(&scene, "camera");
        auto* block = new Block(&scene);
        block->transform().setScale({size, size, size});
        camera->frameAll(0.1, false);
        const double distance = length(camera->worldMatrix().translation());
        EXPECT_LT(camera->getNearClip(), distance - 62 * size) << size;
        EXPECT_GT(camera->getFarClip(), distance + 62 * size) << size;

        camera->setProjection(Camera::ORTHOGRAPHIC);
        camera->setAperture(200);
        camera->frameAll(0.1, false);
        EXPECT_GT(length(camera->worldMatrix().translation()), 62 * size) << size; // it can be turned
    }
}

TEST(Camera, KnowsWhichBoxesItMaySee)
{
    SceneX scene;
    CameraX camera(&scene, "camera");
    camera.setClip(1, 1000);
    Matrix4 toCamera;
    invertMatrix(toCamera, camera.worldMatrix());
    float modelView[16], projection[16]; // rows here are columns there
    std::copy_n(&toCamera.m[0][0], 16, modelView);
    const Matrix4 matrix = camera.projectionForImage(1, 1, 0, 0);
    std::copy_n(&matrix.m[0][0], 16, projection);
    camera.updateFrustumPlanes(modelView, projection);
    EXPECT_TRUE(camera.isBoxVisible({-1, 1, -1, 1, -1, 1}));
    EXPECT_TRUE(camera.isBoxVisible({-1, 1, -1, 1, 90, 110}));   // the camera stands in it
    EXPECT_FALSE(camera.isBoxVisible({-1, 1, -1, 1, 101, 110})); // behind it
    EXPECT_FALSE(camera.isBoxVisible({80, 90, -1, 1, -1, 1}));
    EXPECT_FALSE(camera.isBoxVisible({-1, 1, -90, -80, -1, 1}));
}

TEST(Camera, LensAndStates)
{
    SceneX scene;
    CameraX camera(&scene, "camera"), other(&scene, "other");
    EXPECT_NEAR(camera.getFieldOfView(), 38.58, 0.01);
    for (double bad : {0.0, -5.0, 180.0, 400.0, std::nan("")})
        EXPECT_EQ(camera.setFieldOfView(bad), -1);
    EXPECT_EQ(camera.setLens(-5), -1);
    EXPECT_EQ(camera.setAperture(0), -1);
    EXPECT_EQ(camera.getLens(), 50);
    EXPECT_EQ(camera.setFieldOfView(90), 0);
    EXPECT_NEAR(camera.getLens(), 17.5, 1e-5);

    camera.setEye({1, 2, 3});
    camera.setMode(Camera::LOOKAT);
    camera.setLensType("#1234567");
    CameraState state;
    camera.getState(state, false);
    other.setState(state, false);
    EXPECT_EQ(other.getEye(), Vec3(1, 2, 3));
    EXPECT_EQ(other.getMode(), Camera::ORBIT);
    camera.getState(state, true);
    other.setState(state, true);
    EXPECT_EQ(other.getMode(), Camera::LOOKAT);
    char lens[8];
    other.getLensType(lens);
    EXPECT_STREQ(lens, "#123456");
    EXPECT_EQ(other.getLens(), 50); // no state has the lens
}

TEST(Camera, ReadsItsLines)
{
    SceneX scene;
    const struct {
        const char *text, *lens, *message;
        int projection;
        double farClip;
    } cases[] = {
        {"lens-type \"#135\"\nprojection ORTHOGRAPHIC", "#135", "", 1, 30000},
        {"lens-type #135\nprojection ORTHOGRAPHIC", "3", "", 1, 30000}, // as older files have it
        {"lens-type 5\nclip 1 100\nlens -4\nlens none", "5", "", 0, 30000},
        {"clip 1 90000\nmode ORBIT", "3", "", 0, 90000},
        {"mode orbit", "3", "Error processing scene command", 0, 30000},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        CameraX camera(&scene, "camera");
        const std::string message = readInto(camera, c.text);
        EXPECT_EQ(message.substr(0, *c.message ? strlen(c.message) : std::string::npos), c.message);
        char lens[8];
        camera.getLensType(lens);
        EXPECT_STREQ(lens, c.lens);
        EXPECT_EQ(camera.getProjection(), c.projection);
        EXPECT_EQ(camera.getFarClip(), c.farClip);
        EXPECT_EQ(camera.getLens(), 50);
    }
}

TEST(Frustum, FindsWhatARectangleShows)
{
    SceneX scene;
    CameraX camera(&scene, "camera"); // at (0, 0, 100), looking at the origin
    const struct {
        const char* what;
        Vec3 a, b, c;
        bool found;
    } cases[] = {
        {"one corner inside", {0, 0, 0}, {500, 0, 0}, {500, 9, 0}, true},
        {"all corners outside, covers it", {-900, -900, 0}, {900, -900, 0}, {0, 900, 0}, true},
        {"passes by a corner", {20, 0, 0}, {0, 20, 0}, {20, 20, 0}, false},
        {"behind the camera", {0, 0, 101}, {1, 0, 101}, {0, 1, 101}, false},
        {"too far away", {0, 0, -40000}, {1, 0, -40000}, {0, 1, -40000}, false},
        {"beside it", {50, 0, 0}, {60, 0, 0}, {50, 9, 0}, false},
    };
    // Dragged in any direction; and in mirrored space
    const struct {
        double u0, v0, u1, v1, mirror;
    } drags[] = {{0.4, 0.6, 0.6, 0.4, 1}, {0.6, 0.4, 0.4, 0.6, 1}, {0.6, 0.6, 0.4, 0.4, 1}, {0.4, 0.6, 0.6, 0.4, -1}};
    for (const auto& d : drags) {
        const Segment3 rays[] = {camera.worldRay(d.u0, d.v0), camera.worldRay(d.u1, d.v0), camera.worldRay(d.u0, d.v1),
                                 camera.worldRay(d.u1, d.v1)};
        Vec3 corners[8];
        const auto mirrored = [&](const Vec3& p) { return Vec3(p.x * d.mirror, p.y, p.z); };
        for (int i = 0; i < 4; i++) {
            corners[i] = mirrored(rays[i].start);
            corners[i + 4] = mirrored(rays[i].end);
        }
        const ViewFrustum frustum(corners);
        for (const auto& c : cases) {
            ObjDB mesh;
            const int triangle[] = {mesh.addVertex(mirrored(c.a)), mesh.addVertex(mirrored(c.b)),
                                    mesh.addVertex(mirrored(c.c))};
            mesh.addPolygon(MeshFace, 0, 3, triangle, 0, nullptr, 0, nullptr, -1);
            EXPECT_EQ(frustum.meshIntersects(&mesh), c.found) << c.what;
        }
        EXPECT_FALSE(frustum.meshIntersects(nullptr));
    }
}
