// Undo and redo: whatever was done, the scene comes back as it was.
#include "../tools/typed_text.h"
#include "application.h"
#include "limited_memory.h"
#include "member_text.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "anim/flag_cluster.h"
#include "document/member_names.h"
#include "document/object_manager.h"
#include "document/undo.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <functional>
#include <random>
#include <sstream>
#include <vector>

class Undo : public testing::Test
{
protected:
    static constexpr int mostSteps = 100;

    Undo()
    {
        for (int n : {1, 2}) {
            char name[256];
            groupTagName(n, name);
            new Group(&scene, name);
        }
        setUndoLevels(&scene, mostSteps);
        manager.quietMode = true;
        scene.animGlobals()->setModified(true); // they are always written
    }

    // All that can be reached from what the user sees, at the start of the animation
    std::string state()
    {
        scene.clearSelection();
        const double now = tracks.currentFrame();
        tracks.setCurrentTime(0);
        for (int i = 0; i < scene.objectCount(); i++)
            scene.objectAt(i)->worldBounds(); // flags bring their parts up to date only then
        for (int i = 0; i < scene.objectCount(); i++) {
            const Object* object = scene.objectAt(i);
            const auto holds = [&](SceneMember* track) {
                return static_cast<AnimTrack*>(track)->containsObject(object);
            };
            const Array<SceneMember*>& all = scene.members(AnimTrackMember);
            EXPECT_EQ(std::count_if(all.begin(), all.end(), holds), object->selectAsUnit) << object->name();
        }
        scene.clearMarks();
        for (int type : {ObjectMember, LightMember, CameraMember, GroupMember, AnimTrackMember, TextBlockMember})
            for (SceneMember* member : scene.members(type))
                member->mark();
        for (const char* name : {"defaultMtl", "defaultObjXStyle"})
            scene.findMember(name)->mark();
        std::string text = textOf(scene);
        for (size_t i = 0; (i = text.find("-0.000000", i)) != std::string::npos;)
            text.erase(i, 1);
        tracks.setCurrentTime(now);
        return text;
    }

    // Where each object is seen in the course of the animation. Groups that poses make come back under other names.
    std::string places()
    {
        scene.clearSelection();
        std::ostringstream out;
        const double now = tracks.currentFrame();
        for (int frame : {0, 40, 65}) {
            tracks.setCurrentTime(frame);
            for (int i = 0; i < scene.objectCount(); i++)
                if (Object& object = *scene.objectAt(i); object.selectAsUnit) {
                    const Box3 box = object.qualityWorldBounds(PreviewQuality);
                    out << frame << " " << object.name();
                    for (double x : {box.xmin, box.ymin, box.zmin, box.xmax})
                        out << " " << std::lround(x + 0.01); // many lie on a half
                    out << "\n";
                }
        }
        tracks.setCurrentTime(now);
        return out.str();
    }
    void takeRandomSteps(bool groupInPoses);

    // ---- What the user does

    static TextAttr attr() { return textAttr("Liberation Sans", 90); }

    ObjectP& newSphere()
    {
        objects.createPrimitive(nullptr, true);
        return *scene.objectAt<ObjectP>(scene.objectCount() - 1);
    }

    void select(std::initializer_list<int> positions)
    {
        scene.clearSelection();
        for (int i : positions)
            scene.addToSelection(scene.objectAt(i), true);
    }

    TestApplication application;
    SceneX& scene = application.scene();
    VolmoSceneManager& manager = *application.app->sceneManager;
    VolmoObjectManager& objects = *application.app->objectManager;
    VolmoTrackManager& tracks = *application.app->trackManager;
};

static std::string firstDifference(const std::string& a, const std::string& b)
{
    std::istringstream first(a), second(b);
    std::string block, x, y;
    for (int i = 1; !!std::getline(first, x) | !!std::getline(second, y); i++) {
        if (x != y)
            return "line " + std::to_string(i) + " in " + block + ": " + x + " / " + y;
        if (x.starts_with("begin") || x.starts_with("name"))
            block = x.starts_with("begin") ? x : block + " " + x;
    }
    return "";
}

