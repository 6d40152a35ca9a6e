// Where a panel goes that is opened again: to the tab or the part of a frame, of several or of all, that agrees best
// with the place where it lay.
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
