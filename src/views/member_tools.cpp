#include "views/member_tools.h"

#include "anim/placement.h"
#include "views/camera_tools.h"

#include <algorithm>
#include <cmath>

static constexpr double leastDepth = 50; // members near the eye would hardly move in depth

static bool moves(SceneMember& member)
{
    if (!member.isDagMember())
        return false;
    for (DAGNode* node = static_cast<DAGNode&>(member).parent(); node; node = node->parent())
        if (node->isSelected())
            return false;
    return true;
}

static Box3 boundsOf(DAGNode& node)
{
    if (node.memberType() != GroupMember)
        return node.worldBounds();
    Box3 bounds;
    for (int i = 0; i < node.childCount(); i++)
        if (DAGNode* child = node.child(i))
            bounds.merge(boundsOf(*child));
    return bounds;
}

MemberDrag::MemberDrag(Camera& camera, const Array<SceneMember*>& selection, bool ownAxes)
    : m_ownAxes(ownAxes), m_view(camera.worldMatrix()), m_aspect(camera.getAspect())
{
    Box3 bounds;
    Array<SceneMember*> moving;
    for (SceneMember* member : selection)
        if (moves(*member)) {
            bounds.merge(boundsOf(static_cast<DAGNode&>(*member)));
            moving.append(member);
        }
    Array<Matrix4> worlds, same;
    m_pivot = elementsCenter(camera.scene(), moving, worlds, same);
    for (int i = 0; i < moving.count(); i++) {
        Transform& place = static_cast<DAGNode*>(moving[i])->transform();
        if (i == 0)
            m_firstPlace = place.matrix();
        m_members.push_back({moving[i]->ref(), place.translation(), worlds[i]});
    }

    const double depth =
        dot(m_view.translation() - (bounds.xmin > bounds.xmax ? m_pivot : bounds.centre()), unit(m_view.axis(2)));
    m_halfWidth = viewHalfWidth(camera, depth);
    m_depthPace = std::max(std::abs(depth), leastDepth) / 2 * camera.getAperture() / camera.getLens();
}

template <class Change>
void MemberDrag::forEach(Change change) const
{
    for (const Start& start : m_members)
        if (auto* node = memberAs<DAGNode>(start.member))
            change(*node, start);
}

Array<SceneMember*> MemberDrag::members() const
{
    Array<SceneMember*> members;
    forEach([&](DAGNode& node, const Start&) { members.append(&node); });
    return members;
}

// ---- Moving

static Matrix4 toParent(DAGNode& node)
{
    Matrix4 out;
    if (node.parent())
        invertMatrix(out, node.parent()->worldMatrix());
    return out;
}

static Vec3 turned(const Vec3& way, const Matrix4& matrix) // without its translation
{
    return way * matrix - matrix.translation();
}

void MemberDrag::move(const DragStep& step, bool inDepth) const
{
    const Matrix4& axes = m_ownAxes ? m_firstPlace : m_view;
    Vec2 way{step.x, step.y};
    if (!step.isAmount) {
        const double pace = inDepth ? m_depthPace : m_halfWidth;
        way = {way.x * 2 * pace, way.y * 2 * pace / (inDepth ? 1 : m_aspect)};
    }
    const Vec3 shift = inDepth ? unit(axes.axis(2)) * -way.y : unit(axes.axis(0)) * way.x + unit(axes.axis(1)) * way.y;
    forEach([&](DAGNode& node, const Start& start) {
        node.transform().setTranslation(start.translation + (m_ownAxes ? shift : turned(shift, toParent(node))));
    });
}

// ---- Turning

// Of the first member, or of the view. A longer axis turns further.
Vec3 MemberDrag::turnAxis(int i, bool asLongAsItIs) const
{
    const Vec3 axis = m_ownAxes && !m_members.empty() ? m_members[0].world.axis(i) : m_view.axis(i);
    return asLongAsItIs ? axis : unit(axis);
}

static double radiansOf(const DragStep& step)
{
    return step.isAmount ? 1 : 3;
}

void MemberDrag::tumble(const DragStep& step) const
{
    const bool asLongAsItIs = m_ownAxes && !step.isAmount && m_members.size() == 1;
    const Vec3 upright = m_ownAxes ? turnAxis(1, asLongAsItIs) : Vec3(0, 1, 0);
    const double radians = radiansOf(step);
    turn(Matrix4().setRotationVector(upright * (step.x * radians)) *
         Matrix4().setRotationVector(turnAxis(0, asLongAsItIs) * (-step.y * radians)));
}

void MemberDrag::roll(const DragStep& step) const
{
    const Vec3 axis = turnAxis(2, m_ownAxes && !step.isAmount);
    turn(Matrix4().setRotationVector(axis * (-step.x * radiansOf(step))));
}

static Matrix4 about(const Vec3& pivot, const Matrix4& change)
{
    return Matrix4().setTranslation(-pivot) * change * Matrix4().setTranslation(pivot);
}

void MemberDrag::turn(const Matrix4& rotation) const
{
    const Matrix4 change = about(m_pivot, rotation);
    forEach(
        [&](DAGNode& node, const Start& start) { node.transform().setMatrix(start.world * change * toParent(node)); });
}

// ---- Scaling

void MemberDrag::scale(const DragStep& step, ScaleAxes axes) const
{
    const auto factor = [&](double way) { return step.isAmount ? 1 + way : std::exp(2 * way); };
    const double x = factor(step.x), y = factor(step.y);
    Matrix4 size;
    if (axes == AllAxes)
        size.setScale(x, x, x);
    else if (axes == DepthOnly)
        size.setScale(1, 1, y);
    else
        size.setScale(x, y, 1);
    forEach([&](DAGNode& node, const Start& start) {
        Transform place;
        place.setMatrix(start.world);
        const Matrix4 rotation = place.rotationMatrix(); // each along its own axes
        Matrix4 back;
        transposeMatrix(back, rotation);
        node.transform().setMatrix(start.world * about(m_pivot, back * size * rotation) * toParent(node));
    });
}
