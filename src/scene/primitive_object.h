// Primitive solids and imported models.
//
// A primitive's mesh is generated for each quality from its settings. A model's mesh was read from a file: it lies in
// the port "CustomGeometry", and is saved with the scene. Whoever changes it there calls meshChanged().
#pragma once

#include "core/file_path.h"
#include "scene/geometry_text.h"
#include "scene/primitive_mesh.h"
#include "scene/slotted_object.h"

// The formats of model files; the numbers are those of the import and export commands.
enum ObjectFileFormat {
    FormatQVO = 0,
    FormatFACT = 1,
    FormatC4D = 2,
    FormatOBJ = 3,
    FormatDXF = 4,
    FormatLWO = 5,
    Format3DS = 6,
    FormatFBX = 7,
    FormatUnknown = 8
};

// Holds a mesh that others fill in.
class CustomGeometryPort : public OutputPort
{
public:
    using OutputPort::OutputPort;
    void* data() override { return &mesh; }
    PackedObjDB mesh;

protected:
    bool compute(Settings*) override { return true; }
};

class ObjectP : public SlottedObject
{
public:
    ObjectP(SceneX* scene, const char* name); // a model with an empty mesh
    ObjectP(SceneX* scene, const char* name, ObjectP& other);
    ObjectP(SceneX* scene, ObjectP& other, CopyMode copyMode);
    // In place. The second form leaves materials of the same names as they are.
    void assignFrom(ObjectP& other) { assign(other, CopyOver); }
    void assignFromReusingMaterials(ObjectP& other) { assign(other, CopyForLibrary); }

    // For the parts of flags. Each has a related key of its own.
    static ObjectP* makeSphere(SceneX* scene, const char* name, double radius);
    static ObjectP* makeCylinder(SceneX* scene, const char* name, double radius, double height);
    static ObjectP* makeCube(SceneX* scene, const char* name, double x, double y, double z);
    static ObjectP* makePlane(SceneX* scene, const char* name, double width, double height, int meshType);
    static ObjectP* makeCone(SceneX* scene, const char* name, double radius, double height);

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ObjectP"; }
    void connectPorts() override;
    void pushPortSettings() override;

    // Shape
    int primitiveType() const { return m_settings.kind; }
    void setPrimitiveType(int kind);
    double primVal1() const { return m_settings.primVal1; }
    double primVal2() const { return m_settings.primVal2; }
    double primVal3() const { return m_settings.primVal3; }
    void setPrimVal1(double value) { setPrimVal(&PrimitiveSettings::primVal1, value); }
    void setPrimVal2(double value) { setPrimVal(&PrimitiveSettings::primVal2, value); }
    void setPrimVal3(double value) { setPrimVal(&PrimitiveSettings::primVal3, value); }
    void validatePrimValues(); // makes round ones round
    int faceCount() const;     // that can be left out
    bool faceOn(int i) const;
    void setFaceOn(int i, bool on);
    int meshType() const { return m_settings.meshType; }
    void setMeshType(int type);
    void setGrid(int columns, int rows); // of a plane; 0: by smoothness. Not saved
    int segmentCount(int quality);       // 1 to 500

    bool isClosed() override;
    int portQuality(int quality) override;
    void setHardShadingAngle(double degrees, bool apply) override; // with `apply`, a model's mesh is smoothed at once

    // A model's mesh and where it came from
    PackedObjDB& customMesh() { return m_custom.mesh; }
    void meshChanged() { m_custom.touch(); }
    void applySphericalTexCoords();       // for a mesh without texture coordinates
    void replaceGeometry(ObjectP& other); // takes the model's mesh over

    FilePath modelPath;
    void setModelPath(const char* path) { modelPath.assign(path); }
    int fileType = FormatUnknown;
    void setFileType(int type) { fileType = type; }
    void setFileTypeByName(const char* name); // an unknown one gives 0
    const char* fileTypeName() const;
    const char* origName() const { return m_origName; } // the object's name in its file
    void setOrigName(const char* name);

protected:
    OutputPort* geometryPort(int quality) override;
    int portSet(int quality) override { return portQuality(quality) ? FinalQuality : PreviewQuality; }

private:
    void assign(ObjectP& other, CopyMode copyMode);
    void copyShape(ObjectP& other);
    void setPrimVal(double PrimitiveSettings::*field, double value);

    PrimitiveSettings m_settings; // segments, flipV and the angle are filled when pushed
    char m_origName[256];
    PrimitivePort m_preview{"PreviewPrimitive", this};
    PrimitivePort m_render{"RenderPrimitive", this};
    CustomGeometryPort m_custom{"CustomGeometry", this};
    GeometryCmd m_meshText{m_custom.mesh};
};
