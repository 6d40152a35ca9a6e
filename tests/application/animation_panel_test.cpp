// The settings of poses and transitions, as a user edits them in the animation controls.
#include "panels/animation_panel.h"

#include "../tools/typed_text.h"
#include "anim/anim_pose.h"
#include "anim/anim_transition.h"
#include "document/object_manager.h"
#include "panel_undo.h"
#include "panels/timeline_commands.h"
#include "platform/script.h"
#include "setup_window.h"
#include "text_files.h"
#include "timeline/track_manager.h"
#include "timeline_rows.h"

#include <sstream>

// The lines that have changed, without zeros at the ends of numbers. Seeds are random.
static std::string changes(const std::string& before, const std::string& after)
{
    std::istringstream a(before), b(after);
    std::string out, x, y;
    while (std::getline(b, y)) {
        std::getline(a, x);
        if (x == y)
            continue;
        std::istringstream words(y);
        std::string word;
        words >> word;
        out += (out.empty() ? "" : ", ") + word;
        for (double number; word.find("Seed") == std::string::npos && words >> number;)
            out += " " + numberText(number);
    }
    return out;
}

struct Step {
    std::string script;
    const char* changed;
};

// A typed number. A slider and the like has its fields in it, with ids of their own.
static std::string enter(int id, const char* number, int field = 0)
{
    const bool isField = id < StartAtCenter ? id == FirstFrame || id == LastFrame : id >= MoveX && id < MoveDistance;
    const std::string control = std::to_string(id);
    return "click id:" + control + (isField ? "" : ">id:" + std::to_string(id + field * 20000)) + "\ntype \"" + number +
           "\"\nkey Enter\n";
}
static std::string click(int id)
{
    return "click id:" + std::to_string(id) + "\n";
}
static std::string choose(int id, const char* item)
{
    return "choose id:" + std::to_string(id) + " \"" + item + "\"\n";
}

static std::string choose(int menu, int item)
{
    return click(menu) + "answer menu=" + std::to_string(item) + "\n";
}

class AnimationPanel : public testing::Test, protected TimelineRows
{
protected:
    AnimationPanel()
    {
        dialog = std::make_unique<TestDialog>(qvRect{0, 0, 950, 236});
        panel = std::make_unique<VolmoAnimControlPanel>(qvRect{0, 0, 950, 236}, dialog.get());
        setMode(true);
    }
    void setMode(bool advanced)
    {
        app->sceneManager->setAnimationWindowAdvanced(advanced);
        panel->update(0);
    }
    void select(VolmoTrackControl& row, int i)
    {
        tracks.updateSegmentSelection(row.segmentControl(i), true, false, false);
        panel->update(0);
    }
    // Each step changes that and nothing else. Then the panel shows another segment and this one again: what it shows
    // can be entered once more, and nothing changes.
    void check(VolmoTrackControl& row, int edited, int other, const std::vector<Step>& steps)
    {
        const auto text = [&](int i) { return textOf(*row.track.segment(i)); };
        select(row, edited);
        const std::string untouched = text(other);
        for (const Step& step : steps) {
            const std::string before = text(edited);
            play(step.script);
            const std::string after = text(edited);
            EXPECT_EQ(changes(before, after), step.changed) << step.script;
            select(row, other);
            select(row, edited);
            if (const size_t typing = step.script.find("type"); typing != std::string::npos)
                play(step.script.substr(0, typing) + "key Enter");
            EXPECT_EQ(changes(after, text(edited)), "") << "shown after " << step.script;
        }
        EXPECT_EQ(changes(untouched, text(other)), "");
    }

    std::unique_ptr<TestDialog> dialog;
    std::unique_ptr<VolmoAnimControlPanel> panel;
};

