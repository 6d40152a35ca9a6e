// The scene as text: its own keywords, the classes of members that it may hold, and the writers.
//
// References may name members that come later in the text; the name is bound, and the member fills it. Parents are the
// exception: so the writers put a node's parent before the node.
#include "scene/scene_blocks.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "anim/flag_cluster.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "scene/camera.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/keywords.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <cstdio>
#include <cstring>
#include <unordered_set>

// ---- Members by class name

template <class T>
static SceneMember* make(SceneX* scene, const char* name)
{
    return new T(scene, name);
}

static const struct MemberClass {
    const char* className;
    const char* temporaryName; // a number follows
    SceneMember* (*make)(SceneX* scene, const char* name);
} memberClasses[] = {
    {"TextBlock", "text_block", make<TextBlock>},
    {"Group", "|VOLMO_GROUP", make<Group>},
    {"ObjectX", "object", make<ObjectX>},
    {"ObjectP", "object", make<ObjectP>},
    {"ObjectC-FlagCluster", "object", make<FlagCluster>},
    {"CameraX", "camera", make<CameraX>},
    {"ProfileI", "profile", make<ProfileI>},
    {"ProfileL", "profile", make<ProfileL>},
    {"ProfileM", "profile", make<ProfileM>},
    {"ProfileT", "profile", make<ProfileT>},
    {"LightX", "light", make<LightX>},
    {"MaterialX", "material", make<MaterialX>},
    {"ImageMap", "imagemap", make<ImageMap>},
    {"ImageFile", "imagefile", make<ImageFile>},
    {"ObjectXStyle", "objectstyle", make<ObjectXStyle>},
    {"AnimTrack", "anim_track", make<AnimTrack>},
};

SceneMember* makeMember(SceneX* scene, const char* className)
{
    static int counter = 0;
    for (const MemberClass& entry : memberClasses)
        if (!std::strcmp(entry.className, className)) {
            char name[64];
            do
                std::snprintf(name, sizeof name, "%s%d", entry.temporaryName, ++counter);
            while (scene->nameRegistry()->contains(name));
            return entry.make(scene, name);
        }
    return nullptr;
}

SceneMember* makeAnimGlobals(SceneX* scene)
{
    return new AnimGlobals(scene, "Animation Globals");
}

// ---- Reading

template <void (SceneX::*Select)(SceneMember*)>
static int readSelection(CommandIO& io, CommandEnabler& object)
{
    SceneX& scene = static_cast<SceneX&>(object);
    char name[256];
    SceneMember* member = readMemberName(io, name) ? nullptr : scene.findMember(name);
    if (!member)
        return -1;
    (scene.*Select)(member);
    return 0;
}

static int beginMember(CommandIO& io, CommandEnabler& object)
{
    SceneX& scene = static_cast<SceneX&>(object);
    char className[256];
    if (io.readToken(className, sizeof className))
        return -1;
    SceneMember* member = scene.animGlobals<SceneMember>(); // there is only one
    if (std::strcmp(className, "AnimGlobals"))
        member = makeMember(&scene, className);
    if (!member)
        return -1;
    io.pushBlock(member);
    return 0;
}

// Only now all members are there that ports link to: profiles come after the objects that use them.
static int endScene(CommandIO& io, CommandEnabler& scene)
{
    const int result = endBlock(io, scene);
    if (!result)
        static_cast<SceneX&>(scene).connectAllPorts();
    return result;
}

static int writeQuery(CommandIO& io, CommandEnabler& scene)
{
    scene.writeBlock(io);
    return 0;
}

Registry& SceneX::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", setting<&SceneX::setName>},
        {"select", readSelection<&SceneX::select>},
        {"selectToggle", readSelection<&SceneX::toggleSelect>},
        {"begin", beginMember},
        {"end", endScene},
        {"delete",
         [](CommandIO&, CommandEnabler& scene) {
             static_cast<SceneX&>(scene).deleteSelection();
             return 0;
         }},
        {"query", writeQuery},
        {"dump",
         [](CommandIO& io, CommandEnabler& scene) {
             scene.write(io);
             return 0;
         }},
        {"?", writeQuery},
    });
    return table;
}

// ---- Writing

int SceneX::write(CommandIO& io)
{
    io.print("name \"%s\"\n", Escaped(m_name).text);
    if (animGlobals()->isModified())
        animGlobals()->writeBlock(io);
    writeMembers(io,
                 {CameraMember, ImageFileMember, ImageMapMember, MaterialMember, TextBlockMember, ObjectXStyleMember,
                  GroupMember, ObjectMember, LightMember, ProfileMember, AnimTrackMember},
                 &SceneMember::marked);
    return 0;
}

int SceneX::writePartial(CommandIO& io)
{
    writeMembers(io,
                 {ImageFileMember, ImageMapMember, MaterialMember, TextBlockMember, ObjectXStyleMember, ObjectMember,
                  ProfileMember},
                 &SceneMember::saveFlag);
    return 0;
}

void SceneX::writeMembers(CommandIO& io, std::initializer_list<int> types, unsigned char SceneMember::*wanted)
{
    std::unordered_set<SceneMember*> written;
    Array<SceneMember*> line; // a node and those above it that aren't written yet
    for (int type : types)
        for (SceneMember* member : members(type)) {
            for (SceneMember* m = member; m && (writeAll || m->*wanted) && m != m_root.get() && !written.count(m);) {
                line.append(m);
                m = m->isDagMember() ? static_cast<DAGNode*>(m)->parent() : nullptr;
            }
            while (line.count()) {
                SceneMember* next = *line.fromEnd(0);
                line.removeRange(line.count() - 1, 1);
                next->writeBlock(io);
                written.insert(next);
            }
        }
}
