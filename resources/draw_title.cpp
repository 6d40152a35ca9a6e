// Bevelled gold letters: a small picture of what the program makes.
//
// The letters are drawn three times as large. How far a point lies from their outline gives the height and the slope of
// the bevel there; the metal shows a sky and a ground that it mirrors by its slope. The walls are found by walking from
// each point beside a letter back to the letter.
#include "draw.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr int Fine = 3;

struct Field { // a value for every fine pixel
    int width, height;
    std::vector<float> values;

    float at(int x, int y) const
    {
        return values[size_t(std::clamp(y, 0, height - 1)) * width + std::clamp(x, 0, width - 1)];
    }
};

// Distances along one row, given the squared distances across it: the lower envelope of a parabola for each place.
void spreadDistances(float* values, int count, int stride)
{
    std::vector<int> places;
    std::vector<double> starts;
    std::vector<float> given(count);
    for (int i = 0; i < count; i++)
        given[i] = values[size_t(i) * stride];
    auto crossing = [&](int a, int b) {
        return (given[b] + double(b) * b - given[a] - double(a) * a) / (2. * (b - a));
    };
    for (int i = 0; i < count; i++) {
        while (!places.empty() && crossing(places.back(), i) <= starts.back()) {
            places.pop_back();
            starts.pop_back();
        }
        starts.push_back(places.empty() ? -1e9 : crossing(places.back(), i));
        places.push_back(i);
    }
    for (size_t i = 0, k = 0; i < size_t(count); i++) {
        while (k + 1 < places.size() && starts[k + 1] < i)
            k++;
        values[i * stride] = float((double(i) - places[k]) * (double(i) - places[k]) + given[places[k]]);
    }
}

// How far each pixel is from the nearest one that is inside, or outside, the letters.
Field distances(const Field& letters, bool toInside)
{
    Field field = letters;
    for (float& value : field.values) { // a pixel on the outline tells by its grey where it is cut
        float away = toInside ? 1 - value : value;
        value = away >= 1 ? 1e6f : std::pow(std::max(0.f, away - 0.5f), 2.f);
    }
    for (int x = 0; x < field.width; x++)
        spreadDistances(&field.values[x], field.height, field.width);
    for (int y = 0; y < field.height; y++)
        spreadDistances(&field.values[size_t(y) * field.width], field.width, 1);
    for (float& value : field.values)
        value = std::sqrt(value);
    return field;
}

// What gold mirrors in a direction given by its height (-1 down to 1 up).
COLORREF mirrored(double height)
{
    const struct {
        double height;
        COLORREF colour;
    } world[] = {{-1, RGB(58, 26, 2)},      {-0.45, RGB(150, 84, 12)}, {-0.05, RGB(236, 170, 60)},
                 {0.05, RGB(120, 62, 8)},   {0.35, RGB(222, 150, 44)}, {0.75, RGB(255, 226, 140)},
                 {1.01, RGB(255, 252, 226)}};
    int i = 0;
    while (world[i + 1].height < height)
        i++;
    double part = (height - world[i].height) / (world[i + 1].height - world[i].height);
    return mix(world[i].colour, world[i + 1].colour, part);
}

}

void paintTitle(Picture& picture, const Title& title)
{
    const int width = picture.width() * Fine, height = picture.height() * Fine;
    Picture large(width, height, 0);
    const RECT& a = title.area;
    large.text({a.left * Fine, a.top * Fine, a.right * Fine, a.bottom * Fine}, title.text, Paper, title.cell * Fine,
               true, DT_CENTER);
    Field letters{width, height, {}};
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            letters.values.push_back(GetGValue(large.colour(x, y)) / 255.f);

    // Below 0 inside the letters, above 0 outside.
    Field outline = distances(letters, true), inside = distances(letters, false);
    for (size_t i = 0; i < outline.values.size(); i++)
        outline.values[i] -= inside.values[i];
    auto outwards = [&](int x, int y) {
        double dx = outline.at(x + 3, y) - outline.at(x - 3, y), dy = outline.at(x, y + 3) - outline.at(x, y - 3);
        double length = std::hypot(dx, dy);
        return length > 0 ? Point{dx / length, dy / length} : Point{0, 0};
    };

    // A soft shadow on the wall behind: the letters made small and large again.
    Bitmap small(picture.width() / 12, picture.height() / 12), soft(picture.width(), picture.height());
    StretchBlt(small, 0, 0, small.width(), small.height(), large, 0, 0, width, height, SRCCOPY);
    StretchBlt(soft, 0, 0, soft.width(), soft.height(), small, 0, 0, small.width(), small.height(), SRCCOPY);

    const Point back{0.45, 0.9}; // where the depth goes, one pixel at a time
    const double depth = title.depth * Fine, bevel = title.bevel * Fine;
    auto front = [&](int x, int y) {
        double sheen = 0.52 + 0.5 * (0.5 - (y / double(Fine) - a.top) / title.cell); // of the flat part
        double in = -outline.at(x, y);
        if (in >= bevel)
            return mirrored(sheen);
        double slope = std::cos(in / bevel * std::numbers::pi / 2); // a round edge
        Point out = outwards(x, y);
        return mirrored(-slope * (out.y * 0.85 + out.x * 0.35) + sheen * (1 - slope));
    };
    auto ground = [&](int x, int y) {
        int fromX = x - int(title.depth), fromY = y - int(title.depth * 1.6);
        double dark = fromX >= 0 && fromY >= 0 ? GetGValue(soft.colour(fromX, fromY)) / 255. : 0;
        return mix(picture.colour(x, y), RGB(40, 34, 30), 0.6 * dark);
    };
    auto beside = [&](int x, int y) { // a wall, or what lies behind the letters
        for (double t = 1; t <= depth; t++) {
            int wallX = int(x - back.x * t), wallY = int(y - back.y * t);
            if (outline.at(wallX, wallY) < 0) {
                Point out = outwards(wallX, wallY);
                return mix(0, mirrored(-0.25 + 0.35 * out.x - 0.4 * out.y), 0.8 - 0.35 * t / depth);
            }
        }
        return ground(x / Fine, y / Fine);
    };
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            large.setColour(x, y, outline.at(x, y) < 0 ? front(x, y) : beside(x, y));
    StretchBlt(picture, 0, 0, picture.width(), picture.height(), large, 0, 0, width, height, SRCCOPY);
}
