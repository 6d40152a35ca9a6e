#include "modeling/extrusion_style.h"

#include "scene/keywords.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <tuple>

static constexpr int slotCount = 6;

ObjectXStyle::ObjectXStyle(SceneX* scene, const char* name, int partMask) : SceneMember(scene, ObjectXStyleMember, name)
{
    resetToDefaults();
    m_shape.parts = partMask;
}

void ObjectXStyle::resetToDefaults()
{
    m_shape = Shape();
    m_perimProperties.reset();
    m_holeProperties.reset();
    resetMaterials();
    bumpCounter(1);
}

// ---- Bevels

void ObjectXStyle::setPartEnabled(bool on, int part)
{
    m_shape.parts = on ? m_shape.parts | part : m_shape.parts & ~part;
}

void ObjectXStyle::setHoleXScale(double scale)
{
    if (!m_shape.trackXScale)
        m_shape.holeXScale = scale;
}

// What was tracked stays as it was, until it is changed.
void ObjectXStyle::setTrackXScale(bool on)
{
    if (m_shape.trackXScale)
        m_shape.holeXScale = m_shape.perimXScale;
    m_shape.trackXScale = on;
}

void ObjectXStyle::setTrackProfile(bool on)
{
    if (m_shape.trackProfile)
        m_hole = m_perim;
    if (m_shape.trackProfile && !on)
        setTrackProperties(false);
    m_shape.trackProfile = on;
}

void ObjectXStyle::setTrackProperties(bool on)
{
    if (m_shape.trackProperties)
        m_holeProperties = m_perimProperties;
    m_shape.trackProperties = on;
    bumpCounter(1);
}

void ObjectXStyle::setPerimProfile(const char* name)
{
    m_perim = scene()->reference(name);
    ensurePerimIntervals();
    ensureHoleIntervals();
}

void ObjectXStyle::setHoleProfile(const char* name)
{
    if (m_shape.trackProfile)
        return;
    m_hole = scene()->reference(name);
    ensureHoleIntervals();
}

// ---- Material intervals

static int contourCount(Profile* profile)
{
    InputProfile2* outline = profile ? profile->inputOutline() : nullptr;
    return outline ? outline->contours.count() : 0;
}

static void setIntervals(ProfileProperty& property, int contour, Profile* profile, Array<MaterialInterval> intervals)
{
    const int first = std::max(contour, 0), end = contour < 0 ? contourCount(profile) : contour + 1;
    for (int i = first; i < end; i++) {
        property.addCurve(i);
        property.curveIntervals(i)->intervals = intervals;
    }
}

void ObjectXStyle::setPerimIntervals(int contour, const Array<MaterialInterval>& intervals)
{
    setIntervals(m_perimProperties, contour, perimProfile(), intervals);
    bumpCounter(1);
}

void ObjectXStyle::setHoleIntervals(int contour, const Array<MaterialInterval>& intervals)
{
    if (m_shape.trackProperties)
        return;
    setIntervals(m_holeProperties, contour, holeProfile(), intervals);
    bumpCounter(1);
}

static bool isSplitProperty(ProfileProperty& property, Profile* profile)
{
    for (int i = 0, n = contourCount(profile); i < n; i++)
        if (const CurveIntervals* contour = property.curveIntervals(i))
            if (contour->intervals.count() != 1 || contour->intervals[0].material)
                return true;
    return false;
}

bool ObjectXStyle::isSplit()
{
    return isSplitProperty(m_perimProperties, perimProfile()) || isSplitProperty(holeProperties(), holeProfile());
}

bool ObjectXStyle::showsSlot(int slot)
{
    const auto isOfSlot = [=](const MaterialInterval& band) { return band.material == slot; };
    const auto hasBand = [&](const CurveIntervals& contour) {
        return std::ranges::any_of(contour.intervals, isOfSlot);
    };
    return frontMaterialIndex() == slot || backMaterialIndex() == slot ||
           std::ranges::any_of(m_perimProperties.curves, hasBand) ||
           std::ranges::any_of(holeProperties().curves, hasBand);
}

void ObjectXStyle::ensurePerimIntervals()
{
    for (int i = m_perimProperties.curves.count(), n = contourCount(perimProfile()); i < n; i++)
        m_perimProperties.addCurve(i);
}

