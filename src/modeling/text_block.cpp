#include "modeling/text_block.h"

#include "modeling/app_links.h"
#include "modeling/character_profile.h"
#include "scene/keywords.h"
#include "scene/scene.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>
#include <utility>

// ---- Copies

TextBlock::TextBlock(SceneX* scene, const char* name, const TextBlock& other) : TextBlock(scene, name)
{
    copyContentFrom(other);
}

TextBlock::TextBlock(SceneX* scene, const TextBlock& other, CopyMode copyMode) : TextBlock(scene, other.name())
{
    saveFlag = other.saveFlag;
    if (copyMode == CopyShared)
        assignContent(other);
    else
        copyContentFrom(other);
}

void TextBlock::assignContent(const TextBlock& other)
{
    if (this == &other)
        return;
    uniCode = other.uniCode;
    maxWidth = other.maxWidth;
    topBaseline = other.topBaseline;
    lockTopBaseline = other.lockTopBaseline;
    centerTextBlock = other.centerTextBlock;
    createWhitespaces = other.createWhitespaces;
    origin = other.origin;
    firstCharOffset = other.firstCharOffset;
    lastCenterOffset = other.lastCenterOffset;
    chars = other.chars;
    lines = other.lines;
    fonts.clear();
    attrs.clear();
    for (const auto& attr : other.attrs) {
        TextAttr& own = *appendAttr(*attr);
        if (appLinks.findFont)
            own.index = appLinks.findFont(own.name, nullptr);
    }
}

void TextBlock::copyContentFrom(const TextBlock& other)
{
    if (this == &other)
        return;
    assignContent(other);
    for (const auto& font : other.fonts)
        appendFont(std::make_unique<Quorvane::Font>(*font));
}

bool TextBlock::looksLike(const TextBlock& other) const
{
    bool same = charCount() == other.charCount() && maxWidth == other.maxWidth;
    for (int i = 0; same && i < charCount(); i++)
        same = chars[i].code == other.chars[i].code && attrAt(i)->equals(*other.attrAt(i));
    return same;
}

bool TextBlock::isBlank(bool withSpaces) const
{
    return std::all_of(chars.begin(), chars.end(), [=](const TextChar& c) { return c.isSpace() && !withSpaces; });
}

// ---- Parts

// A line takes its look from its letters: a carriage return counts as the character behind it.
static int lineAttrIndex(const TextBlock& block, int i)
{
    if (i < 0 || i >= block.charCount())
        return -1;
    return block.chars[block.chars[i].code == 13 && i + 1 < block.charCount() ? i + 1 : i].attrIndex;
}

TextAttr* TextBlock::attrAt(int i) const
{
    return i >= 0 && i < charCount() ? attrs[chars[i].attrIndex].get() : nullptr;
}

TextAttr* TextBlock::lineAttrAt(int i) const
{
    const int attr = lineAttrIndex(*this, i);
    return attr < 0 ? nullptr : attrs[attr].get();
}

TextAttr* TextBlock::appendAttr(const TextAttr& attr)
{
    attrs.append(std::make_unique<TextAttr>(attr));
    return attrs.fromEnd(0)->get();
}

TextChar* TextBlock::appendChar(const TextChar& character)
{
    return chars.at(chars.append(character));
}

Quorvane::Font* TextBlock::appendFont(std::unique_ptr<Quorvane::Font> font)
{
    fonts.append(std::move(font));
    return fonts.fromEnd(0)->get();
}

void TextBlock::appendLine(int firstChar)
{
    lines[lines.addOne()].firstChar = firstChar;
}

// ---- Editing

// The characters from `start` that share its attribute, up to `end`, get a copy of it.
static void splitRun(TextBlock& block, int start, int end)
{
    const int shared = block.chars[start].attrIndex, own = block.attrs.count();
    block.appendAttr(*block.attrs[shared]);
    for (int i = start; i < end && block.chars[i].attrIndex == shared; i++)
        block.chars[i].attrIndex = own;
}

static bool sharesAttr(const TextBlock& block, int i, int j)
{
    return i >= 0 && j < block.charCount() && block.chars[i].attrIndex == block.chars[j].attrIndex;
}

void TextBlock::insertChar(int index, int code, const TextAttr& attr, bool forceNewAttr)
{
    TextChar character;
    character.code = static_cast<unsigned short>(code);
    character.attrIndex = -1;
    for (int neighbour : {index - 1, index}) {
        const int shared = lineAttrIndex(*this, neighbour);
        if (!forceNewAttr && character.attrIndex < 0 && shared >= 0 && attrs[shared]->equals(attr))
            character.attrIndex = shared;
    }
    if (character.attrIndex < 0) {
        character.attrIndex = attrs.count();
        appendAttr(attr);
        if (sharesAttr(*this, index - 1, index))
            splitRun(*this, index, charCount());
    }
    chars.insertAfter(character, index - 1);
}

