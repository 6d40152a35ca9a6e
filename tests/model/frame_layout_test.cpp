// The rules for the places of docked frames. They work without windows: leaves list their panels by number.
#include "member_text.h"
#include "ui/frame.h"
#include "ui/frame_host.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>

namespace
{

using Node = qvFrameTreeNode;

std::vector<Node*> leaves(const qvFrameTree& tree)
{
    std::vector<Node*> all;
    tree.forEachLeaf([&](Node& leaf) { all.push_back(&leaf); });
    return all;
}

// "1: 0 0 50 80, 2: …" with the number of each leaf's first panel
std::string places(const qvFrameTree& tree)
{
    std::string text;
    for (const Node* leaf : leaves(tree)) {
        const qvRect& r = leaf->area;
        text += (text.empty() ? "" : ", ") + std::to_string(leaf->panelIds.empty() ? -1 : leaf->panelIds[0]) + ": " +
                std::to_string(r.left()) + " " + std::to_string(r.top()) + " " + std::to_string(r.right()) + " " +
                std::to_string(r.bottom());
    }
    return text;
}

// Layouts as "((1 | 2) / 3)": parts side by side or one above the other, each half of the room; 0 has no panel
std::unique_ptr<qvFrameTree> layoutOf(const char* text, const qvRect& area)
{
    const std::function<std::unique_ptr<Node>()> part = [&] {
        auto node = std::make_unique<Node>();
        while (*text == ' ')
            text++;
        if (*text != '(') {
            if (const int id = int(strtol(text, const_cast<char**>(&text), 10)))
                node->panelIds.push_back(id);
            return node;
        }
        text++;
        node->first = part();
        while (*text == ' ')
            text++;
        node->direction = *text++ == '|' ? Node::LeftToRight : Node::TopToBottom;
        node->second = part();
        text++; // the bracket
        return node;
    };
    auto tree = std::make_unique<qvFrameTree>();
    tree->root = part();
    const std::function<void(Node&)> halve = [&](Node& node) {
        if (node.direction == Node::Leaf)
            return;
        node.split = (node.end(node.direction) - node.start(node.direction)) / 2;
        node.place(node.area, Node::Keep);
        halve(*node.first);
        halve(*node.second);
    };
    tree->root->area = area;
    halve(*tree->root);
    return tree;
}

// The parts of each node fill it exactly; frames have their smallest size as long as there is room.
void expectSound(const qvFrameTree& tree, const std::string& step)
{
    const std::function<void(const Node&)> check = [&](const Node& node) {
        const qvRect& area = node.area;
        if (node.direction == Node::Leaf) {
            const qvRect& all = tree.root->area;
            EXPECT_TRUE(area.width() >= 50 || all.width() < tree.root->smallest(Node::LeftToRight)) << step;
            EXPECT_TRUE(area.height() >= 25 || all.height() < tree.root->smallest(Node::TopToBottom)) << step;
            return;
        }
        qvRect before = area, behind = area;
        if (node.direction == Node::LeftToRight)
            before.setRight(node.rail()), behind.setLeft(node.rail());
        else
            before.setBottom(node.rail()), behind.setTop(node.rail());
        EXPECT_GE(node.split, 0) << step;
        EXPECT_LE(node.rail(), node.end(node.direction)) << step;
        EXPECT_TRUE(node.first->area == before && node.second->area == behind) << step;
        check(*node.first);
        check(*node.second);
    };
    check(*tree.root);
}

}

TEST(FrameLayout, StaysSoundWhateverTheUserDoes)
{
    std::mt19937 random(7);
    const auto upTo = [&](int n) { return int(random() % unsigned(n + 1)); };
    for (int run = 0; run < 60; run++) {
        auto tree = std::make_unique<qvFrameTree>();
        tree->initDetached(1, {4, 4, 1000, 700});
        for (int id = 1; id < 150 && !testing::Test::HasFailure(); id++) {
            const std::vector<Node*> all = leaves(*tree);
            Node& leaf = *all[size_t(upTo(int(all.size()) - 1))];
            const qvRect root = tree->rootRect();
            std::string step = "run " + std::to_string(run) + ", step " + std::to_string(id) + ": ";
            switch (upTo(6)) {
            case 0:
            case 1: {
                step += "dock";
                const DockSide side = DockSide(int(DockSide::Left) + upTo(3));
                tree->insert(upTo(3) ? leaf : *tree->root, side, upTo(10) / 20.0).panelIds.push_back(id);
                break;
            }
            case 2:
                step += "close";
                leaf.panelIds.clear();
                tree->removeEmptyLeaves();
                break;
            case 3:
                step += "size";
                tree->layout({4, 4, 4 + upTo(1500), 4 + upTo(1000)});
                break;
            case 4: {
                step += "text";
                auto copy = std::make_unique<qvFrameTree>();
                EXPECT_EQ(readInto(*copy, textOf(*tree) + "end qvFrameTree"), "");
                EXPECT_EQ(places(*copy), places(*tree));
                tree = std::move(copy);
                break;
            }
            default: {
                step += "drag";
                const qvRect& area = leaf.area;
                tree->grabRails({upTo(1) ? area.right() : area.centerX(), upTo(1) ? area.bottom() : area.centerY()},
                                upTo(1));
                for (int moves = upTo(3); moves >= 0; moves--)
                    tree->dragRails({root.left() + upTo(1600) - 200, root.top() + upTo(1200) - 200});
            }
            }
            expectSound(*tree, step);
        }
    }
}

