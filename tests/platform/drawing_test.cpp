// Shapes, pictures and texts as the platform layer draws them, compared pixel by pixel with pictures written by hand.
#include "platform/context.h"

#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <random>

using namespace plat;

namespace
{

constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

// A white picture to draw on.
class Sheet
{
public:
    Sheet(int width, int height, int bits = 24) : width(width), height(height)
    {
        info.bmiHeader = {40, width, height, 1, WORD(bits), BI_RGB, 0, 0, 0, 0, 0};
        bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits_, nullptr, 0);
        dc = CreateCompatibleDC(nullptr);
        SelectObject(dc, bitmap);
        RECT all{0, 0, width, height};
        FillRect(dc, &all, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    }
    ~Sheet()
    {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    // "." white, "#" black, "r" red, "b" blue, "?" anything else; a line a row.
    std::string picture() const
    {
        std::string text;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                COLORREF c = GetPixel(dc, x, y);
                text += c == 0xFFFFFF ? '.' : c == 0 ? '#' : c == kRed ? 'r' : c == kBlue ? 'b' : '?';
            }
            text += '\n';
        }
        return text;
    }
    std::string texts() const
    {
        std::string all;
        for (const DrawnText& text : contextOf(dc)->target().surface->texts())
            all += text.text + "|";
        return all;
    }

    int width, height;
    BITMAPINFO info{};
    void* bits_ = nullptr;
    HBITMAP bitmap;
    HDC dc;
};

void selectPen(HDC dc, int width, COLORREF colour)
{
    HPEN pen = CreatePen(PS_SOLID, width, colour);
    SelectObject(dc, pen);
    DeleteObject(pen); // lives on while it is selected
}

void selectBrush(HDC dc, COLORREF colour)
{
    HBRUSH brush = CreateSolidBrush(colour);
    SelectObject(dc, brush);
    DeleteObject(brush);
}

