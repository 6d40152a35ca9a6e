#include "ui/check_box.h"

#include "ui/device.h"

static const int boxSize = 13;

qvCheckbox::qvCheckbox(const qvRect& frame, qvWindow* parent, const char* label, int id, bool boxOnLeft, bool radio,
                       const qvColor* color, bool largeFont)
    : qvControl(frame, parent, label, id), m_boxOnLeft(boxOnLeft), m_radio(radio), m_largeFont(largeFont),
      m_filled(color)
{
    m_suppressReleaseNotify = true; // onMouseUp does it
    if (color)
        setBackgroundColor(*color);
    create();
}

void qvCheckbox::setChecked(bool on)
{
    m_checked = on;
    redrawControl();
}

void qvCheckbox::setLabel(const char* text)
{
    setTitle(text);
    redrawControl();
}

// ---- Mouse

bool qvCheckbox::onMouseDown(qvEvent& event)
{
    if (!isDisabled())
        qvControl::onMouseDown(event);
    return false;
}

bool qvCheckbox::onMouseMove(qvEvent& event)
{
    if (!isDisabled())
        qvControl::onMouseMove(event);
    return false;
}

bool qvCheckbox::onMouseUp(qvEvent& event)
{
    if (!isMouseDown())
        return false;
    const bool changes = isPointerInside() && !isDisabled() && !(m_radio && m_checked);
    m_checked ^= changes;
    qvControl::onMouseUp(event);
    if (changes)
        notifyParent(Clicked);
    return false;
}

// ---- Drawing

qvRect qvCheckbox::boxRect() const
{
    const qvRect area = clientRect();
    qvRect box(0, 0, boxSize, boxSize);
    box.moveTo(m_boxOnLeft ? 0 : area.width() - boxSize, (area.height() - boxSize) / 2 + 1);
    return box;
}

int qvCheckbox::groundColor() const
{
    return isPressedInside() ? 7 : isDisabled() ? 15 : 10;
}

// Sunk into the ground: dark at the top and left, light at the bottom and right.
void qvCheckbox::drawBox(qvDevice& device) const
{
    const qvRect box = boxRect();
    const int l = box.left(), t = box.top(), r = box.right(), b = box.bottom();
    device.drawLines({{l, b - 1}, {r - 1, b - 1}, {r - 1, t}}, qvColor(10));
    device.drawLines({{r - 2, t}, {l, t}, {l, b - 1}}, qvColor(7));
    device.drawLines({{l + 1, b - 2}, {r - 2, b - 2}, {r - 2, t + 1}}, qvColor(8));
    device.drawLines({{r - 3, t + 1}, {l + 1, t + 1}, {l + 1, b - 2}}, qvColor(6));
    device.fillRect({l + 2, t + 2, r - 2, b - 2}, qvColor(groundColor()));
    static constexpr int mark[] = {5, 6, 7, 6, 5, 4, 3}; // top of each column, three pixels high
    for (int x = l + 3; m_checked && x < r - 3; x++)
        device.fillRect({x, t + mark[x - l - 3], x + 1, t + mark[x - l - 3] + 3}, qvColor(isDisabled() ? 7 : 6));
}

static void drawHalfDisc(qvDevice& device, const qvRect& box, int radius, float start, int color)
{
    BeginPath(device.dc());
    device.moveTo(box.centerX(), box.centerY());
    AngleArc(device.dc(), box.centerX(), box.centerY(), DWORD(radius), start, 180);
    EndPath(device.dc());
    qvBrush brush{qvColor(color)};
    brush.select(device);
    FillPath(device.dc());
}

static void drawDisc(qvDevice& device, qvRect box, int inset, int color)
{
    box.inset(inset, inset);
    qvPen pen(1, qvColor(color));
    qvBrush brush{qvColor(color)};
    pen.select(device);
    brush.select(device);
    Ellipse(device.dc(), box.left(), box.top(), box.right(), box.bottom());
}

void qvCheckbox::drawRadio(qvDevice& device) const
{
    const qvRect box = boxRect();
    const int radius = box.width() / 2;
    drawHalfDisc(device, box, radius, 45, 7);
    drawHalfDisc(device, box, radius, 225, 10);
    drawHalfDisc(device, box, radius - 1, 225, 8);
    drawHalfDisc(device, box, radius - 1, 45, 6);
    drawDisc(device, box, 2, groundColor());
    if (m_checked)
        drawDisc(device, box, 4, isDisabled() ? 7 : 6);
}

void qvCheckbox::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    if (m_filled)
        image.fillRect(clientRect(), backgroundColor());
    else
        paintBackground(image);
    m_radio ? drawRadio(image) : drawBox(image);

    const qvRect area = clientRect(), box = boxRect();
    qvFont font(m_largeFont ? qvFont::Large : qvFont::Small);
    font.select(image);
    SetTextColor(image.dc(), paletteColor(isDisabled() ? 10 : 13));
    image.drawTextTransparent(
        title(), {m_boxOnLeft ? box.right() + 2 : 0, 2, m_boxOnLeft ? area.right() : box.left() - 2, area.bottom()},
        qvDevice::CenterY, true);
    image.copyTo(screen);
}
