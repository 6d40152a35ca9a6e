// The smallest scene with an extruded object: a ring-shaped outline, a style and a bevel.
#pragma once

#include "member_text.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/material.h"
#include "scene/scene.h"

inline CompositeCurve2 polyline(std::initializer_list<Vec2> points)
{
    CompositeCurve2 contour;
    Curve2& curve = contour.curves[contour.curves.addOne()];
    for (const Vec2& p : points)
        curve.appendPoint(p.x, p.y);
    curve.updateLength();
    contour.detectJoins();
    return contour;
}

inline InputProfile2 outlineOf(std::initializer_list<CompositeCurve2> contours)
{
    InputProfile2 outline;
    for (const CompositeCurve2& contour : contours)
        outline.contours.append(contour);
    return outline;
}

inline CompositeCurve2 square(double size)
{
    return polyline({{-size, -size}, {size, -size}, {size, size}, {-size, size}, {-size, -size}});
}

inline ProfileI* makeProfile(SceneX* scene, const char* name, const InputProfile2& outline)
{
    auto* profile = new ProfileI(scene, name);
    profile->setOutline(outline);
    return profile;
}

struct ExtrudedScene : SceneX {
    ExtrudedScene()
    {
        new MaterialX(this, "defaultMtl");
        makeProfile(this, "flat sides", outlineOf({polyline({{0, 0}, {0, 100}})}));
        makeProfile(this, "bevel", outlineOf({polyline({{0, 0}, {10, 10}, {10, 90}, {0, 100}})}));
        makeProfile(this, "frame", outlineOf({square(30), square(10)}));
        style = new ObjectXStyle(this, "defaultObjXStyle");
        style->setPerimProfile("flat sides");
        object = new ObjectX(this, "object");
        object->setProfile("frame");
        object->setStyle("defaultObjXStyle");
    }
    ObjectXStyle* style;
    ObjectX* object;
};

inline std::string sceneText(SceneX& scene)
{
    scene.writeAll = 1;
    return textOf(scene);
}

inline std::string readScene(SceneX& scene, const std::string& text)
{
    return readInto(scene, text + "\nend SceneX");
}
