// Lets presets follow undo and redo. A step can change the member that a preset stands for, and also its name, which is
// that of the preset's file.
//
// A step that is older than a swatch leaves it as it was saved: the swatch goes on with a member of its own. The same
// step, taken the other way, makes it one with the title's again.
#pragma once

#include "core/registry.h"
#include "document/scene_manager.h"

#include <string>
#include <unordered_set>
#include <vector>

struct UndoLevel;

class PresetsAcrossStep // made before the step
{
public:
    explicit PresetsAcrossStep(UndoLevel& step);
    bool follow(); // false: nobody can see a material that the step has changed

private:
    struct NamedPreset {
        SwatchKind kind;
        VolmoStyle* preset;
        std::string name;
        bool isParted; // from the title, by this step, which now leads back
    };
    bool changes(SceneMember& member) const; // or a material that it wears
    void exchangeMember(const NamedPreset& swatch);
    void keepEditor();

    const int m_step;
    std::unordered_set<int> m_changed; // the members, by their numbers
    std::vector<NamedPreset> m_presets;
    NamedRef m_edited; // the editor's material
};
