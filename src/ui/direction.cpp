#include "ui/direction.h"

#include "core/vectors.h"

#include <algorithm>
#include <cmath>
#include <numbers>

static const double degree = std::numbers::pi / 180;

qvDirection::qvDirection(const char* title, const qvRect& frame, qvWindow* parent, int id, double firstAngle,
                         double secondAngle, bool twoAngles)
    : qvValueControl(title, frame, parent, id), m_twoAngles(twoAngles)
{
    m_values = {firstAngle, secondAngle};
    create();
}

void qvDirection::angles(double& first, double& second) const
{
    first = m_values[0];
    second = m_values[1];
}

void qvDirection::setAngles(double first, double second)
{
    m_values = {first, second};
    redrawControl();
}

// ---- As a vector

// What should be 0 is 0: these numbers are shown.
static Vec3 withoutNoise(const Vec3& v)
{
    const auto clean = [](double c) { return std::abs(c) < 0.0001 ? 0 : c; };
    return {clean(v.x), clean(v.y), clean(v.z)};
}

static double angleFrom(double ahead, double side)
{
    return wrapDegrees(std::atan2(side, ahead) / degree);
}

Vec3 ballDirection(const BallAngles& angles)
{
    const double up = angles.elevation * degree, around = angles.azimuth * degree;
    return withoutNoise({-cos(up) * sin(around), sin(up), cos(up) * cos(around)});
}

BallAngles ballAngles(const Vec3& v)
{
    const double length = std::hypot(v.x, v.y, v.z);
    if (length < 0.00001)
        return {};
    return {std::asin(v.y / length) / degree, angleFrom(v.z, v.x)};
}

void qvDirection::direction(double& x, double& y, double& z) const
{
    const double angle = m_values[0] * degree;
    const Vec3 v = m_twoAngles ? ballDirection({m_values[0], m_values[1]}) : withoutNoise({-sin(angle), cos(angle), 0});
    x = v.x;
    y = v.y;
    z = v.z;
}

void qvDirection::setDirection(double x, double y, double z)
{
    if (m_twoAngles) {
        const BallAngles angles = ballAngles({x, y, z});
        return setAngles(angles.elevation, angles.azimuth);
    }
    const bool isNowhere = std::hypot(x, y, z) < 0.00001;
    setAngles(isNowhere ? 0 : angleFrom(y, x), isNowhere ? 0 : m_values[1]);
}

// ---- Mouse

int qvDirection::partAt(const qvPoint&)
{
    // On the back half of the ball the azimuth turns the other way.
    const int azimuth = int(wrapDegrees(m_values[1]));
    return azimuth > 90 && azimuth < 270 ? Back : Front;
}

void qvDirection::drag(const qvEvent& event)
{
    const int dx = event.point.x() - m_press.x(), dy = event.point.y() - m_press.y();
    if (m_twoAngles)
        m_values = {std::clamp(m_start[0] - dy, -90., 90.), m_start[1] - (m_part == Back ? -dx : dx)};
    else
        m_values[0] = m_start[0] - dx;
}

void qvDirection::tellRelease()
{
    if (!m_moved)
        setFromBall(m_press, false);
    notifyParent(Clicked);
}

bool qvDirection::onDoubleClick(qvEvent& event)
{
    if (isDisabled())
        return false;
    setFromBall(event.point, true);
    notifyParent(Clicked);
    return false;
}

void qvDirection::setFromBall(const qvPoint& p, bool behind)
{
    const int centerX = std::max(clientRect().width() / 2, 1), centerY = std::max(clientRect().height() / 2, 1);
    const int left = centerX - p.x(), up = centerY - p.y();
    if (!m_twoAngles)
        return setAngles(std::atan2(left, up) / degree, m_values[1]);

    // Nine places stand for exact directions: the middle, the edges and the diagonals.
    const int reach = centerX / 5;
    const bool middleX = std::abs(left) <= reach, middleY = std::abs(up) <= reach;
    const auto isDiagonal = [=](int distance, int radius) {
        return std::abs(std::abs(distance) - 0.7071 * radius) <= reach;
    };
    if (middleX && middleY)
        return setAngles(0, behind ? 180 : 0);
    if (middleX && std::abs(up) >= centerY - reach)
        return setAngles(up > 0 ? 90 : -90, 0);
    if (middleY && std::abs(left) >= centerX - reach)
        return setAngles(0, left > 0 ? 90 : -90);
    if (isDiagonal(left, centerX) && isDiagonal(up, centerY))
        return setAngles(up > 0 ? 45 : -45, left > 0 ? 90 : -90);

    const double azimuth = left * 90. / centerX;
    setAngles(up * 90. / centerY, !behind ? azimuth : azimuth < 0 ? -180 - azimuth : 180 - azimuth);
}
