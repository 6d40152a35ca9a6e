// The base of everything that a scene holds by name.
//
// A member belongs to one scene for its whole life. Others reach it through a NamedRef, never through a kept pointer:
// the reference follows renames and reads null once the member is gone. The scene owns its members and deletes them;
// they may also be deleted directly, which takes them out of their lists and out of the selection.
#pragma once

#include "core/array.h"
#include "core/command_io.h"
#include "core/registry.h"
#include "scene/globals.h"

class OutputPort;

// What becomes of a member of the same name in the target scene, and of the members that the original refers to. Unless
// told otherwise, these come along where the scene has none of their names.
enum CopyMode {
    CopyOver = 0,             // it takes the settings, and those referred to take theirs, too
    CopyForLibrary = 1,       // it is used as it is
    CopyWithinScene = 2,      // both stay, and all that is referred to is copied, too
    CopyForMerge = 3,         // both stay; outlines and front materials are copied, too
    CopyOverAcrossScenes = 4, // it takes the settings
    CopyShared = 5            // both stay; the copy refers to the very members of the original
};

class SceneMember : public CommandEnabler
{
public:
    // The name is made free when another member holds it: ask name() what the member is called.
    SceneMember(SceneX* scene, int type, const char* name);
    SceneMember(SceneX* scene, const SceneMember& other); // a copy for any copy mode, save flag included
    ~SceneMember() override;
    SceneMember(const SceneMember&) = delete;
    SceneMember& operator=(const SceneMember&) = delete;

    const char* name() const;                      // at most 255 characters; good until a rename
    const NamedRef& ref() const { return m_name; } // the reference that names this member
    SceneX* scene() const { return m_scene; }
    int memberType() const { return m_type; }
    bool isDagMember() const; // objects, lights, cameras and groups
    bool isSelected() const;
    bool isPrimarySelected() const;

    // Writes the "name" line. Subclasses call it first and then write their own keywords.
    int write(CommandIO& io) override;

    // Takes the cleaned name, or a free one like it when another member holds that.
    virtual void rename(const char* name);
    static void sanitizeName(char* name); // in place: control characters, \ and " become _

    // Sets the mark, then calls markReferences. Does nothing on a marked member, so members may refer to one another.
    void mark();
    virtual void markReferences() {} // calls mark on every member that this one refers to

    virtual void setSaveFlag(bool on) { saveFlag = on; }
    // For a move into another scene: whether the members referred to clash with its names; give them free ones.
    virtual bool referencesFit(SceneX*) { return true; }
    virtual void uniquifyReferences(SceneX*) {}
    virtual bool sameSettings(SceneMember&) { return true; } // the other one is of the same class

    // Ports. The most derived constructor calls both, since virtual operations aren't there before.
    virtual void connectPorts() {}                    // links the inputs by member and port name
    virtual void pushPortSettings() {}                // hands the member's settings to its ports
    OutputPort* findPort(const char* portName) const; // null: none of that name
    void registerPort(OutputPort* port);              // by its constructor; replaces one of that name
    void unregisterPort(OutputPort* port);            // by its destructor

    int number;                 // its own, whatever its name. Undo gives it back
    unsigned char marked = 0;   // result of the last mark pass
    unsigned char keep = 0;     // survives every purge
    unsigned char saveFlag = 1; // the partial writer writes it

private:
    void bindName(const char* name);

    NamedRef m_name;
    SceneX* m_scene;
    int m_type;
    Array<OutputPort*> m_ports;
};

// The member that a reference names; null when there is none, or one of another class.
template <class T>
T* memberAs(const NamedRef& reference)
{
    return dynamic_cast<T*>(static_cast<SceneMember*>(reference.get()));
}
