// The scene document: owns every member, binds their names, and keeps one list per kind, the hierarchy's root, the
// animation settings, the selection and the undo history. The application holds several at once.
//
// scene.cpp has lists, names and selection; scene_blocks.cpp the text; scene_purge.cpp what finds and deletes unused
// members; scene_operations.cpp what works on many members at once.
#pragma once

#include "core/array.h"
#include "core/command_io.h"
#include "core/registry.h"
#include "core/vectors.h"
#include "scene/globals.h"
#include "scene/member.h"

#include <functional>
#include <memory>

class AnimGlobals;
class AnimTrack;
class CameraX;
class FilePath;
class Group;
class ImageFile;
class ImageMap;
class LightX;
class MaterialX;
class Object;
class ObjectXStyle;
class Profile;
class Root;
class TextBlock;
class UndoHistory;
class qvPicture;

// Looks for a missing image file of that name: 0 found (path and thumbnail are set), -3 ask no more, else not found.
using ImageLocator = std::function<int(const char* fileName, FilePath& path, qvPicture*& thumbnail)>;

class SceneX : public CommandEnabler
{
public:
    explicit SceneX(const char* name = "scene");
    ~SceneX() override; // deletes all members
    SceneX(const SceneX&) = delete;
    SceneX& operator=(const SceneX&) = delete;

    const char* name() const { return m_name; }
    void setName(const char* name); // at most 255 characters
    Root* root() const { return m_root.get(); }
    template <class T = AnimGlobals>
    T* animGlobals() const
    {
        return static_cast<T*>(m_animGlobals.get());
    }
    UndoHistory& undoHistory(); // made at the first call
    bool hasUndoHistory() const { return bool(m_undo); }

    // Names. References outlive the scene: they share its registry.
    const std::shared_ptr<Registry>& nameRegistry() const { return m_names; }
    NamedRef reference(const char* name) const;      // to the member that has, or will have, this name
    SceneMember* findMember(const char* name) const; // null when there is none
    void uniqueName(char name[256]) const { uniqueNameAgainst(nullptr, name); }
    // Numbers the name until it is free here and in the other scene: box becomes box.1 even when box is free.
    void uniqueNameAgainst(const SceneX* other, char name[256]) const;

    // The lists. `At` gives null outside 0 to count - 1, `find` null when the name is that of another kind. (They are
    // templates so that this header needs none of the members' headers; call them without the argument.)
    Array<SceneMember*>& members(int type); // empty for a type that has no list
    const Array<SceneMember*>& members(int type) const;
    int cameraCount() const { return members(CameraMember).count(); }
    int objectCount() const { return members(ObjectMember).count(); }
    int lightCount() const { return members(LightMember).count(); }
    int groupCount() const { return members(GroupMember).count(); }
    int profileCount() const { return members(ProfileMember).count(); }
    int materialCount() const { return members(MaterialMember).count(); }
    int imageMapCount() const { return members(ImageMapMember).count(); }
    int imageFileCount() const { return members(ImageFileMember).count(); }
    int trackCount() const { return members(AnimTrackMember).count(); }
    int textBlockCount() const { return members(TextBlockMember).count(); }
    int objectStyleCount() const { return members(ObjectXStyleMember).count(); }
    // clang-format off
    template <class T = CameraX> T* cameraAt(int i) const { return at<T>(CameraMember, i); }
    template <class T = Object> T* objectAt(int i) const { return at<T>(ObjectMember, i); }
    template <class T = LightX> T* lightAt(int i) const { return at<T>(LightMember, i); }
    template <class T = Group> T* groupAt(int i) const { return at<T>(GroupMember, i); }
    template <class T = Profile> T* profileAt(int i) const { return at<T>(ProfileMember, i); }
    template <class T = MaterialX> T* materialAt(int i) const { return at<T>(MaterialMember, i); }
    template <class T = ImageMap> T* imageMapAt(int i) const { return at<T>(ImageMapMember, i); }
    template <class T = ImageFile> T* imageFileAt(int i) const { return at<T>(ImageFileMember, i); }
    template <class T = AnimTrack> T* trackAt(int i) const { return at<T>(AnimTrackMember, i); }
    template <class T = TextBlock> T* textBlockAt(int i) const { return at<T>(TextBlockMember, i); }
    template <class T = ObjectXStyle> T* objectStyle(int i) const { return at<T>(ObjectXStyleMember, i); }
    template <class T = CameraX> T* findCamera(const char* n) const { return find<T>(CameraMember, n); }
    template <class T = Object> T* findObject(const char* n) const { return find<T>(ObjectMember, n); }
    template <class T = LightX> T* findLight(const char* n) const { return find<T>(LightMember, n); }
    template <class T = Group> T* findGroup(const char* n) const { return find<T>(GroupMember, n); }
    template <class T = Profile> T* findProfile(const char* n) const { return find<T>(ProfileMember, n); }
    template <class T = MaterialX> T* findMaterial(const char* n) const { return find<T>(MaterialMember, n); }
    template <class T = ImageMap> T* findImageMap(const char* n) const { return find<T>(ImageMapMember, n); }
    template <class T = ImageFile> T* findImageFile(const char* n) const { return find<T>(ImageFileMember, n); }
    template <class T = AnimTrack> T* findTrack(const char* n) const { return find<T>(AnimTrackMember, n); }
    template <class T = TextBlock> T* findTextBlock(const char* n) const { return find<T>(TextBlockMember, n); }
    template <class T = ObjectXStyle> T* findObjectStyle(const char* n) const { return find<T>(ObjectXStyleMember, n); }
    // clang-format on

