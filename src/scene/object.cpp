#include "scene/object.h"

#include "scene/frustum.h"
#include "scene/keywords.h"
#include "scene/material.h"
#include "scene/scene.h"

#include <cstdlib>
#include <cstring>

static double newObjectsHardShadingAngle = 40;

Object::Object(SceneX* scene, const char* name)
    : DAGNode(scene, ObjectMember, name), hardShadingAngle(newObjectsHardShadingAngle), m_ports{{this, PreviewQuality},
                                                                                                {this, FinalQuality},
                                                                                                {this, FlatQuality}}
{
}

Object::Object(SceneX* scene, const char* name, Object& other) : Object(scene, name)
{
    Object::copyFrom(other);
}

Object::Object(SceneX* scene, Object& other)
    : DAGNode(scene, other), m_ports{{this, PreviewQuality}, {this, FinalQuality}, {this, FlatQuality}}
{
    Object::copyFrom(other);
}

void Object::copyFrom(Object& other)
{
    copyTransform(other);
    m_relatedKey = other.m_relatedKey;
    hardShadingAngle = other.hardShadingAngle;
    smoothnessPreview = other.smoothnessPreview;
    smoothnessRender = other.smoothnessRender;
    opacity = other.opacity;
    selectAsUnit = other.selectAsUnit;
}

// ---- Shape

PackedObjDB* Object::geometry(int quality, int* stamp)
{
    OutputPort* port = geometryPort(quality);
    if (!port)
        return nullptr;
    auto* mesh = static_cast<PackedObjDB*>(port->get());
    if (stamp)
        *stamp = port->changeStamp();
    return mesh;
}

bool Object::needsRebuild(int quality)
{
    OutputPort* port = geometryPort(quality);
    return port && !port->isUpToDate();
}

int Object::rebuild(int quality)
{
    geometry(quality);
    return 0;
}

int Object::pickQuality(int quality)
{
    if (!needsRebuild(quality))
        return quality;
    return quality != FinalQuality && !needsRebuild(FinalQuality) ? FinalQuality : PreviewQuality;
}

DisplayGeometry* Object::displayGeometry(int quality, const DisplayGeometrySettings* settings)
{
    quality = portQuality(quality);
    const bool known = quality == PreviewQuality || quality == FlatQuality;
    DisplayGeometryPort& port = m_ports[known ? quality : FinalQuality].display;
    return static_cast<DisplayGeometry*>(settings ? port.getWith(*settings) : port.get());
}

const ElementData* Object::elementInterp(int quality)
{
    rebuild(quality); // first: a new mesh may move the pivot
    ElementInterpPort& port = m_ports[portSet(quality)].elements;
    m_elements = static_cast<ElementData*>(port.getWith(WorldCoordinateSettings(worldMatrix())));
    return m_elements;
}

int Object::interpolateElements(ElementKey& key, ElementInterpRecord& record)
{
    return m_elements ? fillElementRecord(*m_elements, key, record) : -1;
}

// ---- Bounds and picking

Box3 Object::geometryBounds(int quality)
{
    if (const auto* box = static_cast<Box3*>(m_ports[portSet(quality)].bounds.get()))
        return *box;
    const Vec3 place = transform().translation();
    return {place.x, place.x, place.y, place.y, place.z, place.z};
}

Box3 Object::localBounds(int quality)
{
    return geometryBounds(portQuality(quality));
}

Box3 Object::qualityWorldBounds(int quality)
{
    const Box3 box = localBounds(quality); // first: a new mesh may move the pivot
    return transformBox(box, worldMatrix());
}

Box3 Object::parentBounds(int quality)
{
    const Box3 box = localBounds(quality);
    return transformBox(box, transform().matrix());
}

void Object::previewBoundsAround(Box3& box, Vec3& centre, bool)
{
    const Box3 bounds = geometryBounds(PreviewQuality);
    const double width = bounds.xmax - bounds.xmin, height = bounds.ymax - bounds.ymin;
    const double depth = bounds.zmax - bounds.zmin;
    box = {-width / 2, width / 2, 0, height, -depth / 2, depth / 2};
    centre = {0, height / 2, 0};
}