void ObjectXStyle::ensureHoleIntervals()
{
    const int first = m_holeProperties.curves.count();
    const CurveIntervals* last = m_holeProperties.curveIntervals(first - 1);
    const Array<MaterialInterval> intervals = last ? last->intervals : Array<MaterialInterval>();
    for (int i = first, n = contourCount(holeProfile()); i < n; i++)
        if (m_holeProperties.addCurve(i) == 0 && intervals.count())
            m_holeProperties.curveIntervals(i)->intervals = intervals;
}

void ObjectXStyle::bumpCounter(int i)
{
    // No two styles share one: an object that changes its style shall see that the bands are others.
    (i == 0 ? revision1 : revision2) = nextChangeStamp();
}

// ---- Materials

MaterialX* ObjectXStyle::material(int slot, bool front) const
{
    const Array<NamedRef>& list = m_materials[front];
    return slot >= 0 && slot < list.count() ? memberAs<MaterialX>(list[slot]) : nullptr;
}

void ObjectXStyle::setMaterial(int slot, const char* name, bool front)
{
    if (slot >= 0 && slot < slotCount)
        m_materials[front][slot] = scene()->reference(scene()->findMaterial(name) ? name : "defaultMtl");
}

void ObjectXStyle::resetMaterials()
{
    for (Array<NamedRef>& list : m_materials) {
        list.setCount(slotCount);
        std::fill(list.begin(), list.end(), scene()->reference("defaultMtl"));
    }
}

bool ObjectXStyle::sameMaterials(const ObjectXStyle& other) const
{
    return m_materials[true].equals(other.m_materials[true]) && m_materials[false].equals(other.m_materials[false]);
}

// Calls visit(material) for the material that each slot shows, until it answers true.
template <class Visit>
static bool visitMaterials(const ObjectXStyle& style, Visit visit)
{
    for (bool front : {true, false})
        for (int i = 0; i < slotCount; i++) {
            MaterialX* material = style.material(i, front);
            if (!material)
                material = style.scene()->findMaterial("defaultMtl");
            if (material && visit(*material))
                return true;
        }
    return false;
}

bool ObjectXStyle::hasMissingImage() const
{
    return visitMaterials(*this, [](MaterialX& material) { return material.hasMissingImage(); });
}

void ObjectXStyle::collectMissingImageFiles(Array<ImageFile*>& out) const
{
    visitMaterials(*this, [&](MaterialX& material) {
        material.collectMissingImageFiles(out);
        return false;
    });
}

static bool isDefault(const MaterialX& material)
{
    return !std::strcmp(material.name(), "defaultMtl");
}

void ObjectXStyle::uniquifyReferences(SceneX* other)
{
    visitMaterials(*this, [&](MaterialX& material) {
        if (!isDefault(material))
            material.uniquifyReferences(other);
        return false;
    });
}

bool ObjectXStyle::referencesFit(SceneX* other)
{
    return !visitMaterials(*this,
                           [&](MaterialX& material) { return !isDefault(material) && !material.referencesFit(other); });
}

void ObjectXStyle::markReferences()
{
    for (Profile* profile : {perimProfile(), holeProfile()})
        if (profile)
            profile->mark();
    visitMaterials(*this, [](MaterialX& material) {
        material.mark();
        return false;
    });
}

bool ObjectXStyle::sameSettings(SceneMember& member)
{
    const auto& other = static_cast<ObjectXStyle&>(member);
    const auto shown = [](const ObjectXStyle& style) {
        const Shape& s = style.m_shape;
        return std::tuple(s.parts, s.depth, s.spikeAngle, s.frontFaceOffset, s.perimXScale, style.holeXScale(),
                          s.frontMaterial, s.backMaterial, std::string(style.m_perim.name()),
                          std::string(style.holeRef().name()));
    };
    const auto sameStem = [](const NamedRef& a, const NamedRef& b) {
        char names[2][256];
        std::strcpy(names[0], a.name());
        std::strcpy(names[1], b.name());
        stripNameSuffix(names[0]);
        stripNameSuffix(names[1]);
        return !std::strcmp(names[0], names[1]);
    };
    for (bool front : {true, false})
        for (int i = 0; i < slotCount; i++)
            if (!sameStem(m_materials[front][i], other.m_materials[front][i]))
                return false;
    return shown(*this) == shown(other);
}

// ---- Text

