// The menu control: what a choice reports and shows, by mouse, by keys and by the program.
#include "play.h"
#include "ui/menu.h"

#include <gtest/gtest.h>

namespace
{

struct Dialog : TestDialog {
    std::string note(const qvEvent& event) override { return std::to_string(event.value) + " "; }
    bool onKeyDown(qvEvent& event) override
    {
        heard += "key" + std::to_string(event.keyCode) + " ";
        return false;
    }
};

// 0 "Edge: Round" 1, 1 "Square" 2, 2 separator, 3 "Off" 3 (disabled), 4 "Library" with "Wave" 11 and "Pipe" 12,
// 5 "Last" 4
class Menu : public testing::Test
{
protected:
    Menu()
    {
        menu.addItem("Edge: Round", 1);
        menu.addItem("Square", 2);
        menu.addSeparator();
        menu.addItem("Off", 3);
        menu.setItemEnabledById(3, false);
        qvMenuItems& library = menu.addSubmenu("Library");
        library.addItem("Wave", 11);
        library.addItem("Pipe", 12);
        menu.addItem("Last", 4);
    }
    void expectCaption(const std::string& text)
    {
        menu.redraw();
        play("expect \"" + text + "\" text id:1");
    }

    Dialog dialog;
    qvMenu menu{{10, 10, 145, 26}, &dialog, 1};
};

}

TEST_F(Menu, ReportsAndShowsWhatIsChosen)
{
    expectCaption(" Round"); // without the label
    play("choose id:1 \"Square\"\nexpect \"Edge: Round | Square | Off | Library | Wave | Pipe | Last -> Square\" last "
         "menu");
    EXPECT_EQ(dialog.take(), "2 ");
    expectCaption("Square");
    play("choose id:1 \"Library/Pipe\"");
    EXPECT_EQ(dialog.take(), "12 ");
    EXPECT_EQ(menu.selectedIndex(), 1);
    expectCaption("Pipe");
    play("click id:1\nkey Escape\nclick id:1\nclick active 250 150"); // closed without a choice
    EXPECT_EQ(dialog.take(), "");
    EXPECT_EQ(menu.selectedId(), 12);

    menu.disable();
    play("click id:1"); // else the script would have to close the menu
    EXPECT_EQ(dialog.take(), "");
}

TEST_F(Menu, ChoosesByKeys)
{
    const struct {
        int from;
        const char* keys;
        const char* heard;
        int selected;
    } cases[] = {
        {1, "key Down", "2 ", 2},
        {2, "key Down", "11 ", 11}, // over the separator and the disabled item, into the submenu
        {11, "key Right\nkey Right", "12 4 ", 4},
        {4, "key Down", "", 4},
        {4, "key Up\nkey Left\nkey Up\nkey Up\nkey Up", "12 11 2 1 ", 1},
        {2, "key x\nkey Down", "key120 key1040 ", 2}, // another key gives the keyboard back
    };
    for (const auto& c : cases) {
        menu.selectItemById(c.from);
        menu.focus();
        play(c.keys);
        EXPECT_EQ(dialog.take(), c.heard) << c.from << " " << c.keys;
        EXPECT_EQ(menu.selectedId(), c.selected);
    }
}

TEST_F(Menu, KeepsTheKeyboardAfterAChoiceWhenAsked)
{
    play("choose id:1 \"Square\"\nkey Down");
    EXPECT_EQ(dialog.take(), "2 key1040 ");
    menu.setFocusAfterChoice(true);
    play("choose id:1 \"Square\"\nkey Down");
    EXPECT_EQ(dialog.take(), "2 11 ");
}

// With hundreds of fonts the chosen one isn't far, nor are its neighbours.
TEST_F(Menu, OpensAtTheChosenItem)
{
    for (int i = 100; i < 400; i++)
        menu.addItem(("Font " + std::to_string(i)).c_str(), i);
    qvMenuItems& family = menu.addSubmenu("Family");
    for (int i = 400; i < 500; i++)
        family.addItem(("Style " + std::to_string(i)).c_str(), i);
    menu.selectItemById(300);
    play("click id:1\nexpect \"*Font 299 |  \xE2\x80\xA2 | Font 300 | Font 301*\" text top:\nkey Down\nkey Down\nkey "
         "Enter");
    EXPECT_EQ(dialog.take(), "301 ");
    menu.selectItemById(450);
    play("click id:1\nexpect \"*Font 399 | > Family\" text top:\nkey Down\nkey Right\n"
         "expect \"*Style 449 |  \xE2\x80\xA2 | Style 450 | Style 451*\" text top:\nkey Up\nkey Enter");
    EXPECT_EQ(dialog.take(), "449 ");
}

