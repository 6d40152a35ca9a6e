// Points move by their last way (Verlet's method), then the links correct the lengths between them, over and over.
// Nothing here depends on anything but its arguments: the same states come out to the last bit.
#include "anim/cloth_sim.h"

#include <algorithm>
#include <bit>
#include <cmath>

static constexpr int lastState = 10000, keptEvery = 30;
static constexpr double unitsPerMetre = 32, farthest = 1e6;

bool ClothForces::isLike(const ClothForces& other) const
{
    const auto differ = [](const Matrix4& a, const Matrix4& b) {
        return rotationDistanceSquared(a, b) > 1e-12 || length(a.translation() - b.translation()) > 1e-6;
    };
    return framesPerSecond == other.framesPerSecond && windSpeed == other.windSpeed && windAngle == other.windAngle &&
           windElevation == other.windElevation && gravity == other.gravity && !differ(toCloth, other.toCloth) &&
           !differ(carry, other.carry);
}

// ---- The cloth as it is made

ClothSim::ClothSim(const FlagUnit& unit) : m_unit(unit.usable())
{
    const int nu = m_unit.nu, nv = m_unit.nv;
    for (int row = 0; row < nv; row++)
        for (int column = 0; column < nu; column++)
            m_flat.emplace_back(m_unit.width * (column / (nu - 1.0) - 0.5), m_unit.height * (row / (nv - 1.0) - 0.5),
                                0);
    holdPoints();

    // First the links that matter least: the last ones keep their length best.
    addLinks(m_unit.bend, 2, 0);
    addLinks(m_unit.bend, 0, 2);
    addLinks(m_unit.shear, 1, 1);
    addLinks(m_unit.shear, -1, 1);
    addLinks(m_unit.stretch, 1, 0);
    addLinks(m_unit.stretch, 0, 1);

    State flat;
    flat.points = m_flat;
    for (int i = 0; i < int(m_flat.size()); i++)
        if (isFree(i)) // a little out of its plane, else it couldn't fold
            flat.points[i].z = 0.01 * m_unit.width * std::sin(7.0 * (i % nu) / (nu - 1) + 3.0 * (i / nu) / (nv - 1));
    flat.previous = flat.points;
    m_kept.push_back(flat);
    m_state = m_kept[0];
}

// Which of the points of a locked edge are held
static bool isHeld(int i, int count, int lockPoints)
{
    const int last = count - 1, third = last / 3;
    const bool corner = i == 0 || i == last, inner = i == third || i == last - third;
    switch (lockPoints) {
    case FlagUnit::AllPoints:
        return true;
    case FlagUnit::Corners:
        return corner;
    case FlagUnit::CornersAndCentre:
        return corner || i == last / 2;
    case FlagUnit::CornersAndThirds:
        return corner || inner;
    case FlagUnit::Thirds:
        return inner;
    }
    return false;
}

void ClothSim::holdPoints()
{
    const int nu = m_unit.nu, nv = m_unit.nv, edge = m_unit.lockEdge;
    const auto isLocked = [edge](int single, int both) {
        return edge == single || edge == both || edge == FlagUnit::LockAllSides;
    };
    std::vector<int> held;
    for (int row = 0; row < nv; row++)
        for (int column = 0; column < nu; column++) {
            const bool upright = (column == 0 && isLocked(FlagUnit::LockLeft, FlagUnit::LockLeftRight)) ||
                                 (column == nu - 1 && isLocked(FlagUnit::LockRight, FlagUnit::LockLeftRight));
            const bool level = (row == 0 && isLocked(FlagUnit::LockBottom, FlagUnit::LockTopBottom)) ||
                               (row == nv - 1 && isLocked(FlagUnit::LockTop, FlagUnit::LockTopBottom));
            if ((upright && isHeld(row, nv, m_unit.lockPoints)) || (level && isHeld(column, nu, m_unit.lockPoints)))
                held.push_back(row * nu + column);
        }
    for (const Vec3& point : m_flat) {
        m_anchor.push_back(-1);
        m_reach.push_back(0);
        for (int anchor : held)
            if (const double distance = length(point - m_flat[anchor]);
                m_anchor.back() < 0 || distance < m_reach.back()) {
                m_anchor.back() = anchor;
                m_reach.back() = distance;
            }
    }
}

