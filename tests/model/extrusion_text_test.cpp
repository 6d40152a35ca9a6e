// Profiles, styles and extruded objects as text, and their copies.
#include "extruded_scene.h"
#include "modeling/app_links.h"
#include "modeling/profile_sequence.h"
#include "scene/image_file.h"
#include "scene/image_map.h"

#include <gtest/gtest.h>

TEST(ExtrusionText, ComesBackEqual)
{
    for (int flags = 0; flags < 8; flags++) {
        ExtrudedScene scene;
        new MaterialX(&scene, "gold");
        ObjectXStyle& style = *scene.style;
        style.setTrackProfile(flags & 1);
        style.setTrackProperties(flags & 2);
        style.setTrackXScale(flags & 4);
        style.setHoleProfile("bevel");
        style.setPerimXScale(2);
        style.setHoleXScale(3);
        style.setDepth(15);
        style.setPartEnabled(false, BackPart);
        style.setFrontMaterialIndex(3);
        style.setMaterial(3, "gold", true);
        style.setMitreMethod(ObjectXStyle::ComplexMitre);
        style.perimMaterialIntervals(0)->split(0.25);
        style.holeMaterialIntervals(0)->split(0.5);
        style.holeMaterialIntervals(0)->intervals[1].material = 2;
        ObjectX& object = *scene.object;
        object.setMeshingOn(true);
        object.setBestTileResolution(3, 4);
        object.setDraftEdgeMeshing(5);
        object.setProfile("sequence");

        auto* sequence = new ProfileM(&scene, "sequence");
        sequence->appendSubProfile(scene.findProfile("frame"));
        sequence->cycleOption = ProfileM::PingPong;
        sequence->setStartFrame(4);
        auto* drawing = static_cast<ProfileI*>(scene.findProfile("frame"));
        drawing->setFileName("C:\\logos\\ring.ai");
        drawing->setLayerName("Layer 1");
        auto* block = new TextBlock(&scene, "text");
        TextAttr attr;
        attr.size = 50;
        attr.alignment = AlignRight;
        block->insertChar(0, 'a', attr);
        block->insertChar(1, 13, TextAttr());
        block->appendLine(0);
        block->appendLine(2); // behind the last return
        auto* letter = new ProfileT(&scene, "letter", block, 1);
        letter->setOutline(outlineOf({square(3), polyline({{0, 0}, {1, 0}, {1, 1}})}));

        const std::string text = sceneText(scene);
        SceneX copy;
        EXPECT_EQ(readScene(copy, text), "");
        EXPECT_EQ(sceneText(copy), text) << flags;
        EXPECT_EQ(textOf(*copy.findProfile("letter")), textOf(*letter));
        EXPECT_EQ(static_cast<ProfileT*>(copy.findProfile("letter"))->textBlock(), copy.findTextBlock("text"));
        auto* mesh = copy.findObject("object")->geometry(PreviewQuality); // its profile came later
        ASSERT_NE(mesh, nullptr);
        EXPECT_EQ(mesh->polygonCount(), object.geometry(PreviewQuality)->polygonCount());
    }
    setProfileSequenceFrameCount(30);
}

TEST(ExtrusionText, LibraryProfilesLoadTheirOutline)
{
    static SceneX library;
    static Profile* entry = makeProfile(&library, "Halo", outlineOf({polyline({{0, 0}, {50, 50}, {0, 100}})}));
    appLinks.libraryProfile = [](int i) { return i == 8 ? entry : nullptr; };
    const struct {
        const char *name, *takes;
    } cases[] = {{"Halo.1", "Halo"}, {"Halo.2", "Halo.2"}, {"Halo.12", "Halo.12"}, {".1", ".1"}};
    SceneX scene;
    for (const auto& [name, takes] : cases) {
        auto* profile = new ProfileL(&scene, "new");
        EXPECT_EQ(readInto(*profile, std::string("name \"") + name + "\"\nlibIdx 8\nload\nend ProfileL"), "");
        EXPECT_STREQ(profile->name(), takes);
        EXPECT_NEAR(profile->bounds().xmax, 50, 1e-9);
    }
    ProfileL beyond(&scene, "beyond");
    EXPECT_NE(readInto(beyond, "libIdx 107\nload\nend ProfileL"), "");
    EXPECT_GT(beyond.bounds().xmin, beyond.bounds().xmax);
    ProfileI drawing(&scene, "drawing");
    readInto(drawing, "filename \"Logo.ai,-1,364611\"\nend ProfileI");
    EXPECT_STREQ(drawing.fileName(), "Logo.ai");
    appLinks.libraryProfile = nullptr;
}

