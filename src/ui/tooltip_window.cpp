#include "ui/tooltip_window.h"

#include "ui/device.h"

qvToolTipWindow::qvToolTipWindow(const qvRect& frame) : qvWindow(frame, nullptr, nullptr, Popup | Hidden)
{
    setBackgroundColor({0xFFFF, 0xFFFF, 0xCCCC});
    centerOnCreation = false;
    create();
}

DWORD qvToolTipWindow::windowStyle() const
{
    return WS_POPUP;
}

DWORD qvToolTipWindow::extendedStyle() const
{
    return WS_EX_TOPMOST;
}

void qvToolTipWindow::show()
{
    SetWindowPos(handle(), HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
}

void qvToolTipWindow::onPaint()
{
    qvPaintDevice screen(this);
    paintBackground(screen);
    qvFont font(qvFont::Small);
    font.select(screen);
    qvRect text = clientRect();
    text.inset(3, 3);
    screen.drawTextTransparent(title(), text, qvDevice::CenterY, true);
}
