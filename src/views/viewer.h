// The 3D view of the set-up window: shows the scene through one of its cameras, and hands press, drag and release on to
// the tools of its toolbar. Swatches can be dropped on it.
#pragma once

#include "ui/gl_window.h"

class CameraX;
class TextBlock;
class VolmoToolbar;

class VolmoViewer : public qvGLWindow
{
public:
    VolmoViewer(const qvRect& frame, qvWindow* parent, VolmoToolbar& toolbar, const CameraX* camera);

    // The current scene's camera of the name that the first one had, else its first; null without any.
    CameraX* camera() const;
    void showPicture(const qvPicture& picture); // in its middle, until it paints again

    void onPaint() override;
    bool onMouseDown(qvEvent& event) override;
    bool onMouseMove(qvEvent& event) override;
    bool onMouseUp(qvEvent& event) override;
    bool onDoubleClick(qvEvent& event) override; // opens the text of a letter

    bool dragEnter(qvDragCtl& source, const qvEvent& event) override;
    void dragOver(qvDragCtl& source, const qvEvent& event, bool& showOutline) override;
    void dragLeave(qvDragCtl& source, const qvEvent& event) override;
    void drop(qvDragCtl& source, const qvEvent& event) override;

private:
    TextBlock* doubleClickedText(const qvPoint& p) const; // null unless both were clicks on a letter
    void borrowTool(const qvEvent& event);                // the space bar gives a tool for the camera
    void showBand(const qvPoint* from, const qvPoint* to);
    void showDropMark(const qvPoint* place, int dragKind);

    VolmoToolbar& m_toolbar;
    std::string m_cameraName;
    qvPoint m_pressPoint;
    bool m_pressed = false;
    bool m_moved = false;    // so far in both directions that the selection stays
    bool m_isClick = false;  // the present press, or the last one, went nowhere
    bool m_borrowed = false; // for the present press
};
