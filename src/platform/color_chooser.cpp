// The colour chooser: a field of hues and saturations, a bar for the brightness, numbers, and 16 colours to keep.
#include "platform/context.h"
#include "platform/form.h"
#include "platform/own.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

using namespace plat;

namespace
{

constexpr int kFieldWidth = 240, kFieldHeightPixels = 180, kBarWidth = 20, kColumnWidth = 120, kWell = 20;
constexpr int kOwnColours = 16, kWellsInRow = 8;
constexpr int kWidth = 3 * kFormEdge + kFieldWidth + kFormGap + kBarWidth + kColumnWidth;
constexpr int kWellsTop = kFormEdge + kFieldHeightPixels + kFormEdge;
constexpr int kHeight = kWellsTop + 2 * (kWell + 4) + kFormEdge + kButtonHeight;

enum : int { kRed = 101, kGreen, kBlue, kField, kBar, kSample, kWells, kKeep };

struct Hsv {
    double hue = 0, saturation = 0, value = 0; // each 0 to 1
};

COLORREF toRgb(const Hsv& c)
{
    auto channel = [&](double offset) {
        double k = std::fmod(offset + c.hue * 6, 6);
        return int(std::lround(255 * c.value * (1 - c.saturation * std::clamp(std::min(k, 4 - k), 0.0, 1.0))));
    };
    return RGB(channel(5), channel(3), channel(1));
}

// A grey has no hue and black no saturation: there the old ones stay, so that the mark doesn't jump.
Hsv toHsv(COLORREF colour, const Hsv& old)
{
    double r = GetRValue(colour) / 255.0, g = GetGValue(colour) / 255.0, b = GetBValue(colour) / 255.0;
    double most = std::max({r, g, b}), spread = most - std::min({r, g, b});
    Hsv c{old.hue, most > 0 ? spread / most : old.saturation, most};
    if (spread > 0) {
        double sixth = most == r ? (g - b) / spread : most == g ? 2 + (b - r) / spread : 4 + (r - g) / spread;
        c.hue = sixth / 6 - std::floor(sixth / 6);
    }
    return c;
}

class ColourForm : public Form
{
public:
    ColourForm(COLORREF colour, COLORREF* own) : Form(nullptr, "Color", kWidth, kHeight), m_own(own), m_old(colour)
    {
        int x = kFormEdge, y = kFormEdge;
        addPart(kField, {x, y, x + kFieldWidth, y + kFieldHeightPixels}, &ColourForm::paintField,
                &ColourForm::pickInField);
        x += kFieldWidth + kFormGap;
        addPart(kBar, {x, y, x + kBarWidth, y + kFieldHeightPixels}, &ColourForm::paintBar, &ColourForm::pickInBar);
        x += kBarWidth + kFormEdge;
        addPart(kSample, {x, y, x + kColumnWidth, y + 56}, &ColourForm::paintSample, nullptr);
        y += 56 + kFormEdge;
        for (auto [id, label] : {std::pair(int(kRed), "Red:"), {kGreen, "Green:"}, {kBlue, "Blue:"}}) {
            addText(0, label, {x, y + 4, x + 50, y + 4 + kLineHeight});
            addField(id, "", {x + 50, y, x + kColumnWidth, y + kFieldHeight});
            y += kFieldHeight + kFormGap;
        }
        int wells = kWellsInRow * (kWell + 4);
        addPart(kWells, {kFormEdge, kWellsTop, kFormEdge + wells, kWellsTop + 2 * (kWell + 4)}, &ColourForm::paintWells,
                &ColourForm::pickWell);
        addButton(
            kKeep, "Keep",
            {kFormEdge + wells + kFormGap, kWellsTop, kFormEdge + wells + kFormGap + 60, kWellsTop + kButtonHeight});
        addAnswers(kWidth - kFormEdge, kHeight - kFormEdge - kButtonHeight, "OK", "Cancel");
        setColour(colour);
        gotFocus(item(kRed));
    }

    bool accepted() const { return m_accepted; }
    COLORREF colour() const { return m_colour; }

    void changed(int) override // one of the numbers
    {
        int channels[3] = {};
        for (int i = 0; i < 3; ++i)
            channels[i] = std::clamp(std::atoi(text(kRed + i).c_str()), 0, 255);
        m_colour = RGB(channels[0], channels[1], channels[2]);
        m_hsv = toHsv(m_colour, m_hsv);
        repaint();
    }

    bool set(const std::string& name, const std::string& value) override
    {
        int r, g, b;
        if (name != "color" || std::sscanf(value.c_str(), "%d,%d,%d", &r, &g, &b) != 3)
            return Form::set(name, value);
        setColour(RGB(r, g, b));
        return true;
    }

protected:
    void command(int id, HWND button) override
    {
        if (id == kKeep) {
            if (m_own[nextWell()])
                std::rotate(m_own, m_own + 1, m_own + kOwnColours);
            m_own[nextWell()] = m_colour;
            return repaint();
        }
        m_accepted = button && id == IDOK;
        close();
    }

private:
    using Paint = void (ColourForm::*)(HDC, const RECT&);
    using Pick = void (ColourForm::*)(POINT);

    void addPart(int id, const RECT& place, Paint paint, Pick pick)
    {
        auto canvas = std::make_unique<Canvas>();
        canvas->paint = [this, paint](HDC context, const RECT& area) { (this->*paint)(context, area); };
        if (pick)
            canvas->mouse = [this, pick](UINT, POINT at) { (this->*pick)(at); };
        addCanvas(id, place, std::move(canvas));
    }

