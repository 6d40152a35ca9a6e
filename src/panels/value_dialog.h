// Dialogs for one value: a line of text, or the focal length of a camera.
#pragma once

class qvWindow;

// Until the dialogs stand: askForName, and qvInputDialog::askInt with the same resource.
bool runValueDialog(qvWindow* parent, const char* title, const char* prompt, int fieldWidth, const char* text,
                    char result[256]); // false: cancelled
bool askFocalLength(qvWindow* parent, int& millimetres);
