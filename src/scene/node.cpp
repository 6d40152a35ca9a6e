#include "scene/node.h"

#include "scene/keywords.h"
#include "scene/scene.h"

#include <algorithm>
#include <new>

// ---- Boxes

bool segmentHitsBox(const Segment3& segment, const Box3& box)
{
    const double low[3] = {box.xmin, box.ymin, box.zmin}, high[3] = {box.xmax, box.ymax, box.zmax};
    double begin = 0, end = 1; // the part of the segment between the planes so far
    for (int axis = 0; axis < 3; axis++) {
        const double p = segment.start.component(axis), d = segment.end.component(axis) - p;
        if (d == 0) {
            if (p < low[axis] || p > high[axis])
                return false;
            continue;
        }
        const double a = std::clamp((low[axis] - p) / d, -1e20, 1e20);
        const double b = std::clamp((high[axis] - p) / d, -1e20, 1e20);
        begin = std::max(begin, std::min(a, b));
        end = std::min(end, std::max(a, b));
        if (begin > end)
            return false;
    }
    return true;
}

Box3 transformBox(const Box3& box, const Matrix4& matrix)
{
    Box3 out;
    if (box.xmin > box.xmax)
        return out;
    Vec3 corners[8];
    box.corners(corners);
    for (const Vec3& corner : corners)
        out.extend(corner * matrix);
    return out;
}

// ---- Hierarchy

DAGNode::DAGNode(SceneX* scene, int type, const char* name) : SceneMember(scene, type, name)
{
    if (!isRoot())
        moveUnder(scene->root());
}

DAGNode::DAGNode(SceneX* scene, int type, const char* name, DAGNode& other) : DAGNode(scene, type, name)
{
    DAGNode::copyTransform(other);
}

DAGNode::DAGNode(SceneX* scene, DAGNode& other) : SceneMember(scene, other)
{
    moveUnder(scene->root());
    DAGNode::copyTransform(other);
}

DAGNode::~DAGNode()
{
    DAGNode* up = parent();
    for (int i = childCount() - 1; up && i >= 0; i--)
        if (DAGNode* node = child(i))
            node->moveInPlace(*up);
    moveUnder(nullptr);
}

DAGNode* DAGNode::child(int i) const
{
    return memberAs<DAGNode>(m_children[i]);
}

void DAGNode::moveUnder(DAGNode* node)
{
    if (DAGNode* old = parent()) {
        int i = old->childCount() - 1; // scenes are cleared from the end
        while (i >= 0 && !(old->m_children[i] == ref()))
            i--;
        if (i >= 0)
            old->m_children.removeRange(i, 1);
    }
    m_parent = node ? node->ref() : NamedRef();
    if (node)
        node->m_children.append(ref());
}

void DAGNode::moveInPlace(DAGNode& node)
{
    const Matrix4 world = worldMatrix();
    moveUnder(&node);
    Matrix4 toLocal = node.worldMatrix();
    if (toLocal.invert()) // a flattened parent has no inverse
        return;
    Transform& placement = transform();
    const Matrix4 local = world * toLocal, held = placement.matrix();
    if (rotationDistanceSquared(local, held) > 1e-10 || length(local.translation() - held.translation()) > 1e-5)
        placement.setMatrix(local);
}

DAGNode& DAGNode::checkedParent(const NamedRef& reference) const
{
    DAGNode* node = memberAs<DAGNode>(reference);
    for (const DAGNode* above = node; above; above = above->parent())
        if (above == this)
            node = nullptr;
    if (!node || node->scene() != scene())
        throw std::bad_alloc();
    return *node;
}

void DAGNode::setParent(const NamedRef& reference)
{
    moveInPlace(checkedParent(reference));
}

void DAGNode::setParentByName(const char* name)
{
    setParent(scene()->reference(name));
}

void DAGNode::attach(const char* parentName)
{
    moveUnder(&checkedParent(scene()->reference(parentName)));
}

void DAGNode::setFlag(bool on, int bits)
{
    m_flags = on ? m_flags | bits : m_flags & ~bits;
}

// ---- Placement and bounds

