// 3D text as objects: what becomes of them when the text is edited, when letters are deleted, and by undo.
#include "../tools/typed_text.h"
#include "anim/anim_track.h"
#include "application.h"
#include "document/text_fonts.h"
#include "frame_difference.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "play.h"
#include "render/scene_renderer.h"
#include "ui/file_spec.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>
#include <sstream>

class TextObjects : public testing::Test
{
protected:
    TestApplication application;
    SceneX& scene() const { return application.scene(); }
    VolmoObjectManager& manager = *application.app->objectManager;

    // The letters of the first track, which get a second pose at frame 60
    Array<SceneMember*> addPose()
    {
        Array<SceneMember*> letters;
        scene().trackAt(0)->associatedObjects(letters);
        scene().trackAt(0)->insertSegment(letters, Array<SceneMember*>(), PoseSegment, 60, 89);
        return letters;
    }
    // Every object with the depth of its style and the middle of its place in the world, in the order of the scene
    std::string objects() const
    {
        std::ostringstream out;
        for (int i = 0; i < scene().objectCount(); i++) {
            auto& letter = *scene().objectAt<ObjectX>(i);
            const Box3 box = letter.qualityWorldBounds(PreviewQuality);
            out << letter.name() << " " << letter.style()->depth() << " at " << std::lround(box.xmin + box.xmax) << ","
                << std::lround(box.ymin + box.ymax) << "\n";
        }
        return out.str();
    }
    // What stands behind the name of the text: "A|space|B"
    std::string letters() const
    {
        std::string letters;
        for (int i = 0; i < scene().objectCount(); i++) {
            const std::string name = scene().objectAt(i)->name();
            const size_t start = name.find(' ') + 1;
            letters += (i ? "|" : "") + name.substr(start, name.find('.') - start);
        }
        return letters;
    }
};

static const TextAttr& sans()
{
    static const TextAttr attr = textAttr("Liberation Sans", 100, AlignLeft);
    return attr;
}

// Typed over as in the text dialog, each character takes after the first one that was selected.
static void typeOver(TextBlock& text, int first, int count, std::string_view characters)
{
    const int look = -100 - text.chars[first].origIndex;
    text.deleteRange(first, count);
    insertText(text, first, characters, sans());
    for (int i = first; i < first + int(characters.size()); i++)
        text.chars[i].origIndex = look;
}

TEST_F(TextObjects, FollowTheTextThroughEditsAndUndo)
{
    for (bool centre : {false, true})
        for (bool whitespaces : {false, true}) {
            SCOPED_TRACE(std::string(centre ? "centred" : "") + (whitespaces ? " with white space" : ""));
            std::vector<std::string> states{objects()};
            const auto expectLetters = [&](const char* visible, const char* all) {
                EXPECT_EQ(letters(), whitespaces ? all : visible);
                states.push_back(objects());
            };
            TextBlock* text = typeText("A\rB", sans(), centre, whitespaces);
            ASSERT_TRUE(text);
            expectLetters("A|B", "A|Return|B");
            editText(*text, [](TextBlock& edited) { insertText(edited, 1, " A", sans()); });
            expectLetters("A|A|B", "A|space|A|Return|B");
            editText(*text, [](TextBlock& edited) { edited.deleteRange(0, 2); });
            expectLetters("A|B", "A|Return|B");
            EXPECT_FALSE(editText(*text, [](TextBlock& edited) { edited.deleteRange(0, edited.charCount()); }));
            expectLetters("", "");
            EXPECT_EQ(scene().textBlockCount(), 0);

            for (size_t i = states.size() - 1; i-- > 0;) {
                application.app->sceneManager->undo();
                EXPECT_EQ(objects(), states[i]) << "undone to " << i;
            }
            EXPECT_EQ(scene().textBlockCount(), 0);
            for (size_t i = 1; i < states.size(); i++) {
                application.app->sceneManager->redo();
                EXPECT_EQ(objects(), states[i]) << "redone to " << i;
            }
        }
}

// What the image host gets, after each step of a program that makes a title
TEST_F(TextObjects, ShowInTheFrameWhatTheTextSays)
{
    VolmoSceneManager& document = *application.app->sceneManager;
    document.renderer->setFrameSize(120, 60, true);
    using Frame = std::unique_ptr<RasterImage>;
    const auto frame = [&] { return Frame(application.plug->renderFrame(true)); };
    const auto differ = [](const Frame& a, const Frame& b) { return frameDifference(*a, *b).mean > 0.01; };
    const Frame empty = frame();
    TextBlock* text = typeText("Ab", sans(), true);
    manager.finishCreation(true);
    const Frame made = frame();
    editText(*text, [](TextBlock& edited) { insertText(edited, 1, "x", sans()); });
    const Frame edited = frame();
    EXPECT_TRUE(differ(made, empty) && differ(edited, made));
    document.undo();
    EXPECT_FALSE(differ(frame(), made));
    document.redo();
    EXPECT_FALSE(differ(frame(), edited));

    qvFileSpec file(application.path("title.qvp").c_str());
    ASSERT_EQ(document.saveProject(file, false), 0);
    for (const char* path : {static_cast<const char*>(nullptr), file.path()}) {
        ASSERT_EQ(document.loadScene(path, false, false, false, true), 0);
        document.renderer->setFrameSize(120, 60, true);
        EXPECT_FALSE(differ(frame(), path ? edited : empty));
    }
}

