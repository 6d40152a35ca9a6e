// Bands of material along a bevel, edited with the mouse.
#include "../tools/typed_text.h"
#include "application.h"
#include "document/camera_manager.h"
#include "document/default_scene.h"
#include "document/object_manager.h"
#include "document/undo.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"
#include "views/profile_editor.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

class ProfileEditor : public testing::Test
{
protected:
    static constexpr int width = 300, height = 200;

    ProfileEditor()
    {
        typeText("I", textAttr("Liberation Sans", 90), true);
        style = application.app->objectManager->currentStyle();
        style->setPerimProfile("Bevel, Medium");
        style->ensurePerimIntervals();
        for (double boundary : {0.3, 0.6})
            intervals().split(boundary);
        for (int i = 0; i < 3; i++)
            intervals().intervals[i].material = i + 1;
        application.app->cameraManager->updateProfileCameraAspect(width, height, false);
        editor.setView(&camera, {0, width, height, 0});
        editor.setStyle(style);
        editor.setMode(ProfileCurveEditor::EditBands);
        editor.setFlag(ProfileEditorState::VertexSnap, false);
        clearUndoHistory(&application.scene());
    }

    CurveIntervals& intervals() { return *style->perimMaterialIntervals(0); }
    std::string bands() // "material end material end …", in hundredths
    {
        std::ostringstream out;
        for (const MaterialInterval& interval : intervals().intervals)
            out << interval.material << " " << std::lround(interval.end * 100) << " ";
        return out.str();
    }
    int undoSteps()
    {
        int undoCount, redoCount;
        getUndoRedoCounts(&application.scene(), undoCount, redoCount);
        return undoCount + 100 * redoCount;
    }

    // Of a point in the view's plane
    Vec2 pixelOf(const Vec2& p) const
    {
        const double shown = camera.getOrthoWidth();
        return {((p.x - camera.getTarget().x) / shown / camera.getAspect() + 0.5) * width,
                (0.5 - (p.y - camera.getTarget().y) / shown) * height};
    }
    Vec2 onBevel(double fraction, const Vec2& aside = {})
    {
        Vec2 p;
        style->perimProfile()->inputOutline()->contours[0].pointAt(fraction, p);
        return pixelOf({-p.x - 33, p.y}) + aside;
    }
    void gesture(const std::vector<Vec2>& points)
    {
        editor.mouseDown(points[0].x, points[0].y);
        for (size_t i = 1; i < points.size(); i++)
            editor.mouseDrag(points[i].x, points[i].y);
        editor.mouseUp();
    }

    TestApplication application;
    CameraX& camera = *application.scene().findCamera("profile_cam");
    ObjectXStyle* style;
    ProfileCurveEditor editor;
};

TEST_F(ProfileEditor, BoundariesAreMadeMovedAndRemoved)
{
    const Vec2 away{-60, 0};
    const struct {
        const char* what;
        std::vector<Vec2> points;
        const char* bands;
        int steps;
    } cases[] = {
        {"a click makes one", {onBevel(0.8)}, "1 30 2 60 3 80 3 100 ", 1},
        {"a drag moves one", {onBevel(0.3), onBevel(0.35), onBevel(0.45)}, "1 45 2 60 3 100 ", 1},
        {"beyond the next one", {onBevel(0.3), onBevel(0.4), onBevel(0.8)}, "2 60 3 80 3 100 ", 1},
        {"beyond it in one step", {onBevel(0.3), onBevel(0.8)}, "2 60 3 80 3 100 ", 1},
        {"away from the outline", {onBevel(0.6), onBevel(0.6, away)}, "1 30 2 100 ", 1},
        {"away and back", {onBevel(0.3), onBevel(0.3, away), onBevel(0.5)}, "1 50 2 60 3 100 ", 1},
        {"onto the next one", {onBevel(0.3), onBevel(0.45), onBevel(0.6)}, "1 30 2 60 3 100 ", 0},
        {"a click far away", {onBevel(0.5, away)}, "1 30 2 60 3 100 ", 0},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        gesture(test.points);
        EXPECT_EQ(bands(), test.bands);
        EXPECT_EQ(undoSteps(), test.steps);
        EXPECT_EQ(editor.change().contour, test.steps ? 0 : -1);
        undoLastStep(&application.scene());
        EXPECT_EQ(bands(), "1 30 2 60 3 100 ");
        clearUndoHistory(&application.scene());
    }
}

// Also on a curve, whose parameter doesn't run evenly: there the pointer finds it again.
TEST_F(ProfileEditor, ABoundaryIsWhereTheClickWas)
{
    style->setPerimProfile(libraryProfileInScene(&application.scene(), libraryProfileIndex("Round, Quarter"))->name());
    editor.setStyle(style);
    for (double place : {0.2, 0.5, 0.8}) {
        SCOPED_TRACE(place);
        intervals().reset();
        gesture({onBevel(place)});
        ASSERT_EQ(intervals().intervals.count(), 2);
        const double start = intervals().intervals[1].start;
        gesture({onBevel(place), onBevel(place + 0.1)});
        ASSERT_EQ(intervals().intervals.count(), 2);
        EXPECT_GT(intervals().intervals[1].start, start + 0.02);
    }
}

TEST_F(ProfileEditor, MaterialsAreDroppedOnBandsAndFaces)
{
    editor.setMode(ProfileCurveEditor::DropMaterial);
    editor.setDropMaterial(5);
    editor.setDropMaterial(6); // there is none
    const auto besideBand = [&](double fraction) {
        Vec2 p, outward;
        style->perimProfile()->inputOutline()->contours[0].pointAt(fraction, p, &outward);
        return onBevel(fraction) + Vec2{outward.x, outward.y} * 9.5;
    };
    gesture({{5, 5}, besideBand(0.45)});
    EXPECT_EQ(bands(), "1 30 5 60 3 100 ");
    EXPECT_EQ(editor.change().kind, 4);
    gesture({{5, 5}, pixelOf({-16.5, 0}) + Vec2{0, 9.5 + 4.9}});
    EXPECT_EQ(style->frontMaterialIndex(), 5);
    EXPECT_EQ(editor.change().kind, 1);
    gesture({{5, 5}, pixelOf({-16.5, 100}) - Vec2{0, 9.5 + 5.1}});
    EXPECT_EQ(style->backMaterialIndex(), 0);
    EXPECT_EQ(editor.change().kind, 0);
    EXPECT_EQ(undoSteps(), 2);
}
