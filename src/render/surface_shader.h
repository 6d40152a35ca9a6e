// The programs of the OpenGL drawing, and the uniform blocks that they read.
//
// There is one program for each set of styles and maps in use: the driver would run both sides of every `if`.
#pragma once

#include "ui/gl_context.h"

#include <string>

struct GLFailure { // the driver can't do it
};

struct SurfaceProgram {
    GLuint name = 0;
    GLint toClip = -1; // where its matrix is set
};

// `defines` are the lines that go before the source, see surface_shader.cpp. A context must be current.
SurfaceProgram surfaceProgram(const std::string& defines);
void deleteSurfacePrograms();

// The texture units that the programs read. The first five belong to the maps, by MaterialX::Map.
enum SurfaceTexture {
    ToneTexture = 5,
    ShadowDepths,
    ShadowBlocks,
    LayerBefore, // depths
    OpaqueDepths,
    HiderDepths,
    SurfaceTextureCount
};

enum SurfaceBinding { LightBinding, SurfaceBinding };

// Both blocks are laid out by the rules of std140.
struct LightBlock { // one of maxLights
    static constexpr int maxLights = 128;

    float color[3], strength;
    float place[3];
    int falloff;
    float direction[3]; // towards the light
    int type;
    float reach, innerCos, outerCos, darkness;
    float mapSize[2]; // of its shadow map
    int mapLayer, softness;
    float toMap[3][4]; // from the world to columns, rows and depths of the shadow map
};

struct alignas(256) SurfaceBlock {
    float toWorld[4][4], normalToWorld[3][4];
    float eye[3], samples;     // across a pixel
    float diffuse[3], opacity; // of the object
    float ambient[3], sharpness;
    float ambientOnDiffuse[3], brightness;
    float alpha, bumpDepth, reflectivity, diffuseLight; // the last one is 0 or 1
    alignas(16) int lightCount;
    float pixelScale; // of the view
    struct alignas(16) Map {
        float toPicture[4]; // scale and shift of texture coordinates
        float toTexels[4];
        float value[4]; // the weight of each channel
    } maps[5];
};
