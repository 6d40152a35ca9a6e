// Drawing: devices are what is drawn on, items are what it is drawn with.
//
//     void Lamp::onPaint()
//     {
//         qvPaintDevice screen(this);
//         qvOffscreenDevice image(this);
//         paintBackground(image);
//         qvPen pen(1, qvColor(6));
//         pen.select(image);
//         image.drawRect(clientRect());
//         image.copyTo(screen);
//     }
#pragma once

#include "ui/color.h"
#include "ui/geometry.h"

#include <initializer_list>
#include <memory>

class qvBrush;
class qvPicture;
class qvRegion;
class qvWindow;

// Texts are black. For another colour call ::SetTextColor on dc().
class qvDevice
{
public:
    enum TextFlags { Left = 0, CenterX = 1, CenterY = 2 };

    // The window's client area, outside of a paint pass. Without a window: the screen, which can only be read.
    explicit qvDevice(qvWindow* window = nullptr);
    explicit qvDevice(qvPicture& picture); // draws into it; made from a size or a file, not from a resource
    explicit qvDevice(HDC context);        // stays the caller's
    virtual ~qvDevice();
    qvDevice(const qvDevice&) = delete;
    qvDevice& operator=(const qvDevice&) = delete;

    HDC dc() const { return m_dc; }
    qvWindow* window() const { return m_window; }
    qvRect clientRect() const; // of the window; empty without one

    void moveTo(int x, int y);
    void lineTo(int x, int y);                                                   // the last pixel stays free
    void drawLines(std::initializer_list<qvPoint> points, const qvColor& color); // joined, 1 pixel wide, as lineTo
    void drawPolygon(std::initializer_list<qvPoint> corners, const qvColor& fill, const qvColor& outline);
    void drawRect(const qvRect& rect);                        // its outline with the pen
    void frameRect(const qvRect& rect, const qvBrush& brush); // the same with a brush
    void fillRect(const qvRect& rect, const qvBrush& brush);
    void invertRect(const qvRect& rect);
    void drawFocusRect(const qvRect& rect); // a second time takes it away
    void fillRegion(const qvRegion& region, const qvBrush& brush);
    void frameRegion(const qvRegion& region, const qvBrush& brush);

    void drawText(const char* text, const qvRect& rect, int flags = Left); // in lines, on the text background
    void drawTextTransparent(const char* text, const qvRect& rect, int flags = Left, bool wordBreak = false);
    int textWidth(const char* text) const;
    int textHeight(const char* text) const;
    void setBackColor(const qvColor& color); // behind drawText

protected:
    qvDevice(qvWindow* window, HDC context, bool owned) : m_dc(context), m_window(window), m_owned(owned) {}

private:
    HDC m_dc;
    qvWindow* m_window;
    bool m_owned; // deletes the context
};

// Of the one pass in which a window paints itself.
class qvPaintDevice : public qvDevice
{
public:
    explicit qvPaintDevice(qvWindow* window) : qvPaintDevice(window, PAINTSTRUCT()) {}
    ~qvPaintDevice() override;

private:
    qvPaintDevice(qvWindow* window, PAINTSTRUCT&& paint);

    PAINTSTRUCT m_paint;
};

// An image of a window's client size. Drawing there and copying it in one step never shows a half-drawn window.
class qvOffscreenDevice : public qvDevice
{
public:
    explicit qvOffscreenDevice(qvWindow* window);
    ~qvOffscreenDevice() override;

    void copyTo(qvDevice& device);
    void copyPart(qvDevice& device, const qvPoint& source, const qvRect& destination);

private:
    std::unique_ptr<qvPicture> m_image;
};

// Selected into a device, it is used until the item goes; then the item before it is back.
class qvDrawingItem
{
public:
    ~qvDrawingItem();
    qvDrawingItem(const qvDrawingItem&) = delete;
    qvDrawingItem& operator=(const qvDrawingItem&) = delete;

    void select(qvDevice& device);
    void deselect();
    HGDIOBJ object() const { return m_object; }

protected:
    explicit qvDrawingItem(HGDIOBJ object) : m_object(object) {}

private:
    HGDIOBJ m_object;
    HGDIOBJ m_previous = nullptr;
    HDC m_dc = nullptr;
};

class qvPen : public qvDrawingItem
{
public:
    explicit qvPen(int width, const qvColor& color = {});
};

class qvBrush : public qvDrawingItem
{
public:
    qvBrush(const qvColor& color); // so that a colour can be passed for a brush
};

class qvFont : public qvDrawingItem
{
public:
    enum Style { Small, SmallBold, Large, LargeBold }; // "MS Sans Serif" 8 and "Helvetica" 16

    explicit qvFont(int style);
    qvFont(const char* face, int height, bool bold = false, bool italic = false);
};

class qvRegion // a polygon
{
public:
    qvRegion(const qvPoint* points, int count);
    ~qvRegion();
    qvRegion(const qvRegion&) = delete;
    qvRegion& operator=(const qvRegion&) = delete;

    HRGN handle() const { return m_region; }

private:
    HRGN m_region;
};