TEST(FrameLayout, GetsItsShapeBackAfterTheWindowWasSmall)
{
    const auto tree = layoutOf("((1 | 2) / ((3 | 4) | 5))", {4, 4, 1000, 700});
    const std::string before = places(*tree);
    for (int size = 996; size >= 1; size--) // the edge of the window is dragged
        tree->layout({4, 4, 4 + size, 4 + std::min(size, 696)});
    for (int size = 1; size <= 996; size++)
        tree->layout({4, 4, 4 + size, 4 + std::min(size, 696)});
    EXPECT_EQ(places(*tree), before);
}

TEST(FrameLayout, MovesRails)
{
    const qvRect area(0, 0, 800, 400);
    const struct {
        const char* layout;
        qvPoint from;
        bool asLine;
        std::vector<qvPoint> to;
        const char* after;
    } cases[] = {
        {"(1 | 2)", {400, 50}, false, {{100, 0}}, "1: 0 0 100 400, 2: 100 0 800 400"},
        {"(1 | 2)", {400, 50}, false, {{-90, 0}}, "1: 0 0 50 400, 2: 50 0 800 400"},
        {"(1 / 2)", {9, 200}, false, {{0, 999}}, "1: 0 0 800 375, 2: 0 375 800 400"},
        {"(1 | 2)", {399, 50}, false, {{100, 0}}, "1: 0 0 400 400, 2: 400 0 800 400"}, // beside the rail
        {"(1 | 2)", {400, 50}, false, {{90, 0}, {700, 0}, {400, 0}}, "1: 0 0 400 400, 2: 400 0 800 400"},
        // Rails in the way are pushed on, whichever way the tree is built, and stay there.
        {"((1 | 2) | (3 | 4))",
         {200, 9},
         false,
         {{999, 0}, {300, 0}},
         "1: 0 0 300 400, 2: 300 0 700 400, 3: 700 0 750 400, 4: 750 0 800 400"},
        {"((1 | 2) | (3 | 4))",
         {600, 9},
         false,
         {{0, 0}},
         "1: 0 0 50 400, 2: 50 0 100 400, 3: 100 0 150 400, 4: 150 0 800 400"},
        {"(1 | (2 | 3))", {400, 9}, false, {{650, 0}}, "1: 0 0 650 400, 2: 650 0 700 400, 3: 700 0 800 400"},
        // A line moves what lies on its far side along, and pushes nothing.
        {"(1 | (2 | 3))", {400, 9}, true, {{450, 0}}, "1: 0 0 450 400, 2: 450 0 650 400, 3: 650 0 800 400"},
        {"(1 | (2 | 3))", {400, 9}, true, {{790, 0}}, "1: 0 0 550 400, 2: 550 0 750 400, 3: 750 0 800 400"},
        {"((1 | 2) | 3)", {400, 9}, true, {{100, 0}}, "1: 0 0 200 400, 2: 200 0 250 400, 3: 250 0 800 400"},
        // Where four frames meet, both directions move; beside it only one part of the line does.
        {"((1 | 2) / (3 | 4))",
         {400, 200},
         false,
         {{300, 100}},
         "1: 0 0 300 100, 2: 300 0 800 100, 3: 0 100 300 400, 4: 300 100 800 400"},
        {"((1 | 2) / (3 | 4))",
         {400, 200},
         true,
         {{300, 100}},
         "1: 0 0 300 100, 2: 300 0 800 100, 3: 0 100 300 400, 4: 300 100 800 400"},
        {"((1 | 2) / (3 | 4))",
         {400, 100},
         true,
         {{300, 100}},
         "1: 0 0 300 200, 2: 300 0 800 200, 3: 0 200 400 400, 4: 400 200 800 400"},
    };
    for (const auto& c : cases)
        for (const int steps : {1, 300}) { // a fast and a slow hand
            const auto tree = layoutOf(c.layout, area);
            tree->grabRails(c.from, c.asLine);
            qvPoint at = c.from;
            for (const qvPoint& to : c.to) {
                for (int i = 1; i <= steps; i++)
                    tree->dragRails({at.x() + (to.x() - at.x()) * i / steps, at.y() + (to.y() - at.y()) * i / steps});
                at = to;
            }
            EXPECT_EQ(places(*tree), c.after) << c.layout << " " << steps;
        }
}

