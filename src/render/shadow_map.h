// What a light sees: for each cell of a square, how far from it the light ends.
//
// Row 0 is the bottom. Cell (x, y) holds what the light meets at just that place, or 0 where nothing casts a shadow.
// The light itself looks a point up (in LightX::shadowFactor) and asks here which share of the light arrives there.
#pragma once

#include "core/matrix.h"

#include <vector>

class ShadowMap
{
public:
    // The matrix places the light's camera in the world. The softness counts from 1, which gives hard edges.
    ShadowMap(bool directional, const Matrix4& cameraWorld, int width, int height, int softness);

    // The box that a directional map covers, in the light's view. First all minima, then all maxima.
    void setBounds(double x0, double y0, double z0, double x1, double y1, double z1);
    void bounds(double& x0, double& y0, double& z0, double& x1, double& y1, double& z1) const;
    // The cone of a spot light, in degrees from its axis, and the lens of its camera.
    void setSpot(double outerAngle, double lens);

    void setDepth(int x, int y, float depth); // 0: nothing there
    void growCovered();                       // by the kernel, once all depths are set

    const Matrix4& viewMatrix() const { return m_view; } // world to light; the depth is -z there

    // The share of light that reaches a depth at a place: the mean of the cells around it, which count less the further
    // away they are. So it changes evenly from cell to cell. What lies outside the map or the covered range is lit.
    // The slope tells how much deeper the surface lies from cell to cell: so a slanting one doesn't darken itself.
    double litFraction(double x, double y, double depth, const Vec2& slope = {}) const;

    // For the OpenGL drawing, which looks up in the same way.
    //
    // A block holds the depths of 8 × 8 cells and of all that count for places in them. A point no deeper than
    // `nearest` is lit there, one whose surface is deeper than `farthest` all around it is dark, both by more than the
    // tolerance. Nothing is dark where a cell is empty or lies outside: then `farthest` is huge.
    struct Block {
        float nearest = 1e30f, farthest = 0;
    };
    static constexpr int blockSide = 8;
    static constexpr double tolerance = 0.001, smallestDepth = 0.00001; // less counts as empty
    int blockColumns() const { return (width + blockSide - 1) / blockSide; }
    int blockRows() const { return (height + blockSide - 1) / blockSide; }
    const std::vector<Block>& blocks() const; // row after row
    const std::vector<float>& depths() const { return m_depths; }

    const bool directional;
    const int width, height;
    const int softness;                                 // so many cells away from a place their weight comes down to 0
    int kernelSize() const { return 2 * softness - 1; } // cells that count for the place of one
    double outerAngle = 0;
    double scale = 0; // of a spot light: from the picture plane at distance 1 to shares of the map
    int coveredX0, coveredY0, coveredX1, coveredY1; // both ends included; at first empty

private:
    Matrix4 m_view;
    double m_bounds[6] = {};
    std::vector<float> m_depths;
    // Made for the first look-up after setDepth: with and without the cells around them
    mutable std::vector<Block> m_blocks, m_plainBlocks;
};
