// The field in which 3D text is typed, with fonts, sizes and styles as they will look.
#pragma once

#include "modeling/text_block.h"
#include "ui/control.h"

#include <memory>

// The parent hears 0 for a new selection, undo and redo, 5 after a key, and:
enum TextEditNotification { TextAccepted = -1, TextCancelled = -1234567 };

class VolmoTextEdit : public qvControl
{
public:
    VolmoTextEdit(const qvRect& frame, qvWindow* parent, int id, int wrapWidth, const TextBlock* source,
                  const TextAttr& defaultAttr);

    TextBlock& textBlock(); // the edited copy, in a scene of the control's own
    void loadTextBlock(const TextBlock& source);
    void resetHistory(const TextBlock* source); // null: with the present text
    void releaseBlocks();                       // before the dialog goes
    bool undo(), redo();                        // false: nothing left

    TextAttr& typingAttr(); // of the next character
    void setWrapWidth(int width, bool recordUndo);
    int wrapWidth() const;
    void layOut();                             // without painting: places are then up to date
    int textWidth() const, textHeight() const; // of the last layout
    void caretPosition(int& x, int& y, int& height) const;
    void scrollTo(int x, int y);

    // Of the selection; without one, of the next character. `same`: all of it agrees
    int fontIndexOfSelection(bool*same = nullptr) const, alignmentOfSelection(bool*same = nullptr) const;
    double sizeOfSelection(bool*same = nullptr) const, leadingOfSelection(bool*same = nullptr) const; // < 0: automatic
    double spacingOfSelection(bool*same = nullptr) const, kerningOfSelection(bool*same = nullptr) const;
    double widthScaleOfSelection(bool*same = nullptr) const, heightScaleOfSelection(bool*same = nullptr) const;
    double baseShiftOfSelection(bool* same = nullptr) const;
    void setFontName(const char*name), setAlignment(int alignment);
    void setSize(double value), setLeading(double value), setSpacing(double value), setKerning(double value);
    void setWidthScale(double value), setHeightScale(double value), setBaseShift(double value);

    bool onKeyDown(qvEvent& event) override;

private:
    std::unique_ptr<SceneX> m_scene; // of its own: nothing of it reaches the document
    TextBlock* m_block;
    TextAttr m_typing;
    int m_wrapWidth;
};
