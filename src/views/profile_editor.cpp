#include "views/profile_editor.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/undo.h"
#include "modeling/extrusion_style.h"
#include "scene/camera.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "scene/undo_history.h"

#include <algorithm>
#include <utility>

// Reach of the pointer, in pixels
static constexpr double outlineReach = 30, boundaryReach = 5, markerReach = 5;
static constexpr double markerOffset = 9.5, badgeOffset = 6.5;

// Between the two profiles lies the thickness of the letter.
static Vec2 mirrored(int part, const Vec2& p) // from view to profile, and back
{
    return part == ProfileEditorState::Perimeter ? Vec2{-p.x - 33, p.y} : p;
}

static void clearMarks(CurveIntervals& list)
{
    list.dragBoundary = list.editorFields[0] = list.editorFields[1] = -1;
}

// ---- View and style

void ProfileCurveEditor::setView(CameraX* viewCamera, const ViewportBounds& bounds)
{
    camera = viewCamera ? viewCamera->ref() : NamedRef();
    viewport = bounds;
    m_changedContour = -1;
}

static void collectVertices(Profile* profile, Array<ContourVertexFractions>& out)
{
    out.clear();
    const InputProfile2* outline = profile ? profile->inputOutline() : nullptr;
    for (int i = 0; outline && i < outline->contours.count(); i++) {
        ContourVertexFractions& vertices = out[out.addOne()];
        vertices.contour = i;
        outline->contours[i].breakParams(vertices.fractions);
    }
}

void ProfileCurveEditor::setStyle(ObjectXStyle* newStyle)
{
    Shown shown;
    if (newStyle)
        shown = {newStyle->ref(), newStyle->perimRef(), newStyle->holeRef()};
    style = shown[0];
    if (std::exchange(m_shown, shown) != shown) // else the user's view stays
        fitAll();
    collectVertices(newStyle ? newStyle->perimProfile() : nullptr, perimeterVertices);
    collectVertices(newStyle && newStyle->perimProfile() ? newStyle->holeProfile() : nullptr, holeVertices);
}

void ProfileCurveEditor::setMode(int newMode)
{
    if (newMode >= EditBands && newMode <= Inert)
        mode = newMode;
    fraction = boundaryFraction = -1;
    m_changedContour = contour = boundaryIndex = -1;
    m_pressState = NotClassified;
    part = NoPart;
}

void ProfileCurveEditor::setDropMaterial(int slot)
{
    if (slot >= 0 && heldStyle() && slot < heldStyle()->materialCount(true))
        dropMaterial = slot;
}

void ProfileCurveEditor::fitAll()
{
    auto* view = memberAs<CameraX>(camera);
    ObjectXStyle* held = heldStyle();
    if (!view || !held || !held->perimProfile() || !held->holeProfile())
        return;
    Box3 box;
    for (int i : {Perimeter, Hole}) {
        const Box2 bounds = (i == Perimeter ? held->perimProfile() : held->holeProfile())->bounds();
        for (const Vec2& corner : {Vec2{bounds.xmin, bounds.ymin}, Vec2{bounds.xmax, bounds.ymax}}) {
            const Vec2 p = mirrored(i, corner);
            box.extend({p.x, p.y, 0});
        }
    }
    Array<Vec3> corners;
    corners.setCount(8);
    box.corners(corners.begin());
    view->frameBoxPoints(box, corners, 0.2, true);
}

// ---- Places

ObjectXStyle* ProfileCurveEditor::heldStyle() const
{
    return memberAs<ObjectXStyle>(style);
}

Profile* ProfileCurveEditor::profile(int ofPart) const
{
    ObjectXStyle* held = heldStyle();
    if (!held || ofPart == NoPart || (ofPart == Hole && held->trackProfile()))
        return nullptr;
    return ofPart == Perimeter ? held->perimProfile() : held->holeProfile();
}

