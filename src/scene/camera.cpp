#include "scene/camera.h"

#include "render/render_host.h"
#include "scene/keywords.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

static const double radiansPerDegree = 3.1415927 / 180;

// ---- Settings

Camera::Camera(SceneX* scene, int type, const char* name) : DAGNode(scene, type, name)
{
    m_transform.setRotationOrder("zyx");
}

Camera::Camera(SceneX* scene, int type, const char* name, Camera& other) : DAGNode(scene, type, name, other)
{
    copyAllSettings(other);
}

Camera::Camera(SceneX* scene, Camera& other) : DAGNode(scene, other)
{
    copyAllSettings(other);
}

// Nodes below it are about to be moved to its parent, by a placement that must be up to date.
Camera::~Camera()
{
    Camera::transform();
}

void Camera::copyAllSettings(const Camera& other)
{
    copySettings(other);
    setLensType(other.m_lensType);
}

void Camera::copyFrom(Camera& other)
{
    copyTransform(other);
    copySettings(other);
}

void Camera::setLensType(const char* text)
{
    char copy[sizeof m_lensType]; // the text may be our own
    std::snprintf(copy, sizeof copy, "%.7s", text);
    std::copy_n(copy, sizeof copy, m_lensType);
}

void Camera::getLensType(char out[8]) const
{
    std::copy_n(m_lensType, sizeof m_lensType, out);
}

int Camera::setLens(double focalLength)
{
    if (!(focalLength > 0))
        return -1;
    m_settings.lens = focalLength;
    return 0;
}

int Camera::setAperture(double width)
{
    if (!(width > 0))
        return -1;
    m_settings.aperture = width;
    return 0;
}

int Camera::setFieldOfView(double degrees)
{
    if (!(degrees > 0 && degrees < 180))
        return -1;
    return setLens(m_settings.aperture / 2 / std::tan(degrees * radiansPerDegree / 2));
}

double Camera::getFieldOfView() const
{
    return 2 * std::atan2(m_settings.aperture / 2, m_settings.lens) / radiansPerDegree;
}

void CameraState::copyPlacement(const CameraState& other)
{
    eye = other.eye;
    target = other.target;
    distance = other.distance;
    tumbleLeftRight = other.tumbleLeftRight;
    tumbleUpDown = other.tumbleUpDown;
    roll = other.roll;
}

void Camera::getState(CameraState& state, bool withSettings) const
{
    state.eye = getEye();
    state.target = getTarget();
    state.distance = getDistance();
    state.tumbleLeftRight = getTumbleLeftRight();
    state.tumbleUpDown = getTumbleUpDown();
    state.roll = getRoll();
    if (!withSettings)
        return;
    state.mode = getMode();
    state.projection = getProjection();
    getLensType(state.lensType);
    state.aperture = getAperture();
    state.orthoWidth = getOrthoWidth();
}

void Camera::setState(const CameraState& state, bool withSettings)
{
    setEye(state.eye);
    setTarget(state.target);
    setDistance(state.distance);
    setTumbleLeftRight(state.tumbleLeftRight);
    setTumbleUpDown(state.tumbleUpDown);
    setRoll(state.roll);
    if (!withSettings)
        return;
    setMode(state.mode);
    setProjection(state.projection);
    setLensType(state.lensType);
    setAperture(state.aperture);
    setOrthoWidth(state.orthoWidth);
}

// ---- Placement

Transform& Camera::transform()
{
    const Settings& s = m_settings;
    Matrix4 placement;
    if (s.mode == ORBIT || s.mode == HANDHELD) {
        const Vec3& centre = s.mode == ORBIT ? s.target : s.eye;
        placement = Matrix4().setTranslation(0, 0, s.mode == ORBIT ? s.distance : 0) *
                    Matrix4().setEulerRotation(s.tumbleUpDown, s.tumbleLeftRight, 0, "zyx") *
                    Matrix4().setTranslation(centre);
    } else if (s.mode == LOOKAT) {
        const auto unitOr = [](const Vec3& v, const Vec3& fallback) { return v == Vec3() ? fallback : unit(v); };
        const Vec3 z = unitOr(s.eye - s.target, {0, 0, 1}), x = unitOr(cross({0, 1, 0}, z), {1, 0, 0});
        placement.setFrame(s.eye, x, cross(z, x), z);
    } else {
        return m_transform;
    }
    m_transform.setMatrix(Matrix4().setEulerRotation(0, 0, s.roll) * placement);
    return m_transform;
}

// ---- Projections

void Camera::orthoExtents(double& left, double& right, double& bottom, double& top) const
{
    right = m_settings.orthoWidth / 2;
    left = -right;
    top = right / m_settings.aspect;
    bottom = -top;
}

