#include "views/swatch_control.h"

#include "swatches/style.h"
#include "ui/device.h"
#include "ui/picture.h"
#include "views/swatch_kinds.h"

#include <algorithm>
#include <vector>

static constexpr int frameWidth = 5;
static constexpr int missingImagesPicture = 1194;

static std::vector<VolmoSwatchControl*>& allSwatches()
{
    static std::vector<VolmoSwatchControl*> swatches;
    return swatches;
}

VolmoSwatchControl::VolmoSwatchControl(const qvRect& frame, qvWindow* parent, int id, SwatchDrag kind,
                                       bool showSelection, bool alwaysHighlight, bool acceptOnFilled, bool horizontal)
    : qvDragCtl(frame, parent, "", id, kind), m_showSelection(showSelection), m_alwaysHighlight(alwaysHighlight),
      m_acceptOnFilled(acceptOnFilled), m_horizontal(horizontal)
{
    allSwatches().push_back(this);
    autoRepeat = true; // a drag that rests near the edge of a bin goes on scrolling
    create();
}

VolmoSwatchControl::~VolmoSwatchControl()
{
    std::erase(allSwatches(), this);
}

void VolmoSwatchControl::forget(const VolmoStyle& style)
{
    if (currentDragPayload == &style)
        currentDragPayload = nullptr;
    for (VolmoSwatchControl* swatch : allSwatches())
        if (swatch->m_style == &style) {
            swatch->m_style = nullptr;
            swatch->invalidate();
        }
}

void VolmoSwatchControl::setStyle(VolmoStyle* style, bool redraw)
{
    m_style = style;
    if (redraw)
        refresh();
}

void VolmoSwatchControl::setPictureResource(int id)
{
    m_emptyPicture = std::make_unique<qvPicture>(id);
}

void VolmoSwatchControl::setCell(int row, int column)
{
    m_row = row, m_column = column;
}

void VolmoSwatchControl::cell(int& row, int& column) const
{
    row = m_row, column = m_column;
}

// ---- Look

void VolmoSwatchControl::drawFrame(qvDevice& device) const
{
    // UI colours from the outside in
    static constexpr int plain[frameWidth] = {11, 12, 13, 14, 11};
    static constexpr int red[frameWidth] = {6, 25, 25, 25, 6}, green[frameWidth] = {6, 27, 27, 27, 6};
    const int selection = m_showSelection && m_style ? m_style->selection() : VolmoStyle::NotSelected;
    const bool isRed = selection == VolmoStyle::Selected || m_mark == WholeFrame;
    qvRect ring = clientRect();
    for (int color : selection == VolmoStyle::AddedToSelection ? green : isRed ? red : plain) {
        device.frameRect(ring, qvColor(color));
        ring.inset(1, 1);
    }
}

// While another preset may be put in here, this one moves over and shows the room for it.
void VolmoSwatchControl::drawStyle(qvDevice& device)
{
    const int width = clientRect().width(), height = clientRect().height();
    const qvPicture* picture = m_style->thumbnail(width - 2 * frameWidth, height - 2 * frameWidth);
    qvPoint place(frameWidth, frameWidth);
    if (m_mark == InsertionPlace) {
        qvRect room(0, 0, m_horizontal ? width / 2 : width, m_horizontal ? height : height / 2);
        device.fillRect(room, qvColor(6));
        place = m_horizontal ? qvPoint(room.right(), frameWidth) : qvPoint(frameWidth, room.bottom());
        room = {frameWidth + 1, frameWidth + 1, room.right() - (m_horizontal ? 2 : frameWidth + 1),
                room.bottom() - (m_horizontal ? frameWidth + 1 : 2)};
        device.fillRect(room, qvColor(29));
    }
    if (picture)
        picture->draw(device, place.x(), place.y());
}

qvRect VolmoSwatchControl::warningRect() const
{
    const qvPicture picture(missingImagesPicture);
    qvRect place;
    place.setXYWH(frameWidth - 1, clientRect().height() - frameWidth - picture.height() - 1, picture.width(),
                  picture.height());
    return place;
}

// The frame goes over the pictures, which may be larger than its inside.
void VolmoSwatchControl::onPaint()
{
    qvPaintDevice screen(this);
    const qvRect area = clientRect();
    if (area.width() <= 2 * frameWidth || area.height() <= 2 * frameWidth)
        return;
    qvOffscreenDevice image(this);
    image.fillRect(area, qvColor(29));
    if (m_style)
        drawStyle(image);
    else if (m_emptyPicture)
        m_emptyPicture->draw(image, frameWidth, frameWidth);
    drawFrame(image);
    if (m_style && m_style->hasMissingImages())
        qvPicture(missingImagesPicture).draw(image, warningRect().left(), warningRect().top());
    image.copyTo(screen);
}

// ---- Mouse

bool VolmoSwatchControl::onMouseDown(qvEvent& event)
{
    const qvRect warning = warningRect();
    if (m_style && m_style->hasMissingImages() && event.point.x() <= warning.right() &&
        event.point.y() >= warning.top()) {
        repairImages(*m_style);
        return false;
    }
    return qvDragCtl::onMouseDown(event);
}

bool VolmoSwatchControl::onDoubleClick(qvEvent& event)
{
    currentDragPayload = m_style;
    if (m_style)
        dropOnSwatch(kind(), *this, nullptr, event.alt);
    currentDragPayload = nullptr;
    return false;
}

// ---- Drags

bool VolmoSwatchControl::dragEnter(qvDragCtl& source, const qvEvent&)
{
    if (source.dragKind() != dragKind() || (m_style && !m_alwaysHighlight && !m_acceptOnFilled))
        return false;
    if (!m_style || m_alwaysHighlight)
        m_mark = WholeFrame;
    else if (m_style != currentDragPayload)
        m_mark = InsertionPlace;
    refresh();
    return true;
}

void VolmoSwatchControl::dragLeave(qvDragCtl&, const qvEvent&)
{
    m_mark = NoMark;
    refresh();
}

void VolmoSwatchControl::dragOver(qvDragCtl&, const qvEvent& event, bool&)
{
    static constexpr int edge = 15;        // pixels
    static constexpr DWORD stepTime = 100; // milliseconds
    static DWORD lastStep;
    if (m_row < 0 || GetTickCount() - lastStep <= stepTime)
        return;
    lastStep = GetTickCount();
    const int y = mapPointTo(event.point, *parent()).y();
    if (y <= edge)
        scrollBin(kind(), true);
    else if (y >= parent()->clientRect().height() - edge)
        scrollBin(kind(), false);
}

void VolmoSwatchControl::drop(qvDragCtl& source, const qvEvent& event)
{
    m_mark = NoMark;
    refresh();
    auto* swatch = dynamic_cast<VolmoSwatchControl*>(&source);
    if (swatch && swatch->m_style && swatch->dragKind() == dragKind())
        dropOnSwatch(kind(), *swatch, this, event.alt);
}
