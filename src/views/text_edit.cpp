#include "views/text_edit.h"

#include "document/app.h"
#include "document/prefs.h"
#include "document/text_manager.h"
#include "modeling/text_layout.h"
#include "scene/scene.h"
#include "ui/device.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <utility>

static constexpr int margin = 5;        // around the text
static constexpr DWORD blinkTime = 400; // milliseconds
static const qvColor ground(0xEEEE, 0xEEEE, 0xEEEE), selected(0xC5C5, 0xC5C5, 0xC5C5);

VolmoTextEdit::VolmoTextEdit(const qvRect& frame, qvWindow* parent, int id, int wrapWidth, const TextBlock* source,
                             const TextAttr& defaultAttr)
    : qvControl(frame, parent, "", id), m_scene(new SceneX("Text")), m_block(new TextBlock(m_scene.get(), "text")),
      m_typing(defaultAttr), m_wrapWidth(wrapWidth)
{
    m_suppressReleaseNotify = true;
    if (source)
        loadTextBlock(*source);
    else
        resetHistory();
    select(charCount(), charCount());
    followSelection();
    create();
}

// ---- Text

void VolmoTextEdit::takeText(const TextBlock& source)
{
    m_block->assignContent(source);
    m_block->maxWidth = m_wrapWidth;
}

void VolmoTextEdit::loadTextBlock(const TextBlock& source)
{
    takeText(source);
    m_block->numberOrigIndexes();
    select(0, charCount());
    followSelection();
    resetHistory();
}

void VolmoTextEdit::resetHistory()
{
    m_copied.reset();
    m_history.clear();
    record();
    m_typingPlace = m_selection.length() ? -1 : m_selection.caret;
}

void VolmoTextEdit::setWrapWidth(int width, bool recordUndo)
{
    if (recordUndo)
        record();
    m_wrapWidth = m_block->maxWidth = width;
}

// ---- Undo

TextState VolmoTextEdit::present(bool withText) const
{
    return {withText ? std::make_unique<TextBlock>(m_scene.get(), *m_block, CopyShared) : nullptr, m_typing,
            m_selection, m_wrapWidth};
}

void VolmoTextEdit::exchange(TextState& state)
{
    TextState before = present(state.text != nullptr);
    m_wrapWidth = state.wrapWidth;
    if (state.text)
        takeText(*state.text);
    m_block->maxWidth = m_wrapWidth;
    m_typing = state.typing;
    select(state.selection.anchor, state.selection.caret);
    state = std::move(before);
    m_typingPlace = -1;
    refresh();
    notifyParent(Clicked);
}

void VolmoTextEdit::record(bool withText)
{
    if (!m_isRepeat)
        m_history.push(present(withText), getApp()->prefs->numberUndos);
}

bool VolmoTextEdit::undo()
{
    TextState* state = m_history.back();
    if (state)
        exchange(*state);
    return state;
}

bool VolmoTextEdit::redo()
{
    TextState* state = m_history.forward();
    if (state)
        exchange(*state);
    return state;
}

// ---- Selection

void VolmoTextEdit::select(int anchor, int caret)
{
    m_selection = {std::clamp(anchor, 0, charCount()), std::clamp(caret, 0, charCount())};
}

void VolmoTextEdit::followSelection()
{
    const int start = m_selection.start();
    const bool isFirst = m_selection.length() || !start; // else the one before the caret, but of the same paragraph
    if (const TextAttr* attr = isFirst ? m_block->attrAt(start) : m_block->lineAttrAt(start - 1))
        m_typing = *attr;
}

// ---- Places

void VolmoTextEdit::layOut()
{
    layoutTextBlock(*m_block, m_block->lines, m_wrapWidth, m_typing);
}

int VolmoTextEdit::textWidth() const
{
    double width = 0;
    for (const TextLine& line : m_block->lines)
        width = std::max(width, line.width);
    return int(std::ceil(width));
}