struct Shape {
    const char* name;
    std::function<void(HDC)> draw;
    const char* picture;
};
const Shape kShapes[] = {
    {"a line without its last pixel",
     [](HDC dc) {
         MoveToEx(dc, 0, 0, nullptr);
         LineTo(dc, 7, 3);
     },
     R"(
##......
..##....
....##..
......#.
)"},
    {"the same line backwards",
     [](HDC dc) {
         MoveToEx(dc, 7, 3, nullptr);
         LineTo(dc, 0, 0);
     },
     R"(
.#......
..##....
....##..
......##
)"},
    {"a wide pen under a narrower one",
     [](HDC dc) {
         selectPen(dc, 4, kRed);
         MoveToEx(dc, 3, 3, nullptr);
         LineTo(dc, 7, 3);
         selectPen(dc, 2, 0);
         MoveToEx(dc, 3, 3, nullptr);
         LineTo(dc, 7, 3);
     },
     R"(
...........
..rrrrrr...
.r######r..
.r######r..
..rrrrrr...
...........
...........
)"},
    {"rectangle",
     [](HDC dc) {
         selectBrush(dc, kRed);
         Rectangle(dc, 1, 1, 6, 4);
     },
     R"(
.......
.#####.
.#rrr#.
.#####.
.......
)"},
    {"rounded rectangle",
     [](HDC dc) {
         selectBrush(dc, kRed);
         RoundRect(dc, 0, 0, 12, 10, 8, 8);
     },
     R"(
..########..
.#rrrrrrrr#.
#rrrrrrrrrr#
#rrrrrrrrrr#
#rrrrrrrrrr#
#rrrrrrrrrr#
#rrrrrrrrrr#
#rrrrrrrrrr#
.#rrrrrrrr#.
..########..
)"},
    {"ellipse",
     [](HDC dc) {
         selectBrush(dc, kRed);
         Ellipse(dc, 0, 0, 9, 7);
     },
     R"(
..#####..
.#rrrrr#.
#rrrrrrr#
#rrrrrrr#
#rrrrrrr#
.#rrrrr#.
..#####..
)"},
    {"ellipse without outline",
     [](HDC dc) {
         selectBrush(dc, kRed);
         SelectObject(dc, GetStockObject(NULL_PEN));
         Ellipse(dc, 0, 0, 5, 5);
     },
     R"(
.rrr.
rrrrr
rrrrr
rrrrr
.rrr.
)"},
    {"polygon that covers itself",
     [](HDC dc) {
         selectBrush(dc, kRed);
         POINT p[] = {{0, 0}, {8, 0}, {8, 8}, {2, 8}, {2, 2}, {6, 2}, {6, 6}, {0, 6}};
         Polygon(dc, p, 8);
     },
     R"(
#########
#rrrrrrr#
#r#####r#
#r#...#r#
#r#...#r#
#r#...#r#
#######r#
..#rrrrr#
..#######
)"},
    {"hatched brush, and its origin",
     [](HDC dc) {
         HBRUSH brush = CreateHatchBrush(HS_FDIAGONAL, 0);
         SetBkColor(dc, kRed);
         RECT right{1, 0, 10, 9}, left{0, 0, 1, 9};
         FillRect(dc, &right, brush);
         SetBrushOrgEx(dc, 1, 0, nullptr);
         FillRect(dc, &left, brush);
         DeleteObject(brush);
     },
     R"(
rrrrrrrr#r
r#rrrrrrr#
rr#rrrrrrr
rrr#rrrrrr
rrrr#rrrrr
rrrrr#rrrr
rrrrrr#rrr
#rrrrrr#rr
rrrrrrrr#r
)"},
    {"frame",
     [](HDC dc) {
         RECT r{1, 0, 6, 4};
         FrameRect(dc, &r, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
     },
     R"(
.#####
.#...#
.#...#
.#####
)"},
    {"focus rectangle, seen on a middle grey, too",
     [](HDC dc) {
         RECT r{0, 0, 7, 5};
         FillRect(dc, &r, greyBrush(0x7F));
         DrawFocusRect(dc, &r);
     },
     R"(
.?.?.?.
???????
.?????.
???????
.?.?.?.
)"},
    {"region, filled and framed",
     [](HDC dc) {
         POINT p[] = {{1, 1}, {8, 1}, {8, 6}, {1, 6}};
         HRGN region = CreatePolygonRgn(p, 4, ALTERNATE);
         HBRUSH red = CreateSolidBrush(kRed);
         FillRgn(dc, region, red);
         FrameRgn(dc, region, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)), 2, 1);
         DeleteObject(red);
         DeleteObject(region);
     },
     R"(
.........
.#######.
.##rrr##.
.##rrr##.
.##rrr##.
.#######.
.........
)"},
    {"path of half a disc",
     [](HDC dc) {
         selectBrush(dc, kRed);
         MoveToEx(dc, 6, 6, nullptr);
         BeginPath(dc);
         AngleArc(dc, 6, 6, 6, 45, 180);
         EndPath(dc);
         FillPath(dc);
     },
     R"(
....rrrrr....
..rrrrrrrrr..
.rrrrrrrrrr..
.rrrrrrrrr...
rrrrrrrrr....
rrrrrrrr.....
rrrrrrr......
rrrrrr.......
rrrrr........
.rrr.........
.rr..........
.............
.............
)"},
    {"arc, reached by a line",
     [](HDC dc) {
         MoveToEx(dc, 6, 6, nullptr);
         AngleArc(dc, 6, 6, 6, 0, 90);
     },
     R"(
.......##....
.........##..
..........##.
...........#.
............#
............#
......#######
.............
.............
.............
.............
.............
.............
)"},
    {"clip rectangles, then none",
     [](HDC dc) {
         RECT all{0, 0, 9, 9};
         IntersectClipRect(dc, 1, 1, 5, 9);
         IntersectClipRect(dc, 0, 0, 9, 4);
         FillRect(dc, &all, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
         SelectClipRgn(dc, nullptr);
         MoveToEx(dc, 7, 0, nullptr);
         LineTo(dc, 7, 6);
     },
     R"(
.......#
.####..#
.####..#
.####..#
.......#
.......#
)"},
};

}

