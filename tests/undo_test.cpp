// Undo and redo: whatever was done, the scene comes back as it was.
#include "application.h"
#include "member_text.h"

#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "anim/flag_cluster.h"
#include "managers/member_names.h"
#include "managers/object_manager.h"
#include "managers/undo.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "views/text_layout.h"

#include <gtest/gtest.h>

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
    }

    // All that can be reached from what the user sees
    std::string state()
    {
        scene.clearSelection();
        for (int i = 0; i < scene.objectCount(); i++)
            scene.objectAt(i)->worldBounds(); // flags bring their parts up to date only then
        scene.clearMarks();
        for (int type : {ObjectMember, LightMember, CameraMember, GroupMember, AnimTrackMember, TextBlockMember})
            for (SceneMember* member : scene.members(type))
                member->mark();
        for (const char* name : {"defaultMtl", "defaultObjXStyle"})
            scene.findMember(name)->mark();
        return textOf(scene);
    }

    int undoCount()
    {
        int undos, redos;
        getUndoRedoCounts(&scene, undos, redos);
        return undos;
    }

    // ---- What the user does

    TextBlock& newText(const std::string& text, bool centre = false)
    {
        char name[256];
        uniqueSceneName(&scene, "TextBlock", name);
        auto* block = new TextBlock(&scene, name);
        SceneX scratch;
        TextBlock edited(&scratch, "edited");
        type(edited, 0, text);
        objects.commitText(*block, edited, nullptr, centre, false);
        return *block;
    }

    void editText(TextBlock& block, int from, int removed, const std::string& added)
    {
        SceneX scratch;
        TextBlock before(&scratch, "before", block), edited(&scratch, "edited", block);
        edited.numberOrigIndexes();
        edited.deleteRange(from, removed);
        type(edited, from, added);
        objects.commitText(block, edited, &before, block.centerTextBlock, false);
    }

    ObjectP& newSphere()
    {
        char name[256];
        uniqueSceneName(&scene, "Primitive.1", name);
        auto* sphere = new ObjectP(&scene, name);
        sphere->setPrimitiveType(PrimitiveSphere);
        recordUndoCreatedOne(sphere);
        return *sphere;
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

private:
    static void type(TextBlock& block, int at, const std::string& text)
    {
        TextAttr attr;
        std::strcpy(attr.name, "Liberation Sans");
        attr.size = 90;
        attr.emWidthValue = attr.emWidth();
        for (char c : text)
            block.insertChar(at++, c == '|' ? 13 : c, attr);
        layoutTextBlock(block);
    }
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

TEST_F(Undo, RandomSteps)
{
    std::mt19937 random(getenv("SEED") ? atoi(getenv("SEED")) : 7);
    const auto any = [&](int n) { return n > 0 ? int(random() % unsigned(n)) : 0; };
    const auto selectSome = [&] {
        scene.clearSelection();
        for (int i = any(4); i >= 0 && scene.objectCount(); i--)
            scene.addToSelection(scene.objectAt(any(scene.objectCount())), true);
    };
    const auto someWord = [&] {
        static const char* const words[] = {"A", "ABA", "a b", "AA|A", "x"};
        return std::string(words[any(5)]);
    };
    int number = 0;
    const auto newMaterial = [&] {
        auto* material = new MaterialX(&scene, ("Colour " + std::to_string(++number)).c_str());
        material->setDiffuse({float(any(100)) / 100, 0.5f, 0.5f, 1});
        return material;
    };
    const std::vector<std::pair<const char*, std::function<void()>>> edits = {
        {"new text", [&] { newText(someWord(), any(2)); }},
        {"edit text",
         [&] {
             if (!scene.textBlockCount())
                 return;
             TextBlock& block = *scene.textBlockAt(any(scene.textBlockCount()));
             const int from = any(block.charCount() + 1);
             editText(block, from, any(std::min(block.charCount() - from, 2) + 1), any(3) ? someWord() : "");
         }},
        {"delete", [&] { objects.deleteSelection(false); }},
        {"sphere", [&] { newSphere(); }},
        {"flag",
         [&] {
             auto* flag = new FlagCluster(&scene, "Flag");
             flag->worldBounds();
             recordUndoCreatedOne(flag);
         }},
        {"move",
         [&] {
             Transform place;
             place.setTranslation({double(any(200)), double(any(200)), 0});
             place.setRotation({0, double(any(90)), double(any(90))});
             objects.applyTransformToSelection(place, nullptr);
         }},
        {"centre", [&] { objects.centerSelection(any(2)); }},
        {"reset", [&] { objects.resetSelectionTransforms(); }},
        {"hide", [&] { objects.setSelectionEnabled(any(2)); }},
        {"group", [&] { objects.putIntoGroup(any(3), nullptr, true, any(2)); }},
        {"material", [&] { objects.setPartMaterialOfSelection(any(6), newMaterial()->ref()); }},
        {"colour",
         [&] {
             MaterialX* material = scene.materialAt(any(scene.materialCount()));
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
             scene.animGlobals()->setFrameEnd(any(500));
             if (any(2) && scene.trackCount() > 1)
                 return scene.deleteMember(scene.trackAt(any(scene.trackCount())));
             Array<SceneMember*> selected;
             for (int i = 0; i < scene.selectionCount(); i++)
                 selected.append(scene.selectionAt(i));
             (new AnimTrack(&scene, "Track"))->setAssociatedObjects(selected);
         }},
    };

    new AnimTrack(&scene, "Object Track");
    std::vector<std::string> states = {state()}, steps = {"start"};
    size_t now = 0;
    for (int i = 0; i < 1500; i++) {
        std::string step;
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
            const int before = undoCount();
            edit();
            if (undoCount() == before) { // no step: nothing may have changed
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
