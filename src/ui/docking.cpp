// Where a panel goes that is opened again: as near as possible to where it lay.
#include "ui/frame.h"

#include <algorithm>
#include <cmath>

double qvFrameTree::shareFor(int content, int around, int size)
{
    return content < 1 ? 0.5 : std::min(0.5, double(content + around) / size);
}

qvFrameTree::DockPlace qvFrameTree::findPlace(const qvRect& wanted, int contentWidth, int contentHeight) const
{
    // The frame that has the most of the area in common
    DockPlace best{nullptr};
    int most = 0;
    forEachLeaf([&](qvFrameTreeNode& leaf) {
        const qvRect& area = leaf.area;
        qvRect common = area;
        common.intersect(wanted);
        if (best.node && common.area() <= most)
            return;
        most = common.area();
        best = {&leaf};
        if (most <= 0 || most > 0.6 * area.area() || leaf.isEmpty())
            return;
        const int dx = wanted.centerX() - area.centerX(), dy = wanted.centerY() - area.centerY();
        if (std::abs(dx) < std::abs(dy)) {
            const int tabs = leaf.frame ? leaf.frame->contentRect().top() : 21;
            best = {&leaf, dy < 0 ? DockSide::Top : DockSide::Bottom, shareFor(contentHeight, tabs, area.height())};
        } else
            best = {&leaf, dx < 0 ? DockSide::Left : DockSide::Right, shareFor(contentWidth, 6, area.width())};
    });

    // A band along an edge of the layout goes there again, unless one frame has just its size.
    const qvRect all = rootRect();
    if (most <= 0 || root->isEmpty() || std::abs(1 - double(wanted.area()) / best.node->area.area()) < 0.1)
        return best;
    const bool isRow = wanted.width() >= 0.95 * all.width(), isColumn = wanted.height() >= 0.95 * all.height();
    const struct {
        DockSide side;
        bool spans;
        int gap;
        double share;
    } edges[] = {
        {DockSide::Bottom, isRow, all.bottom() - wanted.bottom(), shareFor(contentHeight, 4, all.height())},
        {DockSide::Top, isRow, wanted.top() - all.top(), shareFor(contentHeight, 4, all.height())},
        {DockSide::Right, isColumn, all.right() - wanted.right(), shareFor(contentWidth, 8, all.width())},
        {DockSide::Left, isColumn, wanted.left() - all.left(), shareFor(contentWidth, 8, all.width())},
    };
    for (const auto& edge : edges)
        if (edge.spans && edge.gap <= 4)
            return {root.get(), edge.side, edge.share};
    return best;
}