// Wrong classes, numbers and names from a file must neither crash nor hang.
TEST(ExtrusionText, SurvivesBrokenScenes)
{
    const char* const texts[] = {
        R"(begin ObjectXStyle name "s" perim "camera" material 0 "camera" material -7 "x" material 99 "x"
           frontMtlidx -2000000000 end ObjectXStyle)",
        R"(begin ObjectXStyle name "s" perim "f" begin perimProperties mtlInterval 2000000000 0 1 -1
           mtlInterval 0 0.5 0.5 1 mtlInterval 0 -0.1 0.5 1 mtlInterval 0 0.2 1.2 1 mtlInterval 0 0 0.4 7
           end perimProperties end ObjectXStyle)",
        R"(begin ObjectXStyle name "s" depth 1e30 perimXScale nan frontFaceOffset -1e30 spikeAngle 1e30 perim "f"
           end ObjectXStyle)",
        R"(begin ProfileM name "f" profileName "f" profileName "s" changeCounter -3 startFrame 2147483647
           totalFrames -9 randomSeed 2147483647 cycleOption RANDOMIZE end ProfileM)",
        R"(begin ProfileT name "f" textBlock "camera" charIndex -5 p 0 1 1 c 0 0 4 ip 2000000000 cc 1 2000000000
           c 1 2 2000000000 p -1 0 0 p 7 0 0 p 0 0 0 p 1 5 0 c 9999999 17 3 p 0 1 1 end ProfileT)",
        R"(begin TextBlock name "t" LineCharStart 2000000000 LineCharStart -1
           begin TextChar AttrIndex 2000000000 end TextChar
           begin TextAttr Alignment 77 Size 1e30 end TextAttr end TextBlock)",
        R"(begin TextBlock name "t" begin TextChar AttrIndex -1 end TextChar begin CameraX end TextBlock)",
        R"(begin ObjectX name "extra" face "extra" style "extra" meshingOn 1 draftTileResolution 0 1e-30
           draftEdgeMeshing 1e-30 smoothnessPreview 1e30 end ObjectX)",
    };
    for (const char* text : texts) {
        ExtrudedScene scene;
        new Group(&scene, "camera");
        scene.object->setStyle("s");
        scene.object->setProfile("f");
        readScene(scene, std::string("begin ProfileI name \"f\" end ProfileI ") + text);
        for (int i = 0; i < scene.objectCount(); i++) {
            scene.objectAt(i)->geometry(PreviewQuality);
            static_cast<ObjectX*>(scene.objectAt(i))->setProfile("frame");
            for (int quality : {PreviewQuality, FinalQuality, FlatQuality})
                scene.objectAt(i)->localBounds(quality);
        }
        if (TextBlock* block = scene.findTextBlock("t")) {
            EXPECT_EQ(block->lines.count(), 0);
            EXPECT_EQ(block->attrAt(0)->alignment, AlignLeft);
        }
        sceneText(scene);
    }
    setProfileSequenceFrameCount(30);
}

// ---- Copies

