// How outlines are extruded: depth, parts, bevels and materials. Any number of objects share a style by its name; those
// that name none, or one that isn't there, use "defaultObjXStyle".
//
// Objects read the style whenever they are asked for their shape, so a setter only stores its value. Who edits material
// intervals in place calls bumpCounter.
#pragma once

#include "modeling/caps.h"
#include "modeling/material_intervals.h"
#include "modeling/profile.h"

class ImageFile;
class MaterialX;

class ObjectXStyle : public SceneMember
{
public:
    enum MitreMethod { FastMitre = 0, ComplexMitre = 1 };
    static constexpr int AllParts = FrontPart | BackPart | PerimeterPart | HolePart;

    ObjectXStyle(SceneX* scene, const char* name, int partMask = AllParts);
    ObjectXStyle(SceneX* scene, const char* name, ObjectXStyle& other); // shares profiles and materials
    ObjectXStyle(SceneX* scene, ObjectXStyle& other, CopyMode copyMode);
    // In place. Profiles and materials of the same names take the other's content, or (shared) stay as they are.
    void copyFrom(ObjectXStyle& other) { assign(other, CopyOver); }
    void copyFromShared(ObjectXStyle& other) { assign(other, CopyForLibrary); }
    void resetToDefaults(); // all but the profiles

    // Shape
    int partMask() const { return m_shape.parts; } // of ExtrusionPart
    bool hasPart(int part) const { return m_shape.parts & part; }
    void setPartEnabled(bool on, int part);
    double depth() const { return m_shape.depth; }
    void setDepth(double depth) { m_shape.depth = depth; }
    double frontFaceOffset() const { return m_shape.frontFaceOffset; }
    void setFrontFaceOffset(double distance) { m_shape.frontFaceOffset = distance; }
    double spikeAngle() const { return m_shape.spikeAngle; } // degrees; sharper corners are cut back
    void setSpikeAngle(double degrees) { m_shape.spikeAngle = degrees; }
    double pullBackDistance() const { return m_shape.pullBackDistance; }
    void setPullBackDistance(double distance) { m_shape.pullBackDistance = distance; }
    int mitreMethod() const { return m_shape.mitreMethod; } // kept for older files: both give exact corners
    void setMitreMethod(int method) { m_shape.mitreMethod = method; }

    // Bevels. The holes' bevel follows that of the perimeter in whatever is tracked; its setters then do nothing.
    double perimXScale() const { return m_shape.perimXScale; }
    double holeXScale() const { return m_shape.trackXScale ? m_shape.perimXScale : m_shape.holeXScale; }
    void setPerimXScale(double scale) { m_shape.perimXScale = scale; }
    void setHoleXScale(double scale);
    bool trackXScale() const { return m_shape.trackXScale; }
    bool trackProfile() const { return m_shape.trackProfile; }
    bool trackProperties() const { return m_shape.trackProperties; } // the material intervals
    void setTrackXScale(bool on);
    void setTrackProfile(bool on); // off: the material intervals aren't tracked either
    void setTrackProperties(bool on);
    Profile* perimProfile() const { return memberAs<Profile>(m_perim); } // null when there is none
    Profile* holeProfile() const { return memberAs<Profile>(holeRef()); }
    const NamedRef& perimRef() const { return m_perim; }
    const NamedRef& holeRef() const { return m_shape.trackProfile ? m_perim : m_hole; }
    void setPerimProfile(const char* name); // the member may come later
    void setHoleProfile(const char* name);

    // The bands of material along a contour of a bevel; null when there are none.
    CurveIntervals* perimMaterialIntervals(int contour) { return m_perimProperties.curveIntervals(contour); }
    CurveIntervals* holeMaterialIntervals(int contour) { return holeProperties().curveIntervals(contour); }
    void setPerimIntervals(int contour, const Array<MaterialInterval>& intervals); // -1: all contours
    void setHoleIntervals(int contour, const Array<MaterialInterval>& intervals);
    bool isSplit();              // a contour shows more than the first material
    bool showsSlot(int slot);    // on a face or a band
    void ensurePerimIntervals(); // for every contour of the profile
    void ensureHoleIntervals();  // new ones are like the last one
    int revision1 = -1, revision2 = -1;
    void bumpCounter(int i); // 0: a face's material changed, 1: intervals did

    // Materials, in six slots for the front and six for the back side of the surface.
    int frontMaterialIndex() const { return m_shape.frontMaterial; } // the slot of the front face
    int backMaterialIndex() const { return m_shape.backMaterial; }
    void setFrontMaterialIndex(int slot) { m_shape.frontMaterial = slot; }
    void setBackMaterialIndex(int slot) { m_shape.backMaterial = slot; }
    const Array<NamedRef>& materialList(bool front) const { return m_materials[front]; }
    int materialCount(bool front) const { return m_materials[front].count(); }
    MaterialX* material(int slot, bool front) const;          // null for an empty slot, and outside the list
    void setMaterial(int slot, const char* name, bool front); // no such material: "defaultMtl"
    void resetMaterials();                                    // all "defaultMtl"
    bool sameMaterials(const ObjectXStyle& other) const;      // slot by slot
    bool hasMissingImage() const;
    void collectMissingImageFiles(Array<ImageFile*>& out) const;

    void markReferences() override;
    bool referencesFit(SceneX* other) override;
    void uniquifyReferences(SceneX* other) override;
    // Materials count as the same when their names differ in a number. Mitre, pull-back, tracking and intervals don't
    // count.
    bool sameSettings(SceneMember& other) override;
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ObjectXStyle"; }

private:
    struct Shape {
        int parts = AllParts;
        int mitreMethod = FastMitre;
        double spikeAngle = 0, pullBackDistance = 0.1, frontFaceOffset = 0;
        double perimXScale = 1, holeXScale = 1;
        double depth = 20;
        int frontMaterial = 0, backMaterial = 0;
        bool trackProfile = true, trackProperties = true, trackXScale = true;
    };

    ProfileProperty& holeProperties() { return m_shape.trackProperties ? m_perimProperties : m_holeProperties; }
    void assign(ObjectXStyle& other, CopyMode copyMode);

    Shape m_shape;
    NamedRef m_perim, m_hole;
    ProfileProperty m_perimProperties, m_holeProperties;
    Array<NamedRef> m_materials[2]; // back, front
};