    // These two only change the order of a list: names and selection stay as they are.
    void removeMember(SceneMember* member, int type);
    void insertMember(SceneMember* member, int type, int i); // after element i; -1: at the front
    void addMember(SceneMember* member, int type);

    // Deletes objects, lights, cameras, groups, profiles, tracks and text blocks. Members of other kinds stay: they
    // leave a scene by a purge. Others may go along (the parts of a compound), so don't hold on to members meanwhile.
    void deleteMember(SceneMember* member);

    // The selection. The first entry is the primary one. Objects are told when they are deselected.
    SceneMember* selectableAncestor(SceneMember* member) const; // what is selected in the member's place
    int selectionCount() const { return m_selection.count(); }
    SceneMember* selectionAt(int i) const { return m_selection[i]; }
    const Array<SceneMember*>& selection() const { return m_selection; }
    SceneMember* primarySelection() const; // null when nothing is selected
    bool isInSelection(const SceneMember* member) const;
    void select(SceneMember* member); // alone; null: nothing
    void toggleSelect(SceneMember* member);
    void addToSelection(SceneMember* member, bool useAncestor);
    void makePrimary(SceneMember* member);          // one that isn't selected becomes the only selection
    void makePrimarySelection(SceneMember* member); // puts it in front and keeps the rest
    int clearSelection();                           // how many there were
    void deleteSelection();                         // selected objects, and selected groups' children
    void dropFromSelection(SceneMember* member);    // without telling it: for its destructor

    Box3 sceneBounds() const; // of objects and lights
    void connectAllPorts();

    // Text. The full writer writes the marked members, the partial one those with a save flag; both all with writeAll.
    int write(CommandIO& io) override;
    int writePartial(CommandIO& io);
    Registry& keywordTable() override;
    const char* className() const override { return "SceneX"; }

    // Marks and purges. The flags of the first say what counts as used: 1 objects, profiles, tracks and text blocks;
    // those of deleteUnusedMembers: 1 objects, 2 object styles, 4 materials, each with what they refer to.
    void clearMarks();
    void markKeptMembers();
    void markUsedMembers(int flags = 1);
    bool isMemberUsed(SceneMember* member); // changes the marks
    void deleteUnusedMembers(int flags = 1);
    void deleteUnmarked(int type);
    void setSaveAndMark(int type, bool on); // of a whole list

    // Operations on many members.
    int maxNumberAfterPrefix(const char* prefix) const; // over all names in use, also only referenced ones
    int objectIndex(const char* name) const;            // -1 when there is none
    void collectObjectStyles(const Array<SceneMember*>& members, Array<ObjectXStyle*>& out) const;
    void touchOutlineProfiles();       // everything made from them is computed again
    ImageMap* externalMap(int number); // the map that stands for a picture of the host
    // Image files of one path become one; then missing files are looked for. 0, or -1 when `locate` gave up.
    int mergeDuplicateImageFiles(const ImageLocator& locate, bool* changed, bool mayAsk);
    void deleteObjectsNotNamed(const Array<SceneMember*>& members); // the listed ones stay; then a purge
    void appendTextBlocks(Array<SceneMember*>& out) const;
    void appendAnimatedMembers(Array<SceneMember*>& out) const; // tracks, objects, object styles, materials

    unsigned char prefsMode = 0; // the preferences are being written through it
    unsigned char writeAll = 0;  // write every member

private:
    template <class T>
    T* at(int type, int i) const
    {
        return static_cast<T*>(memberAt(type, i));
    }
    template <class T>
    T* find(int type, const char* name) const
    {
        return static_cast<T*>(findMember(name, type));
    }
    SceneMember* memberAt(int type, int i) const;
    SceneMember* findMember(const char* name, int type) const;
    void markForUndo();
    void writeMembers(CommandIO& io, std::initializer_list<int> types, unsigned char SceneMember::*wanted);

    char m_name[256];
    std::shared_ptr<Registry> m_names = std::make_shared<Registry>();
    Array<SceneMember*> m_selection;
    Array<SceneMember*> m_lists[TextBlockMember + 1]; // by member type
    std::unique_ptr<UndoHistory> m_undo;
    std::unique_ptr<Root> m_root;
    std::unique_ptr<SceneMember> m_animGlobals;
};
