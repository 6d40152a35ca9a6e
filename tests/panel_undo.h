// What a user's actions in a panel leave in the undo history.
#pragma once

#include "application.h"
#include "extruded_scene.h"
#include "managers/undo.h"
#include "play.h"

// Plays the script and answers how many steps it has recorded. Undoing them must bring back the scene as it was;
// without a step nothing may have changed.
inline int stepsRecordedBy(const TestApplication& application, const std::string& script)
{
    const auto stepCount = [&] {
        int undo, redo;
        getUndoRedoCounts(&application.scene(), undo, redo);
        return undo;
    };
    clearUndoHistory(&application.scene());
    const std::string before = sceneText(application.scene());
    play(script);
    const int steps = stepCount();
    EXPECT_EQ(sceneText(application.scene()) == before, steps == 0) << script;
    while (stepCount())
        application.app->sceneManager->undo();
    EXPECT_EQ(sceneText(application.scene()), before) << script;
    return steps;
}