TEST_F(Menu, HasASecondGroupWithItsOwnChoice)
{
    menu.addItem("Small", 21);
    menu.addItem("Large", 22);
    menu.setSecondGroupStart(6);
    const auto choices = [&] {
        int second;
        const int first = menu.selectedId(&second);
        return std::to_string(first) + " " + std::to_string(second);
    };
    EXPECT_EQ(choices(), "1 21");
    play("choose id:1 \"Large\"\nchoose id:1 \"Square\"");
    EXPECT_EQ(choices(), "2 22");
    EXPECT_EQ(dialog.take(), "1 2 ");
    expectCaption("Square");
    menu.selectItemById(4);
    menu.focus();
    play("key Down"); // the last one of its group
    EXPECT_EQ(choices(), "4 22");
    menu.selectItemById(21);
    EXPECT_EQ(choices(), "4 21");
}

TEST_F(Menu, IsSetByTheProgram)
{
    EXPECT_TRUE(menu.selectItemByText("pipe"));
    EXPECT_EQ(menu.selectedId(), 12);
    EXPECT_FALSE(menu.selectItemByText("none"));
    EXPECT_EQ(menu.selectedId(), 12);
    menu.selectItemById(77);
    EXPECT_EQ(menu.selectedId(), 1);
    for (int index : {-5, 2, 4, 99}) { // nothing that can be chosen
        menu.selectIndex(index);
        EXPECT_EQ(menu.selectedId(), -1) << index;
        menu.setItemTextAt(99, "x");
        menu.setItemChecked(-1, true);
    }
    EXPECT_EQ(menu.idOfText("WAVE"), 11);
    EXPECT_EQ(menu.idOfText("Library"), 0);
    EXPECT_EQ(menu.indexOfText("library"), 4);
    EXPECT_EQ(menu.indexOfText("Wave"), -1);
    EXPECT_EQ(menu.indexOfId(4), 5);
    char text[5];
    menu.setItemTextById(12, "Half pipe");
    EXPECT_TRUE(menu.itemTextById(12, text, sizeof text));
    EXPECT_STREQ(text, "Half");

    menu.setFixedCaption("Bevel", true, true);
    menu.selectIndex(0);
    expectCaption("Bevel");
    menu.selectIndex(1);
    expectCaption("Square");
    menu.setFixedCaption("Bevel");
    expectCaption("Bevel");
    menu.setFixedCaption(nullptr);
    expectCaption("Square");
    EXPECT_EQ(dialog.take(), "");
}

TEST_F(Menu, KeepsMarksOfItsOwnPerItem)
{
    menu.setMultiCheck(true);
    play("choose id:1 \"Square\"\nchoose id:1 \"Last\"\nchoose id:1 \"Square\"");
    EXPECT_FALSE(menu.isItemChecked(1));
    EXPECT_TRUE(menu.isItemChecked(5));
    menu.clearItems();
    expectCaption("");
    EXPECT_EQ(menu.selectedId(), -1);
    for (int id = 1; id < 9; id++)
        menu.addItem("New", id);
    EXPECT_FALSE(menu.isItemChecked(5));
}

TEST_F(Menu, MayBeFilledOrDeletedWhenItOpensOrReports)
{
    static qvMenu* opened;
    opened = &menu;
    menu.setPlainFace();
    menuPopupHook = [] { opened->setItemTextById(2, "Can't Undo"); };
    play("choose id:1 \"Can't Undo\"");
    EXPECT_EQ(dialog.take(), "2 ");
    menuPopupHook = nullptr;

    auto* other = new qvMenu({10, 40, 100, 56}, &dialog, 2);
    other->addItem("Close", 1);
    dialog.command = [&](qvEvent&) { delete std::exchange(other, nullptr); };
    play("choose id:2 \"Close\"");
    EXPECT_FALSE(other);
}

TEST_F(Menu, RefusesAnIdOfZero)
{
    addStep("add", [&] { menu.addItem("Zero", 0); });
    play("answer ok\nadd\nexpect \"*ALERT: 0-based menus aren't allowed. Contact Quorvane Tech Support.*\" last box");
    EXPECT_EQ(menu.itemCount(), 7);
}
