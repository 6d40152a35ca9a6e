// The chrome of the set-up window: tabs, the thumb of the tab row, bars and the triangles of panes.
//
// Middle pieces and bars are repeated along x, so they look the same in every column.
#include "draw.h"

namespace
{

// A piece of a tab. `side`: -1 its left edge, 0 the middle, 1 its right edge.
void drawTabPiece(Artwork& artwork, int id, int width, int side, bool selected)
{
    Picture picture(width, 16, FrameGround);
    COLORREF face = selected ? Ground : grey(0x78), edge = selected ? grey(0xC0) : grey(0x96);
    LONG left = side < 0 ? 0 : -10, right = side > 0 ? width : width + 10;
    {
        Tool pen(picture, CreatePen(PS_SOLID, 1, edge)), brush(picture, CreateSolidBrush(face));
        RoundRect(picture, left, 0, right, 30, 10, 10);
    }
    if (side > 0) // light comes from the left
        picture.line({{width - 1, 5}, {width - 1, 15}}, grey(0x5A));
    if (!selected)
        picture.fill(0, 15, width, 16, grey(0x5A));
    artwork.add(id, picture);
}

void drawBar(Artwork& artwork, int id, int width, int height, bool withGrip)
{
    Picture picture(width, height, Ground);
    picture.fill(0, 0, width, 1, grey(0xB4));
    picture.fill(0, height - 1, width, height, grey(0x5A));
    for (LONG length = withGrip ? 10 : 0; length > 0; length -= 4) { // slanted ridges in the corner
        picture.line({{13 - length, height - 4}, {13, height - 4 - length}}, grey(0x5A));
        picture.line({{14 - length, height - 4}, {13, height - 3 - length}}, grey(0xC8));
    }
    artwork.add(id, picture);
}

void drawThumbPiece(Artwork& artwork, int id, int width, const std::function<void(Picture&)>& finish)
{
    Picture picture(width, 6, grey(0x78));
    picture.fill(0, 0, width, 1, grey(0xA0));
    picture.fill(0, 5, width, 6, grey(0x5A));
    finish(picture);
    artwork.add(id, picture);
}

}

void drawFrames(Artwork& artwork)
{
    auto cap = [](int x) {
        return [x](Picture& p) {
            p.setColour(x, 0, FrameGround);
            p.setColour(x, 5, FrameGround);
        };
    };
    drawThumbPiece(artwork, 22000, 3, cap(0));
    drawThumbPiece(artwork, 22001, 3, [](Picture&) {});
    drawThumbPiece(artwork, 22002, 15, [](Picture& p) {
        for (LONG x : {4, 7, 10}) {
            p.line({{x, 1}, {x, 4}}, FrameGround);
            p.line({{x + 1, 1}, {x + 1, 4}}, grey(0xA0));
        }
    });
    drawThumbPiece(artwork, 22003, 3, cap(2));
    for (bool selected : {true, false}) {
        int first = selected ? 22004 : 22007;
        drawTabPiece(artwork, first, 10, -1, selected);
        drawTabPiece(artwork, first + 1, 49, 0, selected);
        drawTabPiece(artwork, first + 2, 10, 1, selected);
    }
    for (bool pressed : {false, true}) {
        Picture close(6, 6, pressed ? OnFace : Ground);
        close.stamp(0, 0, {"##..##", ".####.", "..##..", "..##..", ".####.", "##..##"}, pressed ? Paper : Ink);
        artwork.add(pressed ? 22011 : 22010, close);
    }
    drawBar(artwork, 22020, 16, 20, false);
    drawBar(artwork, 22021, 16, 20, true);
    drawBar(artwork, 22022, 20, 25, false);
    for (bool open : {false, true}) {
        Picture picture(10, 10, Ground);
        Shape triangle(picture);
        picture.paint(triangle.arrowHead(open ? Point{5, 8} : Point{8, 5}, open ? 90 : 0, 5, 8), Ink);
        artwork.add(open ? 1075 : 1073, picture);
    }
}
