// Sharp corners of an outline, cut back along their edges. Such a corner stands twice in its loop.
#include "core/poly_shape.h"

#include <algorithm>
#include <cmath>

bool sharpCornerTest(const Array<Vec2>& points, const Array<int>& flags, int a, double cosLimit, double distance,
                     Vec2* out1, Vec2* out2)
{
    const int n = points.count();
    if (n <= 3)
        return false;
    a = (a + n) % n;
    const int c = (a + 1) % n;
    if (flags[a] || flags[c] || length(points[a] - points[c]) > 0.001)
        return false;
    int before = (a + n - 1) % n, after = (c + 1) % n;
    while (flags[before] && before != c)
        before = (before + n - 1) % n;
    while (flags[after] && after != a)
        after = (after + 1) % n;
    if (before == c || after == a || before == after)
        return false;

    const Vec2 in = points[a] - points[before], out = points[after] - points[c];
    if (cross(in, out) < 0 || cosLimit > -dot(unit(in), unit(out)))
        return false;
    distance = std::min({distance, length(in) / 2, length(out) / 2}); // its neighbours may be cut, too
    if (out1)
        *out1 = points[a] - unit(in) * distance;
    if (out2)
        *out2 = points[c] + unit(out) * distance;
    return true;
}

void PolyShape2::chamferCorners(double angleDegrees, double distance)
{
    constexpr double clearing = 0.25; // round a sharp corner no other points stay
    const double cosLimit = std::cos(angleDegrees * 0.01745329278);
    LoopList result;
    for (const Array<Vec2>& loop : LoopList(*this)) {
        const int n = loop.count();
        Array<int> flags;
        flags.setCount(n);
        for (int i = 0; i < n; i++) {
            if (!sharpCornerTest(loop, flags, i, cosLimit, 0, nullptr, nullptr))
                continue;
            const int twin = (i + 1) % n;
            const auto isNear = [&](int j) { return length(loop[j] - loop[i]) <= clearing; };
            for (int j = (i + n - 1) % n; j != twin && isNear(j); j = (j + n - 1) % n)
                flags[j] = 1;
            for (int j = (i + 2) % n; j != i && isNear(j); j = (j + 1) % n)
                flags[j] = 1;
        }
        Array<Vec2> kept;
        for (int i = 0; i < n; i++)
            if (!flags[i])
                kept.append(loop[i]);
        if (kept.count() <= 2)
            continue;

        flags.clear();
        flags.setCount(kept.count());
        Array<Vec2> cut;
        Vec2 before, behind;
        const auto isSharp = [&](int i) {
            return sharpCornerTest(kept, flags, i, cosLimit, distance, &before, &behind);
        };
        for (int i = isSharp(-1) ? 1 : 0; i < kept.count(); i++) {
            if (isSharp(i)) {
                for (const Vec2& p : {before, before, behind, behind})
                    cut.append(p);
                i++;
            } else {
                cut.append(kept[i]);
            }
        }
        result.append(std::move(cut));
    }
    setLoops(result);
}
