#include "ui/frame_tree.h"

#include "ui/frame.h"
#include "ui/frame_host.h"

#include <algorithm>
#include <utility>

// ---- Nodes

qvFrameTreeNode::qvFrameTreeNode() = default;
qvFrameTreeNode::~qvFrameTreeNode() = default;
qvFrameTreeNode& qvFrameTreeNode::operator=(qvFrameTreeNode&& source) = default;

qvFrameTreeNode::qvFrameTreeNode(const qvFrameTreeNode& source)
    : CommandEnabler(), direction(source.direction), area(source.area), split(source.split), panelIds(source.panelIds),
      selectedPanel(source.selectedPanel), m_baseSize(source.m_baseSize), m_baseSplit(source.m_baseSplit)
{
    if (source.frame) {
        for (const qvPanel* panel : source.frame->panels())
            panelIds.push_back(panel->panelNumber());
        selectedPanel = source.frame->selected();
    }
    if (source.first) {
        first = std::make_unique<qvFrameTreeNode>(*source.first);
        second = std::make_unique<qvFrameTreeNode>(*source.second);
    }
}

bool qvFrameTreeNode::isEmpty() const
{
    return direction == Leaf && (frame ? frame->panels().empty() : panelIds.empty());
}

bool qvFrameTreeNode::holdsPanel(int id) const
{
    if (direction != Leaf)
        return first->holdsPanel(id) || second->holdsPanel(id);
    if (!frame)
        return std::ranges::count(panelIds, id);
    return std::ranges::count(frame->panels(), id, &qvPanel::panelNumber);
}

int qvFrameTreeNode::smallest(int along) const
{
    if (direction == Leaf)
        return along == LeftToRight ? 50 : 25;
    const int a = first->smallest(along), b = second->smallest(along);
    return direction == along ? a + b : std::max(a, b);
}

void qvFrameTreeNode::place(const qvRect& newArea, RailRule rule)
{
    const int oldStart = start(direction);
    area = newArea;
    if (direction == Leaf) {
        if (frame && !(frame->frameRect() == area))
            frame->place(area);
        return;
    }
    const int from = start(direction), to = end(direction), size = to - from;
    const int scaled = m_baseSize ? int((int64_t(m_baseSplit) * size + m_baseSize / 2) / m_baseSize) : split;
    int rail = (rule == Stay ? oldStart : from) + split;
    if (rule == Scale)
        rail = from + scaled;
    rail = std::max(rail, from + first->smallest(direction));
    rail = std::min(rail, to - second->smallest(direction));
    split = std::max(rail, from) - from;
    if (!m_baseSize || (rule != Scale && split != scaled)) // else the old ones are more exact
        m_baseSize = size, m_baseSplit = split;

    qvRect before = area, behind = area;
    if (direction == LeftToRight) {
        before.setRight(from + split);
        behind.setLeft(from + split);
    } else {
        before.setBottom(from + split);
        behind.setTop(from + split);
    }
    first->place(before, rule);
    second->place(behind, rule);
}

void qvFrameTreeNode::followRail(const qvFrameTreeNode& other)
{
    if (other.rail() == rail())
        return;
    const int size = end(direction) - start(direction), wanted = other.rail() - start(direction);
    const bool fits = wanted >= first->smallest(direction) && wanted <= size - second->smallest(direction);
    m_baseSize = fits ? size : other.end(direction) - other.start(direction);
    m_baseSplit = fits ? wanted : other.split;
    place(area, Scale);
}

// ---- The tree

std::unique_ptr<qvFrameTree> qvFrameTree::copy(const char* name, int type) const
{
    auto copy = std::make_unique<qvFrameTree>();
    copy->name = name;
    copy->type = type;
    if (root)
        copy->root = std::make_unique<qvFrameTreeNode>(*root);
    if (whole)
        copy->whole = whole->copy();
    return copy;
}

void qvFrameTree::initDetached(int panelCount, const qvRect& area)
{
    clear();
    root = std::make_unique<qvFrameTreeNode>();
    root->area = area;
    for (int id = 0; id < panelCount; id++)
        root->panelIds.push_back(id);
}

void qvFrameTree::clear()
{
    m_grabbed.clear();
    root.reset();
    whole.reset();
}

void qvFrameTree::layout(qvRect area)
{
    area.setRight(std::max(area.right(), area.left() + 1));
    area.setBottom(std::max(area.bottom(), area.top() + 1));
    if (root)
        root->place(area, qvFrameTreeNode::Scale);
    if (whole)
        whole->layout(area);
}

