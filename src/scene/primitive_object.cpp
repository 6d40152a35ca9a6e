#include "scene/primitive_object.h"

#include "scene/keywords.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <utility>

static const char* const kindWords[] = {"CUSTOM", "SPHERE",   "PLANE",    "CUBE", "CYLINDER", "CONE",
                                        "TORUS",  "PYRAMID3", "PYRAMID4", "DISK", "NULL"}; // by PrimitiveKind
static const char* const fileTypeNames[] = {"QVO", "FACT", "C4D", "OBJ",
                                            "DXF", "LWO",  "3DS", "FBX"}; // by ObjectFileFormat

// ---- Copies

ObjectP::ObjectP(SceneX* scene, const char* name) : SlottedObject(scene, name)
{
    m_settings.primVal1 = 200;
    setOrigName(name);
    ObjectP::connectPorts();
}

ObjectP::ObjectP(SceneX* scene, const char* name, ObjectP& other) : SlottedObject(scene, name, other)
{
    copyShape(other);
}

ObjectP::ObjectP(SceneX* scene, ObjectP& other, CopyMode copyMode) : SlottedObject(scene, other, copyMode)
{
    copyShape(other);
}

void ObjectP::copyShape(ObjectP& other)
{
    modelPath = other.modelPath;
    fileType = other.fileType;
    setOrigName(other.m_origName);
    m_settings = other.m_settings;
    m_custom.mesh = other.m_custom.mesh;
    meshChanged();
    ObjectP::connectPorts();
    ObjectP::pushPortSettings();
}

void ObjectP::assign(ObjectP& other, CopyMode copyMode)
{
    if (this == &other)
        return;
    copyFrom(other);
    takeMaterials(other, copyMode);
    copyShape(other);
}

void ObjectP::replaceGeometry(ObjectP& other)
{
    m_custom.mesh = other.m_custom.mesh;
    meshChanged();
    const double own = std::exchange(hardShadingAngle, other.hardShadingAngle); // the new normals go by that one
    setHardShadingAngle(hardShadingAngle == -1 ? -1 : own, true);
}

// ---- The parts of flags

static ObjectP* makePart(SceneX* scene, const char* name, int kind, double a, double b, double c)
{
    auto* part = new ObjectP(scene, name);
    part->setRelatedKey(newRelatedKeyName(scene).cStr());
    part->setPrimVal1(a);
    part->setPrimVal2(b);
    part->setPrimVal3(c);
    part->setPrimitiveType(kind);
    return part;
}

ObjectP* ObjectP::makeSphere(SceneX* scene, const char* name, double radius)
{
    return makePart(scene, name, PrimitiveSphere, radius, radius, radius);
}

ObjectP* ObjectP::makeCylinder(SceneX* scene, const char* name, double radius, double height)
{
    return makePart(scene, name, PrimitiveCylinder, radius, height, radius);
}

ObjectP* ObjectP::makeCube(SceneX* scene, const char* name, double x, double y, double z)
{
    return makePart(scene, name, PrimitiveCube, x, y, z);
}

ObjectP* ObjectP::makePlane(SceneX* scene, const char* name, double width, double height, int meshType)
{
    ObjectP* plane = makePart(scene, name, PrimitivePlane, width, height, width);
    plane->setMeshType(meshType);
    return plane;
}

ObjectP* ObjectP::makeCone(SceneX* scene, const char* name, double radius, double height)
{
    return makePart(scene, name, PrimitiveCone, radius, height, radius);
}

// ---- Ports

OutputPort* ObjectP::geometryPort(int quality)
{
    if (m_settings.kind == PrimitiveCustom)
        return &m_custom;
    return portSet(quality) == PreviewQuality ? &m_preview : &m_render;
}

void ObjectP::connectPorts()
{
    const bool custom = m_settings.kind == PrimitiveCustom;
    m_ports[PreviewQuality].link(ref(), custom ? m_custom.name() : m_preview.name());
    m_ports[FinalQuality].link(ref(), custom ? m_custom.name() : m_render.name());
}

void ObjectP::pushPortSettings()
{
    if (m_settings.kind == PrimitiveCustom)
        return;
    PrimitiveSettings settings = m_settings;
    settings.hardShadingAngle = hardShadingAngle;
    settings.segments = segmentCount(PreviewQuality);
    m_preview.setSettings(RecordSettings(settings));
    settings.segments = segmentCount(FinalQuality);
    m_render.setSettings(RecordSettings(settings));
}

// The mesh of a cloth is moved point by point: it must not depend on the quality.
int ObjectP::portQuality(int quality)
{
    return m_settings.kind == PrimitivePlane && m_settings.meshType ? PreviewQuality : quality;
}

int ObjectP::segmentCount(int quality)
{
    return int(std::clamp(portQuality(quality) ? smoothnessRender : smoothnessPreview, 1.0, 500.0));
}

// ---- Shape

void ObjectP::setPrimitiveType(int kind)
{
    m_settings.kind = kind >= 0 && kind < int(std::size(kindWords)) ? kind : PrimitiveCustom;
    pushPortSettings();
    connectPorts();
}

void ObjectP::setPrimVal(double PrimitiveSettings::*field, double value)
{
    m_settings.*field = value;
    validatePrimValues();
}

void ObjectP::validatePrimValues()
{
    switch (m_settings.kind) {
    case PrimitiveSphere:
        m_settings.primVal2 = m_settings.primVal1;
        [[fallthrough]];
    case PrimitiveCylinder:
    case PrimitiveCone:
    case PrimitivePyramid3:
    case PrimitivePyramid4:
        m_settings.primVal3 = m_settings.primVal1;
    }
    pushPortSettings();
}

bool ObjectP::faceOn(int i) const
{
    return i < 0 || i > 5 || m_settings.faceOn[i];
}