void Undo::takeRandomSteps(bool groupInPoses)
{
    const auto state = [&] { return groupInPoses ? places() : this->state(); };
    std::mt19937 random(7);
    const auto any = [&](int n) { return n > 0 ? int(random() % unsigned(n)) : 0; };
    const auto selectSome = [&] {
        scene.clearSelection();
        for (int i = any(4); i >= 0 && scene.objectCount(); i--)
            scene.addToSelection(scene.objectAt(any(scene.objectCount())), true);
    };
    const auto someWord = [&] {
        static const char* const words[] = {"A", "ABA", "a b", "AA\rA", "x"};
        return std::string(words[any(5)]);
    };
    int number = 0;
    const auto newMaterial = [&] {
        auto* material = new MaterialX(&scene, ("Colour " + std::to_string(++number)).c_str());
        material->setDiffuse({float(any(100)) / 100, 0.5f, 0.5f, 1});
        return material;
    };
    const std::vector<std::pair<const char*, std::function<void()>>> edits = {
        {"new text", [&] { typeText(someWord(), attr(), any(2)); }},
        {"edit text",
         [&] {
             if (!scene.textBlockCount())
                 return;
             TextBlock& block = *scene.textBlockAt(any(scene.textBlockCount()));
             const int from = any(block.charCount() + 1);
             const int removed = any(std::min(block.charCount() - from, 2) + 1);
             editText(block, [&](TextBlock& text) {
                 text.deleteRange(from, removed);
                 if (any(3))
                     insertText(text, from, someWord(), attr());
             });
         }},
        {"delete", [&] { objects.deleteSelection(false); }},
        {"sphere", [&] { newSphere(); }},
        {"flag",
         [&] {
             objects.createFlag(nullptr, true);
             FlagCluster& flag = *scene.findObject<FlagCluster>(scene.primarySelection()->name());
             flag.flagUnit().nu = flag.flagUnit().nv = 4; // there is no need for fine cloth
             flag.flagUnit().preRollFrames = 0;
             flag.setChange(FlagCluster::AnyFlagChange);
         }},
        {"move",
         [&] {
             Transform place;
             place.setTranslation({double(any(200)), double(any(200)), 0});
             place.setRotation({0, double(any(90)), double(any(90))});
             objects.applyTransformToSelection(place, nullptr);
             application.finishMove();
         }},
        {"centre",
         [&] {
             objects.centerSelection(any(2));
             application.finishMove();
         }},
        {"reset",
         [&] {
             objects.resetSelectionTransforms();
             application.finishMove();
         }},
        {"duplicate", [&] { objects.duplicateSelection(nullptr); }},
        {"time", [&] { tracks.setCurrentTime(any(100)); }},
        {"hide", [&] { objects.setSelectionEnabled(any(2)); }},
        {"group", [&] { objects.putIntoGroup(any(3), nullptr, true, any(2)); }},
        {"material", [&] { objects.setPartMaterialOfSelection(any(6), newMaterial()->ref()); }},
        {"colour",
         [&] {
             MaterialX* material = scene.materialAt(any(scene.materialCount()));
             scene.markUsedMembers();
             if (!material->marked) // undo would pass over it
                 return;
             recordUndoChangeOne(material, any(2));
             material->setTransparency(any(100) / 100.0);
         }},
        {"own styles", [&] { objects.makeStylesUnique(); }},
        {"default styles", [&] { objects.resetStylesToDefault(); }},
        {"one style", [&] { objects.applyObjectStyle(scene.objectStyle(any(scene.objectStyleCount())), any(2)); }},
        {"depth",
         [&] {
             objects.recordStylesUndo();
             Array<ObjectXStyle*> styles;
             objects.selectedStyles(styles);
             for (ObjectXStyle* style : styles)
                 style->setDepth(any(50));
         }},
        {"rename",
         [&] {
             if (Object* object = scene.objectAt(any(scene.objectCount())); object && object->selectAsUnit) {
                 static const char* const names[] = {"Logo", "Big A", "Ball"};
                 const char* name = names[any(3)];
                 recordUndoRename(&scene, object->name(), name);
                 object->rename(name);
             }
         }},
        {"light",
         [&] {
             LightX* light = scene.lightAt(any(scene.lightCount()));
             recordUndoChangeOne(light, false);
             light->setIntensity(any(100) / 100.0);
         }},
        {"track",
         [&] {
             Array<SceneMember*> members;
             members.append(scene.animGlobals());
             members.appendArray(scene.members(AnimTrackMember));
             if (!scene.trackCount())
                 return;
             recordUndoChange(members, true);
             scene.animGlobals()->setFrameEnd(100 + any(500));
             if (any(2)) { // a second pose, which moves may change
                 AnimTrack& track = *scene.trackAt(any(scene.trackCount()));
                 Array<SceneMember*> held;
                 track.associatedObjects(held);
                 track.insertSegment(held, Array<SceneMember*>(), PoseSegment, 60, 70);
                 track.insertSegment(held, Array<SceneMember*>(), TransitionSegment, 30, 59);
                 if (groupInPoses && any(2))
                     track.segment(0)->groupObjects(&scene, "together", held, any(2));
                 track.propagateSegments(0);
                 return;
             }
             Array<SceneMember*> selected;
             for (int i = 0; i < scene.selectionCount(); i++)
                 selected.append(scene.selectionAt(i));
             tracks.addTrack("Track", selected, AnimTrack::ObjectTrack);
             tracks.deleteEmptyTracks();
         }},
    };

    std::vector<std::string> states = {state()}, steps = {"start"};
    size_t now = 0;
    for (int i = 0; i < 600; i++) {
        std::string step;
        if (!any(5))
            manager.updateScene(); // a purge leaves what steps need
        if (any(3) || now == mostSteps) {
            const bool back = any(2);
            if (back ? now == 0 : now + 1 == states.size())
                continue;
            back ? manager.undo() : manager.redo();
            step = (back ? "undo " : "redo ") + steps[back ? now : now + 1];
            now += back ? -1 : 1;
            ASSERT_EQ(firstDifference(states[now], state()), "") << step << ", number " << i;
        } else {
            const auto& [name, edit] = edits[size_t(any(int(edits.size())))];
            selectSome();
            const int before = application.undoSteps();
            edit();
            if (application.undoSteps() == before) { // no step: nothing may have changed
                ASSERT_EQ(firstDifference(states[now], state()), "") << name << ", number " << i;
                continue;
            }
            states.resize(++now);
            steps.resize(now);
            states.push_back(state());
            steps.push_back(name);
        }
    }
}

