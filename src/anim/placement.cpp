#include "anim/placement.h"

#include "scene/node.h"

#include <cmath>

Vec3 multiplied(const Vec3& a, const Vec3& b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

Vec3 mean(const Array<Vec3>& points)
{
    Vec3 sum;
    for (const Vec3& point : points)
        sum += point;
    return points.count() ? sum * (1.0 / points.count()) : sum;
}

static Matrix4 rotationMatrix(const Vec3& degrees)
{
    return Matrix4().setEulerRotation(degrees.x, degrees.y, degrees.z);
}

// ---- Placement

Transform Placement::transform() const
{
    Transform out;
    out.setOrigin(origin);
    out.setTranslation(translation);
    out.setRotation(rotation);
    out.setScale(scale);
    return out;
}

// What `turned` makes of a rotation that is turned further by the angles: these add up when nothing was turned before.
static Vec3 turned(const Vec3& rotation, const Vec3& degrees, const Matrix4& turn)
{
    if (rotation == Vec3())
        return degrees;
    return nearestEuler(rotationMatrix(rotation) * turn, rotation + degrees);
}

void Placement::turnAbout(const Vec3& centre, const Vec3& degrees)
{
    if (degrees == Vec3())
        return;
    const Matrix4 turn = rotationMatrix(degrees);
    moveTo(centre + (place() - centre) * turn);
    rotation = turned(rotation, degrees, turn);
}

void Placement::turnAbout(const Vec3& centre, const Matrix4& turn)
{
    moveTo(centre + (place() - centre) * turn);
    rotation = nearestEuler(rotationMatrix(rotation) * turn, rotation);
}

void Placement::sizeAbout(const Vec3& centre, const Vec3& factors)
{
    if (factors == Vec3(1, 1, 1))
        return;
    moveTo(centre + multiplied(place() - centre, factors));
    scale = multiplied(scale, factors);
}

void Placement::setPivot(const Vec3& newOrigin)
{
    const Vec3 way = origin - newOrigin;
    translation += way - multiplied(way, scale) * rotationMatrix(rotation);
    origin = newOrigin;
}

void Placement::multiply(const Matrix4& further)
{
    Transform t = transform();
    t.setMatrix(t.matrix() * further);
    *this = Placement(t);
}

// ---- Differences

bool AnimDelta::isIdentity() const
{
    for (const Vec3& v : {move, turn, size - Vec3(1, 1, 1)})
        if (std::abs(v.x) > 1e-6 || std::abs(v.y) > 1e-6 || std::abs(v.z) > 1e-6)
            return false;
    return true;
}

static double ratio(double a, double b)
{
    return a == b ? 1 : b == 0 ? a : a / b;
}
static Vec3 ratio(const Vec3& a, const Vec3& b)
{
    return {ratio(a.x, b.x), ratio(a.y, b.y), ratio(a.z, b.z)};
}

Placement operator+(const Placement& p, const AnimDelta& d)
{
    Placement out = p;
    out.translation += d.move;
    if (d.turn != Vec3())
        out.rotation = turned(p.rotation, d.turn, rotationMatrix(d.turn));
    out.scale = multiplied(p.scale, d.size);
    return out;
}

static Matrix4 inverseRotation(const Vec3& degrees)
{
    Matrix4 out;
    transposeMatrix(out, rotationMatrix(degrees));
    return out;
}

AnimDelta operator-(const Placement& p, const Placement& q)
{
    Vec3 turn = p.rotation - q.rotation;
    if (q.rotation != Vec3() && turn != Vec3())
        turn = nearestEuler(inverseRotation(q.rotation) * rotationMatrix(p.rotation), turn);
    return {p.translation - q.translation, turn, ratio(p.scale, q.scale)};
}

Placement operator-(const Placement& p, const AnimDelta& d)
{
    Placement out = p;
    out.translation = p.translation - d.move;
    out.rotation = p.rotation - d.turn;
    if (d.turn != Vec3() && out.rotation != Vec3())
        out.rotation = nearestEuler(rotationMatrix(p.rotation) * inverseRotation(d.turn), out.rotation);
    out.scale = ratio(p.scale, d.size);
    return out;
}

// ---- Members

Vec3 elementsCenter(SceneX*, const Array<SceneMember*>& members, Array<Matrix4>& matrices, Array<Matrix4>& matrices2)
{
    Array<Vec3> pivots;
    matrices.clear();
    for (SceneMember* member : members) {
        DAGNode* node = dynamic_cast<DAGNode*>(member);
        matrices.append(node ? node->worldMatrix() : Matrix4());
        if (node)
            pivots.append(node->transform().origin() * *matrices.fromEnd(0));
    }
    matrices2 = matrices;
    return mean(pivots);
}
