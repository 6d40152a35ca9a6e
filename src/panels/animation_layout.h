// The place of the animation panels in the set-up window: a band along its bottom, with the timeline above the
// animation controls.
#pragma once

class qvFrameTree;

// Makes room for timeline, animation controls and forces. Called by applyCurrentWorkspace when panels 2 and 3 are built
// and the tree to be applied has neither.
void addAnimationPanels(qvFrameTree& tree, bool advanced);

// The other way round, for a window without these panels: those above the band take its room alike. Nothing when the
// band holds others, too. The tree is laid out.
void removeBottomBand(qvFrameTree& tree);

// The animation controls need more room, or less with a negative number: the panels above the band give or take it.
// Nothing when they lie elsewhere.
void growBottomBand(qvFrameTree& tree, int more);
