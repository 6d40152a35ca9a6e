// Where a panel goes that is opened again: to its old place in the layout or, when that is no more, to the tab or the
// part of a frame, of several or of all, that agrees best with the place where it lay.
#include "ui/frame.h"
#include "ui/frame_tree.h"

#include <algorithm>

double qvFrameTree::shareFor(int content, int around, int size, double had)
{
    return content < 1 ? had : std::min(std::max(0.5, had), double(content + around) / size);
}

// Common area / joint area: 1 for the same place
static double agreement(const qvRect& a, const qvRect& b)
{
    qvRect common = a;
    common.intersect(b);
    return common.area() ? common.area() / (double(a.area()) + b.area() - common.area()) : 0;
}

// Half when it had all of the size: there are others now.
static double oldShare(int wanted, int size)
{
    return wanted < 0.9 * size ? double(wanted) / size : 0.5;
}

static void visitNodes(qvFrameTreeNode& node, const std::function<void(qvFrameTreeNode&)>& visit)
{
    if (node.direction != qvFrameTreeNode::Leaf) {
        visitNodes(*node.first, visit);
        visitNodes(*node.second, visit);
    }
    visit(node);
}

qvFrameTree::DockPlace qvFrameTree::findPlace(const qvRect& wanted, int contentWidth, int contentHeight) const
{
    constexpr double same = 0.02; // stored places are rounded, and windows change their sizes
    DockPlace best{nullptr};
    double most = 0;
    const auto consider = [&](const DockPlace& place, const qvRect& area) {
        const double found = agreement(area, wanted);
        if (best.node && found <= most + same)
            return;
        best = place;
        most = found;
    };
    forEachLeaf([&](qvFrameTreeNode& leaf) { consider({&leaf}, leaf.area); });
    if (root->isEmpty())
        return best;

    // The innermost nodes come first: of two equal places the one that moves fewer frames is taken.
    visitNodes(*root, [&](qvFrameTreeNode& node) {
        const qvRect& all = node.area;
        const double width = oldShare(wanted.width(), all.width()), height = oldShare(wanted.height(), all.height());
        const double widthNow = shareFor(contentWidth, &node == root.get() ? 8 : 6, all.width(), width);
        const double heightNow = shareFor(contentHeight, heightAroundContent, all.height(), height);
        for (const qvRect::Anchor anchor : {qvRect::Near, qvRect::Far}) {
            qvRect column = all, row = all;
            column.setWidth(int(all.width() * width), anchor);
            row.setHeight(int(all.height() * height), anchor);
            consider({&node, anchor == qvRect::Near ? DockSide::Left : DockSide::Right, widthNow}, column);
            consider({&node, anchor == qvRect::Near ? DockSide::Top : DockSide::Bottom, heightNow}, row);
        }
    });
    return best;
}

// Gives the frames of one layout, with their tabs, to the leaves that list the same panels in another one. False: they
// don't fit, because a file is damaged, and stay.
static bool moveFrames(const qvFrameTree& from, const qvFrameTree& to)
{
    std::vector<qvFrameTreeNode*> leaves, targets;
    from.forEachLeaf([&](qvFrameTreeNode& leaf) {
        leaves.push_back(&leaf);
        to.forEachLeaf([&](qvFrameTreeNode& target) {
            const auto isListed = [&](const qvPanel* panel) { return target.holdsPanel(panel->panelNumber()); };
            if (targets.size() < leaves.size() && !std::ranges::count(targets, &target) &&
                std::ranges::all_of(leaf.frame->panels(), isListed))
                targets.push_back(&target);
        });
    });
    for (size_t i = 0; i < leaves.size() && targets.size() == leaves.size(); i++)
        targets[i]->frame = std::move(leaves[i]->frame);
    return targets.size() == leaves.size();
}

bool qvFrameTree::reopenPanel(qvPanel& panel, qvFrameHolderWindow& holder)
{
    const int id = panel.panelNumber();
    if (!whole || !whole->root->holdsPanel(id))
        return false;
    const std::unique_ptr<qvFrameTree> before = whole->copy();
    bool allOpen = true;
    before->forEachLeaf([&](qvFrameTreeNode& leaf) {
        allOpen &= !std::erase_if(leaf.panelIds, [&](int other) { return other != id && !root->holdsPanel(other); });
    });
    before->removeEmptyLeaves();
    before->followRails(*this);
    if (!moveFrames(*this, *before))
        return false;
    m_grabbed.clear();
    root = std::move(before->root);
    if (allOpen)
        whole.reset();
    layout(root->area);

    forEachLeaf([&](qvFrameTreeNode& leaf) {
        if (!leaf.frame)
            return;
        const int tab = int(std::ranges::find(leaf.panelIds, id) - leaf.panelIds.begin());
        if (tab < int(leaf.panelIds.size())) {
            leaf.frame->addPanels({&panel}, 0);
            leaf.frame->moveTab(leaf.frame->selected(), std::min(tab, leaf.frame->selected()));
        }
        leaf.panelIds.clear();
    });
    buildFrames(holder);
    removeEmptyLeaves();
    return true;
}