TEST_F(TextObjects, NewLettersLookLikeTheirNeighbours)
{
    TextBlock* text = typeText("ABC", sans(), false);
    for (int i = 0; i < 3; i++) {
        scene().objectAt<ObjectX>(i)->style()->setDepth(10 * (i + 1));
        scene().objectAt(i)->hardShadingAngle = 10 * (i + 1);
    }
    editText(*text, [](TextBlock& edited) {
        insertText(edited, 3, "de", sans());
        insertText(edited, 1, "f", sans());
        insertText(edited, 0, "g", sans());
        edited.chars[5].origIndex = -100; // typed beside the first letter
        edited.chars[6].origIndex = 1 - 99;
    });
    std::string depths;
    for (int i = 0; i < scene().objectCount(); i++) {
        const auto& letter = *scene().objectAt<ObjectX>(i);
        depths += letter.name() + 10 + std::to_string(int(letter.style()->depth())) + " ";
        EXPECT_EQ(letter.hardShadingAngle, letter.style()->depth());
    }
    EXPECT_EQ(depths, "g10 A10 f10 B20 C30 d10 e20 ");
}

TEST_F(TextObjects, NewLettersAreHiddenAndShareTheirStyleAsTheOthersDo)
{
    TextBlock* text = typeText("ABC", sans(), false);
    const auto addLetter = [&] { editText(*text, [](TextBlock& edited) { insertText(edited, 1, "x", sans()); }); };
    const auto letter = [&](int i) -> ObjectX& { return *scene().objectAt<ObjectX>(i); };
    letter(0).setFlag(true, DAGNode::Disabled);
    addLetter();
    EXPECT_TRUE(letter(1).isEnabled());
    EXPECT_NE(letter(1).style(), letter(0).style());

    manager.applyObjectStyle(letter(0).style(), true);
    manager.setSelectionEnabled(false);
    addLetter();
    EXPECT_FALSE(letter(1).isEnabled());
    EXPECT_EQ(letter(1).style(), letter(0).style());
}

// A text that was moved and turned stays where it is.
TEST_F(TextObjects, EditsLeaveTheTextInPlace)
{
    for (bool centre : {false, true}) {
        TextBlock* text = typeText("ABC", sans(), centre);
        const auto middleOf = [&] {
            Box3 all;
            for (int i = 0; i < scene().objectCount(); i++)
                all.merge(scene().objectAt(i)->qualityWorldBounds(PreviewQuality));
            return all.centre();
        };
        if (centre) {
            EXPECT_LT(length(middleOf()), 1e-4);
        }
        const Matrix4 turn = Matrix4().setEulerRotation(0, 0, 90) * Matrix4().setTranslation(500, 0, 0);
        for (int i = 0; i < 3; i++) {
            Transform& place = scene().objectAt(i)->transform();
            place.setMatrix(place.matrix() * turn);
        }
        application.finishMove();
        const Vec3 before = middleOf();
        const Box3 first = scene().objectAt(0)->qualityWorldBounds(PreviewQuality);
        editText(*text, [](TextBlock& edited) { insertText(edited, 3, "DEF", sans()); });
        const Vec3 after = middleOf();
        if (centre) {
            EXPECT_LT(length(after - before), 1e-4);
        } else {
            EXPECT_NEAR(scene().objectAt(0)->qualityWorldBounds(PreviewQuality).ymin, first.ymin, 1e-4);
        }
        // The same text, no longer centred, or centred now
        editText(*text, [](TextBlock& edited) { edited.centerTextBlock = !edited.centerTextBlock; });
        editText(*text, [](TextBlock& edited) { edited.centerTextBlock = !edited.centerTextBlock; });
        EXPECT_LT(length(middleOf() - after), 1e-4);
        editText(*text, [](TextBlock& edited) { edited.deleteRange(0, edited.charCount()); });
    }
}

