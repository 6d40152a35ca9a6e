// The texts of the user interface; the application fills its string table with them.
#pragma once

struct UiText {
    int id;
    const char* text;
};

extern const UiText uiTexts[];
extern const int uiTextCount;
