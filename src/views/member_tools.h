// How the mouse moves, turns and scales the selected members.
#pragma once

#include "core/registry.h"
#include "scene/camera.h"
#include "views/drag_step.h"

#include <vector>

// One drag: every step starts from the members as they were at the press, so that the tool may change on the way.
// Members that have gone since are passed over.
class MemberDrag
{
public:
    // What lies in a selected group moves with it. `ownAxes`: along and about the axes of the first member, not those
    // of the view.
    MemberDrag(Camera& camera, const Array<SceneMember*>& selection, bool ownAxes);

    Array<SceneMember*> members() const;

    void move(const DragStep& step, bool inDepth) const;
    void tumble(const DragStep& step) const;
    void roll(const DragStep& step) const;
    enum ScaleAxes { WidthAndHeight, DepthOnly, AllAxes };
    void scale(const DragStep& step, ScaleAxes axes) const;

private:
    struct Start {
        NamedRef member;
        Vec3 translation;
        Matrix4 world;
    };
    template <class Change>
    void forEach(Change change) const; // change(node, start)
    Vec3 turnAxis(int i, bool asLongAsItIs) const;
    void turn(const Matrix4& rotation) const; // about the pivot

    std::vector<Start> m_members;
    bool m_ownAxes;
    Matrix4 m_view, m_firstPlace;         // the camera in the world, and the first member in its parent
    double m_halfWidth = 0, m_aspect = 1; // of what the view shows at the members' depth
    double m_depthPace = 0;
    Vec3 m_pivot;
};