static void visitLeaves(qvFrameTreeNode& node, const std::function<void(qvFrameTreeNode&)>& visit)
{
    if (node.direction == qvFrameTreeNode::Leaf)
        return visit(node);
    visitLeaves(*node.first, visit);
    visitLeaves(*node.second, visit);
}

void qvFrameTree::forEachLeaf(const std::function<void(qvFrameTreeNode&)>& visit) const
{
    if (root)
        visitLeaves(*root, visit);
}

qvFrameTreeNode& qvFrameTree::insert(qvFrameTreeNode& node, DockSide side, double share)
{
    m_grabbed.clear();
    auto old = std::make_unique<qvFrameTreeNode>();
    *old = std::move(node);
    node = qvFrameTreeNode();
    node.area = old->area;
    const bool isFirst = side == DockSide::Left || side == DockSide::Top;
    node.direction =
        side == DockSide::Left || side == DockSide::Right ? qvFrameTreeNode::LeftToRight : qvFrameTreeNode::TopToBottom;
    const int size = node.end(node.direction) - node.start(node.direction), room = int(size * share);
    node.split = isFirst ? room : size - room;

    qvRect rest = node.area;
    switch (side) {
    case DockSide::Left:
        rest.setLeft(node.rail());
        break;
    case DockSide::Right:
        rest.setRight(node.rail());
        break;
    case DockSide::Top:
        rest.setTop(node.rail());
        break;
    default:
        rest.setBottom(node.rail());
    }
    old->place(rest, qvFrameTreeNode::Scale);
    auto leaf = std::make_unique<qvFrameTreeNode>();
    qvFrameTreeNode& result = *leaf;
    node.first = std::move(isFirst ? leaf : old);
    node.second = std::move(isFirst ? old : leaf);
    layout(root->area); // makes room where there is too little
    return result;
}

static void removeEmptyBelow(qvFrameTreeNode& node)
{
    if (node.direction == qvFrameTreeNode::Leaf)
        return;
    removeEmptyBelow(*node.first);
    removeEmptyBelow(*node.second);
    if (!node.first->isEmpty() && !node.second->isEmpty())
        return;
    const qvRect area = node.area;
    const std::unique_ptr<qvFrameTreeNode> kept = std::move(node.first->isEmpty() ? node.second : node.first);
    node = std::move(*kept);
    node.place(area, qvFrameTreeNode::Stay);
}

void qvFrameTree::removeEmptyLeaves()
{
    m_grabbed.clear();
    if (!root)
        return;
    removeEmptyBelow(*root);
    layout(root->area); // where there was too little room there may be enough now
}

// ---- Panels

void qvFrameTree::buildFrames(qvFrameHolderWindow& holder)
{
    forEachLeaf([&](qvFrameTreeNode& leaf) {
        if (leaf.frame)
            return;
        leaf.frame = std::make_unique<qvFrame>(leaf.area, holder);
        std::vector<qvPanel*> panels;
        int selected = 0;
        for (size_t i = 0; i < leaf.panelIds.size(); i++) {
            qvPanel* panel = frameHost() ? frameHost()->panelFrame(leaf.panelIds[i]) : nullptr;
            if (!panel || findPanel(panel) || std::count(panels.begin(), panels.end(), panel))
                continue;
            if (int(i) == leaf.selectedPanel)
                selected = int(panels.size());
            panels.push_back(panel);
        }
        leaf.panelIds.clear();
        leaf.frame->addPanels(panels, selected);
    });
}

// The frame that shows a panel as one of its tabs; null without one.
static qvFrame* frameOf(const qvFrameTree& tree, const qvPanel* panel)
{
    qvFrame* found = nullptr;
    tree.forEachLeaf([&](qvFrameTreeNode& leaf) {
        if (leaf.frame && leaf.frame->indexOf(panel) >= 0)
            found = leaf.frame.get();
    });
    return found;
}

bool qvFrameTree::findPanel(const qvPanel* panel, bool* isSelected) const
{
    const qvFrame* frame = frameOf(*this, panel);
    if (isSelected)
        *isSelected = frame && frame->indexOf(panel) == frame->selected();
    return frame;
}

void qvFrameTree::selectPanel(const qvPanel* panel)
{
    if (qvFrame* frame = frameOf(*this, panel))
        frame->selectTab(frame->indexOf(panel));
}

void qvFrameTree::removePanel(const qvPanel* panel)
{
    if (qvFrame* frame = frameOf(*this, panel)) {
        if (whole)
            whole->followRails(*this);
        else
            whole = copy();
        frame->removePanelAt(frame->indexOf(panel));
        removeEmptyLeaves();
    }
}
