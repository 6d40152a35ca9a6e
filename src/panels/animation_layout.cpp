#include "panels/animation_layout.h"

#include "panels/panel_table.h"
#include "ui/frame.h"
#include "ui/frame_tree.h"

#include <algorithm>

static constexpr int advancedHeight = 236; // of the animation controls with all their settings

void addAnimationPanels(qvFrameTree& tree, bool advanced)
{
    const auto height = [](int content) { return content + qvFrameTree::heightAroundContent; };
    const double timeline = height(panelTable[TimelinePanel].height);
    const double controls = height(advanced ? advancedHeight : panelTable[AnimationControlPanel].height);
    const double share = (timeline + controls) / tree.rootRect().height();
    const bool hasForces = tree.root->holdsPanel(ForcesPanel);
    const int besideForces = tree.root->holdsPanel(LightPanel) ? LightPanel : AnimationControlPanel;
    for (qvFrameTree* layout : {&tree, tree.whole.get()}) {
        if (!layout)
            continue;
        qvFrameTreeNode& band = layout->insert(*layout->root, DockSide::Bottom, share);
        band.panelIds = {AnimationControlPanel};
        layout->insert(band, DockSide::Top, timeline / (timeline + controls)).panelIds = {TimelinePanel};
        layout->forEachLeaf([&](qvFrameTreeNode& leaf) {
            if (!hasForces && leaf.holdsPanel(besideForces))
                leaf.panelIds.push_back(ForcesPanel);
        });
    }
}

// Whether a workspace shows nothing but animation panels here
static bool isAnimationOnly(const qvFrameTreeNode& node)
{
    if (node.direction != qvFrameTreeNode::Leaf)
        return isAnimationOnly(*node.first) && isAnimationOnly(*node.second);
    return std::all_of(node.panelIds.begin(), node.panelIds.end(), [](int panel) {
        return panel == TimelinePanel || panel == AnimationControlPanel || panel == ForcesPanel;
    });
}

void removeBottomBand(qvFrameTree& tree)
{
    qvFrameTreeNode& root = *tree.root;
    if (root.direction != qvFrameTreeNode::TopToBottom || !isAnimationOnly(*root.second))
        return;
    if (tree.whole)
        removeBottomBand(*tree.whole);
    const qvRect area = root.area;
    const std::unique_ptr<qvFrameTreeNode> above = std::move(root.first);
    root = std::move(*above);
    root.place(area, qvFrameTreeNode::Scale);
}

void growBottomBand(qvFrameTree& tree, int more)
{
    if (!tree.root || tree.root->direction != qvFrameTreeNode::TopToBottom ||
        !tree.root->second->holdsPanel(AnimationControlPanel))
        return;
    qvFrameTreeNode& root = *tree.root;
    root.split = std::max(root.split - more, root.first->smallest(qvFrameTreeNode::TopToBottom));
    qvRect above = root.area;
    above.setBottom(root.rail());
    root.first->place(above, qvFrameTreeNode::Scale);
    root.place(root.area, qvFrameTreeNode::Keep);
}
