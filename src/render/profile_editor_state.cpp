#include "render/profile_editor_state.h"

#include "modeling/extrusion_style.h"
#include "scene/object.h"

CurveIntervals* ProfileEditorState::partProfile(bool perimeter, int curve) const
{
    ObjectXStyle* held = memberAs<ObjectXStyle>(style);
    if (!held)
        return nullptr;
    return perimeter ? held->perimMaterialIntervals(curve) : held->holeMaterialIntervals(curve);
}

// Letters measure the fractions on polygons, too. The parameter of a Bezier curve doesn't run evenly along it.
ProfileEditorState::Place ProfileEditorState::placeAt(Profile& profile, int contour, double fraction) const
{
    const Shape2DB* flat = profile.flattenAdaptive(flattenTolerance, Object::defaultHardShadingAngle());
    const int polygon = flat ? contourPolygon(*flat, contour) : -1;
    Array<Vec2> span;
    Place place;
    if (polygon >= 0 && !flat->extractSpan(polygon, fraction, fraction, span) && span.count())
        flat->nearestPoint(polygon, span[0], place.point, place.normal);
    return place;
}
