// The field in which 3D text is typed: keys, mouse, undo, and what becomes of each letter's look.
#include "../tools/typed_text.h"
#include "application.h"
#include "play.h"
#include "views/text_edit.h"

namespace
{

struct TextEdit : testing::Test {
    TestApplication application;
    TestDialog dialog{{0, 0, 500, 400}};
    std::unique_ptr<VolmoTextEdit> edit;

    void open(const char* text, int wrapWidth = 450)
    {
        edit.reset();
        SceneX scene;
        auto* block = new TextBlock(&scene, "text");
        const TextAttr sans = textAttr("Liberation Sans", 40, AlignLeft);
        insertText(*block, 0, text, sans);
        edit = std::make_unique<VolmoTextEdit>(qvRect(0, 0, 500, 400), &dialog, 1, wrapWidth, block, sans);
        edit->focus();
        play("key Left\nkey Right"); // shown, and the caret behind the text
        dialog.take();
    }
    std::string text()
    {
        std::string text;
        for (const TextChar& c : edit->textBlock().chars)
            text += c.code == 13 ? '/' : c.code > 255 ? '?' : char(c.code);
        return text;
    }
    std::string sizes()
    {
        std::string sizes;
        for (int i = 0; i < edit->textBlock().charCount(); i++)
            sizes += std::to_string(int(edit->textBlock().attrAt(i)->size / 10));
        return sizes;
    }
    std::string from() // where each letter takes its look from
    {
        std::string from;
        for (const TextChar& c : edit->textBlock().chars)
            from += std::to_string(c.origIndex) + " ";
        return from;
    }
};

}

TEST_F(TextEdit, Keys)
{
    // A star typed at the end shows where the caret or the selection was.
    const struct {
        const char *text, *keys, *after;
    } cases[] = {
        {"", "type ab", "ab*"},
        {"ab", "key Home\nkey Right", "a*b"},
        {"ab", "key Left\nkey Left\nkey Left", "*ab"},
        {"abcd", "key shift+Left\nkey shift+Left", "ab*"},
        {"abcd", "key Home\nkey shift+Right\nkey shift+Right\nkey Left", "*abcd"},
        {"abcd", "key Home\nkey shift+Right\nkey shift+Right\nkey Right", "ab*cd"},
        {"abcd", "key Left\nkey Left\nkey shift+Right\nkey shift+Left\nkey shift+Left", "a*cd"},
        {"abcd", "key shift+Right", "abcd*"},
        {"abcd", "key ctrl+a", "*"},
        {"abcd", "key Left\nkey Backspace", "ab*d"},
        {"abcd", "key Home\nkey Backspace\nkey Delete", "*bcd"},
        {"abcd", "key shift+Home\nkey Delete", "*"},
        {"ab\rcd", "key Up", "ab*/cd"},
        {"ab\rcd", "key Up\nkey Up", "*ab/cd"},
        {"ab\rcd", "key Up\nkey Home\nkey Down", "ab/*cd"},
        {"ab\rcd", "key Up\nkey Down\nkey Down", "ab/cd*"},
        {"ab\rcd", "key shift+Up", "ab*"},
        {"ab\rcd", "key Home", "ab/*cd"},
        {"ab\rcd", "key PageUp\nkey PageUp\nkey End", "ab*/cd"},
        {"ab\rcd", "key PageUp\nkey PageUp\nkey shift+PageDown", "*/cd"},
        {"ab", "key Left\nkey Enter", "a/*b"},
        {"ab", "key Tab\nkey ctrl+o\nkey ctrl+b\nkey ctrl+5", "ab*"},
        {"ab", "type \xD0\x96", "ab?*"},     // the code of this letter is that of the Delete key
        {"ab", "type \xE2\x82\xAC", "ab?*"}, // the keyboard has it as 128
    };
    for (const auto& c : cases) {
        open(c.text);
        play(c.keys);
        play("type *");
        EXPECT_EQ(text(), c.after) << c.text << ": " << c.keys;
        EXPECT_EQ(dialog.take().substr(0, 4), "1:5 ");
    }
    open("ab");
    play("key Escape\nkey ctrl+Enter");
    EXPECT_EQ(dialog.take(), "1:-1234567 1:-1 ");
}

TEST_F(TextEdit, Undo)
{
    const struct {
        const char *text, *keys;
        std::vector<const char*> before; // after each step back
    } cases[] = {
        {"", "type \"ab cd\"", {"ab", ""}},
        {"abc", "key ctrl+a\ntype x", {"abc"}},
        {"abc", "type d\nkey ctrl+a\ntype x", {"abcd", "abc"}},
        {"abc", "key Backspace\nkey Backspace", {"ab", "abc"}},
        {"abc", "hold Backspace\nhold Backspace\nhold Backspace\nlet Backspace", {"abc"}},
        {"abc", "hold Space\nhold Space\nhold Space\nlet Space", {"abc"}},
        // What is typed after undo, also when a click comes between them
        {"", "type hello\nkey ctrl+z\ntype world", {""}},
        {"", "type hello\nkey ctrl+z\nclick id:1 9 30\ntype world", {""}},
        {"", "type \"ab cd\"\nkey ctrl+z\ntype ef", {"ab", ""}},
        {"", "type hello\nkey ctrl+z\nkey ctrl+y\ntype !", {"hello", ""}},
        // What is typed in another place
        {"abc", "click id:1 9 30\ntype xy", {"abc"}},
        {"abc", "type d\nkey Home\ntype xy", {"abcd", "abc"}},
        // The newest five steps
        {"", "type \"a b c d e f g\"", {"a b c d e f", "a b c d e", "a b c d", "a b c", "a b"}},
        // A click is a step of its own, several are one.
        {"abc",
         "type d\nclick id:1 9 30\nclick id:1 40 30\nclick id:1 9 30\nclick id:1 70 30\nclick id:1 9 30",
         {"abcd", "abc"}},
    };
    for (const auto& c : cases) {
        open(c.text);
        play(c.keys);
        const std::string last = text();
        for (const char* before : c.before) {
            play("key ctrl+z");
            EXPECT_EQ(text(), before) << c.keys;
        }
        for (size_t i = 0; i < c.before.size(); i++)
            play("key ctrl+y");
        EXPECT_EQ(text(), last) << c.keys;
        EXPECT_FALSE(edit->redo());
    }
}