const CompositeCurve2* ProfileCurveEditor::curve(int ofPart, int i) const
{
    Profile* bevel = profile(ofPart);
    const InputProfile2* outline = bevel ? bevel->inputOutline() : nullptr;
    return outline && i >= 0 && i < outline->contours.count() ? &outline->contours[i] : nullptr;
}

CurveIntervals* ProfileCurveEditor::intervals() const
{
    return part != NoPart && contour >= 0 ? partProfile(part == Perimeter, contour) : nullptr;
}

// The camera's ortho width is the height that the view shows.
Vec2 ProfileCurveEditor::viewPoint(double x, double y)
{
    const auto* view = memberAs<CameraX>(camera);
    const double width = viewport.right - viewport.left, height = viewport.bottom - viewport.top;
    if (!view || width <= 0 || height <= 0)
        return {};
    const double shown = view->getOrthoWidth();
    unitsPerPixel = shown / height;
    return {view->getTarget().x + (x / width - 0.5) * shown * view->getAspect(),
            view->getTarget().y + (0.5 - y / height) * shown};
}

static Shape2DB* flattened(Profile* bevel, double tolerance)
{
    return bevel ? bevel->flattenAdaptive(tolerance, Object::defaultHardShadingAngle()) : nullptr;
}

std::optional<ProfileCurveEditor::Hit> ProfileCurveEditor::nearestOn(int ofPart, int i, const Vec2& viewPoint) const
{
    const Shape2DB* flat = flattened(profile(ofPart), flattenTolerance);
    const int polygon = flat ? contourPolygon(*flat, i) : -1;
    Hit hit{ofPart, i};
    const Vec2 p = mirrored(ofPart, viewPoint);
    if (polygon < 0 || flat->nearestPoint(polygon, p, hit.point, hit.normal))
        return {};
    hit.distance = length(p - hit.point);
    return hit;
}

std::optional<ProfileCurveEditor::Hit> ProfileCurveEditor::nearest(const Vec2& viewPoint) const
{
    std::optional<Hit> best;
    for (int i : {Perimeter, Hole})
        for (int k = 0; curve(i, k); k++)
            if (const std::optional<Hit> hit = nearestOn(i, k, viewPoint);
                hit && (!best || hit->distance < best->distance))
                best = hit;
    return best;
}

double ProfileCurveEditor::fractionOf(const Hit& hit) const
{
    const Shape2DB* flat = flattened(profile(hit.part), flattenTolerance);
    double out = -1;
    flat->lengthFraction(contourPolygon(*flat, hit.contour), hit.point, &out);
    return out;
}

// ---- Under the pointer

void ProfileCurveEditor::findOutline(const Vec2& p)
{
    const std::optional<Hit> hit = m_pressState == Grabbed ? nearestOn(part, contour, p) : nearest(p);
    setFlag(PointValid, bool(hit));
    part = hit ? hit->part : NoPart;
    if (!hit)
        return;
    contour = hit->contour;
    if (pixels(hit->distance) > outlineReach) {
        fraction = -1;
        point = p;
        if (m_pressState == NotClassified) {
            m_pressState = OnOutline;
            contour = -1;
            normal = {0, -1};
            boundaryFraction = -1;
        }
        return;
    }
    if (m_pressState == NotClassified && grabBoundary(*hit))
        return;
    if (m_pressState == NotClassified) {
        boundaryFraction = -1;
        m_pressState = OnOutline;
    }
    point = hit->point;
    normal = hit->normal;
    if (!(flags & VertexSnap) || !curve(part, contour)->paramOfPoint(point, boundaryReach * unitsPerPixel, fraction))
        fraction = fractionOf(*hit);
}

bool ProfileCurveEditor::grabBoundary(const Hit& hit)
{
    const CurveIntervals* list = intervals();
    for (int i = 1; list && i < list->intervals.count(); i++) {
        const double start = list->intervals[i].start;
        if (pixels(length(placeAt(*profile(part), contour, start).point - hit.point)) > boundaryReach)
            continue;
        m_pressState = Grabbed;
        grabFraction = boundaryFraction = start;
        boundaryIndex = i;
        fraction = fractionOf(hit);
        point = hit.point;
        normal = hit.normal;
        setFlag(PointValid, false);
        return true;
    }
    return false;
}

