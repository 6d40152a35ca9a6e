// How a frame looks at the world, for the software and the OpenGL path alike.
//
// Eye coordinates: x to the right, y up, and what is seen has a negative z. The distance of a point is -z.
#pragma once

#include "core/matrix.h"

class Camera;
struct RenderContext;
struct ViewWindow;

struct RenderView {
    Matrix4 toWorld, toEye; // of the camera
    bool perspective = true;
    double left = -1, right = 1, bottom = -1, top = 1; // what the picture shows, in a perspective view at distance 1
    double nearClip = 0.1, farClip = 30000;
    double width = 1, height = 1; // of the picture, in pixels
    double pixelScale = 1;        // so many pixels count as one for lines and bumps

    Vec3 eye() const { return toWorld.translation(); }

    // x and y in pixels from the lower left corner, z the distance. Not for points at or behind the eye.
    Vec3 project(const Vec3& p) const
    {
        const double d = perspective ? -p.z : 1;
        return {(p.x / d - left) / (right - left) * width, (p.y / d - bottom) / (top - bottom) * height, -p.z};
    }
    Vec3 unproject(const Vec3& p) const // the other way round
    {
        const double d = perspective ? p.z : 1;
        return {(left + p.x / width * (right - left)) * d, (bottom + p.y / height * (top - bottom)) * d, -p.z};
    }
};

// Lines and bumps are measured in pixels. Above 800 pixels they grow with the frame: in a large photo they would
// vanish, and look otherwise than in the window.
double pixelScaleOf(double width, double height);

// What the camera shows in a picture: a window on its near plane, as the camera's projections give it.
RenderView viewThrough(Camera& camera, const ViewWindow& window, double width, double height);
// Of a picture of the context's output size the camera's aperture spans the width.
RenderView viewOfPicture(Camera& camera, const RenderContext& context);
// Of a light's camera: all distances count when it is orthographic.
RenderView viewOfLight(Camera& camera, double width, double height);
