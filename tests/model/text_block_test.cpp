// Text blocks: runs of attributes through every edit, bounds, names and groups.
#include "extruded_scene.h"
#include "modeling/app_links.h"

#include <gtest/gtest.h>

#include <sstream>

// A text in runs: "ab:36 cd:50" is "ab" in size 36 and "cd" in size 50; '|' stands for a carriage return, '_' for a
// blank.
static void fill(TextBlock& block, const std::string& runs)
{
    block.deleteRange(0, block.charCount());
    std::istringstream words(runs);
    for (std::string run; words >> run;) {
        const size_t colon = run.find(':');
        TextAttr attr;
        attr.size = std::stoi(run.substr(colon + 1));
        for (char c : run.substr(0, colon))
            block.insertChar(block.charCount(), c == '|' ? 13 : c == '_' ? ' ' : c, attr);
    }
}

static std::string textOf(const TextBlock& block)
{
    std::string text;
    for (const TextChar& c : block.chars)
        text += c.code == 13 ? '|' : c.code == ' ' ? '_' : char(c.code);
    return text;
}

static std::string sizesOf(const TextBlock& block)
{
    std::string sizes;
    for (int i = 0; i < block.charCount(); i++)
        sizes += (i ? " " : "") + std::to_string(int(block.attrAt(i)->size));
    return sizes;
}

// An attribute may serve neighbours only: else a change of one run shows in another.
static void expectOneRunEach(const TextBlock& block, const std::string& where)
{
    Array<int> used;
    used.setCount(block.attrs.count());
    for (int i = 0; i < block.charCount(); i++)
        if (i == 0 || block.chars[i].attrIndex != block.chars[i - 1].attrIndex) {
            EXPECT_EQ(used[block.chars[i].attrIndex]++, 0) << where << " at " << i;
        }
}

TEST(TextBlock, EditsKeepEveryRun)
{
    SceneX scene;
    TextBlock block(&scene, "text");
    const int old[] = {36, 36, 50, 50};
    for (int i = 0; i <= 4; i++)
        for (int size : {36, 50, 99})
            for (bool force : {false, true}) {
                const std::string where = "insert " + std::to_string(size) + " at " + std::to_string(i);
                fill(block, "ab:36 cd:50");
                TextAttr attr;
                attr.size = size;
                block.insertChar(i, 'x', attr, force);
                std::string text = "abcd", sizes;
                text.insert(i, "x");
                for (int k = 0; k < 5; k++)
                    sizes += (k ? " " : "") + std::to_string(k == i ? size : old[k - (k > i)]);
                EXPECT_EQ(textOf(block), text);
                EXPECT_EQ(sizesOf(block), sizes) << where;
                expectOneRunEach(block, where);
            }
    for (int i = 0; i < 4; i++)
        for (int n = 0; i + n <= 4; n++) {
            const std::string where = std::to_string(n) + " from " + std::to_string(i);
            fill(block, "ab:36 cd:50");
            block.deleteRange(i, n);
            EXPECT_EQ(textOf(block), std::string("abcd").erase(i, n));
            expectOneRunEach(block, "delete " + where);
            EXPECT_EQ(block.attrs.count(), (i > 0 || n < 2) + (i + n < 4 || i > 2));

            fill(block, "ab:36 cd:50");
            block.isolateAttrRange(i, n);
            for (int k = i; k < i + n; k++)
                block.attrAt(k)->size = 7;
            std::string sizes;
            for (int k = 0; k < 4; k++)
                sizes += (k ? " " : "") + std::to_string(k >= i && k < i + n ? 7 : old[k]);
            EXPECT_EQ(sizesOf(block), sizes) << "isolate " << where;
        }
    // Behind a return, a letter follows the letter that stands there.
    fill(block, "a|:36 b:50");
    EXPECT_EQ(block.lineAttrAt(1), block.attrAt(2));
    block.insertChar(2, 'x', *block.lineAttrAt(2));
    EXPECT_EQ(sizesOf(block), "36 36 50 50");
    EXPECT_EQ(block.attrs.count(), 2);
    // Before a return, it may share the attribute of the next line.
    fill(block, "a|:36 b:50");
    block.insertChar(1, 'x', TextAttr(*block.attrAt(2)));
    block.isolateAttrRange(3, 1);
    block.attrAt(3)->size = 7;
    EXPECT_EQ(sizesOf(block), "36 50 36 7");
}

TEST(TextBlock, FindsWordsAndParagraphs)
{
    SceneX scene;
    TextBlock block(&scene, "text");
    const struct {
        const char* text;
        int at, first, last, paragraph, end;
    } cases[] = {
        {"hello_world:72", 6, 6, 10, 0, 11},
        {"hello_world:72", 5, 0, 4, 0, 11},
        {"ab|cd:72", 2, 0, 1, 0, 2},
        {"ab|cd:72", 4, 3, 4, 3, 5},
        {"a:72", 1, 0, 0, 0, 1},
        {"", 0, 0, 0, 0, 0},
    };
    for (const auto& [text, at, first, last, paragraph, end] : cases) {
        fill(block, text);
        int a, b;
        block.wordBounds(at, a, b);
        EXPECT_EQ(std::pair(a, b), std::pair(first, last)) << text << at;
        block.paragraphBounds(at, a, b);
        EXPECT_EQ(std::pair(a, b), std::pair(paragraph, end)) << text << at;
    }
}