// Letters join their neighbours in every pose, however the text was moved there.
TEST_F(TextObjects, StandOnOneLineInAllPoses)
{
    std::mt19937 random(3);
    const auto any = [&](int n) { return int(random() % unsigned(n)); };
    VolmoTrackManager& tracks = *application.app->trackManager;
    TextBlock* text = typeText("ABC", sans(), false);
    AnimTrack& track = *scene().trackAt(0);
    Array<SceneMember*> letters;
    track.associatedObjects(letters);
    track.insertSegment(letters, Array<SceneMember*>(), PoseSegment, 60, 89);
    // All letters have the same matrix: their outlines lie side by side.
    const auto matrices = [&] {
        std::vector<Matrix4> out;
        for (int i = 0; i < scene().objectCount(); i++)
            out.push_back(scene().objectAt(i)->worldMatrix());
        return out;
    };
    const auto expectSame = [](const Matrix4& a, const Matrix4& b, int step) {
        for (const Vec3& p : {Vec3(), Vec3(100, 0, 0), Vec3(0, 100, 0), Vec3(0, 0, 100)})
            ASSERT_LT(length(p * a - p * b), 0.01) << "step " << step;
    };
    for (int step = 0; step < 200; step++) {
        tracks.setCurrentTime(any(2) ? 0 : 60);
        if (any(2)) {
            scene().clearSelection();
            for (int i = 0; i < scene().objectCount(); i++)
                scene().addToSelection(scene().objectAt(i), true);
            const Matrix4 move = Matrix4().setEulerRotation(any(90), any(90), any(360)) *
                                 Matrix4().setTranslation(any(500), any(500), any(500));
            for (int i = 0; i < scene().objectCount(); i++) {
                Transform& place = scene().objectAt(i)->transform();
                place.setMatrix(place.matrix() * move);
            }
            application.finishMove();
        } else {
            Transform& one = scene().objectAt(any(scene().objectCount()))->transform();
            one.setTranslation(one.translation() + Vec3(0, any(2) * 50, 0)); // the edit brings it back
            application.finishMove();
            editText(*text, [&](TextBlock& edited) {
                if (!any(4))
                    typeOver(edited, 0, any(edited.charCount()) + 1, "yz");
                else if (edited.charCount() > 1 && any(2))
                    edited.deleteRange(any(edited.charCount()), 1);
                else
                    insertText(edited, any(edited.charCount() + 1), "x", sans());
            });
        }
        const std::vector<Matrix4> before = matrices();
        tracks.setCurrentTime(tracks.currentFrame());
        const std::vector<Matrix4> after = matrices();
        for (size_t i = 0; i < before.size(); i++) {
            expectSame(before[i], after[i], step);
            expectSame(after[i], after[0], step);
        }
    }
}

// Letters that were turned one by one at a pose: new ones turn in their places, too.
TEST_F(TextObjects, TurnOneByOneAsTheOthersDo)
{
    const struct {
        int first, count;
        const char* typed;
        bool centre; // then the other letters make room, too
        int alignment = AlignLeft;
        Vec3 turn{0, 180, 0};
    } cases[] = {{3, 0, "x", false},
                 {1, 1, "xy", false},
                 {0, 3, "xy", false},
                 {0, 0, "xy", true},
                 {0, 3, "xy", true},
                 {1, 2, "xyz", false, AlignCenter},
                 {2, 0, "x", true, AlignLeft, {0, 0, 180}},
                 {0, 0, "xy\r", false, AlignLeft, {-50, 0, 0}}};
    VolmoTrackManager& tracks = *application.app->trackManager;
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.typed) + (c.centre ? " centred" : ""));
        TextBlock* text = typeText("Hey", textAttr("Liberation Sans", 100, c.alignment), c.centre);
        AnimTrack& track = *scene().trackAt(0);
        Array<SceneMember*> letters;
        track.associatedObjects(letters);
        track.insertSegment(letters, Array<SceneMember*>(), PoseSegment, 60, 89);
        tracks.setCurrentTime(60);
        for (SceneMember* letter : letters)
            static_cast<ObjectX*>(letter)->transform().setRotation(c.turn);
        application.finishMove();
        tracks.setCurrentTime(0);
        editText(*text, [&](TextBlock& edited) {
            if (c.count)
                typeOver(edited, c.first, c.count, c.typed);
            else
                insertText(edited, c.first, c.typed, sans());
            for (int i = 0; i < edited.charCount(); i++)
                edited.attrAt(i)->alignment = c.alignment;
        });
        const std::string places = objects();
        tracks.setCurrentTime(60);
        EXPECT_EQ(objects(), places);
        for (int i = 0; i < scene().objectCount(); i++)
            EXPECT_LT(length(scene().objectAt(i)->transform().rotation() - c.turn), 0.001) << i;
        application.app->sceneManager->clearObjects();
    }
}

