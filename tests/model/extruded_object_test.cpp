// Extruded objects: what their mesh follows, and what computes nothing.
#include "extruded_scene.h"
#include "modeling/profile_sequence.h"

#include <gtest/gtest.h>

#include <map>

static Box3 boundsOf(ObjectX& object)
{
    return object.geometryBounds(PreviewQuality);
}

// Which stages of the object computed anew when its mesh was asked for.
class Computations
{
public:
    explicit Computations(ObjectX& object) : m_object(object) { take(); }

    std::string take()
    {
        m_object.geometryBounds(PreviewQuality);
        std::string computed;
        for (const char* name : {"PreviewFace", "PreviewCaps", "PreviewSides", "PreviewGeometry", "PreviewBounds"}) {
            const int stamp = m_object.findPort(name)->changeStamp();
            if (std::exchange(m_stamps[name], stamp) != stamp)
                computed += std::string(computed.empty() ? "" : " ") + (name + 7);
        }
        return computed;
    }

private:
    ObjectX& m_object;
    std::map<std::string, int> m_stamps;
};

TEST(ExtrudedObject, ComputesOnlyWhatChanged)
{
    ExtrudedScene scene;
    ObjectX& object = *scene.object;
    ObjectXStyle& style = *scene.style;
    Computations computations(object);
    const struct {
        const char* what;
        std::function<void()> change;
        const char* computed;
    } steps[] = {
        {"nothing", [] {}, ""},
        {"moved",
         [&] {
             object.transform().setTranslation({5, 0, 0});
         },
         ""},
        {"other qualities", [&] { object.geometry(FinalQuality), object.geometry(FlatQuality); }, ""},
        {"depth", [&] { style.setDepth(30); }, "Caps Geometry Bounds"},
        {"bevel", [&] { style.setPerimProfile("bevel"); }, "Sides Geometry Bounds"},
        {"bevel's scale", [&] { style.setPerimXScale(1.05); }, "Geometry Bounds"}, // the sides reach that far
        {"bevel's outline", [&] { scene.findProfile("bevel")->touch(); }, "Geometry Bounds"},
        {"material", [&] { style.setMaterial(0, "defaultMtl", true); }, ""},
        {"intervals in place",
         [&] {
             style.perimMaterialIntervals(0)->split(0.5);
             style.bumpCounter(1);
         },
         "Geometry Bounds"},
        {"smoothness", [&] { object.setSmoothnessPreview(40); }, "Face Caps Sides Geometry Bounds"},
        {"outline", [&] { scene.findProfile("frame")->touch(); }, "Face Caps Sides Geometry Bounds"},
        {"no sides", [&] { style.setPartEnabled(false, PerimeterPart | HolePart); }, "Geometry Bounds"},
        {"bevel that isn't seen", [&] { style.setPerimProfile("flat sides"); }, ""},
        {"other style", [&] { new ObjectXStyle(&scene, "later"), object.setStyle("later"); },
         "Caps Sides Geometry Bounds"},
        {"one like it", [&] { new ObjectXStyle(&scene, "last"), object.setStyle("last"); },
         "Geometry Bounds"}, // its bands may be others
    };
    for (const auto& step : steps) {
        step.change();
        EXPECT_EQ(computations.take(), step.computed) << step.what;
        EXPECT_EQ(computations.take(), "") << step.what;
    }
}

// Objects of different smoothness share a profile and a bevel; drawing them in turn computes nothing.
TEST(ExtrudedObject, SharedProfilesServeSeveralSettings)
{
    ExtrudedScene scene;
    ObjectX other(&scene, "other", *scene.object);
    other.setSmoothnessPreview(90);
    other.setHardShadingAngle(10, false);
    Computations first(*scene.object), second(other);
    for (int i = 0; i < 3; i++) {
        EXPECT_EQ(first.take(), "");
        EXPECT_EQ(second.take(), "");
    }
    scene.findProfile("frame")->touch();
    EXPECT_EQ(first.take(), "Face Caps Sides Geometry Bounds");
    EXPECT_EQ(second.take(), "Face Caps Sides Geometry Bounds");
}

