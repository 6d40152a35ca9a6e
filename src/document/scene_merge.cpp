#include "document/scene_merge.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "core/file_stream.h"
#include "document/app.h"
#include "document/default_scene.h"
#include "document/letters.h"
#include "document/member_copy.h"
#include "document/member_names.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>

// ---- Reading

static const struct Header {
    const char* text;
    bool isAccepted;
    bool hasLegacyRows; // in its thumbnails
} headers[] = {
    {"Volumora AfterEffects WIN32 Version 2.0", true, false},
    {"Volumora AfterEffects WIN32 Version 2.1", true, false},
    {"Volumora WIN32 Scene Format 2.5", true, false},
    {"Volumora WIN32 Scene Format 3.0", true, false},
    {"Volumora WIN32-Pro Scene Format 3.0", false, false},
    {sceneHeader, true, false},
    {"Volumora Version 1.0", true, true},
    {"Volumora AfterEffects Mac Version 2.0", true, true},
    {"Volumora AfterEffects Mac Version 2.1", true, true},
    {"Volumora Mac Scene Format 2.5", true, true},
    {"Volumora Mac Scene Format 3.0", true, true},
    {"Volumora Mac-Pro Scene Format 3.0", false, true},
    {"Volumora Mac Scene Format 4.0", true, true},
};

bool acceptHeader(const char* text, int& formatMajor)
{
    const size_t length = std::strlen(text);
    if (length >= 3 && std::isdigit(uint8_t(text[length - 3])) && text[length - 2] == '.' &&
        std::isdigit(uint8_t(text[length - 1])))
        formatMajor = text[length - 3] - '0';
    const Header* header = std::find_if(std::begin(headers), std::end(headers),
                                        [&](const Header& known) { return !std::strcmp(known.text, text); });
    if (header == std::end(headers) || !header->isAccepted)
        return false;
    legacyThumbnailRows = header->hasLegacyRows;
    return true;
}

void moveOldObjects(SceneX& scene)
{
    for (SceneMember* member : scene.members(ObjectMember)) {
        auto* object = dynamic_cast<ObjectX*>(member);
        if (!object || !object->style() || getApp()->trackManager->trackOfObject(object))
            continue;
        Transform& transform = object->transform();
        const Vec3 back = transform.matrix().axis(2) * -(object->style()->depth() / 2);
        transform.setTranslation(transform.translation() + back);
    }
}

void finishReadScene(SceneX& scene)
{
    keepDefaultMembers(&scene);
    for (int i = 0; i < scene.textBlockCount(); i++)
        takeReadText(*scene.textBlockAt(i));
}

bool readSceneBlock(CommandIO& io, SceneX& scene)
{
    const auto* file = dynamic_cast<AFileIO*>(&io);
    const std::string path = file ? file->inputPath() : "";
    const int depth = io.blockStack().count(), result = io.readBlock(&scene);
    finishReadScene(scene);
    if (!result && io.blockStack().count() == depth)
        return true;
    if (result && *commandMessage)
        getApp()->showMessage(commandMessage);
    if (path.empty())
        tellDamagedScene();
    else
        getApp()->showMessage(("Error loading scene data in file:\r  " + path).c_str(), false);
    return false;
}

void tellDamagedScene()
{
    getApp()->showMessage("The stored scene is damaged. Only a part of it could be read.");
}

void tellInvalidFile()
{
    getApp()->showMessage((std::string("This doesn't seem to be a valid ") + productName +
                           " file.\r\rPlease check the file type and try again.")
                              .c_str(),
                          false);
}

bool checkSceneImages(SceneX* scene, bool mayAsk)
{
    VolmoSceneManager& manager = *getApp()->sceneManager;
    mayAsk &= !manager.quietMode;
    const auto locate = [&](const char* name, FilePath& path, qvPicture*& thumbnail) {
        const int result = manager.relinkImage(name, path, thumbnail, mayAsk);
        mayAsk &= result != -3; // the user wants no more questions, but others may be found without one
        return result ? -1 : 0;
    };
    bool missing = false;
    scene->mergeDuplicateImageFiles(locate, &missing, true);
    return missing;
}