TEST_F(TextEdit, Mouse)
{
    // The letters of 40 pixels are about 22 wide; lines are 48 apart.
    const struct {
        const char *text, *script, *after; // typed over
    } cases[] = {
        {"ab cd", "click id:1 30 30", "a*b cd"},
        {"ab cd", "click id:1 400 30", "ab cd*"},
        {"ab cd", "click id:1 30 300", "ab cd*"},
        {"ab\rcd", "click id:1 400 30", "ab*/cd"},
        {"ab\r\rcd", "click id:1 30 80", "ab/*/cd"},
        {"ab cd", "drag id:1 7 30 45 30 3", "* cd"},
        {"ab\rcd", "drag id:1 30 30 400 30 3", "a*cd"}, // the line break, too
        {"ab\r\rcd", "drag id:1 7 30 400 80 3", "*/cd"},
        {"ab cd", "double id:1 30 30", "* cd"},
        {"ab cd ef", "press id:1 80 30\nrelease\nwait 1000\ndouble id:1 80 30", "ab * ef"},
        {"", "double id:1 30 30", "*"},
    };
    for (const auto& c : cases) {
        open(c.text);
        play(c.script);
        play("type *");
        EXPECT_EQ(text(), c.after) << c.text << ": " << c.script;
    }
}

TEST_F(TextEdit, ClipboardKeepsLooks)
{
    open("ab\rcd");
    play("key shift+Left\nkey shift+Left");
    edit->setSize(70);
    // The middle of both paragraphs, pasted in front
    play("clipboard other\nkey PageUp\nkey PageUp\nkey Right\nkey shift+Right\nkey shift+Right\nkey shift+Right\nkey "
         "ctrl+x");
    EXPECT_EQ(text(), "ad");
    EXPECT_EQ(sizes(), "47");
    play("key Home\nkey ctrl+v");
    EXPECT_EQ(text(), "b/cad");
    EXPECT_EQ(sizes(), "44747");

    open("ab");
    play("clipboard \"c\td\u202F\u200Be\u00A0\u00AD\"\nkey ctrl+v\ntype \u00A0f");
    EXPECT_EQ(text(), "abc d e  f");
}

TEST_F(TextEdit, LettersKnowWhereTheyComeFrom)
{
    const struct {
        const char *keys, *from;
    } cases[] = {
        {"type xy", "0 1 2 -102 -102 "},
        {"key Home\ntype x", "-100 0 1 2 "},
        {"key Left\nkey shift+Left\ntype x", "0 -101 2 "},
        {"key Left\nkey Backspace", "0 2 "},
        {"key ctrl+a\nkey ctrl+x\nkey ctrl+v", "-99 -99 -99 "}, // the first one's
    };
    for (const auto& c : cases) {
        open("abc");
        play(c.keys);
        EXPECT_EQ(from(), c.from) << c.keys;
    }
    open("a\rb"); // what begins a line takes after it
    play("key Home\ntype xy");
    EXPECT_EQ(from(), "0 1 -102 -102 2 ");
    open("abc");
    play("key ctrl+a");
    edit->setFontName("Liberation Serif");
    EXPECT_EQ(from(), "0 1 2 ");
    EXPECT_STREQ(edit->textBlock().attrAt(2)->name, "Liberation Serif");
}

TEST_F(TextEdit, AttributesOfTheSelection)
{
    open("abcd");
    play("key shift+Left\nkey shift+Left");
    edit->setSize(70);
    EXPECT_EQ(sizes(), "4477");
    bool same;
    EXPECT_EQ(edit->sizeOfSelection(&same), 70);
    EXPECT_TRUE(same);
    play("key ctrl+a");
    edit->sizeOfSelection(&same);
    EXPECT_FALSE(same);
    edit->setSize(0); // what can be shown
    EXPECT_EQ(edit->sizeOfSelection(), 1);
    play("key ctrl+z");
    EXPECT_EQ(sizes(), "4477");

    // Leading and kerning also reach the character before the caret.
    play("key Home\nkey Right\nkey alt+Right\nkey ctrl+alt+Right");
    EXPECT_EQ(edit->textBlock().attrAt(0)->kerning, 120);
    EXPECT_EQ(edit->textBlock().attrAt(1)->kerning, 0);
    EXPECT_EQ(edit->leadingOfSelection(), -48);
    play("key alt+Down");
    EXPECT_EQ(edit->leadingOfSelection(), 50);
    edit->setLeading(0);
    EXPECT_EQ(edit->leadingOfSelection(), -48);

    // An alignment holds for whole paragraphs.
    open("ab\rcd\ref");
    play("key Up\nkey shift+Up");
    edit->setAlignment(AlignRight);
    const int alignments[] = {2, 2, 2, 2, 2, 2, 0, 0};
    for (int i = 0; i < 8; i++)
        EXPECT_EQ(edit->textBlock().attrAt(i)->alignment, alignments[i]) << i;
    play("key Down\nkey Down\nkey Home\nkey Backspace"); // joined, it goes by the first
    for (int i = 0; i < 7; i++)
        EXPECT_EQ(edit->textBlock().attrAt(i)->alignment, 2) << i;
}
