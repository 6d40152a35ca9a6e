#include "panels/animation_panel.h"

#include "anim/anim_pose.h"
#include "anim/anim_transition.h"
#include "document/app.h"
#include "document/frame_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "panels/animation_layout.h"
#include "panels/pose_settings.h"
#include "panels/segment_groups.h"
#include "panels/time_fields.h"
#include "panels/transition_settings.h"
#include "scene/scene.h"
#include "timeline/animation_colors.h"
#include "timeline/track_manager.h"
#include "timeline/track_row.h"
#include "ui/alerts.h"
#include "ui/frame_window.h"
#include "ui/slider.h"

#include <algorithm>

using Tracks = VolmoTrackManager;

static void recordUndo()
{
    tracks().recordUndo();
}

class VolmoAnimControlPanel::Pane : public qvTabbedWindow
{
public:
    Pane(const AnimationPaneRow& row, qvWindow* parent, VolmoAnimControlPanel& panel)
        : qvTabbedWindow({row.x, row.y, row.x + row.width, row.y + row.height}, parent, "", Hidden), m_panel(panel)
    {
        create();
        controls.add(*this, row.rows);
    }
    bool onCommand(qvEvent& event) override
    {
        if (!qvTabbedWindow::onCommand(event))
            m_panel.onControl(controls, event);
        return false;
    }

    Controls controls;

private:
    VolmoAnimControlPanel& m_panel;
};

VolmoAnimControlPanel::VolmoAnimControlPanel(const qvRect& frame, qvWindow* parent)
    : qvPanelChild(frame, parent, "AnimControls")
{
    create();
    m_modes.add(*this, animationModes);
    for (int i = 0; i < AnimationPaneCount; i++) {
        const AnimationPaneRow& row = animationPanes[i];
        m_panes[i] = std::make_unique<Pane>(
            row, row.parent < 0 ? this : static_cast<qvWindow*>(m_panes[row.parent].get()), *this);
    }
    for (const auto& [pane, duration] : {std::pair{PoseActionTab, int(PoseDuration)},
                                         {PoseVisibilityTab, int(PoseVisibilityDuration)},
                                         {PathActionTab, int(PathDuration)},
                                         {PathVisibilityTab, int(PathVisibilityDuration)}}) {
        auto& slider = *m_panes[pane]->controls.find<qvSlider>(duration);
        slider.setLimits(0, 100);
        slider.setLimitsEnabled(true);
    }
    menu(PathActionTab, Face).setFixedCaption("Face"); // with a mark at the choice
    layoutPanes();
    setContentWidth(animationPanelWidth);
    m_panes[PoseActionTab]->show();
    m_panes[PathActionTab]->show();
    rebuildPresetMenus();
    showMode();
    showSegment();
}

VolmoAnimControlPanel::~VolmoAnimControlPanel() = default;

qvMenu& VolmoAnimControlPanel::menu(AnimationPane pane, int id) const
{
    return *m_panes[pane]->controls.find<qvMenu>(id);
}

// ---- Layout

void VolmoAnimControlPanel::layoutPanes()
{
    for (int i = 0; i < AnimationPaneCount; i++)
        if (animationPanes[i].parent < 0)
            m_panes[i]->resize(std::max(animationPanelWidth, clientRect().width()), animationPanes[i].height);
}

void VolmoAnimControlPanel::onSize()
{
    if (m_panes[AnimationPaneCount - 1])
        layoutPanes();
}

static int heightOf(bool advanced)
{
    return animationModesHeight + (advanced ? advancedPaneHeight : easyPaneHeight);
}

void VolmoAnimControlPanel::setAdvanced(bool on)
{
    getApp()->sceneManager->setAnimationWindowAdvanced(on);
    const int wanted = heightOf(on), room = clientRect().height();
    const int shown = room == wanted ? wanted : std::min(contentHeight(), room); // recalled workspaces have either room
    if (qvFrameWindow* window = getApp()->frameManager->frameWindow)
        growBottomBand(window->tree(), wanted - shown);
    update(0);
}

void VolmoAnimControlPanel::showMode()
{
    const bool advanced = getApp()->sceneManager->animationWindowAdvanced();
    m_modes.show(EasyMode, !advanced);
    m_modes.show(AdvancedMode, advanced);
    if (contentHeight() != heightOf(advanced))
        setContentHeight(heightOf(advanced), true);
}

// ---- Showing

AnimTrackSegment* VolmoAnimControlPanel::segment() const
{
    const VolmoTrackSegmentControl* control = tracks().currentSelectedSegmentControl();
    return control && control->segment->length > 0 ? control->segment : nullptr;
}

void VolmoAnimControlPanel::update(int)
{
    showMode();
    showSegment();
}

void VolmoAnimControlPanel::showPanes(std::initializer_list<AnimationPane> shown)
{
    const auto isShown = [&](int pane) { return std::find(shown.begin(), shown.end(), pane) != shown.end(); };
    for (int i = 0; i < AnimationPaneCount; i++)
        if (animationPanes[i].parent < 0 || animationPanes[i].parent == MainPane)
            isShown(i) ? m_panes[i]->show() : m_panes[i]->hide();
}

