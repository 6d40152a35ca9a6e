#include "panels/time_fields.h"

#include "anim/anim_globals.h"
#include "document/scene_manager.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "ui/edit_field.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

void showFrames(qvEditField& field, int frames)
{
    const AnimGlobals& time = *currentScene()->animGlobals();
    char text[64], present[64];
    if (time.displayAsFrames())
        std::snprintf(text, sizeof text, "%d", frames);
    else
        time.frameToTimecode(frames, text, true);
    field.getText(present, sizeof present);
    if (!std::strcmp(present, field.savedText()) && std::strcmp(present, text))
        field.setText(text);
}

std::optional<int> typedFrames(const qvEditField& field)
{
    char text[64];
    field.getText(text, sizeof text);
    if (!std::strpbrk(text, "0123456789"))
        return std::nullopt;
    return std::clamp(currentScene()->animGlobals()->timecodeToFrame(text), 0, VolmoTrackManager::frameLimit);
}