bool TextBlock::removeChar(int i)
{
    if (i >= 0 && i < charCount()) {
        chars.removeRange(i, 1);
        for (TextLine& line : lines) // a text without its font isn't laid out again
            line.firstChar -= line.firstChar > i;
    }
    return charCount() == 0;
}

void TextBlock::deleteRange(int start, int count)
{
    chars.removeRange(start, count);
    purgeUnusedAttrs();
}

void TextBlock::deletePrevious(int i)
{
    if (i > 0)
        deleteRange(i - 1, 1);
}

void TextBlock::purgeUnusedAttrs()
{
    Array<int> newIndex;
    newIndex.setCount(attrs.count());
    for (const TextChar& character : chars)
        newIndex[character.attrIndex] = 1;
    int kept = 0;
    for (int i = 0; i < attrs.count(); i++)
        if (newIndex[i]) {
            newIndex[i] = kept;
            std::swap(attrs[kept++], attrs[i]);
        }
    attrs.setCount(kept);
    for (TextChar& character : chars)
        character.attrIndex = newIndex[character.attrIndex];
}

// Not only neighbours share an attribute: what is typed before a return may have that of the next line.
void TextBlock::isolateAttrRange(int start, int count)
{
    const int end = start + count;
    for (const auto& [from, to] : {std::pair(start, end), std::pair(end, charCount())}) {
        std::set<int> before;
        for (int i = 0; i < from; i++)
            before.insert(chars[i].attrIndex);
        for (int i = from; i < to; i++)
            if (before.count(chars[i].attrIndex))
                splitRun(*this, i, to);
    }
}

void TextBlock::wordBounds(int i, int& first, int& last) const
{
    const int n = charCount();
    for (last = std::max(i, 0); last < n && !chars[last].isSpace();)
        last++;
    for (first = std::min(i, n); first > 0 && !chars[first - 1].isSpace();)
        first--;
    last = std::clamp(last - 1, 0, std::max(n - 1, 0));
    first = std::clamp(first, 0, std::max(n - 1, 0));
}

void TextBlock::paragraphBounds(int i, int& first, int& end) const
{
    const int n = charCount();
    for (end = std::clamp(i, 0, n); end < n && chars[end].code != 13;)
        end++;
    for (first = std::clamp(i, 0, n); first > 0 && chars[first - 1].code != 13;)
        first--;
}

void TextBlock::clearOrigIndexes()
{
    for (TextChar& character : chars)
        character.origIndex = -1;
}

void TextBlock::numberOrigIndexes()
{
    for (int i = 0; i < charCount(); i++)
        chars[i].origIndex = i;
}

const char* TextBlock::lastFontName() const
{
    return fonts.count() ? (*fonts.fromEnd(0))->name() : "";
}

void TextBlock::computeTopBaseline()
{
    topBaseline = charCount() ? chars[0].posY : 0;
    for (const TextChar& character : chars)
        topBaseline = std::min(topBaseline, character.posY);
}

int TextBlock::alignmentSummary() const
{
    auto all = [this](int alignment) {
        return std::all_of(chars.begin(), chars.end(),
                           [&](const TextChar& c) { return attrs[c.attrIndex]->alignment == alignment; });
    };
    return charCount() == 0 ? 0 : all(AlignLeft) ? 1 : all(AlignRight) ? 2 : 0;
}

// ---- Objects

bool TextBlock::charObjectName(int code, char name[256]) const
{
    const char letter[] = {static_cast<char>(code == '\\' ? '/' : code), 0};
    const char* what = code == 13                ? "Return"
                       : code < 32 || code > 126 ? "Char"
                       : code == ' '             ? "space"
                       : code == '"'             ? "''"
                                                 : letter;
    char wanted[256];
    std::snprintf(wanted, sizeof wanted, "%.*s %s", int(254 - std::strlen(what)), this->name(), what);
    if (!std::strncmp(name, wanted, std::strlen(wanted)))
        return false;
    if (scene()->findMember(wanted))
        scene()->uniqueName(wanted);
    std::strcpy(name, wanted);
    return true;
}

void TextBlock::collectCharObjects(Array<SceneMember*>& out) const
{
    for (SceneMember* object : scene()->members(ObjectMember))
        if (const ProfileT* letter = characterProfile(object); letter && letter->textBlock() == this)
            out.append(object);
}

