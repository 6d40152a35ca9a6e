#include "views/toolbar.h"

#include "core/feedback.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "ui/device.h"

#include <algorithm>
#include <iterator>

using Tools = ViewManipulator;

struct VolmoToolbar::Row {
    int id, x;
    int normal, lit, disabled; // bitmaps
    bool isMode;
    int value; // ViewerMode or ViewerTool
    const char* help;
    int captionX;
    const char* cameraCaption = nullptr; // in place of the help text
};

const VolmoToolbar::Row VolmoToolbar::rows[10] = {
    {10401, 5, 104, 103, 356, true, CameraMode, "Camera Mode", 5},
    {10402, 29, 110, 108, 312, true, LightMode, "Light Mode", 5},
    {10403, 53, 109, 107, 0, true, ObjectMode, "Object Mode", 5},
    {10408, 90, 127, 115, 128, false, TumbleTool, "Tweak Objects By Tumbling", 122, "Camera Tumble"},
    {10409, 114, 122, 123, 121, false, RollTool, "Tweak Objects By Rolling", 122, "Camera Roll"},
    {10410, 138, 116, 117, 207, false, TrackTool, "Tweak Objects By Tracking", 122, "Camera Track"},
    {10411, 162, 119, 120, 118, false, DollyTool, "Tweak Objects By Dollying", 122, "Camera Dolly"},
    {10412, 186, 125, 126, 124, false, ScaleTool, "Tweak Objects By Scaling", 122},
    {10413, 223, 132, 130, 322, false, PickTool, "Selection Tool", 201},
    {10414, 247, 170, 190, 316, false, ZoomTool, "Zoom Tool", 218},
};

// Both sides number their modes and tools in their own way.
static constexpr int targets[] = {Tools::Members, Tools::CameraTarget, Tools::LightTarget}; // by ViewerMode
static constexpr int manipulatorModes[] = {Tools::Tumble, Tools::Roll, Tools::Track, Tools::Dolly,
                                           Tools::Select, Tools::Zoom, Tools::Scale}; // by ViewerTool

static bool knowsTool(int mode, int tool)
{
    return mode != CameraMode || tool != ScaleTool;
}

VolmoToolbar::VolmoToolbar(const qvRect& frame, qvWindow* parent) : qvWindow(frame, parent, "Toolbar")
{
    create();
    for (size_t i = 0; i < std::size(rows); i++) {
        const Row& row = rows[i];
        m_buttons[i] = std::make_unique<qvPictureButton>(qvRect(row.x, 13, row.x + 24, 35), this, row.id);
        qvPictureButton& button = *m_buttons[i];
        button.setNormalPicture(row.normal);
        button.setLatchedPicture(row.lit);
        button.setPressedPicture(row.lit);
        button.setDisabledPicture(row.disabled);
        button.setHelpText(row.help);
        button.setToolTip(row.help);
    }
    setModeAndTool(getApp()->sceneManager->viewerMode(), getApp()->sceneManager->viewerTool());
}

void VolmoToolbar::attachView(Camera* camera, const qvRect& view)
{
    m_manipulator.setView(camera, {0, view.width(), view.height(), 0});
}

// ---- Mode and tool

void VolmoToolbar::light(bool isMode, int value)
{
    for (size_t i = 0; i < std::size(rows); i++)
        if (rows[i].isMode == isMode && m_buttons[i]->isLatched() != (rows[i].value == value))
            m_buttons[i]->toggleLatch();
}

void VolmoToolbar::apply(int mode, int tool)
{
    m_mode = mode;
    m_tool = knowsTool(mode, tool) ? tool : TumbleTool;
    for (size_t i = 0; i < std::size(rows); i++)
        if (!rows[i].isMode) {
            const bool canUse = mode == LightMode ? rows[i].value == TumbleTool : knowsTool(mode, rows[i].value);
            if (canUse == m_buttons[i]->isDisabled())
                canUse ? m_buttons[i]->enable() : m_buttons[i]->disable();
        }
    light(true, mode);
    light(false, mode == LightMode ? TumbleTool : m_tool);
    aimManipulator(m_mode, m_tool);
    getApp()->sceneManager->setViewerMode(m_mode);
    getApp()->sceneManager->setViewerTool(m_tool);
    invalidate(); // the name under the pointer is worded for the mode
}

void VolmoToolbar::selectTool(int tool)
{
    if (m_mode != LightMode)
        apply(m_mode, tool);
}

void VolmoToolbar::setModeAndTool(int mode, int tool)
{
    const bool isMode = mode >= ObjectMode && mode <= LightMode, isTool = tool >= TumbleTool && tool <= ScaleTool;
    mode = isMode ? mode : CameraMode;
    tool = isTool ? tool : TumbleTool;
    apply(mode, knowsTool(mode, tool) ? tool : m_tool);
}

void VolmoToolbar::aimManipulator(int mode, int tool)
{
    m_manipulator.setMode(manipulatorModes[tool]);
    m_manipulator.setTarget(targets[mode]); // last: a light has its own mode
}

void VolmoToolbar::borrowCameraTool(int tool)
{
    light(true, CameraMode);
    aimManipulator(CameraMode, tool);
}

void VolmoToolbar::giveBackTool()
{
    light(true, m_mode);
    aimManipulator(m_mode, m_tool);
}

static void fitAll()
{
    VolmoCameraManager& cameras = *getApp()->cameraManager;
    if (cameras.isViewLocked())
        return beep();
    cameras.fitAll(true);
    cameras.keepView();
    updatePanel(PreviewPanel, 1);
}

bool VolmoToolbar::onCommand(qvEvent& event)
{
    if (event.value == qvControl::HoverChanged) {
        refresh();
        return false;
    }
    const Row* row =
        std::find_if(std::begin(rows), std::end(rows), [&](const Row& r) { return r.id == event.controlId; });
    if (row == std::end(rows))
        return true;
    const bool isDouble = event.value == qvControl::DoubleClicked;
    if (row->isMode) {
        selectMode(row->value);
    } else if (isDouble && row->value == PickTool) {
        getApp()->objectManager->selectByVisibility(true);
        getApp()->objectManager->selectionChanged();
        updatePanel(PreviewPanel, 1);
    } else if (isDouble && row->value == ZoomTool) {
        fitAll();
    } else {
        selectTool(row->value);
    }
    return false;
}

// ---- The name of the button under the pointer

const char* VolmoToolbar::caption(const Row& row) const
{
    if (row.isMode || row.value == PickTool || row.value == ZoomTool || m_mode == ObjectMode)
        return row.help;
    if (m_mode == CameraMode)
        return row.cameraCaption;
    return row.value == TumbleTool ? "Light Tumble" : nullptr;
}

void VolmoToolbar::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    paintBackground(image);
    qvFont font(qvFont::Small);
    font.select(image);
    for (size_t i = 0; i < std::size(rows); i++)
        if (const char* text = m_buttons[i]->isHovering() ? caption(rows[i]) : nullptr) {
            qvRect area = clientRect();
            area.setLeft(rows[i].captionX);
            image.drawTextTransparent(text, area);
        }
    image.copyTo(screen);
}
