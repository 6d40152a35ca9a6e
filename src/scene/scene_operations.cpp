#include "scene/scene_operations.h"

#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/scene.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <unordered_set>

// ---- Places

Vec3 membersCenter(const Array<SceneMember*>& members, Box3* box)
{
    Box3 bounds;
    for (SceneMember* member : members) {
        const ProfileT* letter = characterProfile(member);
        const TextChar* character = letter ? letter->textChar() : nullptr;
        if (member->isDagMember() && !(character && character->isSpace()))
            bounds.merge(static_cast<DAGNode*>(member)->worldBounds());
    }
    if (box)
        *box = bounds;
    return bounds.centre();
}

Vec3 worldPivot(DAGNode& node)
{
    return node.transform().origin() * node.worldMatrix();
}

void movePivotTo(DAGNode& node, const Vec3& p)
{
    Matrix4 toParent;
    invertMatrix(toParent, node.parent()->worldMatrix());
    const Vec3 way = p * toParent - worldPivot(node) * toParent;
    node.transform().setTranslation(node.transform().translation() + way);
}

void centreMembersAtOrigin(const Array<DAGNode*>& nodes, bool keepZ)
{
    Array<SceneMember*> members;
    for (DAGNode* node : nodes)
        members.append(node);
    const Vec3 centre = membersCenter(members);
    for (DAGNode* node : nodes)
        movePivotTo(*node, worldPivot(*node) - Vec3(centre.x, centre.y, keepZ ? 0 : centre.z));
}

bool centreGroupPivot(Group* group, bool flatZ)
{
    return group && !group->centerOnChildren(flatZ);
}

// ---- Names

void stripNameSuffix(char* name)
{
    char* dot = std::strrchr(name, '.');
    if (dot && dot != name)
        *dot = 0;
}

std::string numberedName(const std::string& name, int number)
{
    size_t stem = name.find_last_not_of("0123456789") + 1;
    if (stem <= 1)
        stem = name.size();
    const bool isNumbered = !stem || name[stem - 1] == '.';
    const std::string ending = (isNumbered ? "" : ".") + std::to_string(number);
    return name.substr(0, std::min(isNumbered ? stem : name.size(), 255 - ending.size())) + ending;
}

std::string freeName(const SceneX& scene, const std::string& wanted, const SceneX* other)
{
    char name[256];
    std::snprintf(name, sizeof name, "%s", wanted.c_str());
    if (scene.nameRegistry()->contains(name) || (other && other->nameRegistry()->contains(name)))
        scene.uniqueNameAgainst(other, name);
    return name;
}

int SceneX::maxNumberAfterPrefix(const char* prefix) const
{
    const size_t length = std::strlen(prefix);
    long greatest = 0;
    for (const RegistryEntry* entry = m_names->first(); entry; entry = m_names->next()) {
        const char* digits = entry->name + length;
        if (!std::strncmp(entry->name, prefix, length) && *digits && !digits[std::strspn(digits, "0123456789")])
            greatest = std::max(greatest, std::strtol(digits, nullptr, 10));
    }
    return int(std::min(greatest, 999999999L)); // callers count on from here
}

int SceneX::objectIndex(const char* name) const
{
    return members(ObjectMember).indexOf(findMember(name));
}

// ---- Styles, profiles and text

void SceneX::collectObjectStyles(const Array<SceneMember*>& members, Array<ObjectXStyle*>& out) const
{
    out.clear();
    const auto add = [&](SceneMember* member) {
        auto* object = dynamic_cast<ObjectX*>(member);
        ObjectXStyle* style = object ? object->style() : nullptr;
        if (style && out.indexOf(style) < 0)
            out.append(style);
    };
    for (SceneMember* member : members) {
        add(member);
        if (auto* group = dynamic_cast<Group*>(member))
            for (int i = 0; i < group->childCount(); i++)
                add(group->child(i));
    }
}

void SceneX::touchOutlineProfiles()
{
    for (SceneMember* member : members(ProfileMember))
        if (auto* profile = dynamic_cast<OutlineProfile*>(member))
            profile->touch();
}

void SceneX::appendTextBlocks(Array<SceneMember*>& out) const
{
    out.appendArray(members(TextBlockMember));
}

void SceneX::appendAnimatedMembers(Array<SceneMember*>& out) const
{
    for (int type : {AnimTrackMember, ObjectMember, ObjectXStyleMember, MaterialMember})
        out.appendArray(members(type));
}

// ---- Images

ImageMap* SceneX::externalMap(int number)
{
    char name[32];
    std::snprintf(name, sizeof name, "|ExtMap%d", number);
    if (!findMember(name))
        (new ImageMap(this, name))->setImagePath(name);
    return findImageMap(name);
}

int SceneX::mergeDuplicateImageFiles(const ImageLocator& locate, bool* changed, bool mayAsk)
{
    for (int i = 0; i < imageFileCount(); i++) {
        const ImageFile& file = *imageFileAt(i);
        for (int j = imageFileCount() - 1; j > i && !file.path().isMovFile(); j--) {
            ImageFile* twin = imageFileAt(j);
            if (!file.pathEquals(*twin))
                continue;
            for (int k = 0; k < imageMapCount(); k++)
                if (imageMapAt(k)->getImageFile() == twin)
                    imageMapAt(k)->setImageFileName(file.name());
            delete twin;
        }
    }
    int result = 0;
    for (int i = 0; i < imageFileCount(); i++)
        if (imageFileAt(i)->checkFile(locate, changed, mayAsk && !result))
            result = -1;
    return result;
}

// ---- Keeping some objects

// A text loses the character of an object that is about to be deleted. An empty text is deleted, too.
static void removeCharacter(SceneX& scene, SceneMember* object)
{
    const ProfileT* letter = characterProfile(object);
    TextBlock* block = letter && letter->textChar() ? letter->textBlock() : nullptr;
    if (!block)
        return;
    const int removed = letter->charIndex();
    if (block->removeChar(removed)) {
        scene.deleteMember(block);
        return;
    }
    for (SceneMember* other : scene.members(ObjectMember)) {
        ProfileT* follower = characterProfile(other);
        if (follower && follower->textBlock() == block && follower->charIndex() > removed) {
            follower->setCharIndex(follower->charIndex() - 1);
            if (TextChar* character = follower->textChar())
                character->origIndex--;
        }
    }
}

void SceneX::deleteObjectsNotNamed(const Array<SceneMember*>& kept)
{
    std::unordered_set<std::string> names; // the members may be among those that go
    for (const SceneMember* member : kept)
        names.insert(member->name());
    const auto isKept = [&](const SceneMember* object) { return names.contains(object->name()); };
    for (int i = objectCount() - 1; i >= 0; i = std::min(i, objectCount()) - 1) {
        SceneMember* object = members(ObjectMember)[i];
        if (isKept(object) || isKept(selectableAncestor(object))) // with a flag, its parts stay
            continue;
        removeCharacter(*this, object);
        deleteMember(object);
    }
    deleteUnusedMembers();
    markUsedMembers();
}
