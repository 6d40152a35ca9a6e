#include "views/profile_toolbar.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/ui_strings.h"
#include "modeling/extrusion_style.h"

enum Id { Commands = 10415, ClearSplits = 10416, FitAll = 10418, Bands = 10428, Hand, Zoom, Dolly, Arrow };

static std::unique_ptr<qvPictureButton> makeButton(qvWindow* toolbar, int id, int x, int normal, int lit)
{
    auto button = std::make_unique<qvPictureButton>(qvRect(x, 5, x + 24, 27), toolbar, id);
    button->setNormalPicture(normal);
    button->setPressedPicture(lit);
    button->setLatchedPicture(lit);
    return button;
}

VolmoProfileToolbar::VolmoProfileToolbar(const qvRect& frame, qvWindow* parent)
    : qvWindow(frame, parent, "Profile Toolbar")
{
    create();
    m_commands = std::make_unique<qvMenu>(qvRect(0, 5, 135, 22), this, Commands);
    m_commands->setFixedCaption("Profile Commands...", false);
    m_commands->addItem(uiString(66), ClearSplits);
    m_commands->addItem(uiString(68), FitAll);
    m_bands = makeButton(this, Bands, 0, 168, 174);
    m_arrow = makeButton(this, Arrow, 36, 178, 179);
    m_hand = makeButton(this, Hand, 72, 171, 189);
    m_dolly = makeButton(this, Dolly, 96, 119, 120);
    m_zoom = makeButton(this, Zoom, 120, 170, 190);
    onSize();
    setTool(BandTool);
}

void VolmoProfileToolbar::attachView(CameraX* camera, const qvRect& view)
{
    const ViewportBounds bounds{0, view.width(), view.height(), 0};
    m_manipulator.setView(camera, bounds);
    m_editor.setView(camera, bounds);
}

// ---- Tools

void VolmoProfileToolbar::setTool(int tool)
{
    if (tool == BandTool)
        showBands(true);
    m_ownTool = tool;
    takeTool(tool);
}

void VolmoProfileToolbar::borrowTool(int tool)
{
    m_ownTool = m_tool;
    takeTool(tool);
}

void VolmoProfileToolbar::takeTool(int tool)
{
    m_tool = tool;
    const auto light = [](qvPictureButton& button, bool on) {
        if (button.isLatched() != on)
            button.toggleLatch();
    };
    light(*m_arrow, !movesView());
    light(*m_dolly, tool == DollyTool);
    light(*m_hand, tool == HandTool);
    light(*m_zoom, tool == ZoomTool);
    if (movesView()) {
        m_manipulator.setTarget(ViewManipulator::CameraTarget);
        m_manipulator.setMode(tool == DollyTool  ? ViewManipulator::Dolly
                              : tool == HandTool ? ViewManipulator::Track
                                                 : ViewManipulator::Zoom);
    } else {
        m_editor.setMode(tool + 1);
    }
}

void VolmoProfileToolbar::showBands(bool on)
{
    if (m_bands->isLatched() != on)
        m_bands->toggleLatch();
    m_editor.setFlag(ProfileEditorState::VertexSnap | ProfileEditorState::ShowIntervals, on);
}

bool VolmoProfileToolbar::onCommand(qvEvent& event)
{
    switch (event.controlId) {
    case Commands:
        if (event.value == ClearSplits) {
            getApp()->objectManager->resetProfileProperties();
            updatePanel(PreviewPanel, 1);
            refreshSwatchesOfSelection();
        } else if (event.value == FitAll) {
            m_editor.fitAll();
        }
        break;
    case Bands:
        showBands(!m_bands->isLatched());
        break;
    case Arrow:
        setTool(BandTool);
        break;
    case Hand:
        setTool(HandTool);
        break;
    case Dolly:
        setTool(DollyTool);
        break;
    case Zoom:
        setTool(ZoomTool);
        if (event.value == qvControl::DoubleClicked)
            m_editor.fitAll();
        break;
    }
    updatePanel(ProfilePanel);
    return false;
}

void VolmoProfileToolbar::onSize()
{
    const int x = std::max(clientRect().width() - 140, 160);
    m_commands->setFrame({x, 5, x + 135, 22});
}