TEST_F(TextObjects, WhatIsTypedOverThemTakesTheirPosesAndGroups)
{
    const struct {
        int first, count;
        const char *typed, *groups;
    } cases[] = {{3, 0, "in ", "On|inMay"}, // as at the beginning of a line
                 {0, 6, "It is", "It|is"},   {0, 6, "All of it", "All|ofit"}, {0, 6, "One", "One"},
                 {3, 3, "a bit", "On|abit"}, {1, 5, "f an", "Of|an"},         {0, 2, "In", "In|May"},
                 {0, 6, " To be", "To|be"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.typed);
        TextBlock* text = typeText("On May", sans(), false);
        AnimTrack& track = *scene().trackAt(0);
        Array<SceneMember*> letters;
        track.associatedObjects(letters);
        track.insertSegment(letters, Array<SceneMember*>(), PoseSegment, 60, 89);
        track.segments[0]->groupTextBy(3, letters[0]);
        track.propagateSegments(0);
        VolmoTrackManager& tracks = *application.app->trackManager;
        tracks.setCurrentTime(60);
        for (SceneMember* letter : letters) {
            Transform& place = static_cast<ObjectX*>(letter)->transform();
            place.setMatrix(place.matrix() * Matrix4().setTranslation(0, 300, 0));
        }
        application.finishMove();
        tracks.setCurrentTime(0);
        editText(*text, [&](TextBlock& edited) { typeOver(edited, c.first, c.count, c.typed); });

        ASSERT_EQ(scene().trackCount(), 1);
        for (double frame : {0.0, 60.0}) {
            tracks.setCurrentTime(frame);
            std::string groups;
            for (int i = 0; i < scene().objectCount(); i++) {
                DAGNode& letter = *scene().objectAt(i);
                EXPECT_NEAR(letter.worldMatrix().translation().y, frame ? 300 : 0, 0.01) << letter.name();
                groups += i && letter.parent() != scene().objectAt(i - 1)->parent() ? "|" : "";
                groups += letter.name()[10];
            }
            EXPECT_EQ(groups, c.groups);
        }
        application.app->sceneManager->clearObjects();
    }
}

TEST_F(TextObjects, MirroredTextStaysMirrored)
{
    for (const Vec3& scale : {Vec3(-1, 1, 1), Vec3(1, -2, 1)}) {
        TextBlock* text = typeText("AB", sans(), true);
        for (int i = 0; i < 2; i++)
            scene().objectAt(i)->transform().setScale(scale);
        application.finishMove();
        editText(*text, [](TextBlock& edited) { insertText(edited, 1, "C", sans()); });
        const std::string before = objects();
        const auto expectMirrored = [&] {
            EXPECT_EQ(objects(), before);
            for (int i = 0; i < 3; i++) {
                const Transform& place = scene().objectAt(i)->transform();
                EXPECT_LT(length(place.scale() - scale) + length(place.rotation()), 1e-5);
            }
        };
        expectMirrored();
        qvFileSpec file(application.path("mirrored.qvp").c_str());
        VolmoSceneManager& scenes = *application.app->sceneManager;
        ASSERT_EQ(scenes.saveProject(file, false), 0);
        ASSERT_EQ(scenes.loadScene(file.path(), false, false, false, true), 0);
        expectMirrored();
        manager.refreshAllTextBlocks();
        expectMirrored();
        scenes.clearObjects();
    }
}

// A character without a width of its own
TEST_F(TextObjects, AccentsStandOverTheirLetter)
{
    const TextAttr attr = textAttr("DejaVu Sans", 100, AlignLeft);
    TextBlock* text = typeText("e", attr, false);
    editText(*text, [&](TextBlock& edited) { edited.insertChar(1, 0x301, attr); });
    ASSERT_EQ(scene().objectCount(), 2);
    const Box3 letter = scene().objectAt(0)->qualityWorldBounds(PreviewQuality);
    const Box3 accent = scene().objectAt(1)->qualityWorldBounds(PreviewQuality);
    EXPECT_GT(accent.ymax, accent.ymin + 5);
    EXPECT_GT(accent.ymin, letter.ymax);
    EXPECT_GT(accent.xmin, letter.xmin);
    EXPECT_LT(accent.xmax, letter.xmax);
}

TEST_F(TextObjects, DeletedLettersLeaveTheirText)
{
    typeText("A B\rCA", sans(), false);
    const std::string before = objects();
    for (int first : {0, 1, 3}) { // the last time with its neighbour, so that all are gone
        SCOPED_TRACE(first);
        scene().select(scene().objectAt(first));
        if (first == 3)
            for (int i = 0; i < 3; i++)
                scene().addToSelection(scene().objectAt(i), true);
        manager.deleteSelection(true);
        EXPECT_EQ(scene().textBlockCount(), first < 3);
        EXPECT_EQ(scene().objectCount(), first < 3 ? 3 : 0);
        for (int i = 0; i < scene().objectCount(); i++) {
            const TextChar* character = scene().objectAt<ObjectX>(i)->textChar();
            ASSERT_TRUE(character);
            EXPECT_EQ(character->code, scene().objectAt(i)->name()[10]);
        }
        application.app->sceneManager->undo();
        EXPECT_EQ(objects(), before);
    }
}

