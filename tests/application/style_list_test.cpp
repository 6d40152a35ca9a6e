// The list behind a bin of swatches: cells, names, selection.
#include "swatches/style_list.h"

#include "scene/node.h"
#include "scene/scene.h"
#include "swatches/style.h"

#include <gtest/gtest.h>

#include <string>

// A preset of a group
class TestStyle : public VolmoStyle
{
public:
    explicit TestStyle(SceneMember* member) : VolmoStyle(member->scene(), GroupMember)
    {
        setMember(member->ref(), nullptr);
    }
    VolmoStyle* copyTo(SceneX* scene, const char* name, CopyMode) override
    {
        return new TestStyle(new Group(scene, name));
    }
};

class StyleListTest : public testing::Test
{
protected:
    VolmoStyle* make(const char* name, SceneX* in = nullptr)
    {
        SceneX* owner = in ? in : &scene;
        SceneMember* member = owner->findMember(name);
        return new TestStyle(member ? member : new Group(owner, name));
    }
    VolmoStyle* add(const char* name, int row, int column) { return list.place(make(name), row, column); }

    // All presets in list order: "a00 b04 c-" for a in the first cell, b in the fifth, and c without one.
    std::string cells() const
    {
        std::string text;
        for (int i = 0; i < list.count(); i++) {
            const VolmoStyle& style = *list.at(i);
            text += (i ? " " : "") + std::string(style.name());
            text += style.binRow() < 0 ? "-" : std::to_string(style.binRow()) + std::to_string(style.binColumn());
        }
        return text;
    }

    SceneX scene{"scene"}, library{"library"};
    StyleList list{5};
};

TEST_F(StyleListTest, PlacesPacksAndMoves)
{
    add("a", 0, 0);
    add("b", 2, 1);
    add("c", 0, 3);
    VolmoStyle* d = add("d", StyleList::NotPlaced, StyleList::NotPlaced);
    EXPECT_EQ(cells(), "a00 b21 c03 d-");
    EXPECT_EQ(list.rowCount(), 3);

    list.packSlots();
    EXPECT_EQ(cells(), "a00 c01 b02 d-");
    EXPECT_EQ(list.rowCount(), 1);

    list.moveBefore(d, list.at(1)); // gets a cell
    EXPECT_EQ(cells(), "a00 d01 c02 b03");
    list.moveBefore(list.at(3), list.at(0));
    EXPECT_EQ(cells(), "b00 a01 d02 c03");

    add("e", StyleList::NextFreeCell, StyleList::NextFreeCell);
    add("f", StyleList::NextFreeCell, StyleList::NextFreeCell);
    EXPECT_EQ(cells(), "b00 a01 d02 c03 e04 f10");
    list.setColumns(2);
    EXPECT_EQ(cells(), "b00 a01 d10 c11 e20 f21");

    add("g", 0, 1); // takes the cell of another one
    EXPECT_EQ(list.cellAt(0, 1), list.at(6));
    EXPECT_EQ(list.at(1)->binRow(), StyleList::NotPlaced);
    VolmoStyle* copy = list.addCopy(list.at(0), true);
    EXPECT_STREQ(copy->name(), "b.1");
    EXPECT_EQ(copy, list.cellAt(3, 0));
}

TEST_F(StyleListTest, KeepsUnplacedOnesOutOfTheGrid)
{
    const struct {
        int columns;
        const char *packed, *moved;
    } cases[] = {
        {1, "a00 b10 c20 d30 x- y-", "d00 a10 b20 c30 x- y-"},
        {3, "a00 b01 c02 d10 x- y-", "d00 a01 b02 c10 x- y-"},
        {5, "a00 b01 c02 d03 x- y-", "d00 a01 b02 c03 x- y-"},
    };
    for (const auto& [columns, packed, moved] : cases) {
        list.deleteAll();
        list.setColumns(columns);
        add("x", -1, -1);
        for (const char* name : {"a", "b", "y", "c", "d"})
            if (*name == 'y')
                add(name, -1, -1);
            else
                add(name, 2 * list.rowCount(), 0); // with gaps
        list.packSlots();
        EXPECT_EQ(cells(), packed);
        list.moveBefore(list.at(3), list.at(0));
        EXPECT_EQ(cells(), moved);
    }
}

TEST_F(StyleListTest, AnotherPresetOfTheSameNameHandsItsMemberOver)
{
    VolmoStyle* gold = add("gold", 0, 2);
    SceneMember* member = scene.findMember("gold");

    // The same member: it stays kept although the preset that came second is deleted.
    EXPECT_EQ(add("gold", StyleList::NextFreeCell, StyleList::NextFreeCell), gold);
    EXPECT_EQ(cells(), "gold02");
    EXPECT_TRUE(member->keep);

    // One from a library, with a cell of its own. The old member may go.
    EXPECT_EQ(list.place(make("gold", &library), 1, 0), gold);
    EXPECT_EQ(cells(), "gold10");
    EXPECT_EQ(gold->scene(), &library);
    EXPECT_TRUE(library.findMember("gold")->keep);
    EXPECT_FALSE(member->keep);

    list.remove(gold);
    EXPECT_FALSE(library.findMember("gold")->keep);
    EXPECT_EQ(list.count(), 0);
}

TEST_F(StyleListTest, Selects)
{
    VolmoStyle* a = add("a", 0, 0);
    VolmoStyle* b = add("b", 0, 1);
    list.select(a, true);
    list.select(b, true);
    EXPECT_EQ(list.firstSelected(), a);
    EXPECT_EQ(b->selection(), VolmoStyle::AddedToSelection);
    list.select(a, true);
    EXPECT_EQ(list.firstSelected(), b);
    EXPECT_EQ(b->selection(), VolmoStyle::Selected);
    list.select(a, true);
    list.select(b, true);
    EXPECT_EQ(list.selectedCount(), 1);
    list.select(b, false);
    EXPECT_EQ(list.firstSelected(), b);
    EXPECT_EQ(list.selectedCount(), 1);
    list.select(nullptr, false);
    EXPECT_EQ(list.selectedCount(), 0);
}
