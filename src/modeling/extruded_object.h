// An extruded object: a letter, a logo, any outline that a style gives depth and bevels.
//
// It names a profile and a style and holds the ports that make a mesh of them (extrusion_ports.h). Links and settings
// of these ports are made anew whenever the mesh is asked for, so both members may be changed, replaced or come later.
#pragma once

#include "modeling/extrusion_ports.h"
#include "modeling/extrusion_style.h"
#include "scene/object.h"

class TextChar;

class ObjectX : public Object
{
public:
    ObjectX(SceneX* scene, const char* name);
    ObjectX(SceneX* scene, const char* name, ObjectX& other); // shares profile and style
    ObjectX(SceneX* scene, ObjectX& other, CopyMode copyMode);
    // In place. Profile and style of the same names take the other's content, or (shared) stay as they are.
    void assignFrom(ObjectX& other) { assign(other, CopyOver); }
    void assignFromShared(ObjectX& other) { assign(other, CopyForLibrary); }

    Profile* profile() const { return memberAs<Profile>(m_profile); } // null when there is none
    void setProfile(const char* name);                                // the member may come later
    ObjectXStyle* style() const;                                      // null only in a scene without "defaultObjXStyle"
    void setStyle(const char* name);
    const TextChar* textChar() const; // of a letter in a text block; null for others

    // Tiles that caps and bevels are cut into, for effects that bend the mesh.
    struct Meshing {
        double tileWidth, tileHeight;
        double edgeLength; // of the longest piece along a bevel
    };
    bool meshingOn() const { return m_meshingOn; }
    void setMeshingOn(bool on) { m_meshingOn = on; }
    void setDraftTileResolution(double width, double height) { setTiles(m_draft, width, height); }
    void setBestTileResolution(double width, double height) { setTiles(m_best, width, height); }
    void setDraftEdgeMeshing(double length) { m_draft.edgeLength = length; }
    void setBestEdgeMeshing(double length) { m_best.edgeLength = length; }
    void draftMeshing(double& width, double& height, double& edge) const { getMeshing(m_draft, width, height, edge); }
    void bestMeshing(double& width, double& height, double& edge) const { getMeshing(m_best, width, height, edge); }

    // An older kind of object, which has no shape. It is kept in files.
    enum ExtrusionKind { Volmo = 0, Noodle = 1 };
    int extrusionKind = Volmo;
    bool isNoodle() const { return extrusionKind == Noodle; }

    bool isClosed() override;
    bool needsBackFaces(bool checkMaterials) override;
    Box3 previewBounds() override; // a letter is as wide as its place in the line
    void previewBoundsAround(Box3& box, Vec3& centre, bool plain) override;

    // The materials are those of the style.
    const Array<NamedRef>& materialList(bool front) override;
    void resetMaterials() override;
    void setMaterialByName(int slot, const char* name, bool front) override;
    bool sameMaterials(int kind, Object& other) override; // kind 0: the same profile

    void setSaveFlag(bool on) override; // of profile and style, too
    void markReferences() override;
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ObjectX"; }

protected:
    OutputPort* geometryPort(int quality) override { return &m_extrusions[quality]; }

private:
    friend class ExtrusionPort;

    static void setTiles(Meshing& meshing, double width, double height);
    static void getMeshing(const Meshing& meshing, double& width, double& height, double& length);
    void assign(ObjectX& other, CopyMode copyMode);
    void copySettings(ObjectX& other);
    void updatePorts(int quality);
    void recenterPivot(const PackedObjDB& mesh);

    NamedRef m_profile, m_style;
    bool m_meshingOn = false;
    Meshing m_draft{25, 25, 10}, m_best{15, 15, 5};

    // By RenderQuality. The flat view shares the preview's face.
    FacePort m_faces[2];
    SidesPort m_sides[2];
    CapsPort m_caps[3];
    ExtrusionPort m_extrusions[3];
};
