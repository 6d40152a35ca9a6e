#include "panels/picture_dialogs.h"

#include "platform/own.h"
#include "ui/device.h"
#include "ui/loops.h"

enum Picture { AboutPicture = 365, HelpPage = 1204 };

PictureDialog::PictureDialog(const char* title, int picture, int width, int height)
    : qvWindow({0, 0, width, height}, nullptr, title, Popup | Hidden)
{
    create();
    setBackgroundResource(picture);
}

bool PictureDialog::onCommand(qvEvent&)
{
    endModal();
    return false;
}

bool PictureDialog::onMouseUp(qvEvent&)
{
    endModal();
    return false;
}

bool PictureDialog::onKeyDown(qvEvent& event)
{
    if (event.keyCode == VK_ESCAPE || event.keyCode == VK_RETURN)
        endModal();
    return false;
}

bool PictureDialog::onOtherMessage(qvEvent& event)
{
    return endModalOnClose(event);
}

VolmoHelpDialog::VolmoHelpDialog(const char* title)
    : PictureDialog(title, HelpPage, 635, 635), m_close({565, 5, 630, 20}, this, "Close", 1)
{
    show();
    focus();
}

VolmoAboutDialog::VolmoAboutDialog() : PictureDialog("", AboutPicture, 600, 300)
{
    makePopup();
    resize(600, 300);
    show();
    focus();
}

void VolmoAboutDialog::onPaint()
{
    int version[3];
    plat::moduleVersion(version);
    char text[64];
    snprintf(text, sizeof text, "v%d.%d.%d", version[0], version[1], version[2]);

    qvPaintDevice screen(this);
    paintBackground(screen);
    qvFont font(qvFont::Small);
    font.select(screen);
    screen.drawTextTransparent(text, {368, 171, 590, 185});
}