TEST_F(Undo, RandomSteps)
{
    takeRandomSteps(false);
}

TEST_F(Undo, RandomStepsWithGroupsInPoses)
{
    takeRandomSteps(true);
}

// A new track goes alone, a selected group with the groups in it.
TEST_F(Undo, TracksAndGroups)
{
    ObjectP &ball = newSphere(), &inner = newSphere();
    const std::string withoutTrack = state();
    recordUndoCreatedOne(new AnimTrack(&scene, "new", AnimTrack::CameraTrack));
    const std::string withTrack = state();
    manager.undo();
    EXPECT_EQ(state(), withoutTrack);
    manager.redo();
    EXPECT_EQ(state(), withTrack);

    auto *outerGroup = new Group(&scene, "outer group"), *innerGroup = new Group(&scene, "inner group");
    innerGroup->transform().setTranslation({100, 0, 0});
    ball.setParent(outerGroup->ref());
    innerGroup->setParent(outerGroup->ref());
    inner.setParent(innerGroup->ref());
    const std::string grouped = state();
    scene.select(outerGroup);
    objects.deleteSelection(false);
    const std::string deleted = state();
    EXPECT_EQ(scene.findGroup("inner group"), nullptr);
    for (int i = 0; i < 2; i++) {
        manager.undo();
        EXPECT_EQ(firstDifference(state(), grouped), "");
        manager.redo();
        EXPECT_EQ(firstDifference(state(), deleted), "");
    }
}

TEST_F(Undo, DeletedObjectsComeBackWhereTheyWere)
{
    for (int i = 0; i < 5; i++)
        newSphere();
    typeText("ABA", attr(), false);
    select({1, 7});
    objects.putIntoGroup(1, nullptr, false, true);
    const std::string before = state();

    select({4, 1, 7});
    objects.deleteSelection(false);
    EXPECT_EQ(scene.objectCount(), 5);
    const std::string deleted = state();
    select({0});
    objects.setPartMaterialOfSelection(0, (new MaterialX(&scene, "Gold"))->ref());
    const std::string dressed = state();

    manager.undo();
    manager.undo();
    EXPECT_EQ(firstDifference(before, state()), "");
    manager.redo();
    EXPECT_EQ(firstDifference(deleted, state()), "");
    manager.redo();
    EXPECT_EQ(firstDifference(dressed, state()), "");
}

TEST_F(Undo, TakesNothingFromMembersThatGotAFreeName)
{
    newSphere().rename("Logo");
    ObjectP& other = newSphere();
    other.setPrimVal1(30);
    select({0});
    objects.setSelectionEnabled(false);
    objects.deleteSelection(false);
    recordUndoRename(&scene, other.name(), "Logo");
    other.rename("Logo");

    for (int i = 0; i < 3; i++)
        manager.undo();
    ASSERT_EQ(scene.objectCount(), 2);
    EXPECT_STREQ(scene.objectAt(0)->name(), "Logo");
    EXPECT_TRUE(scene.objectAt(0)->isEnabled());
    EXPECT_EQ(scene.objectAt(1), &other);
    EXPECT_EQ(other.primVal1(), 30);
}

// On a machine without its font, a text can't be made again: all must come from the step.
TEST_F(Undo, KeepsLettersWithoutTheirFont)
{
    TextBlock& block = *typeText("ABC", attr(), false);
    for (const auto& attr : block.attrs)
        std::strcpy(attr->name, "Not Installed");
    const std::string before = state();
    select({1});
    objects.deleteSelection(false);
    const std::string deleted = state();
    editText(block, [](TextBlock& text) { insertText(text, 1, "x", attr()); });
    const std::string edited = state();
    manager.undo();
    EXPECT_EQ(firstDifference(deleted, state()), "");
    manager.undo();
    EXPECT_EQ(firstDifference(before, state()), "");
    manager.redo();
    manager.redo();
    EXPECT_EQ(firstDifference(edited, state()), "");
}

