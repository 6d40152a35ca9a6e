// The cursors: black with a white rim, 32 × 32.
#include "draw.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr int Size = 32;
constexpr POINT Middle{15, 15};
constexpr Point Centre{15.5, 15.5}; // the middle of that pixel

// Arrows away from the centre, joined by a line; one for every angle.
void arrows(Shape& s, const std::vector<int>& angles, double length)
{
    for (int angle : angles)
        s.line({Centre, around(Centre, length - 4, angle)}, 3).arrowHead(around(Centre, length, angle), angle, 6, 11);
}

// A clock whose hand has made `frame` of 8 steps.
void drawClock(Artwork& artwork, int frame)
{
    Shape black(Size, Size), white(Size, Size);
    double angle = -90 + frame * 45;
    Points wedge = arc(Centre, 8, 8, angle - 90, angle);
    wedge.push_back(Centre);
    white.disc(Centre, 11);
    black.disc(Centre, 11).cut().disc(Centre, 9).add().polygon(wedge);
    artwork.addCursor(209 + frame, Middle, black, &white);
}

// An hourglass: in frames 0 to 4 its sand runs down, in 5 and 6 it is turned over.
void drawHourglass(Artwork& artwork, int frame)
{
    double turn = frame > 4 ? (frame - 4) * 60 : 0, fallen = std::min(frame, 4) / 4.;
    auto turned = [&](Points points) {
        for (Point& p : points)
            p = around(Centre, std::hypot(p.x, p.y), turn + std::atan2(p.y, p.x) * 180 / std::numbers::pi);
        return points;
    };
    Shape black(Size, Size), white(Size, Size);
    Points glass = {{-6, -9}, {6, -9}, {6, -6}, {1, 0}, {6, 6}, {6, 9}, {-6, 9}, {-6, 6}, {-1, 0}, {-6, -6}};
    white.polygon(turned(glass));
    black.loop(turned(glass), 1.5).line(turned({{-8, -10}, {8, -10}}), 3).line(turned({{-8, 10}, {8, 10}}), 3);
    double upper = -6 + 5 * fallen, lower = 8 - 6 * fallen;
    if (fallen < 1)
        black.polygon(turned({{upper * 0.8, upper}, {-upper * 0.8, upper}, {0, 0}}));
    if (fallen > 0)
        black.polygon(turned({{-5, 8}, {5, 8}, {2, lower}, {-2, lower}}));
    if (fallen > 0 && fallen < 1)
        black.line(turned({{0, 0}, {0, 8}}), 1);
    artwork.addCursor(600 + frame, Middle, black, &white);
}

}

void drawCursors(Artwork& artwork)
{
    for (int frame = 0; frame < 8; frame++)
        drawClock(artwork, frame);
    for (int frame = 0; frame < 7; frame++)
        drawHourglass(artwork, frame);

    Shape dropper(Size, Size), glass(Size, Size); // its tip is the hot spot
    dropper.line({{17, 14}, {22, 9}}, 7).disc({22.5, 8.5}, 3.5).line({{12, 9}, {22, 19}}, 3);
    dropper.line({{16, 15}, {6, 25}}, 5).line({{6, 25}, {4, 27}}, 2).cut().line({{15, 16}, {7, 24}}, 2);
    glass.line({{15, 16}, {7, 24}}, 3);
    artwork.addCursor(208, {4, 27}, dropper, &glass);

    const struct {
        int id;
        std::vector<int> angles;
    } moves[] = {{362, {0, 90, 180, 270}}, {363, {0, 180}}, {364, {90, 270}}};
    for (const auto& [id, angles] : moves) {
        Shape shape(Size, Size);
        arrows(shape, angles, 11.5);
        artwork.addCursor(id, Middle, shape);
    }
    Shape edge(Size, Size); // of a piece of an animation
    arrows(edge, {0, 180}, 12.5);
    edge.cut().box(12, 0, 19, 32).add().box(14, 7, 17, 24);
    artwork.addCursor(217, Middle, edge);

    Shape along(Size, Size), tab(Size, Size); // a tab moved in its row
    along.polygon({{10, 20}, {10, 12}, {12, 10}, {19, 10}, {21, 12}, {21, 20}}).cut().box(12, 13, 19, 19).add();
    tab.box(10, 10, 21, 20);
    along.arrowHead({3, 15.5}, 180, 5, 10).arrowHead({28, 15.5}, 0, 5, 10);
    artwork.addCursor(360, Middle, along, &tab);

    Shape out(Size, Size), panel(Size, Size); // and one taken out of it
    out.polygon({{2, 2}, {2, 17}, {5.5, 14}, {8.2, 20}, {11, 18.8}, {8.4, 13}, {13, 12.6}});
    out.box(14, 17, 29, 29).cut().box(15, 20, 28, 28).add();
    panel.box(14, 17, 29, 29);
    artwork.addCursor(361, {2, 2}, out, &panel);
}
