// Undo and redo within the text dialog: a row of earlier states, each the step back to what was before it.
//
// Going back or forward over a state, the owner exchanges it with the present. So one row serves both directions.
#pragma once

#include "modeling/text_block.h"

#include <vector>

struct TextSelection {
    int anchor = 0, caret = 0; // places between characters; the caret is the end that moves

    int start() const { return anchor < caret ? anchor : caret; }
    int end() const { return anchor < caret ? caret : anchor; }
    int length() const { return end() - start(); }
};

struct TextState {
    std::unique_ptr<TextBlock> text; // null: only the selection has changed
    TextAttr typing;
    TextSelection selection;
    int wrapWidth = 0;
};

class TextHistory
{
public:
    void clear();
    // What could be redone goes, and beyond `levels` the oldest. Of selections in a row only the first is kept, and
    // none takes the place of a text or of what could be redone.
    void push(TextState state, int levels);

    TextState* back(); // to be exchanged with the present; null at the end, like the next one
    TextState* forward();

private:
    bool canRedo() const { return m_current + 1 < int(m_states.size()); }

    std::vector<TextState> m_states;
    int m_current = -1; // the state that undo goes back to
};
