// The buttons above the 3D view: three say what the mouse moves, seven how.
//
// Buttons, manipulator and the settings of the scene manager always agree. A light can only be tumbled; the tool that
// the user had before comes back with the next mode.
#pragma once

#include "document/scene_manager.h"
#include "ui/picture_button.h"
#include "views/view_manipulator.h"

class VolmoToolbar : public qvWindow
{
public:
    VolmoToolbar(const qvRect& frame, qvWindow* parent);

    ViewManipulator& manipulator() { return m_manipulator; }
    void attachView(Camera* camera, const qvRect& view); // whenever its camera or size may have changed

    int mode() const { return m_mode; }                // ViewerMode
    int tool() const { return m_tool; }                // ViewerTool
    void selectMode(int mode) { apply(mode, m_tool); } // a tool that it doesn't know gives way to Tumble
    void selectTool(int tool);                         // nothing while the mode is that of a light
    void setModeAndTool(int mode, int tool);           // of the scene manager; wrong ones: camera, Tumble

    // Another tool for the camera, until it is given back. The scene manager doesn't learn of it.
    void borrowCameraTool(int tool);
    void giveBackTool();

    bool onCommand(qvEvent& event) override;
    void onPaint() override;

private:
    struct Row;
    static const Row rows[10];

    void apply(int mode, int tool);
    void light(bool isMode, int value); // the one button, and no other of its group
    void aimManipulator(int mode, int tool);
    const char* caption(const Row& row) const; // null: none in this mode

    ViewManipulator m_manipulator{nullptr, {}};
    std::unique_ptr<qvPictureButton> m_buttons[10];
    int m_mode = CameraMode, m_tool = TumbleTool;
};
