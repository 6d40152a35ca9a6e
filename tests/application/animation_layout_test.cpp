// The band of the animation panels takes its room from all others, and gives it back.
#include "panels/animation_layout.h"

#include "document/panel_ids.h"
#include "ui/frame_tree.h"

#include <gtest/gtest.h>

TEST(AnimationLayout, TheBandComesAndGoes)
{
    qvFrameTree tree;
    tree.initDetached(1, {0, 0, 1200, 900});
    tree.root->panelIds = {PreviewPanel};
    tree.insert(*tree.root, DockSide::Bottom, 0.4).panelIds = {LightPanel};
    const int before = tree.root->split;

    addAnimationPanels(tree, false);
    const int above = tree.root->first->split;
    EXPECT_LT(above, before);
    for (int i = 0; i < 10; i++) { // more settings, fewer settings
        growBottomBand(tree, 165);
        growBottomBand(tree, -165);
    }
    EXPECT_EQ(tree.root->first->split, above);
    removeBottomBand(tree);
    EXPECT_EQ(tree.root->first->panelIds, std::vector<int>{PreviewPanel});
    EXPECT_NEAR(tree.root->split, before, 1);

    addAnimationPanels(tree, false);
    tree.root->second->first->panelIds.push_back(OutputPanel); // put there by the user
    removeBottomBand(tree);
    EXPECT_EQ(tree.root->second->second->panelIds, std::vector<int>{AnimationControlPanel});
}
