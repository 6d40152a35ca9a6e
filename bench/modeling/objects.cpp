// Letters as objects of a scene: their meshes are kept until something changes.
#include "ratio.h"

#include "modeling/extruded_object.h"
#include "modeling/outline_profiles.h"
#include "scene/scene.h"

#include <cmath>
#include <memory>

// A closed contour of `corners` curves round the origin.
static CompositeCurve2 ring(double radius, int corners)
{
    CompositeCurve2 contour;
    auto at = [&](double i, double r) {
        const double a = 2 * M_PI * i / corners;
        return Vec2{r * std::cos(a), r * std::sin(a)};
    };
    for (int i = 0; i < corners; i++) {
        Curve2& curve = contour.curves[contour.curves.addOne()];
        curve.type = Curve2::Bezier;
        for (const Vec2& p : {at(i, radius), at(i + 0.3, radius * 1.4), at(i + 0.7, radius * 1.4), at(i + 1, radius)})
            curve.appendPoint(p.x, p.y);
        curve.updateLength();
    }
    contour.detectJoins();
    return contour;
}

static std::shared_ptr<SceneX> letters(int count)
{
    auto scene = std::make_shared<SceneX>();
    auto* bevel = new ProfileI(scene.get(), "bevel");
    Curve2 sides;
    for (const Vec2& p : {Vec2{0, 0}, {10, 10}, {10, 90}, {0, 100}})
        sides.appendPoint(p.x, p.y);
    sides.updateLength();
    bevel->inputOutline()->contours[bevel->inputOutline()->contours.addOne()].curves.append(sides);
    (new ObjectXStyle(scene.get(), "defaultObjXStyle"))->setPerimProfile("bevel");
    for (int i = 0; i < count; i++) {
        auto* outline = new ProfileI(scene.get(), "outline");
        outline->inputOutline()->contours.append(ring(30, 7));
        outline->inputOutline()->contours.append(ring(12, 5));
        (new ObjectX(scene.get(), "letter"))->setProfile(outline->name());
    }
    return scene;
}

static void request(const SceneX& scene)
{
    for (int i = 0; i < scene.objectCount(); i++)
        keep(scene.objectAt(i)->geometry(FinalQuality));
}

// The meshes are all made anew in every run.
static BenchWork firstRequest(int count)
{
    auto scene = letters(count);
    return {[scene] { request(*scene); },
            [scene] {
                for (int i = 0; i < scene->profileCount(); i++)
                    scene->profileAt(i)->touch();
            }};
}

static RatioBenchmark many(
    "first final mesh of 400 letters / of 100 letters", 8, [] { return firstRequest(400); },
    [] { return firstRequest(100); });

static RatioBenchmark again(
    "the same 400 letters asked again, unchanged / the first time", 0.02,
    []() -> BenchWork {
        auto scene = letters(400);
        request(*scene);
        return {[scene] { request(*scene); }};
    },
    [] { return firstRequest(400); });

// A slider of the bevel: most steps leave everything but the sides themselves.
static RatioBenchmark slider(
    "a step of the bevel's scale, 100 letters / their first final mesh", 0.3,
    []() -> BenchWork {
        auto scene = letters(100);
        request(*scene);
        return {[scene] { request(*scene); },
                [scene] {
                    ObjectXStyle& style = *scene->findObjectStyle("defaultObjXStyle");
                    style.setPerimXScale(style.perimXScale() == 1 ? 1.02 : 1);
                }};
    },
    [] { return firstRequest(100); });
