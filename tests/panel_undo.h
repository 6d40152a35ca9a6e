// What a user's actions in a panel leave in the undo history.
#pragma once

#include "application.h"
#include "document/undo.h"
#include "member_text.h"
#include "play.h"
#include "scene/scene.h"

// Plays the script and answers how many steps it has recorded. Undoing them must bring back the scene as it was;
// without a step nothing may have changed.
inline int stepsRecordedBy(const TestApplication& application, const std::string& script)
{
    const auto text = [&] { // as it would be saved, with the materials that panels keep
        application.scene().markUsedMembers();
        application.scene().markKeptMembers();
        return textOf(application.scene());
    };
    clearUndoHistory(&application.scene());
    const std::string before = text();
    play(script);
    const int steps = application.undoSteps();
    EXPECT_EQ(text() == before, steps == 0) << script;
    while (application.undoSteps())
        application.app->sceneManager->undo();
    EXPECT_EQ(text(), before) << script;
    return steps;
}
