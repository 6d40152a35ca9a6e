// The buttons: a face in one of its states, and a sign on it.
//
// Most signs are one Shape, so every state shows the same drawing in its own colour. Signs keep 3 pixels to the edge;
// their main strokes are 2 pixels wide and lie on whole pixels.
#include "draw.h"

namespace
{

enum State { Rest, On, Chosen, Disabled }; // Chosen: the view tool in use

struct Look {
    COLORREF face, outline, light, dark, ink;
};
const Look looks[] = {
    {Face, 0, Paper, grey(0x77), Ink},
    {OnFace, 0, grey(0x55), Faint, Paper},
    {OnBlue, 0, RGB(28, 68, 170), RGB(104, 146, 245), Paper},
    {Face, Faint, Face, Face, Faint},
};

// The face of a push button with a text.
void drawFace(Picture& picture, const Look& look)
{
    LONG right = picture.width(), bottom = picture.height(), in = bottom > 14 ? 3 : 2;
    Tool pen(picture, CreatePen(PS_SOLID, 1, look.outline)), brush(picture, CreateSolidBrush(look.face));
    RoundRect(picture, 0, 0, right, bottom, 2 * in + 2, 2 * in + 2);
    picture.line({{1, bottom - in - 2}, {1, in}}, look.light);
    picture.line({{in, 1}, {right - in - 2, 1}}, look.light);
    picture.line({{in + 1, bottom - 2}, {right - in - 1, bottom - 2}}, look.dark);
    picture.line({{right - 2, bottom - in - 1}, {right - 2, in + 1}}, look.dark);
}

// ---- View tools, 24 × 22

void camera(Shape& s)
{
    s.disc({6.5, 6.5}, 2.7).disc({12.5, 6.5}, 2.7).box(4, 10, 16, 18).polygon({{17, 13}, {21, 10}, {21, 18}, {17, 15}});
}

void light(Shape& s)
{
    s.disc({12, 8.5}, 5.5).polygon({{8, 11}, {16, 11}, {14, 15}, {10, 15}}).box(10, 16, 14, 17).box(10, 18, 14, 19);
}

void object(Shape& s)
{
    s.polygon({{12.5, 2.5}, {20, 6.5}, {12.5, 10.5}, {5, 6.5}});
    s.polygon({{4, 8}, {12, 12.2}, {12, 20}, {4, 15.8}}).polygon({{21, 8}, {13, 12.2}, {13, 20}, {21, 15.8}});
}

void tumble(Shape& s) // a ring around an upright axis
{
    Points ring = arc({12, 11}, 8, 4, -35, 230);
    s.box(11, 3, 13, 19).cut().line(ring, 4).add().line(ring, 2).arrowHead({14, 7}, 195, 6, 7);
}

void roll(Shape& s)
{
    s.line(arc({12, 11}, 6.5, 6.5, -45, 225), 2).arrowHead({17, 3}, -60, 6, 7);
}

void track(Shape& s)
{
    s.box(11, 5, 13, 17).box(6, 10, 18, 12);
    for (int side = 0; side < 4; side++)
        s.arrowHead(around({12, 11}, 9, side * 90), side * 90, 3.5, 7);
}

void dolly(Shape& s)
{
    s.box(11, 7, 13, 15).arrowHead({12, 3}, -90, 5, 10).arrowHead({12, 19}, 90, 5, 10);
}

void scale(Shape& s)
{
    s.box(4, 11, 12, 19).cut().box(6, 13, 10, 17).add();
    s.line({{11, 12}, {17, 6}}, 2).polygon({{20, 3}, {20, 10}, {13, 3}});
}

void selection(Shape& s)
{
    s.polygon({{8, 3}, {8, 16.5}, {11, 13.6}, {13.2, 18.8}, {15.6, 17.8}, {13.4, 12.8}, {17.6, 12.6}});
}

void zoom(Shape& s)
{
    s.line({{13, 12}, {19, 18}}, 3).disc({10, 9}, 6).cut().disc({10, 9}, 4).add();
}

void hand(Shape& s)
{
    s.box(7, 5, 9, 12).box(10, 3, 12, 12).box(13, 4, 15, 12).box(16, 6, 18, 13);
    s.polygon({{7, 11}, {18, 11}, {18, 14}, {16, 19}, {9, 19}, {4, 13}, {5, 11.5}});
}

// ---- Directions, 24 × 22

template <int Angle>
void direction(Shape& s)
{
    Point middle{12, 11};
    s.line({around(middle, 7, Angle + 180), around(middle, 1, Angle)}, 4);
    s.arrowHead(around(middle, 8, Angle), Angle, 8, 14);
}

void towardsViewer(Shape& s) // an arrow's tip
{
    s.disc({12, 11}, 8).cut().disc({12, 11}, 6).add().disc({12, 11}, 2.5);
}

void awayFromViewer(Shape& s) // its feathers
{
    s.disc({12, 11}, 8).cut().disc({12, 11}, 6).add();
    s.line({{8, 7}, {16, 15}}, 2).line({{16, 7}, {8, 15}}, 2);
}

// ---- Playback, 36 × 22

void toStart(Shape& s)
{
    s.box(8, 5, 10, 17).arrowHead({11, 11}, 180, 8, 12).arrowHead({19, 11}, 180, 8, 12);
}

void toEnd(Shape& s)
{
    s.box(26, 5, 28, 17).arrowHead({25, 11}, 0, 8, 12).arrowHead({17, 11}, 0, 8, 12);
}

void stepBack(Shape& s)
{
    s.arrowHead({11, 11}, 180, 9, 12).box(22, 5, 24, 17);
}

void stepOn(Shape& s)
{
    s.arrowHead({25, 11}, 0, 9, 12).box(12, 5, 14, 17);
}

void play(Shape& s)
{
    s.arrowHead({25, 11}, 0, 12, 14);
}

void stop(Shape& s)
{
    s.box(12, 5, 24, 17);
}

void workArea(Shape& s)
{
    s.box(6, 4, 10, 18).box(26, 4, 30, 18).cut().box(8, 6, 10, 16).box(26, 6, 28, 16).add();
}

void playWorkArea(Shape& s)
{
    workArea(s);
    s.arrowHead({24, 11}, 0, 10, 12);
}

void stopWorkArea(Shape& s)
{
    workArea(s);
    s.box(13, 6, 23, 16);
}

void loopBetween(Shape& s, double left, double right)
{
    s.line({{left + 1, 12}, {left + 1, 7}, {right - 5, 7}}, 2).arrowHead({right, 7}, 0, 5, 8);
    s.line({{right - 1, 10}, {right - 1, 15}, {left + 5, 15}}, 2).arrowHead({left, 15}, 180, 5, 8);
}

void loop(Shape& s)
{
    loopBetween(s, 9, 27);
}

void loopWithPause(Shape& s)
{
    loopBetween(s, 4, 21);
    s.box(24, 6, 26, 16).box(28, 6, 30, 16);
}

void paths(Shape& s)
{
    s.line({{8, 15}, {11, 10}, {14.5, 8}, {18, 10}, {21, 13}, {24.5, 13}, {28, 7}}, 2);
    s.box(5, 13, 10, 18).box(15, 8, 20, 13).box(26, 4, 31, 9);
}

// ---- Time line, 25 × 16

void minus(Shape& s)
{
    s.box(8, 7, 16, 9);
}

void bigPlus(Shape& s)
{
    s.box(8, 7, 16, 9).box(11, 4, 13, 12);
}

void fit(Shape& s)
{
    s.box(3, 3, 5, 13).box(20, 3, 22, 13).box(9, 7, 16, 9).arrowHead({6, 8}, 180, 4, 8).arrowHead({19, 8}, 0, 4, 8);
}

// ---- Rows of the time line, 20 × 20

void eye(Shape& s)
{
    Points upper = arc({10, 14}, 8.5, 9, 205, 335), lower = arc({10, 6}, 8.5, 9, 25, 155);
    upper.insert(upper.end(), lower.begin(), lower.end());
    s.polygon(upper).cut().disc({10, 10}, 3.4).add().disc({10, 10}, 2);
}

void closedEye(Shape& s)
{
    const Point middle{10, 2.5};
    s.line(arc(middle, 8.5, 8.5, 38, 142), 2);
    for (int angle : {48, 76, 104, 132})
        s.line({around(middle, 8, angle), around(middle, 12.5, angle)}, 1.5);
}

void dot(Shape& s)
{
    s.disc({10, 10}, 4.5);
}

void ring(Shape& s)
{
    s.disc({10, 10}, 4.5).cut().disc({10, 10}, 3).add();
}

void halfDot(Shape& s)
{
    ring(s);
    s.polygon(arc({10, 10}, 4.5, 4.5, 90, 270));
}

void lock(Shape& s)
{
    s.disc({10, 8}, 4).cut().disc({10, 8}, 2.2).add().box(5, 9, 15, 16);
}

void openLock(Shape& s)
{
    s.disc({10, 6.5}, 4).cut().disc({10, 6.5}, 2.2).box(10, 7, 16, 16).add().box(5, 9, 15, 16);
}

// ---- Others

void plus(Shape& s) // 17 × 13
{
    s.box(5, 5, 12, 8).box(7, 3, 10, 10);
}

void menuArrow(Shape& s) // 18 × 17
{
    s.arrowHead({9, 11}, 90, 5, 10);
}

void dropper(Shape& s) // 20 × 20
{
    s.line({{13, 7}, {15, 5}}, 5).disc({15, 5}, 2.5).line({{9, 6}, {14, 11}}, 2);
    s.line({{11, 9}, {5, 15}}, 4).cut().line({{10, 10}, {6, 14}}, 1.6).add().line({{5, 15}, {3.5, 16.5}}, 2);
}

template <int Align>     // 0 left, 1 centred, 2 right, 3 justified, 4 justified on every line
void textLines(Shape& s) // 25 × 13
{
    const int widths[][4] = {{15, 9, 13, 7}, {15, 9, 13, 7}, {15, 9, 13, 7}, {15, 15, 15, 8}, {15, 15, 15, 15}};
    for (int i = 0; i < 4; i++) {
        int width = widths[Align][i], left = Align == 1 ? (25 - width) / 2 : Align == 2 ? 20 - width : 5;
        s.box(left, 3 + 2 * i, left + width, 4 + 2 * i);
    }
}

struct Button {
    State state;
    int id;
};
struct Family {
    int width, height;
    void (*sign)(Shape&);
    std::vector<Button> buttons;
};
const Family families[] = {
    {24, 22, camera, {{Rest, 104}, {Chosen, 103}, {Disabled, 356}}},
    {24, 22, light, {{Rest, 110}, {Chosen, 108}, {Disabled, 312}}},
    {24, 22, object, {{Rest, 109}, {Chosen, 107}}},
    {24, 22, tumble, {{Rest, 127}, {Chosen, 115}, {Disabled, 128}}},
    {24, 22, roll, {{Rest, 122}, {Chosen, 123}, {Disabled, 121}}},
    {24, 22, track, {{Rest, 116}, {Chosen, 117}, {Disabled, 207}}},
    {24, 22, dolly, {{Rest, 119}, {Chosen, 120}, {Disabled, 118}}},
    {24, 22, scale, {{Rest, 125}, {Chosen, 126}, {Disabled, 124}}},
    {24, 22, selection, {{Rest, 132}, {Chosen, 130}, {Disabled, 322}}},
    {24, 22, zoom, {{Rest, 170}, {Chosen, 190}, {Disabled, 316}}},
    {24, 22, hand, {{Rest, 171}, {Chosen, 189}}},
    {24, 22, direction<-90>, {{Rest, 1044}, {On, 1045}}},
    {24, 22, direction<180>, {{Rest, 1046}, {On, 1055}}},
    {24, 22, direction<90>, {{Rest, 1056}, {On, 1057}}},
    {24, 22, direction<0>, {{Rest, 1058}, {On, 1059}}},
    {24, 22, towardsViewer, {{Rest, 1051}, {On, 1052}}},
    {24, 22, awayFromViewer, {{On, 1066}}},
    {36, 22, toStart, {{Rest, 1029}, {On, 1030}}},
    {36, 22, stepBack, {{Rest, 1039}, {On, 1065}}},
    {36, 22, playWorkArea, {{Rest, 1040}, {On, 1041}}},
    {36, 22, play, {{Rest, 1042}, {On, 1031}}},
    {36, 22, stepOn, {{Rest, 1032}, {On, 1033}}},
    {36, 22, toEnd, {{Rest, 1034}, {On, 1035}}},
    {36, 22, stopWorkArea, {{Rest, 1060}, {On, 1061}}},
    {36, 22, stop, {{Rest, 1053}, {On, 1054}}},
    {36, 22, loop, {{Rest, 1036}, {On, 1037}}},
    {36, 22, loopWithPause, {{Rest, 1050}, {On, 1043}}},
    {36, 22, paths, {{Rest, 1200}, {On, 1199}}},
    {25, 16, minus, {{Rest, 1070}, {On, 1072}}},
    {25, 16, bigPlus, {{Rest, 1071}, {On, 1069}}},
    {25, 16, fit, {{Rest, 1505}, {On, 1506}}},
    {20, 20, closedEye, {{Rest, 1174}}},
    {20, 20, eye, {{On, 1175}}},
    {20, 20, ring, {{Rest, 1177}}},
    {20, 20, dot, {{On, 1178}}},
    {20, 20, halfDot, {{On, 1179}}},
    {20, 20, openLock, {{Rest, 1180}}},
    {20, 20, lock, {{On, 1181}}},
    {20, 20, dropper, {{Rest, 323}, {On, 324}, {Disabled, 1507}}},
    {17, 13, plus, {{Rest, 1152}, {On, 1153}, {Disabled, 1154}}},
    {18, 17, menuArrow, {{Rest, 1090}, {On, 1091}}},
    {25, 13, textLines<0>, {{Rest, 346}, {On, 345}}},
    {25, 13, textLines<1>, {{Rest, 344}, {On, 343}}},
    {25, 13, textLines<2>, {{Rest, 342}, {On, 341}}},
    {25, 13, textLines<3>, {{Rest, 1085}, {On, 1086}}},
    {25, 13, textLines<4>, {{Rest, 1202}, {On, 1203}}},
};

void paintSign(Picture& picture, void (*sign)(Shape&), COLORREF colour)
{
    Shape shape(picture);
    sign(shape);
    picture.paint(shape, colour);
}

// A red arrow that edits the profile; with the ball of a material it is the switch that shows the intervals.
void drawProfileArrow(Artwork& artwork, int id, State state, bool withBall)
{
    Picture picture(24, 22, Ground);
    drawFace(picture, looks[state]);
    Shape rim(picture), arrow(picture);
    COLORREF rimColour = state == Rest ? Face : Paper;
    double left = withBall ? 5 : 8;
    Points outline = {{0, 0}, {0, 12.5}, {2.8, 9.9}, {5, 15}, {7.4, 14}, {5.2, 9}, {9.2, 8.8}};
    for (Point& p : outline)
        p = {p.x + left, p.y + 3.5};
    picture.paint(rim.polygon(outline).loop(outline, 2.4), rimColour);
    picture.paint(arrow.polygon(outline), RGB(200, 16, 16));
    if (withBall)
        paintBall(picture, {16.5, 14.5}, 3.5, 0.5, RGB(40, 160, 60));
    artwork.add(id, picture);
}

// The sphere of the display modes; without matter it is made of wire.
void drawSphere(Artwork& artwork, int id, const Matter& matter)
{
    const Point middle{12, 11};
    Picture picture(24, 22, Ground);
    drawFace(picture, looks[Rest]);
    Shape wire(picture);
    wire.loop(arc(middle, 7.5, 7.5, 0, 355), 1).loop(arc(middle, 3.5, 7.5, 0, 355), 1);
    wire.loop(arc(middle, 7.5, 3.5, 0, 355), 1);
    picture.paint(wire, Ink);
    if (matter)
        paintBall(picture, middle, 8, 0.5, matter);
    artwork.add(id, picture);
}

// The pair of arrows beside a number. `pressed`: 0 none, 1 the upper half, 2 the lower one.
void drawStepArrows(Artwork& artwork, int id, int pressed)
{
    Picture picture(14, 17, Ground);
    drawFace(picture, looks[Rest]);
    picture.line({{1, 8}, {12, 8}}, 0);
    picture.line({{2, 9}, {11, 9}}, Paper);
    if (pressed)
        picture.fill(2, pressed == 1 ? 2 : 9, 12, pressed == 1 ? 8 : 15, OnFace);
    const std::vector<std::string> up{"..##..", ".####.", "######"};
    picture.stamp(4, 4, up, looks[pressed == 1 ? On : Rest].ink);
    picture.stamp(4, 11, {up.rbegin(), up.rend()}, looks[pressed == 2 ? On : Rest].ink);
    artwork.add(id, picture);
}

// A tab over the settings of an animation.
void drawTab(Artwork& artwork, int id, const std::string& text, bool selected)
{
    Picture picture(60, 17, Ground);
    Tool pen(picture, CreatePen(PS_SOLID, 1, 0)), brush(picture, CreateSolidBrush(selected ? Ground : grey(0x78)));
    RoundRect(picture, 0, 0, 60, 25, 8, 8);
    picture.line({{3, 1}, {56, 1}}, grey(selected ? 0xC8 : 0x90));
    if (!selected)
        picture.line({{0, 16}, {59, 16}}, 0);
    picture.text({0, 2, 60, 17}, text, 0, 13, false, DT_CENTER);
    artwork.add(id, picture);
}

}