TEST_F(AnimationPanel, EachPoseControlSetsItsOwnValues)
{
    VolmoTrackControl& row = addTrack("A", "P0-29 T30-59 P60-89");
    const std::vector<Step> steps{
        {click(StartAtCenter), "moveToCenter 1"},
        {enter(Spread, "50"), "spread 50"},
        {enter(Randomize, "20"), "randomizeDistance 20, randomizeSeed"},
        {enter(Randomize, "20"), ""},
        {choose(Shuffle, "Mix 3"), "shuffleType 3, shuffleSeed"},
        {choose(Shuffle, "Mix 3"), "shuffleSeed"},
        {choose(Shuffle, "Mix It Up"), "shuffleType -1, shuffleSeed"},
        {choose(Shuffle, "None"), "shuffleType 0, shuffleSeed"},
        {choose(Distribute, "Horizontal Line"), "distributeType 10192, distributeParam1 1, distributeParam2 500"},
        {enter(ShapeParameter, "3"), "distributeParam1 3"},
        {choose(Distribute, "Vertical Line"), "distributeType 10193"},
        {choose(Distribute, "Circle X"),
         "distributeType 10194, distributeParam1 0, distributeParam2 0, distributeParam2b 360"},
        {enter(ShapeRange, "90", 1), "distributeParam2b 90"},
        {enter(ShapeSize, "300"), "distributeSize 300"},
        {choose(Distribute, "Cylinder Wrap"), "distributeType 10201, distributeSize 25"},
        {enter(ShapeSize, "-200"), "distributeSize -100"},
        {choose(BendDirection, "Vertical Bend"), "distributeMenu1 10207"},
        {click(AroundCylinder), "distributeCheck1 0"},
        {choose(Distribute, "None"), "distributeType 10191"},
        {enter(LocalScale, "50", 1), "localScale 100 50 100"},
        {enter(GlobalScale, "200"), "globalScale 200 100 100"},
        {enter(CommonRotation, "30", 2), "globalCenterRotation 0 0 30"},
        {enter(LocalRotation, "-45"), "localCenterRotation -45 0 0"},
        {enter(MoveDistance, "100"), "moveDistance 100"},
        {click(MoveXYZ), "moveXYZ 1"},
        {enter(MoveX + 2, "0"), "moveDistance 0"},
        {enter(MoveX, "10"), "moveDistance 10, moveDirection 0 270, moveDirectionVector 1 0 0"},
        {enter(MoveX + 1, "-10"),
         "moveDistance 14.1421, moveDirection -45 270, moveDirectionVector 0.707107 -0.707107 0"},
        {click(MoveXYZ), "moveXYZ 0"},

        {choose(PoseAction, "Spin Y"), "actionType 10237, randomSeed"},
        {enter(PoseDuration + 1, "90"), "amount1 90"},
        {enter(PoseDuration, "40"), "startTime 40"},
        {click(PoseDuration + 5), "useCommonCenter 1"},
        {choose(PoseAction, "Roll Z"), "actionType 10238, randomSeed"},
        {choose(PoseAction, "Title Roll Up"), "actionType 10232, amount1 0, useCommonCenter 0, randomSeed"},
        {enter(PoseDuration + 2, "600"), "amount1 600"},
        {choose(PoseAction, "Offset"), "actionType 10240, amount1 0, randomSeed"},
        {enter(PoseDuration + 2, "1"), "amount2 1"},
        {enter(PoseDuration + 3, "2"), "amount3 2"},
        {enter(PoseDuration + 4, "3"), "amount4 3"},
        {choose(PoseAction, "Free Offset"), "actionType 10241, amount3 0, amount4 0, randomSeed"},
        {choose(PoseAction, "Hold Still"), "actionType 10231, amount2 0, randomSeed"},

        {click(ToPoseVisibility) + choose(PoseVisibility, "Fade On"), "visType 2"},
        {enter(PoseVisibilityDuration, "70", 1), "endTime 70"},
        {click(ToPoseAction), ""},
    };
    check(row, 0, 2, steps);
}

