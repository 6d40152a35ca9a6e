// The place of the animation panels in the set-up window.
#pragma once

class qvFrameTree;

// Makes room for timeline, animation controls and forces. Called by applyCurrentWorkspace when panels 2 and 3 are built
// and the tree to be applied has neither.
void addAnimationPanels(qvFrameTree& tree, bool advanced);
