// Which pixels a window owns, which of them must be repainted, and how finished images reach the display.
//
// A window owns the pixels of its client area that no higher sibling of it or of its ancestors covers, and, with the
// clip-children style, no child. So whatever changes the tree only has to tell the windows that gain pixels.
#include "platform/core.h"

namespace plat
{

unsigned windowLayout = 0;

static RECT frameInClient(const Window& w)
{
    RECT client = w.clientOnFrame();
    return {-client.left, -client.top, w.frame.right - w.frame.left - client.left,
            w.frame.bottom - w.frame.top - client.top};
}

static bool isShown(const Window* w)
{
    return w->style & WS_VISIBLE;
}

// What the window owns of `area` (in its client coordinates), in its client coordinates.
static Region owned(const Window& window, const RECT& area, bool overChildren)
{
    Region region(area);
    auto without = [&](const Window& other, int x, int y) {
        RECT covered = moved(other.frame, x, y);
        if (isShown(&other) && !isEmpty(common(covered, region.bounds())))
            region.subtract(Region(covered));
    };
    if (window.style & WS_CLIPCHILDREN && !overChildren)
        for (const Window* child : window.children)
            without(*child, 0, 0);
    int x = 0, y = 0; // the client area of `w`, seen from the window
    for (const Window* w = &window; w->parent && !region.empty(); w = w->parent) {
        RECT client = w->clientOnFrame();
        x -= w->frame.left + client.left;
        y -= w->frame.top + client.top;
        region.intersect(Region({x, y, x + w->parent->width(), y + w->parent->height()}));
        for (const Window* sibling : w->parent->children) {
            if (sibling == w)
                break;
            without(*sibling, x, y);
        }
    }
    return region;
}

DrawTarget windowTarget(HWND handle, bool overChildren)
{
    DrawTarget target;
    Window* window = windowOf(handle);
    if (!window || !window->visible())
        return target;
    Window& top = window->topLevel();
    POINT at = window->clientOnScreen(), origin = top.clientOnScreen();
    target.surface = top.image.get();
    target.origin = {at.x - origin.x, at.y - origin.y};
    target.visible = owned(*window, {0, 0, window->width(), window->height()}, overChildren);
    target.visible.move(target.origin.x, target.origin.y);
    return target;
}

// ---- Invalid areas

void invalidate(Window& window, Region area, bool erase, bool descendants)
{
    area.intersect(Region(frameInClient(window)));
    if (area.empty())
        return;
    window.invalid.add(area);
    window.erase |= erase;
    // Without the clip-children style it paints over its children.
    if (descendants || !(window.style & WS_CLIPCHILDREN))
        for (Window* child : window.children)
            if (isShown(child)) {
                RECT client = child->clientOnFrame();
                Region part = area;
                part.move(-child->frame.left - client.left, -child->frame.top - client.top);
                invalidate(*child, std::move(part), true, true);
            }
}

void invalidateAll(Window& window)
{
    if (window.visible())
        invalidate(window, Region(frameInClient(window)), true, true);
}

void uncover(Window& parent, const Region& area, size_t firstBelow)
{
    if (area.empty() || !parent.visible())
        return;
    invalidate(parent, area, true, false);
    for (size_t i = firstBelow; i < parent.children.size(); i++) {
        Window& below = *parent.children[i];
        RECT client = below.clientOnFrame();
        Region part = area;
        part.move(-below.frame.left - client.left, -below.frame.top - client.top);
        if (isShown(&below))
            invalidate(below, std::move(part), true, true);
    }
}

Region takeInvalid(Window& window, bool& erase)
{
    erase = window.erase;
    window.erase = false;
    Region area = std::move(window.invalid);
    window.invalid = {};
    area.intersect(Region({0, 0, window.width(), window.height()}));
    return area;
}

// A sunken edge: a dark line outside, then a soft shadow at the top and left.
static void paintEdge(Window& window)
{
    constexpr uint32_t outline = 0x333333, shadow = 0xCCCCCC, light = 0xFFFFFF;
    Surface* image = window.topLevel().image.get();
    POINT at = window.clientOnScreen(), origin = window.topLevel().clientOnScreen();
    RECT frame = frameInClient(window), inner = {frame.left + 1, frame.top + 1, frame.right - 1, frame.bottom - 1};
    Region ring = owned(window, frame, true);
    ring.subtract(Region({0, 0, window.width(), window.height()}));
    for (const RECT& r : ring.rects()) {
        RECT onImage = moved(r, at.x - origin.x, at.y - origin.y);
        for (LONG y = r.top; y < r.bottom; y++)
            for (LONG x = r.left; x < r.right; x++)
                image->setPixel(onImage.left + x - r.left, onImage.top + y - r.top,
                                !contains(inner, x, y)              ? outline
                                : x == inner.left || y == inner.top ? shadow
                                                                    : light);
        image->removeTexts(onImage);
        image->change(onImage);
    }
}

// Drops what other windows cover by now, and paints the edge. True when something is left for the window itself.
static bool mustPaint(Window& window)
{
    if (window.invalid.empty())
        return false;
    RECT client = {0, 0, window.width(), window.height()};
    Region edge = window.invalid;
    edge.subtract(Region(client));
    if (window.parent && !edge.empty())
        paintEdge(window);
    window.invalid.intersect(owned(window, client, false));
    return !window.invalid.empty();
}

static Window* nextToPaint(const std::vector<Window*>& siblings)
{
    for (Window* window : siblings)
        if (isShown(window)) {
            if (mustPaint(*window))
                return window;
            if (Window* found = nextToPaint(window->children))
                return found;
        }
    return nullptr;
}

Window* nextToPaint()
{
    return nextToPaint(topLevelWindows());
}

// ---- The display

void showChanges()
{
    for (Window* window : topLevelWindows())
        if (isShown(window))
            for (const RECT& r : window->image->takeChanges())
                outlet().copy(OutletWindow(window->handle), reinterpret_cast<const uint32_t*>(window->image->row(0)),
                              window->image->width(), {r.left, r.top, r.right, r.bottom});
    outlet().flush();
}

std::unique_ptr<Surface> screenImage(const RECT& area)
{
    constexpr uint32_t desktop = 0x6C7A89, caption = 0xD8D8D8;
    auto image = std::make_unique<Surface>(area.right - area.left, area.bottom - area.top);
    auto fill = [&](const RECT& part, uint32_t colour) {
        RECT r = common(moved(part, -area.left, -area.top), image->area());
        for (LONG y = r.top; y < r.bottom; y++)
            image->fillRow(y, r.left, r.right, colour);
    };
    fill(area, desktop);
    const std::vector<Window*>& windows = topLevelWindows();
    for (auto at = windows.rbegin(); at != windows.rend(); ++at) {
        const Window& window = **at;
        if (!isShown(&window))
            continue;
        fill(window.frame, caption);
        POINT origin = window.clientOnScreen();
        origin.x -= area.left;
        origin.y -= area.top;
        RECT r = common(moved(window.image->area(), origin.x, origin.y), image->area());
        for (LONG y = r.top; y < r.bottom; y++)
            for (LONG x = r.left; x < r.right; x++)
                image->setPixel(x, y, window.image->pixel(x - origin.x, y - origin.y));
    }
    return image;
}

COLORREF screenPixel(int x, int y)
{
    if (x < 0 || y < 0 || x >= GetSystemMetrics(SM_CXSCREEN) || y >= GetSystemMetrics(SM_CYSCREEN))
        return 0xFFFFFFFF;
    uint32_t pixel = 0;
    showChanges();
    if (outlet().readScreen({x, y, x + 1, y + 1}, &pixel))
        return toPixel(pixel & 0xFFFFFF);
    return toPixel(screenImage({x, y, x + 1, y + 1})->pixel(0, 0));
}

}

// ---- The known calls

BOOL InvalidateRect(HWND handle, const RECT* area, BOOL erase)
{
    plat::Window* window = plat::windowOf(handle);
    if (!window)
        return FALSE;
    RECT client = {0, 0, window->width(), window->height()};
    if (window->visible())
        plat::invalidate(*window, plat::Region(area ? plat::common(*area, client) : client), erase, false);
    return TRUE;
}

BOOL UpdateWindow(HWND handle)
{
    plat::Window* window = plat::windowOf(handle);
    if (!window)
        return FALSE;
    if (window->visible() && plat::mustPaint(*window))
        SendMessage(handle, WM_PAINT, 0, 0);
    plat::showChanges();
    return TRUE;
}