TEST(FrameLayout, GivesTheRoomOfAClosedFrameToItsNeighbour)
{
    const auto tree = layoutOf("(1 | ((2 | 3) / 4))", {0, 0, 800, 400});
    leaves(*tree)[0]->panelIds.clear();
    tree->removeEmptyLeaves(); // the rail between 2 and 3 stays where it was
    EXPECT_EQ(places(*tree), "2: 0 0 600 200, 3: 600 0 800 200, 4: 0 200 800 400");
    for (Node* leaf : leaves(*tree))
        leaf->panelIds.clear();
    tree->removeEmptyLeaves();
    EXPECT_EQ(places(*tree), "-1: 0 0 800 400");
}

TEST(FrameLayout, FindsThePlaceOfAPanelThatComesBack)
{
    const struct {
        const char* layout;
        qvRect wanted;
        const char* place; // panel of the leaf or "all", side, share in percent
    } cases[] = {
        {"(1 | 2)", {}, "1 Tab 50"},
        {"(1 | 2)", {400, 0, 790, 400}, "2 Tab 50"},
        {"(1 | 2)", {0, 0, 800, 110}, "all Top 31"},
        {"(1 | 2)", {0, 290, 800, 400}, "all Bottom 31"},
        {"((1 | 2) / 3)", {0, 0, 100, 400}, "all Left 26"},
        {"((1 | 2) / 3)", {650, 0, 800, 395}, "all Right 26"},
        {"(1 | 2)", {200, 0, 350, 400}, "1 Right 50"}, // it was a column in the middle
        {"(1 | 2)", {420, 0, 500, 150}, "2 Left 50"},  // 206 of 400
        {"(1 / 2)", {300, 180, 500, 230}, "2 Top 50"}, // it has more of the area
        {"(1 / 2)", {600, 205, 800, 300}, "2 Right 25"},
        {"0", {0, 0, 100, 100}, "empty Tab 50"},
    };
    const char* const sides[] = {"None", "Tab", "Left", "Right", "Top", "Bottom"};
    for (const auto& c : cases) {
        const auto tree = layoutOf(c.layout, {0, 0, 800, 400});
        const auto place = tree->findPlace(c.wanted, 200, 100);
        const std::string node = place.node->isEmpty()                 ? "empty "
                                 : place.node->direction == Node::Leaf ? std::to_string(place.node->panelIds[0]) + " "
                                                                       : "all ";
        EXPECT_EQ(node + sides[int(place.side)] + " " + std::to_string(int(place.share * 100)), c.place)
            << c.layout << " " << c.wanted.left() << " " << c.wanted.top();
    }
}

// The panels of the set-up window, without sizes of their own: each closed and opened again
TEST(FrameLayout, PanelsComeBackToTheirPlaces)
{
    const auto leafOf = [](const qvFrameTree& tree, int panel) -> Node& {
        for (Node* leaf : leaves(tree))
            if (std::ranges::count(leaf->panelIds, panel))
                return *leaf;
        throw std::runtime_error("closed");
    };
    const auto layout = [] {
        auto tree = layoutOf("((1 / (12 | (7 / 8))) | (4 / 6))", {4, 4, 1236, 881});
        Node& left = *tree->root->first;
        tree->root->split = 886;
        left.split = 574;
        left.second->split = 330;
        left.second->second->split = 134;
        tree->root->second->split = 544;
        tree->root->place(tree->root->area, Node::Keep);
        return tree;
    };
    const auto tree = layout();
    for (const auto& [panel, others] : {std::pair(8, std::vector{5, 11, 10}), {4, {0}}, {6, {9}}})
        for (int other : others)
            leafOf(*tree, panel).panelIds.push_back(other);
    for (int panel : {0, 1, 4, 5, 6, 7, 8, 9, 10, 11, 12}) {
        const auto opened = tree->copy();
        Node& leaf = leafOf(*opened, panel);
        const qvRect before = leaf.area;
        std::erase(leaf.panelIds, panel);
        opened->removeEmptyLeaves();
        const auto place = opened->findPlace(before, 0, 0);
        Node& now = place.side == DockSide::Tab ? *place.node : opened->insert(*place.node, place.side, place.share);
        now.panelIds.push_back(panel);
        for (const auto& [edge, old] : {std::pair(now.area.left(), before.left()),
                                        {now.area.top(), before.top()},
                                        {now.area.right(), before.right()},
                                        {now.area.bottom(), before.bottom()}})
            EXPECT_NEAR(edge, old, 1) << panel;
        EXPECT_EQ(leaves(*opened).size(), leaves(*tree).size()) << panel;
    }
}

