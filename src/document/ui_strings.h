// The texts of the user interface by number. The table itself stands in ui_texts.cpp.
#pragma once

class qvStringTable;

// Adds all texts; a few differ by the mode flag of getApp().
void fillUiStringTable(qvStringTable& table);

// Null without an application and for a number that isn't used. Good as long as the application exists.
const char* uiString(int id);