// However the letters were turned: those that stay keep to the line in which they stood.
TEST_F(TextObjects, CloseUpAlongTheirLine)
{
    const struct {
        Vec3 title, each; // degrees: of the whole, then of each letter in its place
        double lift;      // of one of them
    } cases[] = {{{}, {}, 0},
                 {{10, 30, 5}, {}, 40},
                 {{}, {0, 45, 0}, 0},
                 {{}, {0, 45, 0}, 40},
                 {{}, {0, 0, 20}, 0},
                 {{}, {-30, 0, 0}, 0},
                 {{0, 60, 0}, {0, -60, 0}, 0},
                 {{20, 40, 0}, {0, 0, 0}, 40},
                 {{0, 0, 30}, {0, 45, 0}, 40}};
    VolmoTrackManager& tracks = *application.app->trackManager;
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(&c - cases));
        typeText("Volumora", textAttr("Liberation Sans", 100), true);
        const Array<SceneMember*> letters = addPose();
        tracks.setCurrentTime(60); // in the first pose the title stays as it was typed
        const Matrix4 typed = scene().objectAt(0)->transform().matrix(),
                      title = typed * Matrix4().setEulerRotation(c.title.x, c.title.y, c.title.z);
        for (int i = 0; i < 8; i++) {
            Transform& place = scene().objectAt(i)->transform();
            place.setMatrix(title);
            if (!(c.each == Vec3()))
                place.setRotation(c.each);
            if (i == 4)
                place.setTranslation(place.translation() + Vec3(0, c.lift, 0));
        }
        application.finishMove();

        const auto expectLine = [&] {
            for (double frame : {0.0, 60.0}) {
                tracks.setCurrentTime(frame);
                for (int i = 0; i < scene().objectCount(); i++) {
                    DAGNode& letter = *scene().objectAt(i);
                    const Vec3 pivot = letter.transform().origin();
                    Vec3 wanted = pivot * (frame ? title : typed);
                    if (frame && std::strchr(letter.name() + 10, 'm'))
                        wanted.y += c.lift;
                    EXPECT_LT(length(pivot * letter.worldMatrix() - wanted), 0.1) << letter.name() << " at " << frame;
                }
            }
        };
        expectLine();
        const std::string before = objects();
        scene().select(scene().objectAt(2));
        manager.deleteSelection(true);
        expectLine();
        const std::string after = objects();
        for (int i = 0; i < 2; i++) {
            application.app->sceneManager->undo();
            expectLine();
            EXPECT_EQ(objects(), before);
            application.app->sceneManager->redo();
            expectLine();
            EXPECT_EQ(objects(), after);
        }
        application.app->sceneManager->clearObjects();
    }
}

TEST_F(TextObjects, StayBesideTheirPlaceWhenTheyWereMovedAlone)
{
    const struct {
        const char* text;
        int first, end; // that are moved in the second pose
        Vec3 move;
    } cases[] = {{"Summer Sale", 4, 5, {0, 60, 0}}, {"BIG\rSALE", 3, 7, {200, 0, 0}}};
    VolmoTrackManager& tracks = *application.app->trackManager;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        TextBlock* text = typeText(c.text, textAttr("Liberation Sans", 80), false);
        const Array<SceneMember*> letters = addPose();
        tracks.setCurrentTime(60);
        for (int i = c.first; i < c.end; i++) {
            Transform& place = scene().objectAt(i)->transform();
            place.setTranslation(place.translation() + c.move);
        }
        scene().objectAt(c.first)->transform().setRotation({30, 0, 0}); // the others don't follow its tilt
        application.finishMove();
        tracks.setCurrentTime(0);
        editText(*text, [](TextBlock& edited) { edited.attrAt(0)->size = 110; });
        std::vector<Vec3> places;
        for (SceneMember* letter : letters)
            places.push_back(static_cast<ObjectX*>(letter)->transform().translation());
        tracks.setCurrentTime(60);
        for (int i = 0; i < letters.count(); i++) {
            const Vec3 moved = static_cast<ObjectX*>(letters[i])->transform().translation() - places[size_t(i)];
            EXPECT_LT(length(moved - (i >= c.first && i < c.end ? c.move : Vec3())), 0.1) << i;
        }
        application.app->sceneManager->clearObjects();
    }
}

