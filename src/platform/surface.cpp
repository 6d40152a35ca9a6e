#include "platform/surface.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <utility>

namespace plat
{

// ---- Rectangles

RECT common(const RECT& a, const RECT& b)
{
    RECT r{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
    return isEmpty(r) ? RECT{} : r;
}

RECT hull(const RECT& a, const RECT& b)
{
    if (isEmpty(a))
        return b;
    if (isEmpty(b))
        return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

RECT moved(const RECT& r, int dx, int dy)
{
    return {r.left + dx, r.top + dy, r.right + dx, r.bottom + dy};
}

// ---- Regions

namespace
{

constexpr LONG kFar = INT32_MAX;

const RECT* nextBand(const RECT* r, const RECT* end)
{
    LONG top = r->top;
    while (r != end && r->top == top)
        ++r;
    return r;
}

// How far the state at `at` lasts for a piece [from, to), and whether `at` lies in it.
struct Reach {
    bool inside;
    LONG until;
};
Reach reach(bool exists, LONG from, LONG to, LONG at)
{
    if (!exists)
        return {false, kFar};
    return at >= from ? Reach{true, to} : Reach{false, from};
}

}

Region::Region(const RECT& area)
{
    if (!isEmpty(area)) {
        m_rects.push_back(area);
        m_bounds = area;
    }
}

Region::Region(std::vector<RECT> bands) : m_rects(std::move(bands))
{
    findBounds();
}

void Region::findBounds()
{
    m_bounds = {};
    for (const RECT& r : m_rects)
        m_bounds = hull(m_bounds, r);
}

bool Region::contains(int x, int y) const
{
    if (!plat::contains(m_bounds, x, y))
        return false;
    for (const RECT& r : m_rects)
        if (plat::contains(r, x, y))
            return true;
    return false;
}

// Walks both sets band by band and within a band piece by piece; `keep` decides from the two memberships.
template <class Keep>
void Region::combine(const Region& other, Keep keep)
{
    std::vector<RECT> out;
    size_t lastBand = 0;
    const RECT *a = m_rects.data(), *aEnd = a + m_rects.size();
    const RECT *b = other.m_rects.data(), *bEnd = b + other.m_rects.size();
    LONG y = std::min(m_bounds.top, other.m_bounds.top);
    while (a != aEnd || b != bEnd) {
        Reach ra = reach(a != aEnd, a != aEnd ? a->top : 0, a != aEnd ? a->bottom : 0, y);
        Reach rb = reach(b != bEnd, b != bEnd ? b->top : 0, b != bEnd ? b->bottom : 0, y);
        LONG bottom = std::min(ra.until, rb.until);
        const RECT* aNext = ra.inside ? nextBand(a, aEnd) : a;
        const RECT* bNext = rb.inside ? nextBand(b, bEnd) : b;

        size_t band = out.size();
        const RECT *i = a, *j = b;
        LONG x = INT32_MIN;
        while (i != aNext || j != bNext) {
            Reach xa = reach(i != aNext, i != aNext ? i->left : 0, i != aNext ? i->right : 0, x);
            Reach xb = reach(j != bNext, j != bNext ? j->left : 0, j != bNext ? j->right : 0, x);
            LONG right = std::min(xa.until, xb.until);
            if (keep(xa.inside, xb.inside)) {
                if (out.size() > band && out.back().right == x)
                    out.back().right = right;
                else
                    out.push_back({x, y, right, bottom});
            }
            i += xa.inside && xa.until == right;
            j += xb.inside && xb.until == right;
            x = right;
        }

        // A band with the same pieces as the one right above continues it.
        size_t pieces = out.size() - band;
        bool same = pieces && band - lastBand == pieces && out[lastBand].bottom == y;
        for (size_t k = 0; same && k < pieces; ++k)
            same = out[lastBand + k].left == out[band + k].left && out[lastBand + k].right == out[band + k].right;
        if (same) {
            out.resize(band);
            for (size_t k = lastBand; k < band; ++k)
                out[k].bottom = bottom;
        } else if (pieces) {
            lastBand = band;
        }

        if (ra.inside && ra.until == bottom)
            a = aNext;
        if (rb.inside && rb.until == bottom)
            b = bNext;
        y = bottom;
    }
    m_rects = std::move(out);
    findBounds();
}

void Region::add(const Region& other)
{
    if (empty())
        *this = other;
    else if (!other.empty())
        combine(other, [](bool a, bool b) { return a || b; });
}

void Region::subtract(const Region& other)
{
    if (!isEmpty(common(m_bounds, other.m_bounds)))
        combine(other, [](bool a, bool b) { return a && !b; });
}

void Region::intersect(const Region& other)
{
    if (isEmpty(common(m_bounds, other.m_bounds)))
        *this = Region();
    else if (other.m_rects.size() != 1 || !plat::contains(other.m_bounds, m_bounds))
        combine(other, [](bool a, bool b) { return a && b; });
}

void Region::move(int dx, int dy)
{
    for (RECT& r : m_rects)
        r = moved(r, dx, dy);
    m_bounds = moved(m_bounds, dx, dy);
}

// ---- Surfaces

namespace
{

// Images by the address of their memory. Never destroyed: images in other static objects may die later.
std::map<const void*, Surface*>& surfacesByMemory()
{
    static auto* all = new std::map<const void*, Surface*>;
    return *all;
}

}

Surface::Surface(int width, int height, int bits, bool bottomUp) : m_pixelBytes(bits / 8), m_bottomUp(bottomUp)
{
    allocate(width, height);
}

Surface::~Surface()
{
    surfacesByMemory().erase(m_memory.data());
}

void Surface::allocate(int width, int height)
{
    m_width = std::max(width, 0);
    m_height = std::max(height, 0);
    ptrdiff_t rowBytes = (ptrdiff_t(m_width) * m_pixelBytes + 3) & ~ptrdiff_t(3);
    // Never without memory: its address names the image, also one of 0 × 0.
    m_memory = std::vector<uint8_t>(std::max<size_t>(size_t(rowBytes) * size_t(m_height), 4));
    surfacesByMemory()[m_memory.data()] = this;
    m_pitch = m_bottomUp ? -rowBytes : rowBytes;
    m_top = m_memory.data() + (m_bottomUp && m_height ? rowBytes * (m_height - 1) : 0);
}

void Surface::resize(int width, int height)
{
    if (width == m_width && height == m_height)
        return;
    std::vector<uint8_t> old = std::move(m_memory);
    surfacesByMemory().erase(old.data());
    const uint8_t* oldTop = m_top;
    ptrdiff_t oldPitch = m_pitch;
    int rows = std::min(m_height, std::max(height, 0));
    size_t bytes = size_t(std::min(m_width, std::max(width, 0))) * size_t(m_pixelBytes);
    allocate(width, height);
    for (int y = 0; bytes && y < rows; ++y)
        std::memcpy(row(y), oldTop + y * oldPitch, bytes);
    std::erase_if(m_texts, [this](const DrawnText& t) { return !contains(area(), middle(t.area)); });
    m_changes.clear();
    change(area());
}

uint32_t Surface::pixel(int x, int y) const
{
    const uint8_t* p = row(y) + x * m_pixelBytes;
    return uint32_t(p[0]) | uint32_t(p[1]) << 8 | uint32_t(p[2]) << 16;
}

void Surface::setPixel(int x, int y, uint32_t value)
{
    uint8_t* p = row(y) + x * m_pixelBytes;
    p[0] = uint8_t(value);
    p[1] = uint8_t(value >> 8);
    p[2] = uint8_t(value >> 16);
}

void Surface::fillRow(int y, int left, int right, uint32_t value)
{
    if (m_pixelBytes == 4) {
        uint8_t* p = row(y);
        for (int x = left; x < right; ++x)
            std::memcpy(p + x * 4, &value, 4);
    } else {
        for (int x = left; x < right; ++x)
            setPixel(x, y, value);
    }
}

void Surface::addText(const RECT& area, std::string text)
{
    m_texts.push_back({area, std::move(text)});
}

void Surface::removeTexts(const RECT& area)
{
    std::erase_if(m_texts, [&area](const DrawnText& t) { return contains(area, middle(t.area)); });
}

std::vector<RECT> Surface::takeChanges()
{
    return std::exchange(m_changes, {});
}

void Surface::change(const RECT& wanted)
{
    constexpr size_t kMost = 16;
    RECT area = common(wanted, this->area());
    if (isEmpty(area))
        return;
    for (const RECT& r : m_changes)
        if (contains(r, area))
            return;
    std::erase_if(m_changes, [&area](const RECT& r) { return contains(area, r); });
    if (m_changes.size() < kMost) {
        m_changes.push_back(area);
        return;
    }
    // Full: the rectangle that grows least takes it in.
    auto growth = [&area](const RECT& r) {
        RECT h = hull(r, area);
        return int64_t(h.right - h.left) * (h.bottom - h.top) - int64_t(r.right - r.left) * (r.bottom - r.top);
    };
    RECT& best = *std::min_element(m_changes.begin(), m_changes.end(),
                                   [&](const RECT& a, const RECT& b) { return growth(a) < growth(b); });
    best = hull(best, area);
}

Surface* Surface::ofMemory(const void* bits)
{
    auto& all = surfacesByMemory();
    auto found = all.find(bits);
    return found == all.end() ? nullptr : found->second;
}

}
