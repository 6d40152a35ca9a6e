// Lets presets follow undo and redo. A step can change the member that a preset stands for, and also its name, which is
// that of the preset's file.
#pragma once

#include "document/scene_manager.h"

#include <string>
#include <vector>

struct UndoLevel;

class PresetsAcrossStep // made before the step
{
public:
    PresetsAcrossStep();
    void follow(const UndoLevel& step); // of the present state, or the one before: both name the same members

private:
    struct NamedPreset {
        SwatchKind kind;
        VolmoStyle* preset;
        std::string name;
    };
    std::vector<NamedPreset> m_presets;
};