void ObjectP::setFaceOn(int i, bool on)
{
    if (i >= 0 && i <= 5)
        m_settings.faceOn[i] = on;
    pushPortSettings();
}

void ObjectP::setMeshType(int type)
{
    m_settings.meshType = type;
    pushPortSettings();
}

void ObjectP::setGrid(int columns, int rows)
{
    m_settings.gridColumns = columns;
    m_settings.gridRows = rows;
    pushPortSettings();
}

int ObjectP::faceCount() const
{
    static constexpr int counts[] = {0, 0, 0, 6, 3, 2, 0, 4, 5, 0, 0}; // by PrimitiveKind
    return counts[m_settings.kind];
}

bool ObjectP::isClosed()
{
    const unsigned char* faces = m_settings.faceOn;
    return std::count(faces, faces + faceCount(), 0) == 0;
}

void ObjectP::setHardShadingAngle(double degrees, bool apply)
{
    PackedObjDB& mesh = m_custom.mesh;
    const bool keepsNormals = degrees < 0 && hardShadingAngle < 0 && mesh.normalCount(); // those of its file
    Object::setHardShadingAngle(degrees, apply);
    if (apply && mesh.polygonCount() && !keepsNormals) {
        mesh.smoothNormals(degrees);
        meshChanged();
    }
}

void ObjectP::applySphericalTexCoords()
{
    PackedObjDB& mesh = m_custom.mesh;
    if (mesh.texCoordCount())
        return;
    for (PackedVertex& vertex : mesh.vertices) {
        const Vec3 n = unit({vertex.x, vertex.y, vertex.z});
        const double half = std::acos(unit({n.x, 0, n.z}).z) / 3.1415927 * 0.5;
        vertex.u = float(n.x <= 0 ? 0.5 - half : 0.5 + half);
        vertex.v = float(1 - (1 - n.y) * 0.5);
    }
    mesh.flags |= PackedObjDB::HasTexCoords;
    meshChanged();
}

// ---- Names

void ObjectP::setFileTypeByName(const char* name)
{
    fileType = 0;
    for (int i = 0; i < int(std::size(fileTypeNames)); i++)
        if (!std::strcmp(name, fileTypeNames[i]))
            fileType = i;
}

const char* ObjectP::fileTypeName() const
{
    return fileType >= 0 && fileType < int(std::size(fileTypeNames)) ? fileTypeNames[fileType] : "Unknown";
}

void ObjectP::setOrigName(const char* name)
{
    std::snprintf(m_origName, sizeof m_origName, "%s", name);
}

// ---- Text

int ObjectP::write(CommandIO& io)
{
    Object::write(io);
    printPath(io, "filename", modelPath);
    io.print("fileType \"%s\"\n", fileTypeName());
    io.print("origName \"%s\"\n", Escaped(m_origName).text);
    io.print("selected %d\n", isSelected());
    io.print("primitiveType %s\n", kindWords[m_settings.kind]);
    io.printNumbers("primVal1", m_settings.primVal1);
    io.printNumbers("primVal2", m_settings.primVal2);
    io.printNumbers("primVal3", m_settings.primVal3);
    for (int i = 0; i < 6; i++)
        io.print("faceOn%d %d\n", i + 1, m_settings.faceOn[i]);
    writeLook(io);
    return m_settings.kind == PrimitiveCustom ? m_meshText.writeBlock(io) : 0;
}

template <int I>
static int readFaceOn(CommandIO& io, CommandEnabler& object)
{
    return readValue<bool>(io, [&](bool on) { static_cast<ObjectP&>(object).setFaceOn(I, on); });
}

static int readFileName(CommandIO& io, CommandEnabler& object)
{
    char path[sizeof(FilePath)];
    if (!io.readToken(path, sizeof path))
        static_cast<ObjectP&>(object).setModelPath(path);
    return 0;
}

static int readPrimitiveType(CommandIO& io, CommandEnabler& object)
{
    const int kind = readWord(io, kindWords);
    if (kind > PrimitiveCustom)
        static_cast<ObjectP&>(object).setPrimitiveType(kind);
    return 0;
}

static int readEnd(CommandIO& io, CommandEnabler& object)
{
    static_cast<ObjectP&>(object).meshChanged();
    return endBlock(io, object);
}

Registry& ObjectP::keywordTable()
{
    const CommandHandler readMesh = [](CommandIO& io, CommandEnabler& object) {
        GeometryCmd& meshText = static_cast<ObjectP&>(object).m_meshText;
        char className[64];
        if (io.readToken(className, sizeof className) || std::strcmp(className, meshText.className()))
            return -1;
        meshText.mesh = PackedObjDB();
        io.pushBlock(&meshText);
        return 0;
    };
    static Registry& table = newKeywordTable(addSlotKeywords, {{"begin", readMesh},
                                                               {"end", readEnd},
                                                               {"filename", readFileName},
                                                               {"fileType", setting<&ObjectP::setFileTypeByName>},
                                                               {"origName", setting<&ObjectP::setOrigName>},
                                                               {"primitiveType", readPrimitiveType},
                                                               {"primVal1", setting<&ObjectP::setPrimVal1>},
                                                               {"primVal2", setting<&ObjectP::setPrimVal2>},
                                                               {"primVal3", setting<&ObjectP::setPrimVal3>},
                                                               {"faceOn1", readFaceOn<0>},
                                                               {"faceOn2", readFaceOn<1>},
                                                               {"faceOn3", readFaceOn<2>},
                                                               {"faceOn4", readFaceOn<3>},
                                                               {"faceOn5", readFaceOn<4>},
                                                               {"faceOn6", readFaceOn<5>},
                                                               {"meshType", setting<&ObjectP::setMeshType>}});
    return table;
}
