// Dragging the rails between frames.
#include "ui/frame.h"

#include <algorithm>

using Node = qvFrameTreeNode;

void qvFrameTree::grabRails(const qvPoint& p, bool asLine)
{
    m_asLine = asLine;
    m_grabbed.clear();
    Path path{root.get()};
    if (root)
        collectRails(path, p, asLine ? 3 : 0); // rails that nearly meet become one line
}

void qvFrameTree::collectRails(Path& path, const qvPoint& p, int tolerance)
{
    const Node& node = *path.back();
    if (node.direction == Node::Leaf)
        return;
    for (Node* part : {node.first.get(), node.second.get()}) {
        path.push_back(part);
        collectRails(path, p, tolerance);
        path.pop_back();
    }
    const int place = node.direction == Node::LeftToRight ? p.x() : p.y();
    if (node.area.contains(p) && std::abs(node.rail() - place) <= tolerance)
        m_grabbed.push_back(path);
}

// Moves the rail of the last node as far as the frames around leave room, and pushes the parallel rails that are in its
// way. Answers where it is now.
static int pushRail(const std::vector<Node*>& path, int to)
{
    Node& node = *path.back();
    const int direction = node.direction;
    size_t top = path.size() - 1; // the area in which rails can be pushed
    while (top > 0 && path[top - 1]->direction == direction)
        top--;

    // Goes up to there. Before each step, `before` and `behind` are what the frames up to the next rail need.
    int before, behind;
    const auto climb = [&](auto atRail) {
        before = node.first->smallest(direction);
        behind = node.second->smallest(direction);
        for (size_t i = path.size() - 1; i > top; i--) {
            Node& parent = *path[i - 1];
            const bool isBehind = parent.first.get() == path[i];
            atRail(parent, isBehind);
            if (isBehind)
                behind += parent.second->smallest(direction);
            else
                before += parent.first->smallest(direction);
        }
    };
    climb([](Node&, bool) {});
    to = std::max(to, path[top]->start(direction) + before);
    to = std::min(to, path[top]->end(direction) - behind);
    node.setRail(to);
    climb([&](Node& parent, bool isBehind) {
        parent.setRail(isBehind ? std::max(parent.rail(), to + behind) : std::min(parent.rail(), to - before));
    });
    path[top]->place(path[top]->area, Node::Stay);
    return to;
}

// What a part needs when only the frame at the far end of it may shrink and all its rails keep their distances.
static int smallestWithRails(const Node& node, int direction)
{
    if (node.direction == Node::Leaf)
        return node.smallest(direction);
    const int behind = smallestWithRails(*node.second, direction);
    return node.direction == direction ? node.split + behind
                                       : std::max(smallestWithRails(*node.first, direction), behind);
}

static int firstPanel(const Node& node)
{
    if (node.direction != Node::Leaf)
        return firstPanel(*node.first);
    return node.frame ? node.frame->panels()[0]->panelNumber() : node.panelIds[0];
}

// The rails between frames that are open now
static void followRails(Node& node, const Node& now)
{
    if (now.direction == Node::Leaf || node.direction == Node::Leaf)
        return;
    const bool isFirst = node.first->holdsPanel(firstPanel(*now.first));
    if (isFirst == node.first->holdsPanel(firstPanel(*now.second))) // all on one side: the other one is closed
        return followRails(isFirst ? *node.first : *node.second, now);
    node.followRail(now);
    followRails(*node.first, *now.first);
    followRails(*node.second, *now.second);
}

void qvFrameTree::followRails(const qvFrameTree& now)
{
    ::followRails(*root, *now.root);
}

void qvFrameTree::dragRails(qvPoint to)
{
    int places[] = {0, to.x(), to.y()}; // by direction
    for (const Path& path : m_grabbed) {
        const Node& node = *path.back();
        int& place = places[node.direction];
        if (m_asLine) {
            place = std::max(place, node.start(node.direction) + smallestWithRails(*node.first, node.direction));
            place = std::min(place, node.end(node.direction) - smallestWithRails(*node.second, node.direction));
        } else
            place = pushRail(path, place);
    }
    if (!m_asLine || m_grabbed.empty())
        return;
    for (const Path& path : m_grabbed)
        path.back()->setRail(places[path.back()->direction]);
    root->place(root->area, Node::Keep);
}
