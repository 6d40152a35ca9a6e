// The help page and the about box: pictures that a click closes, or Enter or Escape.
#pragma once

#include "ui/button.h"

class PictureDialog : public qvWindow
{
public:
    PictureDialog(const char* title, int picture, int width, int height); // hidden

    bool onCommand(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onKeyDown(qvEvent& event) override;
    bool onOtherMessage(qvEvent& event) override;
};

class VolmoHelpDialog : public PictureDialog
{
public:
    explicit VolmoHelpDialog(const char* title);

private:
    qvButton m_close;
};

class VolmoAboutDialog : public PictureDialog
{
public:
    VolmoAboutDialog();

    void onPaint() override;
};