// Links each point with the one so many columns and rows away. Neighbouring links share no point, so that the processor
// can work on several at once.
void ClothSim::addLinks(double softness, int columns, int rows)
{
    const int nu = m_unit.nu, nv = m_unit.nv;
    const int outerCount = rows ? nv - rows : nu - columns, innerCount = rows ? nu : nv;
    for (int outer = 0; outer < outerCount; outer++)
        for (int inner = 0; inner < innerCount; inner++) {
            const int column = rows ? inner : outer, row = rows ? outer : inner;
            if (column + columns >= 0 && column + columns < nu) {
                const int a = row * nu + column, b = a + rows * nu + columns;
                m_links.push_back(linkBetween(a, b, length(m_flat[b] - m_flat[a]), softness));
            }
        }
}

// Both ends make good the error of the length, or the free one alone.
ClothSim::Link ClothSim::linkBetween(int a, int b, double distance, double softness) const
{
    const double share = 1 / (1 + softness) / std::max(isFree(a) + isFree(b), 1);
    return {a, b, distance, isFree(a) ? share : 0, isFree(b) ? share : 0};
}

// ---- Frames

void ClothSim::showFrame(double frame, int frameStart, const ForcesAt& forcesAt)
{
    const int firstFrame = std::clamp(frameStart, -10000000, 10000000) - m_unit.preRollFrames;
    if (firstFrame != m_firstFrame)
        dropStates(0);
    m_firstFrame = firstFrame;
    dropOutdated(frame > m_frame && frame <= m_frame + 1, forcesAt);
    m_frame = frame;

    // The state at the frame or after it, and the one before that
    const double wanted = std::min(std::max(0.0, frame - firstFrame), double(lastState));
    const int next = int(std::ceil(wanted));
    const State& kept = m_kept[std::min(std::max(next - 1, 0) / keptEvery, int(m_kept.size()) - 1)];
    if (m_state.number < kept.number || m_state.number > next || m_before.empty()) {
        m_state = kept;
        m_before = kept.points;
    }
    while (m_state.number < next) {
        const int n = m_state.number++;
        if (n == int(m_forces.size()))
            m_forces.push_back(forcesAt(firstFrame + n + 1));
        m_before = m_state.points;
        simulateFrame(m_forces[n]);
        if (m_state.number == int(m_kept.size()) * keptEvery)
            m_kept.push_back(m_state);
    }
    const double share = 1 - (next - wanted);
    m_shown.resize(m_flat.size());
    for (size_t i = 0; i < m_shown.size(); i++)
        m_shown[i] = m_before[i] * (1 - share) + m_state.points[i] * share;
}

// The flag may have been moved or turned since, or the wind has changed. While it plays on, one look will do.
void ClothSim::dropOutdated(bool playsOn, const ForcesAt& forcesAt)
{
    const auto isOutdated = [&](int n) { return !m_forces[n].isLike(forcesAt(m_firstFrame + n + 1)); };
    if (m_forces.empty() || (playsOn && !isOutdated(std::clamp(m_state.number, 1, int(m_forces.size())) - 1)))
        return;
    for (int n = 0; n < int(m_forces.size()); n++)
        if (isOutdated(n))
            dropStates(n);
}

// Forgets all states after the nth.
void ClothSim::dropStates(int n)
{
    m_forces.resize(size_t(n));
    m_kept.resize(size_t(n / keptEvery + 1));
    if (m_state.number > n)
        m_before.clear();
}

