#include "ui/axis_control.h"

#include "ui/picture.h"

static const int fieldPitch = 20;

qvAxisControl::qvAxisControl(const char* title, const qvRect& frame, qvWindow* parent, int id, double x, double y,
                             double z)
    : qvValueControl(title, frame, parent, id), m_defaults{x, y, z}
{
    m_values = m_defaults;
    create();
}

void qvAxisControl::setValues(double x, double y, double z)
{
    m_values = {x, y, z};
    redrawControl();
}

bool qvAxisControl::onDoubleClick(qvEvent&)
{
    const WindowWatch watch(*this);
    notifyParent(EditBegins);
    if (!watch || isDisabled())
        return false;
    m_values = m_defaults;
    redrawControl();
    notifyParent(Clicked);
    return false;
}

void qvAxisControl::placeFields(const qvPoint& first)
{
    m_firstField = first;
    std::vector<qvRect> places;
    for (int i = 0; i < 3; i++)
        places.emplace_back(first.x(), first.y() + i * fieldPitch, first.x() + 30, first.y() + i * fieldPitch + 16);
    qvValueControl::placeFields(places);
}

void qvAxisControl::drawLetters(qvDevice& device) const
{
    if (!hasFields())
        return;
    const int x = m_firstField.x();
    int y = m_firstField.y();
    for (const char* letter : {"X", "Y", "Z"}) {
        drawLabel(device, letter, {x - 10, y + 1, x, y + 16});
        y += fieldPitch;
    }
}

void qvAxisControl::drawPicture(qvDevice& device, int resource, int x, int y) const
{
    const qvPicture picture(resource);
    if (isDisabled() && picture.width())
        picture.drawPale(device, x, y, backgroundColor());
    else
        picture.draw(device, x, y);
}
