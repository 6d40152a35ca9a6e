// Lets presets follow undo and redo. A step can change the member that a preset stands for, and also its name, which is
// that of the preset's file.
//
// Only steps that are older than a swatch leave it as it was saved: it parts from the title then, whose member takes
// another name, and they are one again when the scene is back where they have parted.
#pragma once

#include "core/registry.h"
#include "document/scene_manager.h"

#include <memory>
#include <string>
#include <vector>

struct UndoLevel;

class PresetsAcrossStep // made before the step
{
public:
    PresetsAcrossStep();
    ~PresetsAcrossStep();
    // The step as it is now, or was before: both name the same members. False: nobody can see a material that it
    // changed.
    bool follow(const UndoLevel& step);

private:
    struct NamedPreset {
        SwatchKind kind;
        VolmoStyle* preset;
        std::string name;
        int lastStep;                  // of those that are older than the swatch
        std::unique_ptr<SceneX> saved; // with the member as it was; null unless there may be older steps
    };
    static SceneMember& savedMember(const NamedPreset& swatch);
    void part(const NamedPreset& swatch, int step);
    void rejoin(const NamedPreset& swatch);
    void keepEditor();

    std::vector<NamedPreset> m_presets;
    NamedRef m_edited; // the editor's material
};
