// Profiles that hold their outline: ProfileI was drawn or read from a file, ProfileL comes from the built-in bevel
// library. (The third kind is the text character, character_profile.h.)
#pragma once

#include "core/file_path.h"
#include "core/text.h"
#include "modeling/profile.h"

#include <memory>
#include <vector>

// The curves of a profile. They change by hand only.
class OutlinePort : public OutputPort
{
public:
    using OutputPort::OutputPort;
    void* data() override { return &outline; }
    InputProfile2 outline;

protected:
    bool compute(Settings*) override { return true; }
};

// The polygons, for the settings that were last asked for.
class FlattenedPort : public OutputPort
{
public:
    explicit FlattenedPort(SceneMember* owner) : OutputPort(Profile::FlattenedOutline, owner) {}
    void setSettings(const Settings& settings) override;
    void* data() override { return m_results.empty() ? nullptr : &m_results.front()->polygons; }
    void releaseData() override { m_results.clear(); }

    InputPort outlineInput{this};

protected:
    bool compute(Settings* settings) override;

private:
    struct Result {
        FlattenOptions options;
        Shape2DB polygons;
        int stamp = 0;
        bool dirty = true;
    };
    std::vector<std::unique_ptr<Result>> m_results; // the first is in use; the last was longest not
};

class OutlineProfile : public Profile
{
public:
    InputProfile2* inputOutline() override { return &m_outline.outline; }
    void touch() override { m_outline.touch(); }
    void setOutline(const InputProfile2& outline); // copies it
    bool copyFrom(Profile& other) override;

protected:
    OutlineProfile(SceneX* scene, const char* name);
    OutlineProfile(SceneX* scene, const char* name, OutlineProfile& other);

private:
    OutlinePort m_outline{"Profile", this};
    FlattenedPort m_flattened{this};
};

// Takes the outline alone; the source may be of any class.
void copyProfileOutline(Profile& target, Profile& source);

class ProfileI : public OutlineProfile
{
public:
    ProfileI(SceneX* scene, const char* name) : OutlineProfile(scene, name) {}
    ProfileI(SceneX* scene, const char* name, ProfileI& other);
    ProfileI(SceneX* scene, ProfileI& other, CopyMode) : ProfileI(scene, other.name(), other) {}
    Profile* copyTo(SceneX* scene, CopyMode copyMode) override { return new ProfileI(scene, *this, copyMode); }
    bool copyFrom(Profile& other) override;

    // Where the outline comes from: a file and, for a drawing, one of its layers. Both may be empty.
    const FilePath& fileName() const { return m_fileName; }
    void setFileName(const char* path) { m_fileName.assign(path); }
    void setStoredFileName(const char* text) { m_fileName.assignStripSuffix(text); }
    const String& layerName() const { return m_layerName; }
    void setLayerName(const char* name) { m_layerName = name; }

    // For an outline that becomes a bevel, see InputProfile2.
    void normalizeBevel();
    void snapBevelEnds();

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ProfileI"; }

private:
    FilePath m_fileName;
    String m_layerName;
};

class ProfileL : public OutlineProfile
{
public:
    ProfileL(SceneX* scene, const char* name) : OutlineProfile(scene, name) {} // without an outline
    ProfileL(SceneX* scene, const char* name, ProfileL& other);
    ProfileL(SceneX* scene, ProfileL& other, CopyMode) : ProfileL(scene, other.name(), other) {}
    Profile* copyTo(SceneX* scene, CopyMode copyMode) override { return new ProfileL(scene, *this, copyMode); }
    bool copyFrom(Profile& other) override;

    int libraryIndex() const { return m_libraryIndex; } // -1: none
    void setLibraryIndex(int i);                        // the outline stays until it is loaded
    int loadOutline();                                  // from the library; -1 when it has no such entry

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ProfileL"; }

private:
    int m_libraryIndex = -1;
};
