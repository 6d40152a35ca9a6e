// The keys of the text field: typing, deleting, the clipboard, and moving the caret.
#include "platform/encoding.h"
#include "scene/scene.h"
#include "views/text_edit.h"

#include <algorithm>
#include <cmath>
#include <string>

enum Key {
    PageUpKey = 1000 + VK_PRIOR,
    PageDownKey = 1000 + VK_NEXT,
    EndKey = 1000 + VK_END,
    HomeKey = 1000 + VK_HOME,
    LeftKey = 1000 + VK_LEFT,
    UpKey = 1000 + VK_UP,
    RightKey = 1000 + VK_RIGHT,
    DownKey = 1000 + VK_DOWN,
    DeleteKey = 1000 + VK_DELETE
};

// ---- Typing

// What a character from elsewhere is in a title: every blank is the same, and marks that nobody sees are none (0).
static int letterOf(int character)
{
    constexpr struct {
        int first, last, letter;
    } others[] = {{'\t', '\t', ' '},      {'\r', '\r', '\r'},    {0, 31, 0},
                  {127, 159, 0},          {0xA0, 0xA0, ' '},     {0xAD, 0xAD, 0},
                  {0x34F, 0x34F, 0},      {0x61C, 0x61C, 0},     {0x1680, 0x1680, ' '},
                  {0x180B, 0x180F, 0},    {0x2000, 0x200A, ' '}, {0x200B, 0x200F, 0},
                  {0x2028, 0x2029, '\r'}, {0x202A, 0x202E, 0},   {0x202F, 0x202F, ' '},
                  {0x205F, 0x205F, ' '},  {0x2060, 0x206F, 0},   {0x3000, 0x3000, ' '},
                  {0xD800, 0xDFFF, 0},    {0xFE00, 0xFE0F, 0},   {0xFEFF, 0xFEFF, 0},
                  {0xFFF9, 0xFFFB, 0}};
    for (const auto& [first, last, letter] : others)
        if (first <= character && character <= last)
            return letter;
    return character;
}

// In place of a selection a character takes after the first one in it, else after the one before the caret. What begins
// a line takes after that line, as its font does.
int VolmoTextEdit::lookOfNeighbour() const
{
    const int caret = m_selection.caret;
    const auto isReturn = [&](int i) { return m_block->chars[i].code == '\r'; };
    const bool beginsLine = !caret || (caret < charCount() && isReturn(caret - 1) && !isReturn(caret));
    const int neighbour = m_selection.length() ? m_selection.start() : beginsLine ? caret : caret - 1;
    const int from = charCount() ? m_block->chars[neighbour].origIndex : -1;
    return from < -1 ? from : -100 - from;
}

void VolmoTextEdit::deleteSelection()
{
    const int start = m_selection.start();
    if (m_selection.length())
        m_block->deleteRange(start, m_selection.length());
    select(start, start);
    m_typingPlace = start;
}

void VolmoTextEdit::insert(int code, int look)
{
    const int place = m_selection.caret;
    const bool beginsParagraph = place && m_block->chars[place - 1].code == '\r';
    m_block->insertChar(place, code, m_typing, code == '\r' || beginsParagraph);
    m_block->chars[place].origIndex = look;
    moveCaret(place + 1, false);
    m_typingPlace = place + 1;
}

// A step for each word, each return, what is typed over, and what is typed in another place or after undo.
void VolmoTextEdit::type(int code)
{
    if (isSpaceCode(code) || m_selection.length() || m_selection.caret != m_typingPlace)
        record();
    const int look = lookOfNeighbour();
    deleteSelection();
    insert(code, look);
    alignParagraphs();
}

void VolmoTextEdit::erase(bool forward)
{
    if (!m_selection.length() && m_selection.caret == (forward ? charCount() : 0))
        return;
    record();
    if (!m_selection.length())
        moveCaret(m_selection.caret + (forward ? 1 : -1), true);
    deleteSelection();
    alignParagraphs();
}

// ---- Clipboard

void VolmoTextEdit::copy()
{
    m_copied.reset();
    if (!m_selection.length())
        return;
    m_copied = std::make_unique<TextBlock>(m_scene.get(), *m_block, CopyShared);
    m_copied->deleteRange(m_selection.end(), charCount() - m_selection.end());
    m_copied->deleteRange(0, m_selection.start());
}

// What other programs offer, as far as letters can be made of it
static std::u16string clipboardCharacters()
{
    std::u16string text;
    if (!OpenClipboard(nullptr))
        return text;
    if (const auto block = static_cast<HGLOBAL>(GetClipboardData(CF_UNICODETEXT))) {
        const auto* characters = static_cast<const char16_t*>(GlobalLock(block));
        const size_t count = GlobalSize(block) / sizeof *characters;
        for (size_t i = 0; i < count && characters[i]; i++) {
            if (const int letter = letterOf(characters[i]))
                text += char16_t(letter);
        }
        GlobalUnlock(block);
    }
    CloseClipboard();
    return text;
}