// The balls of material beside the bands and the faces
void ProfileCurveEditor::findMarker(const Vec2& p)
{
    const Vec2 badge{badgeOffset * unitsPerPixel, badgeOffset * unitsPerPixel};
    boundaryIndex = contour = -1;
    markerKind = NoMarker;
    part = NoPart;
    point = p - badge;
    for (int i : {Perimeter, Hole})
        for (int k = 0; curve(i, k); k++) {
            const CurveIntervals* list = partProfile(i == Perimeter, k);
            for (int band = 0; list && band < list->intervals.count(); band++) {
                const MaterialInterval& interval = list->intervals[band];
                const Place middle = placeAt(*profile(i), k, (interval.start + interval.end) / 2);
                const Vec2 marker = middle.point - middle.normal * (markerOffset * unitsPerPixel);
                if (pixels(length(marker - mirrored(i, p))) > markerReach)
                    continue;
                point = marker;
                part = i;
                contour = k;
                boundaryIndex = band;
                markerKind = IntervalMarker;
            }
        }
    if (!heldStyle() || markerKind != NoMarker)
        return;
    const double offset = markerOffset * unitsPerPixel;
    for (const auto& [kind, marker] :
         {std::pair{FrontFaceMarker, Vec2{-16.5, -offset}}, {BackFaceMarker, Vec2{-16.5, 100 + offset}}})
        if (pixels(length(marker - p)) < markerReach) {
            markerKind = kind;
            contour = 0;
            point = marker - badge;
            return;
        }
}

// ---- The gesture

void ProfileCurveEditor::mouseDown(double x, double y)
{
    m_changedContour = -1;
    m_undoRecorded = false;
    m_pressState = NotClassified;
    if (!heldStyle())
        return;
    const Vec2 p = viewPoint(x, y);
    contour = boundaryIndex = -1;
    fraction = boundaryFraction = -1;
    part = NoPart;
    if (mode == EditBands) {
        dropMaterial = -2;
        findOutline(p);
    } else if (mode == DropMaterial) {
        setFlag(MaterialDrag, true);
        findMarker(p);
    }
}

void ProfileCurveEditor::mouseDrag(double x, double y)
{
    if (!heldStyle())
        return;
    const Vec2 p = viewPoint(x, y);
    if (mode == DropMaterial)
        return findMarker(p);
    if (mode != EditBands)
        return;
    findOutline(p);
    if (m_pressState == Grabbed)
        dragBoundary();
}

void ProfileCurveEditor::dragBoundary()
{
    CurveIntervals* list = intervals();
    if (!list || boundaryIndex < 1 || boundaryIndex >= list->intervals.count())
        return;
    clearMarks(*list);
    dropMaterial = -2;
    const MaterialInterval before = list->intervals[boundaryIndex - 1], after = list->intervals[boundaryIndex];
    const int boundary = list->boundaryAt(boundaryFraction);
    if (boundary < 0)
        return;
    const bool isBetween = before.start < fraction && fraction < after.end;
    setFlag(PointValid, !isBetween);
    if (isBetween) {
        list->checkBoundaryMove(boundary, fraction); // or it stays
        if (fraction == boundaryFraction && !m_undoRecorded)
            return;
    }
    recordUndo(); // also for what the drag only shows: other styles get it, too
    if (isBetween) {
        list->moveBoundary(boundary, fraction, 0);
        boundaryFraction = fraction;
    } else if (fraction >= 0) { // it jumps there at the release
        dropMaterial = fraction > grabFraction ? after.material : before.material;
    } else { // it goes at the release
        dropMaterial = grabFraction < boundaryFraction ? after.material : before.material;
        list->dragBoundary = boundary;
    }
    changed(*list);
}