// After a copy and a purge, in both scenes every object must still have its shape and its materials.
TEST(ExtrusionCopies, KeepTheirReferences)
{
    for (int mode = 0; mode <= 5; mode++)
        for (const char* target : {"same", "empty", "equal", "other classes"})
            for (const char* kind : {"drawing", "letter", "sequence"}) {
                const std::string where = std::to_string(mode) + " " + target + " " + kind;
                auto prepare = [&](ExtrudedScene& scene, double size) {
                    new MaterialX(&scene, "gold");
                    auto* own = new ObjectXStyle(&scene, "own");
                    own->setPerimProfile("bevel");
                    own->setMaterial(0, "gold", true);
                    own->setMaterial(1, "gold", true);
                    scene.object->setStyle("own");
                    auto* block = new TextBlock(&scene, "text");
                    block->insertChar(0, 'x', TextAttr());
                    (new ProfileT(&scene, "letter", block, 0))->setOutline(outlineOf({square(size)}));
                    makeProfile(&scene, "drawing", outlineOf({square(size)}));
                    (new ProfileM(&scene, "sequence"))->appendSubProfile(scene.findProfile("drawing"));
                    scene.object->setProfile(kind);
                };
                ExtrudedScene source, equal;
                SceneX other;
                prepare(source, 20);
                prepare(equal, 15);
                new MaterialX(&other, "defaultMtl");
                new ObjectXStyle(&other, "defaultObjXStyle");
                if (!std::strcmp(target, "other classes"))
                    for (const char* name : {"object", "gold", "own", "text", "letter", "drawing", "sequence", "bevel"})
                        (new Group(&other, name))->keep = 1;
                const bool isSame = !std::strcmp(target, "same"), isEqual = !std::strcmp(target, "equal");
                const bool isLetter = !std::strcmp(kind, "letter"), isSequence = !std::strcmp(kind, "sequence");
                SceneX& scene = isSame ? source : isEqual ? equal : other;

                auto* copy = new ObjectX(&scene, *source.object, CopyMode(mode));
                auto expectSound = [&](ObjectX& object, double size) {
                    EXPECT_NEAR(object.geometryBounds(PreviewQuality).xmax, size + 2.03, 0.001) << where;
                    ASSERT_NE(object.material(0, true), nullptr) << where;
                    EXPECT_EQ(std::string(object.material(0, true)->name()).substr(0, 4), "gold") << where;
                    EXPECT_EQ(object.material(0, true), object.material(1, true)) << where;
                };
                source.deleteUnusedMembers(1);
                scene.deleteUnusedMembers(1);
                expectSound(*source.object, 20);
                // A profile of the same name is used as it stands by mode 1 and 4, but each letter has its own.
                const bool reuses = isEqual && !isLetter && (mode == 1 || mode == 4 || (mode == 3 && isSequence));
                expectSound(*copy, reuses ? 15 : 20);
                // Only mode 0 changes what is there.
                if (isEqual)
                    expectSound(*equal.object, mode == 0 && !isLetter ? 20 : 15);
                if (isSame && isLetter && mode != 5) {
                    EXPECT_EQ(source.findTextBlock("text")->charCount(), 2) << where;
                    EXPECT_EQ(static_cast<ProfileT*>(copy->profile())->charIndex(), 1) << where;
                }
            }
}

TEST(ExtrusionCopies, OverwriteObjectsInPlace)
{
    for (bool shared : {false, true}) {
        ExtrudedScene source, target;
        makeProfile(&source, "new", outlineOf({square(40)}));
        source.findProfile("frame")->copyFrom(*source.findProfile("new"));
        source.style->setDepth(50);
        if (shared)
            target.object->assignFromShared(*source.object);
        else
            target.object->assignFrom(*source.object);
        const Box3 box = target.object->geometryBounds(PreviewQuality);
        EXPECT_NEAR(box.xmax, shared ? 30.03 : 40.03, 0.001);
        EXPECT_NEAR(box.zmax, shared ? 10 : 25, 0.001);
        EXPECT_EQ(target.profileCount(), 3);
        EXPECT_EQ(target.objectStyleCount(), 1);
    }
}

TEST(ExtrusionStyle, TellsOfItsMaterials)
{
    ExtrudedScene scene;
    ObjectXStyle& style = *scene.style;
    auto* wood = new MaterialX(&scene, "wood");
    auto* map = new ImageMap(&scene, "grain");
    map->setImagePath("/no/such/wood.jpg");
    wood->setColorMap("grain");
    wood->flags |= MaterialX::ColorMapFlag;
    map->getImageFile()->missing = 1;
    Array<ImageFile*> files;
    EXPECT_FALSE(style.hasMissingImage());
    style.setMaterial(4, "wood", false);
    EXPECT_TRUE(style.hasMissingImage());
    style.collectMissingImageFiles(files);
    ASSERT_EQ(files.count(), 1);
    EXPECT_EQ(files[0], map->getImageFile());

    // A scene that has a map of that name
    SceneX other;
    EXPECT_TRUE(style.referencesFit(&other));
    new ImageMap(&other, "grain");
    EXPECT_FALSE(style.referencesFit(&other));
    style.uniquifyReferences(&other);
    EXPECT_TRUE(style.referencesFit(&other));
    EXPECT_EQ(wood->getColorMap(), map);
}