TEST_F(AnimationPanel, EachTransitionControlSetsItsOwnValues)
{
    VolmoTrackControl& row = addTrack("A", "P0-29 T30-59 P60-89 T90-119 P120-149");
    scene().select(nullptr);
    const std::vector<Step> steps{
        {click(MinimizeRotations), "minimizeRotations 1"},
        {choose(CascadeOrder, "Left to Right"), "launchType 10113"},
        {choose(CascadeOrder, "Selection Order") + "answer ok\nexpect \"*no objects selected*\" last box\n", ""},
        {enter(Cascade, "37.8"), "overlap 37"},
        {enter(StartGaps, "5"), "startGaps 5"},
        {enter(EndGaps, "6"), "endGaps 6"},
        {enter(ClumpSize, "7"), "clumps 7"},
        {enter(Ease, "10"), "startEase 10"},
        {enter(Ease, "80", 1), "endEase 20"},
        {enter(EaseAmount, "55"), "easeAmount 55"},
        {enter(Arch, "50"), "bowAmount 50"},
        {choose(ArchStyle, "Even Spread"), "bowAmount2 70, bowAmountStyle 2"},
        {enter(Arch, "90", 1), "bowAmount2 90"},
        {choose(ArchStyle, "Same For All"), "bowAmountStyle 1"},
        {enter(ArchCenter, "-30"), "bowCenter -30"},
        {enter(ArchDirection, "45"), "bowDirection -45"},
        {choose(ArchDirectionStyle, "Reverse Spread"), "bowDirection2 -135, bowDirectionStyle 3"},
        {enter(ArchDirection, "100", 1), "bowDirection2 -100"},
        {enter(OvershootStart, "1"), "startOvershoot 1"},
        {enter(OvershootEnd, "2"), "endOvershoot 2"},
        {enter(FlattenStart, "3"), "startPinch 3"},
        {enter(FlattenEnd, "4"), "endPinch 4"},
        {enter(Twist, "99"), "twist 99"},
        {choose(PathAction, "Follow 2D"), "actionType 10150, amount2 100, randomSeed"},
        {enter(PathDuration + 2, "30"), "amount2 30"},
        {choose(Face, "Top"), "faceValue 10163"},
        {choose(PathAction, "Follow 3D"), "actionType 10151, randomSeed"},
        {choose(PathAction, "None"), "actionType 10145, amount2 0, faceValue 10161, randomSeed"},
        {click(KeyframeBased), "doAutoSmooth 1"},
        {enter(StartSmoothing, "20"), "startSmooth 20"},
        {enter(EndSmoothing, "30"), "endSmooth 30"},
        {click(ToPathVisibility) + choose(PathVisibility, "Invisible"), "visType 1"},
    };
    check(row, 1, 3, steps);
    scene().select(scene().objectAt(0)); // its order is taken now, also while the time marker stands elsewhere
    check(row, 1, 3, {{choose(CascadeOrder, "Selection Order"), "launchType 10109, launch"}});
}

TEST_F(AnimationPanel, EasyAndCameraControlsSetTheSameValues)
{
    VolmoTrackControl& object = addTrack("A", "P0-29 T30-59 P60-89");
    VolmoTrackControl& camera = addTrack("Camera", "P0-0 T1-59 P60-60", AnimTrack::CameraTrack);
    setMode(false);
    check(object, 0, 2,
          {{enter(EasyMoveDistance, "100"), "moveDistance 100"},
           {click(MoveLeft), "moveDirection 0 90, moveDirectionVector -1 0 0"},
           {"double id:10224\n", "moveDirection 0 180, moveDirectionVector 0 0 -1"},
           {choose(EasyShuffle, "Mix 2"), "shuffleType 2, shuffleSeed"}});
    check(object, 1, 2,
          {{choose(EasyCascadeOrder, "Random"), "launchType 10108"},
           {"drag id:10138 12 25 60 25\n", "startEase 48, easeAmount 100"}, // without an amount it would do nothing
           {"drag id:10138 60 25 12 25\n", "startEase 0"}});
    setMode(true);
    check(camera, 1, 2,
          {{enter(CameraEase, "10"), "startEase 10"},
           {enter(CameraEase, "70", 1), "endEase 30"},
           {enter(CameraEaseAmount, "20"), "easeAmount 20"},
           {enter(CameraEndSmoothing, "30"), "endSmooth 30"},
           {click(ResetTransition), "endSmooth 100, startEase 0, endEase 0, easeAmount 0"}});
}

