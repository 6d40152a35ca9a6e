#include "ui/device.h"

#include "ui/picture.h"
#include "ui/window.h"

#include <cstring>
#include <vector>

// ---- Devices

qvDevice::qvDevice(qvWindow* window)
    : qvDevice(window, window && window->isWindowless() ? nullptr : GetDC(window ? window->handle() : nullptr), true)
{
}

qvDevice::qvDevice(qvPicture& picture) : qvDevice(nullptr, CreateCompatibleDC(nullptr), true)
{
    SelectObject(m_dc, picture.bitmap());
}

qvDevice::qvDevice(HDC context) : qvDevice(nullptr, context, false) {}

qvDevice::~qvDevice()
{
    if (m_owned)
        DeleteDC(m_dc);
}

qvRect qvDevice::clientRect() const
{
    return m_window ? m_window->clientRect() : qvRect();
}

qvPaintDevice::qvPaintDevice(qvWindow* window, PAINTSTRUCT&& paint)
    : qvDevice(window, window->isWindowless() ? nullptr : BeginPaint(window->handle(), &paint), false), m_paint(paint)
{
}

qvPaintDevice::~qvPaintDevice()
{
    EndPaint(window()->handle(), &m_paint);
}

qvOffscreenDevice::qvOffscreenDevice(qvWindow* window)
    : qvDevice(window, CreateCompatibleDC(nullptr), true),
      m_image(new qvPicture(window->clientRect().width(), window->clientRect().height(), 24))
{
    SelectObject(dc(), m_image->bitmap());
}

qvOffscreenDevice::~qvOffscreenDevice() = default;

void qvOffscreenDevice::copyTo(qvDevice& device)
{
    m_image->draw(device, 0, 0);
}

void qvOffscreenDevice::copyPart(qvDevice& device, const qvPoint& source, const qvRect& destination)
{
    const int x = source.x(), y = source.y();
    m_image->drawPart(device, {x, y, x + destination.width(), y + destination.height()}, destination);
}

// ---- Lines and areas

void qvDevice::moveTo(int x, int y)
{
    MoveToEx(m_dc, x, y, nullptr);
}

void qvDevice::lineTo(int x, int y)
{
    LineTo(m_dc, x, y);
}

void qvDevice::drawLines(std::initializer_list<qvPoint> points, const qvColor& color)
{
    qvPen pen(1, color);
    pen.select(*this);
    moveTo(points.begin()->x(), points.begin()->y());
    for (const qvPoint& p : points)
        lineTo(p.x(), p.y());
}

void qvDevice::drawPolygon(std::initializer_list<qvPoint> corners, const qvColor& fill, const qvColor& outline)
{
    std::vector<POINT> points;
    for (const qvPoint& p : corners)
        points.push_back(p.toPOINT());
    qvPen pen(1, outline);
    qvBrush brush(fill);
    pen.select(*this);
    brush.select(*this);
    Polygon(m_dc, points.data(), int(points.size()));
}

void qvDevice::drawRect(const qvRect& rect)
{
    const int right = rect.right() - 1, bottom = rect.bottom() - 1;
    moveTo(rect.left(), rect.top());
    lineTo(rect.left(), bottom);
    lineTo(right, bottom);
    lineTo(right, rect.top());
    lineTo(rect.left(), rect.top());
}

void qvDevice::frameRect(const qvRect& rect, const qvBrush& brush)
{
    const RECT area = rect.toRECT();
    FrameRect(m_dc, &area, static_cast<HBRUSH>(brush.object()));
}

void qvDevice::fillRect(const qvRect& rect, const qvBrush& brush)
{
    const RECT area = rect.toRECT();
    FillRect(m_dc, &area, static_cast<HBRUSH>(brush.object()));
}

void qvDevice::invertRect(const qvRect& rect)
{
    const RECT area = rect.toRECT();
    InvertRect(m_dc, &area);
}

void qvDevice::drawFocusRect(const qvRect& rect)
{
    const RECT area = rect.toRECT();
    DrawFocusRect(m_dc, &area);
}

void qvDevice::fillRegion(const qvRegion& region, const qvBrush& brush)
{
    FillRgn(m_dc, region.handle(), static_cast<HBRUSH>(brush.object()));
}

void qvDevice::frameRegion(const qvRegion& region, const qvBrush& brush)
{
    FrameRgn(m_dc, region.handle(), static_cast<HBRUSH>(brush.object()), 1, 1);
}

// ---- Text

static UINT textFlags(int flags, bool wordBreak)
{
    UINT result = wordBreak ? DT_WORDBREAK : DT_LEFT;
    if (flags & qvDevice::CenterX)
        result |= DT_CENTER;
    if (flags & qvDevice::CenterY)
        result |= DT_VCENTER;
    return result;
}

void qvDevice::drawText(const char* text, const qvRect& rect, int flags)
{
    RECT area = rect.toRECT();
    DrawText(m_dc, text, -1, &area, textFlags(flags, true));
}

void qvDevice::drawTextTransparent(const char* text, const qvRect& rect, int flags, bool wordBreak)
{
    const int mode = SetBkMode(m_dc, TRANSPARENT);
    RECT area = rect.toRECT();
    DrawText(m_dc, text, -1, &area, textFlags(flags, wordBreak));
    SetBkMode(m_dc, mode);
}

int qvDevice::textWidth(const char* text) const
{
    return LOWORD(GetTabbedTextExtent(m_dc, text, int(strlen(text)), 0, nullptr));
}

int qvDevice::textHeight(const char* text) const
{
    return HIWORD(GetTabbedTextExtent(m_dc, text, int(strlen(text)), 0, nullptr));
}

void qvDevice::setBackColor(const qvColor& color)
{
    SetBkColor(m_dc, color.highBytes());
}

// ---- Items

qvDrawingItem::~qvDrawingItem()
{
    deselect();
    DeleteObject(m_object);
}

void qvDrawingItem::select(qvDevice& device)
{
    deselect();
    m_dc = device.dc();
    m_previous = SelectObject(m_dc, m_object);
}

void qvDrawingItem::deselect()
{
    if (m_previous)
        SelectObject(m_dc, m_previous);
    m_previous = nullptr;
}

qvPen::qvPen(int width, const qvColor& color) : qvDrawingItem(CreatePen(PS_SOLID, width, color.highBytes())) {}

qvBrush::qvBrush(const qvColor& color) : qvDrawingItem(CreateSolidBrush(color.highBytes())) {}

qvFont::qvFont(int style)
    : qvFont(style == Large || style == LargeBold ? "Helvetica" : "MS Sans Serif",
             style == Large || style == LargeBold ? 16 : 8, style == SmallBold || style == LargeBold)
{
}

qvFont::qvFont(const char* face, int height, bool bold, bool italic)
    : qvDrawingItem(CreateFont(height, 0, 0, 0, bold ? FW_BOLD : FW_NORMAL, italic, FALSE, FALSE, DEFAULT_CHARSET,
                               OUT_DEFAULT_PRECIS, CLIP_DEFAULT_PRECIS, DEFAULT_QUALITY, DEFAULT_PITCH, face))
{
}

qvRegion::qvRegion(const qvPoint* points, int count)
{
    std::vector<POINT> corners;
    for (int i = 0; i < count; i++)
        corners.push_back(points[i].toPOINT());
    m_region = CreatePolygonRgn(corners.data(), count, ALTERNATE);
}

qvRegion::~qvRegion()
{
    DeleteObject(m_region);
}
