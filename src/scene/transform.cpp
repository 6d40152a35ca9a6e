#include "scene/transform.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

Transform::Transform(const char* rotationOrder)
{
    setRotationOrder(rotationOrder);
}

void Transform::setRotationOrder(const char* order)
{
    components();
    std::snprintf(m_rotationOrder, sizeof m_rotationOrder, "%.3s", order);
    m_state = MatrixStale;
}

void Transform::set(Vec3 Transform::*component, const Vec3& value)
{
    components();
    this->*component = value;
    m_state = MatrixStale;
}

void Transform::setMatrix(const Matrix4& matrix)
{
    m_matrix = matrix;
    m_state = ComponentsStale;
}

Matrix4 Transform::rotationMatrix() const
{
    const Vec3& angles = rotation();
    return Matrix4().setEulerRotation(angles.x, angles.y, angles.z, m_rotationOrder);
}

const Matrix4& Transform::matrix() const
{
    if (m_state == MatrixStale) {
        m_matrix = Matrix4().setScale(m_scale.x, m_scale.y, m_scale.z) * rotationMatrix();
        const Vec3 offset = m_translation + (m_origin - m_origin * m_matrix);
        m_matrix = m_matrix * Matrix4().setTranslation(offset);
        m_state = Agree;
    }
    return m_matrix;
}

const Transform& Transform::components() const
{
    if (m_state == ComponentsStale)
        decompose();
    return *this;
}

void Transform::decompose() const
{
    m_state = Agree;
    m_translation = m_origin * m_matrix - m_origin;

    // The signs of the scale can't be seen in the matrix, only whether their product is negative. The held ones stay
    // when they fit; else a mirrored node is mirrored along x.
    Vec3 axis[3] = {m_matrix.axis(0), m_matrix.axis(1), m_matrix.axis(2)};
    double* const scale[3] = {&m_scale.x, &m_scale.y, &m_scale.z};
    const double volume = m_matrix.volume();
    double sign[3], size[3], handedness = volume;
    for (int i = 0; i < 3; i++)
        handedness *= sign[i] = *scale[i] < 0 ? -1 : 1;
    for (int i = 0; i < 3; i++) {
        if (!(handedness > 0))
            sign[i] = i == 0 && volume < 0 ? -1 : 1;
        normalizeVec3(axis[i], axis[i], &size[i]);
        axis[i] = axis[i] * sign[i];
        *scale[i] = size[i] * sign[i];
    }

    // The longest axis keeps its direction, the shortest one counts least.
    const int shortest = int(std::min_element(size, size + 3) - size);
    int middle = (shortest + 1) % 3, longest = (shortest + 2) % 3;
    if (size[longest] < size[middle])
        std::swap(middle, longest);
    for (int i : {shortest, middle})
        axis[i] = unit(cross(axis[(i + 1) % 3], axis[(i + 2) % 3]));

    const bool isRotation = dot(axis[0], cross(axis[1], axis[2])) > 0.5; // not when two axes are 0
    const Matrix4 rotation = Matrix4().setFrame({}, axis[0], axis[1], axis[2]);
    if (isRotation && rotationDistanceSquared(rotation, rotationMatrix()) > 1e-10)
        m_rotation = nearestEuler(rotation, m_rotation, m_rotationOrder);
}

Vec3 nearestEuler(const Matrix4& matrix, const Vec3& near, const char* order)
{
    Vec3 first;
    matrix.getEulerRotation(first.x, first.y, first.z, order);
    // Every rotation has a second set of angles: the middle one mirrored, the outer ones half a turn further.
    Vec3 second(first.x + 180, first.y + 180, first.z + 180);
    const int middle = (order[1] | 0x20) - 'x';
    (middle == 0 ? second.x : middle == 1 ? second.y : second.z) = 180 - first.component(middle);

    const auto moveNear = [](double& angle, double goal) {
        angle += 360 * std::round((goal - angle) / 360);
        return std::abs(angle - goal);
    };
    const auto moveAll = [&](Vec3& angles) {
        return moveNear(angles.x, near.x) + moveNear(angles.y, near.y) + moveNear(angles.z, near.z);
    };
    const double firstDistance = moveAll(first);
    return moveAll(second) < firstDistance ? second : first;
}

Transform Transform::interpolate(const Transform& other, double t, bool unwrap) const
{
    const Vec3 goal = unwrap ? nearestEuler(other.rotationMatrix(), rotation(), m_rotationOrder) : other.rotation();
    const auto between = [t](const Vec3& a, const Vec3& b) { return a + (b - a) * t; };
    Transform out(m_rotationOrder);
    out.setOrigin(between(origin(), other.origin()));
    out.setScale(between(scale(), other.scale()));
    out.setTranslation(between(translation(), other.translation()));
    out.setRotation(between(rotation(), goal));
    return out;
}

Transform Transform::lookAt(const Transform& target, bool useOrigins, bool scaleToDistance) const
{
    Vec3 way = target.translation() - translation();
    if (useOrigins)
        way += target.origin() - origin();
    double distance;
    normalizeVec3(way, way, &distance);

    Vec3 angles;
    if (std::abs(way.x) < 0.0001 && std::abs(way.z) < 0.0001) {
        angles.x = way.y > 0 ? 90 : way.y < 0 ? -90 : 0;
    } else {
        const Vec3 right = unit(cross(way, {0, 1, 0}));
        const Matrix4 frame = Matrix4().setFrame({}, right, cross(right, way), -way);
        frame.getEulerRotation(angles.x, angles.y, angles.z);
    }
    Transform out;
    out.setRotation(angles);
    if (scaleToDistance)
        out.setScale({distance, distance, distance});
    return out;
}