TEST_F(AnimationPanel, EachActionIsOneUndoStep)
{
    const struct {
        bool advanced;
        int segment;
        std::string script;
        int steps = 1;
    } cases[] = {
        {true, 0, "drag id:10180 60 20 90 20 5"},
        {true, 0, "drag id:10219 20 20 35 30 5"},
        {true, 0, "double id:10219 30 36"},
        {true, 0, "press id:10180 60 20\nrelease id:10180 60 20", 0},
        {true, 0, enter(LocalRotation, "30", 1)},
        {true, 0, click(MoveXYZ)},
        {true, 0, choose(Distribute, "Square")},
        {true, 0, choose(PoseAction, "Free Arches")},
        {true, 0, click(ResetPose)},
        {true, 0, click(ToPoseVisibility) + click(ToPoseAction), 0},
        {true, 1, click(KeyframeBased)},
        {true, 1, "drag id:10125 90 10 110 30 5"},
        {true, 1, choose(ArchStyle, "Random Spread")},
        {true, 1, click(ResetTransition)},
        {false, 0, "drag id:10181 60 20 90 20 5"},
        {false, 0, "drag id:10227 30 30 40 30 5"},
        {false, 0, choose(EasyShuffle, "Mix 2")},
        {false, 0, click(MoveUp)},
        {false, 0, "double id:10224"},
        {false, 1, "drag id:10123 12 25 60 25 5"},
        {false, 1, "drag id:10126 90 10 110 30 5"},
        {false, 1, choose(EasyCascadeOrder, "Random")},
        {false, 1, click(AdvancedMode) + click(EasyMode), 0},
    };
    VolmoTrackControl& row = addTrack("A", "P0-29 T30-59 P60-89");
    static_cast<AnimPose&>(*row.track.segment(0)).settings.randomizeDistance = 5; // to be reset
    static_cast<AnimTransition&>(*row.track.segment(1)).sequence.clumps = 5;
    tracks.recomputeTracks(nullptr);
    tracks.setCurrentTime(0);
    for (const auto& c : cases) {
        setMode(c.advanced);
        select(*timeline->trackControl(0), c.segment);
        EXPECT_EQ(stepsRecordedBy(*this, c.script), c.steps) << c.script;
    }
}

TEST_F(AnimationPanel, TypedFramesMoveTheEndsOfTheSegment)
{
    VolmoTrackControl& row = addTrack("A", "P0-29 T30-59 P60-89");
    const struct {
        int segment;
        std::string script;
        const char* frames;
        const char* shown; // in both fields
    } cases[] = {
        {1, enter(FirstFrame, "40"), "P0-39 T40-59 P60-89", "0:00:01:10 0:00:01:29"},
        {2, enter(LastFrame, "0:00:04:00"), "P0-39 T40-59 P60-120", "0:00:02:00 0:00:04:00"},
        {2, enter(LastFrame, "abc"), "P0-39 T40-59 P60-120", "0:00:02:00 0:00:04:00"},
        {0, enter(LastFrame, "-5"), "P0-0 T1-59 P60-120", "0:00:00:00 0:00:00:00"},
        {2, enter(LastFrame, "99999999999"), "P0-0 T1-59 P60-10000000", "0:00:02:00 92:35:33:10"},
    };
    for (const auto& c : cases) {
        select(row, c.segment);
        play(c.script);
        EXPECT_EQ(text(row), c.frames) << c.script;
        std::istringstream shown(c.shown);
        std::string first, last;
        shown >> first >> last;
        play("expect \"" + first + "\" text id:10067\nexpect \"" + last + "\" text id:10069");
    }
}