int VolmoTextEdit::textLeft() const
{
    double left = 0;
    for (const TextLine& line : m_block->lines)
        left = std::min(left, line.offsetX);
    return int(std::floor(left));
}

int VolmoTextEdit::textHeight() const
{
    int depth = 0;
    for (const TextLine& line : m_block->lines)
        depth = std::max(depth, line.depth);
    return baseline(m_block->lines.count() - 1) + depth;
}

int VolmoTextEdit::lineOf(int place) const
{
    int line = m_block->lines.count() - 1;
    while (line > 0 && m_block->lines[line].firstChar > place)
        line--;
    return line;
}

// Before the return, or before the last space of a wrapped line
int VolmoTextEdit::lineEnd(int line) const
{
    return line + 1 < m_block->lines.count() ? m_block->lines[line + 1].firstChar - 1 : charCount();
}

int VolmoTextEdit::baseline(int line) const
{
    int y = 0;
    for (int i = 0; i <= line; i++)
        y += int(m_block->lines[i].leading);
    return y;
}

double VolmoTextEdit::xOf(int place) const
{
    const TextLine& line = m_block->lines[lineOf(place)];
    if (place < charCount())
        return m_block->chars[place].posX - 2.5 + m_wrapWidth / 2.0;
    return place > line.firstChar ? xOf(place - 1) + m_block->chars[place - 1].width : line.offsetX;
}

void VolmoTextEdit::caretPosition(int& x, int& y, int& height) const
{
    const int line = lineOf(m_selection.caret);
    x = int(std::lround(xOf(m_selection.caret)));
    y = baseline(line);
    height = m_block->lines[line].ascent;
}

void VolmoTextEdit::scrollTo(int x, int y)
{
    m_scrollX = x, m_scrollY = y;
}

int VolmoTextEdit::placeAt(const qvPoint& p, bool dragging) const
{
    const int x = p.x() + m_scrollX - margin, y = p.y() + m_scrollY - margin;
    if (y < 0)
        return 0;
    const Array<TextLine>& lines = m_block->lines;
    int line = 0;
    while (line < lines.count() && y >= baseline(line) + lines[line].depth)
        line++;
    if (line == lines.count())
        return charCount();
    for (int i = lines[line].firstChar; i < lineEnd(line); i++)
        if (x < xOf(i) + m_block->chars[i].width / 2)
            return i;
    // A drag beyond the end takes the line break along, but not that of an empty line.
    const int end = lineEnd(line);
    const bool isBeyond = end > lines[line].firstChar && x > xOf(end) && line + 1 < lines.count();
    return end + (dragging && isBeyond);
}

// ---- Drawing

void VolmoTextEdit::drawSelection(qvDevice& device) const
{
    for (int i = m_selection.start(); i < m_selection.end(); i++) {
        const TextChar& character = m_block->chars[i];
        if (character.width <= 0)
            continue;
        const TextLine& line = m_block->lines[lineOf(i)];
        const double x = xOf(i);
        qvRect area;
        area.setXYWH(int(std::lround(x)), int(character.posY) - line.ascent, 0, line.height);
        area.setRight(int(std::lround(std::min(x + character.width, double(m_wrapWidth - margin)))) + 1);
        area.offset(margin - m_scrollX, margin - m_scrollY);
        if (area.width() > 0)
            device.fillRect(area, selected);
    }
}

void VolmoTextEdit::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    const qvRect area = clientRect();
    image.fillRect(area, ground);
    if (m_wrapWidth > 0) {
        const int edge = m_wrapWidth - m_scrollX + 2;
        image.fillRect({edge + 1, 0, std::max(area.right(), edge + 1), area.bottom()}, qvColor(7));
        image.fillRect({edge, 0, edge + 1, area.bottom()}, qvColor(2));
    }
    layOut();
    drawSelection(image);
    const TextDrawing drawing{.device = image.dc(), .scrollX = m_scrollX, .scrollY = m_scrollY};
    layoutTextBlock(*m_block, m_block->lines, m_wrapWidth, m_typing, &drawing);
    m_caretShown = m_caretPhase && GetFocus() == handle();
    if (m_caretShown)
        image.fillRect(caretRect(), qvColor(0, 0, 0));
    image.frameRect(area, qvColor(isDisabled() ? 3 : 9));
    image.copyTo(screen);
}

