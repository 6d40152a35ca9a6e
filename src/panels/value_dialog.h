// Dialogs for one value: a line of text, a number, or the focal length of a camera.
//
// Enter is OK and Escape is Cancel, also in the field. A click elsewhere or another program is neither.
#pragma once

class qvWindow;

// The field's width is in pixels. The result may be the buffer of the text; on Cancel it is that text.
bool runValueDialog(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, const char* text,
                    char result[256]); // false: cancelled
// What doesn't begin with a number is 0. On Cancel the result is the value given.
bool runValueDialogInt(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, int value, int& result);
bool runValueDialogDouble(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, double value,
                          double& result);
bool askFocalLength(qvWindow* parent, int& millimetres); // from 2 to 10,000; false: cancelled