Matrix4 DAGNode::worldMatrix()
{
    Matrix4 world = transform().matrix();
    for (DAGNode* above = parent(); above; above = above->parent())
        world = world * above->transform().matrix();
    placementRead();
    return world;
}

void DAGNode::copyTransform(DAGNode& other)
{
    m_flags = other.m_flags;
    m_transform = other.transform();
}

Box3 DAGNode::geometryBounds(int)
{
    return {0, 0, 0, 0, 0, 0};
}

Box3 DAGNode::localBounds(int)
{
    return {0, 0, 0, 0, 0, 0};
}

Box3 DAGNode::worldBounds()
{
    const Box3 bounds = geometryBounds(PreviewQuality); // first: a new mesh may move the pivot
    return transformBox(bounds, worldMatrix());
}

bool DAGNode::hitTest(const Segment3& segment)
{
    const Box3 bounds = geometryBounds(PreviewQuality);
    Matrix4 toNode;
    invertMatrix(toNode, worldMatrix());
    return segmentHitsBox({segment.start * toNode, segment.end * toNode}, bounds);
}

int DAGNode::centerOnChildren(bool flat)
{
    if (!childCount())
        return -1;
    Box3 box;
    for (int i = 0; i < childCount(); i++)
        if (DAGNode* node = child(i))
            box.merge(node->worldBounds());
    Matrix4 toNode;
    invertMatrix(toNode, worldMatrix());
    Vec3 centre = box.centre();
    if (flat)
        centre.z = 0;
    const Matrix4 held = transform().matrix();
    transform().setOrigin(centre * toNode);
    transform().setMatrix(held);
    return 0;
}

// ---- Text

int DAGNode::write(CommandIO& io)
{
    SceneMember::write(io);
    io.print("enabled %d\n", isEnabled());
    Transform& placement = transform();
    const struct {
        const char* keyword;
        Vec3 value;
    } lines[] = {
        {"translate", placement.translation()},
        {"rotate", placement.rotation()},
        {"scale", placement.scale()},
        {"origin", placement.origin()},
    };
    for (const auto& [keyword, value] : lines)
        io.printNumbers(keyword, value);
    return io.print("parent \"%s\"\n", Escaped(m_parent.name()).text);
}

// Parts are set in the field itself: transform() of a camera would make them anew from its settings.
template <auto Setter>
int DAGNode::readPart(CommandIO& io, CommandEnabler& node)
{
    Vec3 value;
    if (io.readVec3(value))
        return -1;
    (static_cast<DAGNode&>(node).m_transform.*Setter)(value);
    return 0;
}

void DAGNode::addNodeKeywords(Registry& table)
{
    addCommands(table, {
                           {"name", readName},
                           {"translate", readPart<&Transform::setTranslation>},
                           {"rotate", readPart<&Transform::setRotation>},
                           {"scale", readPart<&Transform::setScale>},
                           {"origin", readPart<&Transform::setOrigin>},
                           {"parent",
                            [](CommandIO& io, CommandEnabler& node) {
                                char name[256];
                                if (readMemberName(io, name))
                                    return -1;
                                static_cast<DAGNode&>(node).attach(name);
                                return 0;
                            }},
                           {"enabled",
                            [](CommandIO& io, CommandEnabler& node) {
                                int on;
                                if (io.readInt(on))
                                    return -1;
                                static_cast<DAGNode&>(node).setFlag(!on, Disabled);
                                return 0;
                            }},
                       });
}

// ---- Root and Group

Root::Root(SceneX* scene) : DAGNode(scene, RootMember, "root") {}

Registry& Root::keywordTable()
{
    static Registry& table = newKeywordTable(addNodeKeywords, {
                                                                  {"name",
                                                                   [](CommandIO& io, CommandEnabler& root) {
                                                                       return setting<&SceneX::setName>(
                                                                           io, *static_cast<Root&>(root).scene());
                                                                   }},
                                                              });
    return table;
}

Group::Group(SceneX* scene, const char* name) : DAGNode(scene, GroupMember, name) {}

Group::Group(SceneX* scene, const char* name, DAGNode& other) : DAGNode(scene, GroupMember, name, other) {}

Registry& Group::keywordTable()
{
    static Registry& table = newKeywordTable(addNodeKeywords, {{"end", endBlock}});
    return table;
}