// ---- Text

namespace
{

// As the application: its blocks hold trees.
struct Reader : CommandEnabler, FrameHost {
    Reader() { setFrameHost(this); }
    ~Reader() override { setFrameHost(nullptr); }

    int write(CommandIO&) override { return 0; }
    Registry& keywordTable() override
    {
        static Registry& table =
            newKeywordTable({{"begin", [](CommandIO& io, CommandEnabler&) { return qvFrameTree::beginBlock(io); }}});
        return table;
    }
    const char* className() const override { return "Reader"; }

    void takeTree(qvFrameTree* read) override { tree.reset(read); }

    std::unique_ptr<qvFrameTree> tree;
};

std::string nested(int levels)
{
    std::string text;
    for (int i = 0; i < levels; i++)
        text += "begin qvFrameTreeNode\n";
    for (int i = 0; i < levels; i++)
        text += "end qvFrameTreeNode\n";
    return text;
}

}

TEST(FrameText, HoldsALayout)
{
    const auto tree = layoutOf("(1 | 4)", {4, 4, 796, 556});
    tree->name = "My \"best\" one";
    tree->type = qvFrameTree::User;
    leaves(*tree)[1]->panelIds.push_back(6);
    leaves(*tree)[1]->selectedPanel = 1;
    const std::string text = textOf(*tree);
    EXPECT_EQ(text,
              "Name \"My \\\"best\\\" one\"\nTreeType \"User\"\n"
              "begin qvFrameTreeNode\nSplitDirection 1\nFrameRect 4 4 796 556\nSplitAmount 396\n"
              "begin qvFrameTreeNode\nSplitDirection 0\nFrameRect 4 4 400 556\nSplitAmount 0\nPanel 1\n"
              "SelectedPanel 0\nend qvFrameTreeNode\n"
              "begin qvFrameTreeNode\nSplitDirection 0\nFrameRect 400 4 796 556\nSplitAmount 0\nPanel 4\nPanel 6\n"
              "SelectedPanel 1\nend qvFrameTreeNode\nend qvFrameTreeNode\n");
    Reader reader;
    EXPECT_EQ(readInto(reader, "begin qvFrameTree\n" + text + "end qvFrameTree"), "");
    ASSERT_TRUE(reader.tree);
    EXPECT_EQ(reader.tree->name, tree->name);
    EXPECT_EQ(reader.tree->type, qvFrameTree::User);
    EXPECT_EQ(textOf(*reader.tree), text);
}

TEST(FrameText, IsNeverTrusted)
{
    const std::string leaf = "begin qvFrameTreeNode\nFrameRect 0 0 9 9\nPanel 1\nend qvFrameTreeNode\n";
    const struct {
        const char* what;
        std::string root, places; // no places: refused
    } cases[] = {
        {"a split without parts", "SplitDirection 1\nFrameRect 4 4 104 104\nPanel 7\n", "7: 4 4 104 104"},
        {"one part", "SplitDirection 2\nFrameRect 4 4 104 104\n" + leaf, "1: 4 4 104 104"},
        {"direction 7", "SplitDirection 7\nSplitAmount 60\nFrameRect 4 4 204 104\n" + leaf + leaf,
         "1: 4 4 64 104, 1: 64 4 204 104"},
        {"a split outside", "SplitDirection 1\nSplitAmount -2147483648\nFrameRect 4 4 204 104\n" + leaf + leaf,
         "1: 4 4 54 104, 1: 54 4 204 104"},
        {"no area", "FrameRect 0 0 0 0\nPanel 1\n", "1: 4 4 1004 704"},
        {"a huge area", "FrameRect -2147483648 0 2147483647 100\nPanel 1\n", "1: 4 4 1004 704"},
        {"a far area", "FrameRect 2147483000 0 2147483600 100\nPanel 1\n", "1: 4 4 1004 704"},
        {"64 levels", nested(63), "-1: 4 4 1004 704"},
        {"65 levels", nested(64), ""},
        {"another end", "end Something\n", ""},
    };
    for (const auto& c : cases) {
        Reader reader;
        const std::string message = readInto(reader, "begin qvFrameTree\nbegin qvFrameTreeNode\n" + c.root +
                                                         "end qvFrameTreeNode\nend qvFrameTree");
        EXPECT_EQ(message.empty(), !c.places.empty()) << c.what << ": " << message;
        EXPECT_EQ(reader.tree ? places(*reader.tree) : "", c.places) << c.what;
    }
}