TEST_F(Undo, HoldsTheLastSteps)
{
    setUndoLevels(&scene, 5);
    ObjectP& sphere = newSphere();
    for (int i = 1; i <= 6; i++) {
        recordUndoChangeOne(&sphere, true);
        sphere.setPrimVal1(i);
    }
    recordUndoChangeOne(&sphere, true);
    forgetLastStep(scene); // which costs none of the others
    while (application.undoSteps())
        undoLastStep(&scene);
    EXPECT_EQ(sphere.primVal1(), 1);
    EXPECT_EQ(undoLastStep(&scene), -1);
    redoNextStep(&scene);
    EXPECT_EQ(sphere.primVal1(), 2);
    recordUndoChangeOne(&sphere, true);
    EXPECT_EQ(redoNextStep(&scene), -1); // a new step ends the way forth

    recordUndoChange(Array<SceneMember*>(), true);
    EXPECT_EQ(application.undoSteps(), 2);
    setUndoLevels(&scene, 0); // as a file may have it
    recordUndoChangeOne(&sphere, true);
    EXPECT_EQ(application.undoSteps(), 1);
}

// Else the next edit would pass over the letters that came back.
TEST_F(Undo, ATextThatIsSelectedStaysSoAsAWhole)
{
    editText(*typeText("AB", attr(), false), [](TextBlock& edited) {
        edited.deleteRange(0, 1);
        insertText(edited, 1, "xyz", attr());
    });
    for (int i = 0; i < scene.objectCount(); i++)
        scene.addToSelection(scene.objectAt(i), true);
    undoLastStep(&scene);
    EXPECT_EQ(scene.selectionCount(), 2);
    redoNextStep(&scene);
    EXPECT_EQ(scene.selectionCount(), 4);
    scene.toggleSelect(scene.objectAt(0));
    undoLastStep(&scene);
    EXPECT_EQ(scene.selectionCount(), 0); // of "B", which isn't among the selected ones
}

TEST_F(Undo, WithoutMemoryOnlyTheStepsAreLost)
{
    TextBlock& text = *typeText("AB", attr(), false);
    const auto insert = [&] { editText(text, [](TextBlock& edited) { insertText(edited, 1, "xyz", attr()); }); };
    const auto remove = [&] { editText(text, [](TextBlock& edited) { edited.deleteRange(1, 3); }); };
    const auto back = [&] { return undoLastStep(&scene) >= 0; };
    const auto forth = [&] { return redoNextStep(&scene) >= 0; };
    insert();
    std::string before = state();
    const auto check = [&](int bytes) {
        EXPECT_EQ(application.undoSteps(), 0) << bytes;
        EXPECT_EQ(firstDifference(before, state()), "") << bytes;
    };
    tryHard(back, [&](int bytes) {
        check(bytes);
        remove();
        insert(); // another step to undo
        before = state();
    });
    before = state();
    tryHard(forth, [&](int bytes) {
        check(bytes);
        insert();
        back();
        before = state();
    });
    EXPECT_EQ(scene.objectCount(), 5);

    bytesLeft = 100;
    recordUndoChangeOne(scene.objectAt(0), false);
    bytesLeft = plenty;
    EXPECT_EQ(application.undoSteps(), 0);
}

// The panels follow what a step tells them. Only objects go when their creation is undone.
TEST_F(Undo, TellsWhatItWas)
{
    Array<SceneMember*> members;
    const auto both = [&] {
        const int undone = undoLastStep(&scene);
        return std::pair(undone, redoNextStep(&scene));
    };
    newSphere();
    EXPECT_EQ(both(), std::pair(0, 0));
    select({0});
    objects.putIntoGroup(1, nullptr, true, false);
    EXPECT_EQ(both(), std::pair(int(GroupMember), int(GroupMember)));
    EXPECT_EQ(scene.selectionCount(), 1);
    objects.deleteSelection(false);
    EXPECT_EQ(both().first, AnimTrackMember);
    recordUndoCreatedOne(scene.lightAt(0));
    EXPECT_EQ(both(), std::pair(int(LightMember), int(LightMember)));
    EXPECT_EQ(scene.lightCount(), 7);
    typeText("A", attr(), false);
    EXPECT_EQ(both(), std::pair(int(TextBlockMember), int(TextBlockMember)));
    undoLastStep(&scene);
    EXPECT_EQ(scene.textBlockCount(), 0);
}