void ClothSim::simulateFrame(const ClothForces& forces)
{
    if (!m_unit.useLocalForces && !forces.carry.isIdentity())
        carryAlong(forces.carry);
    const double seconds = m_unit.sloMo / forces.framesPerSecond;
    const int steps = int(std::clamp(std::ceil(seconds * 60 - 1e-6), 4.0, 60.0));
    for (int i = 0; i < steps; i++) {
        move(forces, seconds / steps);
        for (int k = 0; k < std::max(m_unit.accuracySteps, 1); k++)
            for (const Link& link : m_links)
                correct(link);
        if (m_unit.selfCollision == 2)
            separate();
        keepNear();
    }
}

// The flag has moved: the cloth stays behind in the world, but not far.
void ClothSim::carryAlong(const Matrix4& carry)
{
    const double farthestWay = std::max(m_unit.width, m_unit.height) / 4;
    for (int i = 0; i < int(m_flat.size()); i++)
        for (Vec3* point : {&m_state.points[i], &m_state.previous[i]})
            if (isFree(i)) {
                const Vec3 way = *point * carry - *point;
                *point += way * std::min(1.0, farthestWay / std::max(length(way), 1e-9));
            }
}

Vec3 ClothSim::normalAt(const std::vector<Vec3>& points, int i) const
{
    const int nu = m_unit.nu, column = i % nu, row = i / nu;
    const Vec3 &left = points[i - (column > 0)], &right = points[i + (column < nu - 1)];
    const Vec3 &lower = points[i - nu * (row > 0)], &upper = points[i + nu * (row < m_unit.nv - 1)];
    return unit(cross(right - left, upper - lower));
}

// Weight, wind and what is left of the last way. The wind sways, and reaches what is farther from the pole later: so
// waves run through the cloth.
void ClothSim::move(const ClothForces& forces, double seconds)
{
    constexpr double radian = 3.14159265358979 / 180;
    const Matrix4 toCloth = m_unit.useLocalForces ? Matrix4() : forces.toCloth;
    const Vec3 x = toCloth.axis(0), y = toCloth.axis(1), z = toCloth.axis(2);
    const double elevation = forces.windElevation * radian;
    const double speed = unitsPerMetre * std::max(0.0, forces.windSpeed + m_unit.windVariation);
    const double kept = std::pow(1 - m_unit.airFriction / 100, 30 * seconds);
    const double caught = (1 - std::exp(-4 * seconds / m_unit.mass)) * seconds;
    const Vec3 weight = y * (-unitsPerMetre * forces.gravity * seconds * seconds);

    m_state.time += seconds;
    std::vector<Vec3>&points = m_state.points, &moved = m_state.previous;
    for (int i = 0; i < int(points.size()); i++) {
        const Vec3 way = points[i] - moved[i], normal = normalAt(points, i);
        moved[i] = points[i];
        if (!isFree(i))
            continue;
        const double phase =
            6 * m_state.time - 6 * m_reach[i] / std::max(m_unit.width, m_unit.height) + m_unit.windVariation;
        const double angle = forces.windAngle * radian + 0.2 * std::sin(phase) + 0.08 * std::sin(2.3 * phase + 1);
        const Vec3 wind =
            ((x * std::sin(angle) + z * std::cos(angle)) * -std::cos(elevation) + y * std::sin(elevation)) * speed;
        moved[i] += way * kept + normal * (dot(normal, wind - way * (1 / seconds)) * caught) + weight;
    }
    points.swap(moved);
}

void ClothSim::correct(const Link& link)
{
    Vec3 &a = m_state.points[link.a], &b = m_state.points[link.b];
    const Vec3 way = b - a;
    const double distance = std::sqrt(dot(way, way));
    const Vec3 error = way * ((distance - link.distance) / std::max(distance, 1e-9));
    a += error * link.moveA;
    b += error * -link.moveB;
}

