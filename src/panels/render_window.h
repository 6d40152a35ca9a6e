// A window that shows a finished picture, in which it can be saved.
#pragma once

#include "ui/window.h"

class VolmoRenderWindow : public qvWindow
{
public:
    using qvWindow::qvWindow;

    // Asks for a file of one of the types (qvFileSpec::Type), the first one preselected. 0, also when the user cancels;
    // else the picture couldn't be saved.
    virtual int saveToFile(int typeCount, const int* types) = 0;
};