// Three that were moved and turned make no arch.
TEST_F(TextObjects, StayInTheirRowWhenSomeWereMovedAlone)
{
    VolmoTrackManager& tracks = *application.app->trackManager;
    TextBlock* text = typeText("Happy birthday", textAttr("Liberation Sans Bold", 45), true);
    const Array<SceneMember*> letters = addPose();
    const auto ways = [&] { // from the first pose to the second
        std::vector<Vec3> found;
        for (SceneMember* letter : letters) {
            const Transform& place = static_cast<ObjectX*>(letter)->transform();
            tracks.setCurrentTime(0);
            const Vec3 from = Placement(place).place();
            tracks.setCurrentTime(60);
            found.push_back(Placement(place).place() - from);
        }
        return found;
    };
    tracks.setCurrentTime(60);
    for (const auto& [i, move, turn] :
         {std::tuple(0, Vec3(8, 3, 0), 8), {4, {-2, 16, 0}, -30}, {6, {-4, -10, 0}, -6}}) {
        Transform& place = static_cast<ObjectX*>(letters[i])->transform();
        place.setTranslation(place.translation() + move);
        place.setRotation({0, 0, double(turn)});
    }
    application.finishMove();
    const std::vector<Vec3> before = ways();
    tracks.setCurrentTime(0);
    editText(*text, [](TextBlock& edited) {
        edited.deleteRange(5, 1);
        insertText(edited, 5, "\r", *edited.attrAt(0));
    });
    const std::vector<Vec3> after = ways();
    for (size_t i = 0; i < before.size(); i++)
        EXPECT_LT(length(after[i] - before[i]), 5) << i;
    application.app->sceneManager->clearObjects();
}

// Then no letter stays that could lead the new ones.
TEST_F(TextObjects, StayAtTheirPosesWhenTheTextIsReplacedBehindABlank)
{
    TextBlock* text = typeText("Big", textAttr("Liberation Sans", 60), false);
    const Array<SceneMember*> letters = addPose();
    editText(*text, [](TextBlock& edited) {
        const TextAttr attr = *edited.attrAt(0);
        edited.deleteRange(0, 3);
        insertText(edited, 0, " Sale", attr);
    });
    application.app->trackManager->setCurrentTime(60);
    for (int i = 0; i < scene().objectCount(); i++)
        EXPECT_LT(length(scene().objectAt(i)->transform().translation()), 0.1) << i;
    application.app->sceneManager->clearObjects();
}

// One letter of a tilted word was moved alone: the others stay on their line.
TEST_F(TextObjects, StayInAWordAroundOneThatWasMovedAlone)
{
    VolmoTrackManager& tracks = *application.app->trackManager;
    TextBlock* text = typeText("Happy birthday", textAttr("Liberation Sans Bold", 60), true);
    const Array<SceneMember*> letters = addPose();
    tracks.setCurrentTime(60);
    const auto place = [&](int i) -> Transform& { return static_cast<ObjectX*>(letters[i])->transform(); };
    const Matrix4 tilt = Matrix4().setEulerRotation(0, 0, 40);
    for (int i = 5; i < 13; i++)
        place(i).setMatrix(place(i).matrix() * tilt);
    place(8).setTranslation(place(8).translation() + Vec3(-20, 25, 0));
    application.finishMove();
    tracks.setCurrentTime(0);
    editText(*text, [](TextBlock& edited) { insertText(edited, 10, "www", *edited.attrAt(0)); });
    tracks.setCurrentTime(60);
    const Vec3 way = Placement(place(12)).place() - Placement(place(5)).place();
    EXPECT_LT(length(way - (place(12).origin() - place(5).origin()) * tilt), 0.1);
    application.app->sceneManager->clearObjects();
}

TEST_F(TextObjects, StayInAWordThatWasTurned)
{
    VolmoTrackManager& tracks = *application.app->trackManager;
    TextBlock* text = typeText("Summer Sale", textAttr("Liberation Sans", 80), false);
    const Array<SceneMember*> letters = addPose();
    tracks.setCurrentTime(60);
    const auto place = [&](int i) -> Transform& { return static_cast<ObjectX*>(letters[i])->transform(); };
    for (int i = 6; i < 10; i++)
        place(i).setMatrix(place(i).matrix() * Matrix4().setEulerRotation(0, 0, -40));
    place(8).setTranslation(place(8).translation() + Vec3(0, 30, 0));
    application.finishMove();
    const auto steps = [&] { // from letter to letter
        std::vector<Vec3> found;
        for (int i = 0; i < 9; i++)
            found.push_back(Placement(place(i + 1)).place() - Placement(place(i)).place());
        return found;
    };
    std::vector<Vec3> before = steps();
    // The first leaves the word in its row, the second gives it one of its own.
    for (const auto& [front, first] : {std::pair("Big\r", 0), {"Our ", 6}}) {
        tracks.setCurrentTime(0);
        editText(*text,
                 [&](TextBlock& edited) { insertText(edited, edited.charCount() - 11, front, *edited.attrAt(0)); });
        tracks.setCurrentTime(60);
        const std::vector<Vec3> after = steps();
        for (size_t i = size_t(first); i < after.size(); i++)
            EXPECT_LT(length(after[i] - before[i]), 0.1) << front << i;
    }
    tracks.setCurrentTime(0);
    editText(*text, [](TextBlock& edited) { insertText(edited, edited.charCount(), "\rNow", *edited.attrAt(0)); });
    tracks.setCurrentTime(60);
    const Transform& typed = scene().objectAt(scene().objectCount() - 1)->transform();
    EXPECT_LT(length(typed.rotation()), 0.1) << "a new row isn't turned as the word before it";
    application.app->sceneManager->clearObjects();
}

