// A piece of 3D text: its characters, their attributes and fonts, and the lines it was laid out in.
//
// Each visible character is shown by an extruded object, whose profile (character_profile.h) names the block and the
// character's place in it. The layout and the making of the objects belong to others.
#pragma once

#include "modeling/font.h"
#include "modeling/text_attributes.h"
#include "scene/member.h"

#include <memory>

struct TextLine {
    double offsetX = 0; // by the alignment
    double width = 0;
    int height = 0; // ascent and depth
    int ascent = 0;
    int depth = 0; // descent and external leading
    int firstChar = 0;
    double leading = 0;     // the greatest of its characters
    bool hardBreak = false; // the first line, or one after a carriage return
};

class TextBlock : public SceneMember
{
public:
    TextBlock(SceneX* scene, const char* name) : SceneMember(scene, TextBlockMember, name) {}
    TextBlock(SceneX* scene, const char* name, const TextBlock& other);
    TextBlock(SceneX* scene, const TextBlock& other, CopyMode copyMode); // CopyShared: without the fonts
    void assignContent(const TextBlock& other);                          // all but the fonts
    void copyContentFrom(const TextBlock& other);

    bool looksLike(const TextBlock& other) const; // the same characters with the same attributes and line width

    int charCount() const { return chars.count(); }
    bool isBlank(bool withSpaces) const; // no letter, nor `withSpaces` a space
    TextAttr* attrAt(int i) const;       // of character i; null outside the text
    TextAttr* lineAttrAt(int i) const;   // a return has that of the character behind it
    TextAttr* appendAttr(const TextAttr& attr = TextAttr());
    TextChar* appendChar(const TextChar& character = TextChar());
    Quorvane::Font* appendFont(std::unique_ptr<Quorvane::Font> font); // the block owns it
    void appendLine(int firstChar);
    void setMaxWidth(int width) { maxWidth = width; }

    // Editing. Indexes must lie inside the text. Runs stay as they look: an attribute is shared only by neighbours.
    void insertChar(int index, int code, const TextAttr& attr, bool forceNewAttr = false);
    bool removeChar(int i); // whether the block is empty then
    void deleteRange(int start, int count);
    void deletePrevious(int i); // character i - 1
    void purgeUnusedAttrs();
    void isolateAttrRange(int start, int count);             // before attributes in the range are changed
    void wordBounds(int i, int& first, int& last) const;     // of the word before a space at i
    void paragraphBounds(int i, int& first, int& end) const; // end: its carriage return, or the count

    void clearOrigIndexes();          // all -1
    void numberOrigIndexes();         // each its own place
    const char* lastFontName() const; // empty without fonts
    void computeTopBaseline();
    int alignmentSummary() const; // 1 all left, 2 all right, else 0

    // Characters as objects
    // The name for the object of a character. False when the one it has will do.
    bool charObjectName(int code, char name[256]) const;
    void collectCharObjects(Array<SceneMember*>& out) const; // appends them in scene order

    // Groups of neighbouring objects, for animations: the list holds one group and becomes the next; empty at first
    // and, with the answer false, at the end.
    bool nextLineGroup(Array<SceneMember*>& group) const;       // up to a carriage return
    bool nextLayoutLineGroup(Array<SceneMember*>& group) const; // as the text was wrapped
    bool nextWordGroup(Array<SceneMember*>& group) const;       // with the space behind it

    Array<std::unique_ptr<TextAttr>> attrs;
    Array<TextChar> chars;
    Array<std::unique_ptr<Quorvane::Font>> fonts;
    Array<TextLine> lines;

    bool uniCode = false;
    static constexpr int usualWidth = 525;
    int maxWidth = usualWidth; // where lines are wrapped
    double topBaseline = 0;
    bool lockTopBaseline = false;
    bool centerTextBlock = false;
    bool createWhitespaces = true;
    Vec3 origin;
    Vec3 firstCharOffset, lastCenterOffset;

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "TextBlock"; }
};
