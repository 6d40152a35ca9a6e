// Edits the bands of material along the bevels of a style: boundaries between them are made by a click, moved along the
// outline, and removed by dragging them away from it. A material can be dropped on a band or on a face.
//
// It knows no window: it is fed points in pixels of the view, and what it holds is what the view draws. Whoever feeds
// it hands change() on to the other selected objects (VolmoObjectManager::applyProfileEdit).
#pragma once

#include "render/profile_editor_state.h"

#include <array>
#include <optional>

class CameraX;
class CompositeCurve2;
class ObjectXStyle;
class Profile;

class ProfileCurveEditor : public ProfileEditorState
{
public:
    enum Mode { EditBands = 1, DropMaterial = 2, Inert = 3 };

    void setView(CameraX* camera, const ViewportBounds& viewport);
    void setStyle(ObjectXStyle* style); // null: nothing can be edited. Other bevels are shown whole
    void setMode(int mode);             // and forgets what was under the pointer. Unknown ones change only that
    void setFlag(int bits, bool on) { flags = on ? flags | bits : flags & ~bits; }
    void setDropMaterial(int slot); // nothing for a slot that the style doesn't have
    void fitAll();                  // both bevels fill the view

    void mouseDown(double x, double y);
    void mouseDrag(double x, double y);
    void mouseUp();
    void joinLastStep() { m_undoRecorded = true; } // the styles' undo step was recorded by what led to this gesture

    struct Change { // what the last of these has done
        int contour = -1;
        int kind = 0;    // as for applyProfileEdit; 0: nothing
        int marker = -1; // the boundary that would go at the release
    };
    Change change() const;

private:
    struct Hit {
        int part = NoPart, contour = -1;
        Vec2 point = {}, normal = {}; // on the flattened outline, as the profile has them
        double distance = 0;
    };
    enum PressState { NotClassified, OnOutline, Grabbed };

    ObjectXStyle* heldStyle() const;  // null: none, or it is gone
    Profile* profile(int part) const; // null also for one that the pointer can't meet
    const CompositeCurve2* curve(int part, int contour) const;
    CurveIntervals* intervals() const; // under the pointer; null: none

    Vec2 viewPoint(double x, double y); // of a pixel
    double pixels(double distance) const { return distance / unitsPerPixel; }
    std::optional<Hit> nearestOn(int part, int contour, const Vec2& viewPoint) const;
    std::optional<Hit> nearest(const Vec2& viewPoint) const;
    double fractionOf(const Hit& hit) const;

    void findOutline(const Vec2& viewPoint);
    bool grabBoundary(const Hit& hit);
    void findMarker(const Vec2& viewPoint);
    void dragBoundary();
    void releaseBoundary(CurveIntervals& list);
    bool isWornThere(const CurveIntervals* list) const; // the material, where it is dropped
    void dropOnMarker(CurveIntervals* list);
    void recordUndo(); // once in a gesture
    void takeBack();
    void changed(const CurveIntervals& list);

    using Shown = std::array<NamedRef, 3>; // the style and its two bevels
    Shown m_shown;
    PressState m_pressState = NotClassified;
    bool m_undoRecorded = false;
    int m_changedContour = -1;
};
