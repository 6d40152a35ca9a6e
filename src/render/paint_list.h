// All that a frame draws with OpenGL, ready to be drawn again and again: for each tile, the depths and then the
// colours.
#pragma once

#include "render/gl_objects.h"
#include "render/render_items.h"
#include "render/render_view.h"
#include "render/scene_painter.h"
#include "render/surface_look.h"

#include <initializer_list>
#include <map>
#include <memory>
#include <tuple>

struct LineVertex {
    Vec3f corner; // in eye coordinates
    float along;  // see LineQuad
    float distances[2];
    Vec3f points[2], normals[2]; // of both ends, in the world
    Vec2f uvs[2];
};

class PaintList
{
public:
    PaintList(SceneX& scene, const std::vector<RenderItem>& items, const RenderView& view, const PaintQuality& quality);

    PixelArea area() const;                // around all there is
    bool enterTile(const PixelArea& tile); // false: nothing is in it
    bool has(SurfaceKind kind) const;      // in the present tile
    int mostLayers() const;                // of see-through surfaces behind one another, in the present tile
    // `isLayer`: only what lies between the depths in the textures LayerBefore and OpaqueDepths. Lines behind those in
    // HiderDepths are left out when the tile has line hiders.
    void drawDepths(std::initializer_list<SurfaceKind> kinds, bool isLayer = false) const;
    void drawColors(SurfaceKind kind) const; // of what has the same depth as is there

private:
    enum class Shape { Faces, Edges, Lines }; // edges are those of a wireframe, all of them
    struct Item {
        const RenderItem* source;
        Matrix4 toEye;
        PixelArea area; // that it may meet
        std::unique_ptr<GLVertexArray> vertices;
        bool isFlat = false;  // without normals
        bool isPlane = false; // never behind itself
        // In the present tile
        bool isSeen = false;
        float toClip[4][4] = {};
    };
    struct Draw {
        const Item* item;
        SurfaceKind kind; // of lines Opaque or SeeThrough
        Shape shape;
        int first, count;        // indices; of lines vertices
        const SurfaceLook* look; // null when only the depth counts
        SurfaceProgram program;  // for the colour, as is the next
        size_t block;
    };

    void place(Item& item);
    void addFaces(Item& item);
    void addLines(Item& item);
    void addDraw(const Item& item, MaterialX* material, SurfaceKind kind, Shape shape, int first, int count);
    const SurfaceLook& look(MaterialX& material, Shape shape, bool isFlat);
    void uploadShadowMaps() const;
    void draw(const Draw& draw, const SurfaceProgram& program) const;

    const RenderView& m_view;
    const PaintQuality& m_quality;
    double m_nearest = 1e30, m_farthest = -1e30; // of all, from the eye
    FrameLights m_lights;
    std::map<std::tuple<MaterialX*, Shape, bool>, SurfaceLook> m_looks;
    std::vector<Item> m_items;
    std::vector<Draw> m_draws;
    std::vector<SurfaceBlock> m_blocks;
    std::vector<LineVertex> m_lines;
    float m_eyeToClip[4][4]; // in the present tile

    const GLTexture m_shadowDepths, m_shadowBlocks;
    const GLBuffer m_lightBuffer, m_surfaceBuffer, m_lineBuffer;
    const GLVertexArray m_lineArray;
};
