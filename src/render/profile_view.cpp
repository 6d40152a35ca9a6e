// The view of the bevel profiles: both outlines, their vertices and materials, and what the pointer does there.
#include "modeling/extrusion_style.h"
#include "render/profile_editor_state.h"
#include "render/render_view.h"
#include "render/scene_renderer.h"
#include "render/view_drawing.h"
#include "scene/camera.h"
#include "scene/object.h"

#include <algorithm>
#include <iterator>

static constexpr ColorF white{1, 1, 1, 1}, black{0, 0, 0, 1}, grey{0.5f, 0.5f, 0.5f, 1}, red{0.9f, 0, 0, 1};

namespace
{

class ProfileDrawing
{
public:
    ProfileDrawing(const ViewDrawing& drawing, const RenderView& view, const ProfileEditorState& editor,
                   ObjectXStyle* style)
        : m_drawing(drawing), m_view(view), m_editor(editor), m_style(style)
    {
    }

    void drawAll() const;

private:
    bool shows(int flag) const { return m_editor.flags & flag; }

    Vec2 pixelOf(const Vec2& point) const // of a view point
    {
        const Vec3 seen = m_view.project(Vec3(point.x, point.y, 0) * m_view.toEye);
        return {seen.x, seen.y};
    }
    Vec2 pixelOf(int part, const Vec2& p) const // of a profile point
    {
        return pixelOf(part == ProfileEditorState::Perimeter ? Vec2{-p.x - 33, p.y} : p);
    }

    void drawOutline(int part, Profile& profile) const;
    void drawVertices(int part, const InputProfile2& outline) const;
    void drawIntervals(int part, Profile& profile) const;
    void drawBall(const Vec2& middle, int slot) const;
    void drawPointer() const;

    const ViewDrawing& m_drawing;
    const RenderView& m_view;
    const ProfileEditorState& m_editor;
    ObjectXStyle* m_style;
};

void ProfileDrawing::drawOutline(int part, Profile& profile) const
{
    const Shape2DB* flat = profile.flattenAdaptive(m_editor.flattenTolerance, Object::defaultHardShadingAngle());
    if (!flat)
        return;
    const bool isFollower = part == ProfileEditorState::Hole && m_style->trackProfile();
    for (int i = 0; i < flat->polygonCount(); i++) {
        std::vector<Vec2> points;
        for (int p : flat->polygon(i).points)
            points.push_back(pixelOf(part, *flat->point(p)));
        if (flat->polygon(i).kind == Shape2Polygon::Closed && !points.empty())
            points.push_back(points.front());
        m_drawing.lines(points, white, 4); // so that it stands out on dark ground
        m_drawing.lines(points, isFollower ? grey : black, 2);
    }
}

void ProfileDrawing::drawVertices(int part, const InputProfile2& outline) const
{
    const auto& contours = part == ProfileEditorState::Perimeter ? m_editor.perimeterVertices : m_editor.holeVertices;
    for (const ContourVertexFractions& vertices : contours)
        for (double fraction : vertices.fractions)
            if (vertices.contour >= 0 && vertices.contour < outline.contours.count()) {
                Vec2 point;
                outline.contours[vertices.contour].pointAt(fraction, point);
                m_drawing.square(pixelOf(part, point), 5, black);
                m_drawing.square(pixelOf(part, point), 3, white);
            }
}

void ProfileDrawing::drawIntervals(int part, Profile& profile) const
{
    for (int contour = 0; contour < profile.inputOutline()->contours.count(); contour++) {
        const CurveIntervals* list = m_editor.partProfile(part == ProfileEditorState::Perimeter, contour);
        for (int i = 0; list && i < list->intervals.count(); i++) {
            const MaterialInterval& interval = list->intervals[i];
            auto [point, normal] = m_editor.placeAt(profile, contour, (interval.start + interval.end) / 2);
            if (part == ProfileEditorState::Perimeter)
                normal.x = -normal.x;
            drawBall(pixelOf(part, point) - normal * 9.5, interval.material);
            if (i > 0)
                m_drawing.square(pixelOf(part, m_editor.placeAt(profile, contour, interval.start).point), 7, red,
                                 list->dragBoundary == i - 1);
        }
    }
}

void ProfileDrawing::drawBall(const Vec2& middle, int slot) const
{
    static constexpr int bitmaps[] = {185, 181, 182, 183, 184, 180};
    if (slot >= 0 && slot < int(std::size(bitmaps)))
        m_drawing.ball(middle, bitmaps[slot]);
}

void ProfileDrawing::drawPointer() const
{
    const ProfileEditorState& e = m_editor;
    if (shows(ProfileEditorState::MaterialDrag)) {
        const bool isOnInterval = e.markerKind == ProfileEditorState::IntervalMarker;
        const Vec2 middle = isOnInterval ? pixelOf(e.part, e.point) : pixelOf(e.point) + Vec2{6.5, 6.5};
        drawBall(middle, e.dropMaterial);
        if (e.markerKind != ProfileEditorState::NoMarker)
            m_drawing.thinFrame(middle - Vec2{8, 8}, middle + Vec2{8, 8});
    } else if (shows(ProfileEditorState::PointValid)) {
        const Vec2 middle = e.fraction == -1 ? pixelOf(e.point) : pixelOf(e.part, e.point);
        m_drawing.circle(middle, 3.5, white, 3);
        m_drawing.circle(middle, 3.5, black, 1);
    }
}

void ProfileDrawing::drawAll() const
{
    for (double y : {0.0, 100.0}) // the faces
        m_drawing.thinLine(pixelOf({-33, y}), pixelOf({0, y}));
    if (!m_style)
        return;
    Profile* const profiles[] = {m_style->perimProfile(), m_style->holeProfile()}; // by part
    for (int part : {ProfileEditorState::Hole, ProfileEditorState::Perimeter}) {
        Profile* profile = profiles[part];
        const InputProfile2* outline = profile ? profile->inputOutline() : nullptr;
        if (!outline)
            continue;
        drawOutline(part, *profile);
        if (part == ProfileEditorState::Hole && m_style->trackProfile())
            continue; // the pointer never meets it
        if (shows(ProfileEditorState::VertexSnap))
            drawVertices(part, *outline);
        if (shows(ProfileEditorState::ShowIntervals))
            drawIntervals(part, *profile);
    }
    if (shows(ProfileEditorState::ShowIntervals)) {
        drawBall(pixelOf({-16.5, 0}) - Vec2{0, 9.5}, m_style->frontMaterialIndex());
        drawBall(pixelOf({-16.5, 100}) + Vec2{0, 9.5}, m_style->backMaterialIndex());
    }
    drawPointer();
}

}

void VolmoSceneRenderer::drawProfileView(qvGLWindow& window, SceneX*, const RenderContext& context, Camera* camera,
                                         ProfileEditorState& editor)
{
    const ViewDrawing drawing(window, context.background);
    if (!drawing || !camera)
        return;
    ViewWindow seen;
    camera->projectionVertical(1, 0, 0, 0, &seen); // the camera's width measures the view's height
    const RenderView view = viewThrough(*camera, seen, drawing.width, drawing.height);
    ProfileDrawing(drawing, view, editor, memberAs<ObjectXStyle>(editor.style)).drawAll();
}
