// What value controls, wells and swatches show: balls, boxes, knobs, picture frames and small marks.
#include "draw.h"

namespace
{

const COLORREF axisColours[] = {RGB(214, 40, 32), RGB(28, 150, 48), OnBlue};

// The ball that turns something. Its rings lie where the control looks for the mouse. `lit`: 0 nothing, 1 the ball, 2
// the tall ring (about X), 3 the flat ring (about Y), 4 the rim (about Z).
void drawRotation(Artwork& artwork, int lit)
{
    const Point centre{27, 31};
    const double radius = 26, narrow = 12;
    Picture picture(60, 64, Ground);
    paintBall(picture, centre, radius, 0.3, lit == 1 ? RGB(120, 160, 255) : grey(0xD8));
    const double radii[][2] = {{narrow, radius}, {radius, narrow}, {radius, radius}};
    for (int ring = 0; ring < 3; ring++)
        for (bool front : {false, true}) { // the half behind the ball is thin and pale
            double from = (ring == 0 ? 90 : 0) + (front ? 0 : 180), width = front || ring == 2 ? 2 : 1;
            COLORREF colour = width > 1 ? grey(0x44) : grey(0x78);
            if (lit == ring + 2) {
                width = 4;
                colour = axisColours[ring];
            }
            Shape shape(picture);
            picture.paint(shape.line(arc(centre, radii[ring][0], radii[ring][1], from, from + 180), width), colour);
        }
    artwork.add(28110 + lit, picture);
}

// The box that scales something. `lit`: 0 nothing, 1 all of it, 2 to 4 its edges along X, along Y and away from us.
void drawScaleBox(Artwork& artwork, int lit)
{
    const Point p0{6, 23}, p1{26, 3}, p2{65, 3}, p3{65, 42}, p4{46, 63}, p5{6, 63}, p6{46, 23};
    const Points edges[][3] = {
        {{p1, p2}, {p0, p6}, {p5, p4}}, {{p0, p5}, {p6, p4}, {p2, p3}}, {{p0, p1}, {p6, p2}, {p4, p3}}};
    Picture picture(70, 68, Ground);
    auto side = [&](const Points& corners, int level) {
        Shape shape(picture);
        picture.paint(shape.polygon(corners), lit == 1 ? mix(OnBlue, Paper, level / 255. * 0.8) : grey(level));
    };
    side({p0, p6, p4, p5}, 0xC4);
    side({p0, p1, p2, p6}, 0xE6);
    side({p6, p2, p3, p4}, 0x9C);
    auto paintEdges = [&](int direction, double width, COLORREF colour) {
        Shape shape(picture);
        for (Points edge : edges[direction]) {
            for (Point& end : edge)
                end = {end.x + 0.5, end.y + 0.5}; // the pixel's middle
            shape.line(edge, width).disc(edge[0], width / 2).disc(edge[1], width / 2);
        }
        picture.paint(shape, colour);
    };
    for (int direction = 0; direction < 3; direction++)
        paintEdges(direction, direction == 2 ? 1.3 : 1, Ink);
    if (lit >= 2)
        paintEdges(lit - 2, 3, axisColours[lit - 2]);
    artwork.add(28120 + lit, picture);
}

// The face of the direction knob. Its arrows and its arc are drawn on it later.
void drawKnob(Artwork& artwork, int id, bool enabled)
{
    const Point centre{26, 26};
    Picture picture(52, 52, Ground);
    auto disc = [&](double radius, COLORREF light, COLORREF dark) { // lit from the top left
        Shape shape(picture);
        picture.paint(shape.disc(centre, radius), [=](Point p) {
            return mix(light, dark, 0.5 + (p.x + p.y - centre.x - centre.y) / radius / 2.8);
        });
    };
    if (enabled) {
        disc(25, 0, 0);
        disc(24, Paper, grey(0x6E));
        disc(21.5, grey(0xB0), grey(0xDC));
    } else {
        disc(25, Faint, Faint);
        disc(24, Face, Face);
    }
    Shape marks(picture);
    for (int angle = 0; angle < 360; angle += 30) {
        bool main = angle % 90 == 0;
        marks.line({around(centre, main ? 16 : 18, angle), around(centre, 20, angle)}, main ? 2 : 1);
    }
    picture.paint(marks, enabled ? grey(0x55) : Faint);
    artwork.add(id, picture);
}

// The ball of an empty palette dock. Swatches draw their picture over the right and lower side of their frame, which is
// therefore part of it.
void drawEmptyDock(Artwork& artwork)
{
    const COLORREF frame[] = {0, RGB(0x8D, 0x8D, 0xA9), grey(0xC7), RGB(0xD6, 0xD6, 0xFE), 0}; // from the outside
    Picture picture(60, 60, grey(0x6D));
    paintBall(picture, {25, 25}, 20, 0.15, grey(0x98));
    for (int i = 0; i < 5; i++) {
        picture.fill(54 - i, 0, 55 - i, 55 - i, frame[i]);
        picture.fill(0, 54 - i, 55 - i, 55 - i, frame[i]);
    }
    artwork.add(28101, picture);
}

// The badge of a material slot.
void drawSlotBall(Artwork& artwork, int id, int digit)
{
    const std::vector<std::string> digits[] = {
        {"..##.", ".###.", "..##.", "..##.", "..##.", "..##.", "..##."},
        {"####.", "...##", "...##", ".###.", "##...", "##...", "#####"},
        {"####.", "...##", "...##", ".###.", "...##", "...##", "####."},
        {"..##.", ".###.", ".###.", "#.##.", "#####", "..##.", "..##."},
        {"#####", "##...", "####.", "...##", "...##", "...##", "####."},
        {".###.", "##...", "##...", "####.", "##.##", "##.##", ".###."},
    };
    Picture picture(13, 13, Ground);
    paintBall(picture, {6.5, 6.5}, 6.5, 0.35, RGB(24, 132, 44));
    picture.stamp(4, 3, digits[digit - 1], Paper);
    artwork.add(id, picture);
}

// ---- Picture wells

enum Well { Empty, HostImage, Missing };

void drawWell(Artwork& artwork, int id, int width, int height, Well kind)
{
    bool bright = kind == HostImage;
    Picture picture(width, height, grey(0x6D));
    double left = width / 2 - 11, top = height / 2 - 8, right = left + 22, bottom = top + 16;
    Shape frame(picture), sky(picture), land(picture);
    picture.paint(frame.box(left, top, right, bottom), bright ? Paper : grey(0xA0));
    picture.paint(sky.box(left + 1, top + (bright ? 3 : 1), right - 1, bottom - 1), bright ? grey(0xB4) : grey(0x84));
    land.polygon({{left + 2, bottom - 2},
                  {left + 8, top + 7},
                  {left + 12, top + 11},
                  {left + 15, top + 9},
                  {right - 2, bottom - 2}});
    picture.paint(land.disc({right - 6, top + 6}, 2), bright ? Ink : grey(0xA0));
    if (bright) // it comes from another program's window
        for (int i : {2, 4, 6})
            picture.setColour(int(left) + i, int(top) + 1, Ink);
    if (kind == Missing) {
        Shape cross(picture);
        cross.line({{left - 2, top - 2}, {right + 2, bottom + 2}}, 2.5)
            .line({{right + 2, top - 2}, {left - 2, bottom + 2}}, 2.5);
        picture.paint(cross, RGB(214, 40, 32));
    }
    artwork.add(id, picture);
}

void drawWarning(Artwork& artwork)
{
    Picture picture(12, 12, 0);
    Shape sign(picture);
    picture.paint(sign.polygon({{6, 0.5}, {12, 11.5}, {0, 11.5}}), RGB(255, 214, 0));
    picture.fill(5, 4, 7, 8, 0);
    picture.fill(5, 9, 7, 10, 0);
    artwork.add(1194, picture);
}

}

void drawControls(Artwork& artwork)
{
    for (int lit = 0; lit < 5; lit++) {
        drawRotation(artwork, lit);
        drawScaleBox(artwork, lit);
    }
    drawKnob(artwork, 28130, true);
    drawKnob(artwork, 28131, false);
    drawEmptyDock(artwork);
    Picture ground(45, 45, Ground); // an arrow in space is drawn on it
    paintBall(ground, {22.5, 22.5}, 21.5, 0.2, grey(0xD8));
    artwork.add(28102, ground);
    const int slots[] = {185, 181, 182, 183, 184, 180};
    for (int i = 0; i < 6; i++)
        drawSlotBall(artwork, slots[i], i + 1);
    drawWell(artwork, 28100, 37, 32, Empty);
    drawWell(artwork, 28103, 30, 22, Empty);
    drawWell(artwork, 358, 37, 32, HostImage);
    drawWell(artwork, 360, 30, 22, HostImage);
    drawWell(artwork, 1080, 37, 32, Missing);
    drawWarning(artwork);
}
