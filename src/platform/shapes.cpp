// Lines, shapes, regions and paths.
//
// Every filled shape is first made a Region, a set of pixels; its outline is the region without its inner part. So all
// shapes agree on what belongs to them, and nothing is antialiased.
#include "platform/context.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace plat
{

namespace
{

using Figure = Context::Figure;

void fillRegion(Context& context, const Region& region, const DrawObject& brush)
{
    for (const RECT& r : region.rects())
        fillArea(context, r, brush);
}

// The region without a border of the given width and height.
Region innerPart(const Region& region, int width, int height)
{
    Region inner = region;
    for (int i = 0; i < std::max(width, height) && !inner.empty(); ++i) {
        Region before = inner;
        for (auto [dx, dy] : {std::pair(1, 0), {-1, 0}, {0, 1}, {0, -1}}) {
            if (i >= (dx ? width : height))
                continue;
            Region shifted = before;
            shifted.move(dx, dy);
            inner.intersect(shifted);
        }
    }
    return inner;
}

// A rectangle whose corners are quarters of an ellipse of the given size.
Region roundRegion(const RECT& box, int cornerWidth, int cornerHeight)
{
    int width = box.right - box.left, height = box.bottom - box.top;
    double rx = std::min(cornerWidth, width) / 2.0, ry = std::min(cornerHeight, height) / 2.0;
    std::vector<RECT> rows;
    for (int y = 0; y < height; ++y) {
        double fromEdge = std::min(y, height - 1 - y) + 0.5;
        int inset = 0;
        if (fromEdge < ry) {
            double away = (ry - fromEdge) / ry;
            inset = int(std::ceil(rx - rx * std::sqrt(1 - away * away) - 0.5));
        }
        if (2 * inset < width)
            rows.push_back({box.left + inset, box.top + y, box.right - inset, box.top + y + 1});
    }
    return Region(std::move(rows));
}

void drawShape(Context& context, RECT box, int cornerWidth, int cornerHeight)
{
    const DrawObject &pen = context.pen(), &brush = context.brush();
    int outside = pen.none ? 0 : pen.width / 2, wider = pen.none ? 0 : pen.width - 1;
    box = {box.left - outside, box.top - outside, box.right + wider - outside, box.bottom + wider - outside};
    if (isEmpty(box))
        return;
    Region shape = roundRegion(box, cornerWidth ? cornerWidth + wider : 0, cornerHeight ? cornerHeight + wider : 0);
    Region inside = pen.none ? shape : innerPart(shape, pen.width, pen.width);
    fillRegion(context, inside, brush);
    shape.subtract(inside);
    fillRegion(context, shape, pen);
}

// The pixels whose corner point lies inside by the alternate rule; left and top edges belong to it.
Region polygonRegion(const std::vector<Figure>& figures, const RECT& limit)
{
    double top = limit.bottom, bottom = limit.top;
    for (const Figure& figure : figures)
        for (const Context::Point& p : figure) {
            top = std::min(top, p.y);
            bottom = std::max(bottom, p.y);
        }
    std::vector<RECT> rows;
    std::vector<double> crossings;
    for (int y = std::max<int>(limit.top, int(std::ceil(top))); y < limit.bottom && y < bottom; ++y) {
        crossings.clear();
        for (const Figure& figure : figures)
            for (size_t i = 0; i < figure.size(); ++i) {
                const Context::Point &a = figure[i], &b = figure[(i + 1) % figure.size()];
                if ((a.y <= y) != (b.y <= y))
                    crossings.push_back(a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y));
            }
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            int left = int(std::ceil(std::max<double>(crossings[i], limit.left)));
            int right = int(std::ceil(std::min<double>(crossings[i + 1], limit.right)));
            if (left < right)
                rows.push_back({left, y, right, y + 1});
        }
    }
    return Region(std::move(rows));
}

Figure figureOf(const POINT* points, int count)
{
    Figure figure;
    for (int i = 0; i < count; ++i)
        figure.push_back({double(points[i].x), double(points[i].y)});
    return figure;
}

// Where the context can be drawn on, in client coordinates.
RECT drawableBounds(Context& context)
{
    const DrawTarget& target = context.target();
    return moved(target.visible.bounds(), -target.origin.x, -target.origin.y);
}

POINT nearestPixel(const Context::Point& p)
{
    return {LONG(std::floor(p.x + 0.5)), LONG(std::floor(p.y + 0.5))};
}

LONG floorDivide(int64_t a, int64_t b)
{
    return LONG(a >= 0 ? a / b : -((b - 1 - a) / b));
}