// Whether the line through p and q passes inside a convex polygon: all its edges then turn the same way round the line.
static bool passesInside(const Array<Vec3>& corners, const Vec3& p, const Vec3& q)
{
    bool left = false, right = false;
    for (int i = 0; i < corners.count(); i++) {
        const Vec3 &from = *(i ? corners.at(i - 1) : corners.fromEnd(0)), edge = corners[i] - from;
        const double side = length(edge) >= 0.001 ? dot(from - p, cross(edge, q - p)) : 0;
        right |= side < 0;
        left |= side > 0;
    }
    return !(left && right);
}

bool Object::pickPolygon(const Segment3& segment, int& polygon, double& t, bool inObjectSpace)
{
    polygon = -1;
    const int quality = inObjectSpace ? FlatQuality : PreviewQuality;
    const Box3 bounds = geometryBounds(quality);
    Segment3 line = segment;
    if (!inObjectSpace) {
        Matrix4 toObject;
        invertMatrix(toObject, worldMatrix());
        line = {segment.start * toObject, segment.end * toObject};
    }
    const PackedObjDB* mesh = segmentHitsBox(line, bounds) ? geometry(quality) : nullptr;
    if (!mesh)
        return false;

    double nearest = 1;
    Array<Vec3> corners;
    for (int i = 0; i < mesh->polygonCount(); i++) {
        const PackedPolygon& candidate = mesh->polygons[i];
        corners.clear();
        Box3 box;
        for (int k = 0; k < candidate.count; k++) {
            const PackedVertex& v = mesh->vertices[mesh->indices[candidate.firstIndex + k]];
            corners.append({v.x, v.y, v.z});
            box.extend(*corners.fromEnd(0));
        }
        Plane plane;
        if (!segmentHitsBox(line, box) || !passesInside(corners, line.start, line.end) || plane.fitPolygon(corners))
            continue;
        const double h0 = dot(plane.normal(), line.start) + plane.d, h1 = dot(plane.normal(), line.end) + plane.d;
        const double hit = h0 / (h0 - h1);
        if (h0 != h1 && hit >= 0 && hit < nearest) {
            polygon = i;
            t = nearest = hit;
        }
    }
    return polygon >= 0;
}

bool Object::inFrustum(const Vec3 corners[8], bool inObjectSpace)
{
    const PackedObjDB* mesh = geometry(PreviewQuality);
    Matrix4 toObject;
    if (!inObjectSpace)
        invertMatrix(toObject, worldMatrix());
    Vec3 own[8];
    for (int i = 0; i < 8; i++)
        own[i] = corners[i] * toObject;
    return ViewFrustum(own).meshIntersects(mesh);
}

// ---- Materials

const Array<NamedRef>& Object::materialList(bool)
{
    static const Array<NamedRef> none;
    return none;
}

const NamedRef* Object::materialRef(int slot, bool front)
{
    const Array<NamedRef>& list = materialList(front);
    return slot >= 0 && slot < list.count() ? list.at(slot) : nullptr;
}

MaterialX* Object::material(int slot, bool front)
{
    const NamedRef* reference = materialRef(slot, front);
    return reference ? memberAs<MaterialX>(*reference) : nullptr;
}

MaterialX* Object::materialOrDefault(int slot, bool front)
{
    MaterialX* held = material(slot, front);
    return held ? held : scene()->findMaterial("defaultMtl");
}

int Object::elementMaterialIndex(int polygon, bool front, int quality)
{
    OutputPort* port = geometryPort(quality);
    const PackedPolygon* element = port ? static_cast<PackedObjDB*>(port->data())->polygonAt(polygon) : nullptr;
    return !element ? -1 : front ? element->group : element->altGroup;
}

MaterialX* Object::materialForElement(int polygon, bool front, int quality)
{
    return materialOrDefault(elementMaterialIndex(polygon, front, quality), front);
}

bool Object::hasSeeThroughMaterial()
{
    for (int i = 0; i < materialCount(true); i++)
        if (MaterialX* held = material(i, true); held && (held->getTransparency() > 0 || held->getTransparencyMap()))
            return true;
    return false;
}