void drawButtons(Artwork& artwork)
{
    for (const Family& family : families)
        for (auto [state, id] : family.buttons) {
            Picture picture(family.width, family.height, Ground);
            drawFace(picture, looks[state]);
            paintSign(picture, family.sign, looks[state].ink);
            artwork.add(id, picture);
        }
    const std::pair<int, void (*)(Shape&)> heads[] = {{1195, eye}, {1196, dot}, {1197, lock}};
    for (auto [id, sign] : heads) {
        Picture picture(20, 20, Ground);
        paintSign(picture, sign, Ink);
        artwork.add(id, picture);
    }
    artwork.add(1201, Picture(20, 20, Ground)); // a row without that switch
    drawProfileArrow(artwork, 168, Rest, true);
    drawProfileArrow(artwork, 174, Chosen, true);
    drawProfileArrow(artwork, 178, Rest, false);
    drawProfileArrow(artwork, 179, Chosen, false);
    drawSphere(artwork, 114, [](Normal) { return grey(0xD0); });
    drawSphere(artwork, 1021,
               [](Normal n) { return int((n.x + 1) * 3) % 2 == int((n.y + 1) * 3) % 2 ? Paper : grey(0x50); });
    drawSphere(artwork, 208, nullptr);
    for (int pressed : {0, 1, 2})
        drawStepArrows(artwork, 1087 + pressed, pressed);
    for (int id : {1182, 1188}) {
        drawTab(artwork, id, "Action", false);
        drawTab(artwork, id + 1, "Action", true);
        drawTab(artwork, id + 2, "Visibility", false);
        drawTab(artwork, id + 3, "Visibility", true);
    }
}
