#include "modeling/extruded_object.h"

#include "modeling/character_profile.h"
#include "modeling/profile_sequence.h"
#include "scene/keywords.h"
#include "scene/scene.h"

#include <algorithm>

ObjectX::ObjectX(SceneX* scene, const char* name)
    : Object(scene, name), m_faces{{"PreviewFace", this}, {"RenderFace", this}}, m_sides{{"PreviewSides", this},
                                                                                         {"RenderSides", this}},
      m_caps{{"PreviewCaps", this}, {"RenderCaps", this}, {"Preview2DCaps", this}},
      m_extrusions{{"PreviewGeometry", this, PreviewQuality},
                   {"RenderGeometry", this, FinalQuality},
                   {"Preview2DGeometry", this, FlatQuality}}
{
    for (int i : {0, 1})
        m_sides[i].faceInput.link(ref(), m_faces[i].name());
    for (int quality : {PreviewQuality, FinalQuality, FlatQuality}) {
        const FacePort& face = m_faces[quality == FinalQuality];
        m_caps[quality].faceInput.link(ref(), face.name());
        m_extrusions[quality].sidesInput.link(ref(), m_sides[quality == FinalQuality].name());
        m_extrusions[quality].capsInput.link(ref(), m_caps[quality].name());
        m_ports[quality].link(ref(), m_extrusions[quality].name());
    }
}

void ObjectX::setProfile(const char* name)
{
    m_profile = scene()->reference(name);
    if (Profile* held = profile())
        held->finishOutline();
}

void ObjectX::setStyle(const char* name)
{
    m_style = scene()->reference(name);
}

ObjectXStyle* ObjectX::style() const
{
    auto* held = memberAs<ObjectXStyle>(m_style);
    return held ? held : scene()->findObjectStyle("defaultObjXStyle");
}

const TextChar* ObjectX::textChar() const
{
    const auto* character = dynamic_cast<ProfileT*>(profile());
    return character ? character->textChar() : nullptr;
}

// ---- Ports

static void linkOutline(InputPort& input, const Profile* profile, const FlattenOptions& options)
{
    static const NamedRef none;
    input.link(profile ? profile->ref() : none, Profile::FlattenedOutline);
    input.setSettings(FlattenSettings(options));
}

void ObjectX::updatePorts(int quality)
{
    const bool isFinal = quality == FinalQuality, isFlat = quality == FlatQuality;
    const double wanted = isFinal ? smoothnessRender : smoothnessPreview;
    const double tolerance = wanted > 0 ? 10 / std::min(wanted, 1000.0) : 10;
    // A finished picture shows the outline large, and a bevel carries its corners outward: what will do for bevels,
    // which are drawn in hundredths of the depth, would leave a round letter with corners.
    const FlattenOptions flatten = {tolerance, hardShadingAngle};
    const double letterHeight = 36; // of small letters in text of the usual size
    const FlattenOptions fine = {isFinal ? tolerance / 4 : tolerance, hardShadingAngle, letterHeight};
    const ObjectXStyle* style = this->style();

    FacePort::Options face = {{hardShadingAngle}, fine.tolerance};
    CapOptions caps;
    ExtrusionPort::Options all;
    SweepOptions& sweep = all.sweep;
    caps.parts = sweep.parts = 0;
    if (m_meshingOn) {
        const Meshing& meshing = isFinal ? m_best : m_draft;
        // Smaller pieces would make gigabytes of one letter.
        auto atLeastOne = [](double size) { return size > 0 ? std::max(size, 1.0) : size; };
        caps.meshingOn = sweep.meshingOn = true;
        caps.tileWidth = sweep.tileWidth = atLeastOne(meshing.tileWidth);
        caps.tileHeight = sweep.tileHeight = atLeastOne(meshing.tileHeight);
        all.edgeLength = atLeastOne(meshing.edgeLength);
    }
    if (style && !isNoodle()) {
        face.face.spikeAngle = style->spikeAngle();
        face.face.pullBackDistance = style->pullBackDistance();
        face.face.frontFaceOffset = style->frontFaceOffset();
        const int parts = isFlat ? FrontPart : style->partMask();
        caps.parts = parts & (FrontPart | BackPart);
        caps.depth = sweep.depth = isFlat ? 0 : style->depth();
        caps.frontMaterial = style->frontMaterialIndex();
        caps.backMaterial = style->backMaterialIndex();
        sweep.parts = parts & (PerimeterPart | HolePart);
    }
    if (sweep.parts) {
        sweep.perimXScale = style->perimXScale();
        sweep.holeXScale = style->holeXScale();
        all.flatten = flatten;
        all.revision1 = style->revision1;
        all.revision2 = style->revision2;
        linkOutline(m_extrusions[quality].perimInput, style->perimProfile(), flatten);
        linkOutline(m_extrusions[quality].holeInput, style->holeProfile(), flatten);
    }
    FacePort& facePort = m_faces[isFinal];
    linkOutline(facePort.outlineInput, profile(), fine);
    facePort.setSettings(RecordSettings(face));
    m_caps[quality].setSettings(RecordSettings(caps));
    m_extrusions[quality].setSettings(RecordSettings(all));
}