// Half of what the aperture or the ortho width spans, on the near plane
double Camera::halfWidth(double underScan) const
{
    const Settings& s = m_settings;
    return (1 + underScan) * (s.projection == PERSPECTIVE ? s.nearClip * s.aperture / s.lens : s.orthoWidth) / 2;
}

Matrix4 Camera::projectionFor(double halfWidth, double halfHeight, double ox, double oy, ViewWindow* window) const
{
    const double w = 2 * halfWidth, h = 2 * halfHeight, n = m_settings.nearClip, f = m_settings.farClip;
    const double x = 2 * ox, y = 2 * oy; // the window's middle, in half widths and heights
    if (window)
        *window = {(x - 1) * halfWidth, (x + 1) * halfWidth, (y + 1) * halfHeight, (y - 1) * halfHeight};
    Matrix4 out;
    auto& m = out.m;
    if (m_settings.projection == PERSPECTIVE) {
        m[0][0] = 2 * n / w;
        m[1][1] = 2 * n / h;
        m[2][0] = x;
        m[2][1] = y;
        m[2][2] = -1;
        m[2][3] = -1;
        m[3][2] = -2 * f * n / (f - n);
        m[3][3] = 0;
    } else {
        m[0][0] = 2 / w;
        m[1][1] = 2 / h;
        m[2][2] = -2 / (f - n);
        m[3][0] = -x;
        m[3][1] = -y;
        m[3][2] = -(f + n) / (f - n);
    }
    return out;
}

// How much more than the frame's width a wider view shows
static double widening(double aspect, double viewAspect)
{
    return viewAspect > 0 && viewAspect < aspect ? aspect / viewAspect : 1;
}

Matrix4 Camera::projectionFitted(double pixelAspect, double ox, double oy, double viewAspect, ViewWindow* window) const
{
    const double w = halfWidth(m_settings.underScan) * widening(m_settings.aspect, viewAspect);
    return projectionFor(w, w / (pixelAspect * m_settings.aspect), ox, oy, window);
}

Matrix4 Camera::projectionVertical(double pixelAspect, double ox, double oy, double viewAspect,
                                   ViewWindow* window) const
{
    const double h = halfWidth(m_settings.underScan) * widening(m_settings.aspect, viewAspect);
    return projectionFor(h * pixelAspect * m_settings.aspect, h, ox, oy, window);
}

Matrix4 Camera::projectionForImage(double pixelAspect, double imageAspect, double ox, double oy,
                                   ViewWindow* window) const
{
    const double w = halfWidth(m_settings.underScan);
    return projectionFor(w, w / (pixelAspect * imageAspect), ox, oy, window);
}

Matrix4 Camera::projectionForImageFit(double pixelAspect, double imageAspect, double ox, double oy) const
{
    double w = halfWidth(m_settings.underScan), h = w / (pixelAspect * imageAspect);
    if (m_settings.projection == PERSPECTIVE) {
        w = h * m_settings.aspect;
    } else if (imageAspect < m_settings.aspect) {
        h = w / (pixelAspect * m_settings.aspect);
        w = h * pixelAspect * imageAspect;
    }
    return projectionFor(w, h, ox, oy, nullptr);
}

Matrix4 Camera::projectionMatrix(double viewAspect) const
{
    const double w = halfWidth(0);
    return projectionFor(w, w / viewAspect, 0, 0, nullptr);
}

Segment3 Camera::cameraRay(double u, double v) const
{
    const Settings& s = m_settings;
    const auto pointAt = [&](double depth) {
        const double w = s.projection == PERSPECTIVE ? depth * s.aperture / s.lens : s.orthoWidth;
        return Vec3((u - 0.5) * w, (v - 0.5) * w / s.aspect, -depth);
    };
    return {pointAt(s.nearClip), pointAt(s.farClip)};
}

Segment3 Camera::worldRay(double u, double v)
{
    const Segment3 ray = cameraRay(u, v);
    const Matrix4 world = worldMatrix();
    return {ray.start * world, ray.end * world};
}

// ---- What is seen

void Camera::updateFrustumPlanes(const float modelView[16], const float projection[16])
{
    double row[4][4] = {}; // of projection × modelView
    for (int r = 0; r < 4; r++)
        for (int c = 0; c < 4; c++)
            for (int i = 0; i < 4; i++)
                row[r][c] += double(projection[r + 4 * i]) * modelView[i + 4 * c];
    const auto plane = [&](int r, int sign) {
        return Plane{row[3][0] + sign * row[r][0], row[3][1] + sign * row[r][1], row[3][2] + sign * row[r][2],
                     row[3][3] + sign * row[r][3]};
    };
    for (int r = 0; r < 3; r++) {
        m_frustumPlanes[2 * r] = plane(r, 1);
        m_frustumPlanes[2 * r + 1] = plane(r, -1);
    }
}

