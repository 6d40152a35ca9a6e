// Lights and materials as the OpenGL programs read them.
#pragma once

#include "core/color.h"
#include "core/vectors.h"
#include "render/surface_shader.h"

#include <vector>

class MaterialX;
class SceneX;
class ShadowMap;

struct FrameLights {
    std::vector<LightBlock> lights;     // all but ambient ones; those with a map come first
    std::vector<const ShadowMap*> maps; // by layer
    ColorF ambient;
    bool havePlaces = false; // else they are directional and as strong everywhere
};

void setFloats(float to[3], const Vec3& v);

// Those that are on of the first `limit` in the scene's list.
FrameLights collectLights(SceneX& scene, int limit, bool shadows);

struct LookOptions {
    bool plain = false; // the diffuse colour and nothing else
    bool maps = true, mipmaps = true;
    bool forView = false; // SHADOW_CATCHER can be seen, and the tones of CARTOON come from a texture
    bool isLine = false;
    bool isFlat = false; // the mesh has no normals
};

struct SurfaceLook {
    std::string defines; // of its program
    GLuint textures[ToneTexture + 1] = {};
    bool needsGradients = false;
    SurfaceBlock block{}; // but for what the object gives
};
SurfaceLook lookOf(MaterialX& material, const FrameLights& lights, const LookOptions& options);