TEST(ExtrudedObject, FollowsItsReferences)
{
    ExtrudedScene scene;
    ObjectX& object = *scene.object;
    const double half = 30.03; // with the least offset of a face
    EXPECT_NEAR(boundsOf(object).xmax, half, 0.001);
    EXPECT_NEAR(boundsOf(object).zmax, 10, 0.001);
    EXPECT_EQ(object.geometry(FlatQuality)->vertices[0].z, 0);

    // A profile that is replaced under its name, and one that comes later
    delete scene.findProfile("frame");
    EXPECT_EQ(object.geometry(PreviewQuality), nullptr);
    makeProfile(&scene, "frame", outlineOf({square(20)}));
    EXPECT_NEAR(boundsOf(object).xmax, 20.03, 0.001);

    // The style, too; until then the default one serves.
    object.setStyle("thick");
    EXPECT_NEAR(boundsOf(object).zmax, 10, 0.001);
    auto* thick = new ObjectXStyle(&scene, "thick");
    thick->setDepth(100);
    thick->setPerimProfile("bevel");
    EXPECT_NEAR(boundsOf(object).zmax, 50, 0.001);
    EXPECT_NEAR(boundsOf(object).xmax, 30.03, 0.001); // the bevel stands out by a tenth of the depth
    delete thick;
    EXPECT_NEAR(boundsOf(object).zmax, 10, 0.001);

    // A member of another class is no outline.
    object.setProfile("defaultMtl");
    EXPECT_EQ(object.geometry(PreviewQuality), nullptr);
    object.setProfile("frame");
    object.extrusionKind = ObjectX::Noodle;
    EXPECT_EQ(object.geometry(PreviewQuality)->polygonCount(), 0);
}

TEST(ExtrudedObject, PivotLiesInTheMiddle)
{
    ExtrudedScene scene;
    InputProfile2 aside = outlineOf({square(10)});
    aside.translate(100, 50);
    makeProfile(&scene, "aside", aside);
    ObjectX& object = *scene.object;
    object.setProfile("aside");
    object.transform().setRotation({0, 0, 90});
    const Matrix4 place = object.worldMatrix();
    boundsOf(object);
    EXPECT_NEAR(object.transform().origin().x, 100, 0.001);
    EXPECT_NEAR(object.transform().origin().y, 50, 0.001);
    for (int i = 0; i < 3; i++)
        EXPECT_NEAR(length(object.worldMatrix().axis(i) - place.axis(i)), 0, 1e-9);
    EXPECT_NEAR(length(Vec3(100, 50, 0) * object.worldMatrix() - Vec3(100, 50, 0) * place), 0, 1e-9);
}

TEST(ExtrudedObject, MaterialsFollowTheIntervals)
{
    ExtrudedScene scene;
    for (const char* name : {"gold", "steel"})
        new MaterialX(&scene, name);
    ObjectXStyle& style = *scene.style;
    style.setPartEnabled(false, FrontPart | BackPart);
    style.setMaterial(1, "gold", true);
    style.setMaterial(2, "steel", true);
    style.setMaterial(6, "steel", true); // no such slot
    Array<MaterialInterval> bands;
    bands.append({0, 0.5, 1});
    bands.append({0.5, 1, 2});
    style.setPerimIntervals(-1, bands);
    const PackedObjDB* mesh = scene.object->geometry(PreviewQuality);
    std::map<std::string, std::pair<double, int>> seen; // height and number of the polygons
    for (int i = 0; i < mesh->polygonCount(); i++) {
        auto& [z, count] = seen[scene.object->materialForElement(i, true, PreviewQuality)->name()];
        z += mesh->vertices[mesh->indices[mesh->polygons[i].firstIndex]].z;
        count++;
    }
    ASSERT_EQ(seen.size(), 2u);
    EXPECT_EQ(seen["gold"].second, 8); // around the outline and around the hole
    EXPECT_EQ(seen["steel"].second, 8);
    EXPECT_GT(seen["gold"].first, seen["steel"].first);
    EXPECT_TRUE(scene.object->needsBackFaces(false)); // open

    // A hole's own bands
    Array<MaterialInterval> whole;
    whole.append({0, 1, 2});
    for (bool tracked : {true, false}) {
        style.setTrackProperties(tracked);
        style.setHoleIntervals(-1, whole);
        mesh = scene.object->geometry(PreviewQuality);
        int steel = 0;
        for (const PackedPolygon& polygon : mesh->polygons)
            steel += polygon.group == 2;
        EXPECT_EQ(steel, tracked ? 8 : 4 + 4);
        EXPECT_EQ(mesh->polygonCount(), tracked ? 16 : 8 + 4);
    }
}

