// What the software renderer hands to Material::shade, and the tones of cartoon surfaces.
#pragma once

#include "core/color.h"
#include "core/vectors.h"

// One place of a surface as one pixel sees it. Material::vertexDataNeeds tells which of the groups are read.
struct ShadingSample {
    Vec3 eye, point, normal;                       // always; the normal of unit length, on the side that is seen
    double uMin = 0, vMin = 0, uMax = 0, vMax = 0; // NeedsTexture: texture coordinates over the pixel
    Vec3 tangent, bitangent;                       // NeedsTangents: directions in which u and v grow
    Vec3 cornerPoints[4], cornerNormals[4];        // NeedsCorners: under the corners of the pixel
    double pixelScale = 1;                         // bumps are told from places so many pixels apart
};

ColorF lighten(float amount, float alpha, const ColorF& color); // towards white
ColorF cartoonShadow(const ColorF& color);                      // the tone in the shade

// The tones of a cartoon surface from unlit to fully lit: `count` times red, green and blue.
void cartoonRamp(const ColorF& color, int count, float* out);

double luminance(const ColorF& color);