TEST_F(AnimationPanel, ShowsWhatFitsTheSegment)
{
    VolmoTrackControl& object = addTrack("A", "P0-29 T30-59 P60-89");
    VolmoTrackControl& camera = addTrack("Camera", "P0-0 T1-59 P60-60", AnimTrack::CameraTrack);
    enum Part : unsigned { Tip = 1, Convert = 2, Resets = 4, Reset = 8, Times = 16, Grouped = 32, Order = 64 };
    const std::pair<Part, const char*> texts[] = {{Tip, "tools in the Scene Preview"},
                                                  {Convert, "Convert Track"},
                                                  {Resets, "Reset Pose"},
                                                  {Reset, "Reset Transition"},
                                                  {Times, "Start |"},
                                                  {Grouped, "Grouping"},
                                                  {Order, "Cascade"}};
    const struct {
        VolmoTrackControl* row; // null: no segment
        int segment, version;
        unsigned easy, advanced;
    } cases[] = {
        {nullptr, 0, 4, 0, Times},
        {&object, 0, 4, Resets, Resets | Times | Grouped},
        {&object, 1, 4, Reset | Order, Reset | Times | Grouped | Order},
        {&camera, 0, 4, Tip, Tip | Times},
        {&camera, 1, 4, Reset, Reset | Times},
        {&object, 0, 3, Convert, Convert | Times},
        {&object, 1, 3, Convert, Convert | Times},
    };
    for (const auto& c : cases)
        for (const bool advanced : {false, true}) {
            setMode(advanced);
            tracks.deselectAllSegments(nullptr);
            if (c.row) {
                c.row->track.segment(c.segment)->versionMajor = c.version;
                tracks.updateSegmentSelection(c.row->segmentControl(c.segment), true, false, false);
            }
            panel->update(0);
            play("wait 1");
            const std::string shown = plat::textsIn({plat::windowOf(panel->handle())});
            unsigned found = 0;
            for (const auto& [part, text] : texts)
                found |= shown.find(text) != std::string::npos ? part : 0u;
            EXPECT_EQ(found, advanced ? c.advanced : c.easy) << shown;
            EXPECT_EQ(panel->contentHeight(), advanced ? 236 : 71);
        }
}

// ---- In the set-up window, with a title of three words

struct AnimationWindow : SetupWindow {
    AnimationWindow() : SetupWindow([this] { prepare(); })
    {
        frames().frameWindow->resize(1200, 400);
        frames().showPanel(AnimationControlPanel);
        VolmoTrackControl* row = app->trackManager->trackControlAt(0);
        app->trackManager->insertTransition(row, 30, 59);
        app->trackManager->insertPose(row, 60, 89, -1, false);
        selectPose();
    }
    void selectPose()
    {
        VolmoTrackControl* row = app->trackManager->trackControlAt(0);
        app->trackManager->updateSegmentSelection(row->segmentControl(0), true, false, true);
    }
    void prepare()
    {
        setenv("QV_EXTRA_PANELS", "2,3", 1);
        app->sceneManager->setAnimationWindowAdvanced(true);
        typeText("Up we go", textAttr("", 90), true);
    }
    ~AnimationWindow() { unsetenv("QV_EXTRA_PANELS"); }

    // One line for each element, group and member
    std::string structure(int segment = 0) const
    {
        Array<String> lines;
        scene().trackAt(0)->segment(segment)->structureLines(lines);
        std::string out;
        for (const String& line : lines)
            out += std::string(out.empty() ? "" : "|") + line.cStr();
        return brief(out);
    }
    std::string selection() const
    {
        std::string out;
        for (int i = 0; i < scene().selectionCount(); i++)
            out += std::string(i ? "|" : "") + scene().selectionAt(i)->name();
        return brief(out);
    }
    static std::string brief(std::string names)
    {
        const std::string common = "TextBlock ";
        for (size_t at; (at = names.find(common)) != std::string::npos;)
            names.erase(at, common.size());
        return names;
    }
};