// Pushes points apart that come too near. They are found through a hash of cells of that size.
void ClothSim::separate()
{
    const double nearest = 0.75 * std::min(m_unit.width / (m_unit.nu - 1), m_unit.height / (m_unit.nv - 1));
    const auto bucketOf = [](double x, double y, double z) {
        const double mixed = x * 73856093 + y * 19349663 + z * 83492791;
        return std::bit_cast<uint64_t>(mixed) * 0x9E3779B97F4A7C15u >> 52;
    };
    std::vector<int> heads(4096, -1), next(m_flat.size());
    for (int i = 0; i < int(m_flat.size()); i++) {
        const Vec3 p = m_state.points[i] * (1 / nearest);
        const double x = std::floor(p.x), y = std::floor(p.y), z = std::floor(p.z);
        for (int side = 0; side < 27; side++)
            for (int j = heads[bucketOf(x + side % 3 - 1, y + side / 3 % 3 - 1, z + side / 9 - 1)]; j >= 0;
                 j = next[j]) {
                const Vec3 way = m_state.points[i] - m_state.points[j];
                if (dot(way, way) < nearest * nearest)
                    correct(linkBetween(i, j, nearest, 0));
            }
        int& head = heads[bucketOf(x, y, z)];
        next[i] = head;
        head = i;
    }
}

// The links alone would stretch under a strong wind.
void ClothSim::keepNear()
{
    for (int i = 0; i < int(m_flat.size()); i++) {
        Vec3& point = m_state.points[i];
        if (isFree(i) && m_anchor[i] >= 0) {
            const Vec3& anchor = m_flat[m_anchor[i]];
            const Vec3 way = point - anchor;
            const double distance = length(way), limit = (1.02 + m_unit.stretch / 100) * m_reach[i];
            if (distance > limit)
                point = anchor + way * (limit / distance);
        }
        if (!(std::abs(point.x) < farthest && std::abs(point.y) < farthest && std::abs(point.z) < farthest))
            point = m_state.previous[i] = m_flat[i];
    }
}

void ClothSim::writeTo(PackedObjDB& mesh) const
{
    for (int i = 0; i < std::min(mesh.vertexCount(), int(m_shown.size())); i++) {
        PackedVertex& vertex = mesh.vertices[i];
        const Vec3f point(m_shown[i]), normal(normalAt(m_shown, i));
        vertex = {vertex.u, vertex.v, normal.x, normal.y, normal.z, point.x, point.y, point.z};
    }
    cutSquares(mesh);
}

// Cuts each square along the diagonal whose ends face more alike: so folds have no zigzag. Where both do, as in flat
// cloth, the mesh type decides.
void ClothSim::cutSquares(PackedObjDB& mesh) const
{
    const int nu = m_unit.nu, nv = m_unit.nv;
    if (mesh.vertexCount() != nu * nv || mesh.polygonCount() != 2 * (nu - 1) * (nv - 1))
        return;
    const auto likeness = [&](int a, int b) {
        const PackedVertex &v = mesh.vertices[a], &w = mesh.vertices[b];
        return double(v.nx) * w.nx + double(v.ny) * w.ny + double(v.nz) * w.nz;
    };
    const PackedPolygon* polygon = mesh.polygons.begin();
    for (int row = 1; row < nv; row++)
        for (int column = 1; column < nu; column++, polygon += 2) {
            const int a = row * nu + column, b = a - 1, c = b - nu, d = a - nu; // round, from the upper right
            const double gain = likeness(a, c) - likeness(b, d);
            const bool alongAC = std::abs(gain) < 1e-6 ? m_unit.meshType == FlagUnit::MeshRight : gain > 0;
            const int triangles[2][3] = {{a, b, alongAC ? c : d}, {alongAC ? a : b, c, d}};
            for (int i = 0; i < 2; i++)
                std::copy_n(triangles[i], 3, mesh.indices.at(polygon[i].firstIndex));
        }
}
