// The cloth of a flag: a grid of points, some of them held, that wind and weight move and links keep together.
//
// State 0 is the flat cloth, and each state follows from the one before and from the forces of one frame. The states
// depend on nothing else, so a frame looks the same whatever was asked for before it.
#pragma once

#include "anim/flag_unit.h"
#include "core/matrix.h"
#include "core/packed_mesh.h"

#include <functional>
#include <vector>

// What acts on the cloth in the time before a frame.
struct ClothForces {
    double framesPerSecond = 30;
    double windSpeed = 0;                    // metres a second
    double windAngle = 0, windElevation = 0; // degrees
    double gravity = 9.8;
    Matrix4 toCloth; // what directions of the world are for the cloth
    Matrix4 carry;   // where a point of the cloth is now that stayed in place in the world

    bool isLike(const ClothForces& other) const;
};

class ClothSim
{
public:
    using ForcesAt = std::function<ClothForces(int frame)>;

    explicit ClothSim(const FlagUnit& unit);

    // Shows a frame of a timeline that begins at frameStart, and simulates what is missing until then.
    void showFrame(double frame, int frameStart, const ForcesAt& forcesAt);

    // What is shown: row by row from the lower left, around the middle of the flat cloth.
    const std::vector<Vec3>& points() const { return m_shown; }
    void writeTo(PackedObjDB& mesh) const; // into one with as many vertices, row by row, and two triangles a square

private:
    struct State {
        int number = 0;
        double time = 0;                    // seconds
        std::vector<Vec3> points, previous; // and a small step earlier
    };
    struct Link {
        int a, b;
        double distance;
        double moveA, moveB; // the share of an error that each end makes good
    };

    bool isFree(int i) const { return m_anchor[i] != i; }
    void holdPoints();
    void addLinks(double softness, int columns, int rows);
    Link linkBetween(int a, int b, double distance, double softness) const;
    void dropOutdated(bool playsOn, const ForcesAt& forcesAt);
    void dropStates(int n);
    void simulateFrame(const ClothForces& forces);
    void carryAlong(const Matrix4& carry);
    void move(const ClothForces& forces, double seconds);
    void correct(const Link& link);
    void separate();
    void keepNear();
    void cutSquares(PackedObjDB& mesh) const;
    Vec3 normalAt(const std::vector<Vec3>& points, int i) const;

    const FlagUnit m_unit;
    std::vector<Vec3> m_flat;
    std::vector<int> m_anchor;   // the nearest held point; -1 without any
    std::vector<double> m_reach; // the distance to it; 0 for held points
    std::vector<Link> m_links;

    int m_firstFrame = 0;              // that of state 0
    std::vector<ClothForces> m_forces; // that led to the states 1, 2 ...
    std::vector<State> m_kept;         // every 30th state
    State m_state;                     // the last one made
    std::vector<Vec3> m_before;        // the points of the state before it
    double m_frame = 0;                // the last one shown
    std::vector<Vec3> m_shown;
};
