#include "ui/color_dropper.h"

#include "platform/own.h"
#include "ui/color_swatch.h"
#include "ui/device.h"
#include "ui/loops.h"

qvDropper::qvDropper(const qvRect& frame, qvWindow* parent, int id, qvColorControl* target)
    : qvPictureButton(frame, parent, id), m_target(target ? target->handle() : nullptr)
{
    setNormalPicture(323);
    setPressedPicture(324);
    setLatchedPicture(324);
    setDisabledPicture(1507);
}

void qvDropper::notifyParent(intptr_t value, int type)
{
    if (value == Clicked && !isDisabled() && plat::interactive()) {
        latchOn();
        takeColor();
        latchOff();
    }
    qvPictureButton::notifyParent(value, type);
}

void qvDropper::takeColor()
{
    const DWORD restMs = 5;
    const qvDevice screen;
    SetCursor(LoadCursor(plat::thisModule(), 208));
    const auto mayWait = [] { return plat::interactive() && !plat::mustQuit(); }; // the display may go meanwhile
    while (!isMouseButtonDown() && mayWait())
        Sleep(restMs);
    for (; isMouseButtonDown() && mayWait(); Sleep(restMs)) {
        POINT p;
        GetCursorPos(&p);
        const qvColor color = qvColor::fromRef(GetPixel(screen.dc(), p.x, p.y));
        auto* target = static_cast<qvColorControl*>(qvWindow::of(m_target));
        if (target && !(target->color() == color))
            target->setColor(color);
    }
    SetCursor(LoadCursor(nullptr, IDC_ARROW));
    dropWaitingClicks(); // the press was for the dropper alone
}
