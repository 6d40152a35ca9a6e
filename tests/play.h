// Opens a dialog and answers it the way a user does.
#pragma once

#include "platform/own.h"

#include <gtest/gtest.h>

#include <functional>

inline std::function<void()> opensDialog;

// Runs `open` as a step of a script, and the rest of the script while the dialog is open.
inline void play(const std::function<void()>& open, const std::string& script)
{
    static const bool known = [] {
        plat::addScriptCommand("open", [](const std::vector<std::string>&) {
            opensDialog();
            return std::string();
        });
        return true;
    }();
    EXPECT_TRUE(known);
    opensDialog = open;
    EXPECT_TRUE(plat::playScript(("open\n" + script).c_str())) << plat::scriptError();
}