void VolmoAnimControlPanel::showSegment()
{
    AnimTrackSegment* const shown = segment();
    const bool isOld = shown && shown->versionMajor <= 3, isCamera = shown && shown->isCameraSegment();
    auto* const pose = dynamic_cast<AnimPose*>(shown);
    auto* const transition = dynamic_cast<AnimTransition*>(shown);
    AnimationPane pane = isAdvanced() ? ConvertPane : EasyConvertPane;
    if (pose && !isOld)
        pane = isAdvanced() ? (isCamera ? CameraPosePane : ObjectPosePane)
                            : (isCamera ? EasyCameraPosePane : EasyPosePane);
    else if (transition && !isOld)
        pane = !isAdvanced() ? EasyTransitionPane : isCamera ? CameraTransitionPane : ObjectTransitionPane;

    // The left column
    Controls& main = m_panes[MainPane]->controls;
    const bool resetsPose = pane == ObjectPosePane;
    main.setVisible(ResetTweaks, resetsPose);
    main.setVisible(ResetPose, resetsPose);
    main.setVisible(ResetAll, resetsPose);
    main.setVisible(ResetTransition, transition && !isOld);
    const char* const captions[2][2] = {{"Object\rTransition", "Object\rPose"}, {"Camera\rTransition", "Camera\rPose"}};
    const qvColor* const colors[2][2] = {{&objectTransitionColor, &objectPoseColor},
                                         {&cameraTransitionColor, &cameraPoseColor}};
    auto& caption = *main.find<qvCaption>(SegmentCaption);
    caption.setBackgroundColor(shown ? *colors[isCamera][pose != nullptr] : animCaptionColor);
    caption.setText(shown ? captions[isCamera][pose != nullptr] : "Segment\rTime");
    showSegmentTimes();

    // The settings
    for (const auto& each : m_panes) {
        if (pose && !isOld)
            showPose(each->controls, *pose);
        if (transition && !isOld)
            showTransition(each->controls, *transition);
    }
    if (shown) {
        fillGroupMenu(menu(PoseActionTab, Grouping), false);
        fillGroupMenu(menu(ObjectTransitionPane, Grouping), true);
    }
    const AnimationPane first = isAdvanced() ? MainPane : pane;
    if (shown)
        showPanes({first, pane});
    else if (isAdvanced())
        showPanes({MainPane});
    else
        showPanes({});
}

void VolmoAnimControlPanel::showSegmentTimes()
{
    const AnimTrackSegment* const shown = segment();
    Controls& controls = m_panes[MainPane]->controls;
    const auto show = [&](int id, int frame) {
        if (shown)
            showFrames(*controls.find<qvEditField>(id), frame);
        else
            controls.showText(id, "");
    };
    show(FirstFrame, shown ? shown->frameStart : 0);
    show(LastFrame, shown ? shown->lastFrame() : 0);
}

void VolmoAnimControlPanel::rebuildPresetMenus()
{
    m_presets.fillMenu(menu(ObjectPosePane, PosePresets));
    m_presets.fillMenu(menu(ObjectPosePane, PoseActionPresets));
    m_presets.fillMenu(menu(ObjectTransitionPane, TransitionPresets));
    m_presets.fillMenu(menu(ObjectTransitionPane, PathActionPresets));
}

void VolmoAnimControlPanel::showTab(AnimationPane shown, AnimationPane hidden)
{
    m_panes[hidden]->hide();
    m_panes[shown]->show();
}

// ---- Commands

bool VolmoAnimControlPanel::onCommand(qvEvent& event)
{
    if (!qvPanelChild::onCommand(event))
        onControl(m_modes, event);
    return false;
}

void VolmoAnimControlPanel::onControl(Controls& controls, const qvEvent& event)
{
    if (event.value == qvControl::HoverChanged)
        return;
    switch (event.controlId) {
    case EasyMode:
    case AdvancedMode:
        return setAdvanced(event.controlId == AdvancedMode);
    case ConvertTrack: // the timeline takes the first selected track
        tracks().selectTrackRows(tracks().currentSegment(nullptr, nullptr), false);
        return sendPanelCommand(TimelinePanel, ConvertTrack);
    case ToPoseAction:
        return showTab(PoseActionTab, PoseVisibilityTab);
    case ToPoseVisibility:
        return showTab(PoseVisibilityTab, PoseActionTab);
    case ToPathAction:
        return showTab(PathActionTab, PathVisibilityTab);
    case ToPathVisibility:
        return showTab(PathVisibilityTab, PathActionTab);
    }

    AnimTrackSegment* const shown = segment();
    if (!shown)
        return showSegment();
    auto* const pose = dynamic_cast<AnimPose*>(shown);
    auto* const transition = dynamic_cast<AnimTransition*>(shown);
    switch (event.controlId) {
    case FirstFrame:
    case LastFrame:
        return setTime(controls, event);
    case ResetTweaks:
        return resetTweaks();
    case ResetPose:
    case ResetAll:
        return resetPoses(event.controlId == ResetAll);
    case ResetTransition:
        return resetTransition();
    case KeyframeBased:
        return setKeyframeBased(controls.value(KeyframeBased));
    case CascadeOrder:
    case EasyCascadeOrder:
        if (event.value != AnimSequenceParams::Selection || currentScene()->selectionCount())
            break;
        attentionBox("Warning, there are no objects selected.\rFirst select the objects in the order you want them to "
                     "launch, then pick this option.");
        return showSegment();
    case Grouping:
        chooseGrouping(int(event.value));
        return showSegment();
    case PosePresets:
    case PoseActionPresets:
    case TransitionPresets:
    case PathActionPresets:
        return m_presets.chooseItem(event.controlId, int(event.value));
    case MoveUp:
    case MoveLeft:
    case MoveDown:
    case MoveRight:
    case MoveForward:
        if (pose) {
            const bool isSecondClick = event.value == qvControl::DoubleClicked; // of one action
            if (!isSecondClick)
                recordUndo();
            setMoveDirection(*pose, event.controlId, isSecondClick);
            showChange();
        }
        return;
    }
    if (pose)
        edit(controls, event, *pose, poseSettings());
    else if (transition)
        edit(controls, event, *transition, transitionSettings());
}