// No line holds such letters: the arch goes on, and one that was tilted alone stays on it.
TEST_F(TextObjects, StayOnAnArch)
{
    VolmoTrackManager& tracks = *application.app->trackManager;
    for (const auto& [front, tilt, radius] :
         {std::tuple("", 0, 300), {"Our\r", 70, 300}, {"", 0, 600}, {"", 0, -300}}) {
        SCOPED_TRACE(radius + tilt);
        const int side = radius > 0 ? 1 : -1; // the last is a bowl
        TextBlock* text = typeText("VOLUMORA", textAttr("Liberation Sans", 72), true);
        const Array<SceneMember*> letters = addPose();
        tracks.setCurrentTime(60);
        for (int i = 0; i < 8; i++) {
            Transform& place = scene().objectAt(i)->transform();
            const int angle = side * (35 - 10 * i);
            place.setRotation({0, 0, double(i == 5 ? angle + tilt : angle)});
            place.setTranslation(Vec3(0, radius, 0) * Matrix4().setEulerRotation(0, 0, angle) - place.origin());
        }
        application.finishMove();
        tracks.setCurrentTime(0);
        editText(*text, [&](TextBlock& edited) {
            edited.attrAt(0)->size = 100;
            insertText(edited, 8, "!", *edited.attrAt(0));
            insertText(edited, 0, front, *edited.attrAt(0));
        });
        tracks.setCurrentTime(60);
        std::vector<double> heights; // of "VOLUMORA!"
        for (int i = scene().objectCount() - 9; i < scene().objectCount(); i++)
            heights.push_back((scene().objectAt(i)->transform().origin() * scene().objectAt(i)->worldMatrix()).y);
        for (size_t i = 0; i < 4; i++)
            EXPECT_NEAR(heights[i], heights[7 - i], 25) << i;
        EXPECT_GT(side * (heights[7] - heights[8]), 10);

        const auto place = [&](int fromEnd) {
            return Placement(scene().objectAt(scene().objectCount() - fromEnd)->transform()).place();
        };
        const auto edit = [&](auto change) {
            tracks.setCurrentTime(0);
            editText(*text, change);
            tracks.setCurrentTime(60);
        };
        edit([](TextBlock& edited) { insertText(edited, edited.charCount(), "!!", *edited.attrAt(0)); });
        const Vec3 step = place(1) - place(6);
        edit([](TextBlock& edited) { edited.deleteRange(edited.charCount() - 11, 4); });
        EXPECT_LT(length(place(1) - place(6) - step), 0.1) << "also with what was typed beside them";
        const Vec3 before = place(1);
        edit([](TextBlock& edited) { insertText(edited, 0, "Our new ", *edited.attrAt(0)); });
        edit([](TextBlock& edited) { edited.deleteRange(0, 8); });
        EXPECT_LT(length(place(1) - before), 0.1) << "changed and changed back";
        edit([](TextBlock& edited) { insertText(edited, edited.charCount(), "\rTomorrow", *edited.attrAt(0)); });
        for (int i = 1; i <= 8; i++)
            for (int other = 9; other <= scene().objectCount(); other++)
                EXPECT_GT(length(place(i) - place(other)), 70) << "a new line runs into the one above";
        application.app->sceneManager->clearObjects();
    }
}

