// The dialog for 3D text, from the command that opens it to the letters that it leaves.
#include "../tools/typed_text.h"
#include "application.h"
#include "document/text_manager.h"
#include "member_text.h"
#include "modeling/extruded_object.h"
#include "panels/text_dialog.h"
#include "play.h"

namespace
{

struct TextDialog : testing::Test {
    TestApplication application;
    SceneX& scene = application.scene();
    VolmoObjectManager& manager = *application.app->objectManager;
    VolmoTextManager& last = *application.app->textManager;

    // All that can be reached from what the user sees
    std::string state()
    {
        scene.clearSelection();
        scene.clearMarks();
        for (int type : {ObjectMember, LightMember, CameraMember, GroupMember, TextBlockMember})
            for (SceneMember* member : scene.members(type))
                member->mark();
        return textOf(scene);
    }
    void edit(TextBlock* block, const std::string& script)
    {
        play([&] { manager.editText(block); }, script);
        EXPECT_EQ(manager.textDialog, nullptr) << script;
    }
    TextBlock& text() { return *scene.textBlockAt(0); }
    std::string sizes()
    {
        std::string sizes;
        for (int i = 0; i < text().charCount(); i++)
            sizes += numberText(text().attrAt(i)->size) + " ";
        return sizes;
    }
};

}

// Ids: 3 font, 4 to 8 alignment, 10 centred, 12 size, 14 leading, 16 spacing, each with its menu behind it; 26 width.
TEST_F(TextDialog, OnlyOkChangesTheScene)
{
    typeText("Old text", textAttr("Liberation Serif", 80), false);
    const std::string before = state();
    const std::string changes = "type \"New text\"\nkey ctrl+a\nclick id:3\nanswer menu=" +
                                std::to_string(VolmoTextManager::findFont("Liberation Sans") + 1) +
                                "\ndrag id:26 200 5 300 5 3\nclick id:12\nkey ctrl+a\ntype 50\nkey Enter\n"
                                "click id:15\nanswer menu=60\nclick id:17\nanswer menu=50\nclick id:6\nclick id:10\n";
    for (const char* cancel : {"click id:2", "key Escape"}) {
        edit(&text(), changes + cancel);
        EXPECT_EQ(state(), before) << cancel;
    }
    const int steps = application.undoSteps();
    edit(&text(), changes + "click id:1");
    EXPECT_EQ(application.undoSteps(), steps + 1);
    const TextAttr& attr = *text().attrAt(0);
    EXPECT_EQ(text().charCount(), 8);
    EXPECT_STREQ(attr.name, "Liberation Sans");
    EXPECT_EQ(attr.size, 50);
    EXPECT_EQ(attr.leading, 60);
    EXPECT_EQ(attr.spacing, 50);
    EXPECT_EQ(attr.alignment, AlignRight);
    EXPECT_EQ(text().maxWidth, 300);
    EXPECT_TRUE(text().centerTextBlock);
    application.app->sceneManager->undo();
    EXPECT_EQ(state(), before);
}

TEST_F(TextDialog, Numbers)
{
    typeText("ab", textAttr("Liberation Sans", 80), false);
    // The text is selected at first.
    const struct {
        const char *script, *sizes;
        double leading;
    } cases[] = {
        {"", "80 80 ", -96},
        {"key Right\nkey shift+Left\nclick id:13\nanswer menu=200\nkey ctrl+a", "80 200 ", -240},
        {"click id:12\nkey Enter", "80 200 ", -240}, // both sizes, shown by an empty field
        {"click id:12\ntype 0\nkey Escape", "80 200 ", -240},
        {"click id:12\ntype 0\nkey Enter", "1 1 ", -1.2}, // what can be seen
        {"click id:12\nkey ctrl+a\ntype 100\nclick id:27", "100 100 ", -120},
        {"click id:12\nhold Enter\nhold Enter\nlet Enter", "100 100 ", -120}, // types nothing in the text
        {"click id:14\nkey Enter", "100 100 ", 120},                          // the computed one stays
        {"click id:15\nanswer menu=Auto", "100 100 ", -120},
        {"click id:14\nkey ctrl+a\ntype 70", "100 100 ", 70}, // OK takes what is being typed
    };
    for (const auto& c : cases) {
        edit(&text(), std::string(c.script) + "\nclick id:1");
        EXPECT_EQ(sizes(), c.sizes) << c.script;
        EXPECT_NEAR(text().attrAt(1)->leadingForDisplay(), c.leading, 1e-9) << c.script;
    }
}