// A small outline that fills the picture is as round as a large one.
TEST(ExtrudedObject, SmallOutlinesAreRound)
{
    ExtrudedScene scene;
    const double k = 0.5523; // handles of a quarter circle
    int corners[2];
    for (int small : {0, 1}) {
        const double r = small ? 5 : 30;
        CompositeCurve2 circle;
        for (const Vec2& p : {Vec2{1, 0}, {0, 1}, {-1, 0}, {0, -1}}) {
            const Vec2 next = {-p.y, p.x};
            Curve2& quarter = circle.curves[circle.curves.addOne()];
            quarter.type = Curve2::Bezier;
            for (const Vec2& q : {p, p + next * k, next + p * k, next})
                quarter.appendPoint(r * q.x, r * q.y);
            quarter.updateLength();
        }
        circle.detectJoins();
        makeProfile(&scene, small ? "small" : "large", outlineOf({circle}));
        scene.object->setProfile(small ? "small" : "large");
        corners[small] = scene.object->geometry(FlatQuality)->vertexCount();
    }
    EXPECT_GT(corners[0], 8);
    EXPECT_NEAR(corners[1], corners[0], 2);
}

TEST(ExtrudedObject, TilesHaveALeastSize)
{
    ExtrudedScene scene;
    ObjectX& object = *scene.object;
    object.setMeshingOn(true);
    int polygons = 0;
    for (double size : {1.0, 0.001}) {
        object.setDraftTileResolution(size, size);
        object.setDraftEdgeMeshing(size);
        const int count = object.geometry(PreviewQuality)->polygonCount();
        EXPECT_EQ(count, polygons ? polygons : count);
        polygons = count;
    }
    double width, height, edge;
    object.draftMeshing(width, height, edge);
    EXPECT_EQ(width, 0.001); // stored as it was given
}

TEST(ExtrudedObject, LettersAreAsWideAsTheirPlace)
{
    ExtrudedScene scene;
    auto* block = new TextBlock(&scene, "text");
    TextAttr attr;
    block->insertChar(0, 'O', attr);
    block->chars[0].width = 70;
    block->chars[0].baseY = 5;
    block->chars[0].baseShift = 2;
    auto* letter = new ProfileT(&scene, "letter", block, 0);
    letter->setOutline(outlineOf({square(20)}));
    ObjectX& object = *scene.object;
    object.setProfile("letter");
    EXPECT_TRUE(isTextCharacterObject(&object));
    EXPECT_FALSE(isTextCharacterObject(block));
    EXPECT_EQ(object.transform().origin(), Vec3());
    const Box3 box = object.previewBounds();
    EXPECT_EQ(box.xmin, 0);
    EXPECT_EQ(box.xmax, 70);
    EXPECT_NEAR(box.ymin, -20.03, 0.001);

    Box3 around;
    Vec3 centre;
    object.previewBoundsAround(around, centre, false);
    EXPECT_NEAR(around.xmin, -20.03, 0.001);
    EXPECT_NEAR(around.xmax, 49.97, 0.001);
    EXPECT_NEAR(around.ymin, -25.03, 0.001);
    EXPECT_NEAR(around.ymax, 17.03, 0.001);
    EXPECT_NEAR(centre.y, 22.03, 0.001);
    object.previewBoundsAround(around, centre, true);
    EXPECT_NEAR(around.xmax, 20.03, 0.001);
}

// ---- Sequences

