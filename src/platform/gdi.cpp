// Drawing contexts and the objects selected into them.
#include "platform/context.h"

#include "platform/core.h"

#include <algorithm>

namespace plat
{

namespace
{

HandleTable<DrawObject>& objects()
{
    static auto* table = new HandleTable<DrawObject>;
    return *table;
}

HandleTable<Context>& contexts()
{
    static auto* table = new HandleTable<Context>;
    return *table;
}

void release(DrawObject* object)
{
    if (--object->selections == 0 && object->deleted)
        objects().take(object->handle);
}

HGDIOBJ addPaint(DrawObject::Kind kind, COLORREF colour, int width = 1, bool hatched = false, bool none = false)
{
    auto object = std::make_unique<DrawObject>();
    object->kind = kind;
    object->colour = toPixel(colour);
    object->width = std::max(width, 1);
    object->hatched = hatched;
    object->none = none;
    return addObject(std::move(object));
}

HGDIOBJ makeStock(int which)
{
    switch (which) {
    case WHITE_BRUSH:
        return addPaint(DrawObject::Brush, 0xFFFFFF);
    case BLACK_BRUSH:
        return addPaint(DrawObject::Brush, 0);
    case NULL_BRUSH:
        return addPaint(DrawObject::Brush, 0, 1, false, true);
    case WHITE_PEN:
        return addPaint(DrawObject::Pen, 0xFFFFFF);
    case BLACK_PEN:
        return addPaint(DrawObject::Pen, 0);
    case NULL_PEN:
        return addPaint(DrawObject::Pen, 0, 1, false, true);
    case DEFAULT_FONT:
        return CreateFont(0, 0, 0, 0, FW_NORMAL, 0, 0, 0, DEFAULT_CHARSET, 0, 0, 0, 0, "");
    case EMPTY_BITMAP: {
        auto bitmap = std::make_unique<DrawObject>();
        bitmap->kind = DrawObject::Bitmap;
        bitmap->surface = std::make_unique<Surface>(0, 0);
        return addObject(std::move(bitmap));
    }
    }
    return nullptr;
}

HDC addContext(Context::Kind kind, HWND window = nullptr, bool overChildren = false, const Region* update = nullptr)
{
    auto context = std::make_unique<Context>();
    context->kind = kind;
    context->window = window;
    context->overChildren = overChildren;
    if (update)
        context->update = *update;
    return static_cast<HDC>(contexts().add(std::move(context)));
}

}

HGDIOBJ addObject(std::unique_ptr<DrawObject> object)
{
    DrawObject* added = object.get();
    return added->handle = objects().add(std::move(object));
}

bool isSelected(const Typeface& typeface)
{
    const std::vector<DrawObject*> all = objects().all();
    return std::any_of(all.begin(), all.end(),
                       [&](const DrawObject* o) { return o->typeface == &typeface && o->selections; });
}

DrawObject* objectOf(const void* handle, DrawObject::Kind kind)
{
    DrawObject* object = objects().find(handle);
    return object && object->kind == kind ? object : nullptr;
}

Context* contextOf(HDC handle)
{
    Context* context = contexts().find(handle);
    if (!context)
        SetLastError(ERROR_INVALID_PARAMETER);
    return context;
}

Context::Context()
{
    for (int stock : {int(BLACK_PEN), int(WHITE_BRUSH), int(DEFAULT_FONT), int(EMPTY_BITMAP)})
        select(*objects().find(GetStockObject(stock)));
}

Context::~Context()
{
    for (DrawObject* object : selected)
        release(object);
}

DrawObject* Context::select(DrawObject& object)
{
    ++object.selections;
    return std::exchange(selected[object.kind], &object);
}

const DrawTarget& Context::target()
{
    if (m_known && (kind != Window || m_layout == windowLayout))
        return m_target;
    m_target = {};
    if (kind == Window) {
        m_target = windowTarget(window, overChildren);
    } else {
        m_target.surface = selected[DrawObject::Bitmap]->surface.get();
        m_target.visible = Region(m_target.surface->area());
    }
    for (const std::optional<Region>* limit : {&update, &clip})
        if (*limit) {
            Region part = **limit;
            part.move(m_target.origin.x, m_target.origin.y);
            m_target.visible.intersect(part);
        }
    m_layout = windowLayout;
    m_known = true;
    return m_target;
}

void removeTexts(Context& context, const RECT& area)
{
    const DrawTarget& target = context.target();
    if (!target.surface || target.surface->texts().empty())
        return;
    RECT there = moved(area, target.origin.x, target.origin.y);
    for (const RECT& piece : target.visible.rects())
        if (RECT part = common(piece, there); !isEmpty(part))
            target.surface->removeTexts(part);
}

void noteText(Context& context, const RECT& area, std::string utf8)
{
    const DrawTarget& target = context.target();
    RECT there = moved(area, target.origin.x, target.origin.y);
    POINT at = middle(there);
    if (!target.surface || !target.visible.contains(at.x, at.y))
        return;
    // What stood here is written over. Programs also clear a picture by its memory, which nobody hears of.
    target.surface->removeTexts(there);
    target.surface->addText(there, std::move(utf8));
}

}

