// What lies under a pixel of a view.
#pragma once

#include "core/array.h"
#include "scene/globals.h"

class Camera;
class Object;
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