bool Camera::isBoxVisible(const Box3& box) const
{
    Vec3 corners[8];
    box.corners(corners);
    return std::none_of(m_frustumPlanes, m_frustumPlanes + 6, [&](const Plane& plane) {
        return std::all_of(corners, corners + 8, [&](const Vec3& p) { return dot(plane.normal(), p) + plane.d < 0; });
    });
}

void Camera::frameAll(double margin, bool local)
{
    Array<DAGNode*> shown;
    for (int i = 0; i < scene()->objectCount(); i++) {
        Object* object = scene()->objectAt(i);
        auto* whole = static_cast<Object*>(scene()->selectableAncestor(object)); // a part hides with it
        if (whole->isEnabled() && renderHost().isObjectShown(*whole))
            shown.append(object);
    }
    frameMembers(shown, margin, local);
}

void Camera::frameFirstSelected(double margin, bool local)
{
    Array<DAGNode*> first;
    if (auto* object = dynamic_cast<Object*>(scene()->primarySelection()))
        first.append(object);
    frameMembers(first, margin, local);
}

// The objects in a node's branch that have no others below them
static void collectObjects(DAGNode& node, Array<DAGNode*>& out)
{
    const int before = out.count();
    for (int i = 0; i < node.childCount(); i++)
        if (DAGNode* child = node.child(i))
            collectObjects(*child, out);
    if (out.count() == before && node.memberType() == ObjectMember)
        out.append(&node);
}

void Camera::frameSelection(double margin, bool local)
{
    Array<DAGNode*> objects;
    for (SceneMember* member : scene()->selection())
        if (auto* node = dynamic_cast<DAGNode*>(member))
            collectObjects(*node, objects);
    frameMembers(objects, margin, local);
}

static bool hasExtent(const Box3& box)
{
    return box.xmax > box.xmin || box.ymax > box.ymin || box.zmax > box.zmin;
}

void Camera::frameMembers(const Array<DAGNode*>& members, double margin, bool local)
{
    Box3 box;
    Array<Vec3> points;
    for (DAGNode* member : members) {
        const Box3 own = local ? member->localBounds(PreviewQuality) : member->geometryBounds(PreviewQuality);
        if (!hasExtent(own)) // nothing to see
            continue;
        Vec3 corners[8];
        own.corners(corners);
        const Matrix4 toWorld = local ? Matrix4() : member->worldMatrix(); // after the bounds: a new mesh may move it
        for (const Vec3& corner : corners) {
            points.append(corner * toWorld);
            box.extend(*points.fromEnd(0));
        }
    }
    frameBoxPoints(box, points, margin, false);
}

void Camera::frameBoxPoints(const Box3& box, const Array<Vec3>& points, double margin, bool vertical)
{
    if (!hasExtent(box))
        return;
    Settings& s = m_settings;

    // Aim at the middle
    const Vec3 centre = box.centre();
    Matrix4 world = worldMatrix();
    if (s.mode == ORBIT) {
        s.target = centre;
    } else if (s.mode == HANDHELD) {
        const Vec3 way = centre - world.translation(), x = unit(world.axis(0)), y = unit(world.axis(1));
        s.eye += x * dot(way, x) + y * dot(way, y);
    } else if (s.mode == LOOKAT) {
        s.target = centre;
        s.eye = centre + world.axis(2);
    }

    // Step back until the outermost point is seen
    world = worldMatrix();
    Matrix4 toCamera;
    invertMatrix(toCamera, world);
    double back = points.count() ? -1e20 : 0, halfWidth = 0;
    for (const Vec3& point : points) {
        const Vec3 p = point * toCamera;
        const double x = std::abs(p.x), y = std::abs(p.y) * s.aspect;
        const double outward = std::max(x, y) / (s.scaleVertically ? s.aspect : 1);
        back = std::max(back, outward * (margin + 1) * 2 * s.lens / s.aperture + p.z);
        halfWidth = std::max({halfWidth, x, y});
    }
    if (s.projection == ORTHOGRAPHIC) // which sees the same from anywhere: it gets room to turn
        back = std::max(back, 2 * length(centre - Vec3(box.xmin, box.ymin, box.zmin)) + (centre * toCamera).z);
    if (s.mode == ORBIT)
        s.distance += back;
    else if (s.mode != TRANSFORM)
        s.eye += world.axis(2) * back;
    s.orthoWidth = 2 * (margin + 1) * halfWidth / (vertical ? s.aspect : 1);

    // All of it lies between the clip distances, with room to turn it
    invertMatrix(toCamera, worldMatrix());
    double nearest = 1e20, farthest = 0;
    for (const Vec3& point : points) {
        const double depth = -(point * toCamera).z;
        nearest = std::min(nearest, depth);
        farthest = std::max(farthest, depth);
    }
    if (farthest > s.farClip)
        s.farClip = 2 * farthest;
    if (nearest > 0 && nearest < s.nearClip)
        s.nearClip = nearest / 2;
}