using namespace plat;

// ---- Objects

HGDIOBJ GetStockObject(int which)
{
    static std::map<int, HGDIOBJ> made;
    HGDIOBJ& stock = made[which];
    if (!stock && (stock = makeStock(which)))
        objects().find(stock)->selections++;
    return stock;
}

HPEN CreatePen(int, int width, COLORREF colour)
{
    return static_cast<HPEN>(addPaint(DrawObject::Pen, colour, width));
}

HBRUSH CreateSolidBrush(COLORREF colour)
{
    return static_cast<HBRUSH>(addPaint(DrawObject::Brush, colour));
}

HBRUSH plat::greyBrush(int value)
{
    static HBRUSH made[256];
    HBRUSH& brush = made[value & 255];
    return brush ? brush : brush = CreateSolidBrush(RGB(value, value, value));
}

HBRUSH CreateHatchBrush(int, COLORREF colour)
{
    return static_cast<HBRUSH>(addPaint(DrawObject::Brush, colour, 1, true));
}

HGDIOBJ SelectObject(HDC handle, HGDIOBJ wanted)
{
    Context* context = contextOf(handle);
    DrawObject* object = objects().find(wanted);
    if (!context || !object || object->kind == DrawObject::Clip)
        return nullptr;
    DrawObject* old = context->select(*object);
    if (object->kind == DrawObject::Bitmap)
        context->clipChanged();
    HGDIOBJ replaced = old->handle;
    release(old);
    return replaced;
}

BOOL DeleteObject(HGDIOBJ handle)
{
    DrawObject* object = objects().find(handle);
    if (!object)
        return FALSE;
    object->deleted = true;
    if (!object->selections)
        objects().take(handle);
    return TRUE;
}

// ---- Contexts

HDC GetDC(HWND window)
{
    return window && !windowOf(window) ? nullptr : addContext(window ? Context::Window : Context::Screen, window);
}

HDC GetDCEx(HWND window, HRGN, DWORD)
{
    return window && !windowOf(window) ? nullptr : addContext(window ? Context::Window : Context::Screen, window, true);
}

HDC CreateCompatibleDC(HDC)
{
    return addContext(Context::Memory);
}

BOOL DeleteDC(HDC context)
{
    return contexts().take(context) != nullptr;
}

int ReleaseDC(HWND, HDC context)
{
    return DeleteDC(context);
}

HDC BeginPaint(HWND handle, PAINTSTRUCT* paint)
{
    Window* window = windowOf(handle);
    if (!window || !paint)
        return nullptr;
    bool erase = false;
    Region part = takeInvalid(*window, erase);
    *paint = {addContext(Context::Window, handle, false, &part), FALSE, part.bounds()};
    if (erase) {
        try {
            paint->fErase = !SendMessage(handle, WM_ERASEBKGND, reinterpret_cast<WPARAM>(paint->hdc), 0);
        } catch (...) {
            DeleteDC(paint->hdc);
            throw;
        }
    }
    return paint->hdc;
}

BOOL EndPaint(HWND, const PAINTSTRUCT* paint)
{
    return paint && DeleteDC(paint->hdc);
}

// ---- The state of a context

BOOL SetBrushOrgEx(HDC handle, int x, int y, POINT* old)
{
    Context* context = contextOf(handle);
    if (!context)
        return FALSE;
    POINT before = std::exchange(context->brushOrigin, {x, y});
    if (old)
        *old = before;
    return TRUE;
}

int SetBkMode(HDC handle, int mode)
{
    Context* context = contextOf(handle);
    return !context ? 0 : std::exchange(context->opaque, mode == OPAQUE) ? OPAQUE : TRANSPARENT;
}

COLORREF SetBkColor(HDC handle, COLORREF colour)
{
    Context* context = contextOf(handle);
    return context ? std::exchange(context->backColour, colour & 0xFFFFFF) : 0;
}

COLORREF SetTextColor(HDC handle, COLORREF colour)
{
    Context* context = contextOf(handle);
    return context ? std::exchange(context->textColour, colour & 0xFFFFFF) : 0;
}

namespace
{

// Answers how the region looks: 1 empty, 2 one rectangle, 3 several.
int setClip(Context& context, std::optional<Region> clip)
{
    context.clip = std::move(clip);
    context.clipChanged();
    size_t pieces = context.clip ? context.clip->rects().size() : 1;
    return pieces == 0 ? 1 : pieces == 1 ? 2 : 3;
}

}

int IntersectClipRect(HDC handle, int l, int t, int r, int b)
{
    Context* context = contextOf(handle);
    if (!context)
        return 0;
    Region part(RECT{l, t, r, b});
    if (context->clip)
        part.intersect(*context->clip);
    return setClip(*context, std::move(part));
}

int SelectClipRgn(HDC handle, HRGN region)
{
    Context* context = contextOf(handle);
    DrawObject* clip = region ? objectOf(region, DrawObject::Clip) : nullptr;
    if (!context || (region && !clip))
        return 0;
    return setClip(*context, clip ? std::optional(clip->region) : std::nullopt);
}