// However the user gets from one number to the next: each is taken, and the keyboard stays in the field he has reached.
TEST_F(TextDialog, NumbersOneAfterTheOther)
{
    typeText("ab", textAttr("Liberation Sans", 80), false);
    const struct {
        const char* next; // from "Size" to "Leading" and on to "Spacing"
        const char* after;
    } cases[] = {
        {"click id:14\ntype 99\nclick id:16\ntype 7\nkey Enter", "50 99 7 ab"},
        {"key Tab\ntype 99\nkey Tab\ntype 7\nkey Tab", "50 99 7 ab"},
        {"key Tab\ntype 99\nkey shift+Tab\ntype 60\nkey Tab", "60 99 0 ab"},
        {"key Tab\nkey Tab\ntype 7\nkey Enter\ntype c", "50 -60 7 c"}, // Enter leads back to the selected text
        {"click id:10014 5 2\ntype c", "50 61 0 c"},                   // an arrow does
        {"key Tab\ntype 99\nclick id:17\nanswer menu=200\ntype c", "50 99 200 c"}, // and a menu
        {"key Tab\ntype 99\nclick id:6\ntype c", "50 99 0 c"},
    };
    for (const auto& c : cases) {
        edit(&text(), std::string("click id:12\ntype 50\n") + c.next + "\nclick id:1");
        const TextAttr& attr = *text().attrAt(0);
        std::string after =
            numberText(attr.size) + " " + numberText(attr.leadingForDisplay()) + " " + numberText(attr.spacing) + " ";
        for (const TextChar& character : text().chars)
            after += char(character.code);
        EXPECT_EQ(after, c.after) << c.next;
        application.app->sceneManager->undo();
    }
}

TEST_F(TextDialog, LettersKeepTheirLook)
{
    typeText("abc", textAttr("Liberation Serif", 80), false);
    const auto depths = [&] {
        std::string depths;
        for (int i = 0; i < scene.objectCount(); i++)
            depths += numberText(scene.objectAt<ObjectX>(i)->style()->depth()) + " ";
        return depths;
    };
    for (int i = 0; i < 3; i++)
        scene.objectAt<ObjectX>(i)->style()->setDepth(10 * i + 5);
    const std::string sans = std::to_string(VolmoTextManager::findFont("Liberation Sans") + 1);
    edit(&text(), "click id:3\nanswer menu=" + sans + "\nclick id:1");
    EXPECT_EQ(depths(), "5 15 25 ");
    edit(&text(), "key Right\ntype d\nkey Home\nkey Delete\nclick id:1"); // "bcd": like its neighbour
    EXPECT_EQ(depths(), "15 25 25 ");
}

TEST_F(TextDialog, NewText)
{
    const std::string before = state();
    edit(nullptr, "type x\nclick id:2");
    edit(nullptr, "click id:1"); // nothing to show
    EXPECT_EQ(state(), before);
    EXPECT_EQ(application.undoSteps(), 0);

    last.lastFontUsed = "Liberation Sans";
    edit(nullptr, "type \"A b\"\nclick id:10\nkey ctrl+Enter");
    EXPECT_EQ(scene.objectCount(), 2);
    EXPECT_EQ(scene.selectionCount(), 2);
    scene.select(scene.objectAt(0));
    edit(&text(), "key ctrl+Enter"); // without a change
    EXPECT_EQ(scene.selectionCount(), 2);
    EXPECT_STREQ(text().attrAt(0)->name, "Liberation Sans");
    EXPECT_EQ(text().attrAt(0)->alignment, AlignCenter);
    edit(nullptr, "type c\nkey ctrl+Enter");
    EXPECT_TRUE(scene.textBlockAt(1)->centerTextBlock) << "as the one before";
}

// A word that is wider than the lines stands out on both sides. The field shows where the caret is.
TEST_F(TextDialog, LongWordsCanBeReached)
{
    const std::string word(30, 'm');
    edit(nullptr, "type " + word + "\nkey Home\nclick id:27 3 50\ntype *\nclick id:1");
    EXPECT_EQ(text().chars[0].code, '*');
}

