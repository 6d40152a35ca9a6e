// What lies under a pixel of a view, and moving nodes to given places.
#pragma once

#include "core/array.h"
#include "core/vectors.h"
#include "scene/globals.h"

class Camera;
class DAGNode;
class Group;
class Object;
class SceneMember;
struct Segment3;

struct PickedElement {
    Object* object = nullptr; // null: nothing was hit
    int element = -1;         // the face
};

// A view of width × height pixels; y counts from its bottom. `useOutputAspect`: it shows just the output frame. `flat`:
// outlines are hit instead of solids. Only objects that are shown count; null: all of the scene.
PickedElement pickAtPixel(Camera* camera, int width, int height, double x, double y, bool useOutputAspect, bool flat,
                          const Array<Object*>* objects = nullptr);
int pickMaterialSlotAtPixel(Camera* camera, int width, int height, double x, double y, Object*& object); // -1: none
PickedElement pickAlongRay(SceneX* scene, const Segment3& ray, bool flat, const Array<Object*>* objects = nullptr);

Vec3 worldPivot(DAGNode& node);
void movePivotTo(DAGNode& node, const Vec3& p);                       // the node moves along
void centreMembersAtOrigin(const Array<DAGNode*>& nodes, bool keepZ); // together
bool centreGroupPivot(Group* group, bool flatZ);                      // only the pivot moves; false without children
