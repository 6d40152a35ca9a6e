// Layouts as command text. What was read may be anything, so each node is made sound at its end.
#include "ui/frame.h"
#include "ui/frame_host.h"

#include <algorithm>
#include <cstring>

static constexpr const char* typeNames[] = {"Current", "System", "User", "Button"};
static constexpr int deepestNode = 64;
static constexpr int largestSize = 100000;

static std::unique_ptr<qvFrameTree> treeBeingRead; // until it is complete

// ---- Writing

int qvFrameTree::write(CommandIO& io)
{
    char text[256];
    text[name.copy(text, sizeof text - 1)] = 0;
    escapeQuotes(text);
    io.print("Name \"%s\"\n", text);
    io.print("TreeType \"%s\"\n", typeNames[type]);
    if (whole && whole->root->writeBlock(io))
        return -1;
    return root ? root->writeBlock(io) : 0;
}

int qvFrameTreeNode::write(CommandIO& io)
{
    if (frame)
        return qvFrameTreeNode(*this).write(io);
    io.print("SplitDirection %d\n", direction);
    io.print("FrameRect %d %d %d %d\n", area.left(), area.top(), area.right(), area.bottom());
    io.print("SplitAmount %d\n", split);
    if (direction == Leaf) {
        for (const int id : panelIds)
            io.print("Panel %d\n", id);
        return io.print("SelectedPanel %d\n", selectedPanel);
    }
    return first->writeBlock(io) || second->writeBlock(io) ? -1 : 0;
}

// ---- Reading

// What follows "begin": the class name, which is always the same.
static int skipWord(CommandIO& io)
{
    char word[64];
    return io.readToken(word, sizeof word);
}

int qvFrameTree::beginBlock(CommandIO& io)
{
    treeBeingRead = std::make_unique<qvFrameTree>();
    io.pushBlock(treeBeingRead.get());
    return skipWord(io);
}

static int readName(CommandIO& io, CommandEnabler& tree)
{
    char name[256];
    const int result = io.readToken(name, sizeof name);
    if (!result)
        static_cast<qvFrameTree&>(tree).name = name;
    return result;
}

static int readType(CommandIO& io, CommandEnabler& tree)
{
    char word[64];
    const int result = io.readToken(word, sizeof word);
    for (int type = 0; type < 4 && !result; type++)
        if (!strcmp(word, typeNames[type]))
            static_cast<qvFrameTree&>(tree).type = type;
    return result;
}

static int beginRoot(CommandIO& io, CommandEnabler& object)
{
    auto& tree = static_cast<qvFrameTree&>(object);
    if (tree.root) { // the last one counts; the one before has the closed panels, too
        tree.whole = std::make_unique<qvFrameTree>();
        tree.whole->root = std::move(tree.root);
    }
    tree.root = std::make_unique<qvFrameTreeNode>();
    io.pushBlock(tree.root.get());
    return skipWord(io);
}

static int endTree(CommandIO& io, CommandEnabler& object)
{
    if (endBlock(io, object))
        return -1;
    auto& tree = static_cast<qvFrameTree&>(object);
    if (tree.root) {
        const qvRect& area = tree.root->area;
        const auto isSize = [](int from, int to) {
            return std::abs(int64_t(from)) <= largestSize && to > from && int64_t(to) - from <= largestSize;
        };
        const bool isSound = isSize(area.left(), area.right()) && isSize(area.top(), area.bottom());
        tree.root->place(isSound ? area : qvRect(4, 4, 1004, 704), qvFrameTreeNode::Keep);
        if (tree.whole)
            tree.whole->root->place(tree.root->area, qvFrameTreeNode::Keep);
    }
    if (&tree != treeBeingRead.get())
        return 0; // somebody else's
    std::unique_ptr<qvFrameTree> complete = std::move(treeBeingRead);
    if (frameHost())
        frameHost()->takeTree(complete.release());
    return 0;
}

Registry& qvFrameTree::keywordTable()
{
    static Registry& table =
        newKeywordTable({{"Name", readName}, {"TreeType", readType}, {"begin", beginRoot}, {"end", endTree}});
    return table;
}

static qvFrameTreeNode& nodeOf(CommandEnabler& object)
{
    return static_cast<qvFrameTreeNode&>(object);
}

static int readArea(CommandIO& io, CommandEnabler& object)
{
    int edges[4];
    for (int& edge : edges)
        if (io.readInt(edge))
            return -1;
    nodeOf(object).area.set(edges[0], edges[1], edges[2], edges[3]);
    return 0;
}

static int readPanel(CommandIO& io, CommandEnabler& object)
{
    int id;
    const int result = io.readInt(id);
    if (!result)
        nodeOf(object).panelIds.push_back(id);
    return result;
}

static int beginPart(CommandIO& io, CommandEnabler& object)
{
    const Array<CommandEnabler*>& open = io.blockStack();
    if (std::count_if(open.begin(), open.end(),
                      [](CommandEnabler* block) { return dynamic_cast<qvFrameTreeNode*>(block); }) >= deepestNode)
        return -1;
    qvFrameTreeNode& node = nodeOf(object);
    auto& part = node.first ? node.second : node.first;
    part = std::make_unique<qvFrameTreeNode>();
    io.pushBlock(part.get());
    return skipWord(io);
}

static int endNode(CommandIO& io, CommandEnabler& object)
{
    const int result = endBlock(io, object);
    if (!result)
        nodeOf(object).makeSound();
    return result;
}

void qvFrameTreeNode::makeSound()
{
    if (first && !second) {
        const std::unique_ptr<qvFrameTreeNode> only = std::move(first);
        only->area = area;
        *this = std::move(*only);
    }
    if (!first)
        direction = Leaf;
    else if (direction != TopToBottom)
        direction = LeftToRight;
    split = std::clamp(split, 0, largestSize);
}

Registry& qvFrameTreeNode::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"SplitDirection", [](CommandIO& io, CommandEnabler& node) { return io.readInt(nodeOf(node).direction); }},
        {"SplitAmount", [](CommandIO& io, CommandEnabler& node) { return io.readInt(nodeOf(node).split); }},
        {"FrameRect", readArea},
        {"Panel", readPanel},
        {"SelectedPanel", [](CommandIO& io, CommandEnabler& node) { return io.readInt(nodeOf(node).selectedPanel); }},
        {"begin", beginPart},
        {"end", endNode},
    });
    return table;
}