int ObjectXStyle::write(CommandIO& io)
{
    SceneMember::write(io);
    io.print("trackProfile %d\n", m_shape.trackProfile);
    io.print("trackProperties %d\n", m_shape.trackProperties);
    io.print("trackXScale %d\n", m_shape.trackXScale);
    io.print("perim \"%s\"\n", Escaped(m_perim.name()).text);
    if (!m_shape.trackProfile)
        io.print("hole \"%s\"\n", Escaped(m_hole.name()).text);
    io.printNumbers("perimXScale", m_shape.perimXScale);
    if (!m_shape.trackXScale)
        io.printNumbers("holeXScale", m_shape.holeXScale);
    io.printNumbers("frontFaceOffset", m_shape.frontFaceOffset);
    io.printNumbers("spikeAngle", m_shape.spikeAngle);
    io.printNumbers("pullBackDistance", m_shape.pullBackDistance);
    io.printNumbers("depth", m_shape.depth);
    io.print("frontPart %d\n", hasPart(FrontPart));
    io.print("backPart %d\n", hasPart(BackPart));
    io.print("perimPart %d\n", hasPart(PerimeterPart));
    io.print("holePart %d\n", hasPart(HolePart));
    io.print("frontMtlidx %d\n", m_shape.frontMaterial);
    io.print("backMtlidx %d\n", m_shape.backMaterial);
    io.print("begin perimProperties\n");
    m_perimProperties.write(io);
    io.print("end perimProperties\n");
    if (!m_shape.trackProperties) {
        io.print("begin holeProperties\n");
        m_holeProperties.write(io);
        io.print("end holeProperties\n");
    }
    for (int i = 0; i < slotCount; i++)
        io.print("material %d \"%s\"\n", i, Escaped(m_materials[true][i].name()).text);
    return io.print("mitreMethod %s\n", m_shape.mitreMethod == ComplexMitre ? "complex" : "fast");
}

template <int Part>
static int readPart(CommandIO& io, CommandEnabler& style)
{
    return readValue<bool>(io, [&](bool on) { static_cast<ObjectXStyle&>(style).setPartEnabled(on, Part); });
}

template <bool Front>
static int readMaterial(CommandIO& io, CommandEnabler& style)
{
    int slot = -1;
    char name[256];
    if (io.readInt(slot) || readMemberName(io, name))
        return -1;
    static_cast<ObjectXStyle&>(style).setMaterial(slot, name, Front);
    return 0;
}

Registry& ObjectXStyle::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"trackProfile", setting<&ObjectXStyle::setTrackProfile>},
        {"trackProperties", setting<&ObjectXStyle::setTrackProperties>},
        {"trackXScale", setting<&ObjectXStyle::setTrackXScale>},
        {"perim", nameSetting<&ObjectXStyle::setPerimProfile>},
        {"hole", nameSetting<&ObjectXStyle::setHoleProfile>},
        {"perimXScale", setting<&ObjectXStyle::setPerimXScale>},
        {"holeXScale", setting<&ObjectXStyle::setHoleXScale>},
        {"frontFaceOffset", setting<&ObjectXStyle::setFrontFaceOffset>},
        {"spikeAngle", setting<&ObjectXStyle::setSpikeAngle>},
        {"pullBackDistance", setting<&ObjectXStyle::setPullBackDistance>},
        {"depth", setting<&ObjectXStyle::setDepth>},
        {"frontPart", readPart<FrontPart>},
        {"backPart", readPart<BackPart>},
        {"perimPart", readPart<PerimeterPart>},
        {"holePart", readPart<HolePart>},
        {"frontMtlidx", setting<&ObjectXStyle::setFrontMaterialIndex>},
        {"backMtlidx", setting<&ObjectXStyle::setBackMaterialIndex>},
        {"material", readMaterial<true>},
        {"backMaterial", readMaterial<false>},
        {"mitreMethod",
         [](CommandIO& io, CommandEnabler& object) {
             static constexpr const char* words[] = {"fast", "complex"};
             static_cast<ObjectXStyle&>(object).setMitreMethod(readWord(io, words) == 1 ? ComplexMitre : FastMitre);
             return 0;
         }},
        {"begin",
         [](CommandIO& io, CommandEnabler& object) {
             auto& style = static_cast<ObjectXStyle&>(object);
             static constexpr const char* words[] = {"perimProperties", "holeProperties"};
             const int word = readWord(io, words);
             if (word < 0)
                 return -1;
             io.pushBlock(word == 0 ? &style.m_perimProperties : &style.m_holeProperties);
             return 0;
         }},
        {"end", endBlock},
    });
    return table;
}
