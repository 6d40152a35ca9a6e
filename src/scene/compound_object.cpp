#include "scene/compound_object.h"

#include "scene/keywords.h"
#include "scene/scene.h"
#include "ui/alerts.h"

#include <algorithm>
#include <cstring>
#include <string>

ObjectC::ObjectC(SceneX* scene, const char* name) : SlottedObject(scene, name) {}

ObjectC::ObjectC(SceneX* scene, const char* name, ObjectC& other) : SlottedObject(scene, name, other) {}

ObjectC::ObjectC(SceneX* scene, ObjectC& other, CopyMode copyMode) : SlottedObject(scene, other, copyMode) {}

ObjectC::~ObjectC()
{
    for (Object* part : parts())
        delete part;
}

void ObjectC::assignFrom(ObjectC& other)
{
    if (this == &other)
        return;
    copyFrom(other);
    takeMaterials(other, CopyOver);
    clusterType = other.clusterType;
    setChange(NeedsRebuild | BoundsChanged);
}

// ---- Parts

void ObjectC::addChild(const char* name)
{
    const NamedRef reference = scene()->reference(name);
    if (m_parts.indexOf(reference) < 0)
        m_parts.append(reference);
}

// What lies elsewhere in the hierarchy is no part, whatever a scene text says: so no object is part of two compounds,
// nor of itself.
Array<Object*> ObjectC::parts() const
{
    Array<Object*> parts;
    for (const NamedRef& name : m_parts)
        if (auto* object = memberAs<Object>(name); object && object->parent() == this)
            parts.append(object);
    return parts;
}

void ObjectC::rename(const char* wanted)
{
    const std::string old = name();
    int room = 255; // for the longest part's name, and a number
    for (const NamedRef& part : m_parts)
        room = std::clamp(247 - int(std::strlen(part.name()) - old.size()), 1, room);
    SceneMember::rename(std::string(wanted).substr(0, size_t(room)).c_str());
    if (name() == old)
        return;
    for (Object* part : parts()) {
        const std::string partName = part->name();
        if (partName.starts_with(old)) {
            part->rename((name() + partName.substr(old.size())).c_str());
        } else {
            const std::string names = "Curr: '" + partName + "'\rNew Prefix: '" + name() + "'";
            attentionBox(("Serious error during object rename:\r\r" + names).c_str());
        }
    }
}

void ObjectC::markReferences()
{
    SlottedObject::markReferences();
    for (Object* part : parts())
        part->mark();
}

void ObjectC::setOpacity(double value)
{
    Object::setOpacity(value);
    for (Object* part : parts())
        part->setOpacity(value);
}

// ---- Shape

bool ObjectC::needsRebuild(int quality)
{
    const Array<Object*> present = parts();
    return testChange(NeedsRebuild) || testChange(BuiltForFinal) != (quality == FinalQuality) ||
           present.count() < m_parts.count() ||
           std::any_of(present.begin(), present.end(), [&](Object* part) { return part->needsRebuild(quality); });
}

int ObjectC::rebuild(int quality)
{
    clearChange(NeedsRebuild | BoundsChanged | BuiltForFinal);
    setChange(PlacementChanged | (quality == FinalQuality ? BuiltForFinal : 0));
    for (Object* part : parts())
        part->rebuild(quality);
    m_rebuilds++;
    return 0;
}

PackedObjDB* ObjectC::geometry(int quality, int* stamp)
{
    if (needsRebuild(quality))
        rebuild(quality);
    if (stamp)
        *stamp = m_rebuilds;
    return nullptr;
}

Box3 ObjectC::geometryBounds(int quality)
{
    updateCompoundBounds(quality);
    Box3 bounds;
    for (Object* part : parts()) {
        const PackedObjDB* mesh = part->geometry(quality);
        if (!mesh || mesh->vertexCount()) // a part that is switched off has an empty one
            bounds.merge(part->parentBounds(quality));
    }
    return bounds;
}

// ---- Text

void ObjectC::setClusterTypeByName(const char* name)
{
    clusterType = std::strcmp(name, "Flag") ? ClusterNone : ClusterFlag;
}

int ObjectC::write(CommandIO& io)
{
    Object::write(io);
    io.print("clusterType \"%s\"\n", clusterTypeName());
    io.print("selected %d\n", isSelected());
    writeLook(io);
    for (const NamedRef& part : m_parts)
        io.print("object \"%s\"\n", Escaped(part.name()).text);
    return 0;
}

static int readPartName(CommandIO& io, CommandEnabler& object)
{
    char name[256];
    if (!readMemberName(io, name))
        static_cast<ObjectC&>(object).addChild(name);
    return 0;
}

static int readEnd(CommandIO& io, CommandEnabler& object)
{
    static_cast<ObjectC&>(object).setChange(Object::NeedsRebuild | Object::BoundsChanged);
    return endBlock(io, object);
}

void ObjectC::addCompoundKeywords(Registry& table)
{
    addSlotKeywords(table);
    addCommands(table,
                {{"clusterType", setting<&ObjectC::setClusterTypeByName>}, {"object", readPartName}, {"end", readEnd}});
}

Registry& ObjectC::keywordTable()
{
    static Registry& table = newKeywordTable(addCompoundKeywords, {});
    return table;
}