TEST(ProfileSequence, ShowsOneProfileByTheFrame)
{
    ExtrudedScene scene;
    auto* sequence = new ProfileM(&scene, "sequence");
    for (int i = 0; i < 3; i++) {
        char name[] = "layer0";
        name[5] += char(i);
        sequence->appendSubProfile(makeProfile(&scene, name, outlineOf({square(10 + i)})));
    }
    sequence->setChangeCounter(2);
    setProfileSequenceFrameCount(30);
    auto shown = [&] {
        std::string text;
        for (int frame = 0; frame < 14; frame++) {
            setProfileSequenceFrame(frame);
            text += sequence->currentIndex() < 0 ? "-" : std::to_string(sequence->currentIndex());
        }
        return text;
    };
    const struct {
        int option;
        const char *frames, *startingAt3;
    } cases[] = {
        {ProfileM::PlayOnce, "001122--------", "000001122-----"},
        {ProfileM::PlayThenHold, "00112222222222", "00000112222222"},
        {ProfileM::Loop, "00112200112200", "00000112200112"},
        {ProfileM::PingPong, "00112211001122", "00000112211001"},
        {ProfileM::ReversePlayOnce, "221100--------", "222221100-----"},
        {ProfileM::ReversePlayThenHold, "22110000000000", "22222110000000"},
        {ProfileM::ReverseLoop, "22110022110022", "22222110022110"},
    };
    for (const auto& [option, frames, startingAt3] : cases) {
        sequence->cycleOption = option;
        sequence->setStartFrame(0);
        EXPECT_EQ(shown(), frames) << option;
        sequence->setStartFrame(3);
        EXPECT_EQ(shown(), startingAt3) << option;
    }
    sequence->cycleOption = ProfileM::Loop;
    sequence->showBeforeStart = 0;
    EXPECT_EQ(shown().substr(0, 3), "---");
    EXPECT_EQ(sequence->setStartFrame(30), -1);

    // At random, each round shows every profile once; the same seed gives the same order.
    sequence->cycleOption = ProfileM::Randomize;
    sequence->setStartFrame(0);
    for (int seed : {7, -1}) {
        sequence->setRandomSeed(seed);
        const std::string order = shown();
        for (int round = 0; round < 12; round += 6) {
            EXPECT_EQ(order[round], order[round + 1]);
            EXPECT_EQ(order[round] + order[round + 2] + order[round + 4], '0' + '1' + '2');
        }
        sequence->setRandomSeed(8);
        shown();
        sequence->setRandomSeed(seed);
        EXPECT_EQ(shown(), order);
    }

    // The object follows the frame, and another one on the same sequence does, too.
    sequence->cycleOption = ProfileM::Loop;
    scene.object->setProfile("sequence");
    ObjectX other(&scene, "other", *scene.object);
    for (int frame : {0, 2, 4, 6}) {
        setProfileSequenceFrame(frame);
        for (ObjectX* object : {scene.object, &other})
            EXPECT_NEAR(boundsOf(*object).xmax, 10.03 + frame / 2 % 3, 0.001);
    }
    Computations computations(other);
    setProfileSequenceFrame(7);
    EXPECT_EQ(computations.take(), "");
    setProfileSequenceFrame(8);
    EXPECT_EQ(computations.take(), "Face Caps Sides Geometry Bounds");
    scene.findProfile("layer1")->touch();
    EXPECT_EQ(computations.take(), "Face Caps Sides Geometry Bounds");
    scene.findProfile("layer0")->touch(); // not shown
    EXPECT_EQ(computations.take(), "");
    scene.findProfile("layer1")->inputOutline()->translate(90, 0);
    scene.findProfile("layer1")->touch();
    for (int frame : {0, 2, 4}) { // all turn about one point
        setProfileSequenceFrame(frame);
        other.geometry(PreviewQuality);
        EXPECT_NEAR(other.transform().origin().x, (90 + 11 - 12) / 2.0, 0.001) << frame;
    }
    setProfileSequenceFrame(8);
    delete scene.findProfile("layer1");
    EXPECT_EQ(other.geometry(PreviewQuality), nullptr);
    setProfileSequenceFrame(0);
    EXPECT_NE(other.geometry(PreviewQuality), nullptr);
}

TEST(ProfileSequence, DegenerateOnesEnd)
{
    ExtrudedScene scene;
    auto* sequence = new ProfileM(&scene, "sequence");
    scene.object->setProfile("sequence");
    setProfileSequenceFrameCount(2000000);
    for (int profiles = 0; profiles < 2; profiles++) {
        for (int option = 0; option <= ProfileM::ReverseLoop; option++)
            for (int hold : {-5, 0, 1})
                for (int frame : {0, 1, 1999999}) {
                    sequence->cycleOption = option;
                    sequence->setChangeCounter(hold);
                    setProfileSequenceFrame(frame);
                    EXPECT_LT(sequence->currentIndex(), profiles);
                }
        sequence->appendSubProfileByName("sequence"); // itself
        sequence->cycleOption = ProfileM::Loop;
        EXPECT_EQ(sequence->currentSubProfile(), nullptr);
        EXPECT_EQ(scene.object->geometry(PreviewQuality), nullptr);
    }
    for (int mode = 0; mode <= 5; mode++)
        delete new ProfileM(&scene, *sequence, CopyMode(mode));
    setProfileSequenceFrameCount(30);
}