TEST(SegmentGroups, CommandsChangeTheStructure)
{
    AnimationWindow window;
    const struct {
        std::string script, structure;
        const char* selection;
        int steps = 1;
    } commands[] = {
        {choose(Grouping, "Group Text By/Word"),
         " a s*Group .1| an U| an p| a s*Group .2| an w| an e| a s*Group .3| an g| an o", "Group .1|Group .2|Group .3"},
        {choose(Grouping, 1001), " a  *Group .1| ansU| an p| a  *Group .2| an w| an e| a  *Group .3| an g| an o", "U",
         0},
        {choose(Grouping, "Make Independent"),
         " a sU| a  *Group .1| an p| a  *Group .2| an w| an e| a  *Group .3| an g| an o", "U"},
        {choose(Grouping, "Animation Off"),
         "   sU| a  *Group .1| an p| a  *Group .2| an w| an e| a  *Group .3| an g| an o", "U"},
        {choose(Grouping, "Make Group...") + "type \"Alone\"\nkey Enter\n",
         "   s*Alone|  n U| a  *Group .1| an p| a  *Group .2| an w| an e| a  *Group .3| an g| an o", "Alone"},
        {choose(Grouping, "Make Group..."),
         "   s*Alone|  n U| a  *Group .1| an p| a  *Group .2| an w| an e| a  *Group .3| an g| an o", "Alone", 0},
        {choose(Grouping, 3001) + "type \"TextBlock p\"\nkey Enter\n",
         "    *Alone|  n U| a  *Group .1| an p| a s*p.1| an w| an e| a  *Group .3| an g| an o", "p.1"},
        {choose(Grouping, 1008), "    *Alone|  n U| a  *Group .1| an p| a  *p.1| an w| an e| a  *Group .3| ansg| an o",
         "g", 0},
        {choose(Grouping, 2001), "    *Alone|  n U| a  *Group .1| an p| a s*p.1| an w| an e| an g| a  *Group .3| an o",
         "p.1"},
        {choose(Grouping, "Group Text By/Character"), "   sU| a sp| a sw| a se| a sg| a so", "U|p|w|e|g|o"},
        {choose(Grouping, "Select All"), "   sU| a sp| a sw| a se| a sg| a so", "U|p|w|e|g|o", 0},
    };
    std::vector<std::string> before; // each step
    setUndoLevels(&window.scene(), 20);
    for (const auto& command : commands) {
        if (command.steps)
            before.push_back(window.structure());
        play(command.script);
        EXPECT_EQ(window.structure(), command.structure) << command.script;
        EXPECT_EQ(window.selection(), command.selection) << command.script;
        EXPECT_EQ(window.undoSteps(), before.size()) << command.script;
    }
    const auto withoutSelection = [](std::string text) {
        for (size_t at = 3; at < text.size(); at = std::min(text.find('|', at), text.size() - 4) + 4)
            text[at] = ' ';
        return text;
    };
    for (size_t i = before.size(); i-- > 0;) {
        window.app->sceneManager->undo();
        EXPECT_EQ(withoutSelection(window.structure()), withoutSelection(before[i])) << "undone " << i;
    }
    EXPECT_EQ(window.scene().groupCount(), 1) << "only that of the scene itself";
    for (size_t i = 1; i < before.size(); i++) {
        window.app->sceneManager->redo();
        EXPECT_EQ(withoutSelection(window.structure()), withoutSelection(before[i])) << "redone " << i;
    }
}

// Poses made by "Add Pose" follow the first one until they get groups of their own.
TEST(SegmentGroups, ReachLaterPoses)
{
    AnimationWindow window;
    VolmoTrackManager& tracks = *window.app->trackManager;
    VolmoTrackControl& row = *tracks.trackControlAt(0);
    for (int frame : {120, 200}) {
        tracks.selectTrackRows(&row, false);
        showTimelineFrame(frame);
        sendPanelCommand(TimelinePanel, TimelineAddPose);
    }
    const auto show = [&](int segment) {
        tracks.updateSegmentSelection(row.segmentControl(segment), true, false, true);
    };
    const auto groups = [&] {
        std::string out;
        for (int i = 0; i < row.track.segmentCount(); i += 2)
            out += std::to_string(row.track.segment(i)->groups.count()) + " ";
        return out;
    };
    window.scene().select(window.scene().objectAt(0));
    show(0);
    play(choose(Grouping, "Group Text By/Word"));
    EXPECT_EQ(groups(), "3 3 3 3 ");
    show(4);
    play(choose(Grouping, "Group Text By/Text Block"));
    EXPECT_EQ(groups(), "3 3 1 1 ");
    show(3); // where the selected group holds nothing
    play(choose(Grouping, "Group Text By/Text Block"));
    EXPECT_EQ(row.track.segment(3)->groups.count(), 1);
    EXPECT_EQ(groups(), "3 3 1 1 ");
    show(1); // it says how objects start, not how poses arrange them
    play(choose(Grouping, "Group Text By/Character"));
    EXPECT_EQ(groups(), "3 3 1 1 ");
}

