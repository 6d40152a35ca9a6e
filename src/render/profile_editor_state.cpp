#include "render/profile_editor_state.h"

#include "modeling/extrusion_style.h"

CurveIntervals* ProfileEditorState::partProfile(bool perimeter, int curve) const
{
    ObjectXStyle* held = memberAs<ObjectXStyle>(style);
    if (!held)
        return nullptr;
    return perimeter ? held->perimMaterialIntervals(curve) : held->holeMaterialIntervals(curve);
}