// The pivot lies in the middle of a new mesh; nothing moves in the world. Letters are placed by their text. What is
// shown in turn shares one pivot: an animation would turn and size each drawing about another point.
void ObjectX::recenterPivot(const PackedObjDB& mesh)
{
    if (mesh.vertices.count() == 0 || dynamic_cast<ProfileT*>(profile()))
        return;
    Box3 box;
    for (const PackedVertex& v : mesh.vertices)
        box.extend({v.x, v.y, v.z});
    Vec3 pivot = box.centre();
    if (auto* sequence = dynamic_cast<ProfileM*>(profile())) {
        const Vec2 middle = sequence->boundsOfAll().centre();
        pivot = {middle.x, middle.y, pivot.z};
    }
    const Matrix4 place = m_transform.matrix();
    m_transform.setOrigin(pivot);
    m_transform.setMatrix(place);
}

// ---- Shape

bool ObjectX::isClosed()
{
    const ObjectXStyle* held = style();
    return !held || held->partMask() == ObjectXStyle::AllParts;
}

bool ObjectX::needsBackFaces(bool checkMaterials)
{
    return !isClosed() || Object::needsBackFaces(checkMaterials);
}

Box3 ObjectX::previewBounds()
{
    Box3 box = geometryBounds(PreviewQuality);
    if (const TextChar* character = textChar()) {
        box.xmin = 0;
        box.xmax = character->width;
    }
    return box;
}

void ObjectX::previewBoundsAround(Box3& box, Vec3& centre, bool plain)
{
    const TextChar* character = textChar();
    if (plain || !character)
        return Object::previewBoundsAround(box, centre, plain);
    const Box3 b = geometryBounds(PreviewQuality);
    if (character->width == 0) {
        centre = b.centre();
        box = {-0.5, 0.5, 0, 0.5, -0.5, 0.5};
        return;
    }
    const double halfWidth = (b.xmax - b.xmin) / 2, halfDepth = (b.zmax - b.zmin) / 2;
    centre = {0, character->baseShift + (b.ymax - b.ymin) / 2, 0};
    box = {-halfWidth,
           character->width - halfWidth,
           b.ymin - character->baseY,
           b.ymax - character->baseY + character->baseShift,
           -halfDepth,
           halfDepth};
    if (b.ymin == 0 && b.ymax == 0) {
        box.ymin = 0;
        box.ymax = character->baseShift;
    }
}

void ObjectX::setTiles(Meshing& meshing, double width, double height)
{
    meshing.tileWidth = width;
    meshing.tileHeight = height;
}