TEST(ExtrusionStyle, HolesFollowWhatIsTracked)
{
    ExtrudedScene scene;
    ObjectXStyle& style = *scene.style;
    style.setHoleProfile("bevel");
    style.setHoleXScale(5);
    EXPECT_EQ(style.holeProfile(), style.perimProfile());
    EXPECT_EQ(style.holeXScale(), 1);
    style.perimMaterialIntervals(0)->split(0.5);

    style.setTrackProfile(false);
    EXPECT_EQ(style.holeProfile(), style.perimProfile()); // until it gets its own
    EXPECT_FALSE(style.trackProperties());
    EXPECT_EQ(style.holeMaterialIntervals(0)->intervals.count(), 2);
    style.setHoleProfile("bevel");
    style.setTrackProfile(false); // again: nothing is lost
    EXPECT_EQ(style.holeProfile(), scene.findProfile("bevel"));

    // Styles count as the same when materials differ in a number.
    new MaterialX(&scene, "gold");
    new MaterialX(&scene, "gold.1");
    ObjectXStyle other(&scene, "other", style);
    style.setMaterial(0, "gold", true);
    EXPECT_FALSE(style.sameSettings(other));
    other.setMaterial(0, "gold.1", true);
    other.setPullBackDistance(9);
    EXPECT_TRUE(style.sameSettings(other));
    other.setDepth(9);
    EXPECT_FALSE(style.sameSettings(other));
}

// ---- Material intervals

TEST(MaterialIntervals, KeepTheirShape)
{
    using List = std::vector<std::array<double, 3>>;
    auto make = [](const List& list) {
        CurveIntervals curve;
        for (const auto& [start, end, material] : list)
            curve.intervals.append({start, end, int(material)});
        return curve;
    };
    auto expect = [](const CurveIntervals& curve, const List& list) {
        List got;
        for (const MaterialInterval& i : curve.intervals)
            got.push_back({i.start, i.end, double(i.material)});
        EXPECT_EQ(got, list);
    };
    const List two = {{0, 0.5, 1}, {0.5, 1, 2}}, three = {{0, 0.3, 1}, {0.3, 0.6, 2}, {0.6, 1, 3}};

    CurveIntervals curve = make({{0, 1, 4}});
    EXPECT_EQ(curve.split(0.5), 0);
    EXPECT_EQ(curve.split(0.5), -1);
    expect(curve, {{0, 0.5, 4}, {0.5, 1, 4}});
    EXPECT_EQ(curve.boundaryAt(0.5), 0);
    EXPECT_EQ(curve.boundaryAt(1), -1);

    curve = make(two);
    EXPECT_EQ(curve.merge(0, -1), -1);
    EXPECT_EQ(curve.merge(0, 0), 0);
    expect(curve, {{0, 1, 2}});

    const struct {
        double x;
        List result;
    } moves[] = {
        {0.4, {{0, 0.4, 1}, {0.4, 0.6, 2}, {0.6, 1, 3}}},
        {0.8, {{0, 0.6, 2}, {0.6, 0.8, 3}, {0.8, 1, 3}}},
    };
    for (const auto& [x, result] : moves) {
        curve = make(three);
        curve.moveBoundary(0, x, -1);
        expect(curve, result);
    }

    const struct {
        int boundary;
        double x;
        bool fits;
        double ends;
    } places[] = {
        {0, 0.001, false, 0.5}, {0, 0.2, true, 0.2},       {0, 0.999, false, 0.5}, {1, 0.2, false, 0.2},
        {-1, 0.5, false, 0.5},  {-1, 0.502, false, 0.502}, {-1, 0.6, true, 0.6},   {-1, 0, false, 0},
    };
    curve = make(two);
    for (const auto& [boundary, x, fits, ends] : places) {
        double place = x;
        EXPECT_EQ(curve.checkBoundaryMove(boundary, place), fits) << x;
        EXPECT_EQ(place, ends);
    }

    ProfileProperty read;
    EXPECT_EQ(readInto(read, "mtlInterval 0 0 0.3 1 mtlInterval 0 0.3 0.6 2 mtlInterval 0 0.6 1 3 "
                             "mtlInterval 4 0 1 9 end x"),
              "");
    ASSERT_EQ(read.curves.count(), 2);
    expect(read.curves[0], three);
    expect(*read.curveIntervals(4), {{0, 1, 9}});
}
