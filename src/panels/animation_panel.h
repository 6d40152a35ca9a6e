// The animation controls: the settings of the pose or transition that is current on the timeline.
//
// The easy mode has one row of the controls that are used most, the advanced mode all of them. Every pane passes its
// commands to the panel, and which panes are shown follows from the segment alone.
#pragma once

#include "panels/animation_controls.h"
#include "panels/segment_presets.h"

#include <memory>

class AnimTrackSegment;
class VolmoTrackControl;

class VolmoAnimControlPanel : public qvPanelChild
{
public:
    VolmoAnimControlPanel(const qvRect& frame, qvWindow* parent);
    ~VolmoAnimControlPanel() override;

    using qvPanelChild::refresh;
    void refresh(int) override { update(0); }
    void update(int kind) override;
    void showSegmentTimes();
    void rebuildPresetMenus();

    bool onCommand(qvEvent& event) override;
    void onSize() override;

private:
    class Pane;

    void onControl(Controls& controls, const qvEvent& event);
    bool isAdvanced() const { return m_modes.value(AdvancedMode); }
    void setAdvanced(bool on);
    void showMode();
    void layoutPanes();

    // ---- Showing
    AnimTrackSegment* segment() const; // null: none is current, or it has no frames
    void showSegment();
    void showPanes(std::initializer_list<AnimationPane> shown);
    void showTab(AnimationPane shown, AnimationPane hidden);
    qvMenu& menu(AnimationPane pane, int id) const;

    // ---- Editing
    template <class Segment>
    void edit(Controls& controls, const qvEvent& event, Segment& segment, std::span<const Setting<Segment>> settings);
    void setTime(Controls& controls, const qvEvent& event);
    void resetPoses(bool alsoStart);
    void resetTweaks();
    void resetTransition();
    void setKeyframeBased(bool on);
    void showChange(); // of the segments

    Controls m_modes;
    SegmentPresets m_presets;
    std::unique_ptr<Pane> m_panes[AnimationPaneCount];
};