    void repaint()
    {
        for (int id : {kField, kBar, kSample, kWells})
            InvalidateRect(item(id), nullptr, FALSE);
    }
    void showNumbers()
    {
        int channels[3] = {GetRValue(m_colour), GetGValue(m_colour), GetBValue(m_colour)};
        for (int i = 0; i < 3; ++i) {
            setText(kRed + i, std::to_string(channels[i]));
            SendMessage(item(kRed + i), EM_SETSEL, 0, -1); // for what is typed next
        }
    }
    void setColour(COLORREF colour)
    {
        m_colour = colour & 0xFFFFFF;
        m_hsv = toHsv(m_colour, m_hsv);
        showNumbers();
        repaint();
    }
    void setHsv(const Hsv& c)
    {
        m_hsv = c;
        m_colour = toRgb(c);
        showNumbers();
        repaint();
    }

    // ---- The parts

    // Fills an area from a colour for each pixel.
    template <class Colour>
    static void paintPixels(HDC context, const RECT& area, Colour colour)
    {
        Surface picture(area.right, area.bottom);
        for (int y = 0; y < area.bottom; ++y)
            for (int x = 0; x < area.right; ++x)
                picture.setPixel(x, y, toPixel(colour(x / double(area.right - 1), y / double(area.bottom - 1))));
        BITMAPINFO info{};
        info.bmiHeader = {40, area.right, -area.bottom, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
        SetDIBitsToDevice(context, 0, 0, DWORD(area.right), DWORD(area.bottom), 0, 0, 0, UINT(area.bottom),
                          picture.memory(), &info, DIB_RGB_COLORS);
        FrameRect(context, &area, greyBrush(0));
    }
    void paintField(HDC context, const RECT& area)
    {
        paintPixels(context, area, [](double x, double y) { return toRgb({x, 1 - y, 1}); });
        int x = int(m_hsv.hue * (area.right - 1)), y = int((1 - m_hsv.saturation) * (area.bottom - 1));
        Selection hollow(context, GetStockObject(NULL_BRUSH));
        Ellipse(context, x - 5, y - 5, x + 6, y + 6);
        Selection white(context, GetStockObject(WHITE_PEN));
        Ellipse(context, x - 4, y - 4, x + 5, y + 5);
    }
    void paintBar(HDC context, const RECT& area)
    {
        paintPixels(context, area, [this](double, double y) { return toRgb({m_hsv.hue, m_hsv.saturation, 1 - y}); });
        int y = int((1 - m_hsv.value) * (area.bottom - 1));
        RECT mark{0, y - 2, area.right, y + 3}, inner{1, y - 1, area.right - 1, y + 2};
        FrameRect(context, &mark, greyBrush(0));
        FrameRect(context, &inner, greyBrush(0xFF));
    }
    void paintSample(HDC context, const RECT& area)
    {
        // The new colour above the old one.
        RECT upper{0, 0, area.right, area.bottom / 2}, lower{0, area.bottom / 2, area.right, area.bottom};
        fill(context, upper, m_colour);
        fill(context, lower, m_old);
        FrameRect(context, &area, greyBrush(0));
    }
    void paintWells(HDC context, const RECT& area)
    {
        FillRect(context, &area, greyBrush(kFormGround));
        for (int i = 0; i < kOwnColours; ++i) {
            RECT well = wellRect(i);
            fill(context, well, m_own[i]);
            FrameRect(context, &well, greyBrush(i == nextWell() ? 0xFF : 0));
        }
    }
    static RECT wellRect(int i)
    {
        int x = i % kWellsInRow * (kWell + 4), y = i / kWellsInRow * (kWell + 4);
        return {x, y, x + kWell, y + kWell};
    }
    static void fill(HDC context, const RECT& area, COLORREF colour)
    {
        HBRUSH brush = CreateSolidBrush(colour);
        FillRect(context, &area, brush);
        DeleteObject(brush);
    }

    void pickInField(POINT at)
    {
        setHsv({std::clamp(at.x / double(kFieldWidth - 1), 0.0, 1.0),
                1 - std::clamp(at.y / double(kFieldHeightPixels - 1), 0.0, 1.0),
                m_hsv.value > 0 ? m_hsv.value : 1}); // from black, a colour is wanted
    }
    void pickInBar(POINT at)
    {
        setHsv({m_hsv.hue, m_hsv.saturation, 1 - std::clamp(at.y / double(kFieldHeightPixels - 1), 0.0, 1.0)});
    }
    void pickWell(POINT at)
    {
        for (int i = 0; i < kOwnColours; ++i)
            if (contains(wellRect(i), at))
                setColour(m_own[i]);
    }
    // The first black one, which is free: "Keep" fills it. Without any the oldest colour makes room for a last one.
    int nextWell() const
    {
        return std::min(int(std::find(m_own, m_own + kOwnColours, COLORREF(0)) - m_own), kOwnColours - 1);
    }

    COLORREF* m_own;
    COLORREF m_old, m_colour = 0;
    Hsv m_hsv;
    bool m_accepted = false;
};

}

bool plat::chooseColor(HWND, COLORREF& colour, COLORREF custom[16])
{
    ColourForm form(colour, custom);
    form.run();
    if (form.accepted())
        colour = form.colour();
    return form.accepted();
}