void ObjectX::getMeshing(const Meshing& meshing, double& width, double& height, double& length)
{
    width = meshing.tileWidth;
    height = meshing.tileHeight;
    length = meshing.edgeLength;
}

// ---- Materials and references

const Array<NamedRef>& ObjectX::materialList(bool front)
{
    const ObjectXStyle* held = style();
    return held ? held->materialList(front) : Object::materialList(front);
}

void ObjectX::resetMaterials()
{
    if (ObjectXStyle* held = style())
        held->resetMaterials();
}

void ObjectX::setMaterialByName(int slot, const char* name, bool front)
{
    if (ObjectXStyle* held = style())
        held->setMaterial(slot, name, front);
}

bool ObjectX::sameMaterials(int kind, Object& other)
{
    const auto* extruded = dynamic_cast<ObjectX*>(&other);
    if (!extruded || kind < 0 || kind > 1)
        return false;
    if (kind == 0)
        return m_profile == extruded->m_profile;
    const ObjectXStyle *own = style(), *others = extruded->style();
    return own == others || (own && others && own->sameMaterials(*others));
}

void ObjectX::setSaveFlag(bool on)
{
    Object::setSaveFlag(on);
    for (SceneMember* held : {static_cast<SceneMember*>(profile()), static_cast<SceneMember*>(style())})
        if (held && !held->keep)
            held->setSaveFlag(on);
}

void ObjectX::markReferences()
{
    for (SceneMember* held : {static_cast<SceneMember*>(profile()), static_cast<SceneMember*>(style())})
        if (held)
            held->mark();
}

// ---- Text

static const char* const kindWords[] = {"ExtrusionVolmo", "ExtrusionNoodle"}; // by ExtrusionKind

int ObjectX::write(CommandIO& io)
{
    Object::write(io);
    io.print("extrusionStyle \"%s\"\n", kindWords[isNoodle()]);
    io.print("face \"%s\"\n", Escaped(m_profile.name()).text);
    io.print("style \"%s\"\n", Escaped(m_style.name()).text);
    io.printNumbers("smoothnessPreview", smoothnessPreview);
    io.printNumbers("smoothnessRender", smoothnessRender);
    io.print("selected %d\n", isSelected());
    io.print("meshingOn %d\n", m_meshingOn);
    io.printNumbers("draftTileResolution", m_draft.tileWidth, m_draft.tileHeight);
    io.printNumbers("bestTileResolution", m_best.tileWidth, m_best.tileHeight);
    io.printNumbers("draftEdgeMeshing", m_draft.edgeLength);
    return io.printNumbers("bestEdgeMeshing", m_best.edgeLength);
}

template <void (ObjectX::*Setter)(double, double)>
static int readTiles(CommandIO& io, CommandEnabler& object)
{
    double width = 0, height = 0;
    io.readDouble(width);
    io.readDouble(height);
    (static_cast<ObjectX&>(object).*Setter)(width, height);
    return 0;
}

Registry& ObjectX::keywordTable()
{
    static Registry& table =
        newKeywordTable(addObjectKeywords, {
                                               {"extrusionStyle",
                                                [](CommandIO& io, CommandEnabler& object) {
                                                    static_cast<ObjectX&>(object).extrusionKind =
                                                        std::max(readWord(io, kindWords), int(Volmo));
                                                    return 0;
                                                }},
                                               {"face", nameSetting<&ObjectX::setProfile>},
                                               {"style", nameSetting<&ObjectX::setStyle>},
                                               {"meshingOn", setting<&ObjectX::setMeshingOn>},
                                               {"draftTileResolution", readTiles<&ObjectX::setDraftTileResolution>},
                                               {"bestTileResolution", readTiles<&ObjectX::setBestTileResolution>},
                                               {"draftEdgeMeshing", setting<&ObjectX::setDraftEdgeMeshing>},
                                               {"bestEdgeMeshing", setting<&ObjectX::setBestEdgeMeshing>},
                                               {"end", endBlock},
                                           });
    return table;
}