qvRect VolmoTextEdit::caretRect() const
{
    int x, y, height;
    caretPosition(x, y, height);
    x += margin - m_scrollX, y += margin - m_scrollY;
    return {x, y - height, x + 1, y};
}

void VolmoTextEdit::showCaret(bool on)
{
    if (on != m_caretShown)
        refresh();
}

void VolmoTextEdit::onIdle()
{
    if (GetTickCount() - m_lastBlink <= blinkTime)
        return;
    m_lastBlink = GetTickCount();
    m_caretPhase = !m_caretPhase;
    showCaret(m_caretPhase && GetFocus() == handle());
}

void VolmoTextEdit::onFocusLost()
{
    m_heldKey = 0;
    showCaret(false);
}

// ---- Mouse

bool VolmoTextEdit::onMouseDown(qvEvent& event)
{
    if (isDisabled())
        return false;
    focus(); // first: a number that was being typed is still for the old selection
    record(false);
    const int place = placeAt(event.point, false);
    select(place, place);
    m_pressedWord = m_selection;
    followSelection();
    qvControl::onMouseDown(event);
    notifyParent(Clicked);
    return false;
}

static TextSelection wordAt(const TextBlock& block, int place)
{
    int first, last;
    block.wordBounds(place, first, last);
    return {first, last + 1};
}

bool VolmoTextEdit::onDoubleClick(qvEvent& event)
{
    if (isDisabled())
        return false;
    m_pressedWord = wordAt(*m_block, placeAt(event.point, false));
    select(m_pressedWord.anchor, m_pressedWord.caret);
    followSelection();
    qvControl::onMouseDown(event);
    notifyParent(Clicked);
    return false;
}

bool VolmoTextEdit::onMouseMove(qvEvent& event)
{
    qvControl::onMouseMove(event);
    if (!isMouseDown() || isDisabled())
        return false;
    const int place = placeAt(event.point, true);
    const TextSelection to = m_pressedWord.length() ? wordAt(*m_block, place) : TextSelection{place, place};
    const TextSelection before = m_selection;
    if (to.start() < m_pressedWord.start())
        select(m_pressedWord.end(), to.start());
    else
        select(m_pressedWord.start(), to.end());
    if (m_selection.anchor == before.anchor && m_selection.caret == before.caret)
        return false;
    followSelection();
    refresh();
    notifyParent(Clicked);
    return false;
}

// ---- Attributes

template <class Get>
auto VolmoTextEdit::common(Get get, bool* same) const
{
    const int start = m_selection.start(), end = m_selection.end();
    const auto value = std::invoke(get, start < end ? *m_block->attrAt(end - 1) : m_typing);
    if (same) {
        *same = true;
        for (int i = start; i < end; i++)
            *same &= std::invoke(get, *m_block->attrAt(i)) == value;
    }
    return value;
}

int VolmoTextEdit::fontIndexOfSelection(bool* same) const
{
    return common(&TextAttr::index, same);
}

int VolmoTextEdit::alignmentOfSelection(bool* same) const
{
    return common(&TextAttr::alignment, same);
}

double VolmoTextEdit::sizeOfSelection(bool* same) const
{
    return common(&TextAttr::size, same);
}

double VolmoTextEdit::leadingOfSelection(bool* same) const
{
    return common(&TextAttr::leadingForDisplay, same);
}

double VolmoTextEdit::spacingOfSelection(bool* same) const
{
    return common(&TextAttr::spacing, same);
}

double VolmoTextEdit::kerningOfSelection(bool* same) const
{
    return common(&TextAttr::kerning, same);
}

