// The placement of a node relative to its parent, as components and as a matrix.
//
// A point p goes to (p - origin) × S × R + origin + translation: scaled and turned about the origin, then moved. Either
// side can be set; the other one is made from it when it is next read.
#pragma once

#include "core/matrix.h"

class Transform
{
public:
    explicit Transform(const char* rotationOrder = "xyz"); // the identity

    // Another order turns the same angles into another rotation: set the matrix again to keep that.
    void setRotationOrder(const char* order);

    const Vec3& origin() const { return m_origin; }
    const Vec3& translation() const { return components().m_translation; }
    const Vec3& rotation() const { return components().m_rotation; } // degrees
    const Vec3& scale() const { return components().m_scale; }

    void setOrigin(const Vec3& v) { set(&Transform::m_origin, v); }
    void setTranslation(const Vec3& v) { set(&Transform::m_translation, v); }
    void setRotation(const Vec3& v) { set(&Transform::m_rotation, v); }
    void setScale(const Vec3& v) { set(&Transform::m_scale, v); }

    const Matrix4& matrix() const;
    // The origin stays. Of the angles and signs of the scale that make this matrix, those nearest to the present ones
    // are taken; so a mirrored node stays mirrored along the same axis, and one that becomes mirrored is so along x.
    // Shear is lost when the components are changed.
    void setMatrix(const Matrix4& matrix);

    Matrix4 rotationMatrix() const;

    // From this one (t = 0) to the other (t = 1), component by component. With `unwrap`, each turn takes the short way.
    Transform interpolate(const Transform& other, double t, bool unwrap) const;

    // The rotation that looks from this translation to the target's, at the origin. With `useOrigins`, from pivot to
    // pivot; with `scaleToDistance`, the scale is the distance.
    Transform lookAt(const Transform& target, bool useOrigins, bool scaleToDistance) const;

private:
    const Transform& components() const;
    void decompose() const;
    void set(Vec3 Transform::*component, const Vec3& value);

    Vec3 m_origin;
    mutable Vec3 m_translation, m_rotation, m_scale{1, 1, 1};
    mutable Matrix4 m_matrix;
    mutable enum { Agree, ComponentsStale, MatrixStale } m_state = Agree;
    char m_rotationOrder[4];
};

// The angles, in degrees, that make the rotation of a matrix and lie nearest to `near`.
Vec3 nearestEuler(const Matrix4& matrix, const Vec3& near, const char* order = "xyz");
