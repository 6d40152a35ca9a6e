// An object made of other objects, its parts: members of their own that lie under it in the hierarchy and are named
// after it ("Banner|Pole1"). It has no mesh.
//
// The base of the cloth flag, the only compound there is. A subclass brings its parts up to date in rebuild(), before
// it calls the base's, and in updateCompoundBounds(), which is called before the parts are measured.
#pragma once

#include "scene/slotted_object.h"

enum ClusterType { ClusterNone = 0, ClusterFlag = 1 };

class ObjectC : public SlottedObject
{
public:
    ObjectC(SceneX* scene, const char* name);
    ObjectC(SceneX* scene, const char* name, ObjectC& other); // without parts, as the next one
    ObjectC(SceneX* scene, ObjectC& other, CopyMode copyMode);
    ~ObjectC() override;             // deletes the parts
    void assignFrom(ObjectC& other); // keeps its own parts

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ObjectC"; }
    void rename(const char* name) override; // the parts' names follow
    void markReferences() override;

    void addChild(const char* name); // a part, which need not exist yet
    Array<Object*> parts() const;    // those that exist and lie under this object

    const char* clusterTypeName() const { return clusterType == ClusterFlag ? "Flag" : "None"; }
    void setClusterTypeByName(const char* name);

    PackedObjDB* geometry(int quality, int* stamp = nullptr) override; // null; the stamp counts the rebuilds
    bool needsRebuild(int quality) override;
    int rebuild(int quality) override;
    Box3 geometryBounds(int quality) override; // around the parts; empty without any
    int elementMaterialIndex(int, bool, int) override { return 0; }
    void setOpacity(double value) override; // of the parts, too

    int clusterType = ClusterNone;

protected:
    static void addCompoundKeywords(Registry& table);

private:
    Array<NamedRef> m_parts;
    int m_rebuilds = 1;
};