// `isBreak` (i, j) tells whether a new group begins between the characters i and j of two neighbouring objects.
template <class Break>
static bool nextGroup(const TextBlock& block, Array<SceneMember*>& group, Break isBreak)
{
    Array<SceneMember*> objects;
    block.collectCharObjects(objects);
    int i = 0;
    if (group.count()) {
        const int last = objects.indexOf(*group.fromEnd(0));
        i = last < 0 ? objects.count() : last + 1;
    }
    group.clear();
    auto charIndex = [&](int object) { return characterProfile(objects[object])->charIndex(); };
    for (; i < objects.count() && (group.count() == 0 || !isBreak(charIndex(i - 1), charIndex(i))); i++)
        group.append(objects[i]);
    return group.count() > 0;
}

bool TextBlock::nextLineGroup(Array<SceneMember*>& group) const
{
    return nextGroup(*this, group, [this](int i, int j) { // white space need not have objects
        for (i = std::max(i, 0); i < std::min(j, charCount()); i++)
            if (chars[i].code == 13 || chars[i].code == 10)
                return true;
        return false;
    });
}

bool TextBlock::nextLayoutLineGroup(Array<SceneMember*>& group) const
{
    return nextGroup(*this, group, [this](int i, int j) {
        return std::any_of(lines.begin(), lines.end(),
                           [=](const TextLine& line) { return i < line.firstChar && line.firstChar <= j; });
    });
}

bool TextBlock::nextWordGroup(Array<SceneMember*>& group) const
{
    return nextGroup(*this, group, [this](int i, int j) {
        auto isSpace = [this](int k) { return k >= 0 && k < charCount() && chars[k].isSpace(); };
        return j != i + 1 || (isSpace(i) && !isSpace(j));
    });
}

// ---- Text

int TextBlock::write(CommandIO& io)
{
    SceneMember::write(io);
    io.print("UniCode %d\n", uniCode);
    io.print("MaxWidth %d\n", maxWidth);
    io.printNumbers("TopBaseline", topBaseline);
    io.print("CenterTextBlock %d\n", centerTextBlock);
    io.printNumbers("FirstCharOffset", firstCharOffset);
    io.printNumbers("LastCenterOffset", lastCenterOffset);
    for (const TextLine& line : lines)
        io.print("LineCharStart %d\n", line.firstChar);
    for (const auto& attr : attrs)
        attr->writeBlock(io);
    for (TextChar& character : chars)
        character.writeBlock(io);
    for (const auto& font : fonts)
        font->writeBlock(io);
    return 0;
}

static int beginPart(CommandIO& io, CommandEnabler& object)
{
    auto& block = static_cast<TextBlock&>(object);
    static constexpr const char* words[] = {"TextChar", "TextAttr", "Font"};
    switch (readWord(io, words)) {
    case 0:
        if (block.attrs.count() == 0)
            block.appendAttr();
        io.pushBlock(block.appendChar());
        return 0;
    case 1:
        io.pushBlock(block.appendAttr());
        return 0;
    case 2:
        io.pushBlock(block.appendFont(std::make_unique<Quorvane::Font>()));
        return 0;
    default:
        return -1;
    }
}

static int endTextBlock(CommandIO& io, CommandEnabler& object)
{
    auto& block = static_cast<TextBlock&>(object);
    for (int i = block.lines.count() - 1; i >= 0; i--)
        if (block.lines[i].firstChar < 0 || block.lines[i].firstChar > block.charCount())
            block.lines.removeRange(i, 1);
    return endBlock(io, object);
}

Registry& TextBlock::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"UniCode", setting<&TextBlock::uniCode>},
        {"MaxWidth", setting<&TextBlock::maxWidth>},
        {"LockTopBaseline",
         [](CommandIO& io, CommandEnabler& block) {
             return readValue<int>(io, [&](int) { // whatever it says
                 static_cast<TextBlock&>(block).lockTopBaseline = true;
             });
         }},
        {"TopBaseline", setting<&TextBlock::topBaseline>},
        {"CenterTextBlock", setting<&TextBlock::centerTextBlock>},
        {"LineCharStart", setting<&TextBlock::appendLine>},
        {"FirstCharOffset", setting<&TextBlock::firstCharOffset>},
        {"LastCenterOffset", setting<&TextBlock::lastCenterOffset>},
        {"CreateWhitespaces", setting<&TextBlock::createWhitespaces>},
        {"Origin", setting<&TextBlock::origin>},
        {"begin", beginPart},
        {"end", endTextBlock},
    });
    return table;
}