// ---- Text

static const char* const modeWords[] = {"ORBIT", "HANDHELD", "LOOKAT", "TRANSFORM"};
static const char* const projectionWords[] = {"PERSPECTIVE", "ORTHOGRAPHIC"};

int Camera::write(CommandIO& io)
{
    DAGNode::write(io);
    const Settings& s = m_settings;
    io.print("mode %s\n", modeWords[std::clamp<int>(s.mode, ORBIT, TRANSFORM)]);
    // '#' would begin a comment.
    const bool isNumber = m_lensType[0] && !m_lensType[std::strspn(m_lensType, "0123456789")];
    io.print(isNumber ? "lens-type %s\n" : "lens-type \"%s\"\n", Escaped(m_lensType).text);
    io.print("projection %s\n", projectionWords[s.projection != PERSPECTIVE]);
    io.printNumbers("aspect", s.aspect);
    io.printNumbers("lens", s.lens);
    io.printNumbers("aperture", s.aperture);
    io.printNumbers("clip", s.nearClip, s.farClip);
    io.printNumbers("eye", s.eye);
    io.printNumbers("target", s.target);
    io.printNumbers("distance", s.distance);
    io.printNumbers("tumble-left-right", s.tumbleLeftRight);
    io.printNumbers("tumble-up-down", s.tumbleUpDown);
    io.printNumbers("roll", s.roll);
    io.printNumbers("ortho-width", s.orthoWidth);
    io.printNumbers("under-scan", s.underScan);
    return io.print("scale-vertically %d\n", s.scaleVertically);
}

static int readMode(CommandIO& io, CommandEnabler& camera)
{
    const int mode = readWord(io, modeWords);
    if (mode < 0)
        return -1;
    static_cast<Camera&>(camera).setMode(mode);
    return 0;
}

static int readProjection(CommandIO& io, CommandEnabler& camera)
{
    const int projection = readWord(io, projectionWords);
    if (projection < 0)
        return -1;
    static_cast<Camera&>(camera).setProjection(projection);
    return 0;
}

// Older files have lens types like #135 without quotes: they read as comments, and the next line follows.
static int readLensType(CommandIO& io, CommandEnabler& camera)
{
    char type[256];
    if (io.readToken(type, sizeof type))
        return 0;
    if (!std::strcmp(type, "projection"))
        return readProjection(io, camera);
    static_cast<Camera&>(camera).setLensType(type);
    return 0;
}

static int readClip(CommandIO& io, CommandEnabler& camera)
{
    double clip[2];
    if (!io.readVec2(clip))
        static_cast<Camera&>(camera).setClip(clip[0], std::max(clip[1], 30000.0));
    return 0;
}

void Camera::addCameraKeywords(Registry& table)
{
    addNodeKeywords(table);
    addCommands(table, {
                           {"mode", readMode},
                           {"lens-type", readLensType},
                           {"projection", readProjection},
                           {"aspect", setting<&Camera::setAspect>},
                           {"lens", setting<&Camera::setLens>},
                           {"aperture", setting<&Camera::setAperture>},
                           {"clip", readClip},
                           {"eye", setting<&Camera::setEye>},
                           {"target", setting<&Camera::setTarget>},
                           {"distance", setting<&Camera::setDistance>},
                           {"tumble-left-right", setting<&Camera::setTumbleLeftRight>},
                           {"tumble-up-down", setting<&Camera::setTumbleUpDown>},
                           {"roll", setting<&Camera::setRoll>},
                           {"ortho-width", setting<&Camera::setOrthoWidth>},
                           {"under-scan", setting<&Camera::setUnderScan>},
                           {"scale-vertically", setting<&Camera::setScaleVertically>},
                           {"end", endBlock},
                       });
}

CameraX::CameraX(SceneX* scene, const char* name) : Camera(scene, CameraMember, name)
{
    setMode(ORBIT);
}

Registry& CameraX::keywordTable()
{
    static Registry& table = newKeywordTable(addCameraKeywords, {});
    return table;
}
