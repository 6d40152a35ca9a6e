// The layout of the frame window: a tree that divides its area in two, again and again.
//
// In the window each leaf has a frame with the panels that it shows. Without frames the same tree is a workspace, a
// layout that is kept: its leaves list the panels by number. All rules work on rectangles alone, and a leaf that has a
// frame moves it along. So they hold for both, and one function, qvFrameTreeNode::place, has the last word on every
// place: all parts keep their smallest size as long as there is room.
#pragma once

#include "core/command_io.h"
#include "ui/geometry.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class qvFrame;
class qvFrameHolderWindow;
class qvPanel;

// A side of a frame or of the whole layout to which a panel can go; or into the frame, as a tab.
enum class DockSide { None, Tab, Left, Right, Top, Bottom };

class qvFrameTreeNode : public CommandEnabler
{
public:
    // The direction in which two parts follow one another. The line between them is their rail.
    enum Direction { Leaf, LeftToRight, TopToBottom };
    // Where the rails go when a node gets another area.
    enum RailRule {
        Keep, // the first part keeps its size
        Stay, // the rail stays where it is on the screen
        Scale // both parts grow alike
    };

    qvFrameTreeNode();
    qvFrameTreeNode(const qvFrameTreeNode& source); // without frames
    ~qvFrameTreeNode() override;
    qvFrameTreeNode& operator=(qvFrameTreeNode&& source);

    int direction = Leaf;
    qvRect area;
    int split = 0; // from the area's first edge to the rail
    std::unique_ptr<qvFrameTreeNode> first, second;

    // ---- Leaves
    std::unique_ptr<qvFrame> frame;
    std::vector<int> panelIds; // without a frame: the tabs in their order, and which one is shown
    int selectedPanel = 0;
    bool isEmpty() const;          // a leaf that shows no panel
    bool holdsPanel(int id) const; // also below it

    // ---- Places along a direction
    int start(int direction) const { return direction == LeftToRight ? area.left() : area.top(); }
    int end(int direction) const { return direction == LeftToRight ? area.right() : area.bottom(); }
    int rail() const { return start(direction) + split; }
    void setRail(int place) { split = place - start(direction); }
    int smallest(int direction) const; // the size at which no frame is too small

    void place(const qvRect& newArea, RailRule rule); // with all below it
    // The rail goes to where that of another layout is; or, where that leaves too little room, to the same part of the
    // area. What lies below grows and shrinks with it.
    void followRail(const qvFrameTreeNode& other);

    // ---- Text
    void makeSound(); // whatever was read, this is now a leaf or has two parts
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "qvFrameTreeNode"; }

private:
    // What Scale starts from: the node's size and split when they were last set on purpose. So a window that grows and
    // shrinks in many small steps loses nothing.
    int m_baseSize = 0, m_baseSplit = 0;
};

class qvFrameTree : public CommandEnabler
{
public:
    enum Type { Current, System, User, Button };

    std::string name; // at most 255 characters
    int type = Current;
    std::unique_ptr<qvFrameTreeNode> root; // null in an empty tree
    // The same layout with the panels that have been closed, without frames; null when there are none, or when one
    // has been docked since. It grows and shrinks along. Its rails follow when another panel is closed or opened.
    std::unique_ptr<qvFrameTree> whole;

    std::unique_ptr<qvFrameTree> copy(const char* name = "", int type = Current) const; // without frames
    void initDetached(int panelCount, const qvRect& area); // one leaf with the panels 0 to panelCount - 1
    void clear();                                          // deletes the frames; they hand back their panels

    qvRect rootRect() const { return root ? root->area : qvRect(0, 0, 1, 1); }
    void layout(qvRect area);                                                   // at least 1 pixel wide and high
    void forEachLeaf(const std::function<void(qvFrameTreeNode&)>& visit) const; // first parts first

    // ---- Structure
    // Makes room on a side of a node, a share of it from 0 to 1, and answers the new leaf there.
    qvFrameTreeNode& insert(qvFrameTreeNode& node, DockSide side, double share);
    void removeEmptyLeaves(); // their neighbours take the room; an empty root stays

    // ---- Panels
    void buildFrames(qvFrameHolderWindow& holder); // for the leaves that have none, with their panels
    bool findPanel(const qvPanel* panel, bool* isSelected = nullptr) const;
    void selectPanel(const qvPanel* panel);
    void removePanel(const qvPanel* panel);
    // A closed panel comes back to where it was, and so do all frames around it. False: `whole` doesn't know it.
    bool reopenPanel(qvPanel& panel, qvFrameHolderWindow& holder);

    struct DockPlace {
        qvFrameTreeNode* node;
        DockSide side = DockSide::Tab;
        double share = 0.5;
    };
    // The place whose area agrees best with the wanted one, for a panel with this content. The tree isn't empty.
    DockPlace findPlace(const qvRect& wanted, int contentWidth, int contentHeight) const;
    // The share of a size that a panel gets: what its content and what is around it need, but no more than half, or
    // than it had. That it also gets without a size of its own.
    static double shareFor(int content, int around, int size, double had = 0.5);
    static constexpr int heightAroundContent = 24; // the tab and the borders

    // ---- Rails
    // Takes hold of the rails that pass through a point. Each moves alone, and pushes others on when frames become too
    // small; or all that meet there move as one line (`asLine`), no further than their neighbours allow.
    void grabRails(const qvPoint& p, bool asLine);
    void dragRails(qvPoint to);
    void followRails(const qvFrameTree& now); // to where they are in the window, which has some of the panels here

    // ---- Text
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "qvFrameTree"; }
    // The handler of "begin" for classes whose text holds trees. Each complete tree goes to the FrameHost.
    static int beginBlock(CommandIO& io);

private:
    using Path = std::vector<qvFrameTreeNode*>; // from the root down to a node

    void collectRails(Path& path, const qvPoint& p, int tolerance);

    std::vector<Path> m_grabbed; // to the nodes whose rails are held, the lower ones first
    bool m_asLine = false;
};