double VolmoTextEdit::widthScaleOfSelection(bool* same) const
{
    return common(&TextAttr::widthScale, same);
}

double VolmoTextEdit::heightScaleOfSelection(bool* same) const
{
    return common(&TextAttr::heightScale, same);
}

double VolmoTextEdit::baseShiftOfSelection(bool* same) const
{
    return common(&TextAttr::baseShift, same);
}

// The characters around the range keep their look.
template <class Change>
void VolmoTextEdit::changeAttrs(int start, int end, Change change)
{
    if (start >= end)
        return;
    m_block->isolateAttrRange(start, end - start);
    const Array<TextChar>& chars = m_block->chars;
    for (int i = start; i < end; i++)
        if (i == start || chars[i].attrIndex != chars[i - 1].attrIndex)
            change(*m_block->attrAt(i));
}

template <class Change>
void VolmoTextEdit::changeSelection(bool orPrevious, Change change)
{
    record();
    if (m_selection.length())
        changeAttrs(m_selection.start(), m_selection.end(), change);
    else if (orPrevious && m_selection.caret)
        changeAttrs(m_selection.caret - 1, m_selection.caret, change);
    change(m_typing);
    refresh();
}

void VolmoTextEdit::setFontName(const char* name)
{
    changeSelection(false, [name](TextAttr& attr) {
        std::snprintf(attr.name, sizeof attr.name, "%s", name);
        attr.index = VolmoTextManager::findFont(name);
        attr.emWidthValue = attr.emWidth();
    });
}

void VolmoTextEdit::setAlignment(int alignment)
{
    record();
    for (int place = m_selection.start(), end; place <= m_selection.end(); place = end + 1) {
        int first;
        m_block->paragraphBounds(place, first, end);
        changeAttrs(first, std::min(end + 1, charCount()), [=](TextAttr& attr) { attr.alignment = alignment; });
    }
    m_typing.alignment = alignment;
    refresh();
}

// Each as it begins, also where paragraphs were joined or pasted into one another.
void VolmoTextEdit::alignParagraphs()
{
    for (int first = 0, end; first < charCount(); first = end + 1) {
        m_block->paragraphBounds(first, first, end);
        const int alignment = m_block->attrAt(first)->alignment;
        changeAttrs(first, std::min(end + 1, charCount()), [=](TextAttr& attr) { attr.alignment = alignment; });
    }
}

// Larger letters than these would fill the memory.
void VolmoTextEdit::setSize(double value)
{
    changeSelection(false, [=](TextAttr& attr) {
        attr.size = std::clamp(value, 1.0, 5000.0);
        attr.emWidthValue = attr.emWidth();
    });
}

void VolmoTextEdit::setLeading(double value)
{
    const double leading = value <= 0 ? TextAttr::AutomaticLeading : std::clamp(value, 0.1, 10000.0);
    changeSelection(true, [=](TextAttr& attr) { attr.leading = leading; });
}

void VolmoTextEdit::setSpacing(double value)
{
    changeSelection(true, [=](TextAttr& attr) { attr.spacing = std::clamp(value, -10000.0, 10000.0); });
}

void VolmoTextEdit::setKerning(double value)
{
    changeSelection(true, [=](TextAttr& attr) { attr.kerning = std::clamp(value, -10000.0, 10000.0); });
}

void VolmoTextEdit::setWidthScale(double value)
{
    changeSelection(false, [=](TextAttr& attr) { attr.widthScale = std::clamp(value, 1.0, 1000.0); });
}

void VolmoTextEdit::setHeightScale(double value)
{
    changeSelection(false, [=](TextAttr& attr) { attr.heightScale = std::clamp(value, 1.0, 1000.0); });
}

void VolmoTextEdit::setBaseShift(double value)
{
    changeSelection(false, [=](TextAttr& attr) { attr.baseShift = std::clamp(value, -10000.0, 10000.0); });
}
