// The field in which 3D text is typed, with fonts, sizes and styles as they will look.
//
// It edits a copy of the text, in a scene of its own, so nothing reaches the document before the dialog takes it over.
// Every character remembers in origIndex which one it was, or beside which one it was typed: the 3D letters keep, or
// take over, what was done to those. text_edit_keys.cpp has the keys.
#pragma once

#include "ui/control.h"
#include "views/text_history.h"

#include <memory>

// The parent hears 0 for a new selection, undo and redo, 5 after a key, and:
enum TextEditNotification { TextAccepted = -1, TextCancelled = -1234567 };

class VolmoTextEdit : public qvControl
{
public:
    enum { KeyHandled = 5 };

    VolmoTextEdit(const qvRect& frame, qvWindow* parent, int id, int wrapWidth, const TextBlock* source,
                  const TextAttr& defaultAttr);

    TextBlock& textBlock() { return *m_block; }  // the edited copy
    void loadTextBlock(const TextBlock& source); // all of it is selected, and there is nothing to undo
    bool undo(), redo();                         // false: nothing left

    void setWrapWidth(int width, bool recordUndo);
    int wrapWidth() const { return m_wrapWidth; }
    // Places count in pixels from the upper left corner of the text, before it is scrolled.
    void layOut();                             // without painting: places are then up to date
    int textWidth() const, textHeight() const; // of the last layout
    int textLeft() const; // 0, or less: a long word in the middle or on the right stands out on the left
    void caretPosition(int& x, int& y, int& height) const; // its lower end
    void scrollTo(int x, int y);

    // Of the selection; without one, of the next character. `same`: all of it agrees
    int fontIndexOfSelection(bool*same = nullptr) const, alignmentOfSelection(bool*same = nullptr) const;
    double sizeOfSelection(bool*same = nullptr) const, leadingOfSelection(bool*same = nullptr) const; // < 0: automatic
    double spacingOfSelection(bool*same = nullptr) const, kerningOfSelection(bool*same = nullptr) const;
    double widthScaleOfSelection(bool*same = nullptr) const, heightScaleOfSelection(bool*same = nullptr) const;
    double baseShiftOfSelection(bool* same = nullptr) const;
    // Of the selection and the next character, each an undo step. Without a selection, leading, spacing and kerning
    // also change the character before the caret; an alignment always holds for whole paragraphs. Values are kept
    // within what can be laid out.
    void setFontName(const char*name), setAlignment(int alignment);
    void setSize(double value), setLeading(double value), setSpacing(double value), setKerning(double value);
    void setWidthScale(double value), setHeightScale(double value), setBaseShift(double value);

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override; // selects a word, and in a drag words
    bool onKeyDown(qvEvent& event) override;
    void onIdle() override; // the caret blinks
    void onFocusLost() override;

private:
    int charCount() const { return m_block->charCount(); }
    void takeText(const TextBlock& source);
    void resetHistory();

    // ---- Undo
    TextState present(bool withText) const;
    void exchange(TextState& state);
    void record(bool withText = true); // before a change. A held key is one step

    // ---- Selection
    void select(int anchor, int caret); // all selections pass here: within the text
    void moveCaret(int place, bool extend) { select(extend ? m_selection.anchor : place, place); }
    void followSelection(); // the next character looks like its neighbour

    // ---- Places
    int lineOf(int place) const;
    int lineEnd(int line) const; // the last place in it
    int baseline(int line) const;
    double xOf(int place) const;
    int placeAt(const qvPoint& p, bool dragging) const;

    // ---- Attributes
    template <class Get>
    auto common(Get get, bool* same) const;
    template <class Change>
    void changeAttrs(int start, int end, Change change);
    template <class Change>
    void changeSelection(bool orPrevious, Change change);
    void alignParagraphs();

    // ---- Typing
    int lookOfNeighbour() const; // for origIndex
    void deleteSelection();
    void insert(int code, int look);
    void type(int code);
    void erase(bool forward);
    void copy();
    void paste();
    void moveAcross(int step, bool extend);
    void moveToLine(int step, bool extend);
    void handleControlKey(int key);
    void adjust(int key, bool control);
    void handleKey(int key, bool extend);

    void drawSelection(qvDevice& device) const;
    qvRect caretRect() const;
    void showCaret(bool on);

    const std::unique_ptr<SceneX> m_scene;
    const std::unique_ptr<TextBlock> m_block;
    std::unique_ptr<TextBlock> m_copied; // null: nothing
    TextHistory m_history;
    int m_typingPlace = -1; // a letter typed there joins the step before it; -1: none does
    int m_heldKey = 0;
    bool m_isRepeat = false; // of that key
    TextAttr m_typing;
    TextSelection m_selection;
    TextSelection m_pressedWord; // of a double click
    int m_wrapWidth;
    int m_scrollX = 0, m_scrollY = 0;
    DWORD m_lastBlink = 0;
    bool m_caretPhase = true, m_caretShown = false;
};