TEST(SegmentGroups, GrowWithoutANewLaunchOrder)
{
    AnimationWindow window;
    SceneX& scene = window.scene();
    VolmoTrackManager& tracks = *window.app->trackManager;
    tracks.updateSegmentSelection(tracks.trackControlAt(0)->segmentControl(1), true, false, true);
    auto& transition = static_cast<AnimTransition&>(*scene.trackAt(0)->segment(1));
    scene.select(scene.objectAt(0));
    play(choose(Grouping, "Group Text By/Word"));
    scene.select(scene.objectAt(5));
    play(choose(CascadeOrder, "Selection Order"));
    scene.select(scene.objectAt(3));
    play(choose(Grouping, 2000));
    ASSERT_EQ(transition.groups[0].members.count(), 3);
    EXPECT_EQ(transition.launchOrder[0].name(), std::string(scene.objectAt(5)->name()));
}

// The selected group goes in the middle of the command.
TEST(SegmentGroups, GoWhenNoSegmentUsesThem)
{
    AnimationWindow window;
    SceneX& scene = window.scene();
    VolmoTrackManager& tracks = *window.app->trackManager;
    scene.select(scene.objectAt(0));
    tracks.updateSegmentSelection(tracks.trackControlAt(0)->segmentControl(2), true, false, true);
    play(choose(Grouping, "Group Text By/Text Block"));
    tracks.trackAt(0)->segment(2)->setInherited(scene.members(ObjectMember), true);
    window.selectPose();
    play(choose(Grouping, "Animation Off")); // the later pose follows, and gives up its group
    EXPECT_EQ(window.selection(), "U|p|w|e|g|o");

    play(choose(Grouping, "Group Text By/Text Block"));
    constexpr int newTrack = 10034;
    play([&] { chooseTrackCommand(newTrack); }, "answer Yes\n");
    EXPECT_EQ(window.selection(), "U|p|w|e|g|o");
}

TEST(SegmentGroups, LeaveTheirLettersSelectedWhenUndone)
{
    AnimationWindow window;
    window.scene().select(window.scene().objectAt(0));
    window.selectPose();
    play(choose(Grouping, "Group Text By/Word"));
    window.app->sceneManager->undo();
    EXPECT_EQ(window.selection(), "U|p|w|e|g|o");
}

TEST(SegmentGroups, ComeBackOnceWithAnEditedText)
{
    AnimationWindow window;
    SceneX& scene = window.scene();
    scene.select(scene.objectAt(0));
    play(choose(Grouping, "Group Text By/Text Block"));
    editText(*scene.textBlockAt(0), [](TextBlock& text) { insertText(text, 1, "x", *text.attrs[0]); });
    for (int round = 0; round < 2; round++) {
        for (int i = 0; i < 2; i++)
            window.app->sceneManager->undo();
        for (int i = 0; i < 2; i++)
            window.app->sceneManager->redo();
        EXPECT_EQ(scene.groupCount(), 2) << "with that of the scene itself";
    }
}