// Visits the pixels of a line that a pen of the given width may show in `limit`. Halves are always rounded to the same
// side, so a line covers the same pixels in both directions.
template <class Visit>
void walkLine(POINT from, POINT to, bool withEnd, const RECT& limit, int width, Visit visit)
{
    int64_t dx = int64_t(to.x) - from.x, dy = int64_t(to.y) - from.y;
    bool steep = std::abs(dy) > std::abs(dx);
    int64_t along = steep ? dy : dx, across = steep ? dx : dy, steps = std::abs(along);
    int64_t start = steep ? from.y : from.x, step = along < 0 ? -1 : 1;
    int64_t low = (steep ? limit.top : limit.left) - width, high = (steep ? limit.bottom : limit.right) + width;
    int64_t first = std::max<int64_t>(0, step > 0 ? low - start : start - high);
    int64_t last = std::min(withEnd ? steps : steps - 1, step > 0 ? high - start : start - low);
    for (int64_t i = first; i <= last; ++i) {
        LONG major = LONG(start + i * step);
        LONG minor = (steep ? from.x : from.y) + (steps ? floorDivide(2 * i * across + steps - 1, 2 * steps) : 0);
        visit(steep ? minor : major, steep ? major : minor);
    }
}

// A line of round dots as wide as the pen; of a pen of one pixel without its last pixel, unless `withEnd`.
void strokeLine(Context& context, POINT from, POINT to, const DrawObject& pen, bool withEnd = false)
{
    const DrawTarget& target = context.target();
    if (pen.none || !target.surface)
        return;
    Surface& surface = *target.surface;
    int w = pen.width;
    auto plot = [&](int x, int y) {
        x += target.origin.x;
        y += target.origin.y;
        if (target.visible.contains(x, y))
            surface.setPixel(x, y, pen.colour);
    };
    walkLine(from, to, withEnd || w > 1, drawableBounds(context), w, [&](int x, int y) {
        for (int j = 0; j < w; ++j)
            for (int i = 0; i < w; ++i) {
                int fromMiddleX = 2 * i + 1 - w, fromMiddleY = 2 * j + 1 - w;
                if (fromMiddleX * fromMiddleX + fromMiddleY * fromMiddleY <= w * w)
                    plot(x - w / 2 + i, y - w / 2 + j);
            }
    });
    if (context.kind == Context::Window) {
        RECT box{std::min(from.x, to.x) - w, std::min(from.y, to.y) - w, std::max(from.x, to.x) + w + 1,
                 std::max(from.y, to.y) + w + 1};
        surface.change(common(moved(box, target.origin.x, target.origin.y), target.visible.bounds()));
    }
}

void strokeFigure(Context& context, const Figure& figure, const DrawObject& pen)
{
    for (size_t i = 0; i < figure.size(); ++i)
        strokeLine(context, nearestPixel(figure[i]), nearestPixel(figure[(i + 1) % figure.size()]), pen, true);
}

void lineTo(Context& context, Context::Point to)
{
    if (context.inPath) {
        if (context.path.empty())
            context.path.push_back({{double(context.position.x), double(context.position.y)}});
        context.path.back().push_back(to);
    } else {
        strokeLine(context, context.position, nearestPixel(to), context.pen());
    }
    context.position = nearestPixel(to);
}

void invertRow(Surface& surface, int y, int left, int right)
{
    for (int x = left; x < right; ++x)
        surface.setPixel(x, y, ~surface.pixel(x, y));
}

}

void fillArea(Context& context, const RECT& area, const DrawObject& brush)
{
    if (brush.none)
        return;
    removeTexts(context, area);
    if (!brush.hatched) {
        forVisible(context, area, [&](Surface& surface, int y, int left, int right) {
            surface.fillRow(y, left, right, brush.colour);
        });
        return;
    }
    POINT origin = context.target().origin;
    origin = {origin.x + context.brushOrigin.x, origin.y + context.brushOrigin.y};
    uint32_t gaps = toPixel(context.backColour);
    forVisible(context, area, [&](Surface& surface, int y, int left, int right) {
        for (int x = left; x < right; ++x)
            surface.setPixel(x, y, ((x - origin.x) - (y - origin.y)) % 8 ? gaps : brush.colour);
    });
}

}

using namespace plat;

// ---- Lines

BOOL MoveToEx(HDC handle, int x, int y, POINT* old)
{
    Context* context = contextOf(handle);
    if (!context)
        return FALSE;
    POINT before = std::exchange(context->position, {x, y});
    if (old)
        *old = before;
    if (context->inPath)
        context->path.push_back({{double(x), double(y)}});
    return TRUE;
}

BOOL LineTo(HDC handle, int x, int y)
{
    Context* context = contextOf(handle);
    if (context)
        lineTo(*context, {double(x), double(y)});
    return context != nullptr;
}

BOOL Polyline(HDC handle, const POINT* points, int count)
{
    Context* context = contextOf(handle);
    if (!context)
        return FALSE;
    for (int i = 0; i + 1 < count; ++i)
        strokeLine(*context, points[i], points[i + 1], context->pen());
    return TRUE;
}

// ---- Shapes

BOOL Polygon(HDC handle, const POINT* points, int count)
{
    Context* context = contextOf(handle);
    if (!context)
        return FALSE;
    Figure figure = figureOf(points, count);
    fillRegion(*context, polygonRegion({figure}, drawableBounds(*context)), context->brush());
    strokeFigure(*context, figure, context->pen());
    return TRUE;
}

