// Does what a user does: runs scripts, answers dialogs, and writes down what controls report.
#pragma once

#include "platform/own.h"
#include "ui/tabbed_window.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <utility>

inline void play(const std::string& script)
{
    EXPECT_TRUE(plat::playScript(script.c_str())) << script << "\n" << plat::scriptError();
}

// Makes `run` a command of scripts.
inline void addStep(const char* name, std::function<void()> run)
{
    plat::addScriptCommand(name, [run = std::move(run)](const std::vector<std::string>&) {
        run();
        return std::string();
    });
}

// Runs `open` as a step of a script, and the rest of the script while the dialog is open.
inline void play(const std::function<void()>& open, const std::string& script)
{
    addStep("open", open);
    play("open\n" + script);
}

// The window around the controls under test
struct TestDialog : qvTabbedWindow {
    explicit TestDialog(const qvRect& frame = {0, 0, 400, 300}, const char* title = "Dialog")
        : qvTabbedWindow(frame, nullptr, title, Popup | Hidden)
    {
        create();
        show();
    }
    bool onCommand(qvEvent& event) override
    {
        if (qvTabbedWindow::onCommand(event))
            return true;
        heard += note(event);
        if (command)
            command(event);
        return false;
    }
    // "id:value ", of scroll bars "id:type:value "
    virtual std::string note(const qvEvent& event)
    {
        const std::string type = event.type == qvEvent::Command ? "" : std::to_string(event.type) + ":";
        return std::to_string(event.controlId) + ":" + type + std::to_string(event.value) + " ";
    }
    std::string take() { return std::exchange(heard, ""); } // and forgets it

    std::string heard;                     // all notes since then
    std::function<void(qvEvent&)> command; // what the parent does about a command
};
