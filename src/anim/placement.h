// Where animated things stand: placements, and the differences between them.
//
// All of them are relative to the node that holds the object. What changes a placement never changes its origin, the
// point of the object that it is turned and scaled about.
#pragma once

#include "core/array.h"
#include "scene/globals.h"
#include "scene/transform.h"

class SceneMember;

// The components of a Transform without its matrix: cheap to copy and to change.
struct Placement {
    Vec3 origin, translation, rotation, scale{1, 1, 1}; // degrees, in the order "xyz"

    Placement() = default;
    explicit Placement(const Transform& t)
        : origin(t.origin()), translation(t.translation()), rotation(t.rotation()), scale(t.scale())
    {
    }
    Transform transform() const;

    Vec3 place() const { return origin + translation; } // where the pivot stands
    void moveTo(const Vec3& place) { translation = place - origin; }

    void turnAbout(const Vec3& centre, const Vec3& degrees); // in the order "xyz"; whole turns add up
    void turnAbout(const Vec3& centre, const Matrix4& turn);
    void sizeAbout(const Vec3& centre, const Vec3& factors);

    // The same matrix, told about another pivot.
    void setPivot(const Vec3& newOrigin);
    // Follows the object through a further matrix.
    void multiply(const Matrix4& further);
};

// What leads from one placement to another. The turn is about the pivot.
struct AnimDelta {
    Vec3 move, turn, size{1, 1, 1};

    bool isIdentity() const; // to a millionth
};

Placement operator+(const Placement& p, const AnimDelta& d);
AnimDelta operator-(const Placement& p, const Placement& q); // d with q + d = p
Placement operator-(const Placement& p, const AnimDelta& d); // q with q + d = p

Vec3 multiplied(const Vec3& a, const Vec3& b); // component by component
Vec3 mean(const Array<Vec3>& points);          // (0, 0, 0) for none

// The mean of the members' pivots in the world. Both arrays get the members' world matrices, in the same order.
Vec3 elementsCenter(SceneX* scene, const Array<SceneMember*>& members, Array<Matrix4>& matrices,
                    Array<Matrix4>& matrices2);