TEST(Drawing, ShapesCoverExactlyTheirPixels)
{
    for (const Shape& shape : kShapes) {
        std::string wanted = shape.picture + 1;
        int width = int(wanted.find('\n')), height = int(wanted.size()) / (width + 1);
        Sheet sheet(width, height);
        shape.draw(sheet.dc);
        EXPECT_EQ(sheet.picture(), wanted) << shape.name;
    }
}

TEST(Drawing, RegionsAreSetsOfPixels)
{
    constexpr int kSide = 12;
    std::mt19937 random(7);
    auto number = [&](int below) { return int(random() % unsigned(below)); };
    for (int round = 0; round < 2000; ++round) {
        Region region;
        bool wanted[kSide][kSide] = {};
        for (int step = 0; step < 6; ++step) {
            int left = number(kSide), top = number(kSide), change = number(step > 3 ? 4 : 3);
            RECT r = common({left, top, left + number(7), top + number(7)}, {0, 0, kSide, kSide});
            if (change == 0)
                region.subtract(Region(r));
            else if (change == 3)
                region.intersect(Region(r));
            else
                region.add(Region(r));
            int64_t size = 0, covered = 0;
            for (const RECT& piece : region.rects())
                size += (piece.right - piece.left) * (piece.bottom - piece.top);
            for (int y = 0; y < kSide; ++y)
                for (int x = 0; x < kSide; ++x) {
                    bool in = contains(r, x, y), &pixel = wanted[y][x];
                    pixel = change == 0 ? pixel && !in : change == 3 ? pixel && in : pixel || in;
                    covered += pixel;
                    ASSERT_EQ(region.contains(x, y), pixel) << "round " << round << " at " << x << ", " << y;
                }
            ASSERT_EQ(size, covered) << "pieces overlap in round " << round;
        }
    }
}

// The same picture of 3 × 2 pixels in every form that can be read: red, white, blue above blue, red, red.
TEST(Drawing, ReadsBitmapsOfAllDepths)
{
    struct Form {
        const char* name;
        int headerSize, depth, height;
        std::vector<uint8_t> rows; // as they lie in memory
    };
    const Form forms[] = {
        {"24 bits from the bottom", 40, 24, 2, {255, 0, 0,   0,   0,   255, 0,   0, 255, 0, 0, 0,
                                                0,   0, 255, 255, 255, 255, 255, 0, 0,   0, 0, 0}},
        {"32 bits from the top", 40, 32, -2, {0,   0, 255, 0, 255, 255, 255, 0, 255, 0, 0,   0,
                                              255, 0, 0,   0, 0,   0,   255, 0, 0,   0, 255, 0}},
        {"8 bits", 40, 8, 2, {2, 1, 1, 0, 1, 0, 2, 0}},
        {"4 bits", 40, 4, 2, {0x21, 0x10, 0, 0, 0x10, 0x20, 0, 0}},
        {"8 bits with the old header", 12, 8, 2, {2, 1, 1, 0, 1, 0, 2, 0}},
    };
    for (const Form& form : forms) {
        std::vector<uint8_t> header(12 + 1024 + 40);
        auto* info = reinterpret_cast<BITMAPINFO*>(header.data());
        if (form.headerSize == 12) {
            const uint16_t fields[] = {3, 2, 1, uint16_t(form.depth)};
            info->bmiHeader.biSize = 12;
            std::memcpy(header.data() + 4, fields, sizeof fields);
        } else {
            info->bmiHeader = {40, 3, form.height, 1, WORD(form.depth), BI_RGB, 0, 0, 0, 0, 0};
        }
        const uint8_t colours[][4] = {{255, 255, 255, 0}, {0, 0, 255, 0}, {255, 0, 0, 0}}; // white, red, blue
        for (size_t i = 0, size = form.headerSize == 12 ? 3 : 4; i < 3; ++i)
            std::memcpy(header.data() + form.headerSize + i * size, colours[i], size);
        Sheet whole(3, 2), part(3, 2);
        SetDIBitsToDevice(whole.dc, 0, 0, 3, 2, 0, 0, 0, 2, form.rows.data(), info, DIB_RGB_COLORS);
        SetDIBitsToDevice(part.dc, 0, 0, 2, 1, 1, 1, 0, 2, form.rows.data(), info, DIB_RGB_COLORS);
        EXPECT_EQ(whole.picture(), "r.b\nbrr\n") << form.name;
        EXPECT_EQ(part.picture(), "rr.\n...\n") << form.name << ": its part from (1, 1)";
    }
}

