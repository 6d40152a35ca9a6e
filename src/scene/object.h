// The base of every renderable member: extruded objects, primitives and models, and compounds of these.
//
// A subclass offers a mesh port for each quality; what the drawing, the renderer and picking want is made from it here.
#pragma once

#include "core/text.h"
#include "scene/node.h"
#include "scene/object_ports.h"

class Object : public DAGNode
{
public:
    using DisplayGeometrySettings = ::DisplayGeometrySettings;
    using WorldCoordinateSettings = ::WorldCoordinateSettings;

    enum Change {
        NeedsRebuild = 1,
        BoundsChanged = 2,
        PlacementChanged = 8, // the world matrix was asked for
        BuiltForFinal = 0x10, // a compound's last rebuild was for the final quality
        SimulateAgain = 0x20
    };

    Object(SceneX* scene, const char* name);
    Object(SceneX* scene, const char* name, Object& other);
    Object(SceneX* scene, Object& other); // a copy for any copy mode

    int write(CommandIO& io) override;
    virtual void copyFrom(Object& other); // settings, flags and placement

    // Shape. A mesh is computed when it is first asked for, and again when something that it is made from changed.
    virtual PackedObjDB* geometry(int quality, int* stamp = nullptr); // null when there is none
    virtual bool isClosed() { return true; }
    virtual bool needsRebuild(int quality);
    virtual int rebuild(int quality);
    virtual int portQuality(int quality) { return quality; }
    int pickQuality(int quality); // the nearest one that is ready, else PreviewQuality
    DisplayGeometry* displayGeometry(int quality, const DisplayGeometrySettings* settings = nullptr);
    virtual void setTime(double, bool /*simulate*/) {}

    // Triangles, for the software renderer: fetch the data of a quality, then ask for one triangle after the other.
    const ElementData* elementInterp(int quality);
    int interpolateElements(ElementKey& key, ElementInterpRecord& record); // 0, or -1 without such a triangle

    // Bounds
    Box3 geometryBounds(int quality) override;
    Box3 localBounds(int quality) override;
    Box3 qualityWorldBounds(int quality);
    Box3 parentBounds(int quality); // in the coordinates of the parent
    virtual void updateCompoundBounds(int) {}
    virtual Box3 previewBounds() { return geometryBounds(PreviewQuality); }
    // The preview's size as a box that stands on y = 0, with x and z around 0. Text characters are laid out by their
    // line unless `plain` is set.
    virtual void previewBoundsAround(Box3& box, Vec3& centre, bool plain);

    // The polygon that a segment meets first; t is the place along the segment. In object space the flat preview is
    // tested.
    bool pickPolygon(const Segment3& segment, int& polygon, double& t, bool inObjectSpace);
    // Whether any of it lies between eight points: four near ones, then the four far ones.
    bool inFrustum(const Vec3 corners[8], bool inObjectSpace);

    // Materials, by slot; front (true) and back.
    virtual const Array<NamedRef>& materialList(bool front);
    int materialCount(bool front) { return materialList(front).count(); }
    const NamedRef* materialRef(int slot, bool front);                      // null outside the list
    MaterialX* material(int slot, bool front);                              // null for an empty slot
    virtual int elementMaterialIndex(int polygon, bool front, int quality); // the slot; computes no mesh
    MaterialX* materialOrDefault(int slot, bool front); // the scene's "defaultMtl" for an empty slot
    MaterialX* materialForElement(int polygon, bool front, int quality);
    virtual void resetMaterials() {} // every slot back to "defaultMtl"
    virtual void setMaterialByName(int /*slot*/, const char* /*name*/, bool /*front*/) {}
    void setMaterial(Object*, int slot, const char* name, bool front) { setMaterialByName(slot, name, front); }
    virtual bool sameMaterials(int /*kind*/, Object&) { return false; } // kind 0 compares outlines, 1 materials
    virtual int partOf(Object* /*child*/, int part) { return part; }    // the slot of a compound's part
    virtual bool needsBackFaces(bool checkMaterials);                   // open, or see-through when that is checked

    // Settings
    virtual void setHardShadingAngle(double degrees, bool apply); // -1: the mesh keeps its own normals
    static double defaultHardShadingAngle();                      // of new objects
    static void setDefaultHardShadingAngle(double degrees);
    virtual void setSmoothnessPreview(double value);
    virtual void setSmoothnessRender(double value);
    virtual void setOpacity(double value) { opacity = value; }

    // Objects made together share a key.
    String relatedKey() const;
    void setRelatedKey(const char* name);
    int groupNumber() const; // N under the group "|VOLMO_GROUP<N>", else 0

    int changeFlags() const { return m_changes; }
    bool testChange(int bits) const { return m_changes & bits; }
    virtual void setChange(int bits) { m_changes |= bits; }
    void clearChange(int bits) { m_changes &= ~bits; }
    virtual void onDeselect() {}

    double hardShadingAngle; // degrees: faces that meet at more keep separate normals; below 0: all do
    double smoothnessPreview = 20;
    double smoothnessRender = 50;
    unsigned char selectAsUnit = 1; // 0 for the parts of a compound: selecting one selects the compound
    double opacity = 1;             // at the current time: 0 hides the object

protected:
    // The port that holds the mesh of a quality, a PackedObjDB. Null for an object without a mesh of its own.
    virtual OutputPort* geometryPort(int /*quality*/) { return nullptr; }
    // Which set of m_ports serves a quality.
    virtual int portSet(int quality) { return portQuality(quality); }
    void placementRead() override { setChange(PlacementChanged); }
    bool hasSeeThroughMaterial();
    static void addObjectKeywords(Registry& table); // those of nodes, and what all objects share

    ObjectPorts m_ports[3]; // by RenderQuality

private:
    NamedRef m_relatedKey;
    int m_changes = 0;
    const ElementData* m_elements = nullptr;
};

String newRelatedKeyName(SceneX* scene);

// Older files tell a flatness. `fallback` serves where the formula gives a negative smoothness.
double smoothnessFromFlatness(double flatness, double fallback);
