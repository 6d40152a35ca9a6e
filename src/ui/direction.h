// A direction in space, set on the picture of a ball; or an angle in a plane.
//
// This class draws only its ground: a derived one shows ball and direction. A click sets the direction to that place on
// the ball, a double click to the place behind it, and a drag turns by a degree for each pixel.
#pragma once

#include "core/vectors.h"
#include "ui/value_control.h"

// A place on the ball, in degrees: elevation from -90 to 90, and azimuth, which grows to the left.
struct BallAngles {
    double elevation = 0, azimuth = 0;
};
Vec3 ballDirection(const BallAngles& angles); // of length 1: (0, 0, 1) is the middle of the ball, and (0, 1, 0) up
BallAngles ballAngles(const Vec3& direction); // of any length. ballDirection answers it with x negated

class qvDirection : public qvValueControl
{
public:
    qvDirection(const char* title, const qvRect& frame, qvWindow* parent, int id, double firstAngle, double secondAngle,
                bool twoAngles);

    // Those of the ball, or the angle in the plane and 0
    void angles(double& first, double& second) const;
    void setAngles(double first, double second);
    bool isTwoAngle() const { return m_twoAngles; }

    // As a vector of length 1. One that is set comes back with x negated.
    void direction(double& x, double& y, double& z) const;
    void setDirection(double x, double y, double z); // of any length

    bool onDoubleClick(qvEvent& event) override;

protected:
    int partAt(const qvPoint& p) override;
    void drag(const qvEvent& event) override;
    void tellRelease() override;

private:
    enum Part { Nothing, Front, Back };

    void setFromBall(const qvPoint& p, bool behind);

    bool m_twoAngles;
};
