#include "render/shadow_map.h"

#include <algorithm>
#include <cmath>

ShadowMap::ShadowMap(bool isDirectional, const Matrix4& cameraWorld, int w, int h, int softness)
    : directional(isDirectional), width(w), height(h), kernelSize(2 * std::max(softness, 1) - 1), coveredX0(w),
      coveredY0(h), coveredX1(-1), coveredY1(-1), m_depths(size_t(w) * size_t(h)), m_kernelSums(1)
{
    invertMatrix(m_view, cameraWorld);
    const int reach = kernelSize / 2, full = (reach + 1) * (reach + 1);
    for (int i = -reach; i <= reach; i++) {
        m_kernel.push_back(float(reach + 1 - std::abs(i)) / float(full));
        m_kernelSums.push_back(m_kernelSums.back() + m_kernel.back());
    }
}

void ShadowMap::setBounds(double x0, double y0, double z0, double x1, double y1, double z1)
{
    const double values[] = {x0, y0, z0, x1, y1, z1};
    std::copy_n(values, 6, m_bounds);
}

void ShadowMap::bounds(double& x0, double& y0, double& z0, double& x1, double& y1, double& z1) const
{
    x0 = m_bounds[0], y0 = m_bounds[1], z0 = m_bounds[2];
    x1 = m_bounds[3], y1 = m_bounds[4], z1 = m_bounds[5];
}

void ShadowMap::setSpot(double angle, double lens)
{
    outerAngle = angle;
    scale = lens;
}

void ShadowMap::setDepth(int x, int y, float depth)
{
    m_depths[size_t(y) * size_t(width) + size_t(x)] = depth;
    m_blocks.clear();
    if (!(depth > 0))
        return;
    coveredX0 = std::min(coveredX0, x);
    coveredX1 = std::max(coveredX1, x);
    coveredY0 = std::min(coveredY0, y);
    coveredY1 = std::max(coveredY1, y);
}

void ShadowMap::growCovered()
{
    if (coveredX0 > coveredX1)
        return;
    coveredX0 = std::max(coveredX0 - kernelSize, 0);
    coveredY0 = std::max(coveredY0 - kernelSize, 0);
    coveredX1 = std::min(coveredX1 + kernelSize, width - 1);
    coveredY1 = std::min(coveredY1 + kernelSize, height - 1);
}

// ---- Blocks

static constexpr float emptyInside = 1e30f;

static void merge(ShadowMap::Block& block, const ShadowMap::Block& other)
{
    block.nearest = std::min(block.nearest, other.nearest);
    block.farthest = std::max(block.farthest, other.farthest);
}

// First along each row, then along the columns of what that gives.
std::vector<ShadowMap::Block> ShadowMap::makeBlocks(int reach) const
{
    const Block outside{1e30f, emptyInside};
    const int columns = blockColumns(), rows = blockRows();
    std::vector<Block> strips(size_t(columns) * size_t(height)), out(size_t(columns) * size_t(rows));
    for (int y = 0; y < height; y++)
        for (int column = 0; column < columns; column++)
            for (int x = column * blockSide - reach; x < (column + 1) * blockSide + reach; x++) {
                Block& strip = strips[size_t(y) * size_t(columns) + size_t(column)];
                if (x < 0 || x >= width) {
                    if (reach)
                        merge(strip, outside);
                    continue;
                }
                const float depth = m_depths[size_t(y) * size_t(width) + size_t(x)];
                merge(strip, depth > smallestDepth ? Block{depth, depth} : outside);
            }
    for (int row = 0; row < rows; row++)
        for (int y = row * blockSide - reach; y < (row + 1) * blockSide + reach; y++)
            for (int column = 0; column < columns; column++)
                if (y >= 0 && y < height)
                    merge(out[size_t(row) * size_t(columns) + size_t(column)],
                          strips[size_t(y) * size_t(columns) + size_t(column)]);
                else if (reach)
                    merge(out[size_t(row) * size_t(columns) + size_t(column)], outside);
    return out;
}

const std::vector<ShadowMap::Block>& ShadowMap::blocks() const
{
    if (m_blocks.empty()) {
        m_plainBlocks = makeBlocks(0);
        m_blocks = makeBlocks(kernelSize / 2);
    }
    return m_blocks;
}

// ---- Look-up

// The weight of the dark cells of one block under the kernel around (x, y)
double ShadowMap::darkShare(const Block& block, int blockX, int blockY, int x, int y, double depth) const
{
    if (depth <= block.nearest + tolerance)
        return 0;
    const int reach = kernelSize / 2;
    const int x0 = std::max(blockX * blockSide, x - reach),
              x1 = std::min({(blockX + 1) * blockSide, x + reach + 1, width});
    const int y0 = std::max(blockY * blockSide, y - reach),
              y1 = std::min({(blockY + 1) * blockSide, y + reach + 1, height});
    const auto weight = [&](const std::vector<float>& list, int offset) { return list[size_t(offset + reach)]; };
    if (depth > block.farthest + tolerance)
        return double(weight(m_kernelSums, x1 - x) - weight(m_kernelSums, x0 - x)) *
               double(weight(m_kernelSums, y1 - y) - weight(m_kernelSums, y0 - y));
    double dark = 0;
    for (int row = y0; row < y1; row++) {
        const float* cells = &m_depths[size_t(row) * size_t(width)];
        float sum = 0;
        for (int column = x0; column < x1; column++)
            if (cells[column] > smallestDepth && cells[column] + tolerance < depth)
                sum += weight(m_kernel, column - x);
        dark += double(sum) * double(weight(m_kernel, row - y));
    }
    return dark;
}

double ShadowMap::litFraction(int x, int y, double depth) const
{
    if (x < coveredX0 || x > coveredX1 || y < coveredY0 || y > coveredY1)
        return 1;
    const Block& around = blocks()[size_t(y / blockSide) * size_t(blockColumns()) + size_t(x / blockSide)];
    if (depth <= around.nearest + tolerance)
        return 1;
    if (depth > around.farthest + tolerance)
        return 0;
    const int reach = kernelSize / 2;
    const int lastX = std::min(x + reach, width - 1) / blockSide, lastY = std::min(y + reach, height - 1) / blockSide;
    double dark = 0;
    for (int blockY = std::max(y - reach, 0) / blockSide; blockY <= lastY; blockY++)
        for (int blockX = std::max(x - reach, 0) / blockSide; blockX <= lastX; blockX++)
            dark += darkShare(m_plainBlocks[size_t(blockY) * size_t(blockColumns()) + size_t(blockX)], blockX, blockY,
                              x, y, depth);
    return std::clamp(1 - dark, 0.0, 1.0);
}
