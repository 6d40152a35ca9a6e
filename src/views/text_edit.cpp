#include "views/text_edit.h"

#include "scene/scene.h"

VolmoTextEdit::VolmoTextEdit(const qvRect& frame, qvWindow* parent, int id, int wrapWidth, const TextBlock*,
                             const TextAttr& defaultAttr)
    : qvControl(frame, parent, "", id), m_scene(new SceneX("Text")), m_block(new TextBlock(m_scene.get(), "text")),
      m_typing(defaultAttr), m_wrapWidth(wrapWidth)
{
}

TextBlock& VolmoTextEdit::textBlock()
{
    return *m_block;
}

void VolmoTextEdit::loadTextBlock(const TextBlock&) {}
void VolmoTextEdit::resetHistory(const TextBlock*) {}
void VolmoTextEdit::releaseBlocks() {}

bool VolmoTextEdit::undo()
{
    return false;
}

bool VolmoTextEdit::redo()
{
    return false;
}

TextAttr& VolmoTextEdit::typingAttr()
{
    return m_typing;
}

void VolmoTextEdit::setWrapWidth(int width, bool)
{
    m_wrapWidth = width;
}

int VolmoTextEdit::wrapWidth() const
{
    return m_wrapWidth;
}

void VolmoTextEdit::layOut() {}

int VolmoTextEdit::textWidth() const
{
    return 0;
}

int VolmoTextEdit::textHeight() const
{
    return 0;
}

void VolmoTextEdit::caretPosition(int& x, int& y, int& height) const
{
    x = y = height = 0;
}

void VolmoTextEdit::scrollTo(int, int) {}

int VolmoTextEdit::fontIndexOfSelection(bool*) const
{
    return 0;
}

int VolmoTextEdit::alignmentOfSelection(bool*) const
{
    return 0;
}

double VolmoTextEdit::sizeOfSelection(bool*) const
{
    return 0;
}

double VolmoTextEdit::leadingOfSelection(bool*) const
{
    return 0;
}

double VolmoTextEdit::spacingOfSelection(bool*) const
{
    return 0;
}

double VolmoTextEdit::kerningOfSelection(bool*) const
{
    return 0;
}

double VolmoTextEdit::widthScaleOfSelection(bool*) const
{
    return 0;
}

double VolmoTextEdit::heightScaleOfSelection(bool*) const
{
    return 0;
}

double VolmoTextEdit::baseShiftOfSelection(bool*) const
{
    return 0;
}

void VolmoTextEdit::setFontName(const char*) {}
void VolmoTextEdit::setAlignment(int) {}
void VolmoTextEdit::setSize(double) {}
void VolmoTextEdit::setLeading(double) {}
void VolmoTextEdit::setSpacing(double) {}
void VolmoTextEdit::setKerning(double) {}
void VolmoTextEdit::setWidthScale(double) {}
void VolmoTextEdit::setHeightScale(double) {}
void VolmoTextEdit::setBaseShift(double) {}

bool VolmoTextEdit::onKeyDown(qvEvent&)
{
    return false;
}