// An arch that was turned and sized as one: the row that is split off stands below, as slanted and large as the title.
TEST_F(TextObjects, StandBelowEachOtherInASlantedArch)
{
    VolmoTrackManager& tracks = *application.app->trackManager;
    const Matrix4 flat = Matrix4().setEulerRotation(0, 0, -35);
    for (const double size : {1.0, 1.6}) {
        TextBlock* text = typeText("Monday night", textAttr("Liberation Sans", 60), true);
        const Array<SceneMember*> letters = addPose();
        tracks.setCurrentTime(60);
        for (int i = 0; i < letters.count(); i++) {
            Placement place;
            place.origin = scene().objectAt(i)->transform().origin();
            place.moveTo({0, 500, 0});
            place.turnAbout({}, Vec3(0, 0, 4 * (5 - i) + 35));
            place.sizeAbout({}, {size, size, size});
            scene().objectAt(i)->transform() = place.transform();
        }
        application.finishMove();
        tracks.setCurrentTime(0);
        editText(*text, [](TextBlock& edited) {
            edited.deleteRange(6, 1);
            insertText(edited, 6, "\r", *edited.attrAt(0));
        });
        tracks.setCurrentTime(60);
        Array<Vec3> rows[2];
        for (int i = 0; i < letters.count(); i++)
            rows[i > 5].append(Placement(scene().objectAt(i)->transform()).place());
        const Vec3 way = (mean(rows[1]) - mean(rows[0])) * flat * (1 / size);
        EXPECT_LT(way.y, -60) << size;
        EXPECT_LT(std::abs(way.x), 40) << size;
        application.app->sceneManager->clearObjects();
    }
}

// Outlines begin elsewhere when all lines are aligned alike.
TEST_F(TextObjects, StayWhenAnotherLineIsMadeOrGoes)
{
    VolmoTrackManager& tracks = *application.app->trackManager;
    const TextAttr middle = textAttr("Liberation Sans", 100, AlignCenter);
    const auto addLine = [&](TextBlock& edited) { insertText(edited, 4, "\r!", middle); };
    const auto removeLine = [](TextBlock& edited) { edited.deleteRange(4, 2); };
    for (bool centre : {false, true}) {
        SCOPED_TRACE(centre);
        TextBlock* text = typeText("Sale", sans(), centre);
        const Array<SceneMember*> letters = addPose();
        tracks.setCurrentTime(60);
        for (SceneMember* letter : letters) {
            Transform& place = static_cast<ObjectX*>(letter)->transform();
            place.setMatrix(place.matrix() * Matrix4().setEulerRotation(0, 0, 90));
        }
        application.finishMove();

        std::vector<Vec3> places;
        const auto expectInPlace = [&](const char* when) {
            for (size_t i = 0; i < 2; i++) {
                tracks.setCurrentTime(i ? 60 : 0);
                const Vec3 place = scene().objectAt(0)->qualityWorldBounds(PreviewQuality).centre();
                if (places.size() < 2)
                    places.push_back(place);
                EXPECT_LT(length(place - places[i]), centre ? 100 : 0.01) << when << " at " << i;
            }
        };
        expectInPlace("at first");
        editText(*text, addLine);
        expectInPlace("with another line");
        editText(*text, removeLine);
        expectInPlace("without it");
        editText(*text, addLine);
        scene().select(scene().objectAt(4));
        manager.deleteSelection(true);
        expectInPlace("after its deletion");
        application.app->sceneManager->undo();
        expectInPlace("undone");
        application.app->sceneManager->redo();
        expectInPlace("redone");
        application.app->sceneManager->clearObjects();
    }
}

// On a machine without the font, undo must not give the title another one.
TEST_F(TextObjects, KeepOutlinesWithoutTheirFont)
{
    TextBlock* text = typeText("ABA", sans(), false);
    for (const auto& attr : text->attrs)
        std::strcpy(attr->name, "Not Installed");
    scene().select(scene().objectAt(1));
    const std::string before = objects();
    manager.deleteSelection(true);
    EXPECT_EQ(scene().objectCount(), 2);
    application.app->sceneManager->undo();
    EXPECT_EQ(objects(), before);
    manager.refreshAllTextBlocks();
    EXPECT_EQ(objects(), before);
}

TEST_F(TextObjects, ShareFontsAndReportMissingOnes)
{
    TextBlock* text = typeText("AB", sans(), false);
    const TextAttr serif = textAttr("Liberation Serif", 40);
    editText(*text, [&](TextBlock& edited) {
        insertText(edited, 2, "C", serif);
        insertText(edited, 3, "D", textAttr("Liberation Sans", 30));
    });
    ASSERT_EQ(text->fonts.count(), 2);
    for (int i = 0; i < 4; i++) {
        const Quorvane::Font& font = *text->fonts[text->attrAt(i)->index];
        EXPECT_STREQ(font.name(), text->attrAt(i)->name);
        EXPECT_GT(font.advance(text->chars[i].code), 0);
    }

    const char* const names[] = {"One", "Two", "Three", "Four"};
    text->appendAttr();
    for (int i = 0; i < 4; i++)
        std::strcpy(text->attrs[i]->name, names[i]);
    const auto report = [&] { EXPECT_FALSE(reportMissingFonts(*text, nullptr, true, true)); };
    play(report, "expect \"Unable to find 4 fonts.*- One*- Two*- Three*...*\" text active\nanswer Cancel");
    EXPECT_FALSE(hasMissingFont(*text)); // they were replaced all the same
    EXPECT_TRUE(reportMissingFonts(*text, nullptr, true, true));
}
