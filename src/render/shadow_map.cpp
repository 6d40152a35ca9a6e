#include "render/shadow_map.h"

#include <algorithm>
#include <cmath>
#include <cstring>

ShadowMap::ShadowMap(bool isDirectional, const Matrix4& cameraWorld, int w, int h, int soft)
    : directional(isDirectional), width(w), height(h), softness(std::max(soft, 1)), coveredX0(w), coveredY0(h),
      coveredX1(-1), coveredY1(-1), m_depths(size_t(w) * size_t(h) + blockSide) // the last block may stick out
{
    invertMatrix(m_view, cameraWorld);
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
    coveredX0 = std::max(coveredX0 - kernelSize(), 0);
    coveredY0 = std::max(coveredY0 - kernelSize(), 0);
    coveredX1 = std::min(coveredX1 + kernelSize(), width - 1);
    coveredY1 = std::min(coveredY1 + kernelSize(), height - 1);
}

// ---- Blocks

static constexpr ShadowMap::Block emptyCell{1e30f, 1e30f};

static void merge(ShadowMap::Block& block, const ShadowMap::Block& other)
{
    block.nearest = std::min(block.nearest, other.nearest);
    block.farthest = std::max(block.farthest, other.farthest);
}

// Each block takes over those before and after it, up to `reach` away. Its row or column has `count`, `step` apart.
static std::vector<ShadowMap::Block> widen(const std::vector<ShadowMap::Block>& blocks, int reach, int count, int step)
{
    std::vector<ShadowMap::Block> out = blocks;
    for (int i = 0; i < int(blocks.size()); i++)
        for (int place = i / step % count, k = -reach; k <= reach; k++)
            merge(out[size_t(i)], place + k >= 0 && place + k < count ? blocks[size_t(i + k * step)] : emptyCell);
    return out;
}

const std::vector<ShadowMap::Block>& ShadowMap::blocks() const
{
    if (!m_blocks.empty())
        return m_blocks;
    const int columns = blockColumns(), rows = blockRows(), reach = (softness + blockSide - 1) / blockSide;
    m_plainBlocks.assign(size_t(columns) * size_t(rows), {});
    const float* depth = m_depths.data();
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++, depth++)
            merge(m_plainBlocks[size_t(y / blockSide * columns + x / blockSide)],
                  *depth > smallestDepth ? Block{*depth, *depth} : emptyCell);
    m_blocks = widen(widen(m_plainBlocks, reach, columns, 1), reach, rows, columns);
    return m_blocks;
}

// ---- Look-up

namespace
{
// Four cells are computed together. A block's row or column has two such halves.
using Four = float __attribute__((vector_size(16)));

// How much the columns of one block count for a place, or its rows. Those that are too far away count nothing.
struct Weights {
    Four halves[2];

    Weights(int block, double place, int softness, int end)
    {
        const float first = float(block * ShadowMap::blockSide - place), none = 0;
        const float count = float(end - block * ShadowMap::blockSide);
        Four index{0, 1, 2, 3};
        for (Four& half : halves) {
            const Four way = index + first, weight = float(softness) - (way < none ? -way : way);
            half = (weight > none) & (index < count) ? weight : Four{};
            index += 4;
        }
    }
    float operator[](int i) const { return halves[i / 4][i % 4]; }
};

float sumOf(const Four halves[2])
{
    const Four sums = halves[0] + halves[1];
    return sums[0] + sums[1] + sums[2] + sums[3];
}
}

double ShadowMap::litFraction(double x, double y, double depth, const Vec2& slope) const
{
    if (!(x > coveredX0 - 0.5 && x < coveredX1 + 1 && y > coveredY0 - 0.5 && y < coveredY1 + 1))
        return 1;
    const int column = int(std::floor(x)), row = int(std::floor(y));
    const auto indexOf = [this](int blockX, int blockY) {
        return size_t(blockY) * size_t(blockColumns()) + size_t(blockX);
    };
    const Block& around = blocks()[indexOf(std::max(column, 0) / blockSide, std::max(row, 0) / blockSide)];
    const float limit = float(depth - tolerance), least = float(smallestDepth);
    if (limit <= around.nearest)
        return 1;

    // A cell is dark where something lies before the point, and before the point's surface as it goes on there.
    const float deeperX = float(slope.x), deeperY = float(slope.y);
    const auto darkWeight = [&](int blockX, int blockY, const Weights& rows) {
        const Block& block = m_plainBlocks[indexOf(blockX, blockY)];
        const int left = blockX * blockSide, bottom = blockY * blockSide;
        const float first = float(depth - tolerance + slope.x * (left - x) + slope.y * (bottom - y));
        const float acrossX = (blockSide - 1) * deeperX, acrossY = (blockSide - 1) * deeperY;
        if (std::min(limit, first + std::max(acrossX, 0.0f) + std::max(acrossY, 0.0f)) <= block.nearest)
            return 0.0f;
        const Weights columns(blockX, x, softness, width);
        if (std::min(limit, first + std::min(acrossX, 0.0f) + std::min(acrossY, 0.0f)) > block.farthest)
            return sumOf(columns.halves) * sumOf(rows.halves);
        const int firstRow = std::max(row + 1 - softness - bottom, 0); // of the block's that count
        const int endRow = std::min({row + 1 + softness - bottom, blockSide, height - bottom});
        Four start = Four{0, 1, 2, 3} * deeperX + first, dark[2] = {};
        for (int i = 0; i < 2; i++, start += 4 * deeperX) {
            Four surface = start + float(firstRow) * deeperY, weight{};
            for (int k = firstRow; k < endRow; k++, surface += deeperY) {
                Four cells;
                std::memcpy(&cells, &m_depths[size_t(bottom + k) * size_t(width) + size_t(left + 4 * i)], sizeof cells);
                weight += (cells > least) & (cells < limit) & (cells < surface) ? Four{} + rows[k] : Four{};
            }
            dark[i] = columns.halves[i] * weight;
        }
        return sumOf(dark);
    };
    const int firstX = std::max(column + 1 - softness, 0) / blockSide;
    const int firstY = std::max(row + 1 - softness, 0) / blockSide;
    const int lastX = std::min(column + softness, width - 1) / blockSide;
    const int lastY = std::min(row + softness, height - 1) / blockSide;
    double dark = 0;
    for (int blockY = firstY; blockY <= lastY; blockY++) {
        const Weights rows(blockY, y, softness, height);
        for (int blockX = firstX; blockX <= lastX; blockX++)
            dark += darkWeight(blockX, blockY, rows);
    }
    return std::clamp(1 - dark / std::pow(softness, 4), 0.0, 1.0);
}