// ---- Merging

// A name that is free in the other scene, too
static void takeFreeName(SceneMember& member, SceneX* other)
{
    member.rename(freeName(*other, member.name(), member.scene()).c_str());
}

// The parts of compounds and the outlines of letters: these come with their objects.
static bool belongsToObject(SceneMember* member)
{
    const auto* object = dynamic_cast<Object*>(member);
    return (object && !object->selectAsUnit) || dynamic_cast<ProfileT*>(member);
}

// Pictures have names that the program gave them, so an equal one means nothing; and no letter can stand for another.
static bool isAlwaysNew(SceneMember* member)
{
    const int type = member->memberType();
    return type == ImageMapMember || type == ImageFileMember || type == TextBlockMember ||
           isTextCharacterObject(member);
}

static bool isLayerCycle(const SceneMember* member)
{
    return dynamic_cast<const ProfileM*>(member);
}

bool holdsLayerCycle(const SceneX& scene)
{
    return std::ranges::any_of(scene.members(ObjectMember), [](SceneMember* object) { // undo may keep further profiles
        auto* extruded = dynamic_cast<ObjectX*>(object);
        return extruded && isLayerCycle(extruded->profile());
    });
}

int mergeScene(SceneX* target, SceneX* source, const ConflictCallback& callback)
{
    int answer = 0; // for all conflicts that follow
    const auto ask = [&](SceneMember* existing, SceneMember* incoming) {
        if (answer)
            return answer;
        const int given = callback ? callback(existing, incoming) : RenameMember;
        if (given & ForAllConflicts)
            answer = given;
        return given;
    };
    const auto add = [&](SceneMember* member) {
        // What it refers to was merged before it and is found by name: the mode for libraries never doubles that.
        CopyMode copyMode = CopyForLibrary;
        SceneMember* existing = target->findMember(member->name());
        if (existing && !isStandardMember(*member)) {
            const bool sameClass = !std::strcmp(existing->className(), member->className());
            const int verdict = sameClass && !isAlwaysNew(member) ? ask(existing, member) : RenameMember;
            if (verdict & IgnoreMember)
                return;
            if (verdict & ReplaceMember)
                copyMode = CopyOverAcrossScenes;
            else
                takeFreeName(*member, target); // in the source: what refers to it follows
        }
        copyMemberToScene(target, member, copyMode);
    };

    if (source->animGlobals()->isModified())
        copyMemberToScene(target, source->animGlobals(), CopyOver);
    while (source->trackCount() && target->trackCount())
        target->deleteMember(target->trackAt(0));
    // Each kind refers to those before it, and layer cycles to other outlines.
    for (int type : {TextBlockMember, CameraMember, LightMember, ImageFileMember, ImageMapMember, MaterialMember,
                     ProfileMember, ObjectXStyleMember, ObjectMember, AnimTrackMember})
        for (const bool areCycles : {false, true})
            for (int i = 0; i < source->members(type).count(); i++) // flags may add members meanwhile
                if (SceneMember* member = source->members(type)[i];
                    !belongsToObject(member) && isLayerCycle(member) == areCycles)
                    add(member);
    return answer;
}

// ---- Imports

void renameForImport(SceneX* imported, SceneX* current)
{
    for (int i = 0; i < imported->textBlockCount(); i++) {
        TextBlock* block = imported->textBlockAt(i);
        const std::string old = block->name();
        if (!sceneHasName(current, block->name()))
            continue;
        takeFreeName(*block, current);
        Array<SceneMember*> letters;
        block->collectCharObjects(letters);
        for (SceneMember* letter : letters)
            if (const std::string name = letter->name(); name.starts_with(old))
                letter->rename((block->name() + name.substr(old.size())).c_str());
    }
    for (int type : {AnimTrackMember, ObjectMember, ObjectXStyleMember, MaterialMember, ProfileMember})
        for (SceneMember* member : imported->members(type))
            if (sceneHasName(current, member->name()) && !isStandardMember(*member) && !belongsToObject(member))
                takeFreeName(*member, current);
}