// ---- Editing

// The segments are told that they have changed; here the shown one.
static void recomputeShown()
{
    int index;
    VolmoTrackControl* const row = tracks().currentSegment(nullptr, &index);
    tracks().recomputeSegment(row, index);
}

void VolmoAnimControlPanel::showChange()
{
    recomputeShown();
    showTimelineFrame(int(tracks().currentFrame()));
    showSegment();
}

template <class Segment>
void VolmoAnimControlPanel::edit(Controls& controls, const qvEvent& event, Segment& segment,
                                 std::span<const Setting<Segment>> settings)
{
    if (controls.find<qvMenu>(event.controlId)) { // a choice always acts: it may ask for new random numbers
        for (const Setting<Segment>& setting : settings)
            if (setting.id == event.controlId) {
                recordUndo();
                setting.set(segment, double(event.value));
                showChange();
            }
        return;
    }
    const Edit edit = controls.apply(event, settings, std::vector{&segment}, recordUndo);
    if (edit == Edit::Done)
        showChange();
    if (edit == Edit::Live) {
        recomputeShown();
        showTimelineFrame(int(tracks().currentFrame()));
    }
}

void VolmoAnimControlPanel::setTime(Controls& controls, const qvEvent& event)
{
    int index;
    VolmoTrackControl& row = *tracks().currentSegment(nullptr, &index);
    const bool isStart = event.controlId == FirstFrame;
    const AnimTrackSegment& edited = *row.track.segment(index);
    const int before = isStart ? edited.frameStart : edited.lastFrame();
    const int frame = typedFrames(*controls.find<qvEditField>(event.controlId)).value_or(before);
    if (controls.isEntered(event) && frame != before) {
        recordUndo();
        if (isStart)
            tracks().setSegmentStart(&row, index, frame);
        else
            tracks().setSegmentEnd(&row, index, frame + 1);
        tracks().recomputeTracks(&row);
        showTimelineFrame(int(tracks().currentFrame()));
    }
    showSegmentTimes();
}

// Of all rows
template <class Segment, class Change>
static void changeSelected(Change change)
{
    for (int i = 0; VolmoTrackControl* row = tracks().trackControlAt(i); i++)
        for (int k = 0; k < row->track.segmentCount(); k++)
            if (auto* segment = dynamic_cast<Segment*>(row->track.segment(k)); segment && segment->selected) {
                change(*segment);
                tracks().recomputeSegment(row, k);
            }
}

void VolmoAnimControlPanel::resetPoses(bool alsoStart)
{
    recordUndo();
    changeSelected<AnimPose>([&](AnimPose& pose) {
        if (pose.track.trackType != AnimTrack::ObjectTrack)
            return;
        if (alsoStart)
            pose.resetStartTransforms();
        pose.resetSettings(tracks().trackHasTextCharacter(pose.track));
        pose.action.reset();
        pose.resetElementTweaks();
    });
    showChange();
}

void VolmoAnimControlPanel::resetTweaks()
{
    int index;
    VolmoTrackControl* const row = tracks().currentSegment(nullptr, &index);
    recordUndo();
    for (int i = index; i <= row->lastSelectedSegment(); i++) {
        if (row->track.segment(i)->segmentKind() == PoseSegment)
            row->track.segment(i)->resetElementTweaks();
        tracks().recomputeSegment(row, i);
    }
    showChange();
}

void VolmoAnimControlPanel::resetTransition()
{
    if (auto* transition = dynamic_cast<AnimTransition*>(segment())) {
        recordUndo();
        transition->resetSettings();
        transition->doAutoSmooth = transition->isCameraSegment(); // as a new one
        showChange();
    }
}

void VolmoAnimControlPanel::setKeyframeBased(bool on)
{
    recordUndo();
    changeSelected<AnimTransition>([&](AnimTransition& transition) { transition.doAutoSmooth = on; });
    showChange();
}