TEST(Drawing, StretchesSmoothlyAndInvertsBack)
{
    Sheet source(4, 2), small(2, 1), large(8, 2), inverted(4, 2);
    RECT left{0, 0, 1, 2};
    FillRect(source.dc, &left, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    StretchBlt(small.dc, 0, 0, 2, 1, source.dc, 0, 0, 4, 2, SRCCOPY);
    EXPECT_EQ(GetPixel(small.dc, 0, 0), RGB(128, 128, 128));
    EXPECT_EQ(GetPixel(small.dc, 1, 0), RGB(255, 255, 255));
    StretchBlt(large.dc, 0, 0, 8, 2, source.dc, 0, 0, 4, 2, SRCCOPY);
    EXPECT_EQ(GetPixel(large.dc, 0, 0), 0u);
    EXPECT_EQ(GetPixel(large.dc, 1, 0), RGB(64, 64, 64));
    EXPECT_EQ(GetPixel(large.dc, 2, 0), RGB(191, 191, 191));
    for (int i = 0; i < 2; ++i)
        StretchBlt(inverted.dc, 0, 0, 4, 2, source.dc, 0, 0, 4, 2, SRCINVERT);
    EXPECT_EQ(inverted.picture(), "....\n....\n");
}

TEST(Drawing, DeletedObjectsLiveWhileTheyAreSelected)
{
    Sheet sheet(2, 1);
    HBRUSH brush = CreateSolidBrush(kRed);
    HGDIOBJ old = SelectObject(sheet.dc, brush);
    DeleteObject(brush);
    SelectObject(sheet.dc, GetStockObject(NULL_PEN));
    Rectangle(sheet.dc, 0, 0, 2, 1);
    EXPECT_EQ(sheet.picture(), "rr\n");
    EXPECT_EQ(SelectObject(sheet.dc, old), brush);
    EXPECT_EQ(SelectObject(sheet.dc, brush), nullptr) << "it is gone now";
    EXPECT_FALSE(DeleteObject(brush));
}

TEST(Drawing, TextsTravelWithTheirPixels)
{
    Sheet source(200, 40), target(200, 80);
    auto write = [](HDC dc, const char* text, int x, int y) {
        RECT r{x, y, x + 90, y + 20};
        DrawText(dc, text, -1, &r, DT_SINGLELINE);
    };
    write(source.dc, "Bevel", 0, 0);
    write(source.dc, "Gl\xE4nzend", 100, 20);
    write(target.dc, "Old", 0, 40);
    SetDIBitsToDevice(target.dc, 0, 40, 200, 40, 0, 0, 0, 40, source.bits_, &source.info, DIB_RGB_COLORS);
    EXPECT_EQ(target.texts(), "Bevel|Gl\xC3\xA4nzend|");
    BitBlt(target.dc, 0, 0, 90, 40, source.dc, 0, 0, SRCCOPY);
    EXPECT_EQ(target.texts(), "Bevel|Gl\xC3\xA4nzend|Bevel|") << "only what lies in the part copied";
    RECT lower{0, 40, 200, 80};
    FillRect(target.dc, &lower, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    EXPECT_EQ(target.texts(), "Bevel|");
}