BOOL RoundRect(HDC handle, int l, int t, int r, int b, int cornerWidth, int cornerHeight)
{
    Context* context = contextOf(handle);
    if (context)
        drawShape(*context, {l, t, r, b}, cornerWidth, cornerHeight);
    return context != nullptr;
}

BOOL Rectangle(HDC handle, int l, int t, int r, int b)
{
    return RoundRect(handle, l, t, r, b, 0, 0);
}

BOOL Ellipse(HDC handle, int l, int t, int r, int b)
{
    return RoundRect(handle, l, t, r, b, r - l, b - t);
}

int FillRect(HDC handle, const RECT* area, HBRUSH brush)
{
    Context* context = contextOf(handle);
    DrawObject* paint = objectOf(brush, DrawObject::Brush);
    if (!context || !area || !paint)
        return 0;
    fillArea(*context, *area, *paint);
    return 1;
}

int FrameRect(HDC handle, const RECT* area, HBRUSH brush)
{
    Context* context = contextOf(handle);
    DrawObject* paint = objectOf(brush, DrawObject::Brush);
    if (!context || !area || !paint)
        return 0;
    Region frame(*area);
    frame.subtract(innerPart(frame, 1, 1));
    fillRegion(*context, frame, *paint);
    return 1;
}

BOOL InvertRect(HDC handle, const RECT* area)
{
    Context* context = contextOf(handle);
    if (!context || !area)
        return FALSE;
    forVisible(*context, *area, invertRow);
    return TRUE;
}

BOOL DrawFocusRect(HDC handle, const RECT* area)
{
    Context* context = contextOf(handle);
    if (!context || !area)
        return FALSE;
    POINT origin = context->target().origin;
    Region outline(*area);
    outline.subtract(innerPart(outline, 1, 1));
    for (const RECT& side : outline.rects())
        forVisible(*context, side, [&](Surface& surface, int y, int left, int right) {
            for (int x = left; x < right; ++x)
                if ((x - origin.x + y - origin.y) % 2 == 0) // a middle grey inverted is the same grey
                    surface.setPixel(x, y, surface.pixel(x, y) ^ 0x808080);
        });
    return TRUE;
}

// ---- Regions

HRGN CreatePolygonRgn(const POINT* points, int count, int)
{
    constexpr LONG kFar = 1 << 20;
    auto object = std::make_unique<DrawObject>();
    object->kind = DrawObject::Clip;
    object->region = polygonRegion({figureOf(points, count)}, {-kFar, -kFar, kFar, kFar});
    return static_cast<HRGN>(addObject(std::move(object)));
}

// A frame of that width; without a width the whole region.
static BOOL paintRegion(HDC handle, HRGN region, HBRUSH brush, int w, int h)
{
    Context* context = contextOf(handle);
    DrawObject *shape = objectOf(region, DrawObject::Clip), *paint = objectOf(brush, DrawObject::Brush);
    if (!context || !shape || !paint)
        return FALSE;
    Region painted = shape->region;
    if (w || h)
        painted.subtract(innerPart(painted, w, h));
    fillRegion(*context, painted, *paint);
    return TRUE;
}

BOOL FillRgn(HDC handle, HRGN region, HBRUSH brush)
{
    return paintRegion(handle, region, brush, 0, 0);
}

BOOL FrameRgn(HDC handle, HRGN region, HBRUSH brush, int w, int h)
{
    return paintRegion(handle, region, brush, w, h);
}

// ---- Paths

BOOL BeginPath(HDC handle)
{
    Context* context = contextOf(handle);
    if (!context)
        return FALSE;
    context->path.clear();
    context->inPath = true;
    return TRUE;
}

BOOL EndPath(HDC handle)
{
    Context* context = contextOf(handle);
    return context && std::exchange(context->inPath, false);
}

BOOL FillPath(HDC handle)
{
    Context* context = contextOf(handle);
    if (!context || context->inPath)
        return FALSE;
    std::vector<Figure> figures = std::move(context->path);
    context->path.clear();
    fillRegion(*context, polygonRegion(figures, drawableBounds(*context)), context->brush());
    // With its edge: a disc is as wide on the right as on the left of its centre.
    for (const Figure& figure : figures)
        strokeFigure(*context, figure, context->brush());
    return TRUE;
}

BOOL AngleArc(HDC handle, int x, int y, DWORD radius, float start, float sweep)
{
    Context* context = contextOf(handle);
    if (!context)
        return FALSE;
    int steps = std::clamp(int(std::abs(sweep) * std::sqrt(double(radius)) / 8), 4, 1000);
    for (int i = 0; i <= steps; ++i) {
        double angle = (double(start) + double(sweep) * i / steps) * std::numbers::pi / 180;
        lineTo(*context, {x + radius * std::cos(angle), y - radius * std::sin(angle)});
    }
    return TRUE;
}