// The field's own copy goes first.
void VolmoTextEdit::paste()
{
    const std::u16string text = m_copied ? std::u16string() : clipboardCharacters();
    if (!m_copied && text.empty())
        return;
    record();
    const int look = lookOfNeighbour();
    deleteSelection();
    for (int i = 0; m_copied && i < m_copied->charCount(); i++) {
        const TextChar& character = m_copied->chars[i];
        if (i == 0 || character.attrIndex != m_copied->chars[i - 1].attrIndex)
            m_typing = *m_copied->attrAt(i);
        insert(character.code, look);
    }
    for (char16_t c : text)
        insert(c, look);
    alignParagraphs();
}

// ---- The caret

void VolmoTextEdit::moveAcross(int step, bool extend)
{
    if (m_selection.length() && !extend)
        moveCaret(step < 0 ? m_selection.start() : m_selection.end(), false);
    else
        moveCaret(m_selection.caret + step, extend);
}

// To the nearest place there
void VolmoTextEdit::moveToLine(int step, bool extend)
{
    const int line = lineOf(m_selection.caret) + step;
    if (line < 0 || line >= m_block->lines.count())
        return moveCaret(line < 0 ? 0 : charCount(), extend);
    const double x = xOf(m_selection.caret);
    int nearest = m_block->lines[line].firstChar;
    for (int place = nearest; place <= lineEnd(line); place++)
        if (std::fabs(xOf(place) - x) < std::fabs(xOf(nearest) - x))
            nearest = place;
    moveCaret(nearest, extend);
}

// ---- Keys

// Without Ctrl, what can be a letter. Codes from 128 to 159 are those of the keyboard's character set.
static int typedCharacter(const qvEvent& event)
{
    if (event.control || event.message != WM_CHAR || event.keyCode < ' ' || event.keyCode == 127 ||
        event.keyCode > 0xFFFF)
        return 0;
    return letterOf(event.keyCode < 256 ? int(plat::unicodeOf(static_cast<unsigned char>(event.keyCode)))
                                        : event.keyCode);
}

void VolmoTextEdit::handleControlKey(int key)
{
    switch (key) {
    case 'a':
        return select(0, charCount());
    case 'c':
        return copy();
    case 'v':
        return paste();
    case 'x':
        copy();
        if (m_selection.length())
            erase(true);
        return;
    case 'y':
        redo();
        return;
    case 'z':
        undo();
        return;
    }
}

// Arrows with Alt: spacing or, without a selection, kerning; and leading
void VolmoTextEdit::adjust(int key, bool control)
{
    const int spacingStep = control ? 100 : 20, leadingStep = control ? 10 : 2;
    switch (key) {
    case LeftKey:
    case RightKey: {
        const int step = key == LeftKey ? -spacingStep : spacingStep;
        return m_selection.length() ? setSpacing(spacingOfSelection() + step) : setKerning(kerningOfSelection() + step);
    }
    case UpKey:
    case DownKey:
        return setLeading(std::fabs(leadingOfSelection()) + (key == UpKey ? -leadingStep : leadingStep));
    }
}

void VolmoTextEdit::handleKey(int key, bool extend)
{
    const int caret = m_selection.caret;
    int first, end;
    switch (key) {
    case VK_RETURN:
        return type('\r');
    case VK_BACK:
    case DeleteKey:
        return erase(key == DeleteKey);
    case LeftKey:
    case RightKey:
        return moveAcross(key == LeftKey ? -1 : 1, extend);
    case UpKey:
    case DownKey:
        return moveToLine(key == UpKey ? -1 : 1, extend);
    case HomeKey:
        return moveCaret(m_block->lines[lineOf(caret)].firstChar, extend);
    case EndKey:
        return moveCaret(lineEnd(lineOf(caret)), extend);
    case PageUpKey: // from a paragraph's start to the one before
        m_block->paragraphBounds(caret, first, end);
        if (first == caret)
            m_block->paragraphBounds(caret - 1, first, end);
        return moveCaret(first, extend);
    case PageDownKey:
        m_block->paragraphBounds(caret, first, end);
        return moveCaret(end, extend);
    }
}

bool VolmoTextEdit::onKeyDown(qvEvent& event)
{
    const int key = event.keyCode;
    const bool isRepeat = event.second & 1 << 30;
    if (isRepeat && key != m_heldKey) // it was pressed in another field, whose typing it has ended
        return false;
    m_heldKey = key;
    m_caretPhase = true;
    m_lastBlink = GetTickCount();
    if (key == VK_ESCAPE || key == '\n' || (key == VK_RETURN && event.control)) { // Ctrl and Enter come as '\n'
        notifyParent(key == VK_ESCAPE ? TextCancelled : TextAccepted);
        return false;
    }
    m_isRepeat = isRepeat;
    layOut(); // there may have been no time to paint since the last key
    if (const int code = typedCharacter(event))
        type(code);
    else if (event.control && event.message == WM_CHAR && key != VK_BACK)
        handleControlKey(key);
    else if (event.alt && key >= LeftKey && key <= DownKey)
        adjust(key, event.control);
    else
        handleKey(key, event.shift);
    m_isRepeat = false;
    followSelection();
    refresh();
    notifyParent(KeyHandled);
    return false;
}