void ProfileCurveEditor::mouseUp()
{
    m_changedContour = -1;
    if (!heldStyle())
        return;
    CurveIntervals* list = mode == EditBands || mode == DropMaterial ? intervals() : nullptr;
    if (list)
        clearMarks(*list);
    if (mode == DropMaterial)
        dropOnMarker(list);
    else if (list)
        releaseBoundary(*list);
    setFlag(PointValid | MaterialDrag, false);
}

void ProfileCurveEditor::releaseBoundary(CurveIntervals& list)
{
    if (m_pressState != Grabbed) {
        if (fraction < 0 || !list.checkBoundaryMove(-1, fraction))
            return;
        recordUndo();
        list.split(fraction);
        return changed(list);
    }
    if (dropMaterial == -2) // the list holds the result
        return boundaryFraction == grabFraction ? takeBack() : changed(list);
    const int boundary = list.boundaryAt(boundaryFraction);
    if (fraction >= 0 && !list.checkBoundaryMove(boundary, fraction))
        return takeBack();
    if (fraction >= 0) {
        list.moveBoundary(boundary, fraction, dropMaterial);
    } else {
        list.merge(boundary, 0);
        list.intervals[boundary].material = dropMaterial;
    }
    changed(list);
}

// By all selected letters
bool ProfileCurveEditor::isWornThere(const CurveIntervals* list) const
{
    Array<ObjectXStyle*> styles;
    getApp()->objectManager->selectedStyles(styles);
    return std::ranges::all_of(styles, [&](ObjectXStyle* worn) {
        if (markerKind == FrontFaceMarker)
            return worn->frontMaterialIndex() == dropMaterial;
        if (markerKind == BackFaceMarker)
            return worn->backMaterialIndex() == dropMaterial;
        const CurveIntervals* own =
            part == Perimeter ? worn->perimMaterialIntervals(contour) : worn->holeMaterialIntervals(contour);
        return own && own->intervals.equals(list->intervals) && own->intervals[boundaryIndex].material == dropMaterial;
    });
}

void ProfileCurveEditor::dropOnMarker(CurveIntervals* list)
{
    if (markerKind == NoMarker || (markerKind == IntervalMarker && !list))
        return;
    if (isWornThere(list)) {
        markerKind = NoMarker; // so that nothing is reported
        return;
    }
    recordUndo();
    if (markerKind == IntervalMarker) {
        list->intervals[boundaryIndex].material = dropMaterial;
        return changed(*list);
    }
    if (markerKind == FrontFaceMarker)
        heldStyle()->setFrontMaterialIndex(dropMaterial);
    else
        heldStyle()->setBackMaterialIndex(dropMaterial);
    heldStyle()->bumpCounter(0);
}

void ProfileCurveEditor::recordUndo()
{
    if (!m_undoRecorded)
        getApp()->objectManager->recordStylesUndo();
    m_undoRecorded = true;
}

// The gesture leaves all styles as they were.
void ProfileCurveEditor::takeBack()
{
    if (!m_undoRecorded)
        return;
    SceneX& scene = *heldStyle()->scene();
    undoLastStep(&scene);
    scene.undoHistory().dropRedo();
}

void ProfileCurveEditor::changed(const CurveIntervals& list)
{
    heldStyle()->bumpCounter(1);
    m_changedContour = list.curveIndex;
}

ProfileCurveEditor::Change ProfileCurveEditor::change() const
{
    if (!heldStyle())
        return {};
    if (mode == DropMaterial && (markerKind == FrontFaceMarker || markerKind == BackFaceMarker))
        return {0, markerKind, -1};
    if (m_changedContour < 0)
        return {};
    const bool isPerimeter = part == Perimeter;
    const CurveIntervals* list = partProfile(isPerimeter, m_changedContour);
    return {m_changedContour, isPerimeter ? 4 : 8, mode == EditBands && list ? list->dragBoundary : -1};
}
