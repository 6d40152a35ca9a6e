// The layout of a window with docked frames as a short text.
#pragma once

#include "ui/frame.h"
#include "ui/frame_tree.h"

#include <gtest/gtest.h>

#include <string>

// Side by side "(1 | 2)", one above the other "(1 / 2)"; tabs "1 2*", with a star on the one that is shown
inline std::string textOf(const qvFrameTreeNode& node)
{
    if (node.direction != qvFrameTreeNode::Leaf)
        return "(" + textOf(*node.first) + (node.direction == qvFrameTreeNode::LeftToRight ? " | " : " / ") +
               textOf(*node.second) + ")";
    std::string text;
    const auto& panels = node.frame->panels();
    for (int i = 0; i < int(panels.size()); i++) {
        text += (i ? " " : "") + std::to_string(panels[size_t(i)]->panelNumber());
        text += i == node.frame->selected() ? "*" : "";
        EXPECT_EQ(panels[size_t(i)]->isHidden(), i != node.frame->selected());
        EXPECT_EQ(panels[size_t(i)]->parent(), node.frame.get());
    }
    return text;
}