TEST(SegmentGroups, UnsuitableSelectionsAreRefused)
{
    AnimationWindow window;
    SceneX& scene = window.scene();
    SceneMember* const letter = scene.objectAt<SceneMember>(0);
    auto* const sphere = new ObjectP(&scene, "Sphere");
    auto* const other = new ObjectP(&scene, "Other");
    Array<SceneMember*> spheres;
    spheres.append(sphere);
    spheres.append(other);
    window.app->trackManager->addTrack("Spheres", spheres, AnimTrack::ObjectTrack);
    window.selectPose();
    const struct {
        std::vector<SceneMember*> selection;
        const char *item, *message;
    } cases[] = {
        {{}, "Make Group...", "First select some objects"},
        {{}, "Animation Off", "First select some objects"},
        {{letter, sphere}, "Make Group...", "different tracks."},
        {{sphere}, "Group Text By/Word", "Please select a Text object first."},
        {{sphere, other}, "Make Group...", "Empty selection."},
    };
    const std::string before = window.structure();
    clearUndoHistory(&scene);
    for (const auto& c : cases) {
        scene.select(nullptr);
        for (SceneMember* member : c.selection)
            scene.addToSelection(member, false);
        play(choose(Grouping, c.item) + "answer ok\nexpect \"*" + c.message + "*\" last box");
    }
    EXPECT_EQ(window.undoSteps(), 0);
}

TEST(SegmentPresets, ArePutIntoTheShownSegment)
{
    AnimationWindow window;
    SceneX& scene = window.scene();
    const auto pose = [&](int i) -> AnimPose& { return static_cast<AnimPose&>(*scene.trackAt(0)->segment(i)); };
    pose(0).settings.spread = 70;
    play(choose(PosePresets, "Save Preset...") + "type \"Wide\"\nkey Enter");
    pose(0).settings.spread = 0;
    clearUndoHistory(&scene);
    play(choose(PosePresets, 10279) + "expect \"70\" text id:10180>id:10180");
    EXPECT_EQ(pose(0).settings.spread, 70);
    EXPECT_EQ(pose(2).settings.spread, 0);
    EXPECT_EQ(window.undoSteps(), 1);

    // Another name, which is taken, and then a damaged file
    play(choose(PosePresets, "Save Preset...") + "type \"WIDE\"\nkey Enter\nanswer No\n" +
         choose(PosePresets, "Rename Preset.../Wide") + "type \"a:b\"\nkey Enter");
    FilePath file;
    userPresetPath("Pose Presets", "a:b", file);
    ASSERT_TRUE(file.exists());
    TextFiles::write(plat::toLinux(file.text()), "nothing of ours");
    play(choose(PosePresets, 10279) + "answer ok");
    EXPECT_EQ(window.undoSteps(), 1);
}

TEST(AnimationWindow, OldTracksAreConvertedFromThePanel)
{
    AnimationWindow window;
    VolmoTrackManager& tracks = *window.app->trackManager;
    makeTrack("Camera Track", "P0-0", AnimTrack::CameraTrack);
    for (int i : {0, 1}) {
        VolmoTrackControl& row = *tracks.trackControlAt(i);
        for (const auto& segment : row.track.segments)
            segment->versionMajor = 3;
        tracks.selectTrackRows(&row, false);
        showTimelineFrame(120);
        sendPanelCommand(TimelinePanel, TimelineAddPose);
        for (const auto& segment : row.track.segments) // else letters would lie in another depth at the new pose
            EXPECT_EQ(segment->versionMajor, 3);
        play(click(ConvertTrack) + "answer Yes");
        EXPECT_FALSE(row.track.isOldFormat());
    }
    play(click(ResetPose));
}

TEST(AnimationWindow, OpensWithTheSegmentThatWasSelected)
{
    SetupWindow window([] {
        setenv("QV_EXTRA_PANELS", "2,3", 1);
        getApp()->sceneManager->setAnimationWindowAdvanced(true);
        typeText("Up", textAttr("", 90), true);
        AnimTrackSegment& pose = *currentScene()->trackAt(0)->segment(0);
        pose.selected = pose.current = true;
    });
    window.frames().frameWindow->resize(1200, 400);
    window.frames().showPanel(AnimationControlPanel);
    play("expect \"0:00:00:29\" text id:10069");
}

TEST(AnimationWindow, ControlsGoWithTheirTrack)
{
    AnimationWindow window;
    play("expect \"0:00:00:00\" text id:10067");
    VolmoTrackManager& tracks = *window.app->trackManager;
    tracks.setTrackVisibility(tracks.trackControlAt(0), 1);
    play("expect \"\" text id:10067");
}
