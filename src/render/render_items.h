// What a frame draws: which objects, how the faces of each of their materials count, and which lines.
//
// All paths draw these items in this order. Triangle k of a polygon has the corners 0, k + 1 and k + 2. Its front is
// the side to which its corner normals point in the world; the order of its corners tells nothing, it is reversed in
// mirrored objects and in many model files. Only a mesh without normals goes by it: counter-clockwise is the front.
#pragma once

#include "core/matrix.h"
#include "core/packed_mesh.h"

#include <vector>

class CachedTexture;
class CameraX;
class MaterialX;
class Object;
class SceneX;
struct NormalTransform;
struct RenderContext;
struct RenderView;

enum class SurfaceKind {
    None,       // lines alone, or no material at all
    Opaque,     // hides what is behind it
    Matte,      // so does this, but is clear itself
    SeeThrough, // wholly or in part
    LineHider   // HIDDENLINE without a fill: hides lines and nothing else
};

// The polygons of one group
struct RenderSurface {
    int group = 0;
    SurfaceKind kind = SurfaceKind::None;
    MaterialX* material = nullptr; // of the faces; of a HIDDENLINE surface its fill, or null
    MaterialX* lines = nullptr;    // the WIREFRAME or HIDDENLINE material, or null: see line_quads.h
    bool clearLines = false;       // something shows through the lines
};

struct RenderItem {
    Object* object = nullptr;
    int objectIndex = 0; // in the scene's object list
    int quality = 0;
    const PackedObjDB* mesh = nullptr;
    int stamp = 0; // of the mesh
    Matrix4 world;
    Box3 bounds;                         // in the world
    double opacity = 1;                  // for all four channels
    bool bothSides = true;               // else the back sides of its triangles are left out
    double lineWidth = 0;                // of the widest line in pixels; 0 without lines
    std::vector<RenderSurface> surfaces; // by group

    // So that the faces don't cover the inner half of the object's own lines, they give way by their depth slope over
    // so many pixels. (Round ones need more than the line's width, since the slope counts along x or y alone.)
    double faceRetreat() const { return 1.5 * lineWidth; }
    const RenderSurface* surface(int group) const; // null for a group without polygons
};

std::vector<Vec3> eyePoints(const RenderItem& item, const RenderView& view); // the mesh's vertices as the eye sees them
// Whether the eye sees the side of a triangle from which its corner normals point away.
bool isSeenFromBehind(const RenderItem& item, const NormalTransform& normals, const RenderView& view,
                      const int corners[3]);

// Renders take the objects' final meshes and leave out hidden objects; views take what is ready and ignore that flag.
void collectRenderItems(SceneX& scene, const RenderContext& context, bool forView, std::vector<RenderItem>& out);

// The camera that the context names, else "dflt_cam", else the first one; null without cameras.
CameraX* renderCamera(SceneX& scene, const RenderContext& context);
// The picture behind the scene; null when the context wants none or it can't be loaded.
CachedTexture* backgroundTexture(SceneX& scene, const RenderContext& context);