bool Object::needsBackFaces(bool checkMaterials)
{
    return checkMaterials && hasSeeThroughMaterial();
}

// ---- Settings

double Object::defaultHardShadingAngle()
{
    return newObjectsHardShadingAngle;
}

void Object::setDefaultHardShadingAngle(double degrees)
{
    newObjectsHardShadingAngle = degrees;
}

void Object::setHardShadingAngle(double degrees, bool)
{
    hardShadingAngle = degrees;
    pushPortSettings();
}

void Object::setSmoothnessPreview(double value)
{
    if (value == smoothnessPreview)
        return;
    smoothnessPreview = value;
    pushPortSettings();
}

void Object::setSmoothnessRender(double value)
{
    if (value == smoothnessRender)
        return;
    smoothnessRender = value;
    pushPortSettings();
}

String Object::relatedKey() const
{
    return m_relatedKey.name();
}

void Object::setRelatedKey(const char* name)
{
    m_relatedKey = scene()->reference(name);
}

String newRelatedKeyName(SceneX* scene)
{
    char name[256] = "__RelatedKey.1";
    scene->uniqueName(name);
    return name;
}

int Object::groupNumber() const
{
    static constexpr char prefix[] = "|VOLMO_GROUP";
    const char* name = parent() ? parent()->name() : "";
    return std::strncmp(name, prefix, sizeof prefix - 1) ? 0 : std::atoi(name + sizeof prefix - 1);
}

// ---- Text

double smoothnessFromFlatness(double flatness, double fallback)
{
    double value = 10;
    if (static_cast<float>(flatness) == 0)
        return 100;
    if (flatness < 1)
        value = (1 / static_cast<double>(static_cast<float>(flatness)) - 1) * 2.222222 + 15;
    else if (flatness >= 5)
        value = (10 - flatness) * 1.1111111;
    return value < 0 ? fallback : value;
}

int Object::write(CommandIO& io)
{
    DAGNode::write(io);
    if (hardShadingAngle < 0)
        return io.print("hardShadingAngle -1.0\n");
    return io.printNumbers("hardShadingAngle", hardShadingAngle);
}

template <auto Setter, int Fallback>
static int readFlatness(CommandIO& io, CommandEnabler& object)
{
    return readValue<double>(io, [&](double flatness) {
        (static_cast<Object&>(object).*Setter)(smoothnessFromFlatness(flatness, Fallback));
    });
}

void Object::addObjectKeywords(Registry& table)
{
    addNodeKeywords(table);
    addCommands(table, {
                           {"hardShadingAngle",
                            [](CommandIO& io, CommandEnabler& object) {
                                return readValue<double>(io, [&](double angle) {
                                    static_cast<Object&>(object).setHardShadingAngle(angle, false);
                                });
                            }},
                           {"selected",
                            [](CommandIO& io, CommandEnabler& object) {
                                return readValue<bool>(io, [&](bool on) {
                                    SceneMember& member = static_cast<Object&>(object);
                                    if (on)
                                        member.scene()->addToSelection(&member, true);
                                });
                            }},
                           {"flatPreview", readFlatness<&Object::setSmoothnessPreview, 20>},
                           {"flatRender", readFlatness<&Object::setSmoothnessRender, 50>},
                           {"smoothnessPreview", setting<&Object::setSmoothnessPreview>},
                           {"smoothnessRender", setting<&Object::setSmoothnessRender>},
                           // The texture placement of older files
                           {"mapAutoFit", skipTokens<1>},
                           {"mapType", skipTokens<1>},
                           {"mapProportional", skipTokens<1>},
                           {"mapRepeatX", skipTokens<1>},
                           {"mapRepeatY", skipTokens<1>},
                           {"mapMirrorX", skipTokens<1>},
                           {"mapMirrorY", skipTokens<1>},
                           {"mapScale", skipTokens<3>},
                           {"mapPosition", skipTokens<3>},
                           {"mapRotation", skipTokens<3>},
                       });
}