TEST(TextBlock, NamesItsObjects)
{
    SceneX scene;
    TextBlock block(&scene, "Text");
    new Group(&scene, "Text B");
    const struct {
        int code;
        const char *had, *name;
    } cases[] = {
        {'A', "", "Text A"},       {'\\', "", "Text /"},    {'"', "", "Text ''"},
        {' ', "", "Text space"},   {13, "", "Text Return"}, {9, "", "Text Char"},
        {0x20AC, "", "Text Char"}, {'B', "", "Text B.1"},   {'B', "Text B.7", "Text B.7"},
    };
    for (const auto& [code, had, expected] : cases) {
        char name[256];
        std::strcpy(name, had);
        EXPECT_EQ(block.charObjectName(code, name), !*had);
        EXPECT_STREQ(name, expected);
    }
    block.rename(std::string(255, 'n').c_str());
    char name[256] = "";
    block.charObjectName(13, name);
    EXPECT_EQ(std::string(name).substr(245), "nnn Return");
}

TEST(TextBlock, GroupsItsObjectsForAnimations)
{
    SceneX scene;
    auto* block = new TextBlock(&scene, "text");
    auto groups = [&](bool (TextBlock::*next)(Array<SceneMember*>&) const) {
        std::string text;
        Array<SceneMember*> group;
        while ((block->*next)(group)) {
            text += text.empty() ? "" : ",";
            for (SceneMember* object : group)
                text += textOf(*block)[characterProfile(object)->charIndex()];
        }
        return text;
    };
    fill(*block, "ab__c|de_f:72");
    for (int firstChar : {0, 4, 6})
        block->appendLine(firstChar);
    for (int i = 0; i < block->charCount(); i++) {
        auto* letter = new ProfileT(&scene, "letter", block, i);
        (new ObjectX(&scene, "object"))->setProfile(letter->name());
    }
    EXPECT_EQ(groups(&TextBlock::nextLineGroup), "ab__c|,de_f");
    EXPECT_EQ(groups(&TextBlock::nextLayoutLineGroup), "ab__,c|,de_f");
    EXPECT_EQ(groups(&TextBlock::nextWordGroup), "ab__,c|,de_,f");

    for (int i = scene.objectCount() - 1; i >= 0; i--) // white space without objects
        if (static_cast<ObjectX*>(scene.objectAt(i))->textChar()->isSpace())
            scene.deleteMember(scene.objectAt(i));
    EXPECT_EQ(groups(&TextBlock::nextLineGroup), "abc,def");
    EXPECT_EQ(groups(&TextBlock::nextLayoutLineGroup), "ab,c,def");
    EXPECT_EQ(groups(&TextBlock::nextWordGroup), "ab,c,de,f");

    Array<SceneMember*> kept = scene.members(ObjectMember);
    kept.removeRange(0, 1);
    scene.deleteObjectsNotNamed(kept);
    EXPECT_EQ(groups(&TextBlock::nextLayoutLineGroup), "b,c,def");
}

TEST(TextBlock, CopiesEverything)
{
    SceneX scene;
    TextBlock block(&scene, "text");
    fill(block, "ab:36 cd:50");
    block.appendFont(std::make_unique<Quorvane::Font>());
    block.appendLine(2);
    block.setMaxWidth(300);
    TextBlock copy(&scene, "copy", block), withoutFonts(&scene, block, CopyShared);
    auto written = [](CommandEnabler& member) { return textOf(member).substr(12); }; // without the name
    EXPECT_EQ(written(copy), written(block));
    EXPECT_EQ(withoutFonts.fonts.count(), 0);
    EXPECT_EQ(sizesOf(withoutFonts), "36 36 50 50");
    copy.attrAt(0)->size = 1;
    EXPECT_EQ(sizesOf(block), "36 36 50 50");
}

TEST(TextAttr, MeasuresTheFontOfItsName)
{
    static FontRecord record;
    std::strcpy(record.faceName, "DejaVu Sans");
    TextAttr without;
    EXPECT_EQ(without.gdiFont, nullptr); // no catalogue yet
    appLinks.findFont = [](const char* name, bool*) { return std::strcmp(name, "Known") ? -1 : 3; };
    appLinks.fontRecord = [](int i) -> const FontRecord* { return i == 3 ? &record : nullptr; };
    TextAttr small;
    std::strcpy(small.name, "Known");
    small.size = 40;
    TextAttr large = small;
    large.size = 80;
    EXPECT_GT(small.emWidth(), 20);
    EXPECT_NEAR(large.emWidth(), 2 * small.emWidth(), 2);
    EXPECT_GT(large.ascent, small.ascent);

    ExtrudedScene scene;
    TextBlock block(&scene, "text"), copy(&scene, "copy");
    block.appendAttr(small);
    copy.assignContent(block);
    EXPECT_EQ(copy.attrs[0]->index, 3);
    EXPECT_EQ(large.leadingForDisplay(), -96);
    EXPECT_EQ(large.effectiveLeading(), 96);
    appLinks.findFont = nullptr;
    appLinks.fontRecord = nullptr;
}