TEST_F(TextDialog, OpensWhereItWasClosed)
{
    last.dialogX = 60, last.dialogY = 70, last.dialogWidth = 640, last.dialogHeight = 330;
    for (int i = 0; i < 3; i++) {
        edit(nullptr, "click id:2");
        EXPECT_EQ(last.dialogX, 60);
        EXPECT_EQ(last.dialogY, 70);
        EXPECT_EQ(last.dialogWidth, 640);
        EXPECT_EQ(last.dialogHeight, 330);
    }
    last.dialogX = -5000, last.dialogWidth = -1, last.dialogHeight = 1000000;
    edit(nullptr, "click id:2");
    EXPECT_EQ(last.dialogX, 0);
}

// Also when these were deleted first. Each letter's depth tells its line.
TEST_F(TextDialog, NewWordsLookLikeThoseInTheirPlace)
{
    typeText("One\r Two", textAttr("Liberation Sans", 80), false);
    const auto style = [&](int i) { return scene.objectAt<ObjectX>(i)->style(); };
    for (int i = 0; i < 6; i++)
        style(i)->setDepth(i < 3 ? 1 : 2);
    const std::pair<std::string, const char*> cases[] = {{"key shift+End\nkey Delete", "11222"},
                                                         {"key Down\nkey Home\nkey shift+End\nkey Delete", "11122"},
                                                         {"key Down\nkey Home", "11122222"}};
    for (const auto& [keys, depths] : cases) {
        edit(&text(), "key Left\n" + keys + "\ntype ab\nclick id:1");
        std::string after;
        for (int i = 0; i < scene.objectCount(); i++)
            after += numberText(style(i)->depth());
        EXPECT_EQ(after, depths) << keys;
        application.app->sceneManager->undo();
    }
}

// The user logs out, or the display is lost.
TEST_F(TextDialog, AnEndFromOutsideKeepsWhatWasTyped)
{
    addStep("quit", [] { PostQuitMessage(0); });
    edit(nullptr, "type ab\nquit");
    ASSERT_EQ(scene.objectCount(), 2);
    scene.objectAt(1)->transform().setRotation({0, 30, 0});
    application.finishMove();
    edit(&text(), "key End\ntype c\nquit"); // without the question about the turned letter
    EXPECT_EQ(scene.objectCount(), 3);
    edit(&text(), "key ctrl+a\ntype \" \"\nquit"); // the new words were still to come
    EXPECT_EQ(scene.objectCount(), 3);
    std::strcpy(text().attrAt(0)->name, "Gone Bold");
    edit(&text(), "answer ok\nquit"); // nobody has chosen another font
    EXPECT_STREQ(text().attrAt(0)->name, "Gone Bold");
}

TEST_F(TextDialog, AsksAndTells)
{
    typeText("ab", textAttr("Liberation Sans", 80), false);
    const auto place = [&](int i) -> Transform& { return scene.objectAt(i)->transform(); };
    const std::function<void()> changes[] = {
        [&] {
            place(1).setRotation({0, 30, 0});
        },
        [&] {
            place(0).setRotation({0, 30, 0}), place(1).setRotation({0, 30, 0});
        }, // each in its place
        [&] { place(1).setTranslation(place(1).translation() + Vec3(0, 20, 0)); },
    };
    for (const auto& change : changes) {
        change();
        application.finishMove();
        const std::string before = state();
        const int steps = application.undoSteps();
        edit(&text(), "type x\nclick id:1\nanswer \"Cancel Edits\"\nexpect \"*may reset the orientation of some "
                      "characters*\" last box\nclick id:2");
        edit(&text(), "type x\nkey ctrl+z\nclick id:1"); // nothing has changed
        EXPECT_EQ(state(), before);
        EXPECT_EQ(application.undoSteps(), steps);
        edit(&text(), "key End\ntype c\nclick id:1\nanswer \"Keep Edits\"");
        EXPECT_TRUE(manager.lettersShareTheirPlace(text()));
        for (int i = 0; i < text().charCount(); i++)
            place(i).setMatrix(place(i).matrix() * Matrix4().setEulerRotation(0, 70, 0)); // as a whole
        application.finishMove();
        edit(&text(), "key End\nkey Backspace\nclick id:1");
        EXPECT_EQ(text().charCount(), 2);
    }

    std::strcpy(text().attrAt(0)->name, "Gone Bold");
    edit(&text(), "answer ok\nexpect \"*This text uses fonts*Missing fonts: Gone Bold*\" last box\nclick id:2");
    EXPECT_STREQ(text().attrAt(0)->name, "Gone Bold");
    edit(&text(), "answer ok\nclick id:1");
    EXPECT_STREQ(text().attrAt(0)->name, TextAttr().name);
}
