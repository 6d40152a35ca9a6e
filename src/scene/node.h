// Members with a place in the hierarchy: objects, lights, cameras, groups, and the one root of each scene.
//
// A node's world matrix is its own matrix times that of its parent (points are row vectors). Cameras and lights make
// their placement out of their settings: read it through transform(), never from the field.
#pragma once

#include "core/matrix.h"
#include "scene/member.h"
#include "scene/transform.h"

struct Segment3 {
    Vec3 start, end;
};

bool segmentHitsBox(const Segment3& segment, const Box3& box);

// The box around a box's eight corners, carried through a matrix. An empty box stays empty.
Box3 transformBox(const Box3& box, const Matrix4& matrix);

class DAGNode : public SceneMember
{
public:
    enum Flags { Disabled = 1, Hidden = 2 };

    // All but the root start under the scene's root. Copies take placement and flags along, but no children.
    DAGNode(SceneX* scene, int type, const char* name);
    DAGNode(SceneX* scene, int type, const char* name, DAGNode& other);
    DAGNode(SceneX* scene, DAGNode& other); // a copy for any copy mode
    ~DAGNode() override;                    // its children move to its parent and stay in place

    int write(CommandIO& io) override;

    DAGNode* parent() const { return memberAs<DAGNode>(m_parent); } // null for the root only
    int childCount() const { return m_children.count(); }
    DAGNode* child(int i) const; // null for one that is gone

    // Moves the node under another one and keeps its place in the world. Throws std::bad_alloc, and changes nothing,
    // when there is no such node or when it is this one or lies below it.
    void setParent(const NamedRef& parent);
    void setParentByName(const char* name);
    // The same, but the placement relative to the parent stays.
    void attach(const char* parentName);

    virtual Transform& transform() { return m_transform; }
    Matrix4 worldMatrix();                      // computed anew at every call
    virtual void copyTransform(DAGNode& other); // flags and placement

    virtual Box3 geometryBounds(int quality); // in the node's own coordinates
    virtual Box3 localBounds(int quality);
    Box3 worldBounds();                    // of the preview
    bool hitTest(const Segment3& segment); // segment in the world against the box alone

    // Moves the pivot to the middle of the children (flat: with z = 0) and nothing in the world. -1 without children.
    int centerOnChildren(bool flat);

    bool isRoot() const { return memberType() == RootMember; }
    void setFlag(bool on, int bits);
    bool isEnabled() const { return !(m_flags & Disabled); }
    bool isVisible() const { return !(m_flags & (Disabled | Hidden)); }

protected:
    virtual void placementRead() {}               // the world matrix was computed: it may have changed
    static void addNodeKeywords(Registry& table); // "name" to "enabled"

    Transform m_transform;

private:
    DAGNode& checkedParent(const NamedRef& reference) const;
    void moveUnder(DAGNode* parent); // changes the links alone
    void moveInPlace(DAGNode& parent);
    template <auto Setter>
    static int readPart(CommandIO& io, CommandEnabler& node);

    NamedRef m_parent;
    Array<NamedRef> m_children;
    int m_flags = 0;
};

// Made by its scene under the name "root", and part of no list. It is never written.
class Root : public DAGNode
{
public:
    explicit Root(SceneX* scene);
    Registry& keywordTable() override;
    const char* className() const override { return "Root"; }
};

// A node that only carries children.
class Group : public DAGNode
{
public:
    Group(SceneX* scene, const char* name);
    Group(SceneX* scene, const char* name, DAGNode& other);
    Registry& keywordTable() override;
    const char* className() const override { return "Group"; }
};
