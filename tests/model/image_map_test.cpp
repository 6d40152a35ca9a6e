// Image maps, and the files that they share.
#include "images/movie_service.h"
#include "member_text.h"
#include "platform/own.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "ui/picture.h"

#include <fstream>
#include <gtest/gtest.h>

TEST(ImageMap, TimeInItsMovie)
{
    SceneX scene;
    ImageMap map(&scene, "map");
    const struct {
        double start;
        int first, last, loop;
        double sceneTime, shown;
    } cases[] = {
        {2, 1, 0, 1, 25, 3}, {2, 1, 0, 1, 12, 0}, {2, 1, 0, 0, 13, -1},    {2, 1, 1, 0, 13, 10},
        {2, 1, 0, 0, 1, 0},  {2, 0, 0, 0, 1, -1}, {2, 0, 0, 0, 1.9995, 0}, {2, 0, 0, 0, ImageMap::MiddleFrame, 5},
    };
    for (const auto& c : cases) {
        map.startTime = c.start;
        map.holdFirstFrame = c.first;
        map.holdLastFrame = c.last;
        map.loop = c.loop;
        EXPECT_NEAR(map.movieTime(c.sceneTime, 10), c.shown, 1e-9) << "at " << c.sceneTime;
    }
    map.loop = 1;
    EXPECT_LE(map.movieTime(1e30, 10), 10);
    EXPECT_EQ(map.movieTime(7, 0), 0); // a still picture
    EXPECT_EQ(map.movieTime(7), 7);    // nothing loaded yet
}

TEST(ImageMap, SharesFilesOfStillPictures)
{
    SceneX scene;
    ImageMap a(&scene, "a"), b(&scene, "b"), c(&scene, "c"), d(&scene, "d");
    a.setImagePath("C:\\wood.jpg");
    b.setImagePath("C:\\wood.jpg");
    c.setImagePath("C:\\flag.mov");
    d.setImagePath("C:\\flag.mov");
    EXPECT_EQ(a.getImageFile(), b.getImageFile());
    EXPECT_NE(c.getImageFile(), d.getImageFile());
    EXPECT_STREQ(a.getImageFile()->name(), "ImageFile.1");
    EXPECT_STREQ(d.getImageFile()->name(), "ImageFile.3");
    ImageFile* file = d.getImageFile();
    d.setImagePath("C:\\flag.mov");
    EXPECT_EQ(d.getImageFile(), file);
    EXPECT_EQ(scene.imageFileCount(), 3);
}

// What becomes of a material's map and its file in a scene that has members of the same names
TEST(ImageMap, CopiesByMode)
{
    enum { Constructor, Assign, CopyInto };
    const struct {
        int how, mode;
        const char* targetPath;
        const char *map, *file, *path;
        int files;
    } cases[] = {
        {Constructor, 0, nullptr, "map", "file", "new.jpg", 1},
        {Constructor, 0, "new.jpg", "map", "file", "new.jpg", 1},
        {Constructor, 0, "old.jpg", "map.1", "ImageFile.1", "new.jpg", 2},
        {Constructor, 1, "new.jpg", "map", "file", "new.jpg", 1},
        {Constructor, 1, "old.jpg", "map.1", "ImageFile.1", "new.jpg", 2},
        {Constructor, 2, "new.jpg", "map.1", "ImageFile.1", "new.jpg", 2},
        {Assign, 0, nullptr, "map", "file", "new.jpg", 1},
        {Assign, 0, "old.jpg", "map", "file", "new.jpg", 1},
        {CopyInto, 0, nullptr, "map", "file", "new.jpg", 1},
        {CopyInto, 0, "old.jpg", "map", "file", "old.jpg", 1},
    };
    SceneX source;
    (new ImageFile(&source, "file"))->setPath("new.jpg");
    auto* map = new ImageMap(&source, "map");
    map->setImageFileName("file");
    map->loop = 0;
    auto* material = new MaterialX(&source, "material");
    material->setColorMap("map");
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        SceneX target;
        if (c.targetPath) {
            (new ImageFile(&target, "file"))->setPath(c.targetPath);
            (new ImageMap(&target, "map"))->setImageFileName("file");
        }
        auto* copy = c.how == Constructor ? new MaterialX(&target, *material, CopyMode(c.mode))
                                          : new MaterialX(&target, "material");
        if (c.how == Assign)
            copy->assign(*material);
        if (c.how == CopyInto)
            copy->copyInto(*material);
        ASSERT_TRUE(copy->getColorMap());
        EXPECT_EQ(copy->getColorMap()->scene(), &target);
        EXPECT_STREQ(copy->getColorMap()->name(), c.map);
        EXPECT_STREQ(copy->getColorMap()->getImageFile()->name(), c.file);
        EXPECT_STREQ(copy->getColorMap()->getImagePath()->text(), c.path);
        EXPECT_EQ(target.imageFileCount(), c.files);
    }

    SceneX snapshot; // mode 5 shares the maps of the live scene
    auto* shared = new MaterialX(&snapshot, *material, CopyShared);
    EXPECT_EQ(shared->getColorMap(), map);
    EXPECT_EQ(snapshot.imageMapCount(), 0);

    SceneX other; // names that clash, and free ones
    new ImageFile(&other, "file");
    EXPECT_FALSE(material->referencesFit(&other));
    material->uniquifyReferences(&other);
    EXPECT_TRUE(material->referencesFit(&other));
    EXPECT_EQ(material->getColorMap(), map);
    EXPECT_STREQ(map->getImagePath()->text(), "new.jpg");
}

// Maps of one name and picture become one where nobody can see it, and only there.
TEST(ImageMap, StaysWhatItIsInCopiesOfItsMaterial)
{
    const auto wear = [](MaterialX& material, MaterialX::Map place, const char* path) {
        auto* map = new ImageMap(material.scene(), "ImageMap.1");
        map->setImagePath(path);
        material.setMap(place, map->name());
        return map;
    };
    SceneX scene;
    new ImageMap(&scene, "ImageMap.1"); // of something else
    scene.findImageMap("ImageMap.1")->setImagePath("other.jpg");
    for (const bool isOne : {true, false}) {
        SceneX source;
        auto* glass = new MaterialX(&source, "glass");
        ImageMap* color = wear(*glass, MaterialX::ColorMap, "leaf.png");
        if (isOne)
            glass->setTransparencyMap(color->name());
        else
            wear(*glass, MaterialX::TransparencyMap, "leaf.png");
        for (const CopyMode mode : {CopyForLibrary, CopyWithinScene, CopyForMerge}) {
            const MaterialX copy(&scene, *glass, mode);
            EXPECT_EQ(copy.getTransparencyMap() == copy.getColorMap(), isOne) << mode;
            EXPECT_STREQ(copy.getTransparencyMap()->getImagePath()->text(), "leaf.png");
        }
    }

    // Movies that start at other times, in other scenes and in one
    SceneX first, second;
    auto *early = new MaterialX(&first, "early"), *late = new MaterialX(&second, "late");
    wear(*early, MaterialX::ColorMap, "flag.mov")->startTime = 1;
    wear(*late, MaterialX::ColorMap, "flag.mov")->startTime = 2;
    const MaterialX a(&scene, *early, CopyForLibrary), b(&scene, *late, CopyForLibrary), c(&scene, b, CopyShared);
    c.getColorMap()->startTime = 3;
    EXPECT_EQ(a.getColorMap()->startTime, 1);
    EXPECT_EQ(b.getColorMap()->startTime, 2);
    EXPECT_NE(c.getColorMap()->getImageFile(), b.getColorMap()->getImageFile());
}

TEST(ImageMap, ReadsOlderScenes)
{
    SceneX scene;
    ImageMap map(&scene, "map"), lost(&scene, "lost");
    EXPECT_EQ(readInto(map, "domain 0 0 0.5 0.5\ntranslate 1 2 3\nimage \"C:\\wood.jpg,-1,364611\"\nThumbnailSize 1 2\n"
                            "Thumbnail\n0a0b0c\n0d0e0f\nloop 0\nend ImageMap"),
              "");
    EXPECT_STREQ(map.getImagePath()->text(), "C:\\wood.jpg");
    ASSERT_TRUE(map.getPicture());
    EXPECT_EQ(map.getPicture()->height(), 2);
    EXPECT_EQ(map.loop, 0);
    EXPECT_NE(readInto(map, "ThumbnailSize 100000 100000"), "");
    EXPECT_EQ(readInto(lost, "imageFile nowhere\nend ImageMap"), "");
    new ImageFile(&scene, "nowhere");
    EXPECT_EQ(lost.getImageFile(), nullptr);
    EXPECT_NE(textOf(map).find("domain 0.000000 0.000000 0.500000 0.500000"), std::string::npos); // saving keeps it
}

// No module lies beside this test.
TEST(ImageMap, TellsOnceThatMoviesCannotBeRead)
{
    static std::string told;
    setMovieAlert([](const char* reason) { told += reason; });
    SceneX scene;
    ImageMap map(&scene, "map");
    map.setImagePath("wood.jpg");
    EXPECT_EQ(told, "");
    map.setImagePath("flag.mov");
    EXPECT_EQ(told.rfind("Movies and Photoshop pictures cannot be read on this system.\r\r", 0), 0u);
    const std::string first = told;
    map.setImagePath("logo.psd");
    EXPECT_EQ(told, first);
    setMovieAlert(nullptr);
}

TEST(ImageFile, KeepsOddPaths)
{
    const struct {
        const char *path, *comesBack;
    } cases[] = {{"C:\\sky,1920,1080.jpg", "C:\\sky,1920,1080.jpg"},
                 {"a \"b\".jpg", "a \"b\".jpg"},
                 {"folder\\", "folder"},
                 {"two\nlines.jpg", "two lines.jpg"}};
    for (const auto& [path, comesBack] : cases) {
        SceneX scene;
        ImageFile file(&scene, "file"), copy(&scene, "copy");
        file.setPath(path);
        EXPECT_EQ(readInto(copy, textOf(file) + "end ImageFile"), "");
        EXPECT_STREQ(copy.path(), comesBack);
    }
}

TEST(ImageFile, LooksForMissingFiles)
{
    const std::string folder = plat::fromLinux(testing::TempDir().c_str());
    const std::string there = folder + "\\image_map_test.tga", gone = folder + "\\gone.tga";
    const unsigned char picture[18 + 3] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 24, 0, 10, 20, 30};
    std::ofstream(testing::TempDir() + "image_map_test.tga", std::ios::binary)
        .write(reinterpret_cast<const char*>(picture), sizeof picture);

    SceneX scene;
    ImageFile file(&scene, "file");
    int asked = 0, answer = 1;
    const ImageLocator locate = [&](const char* name, FilePath& path, qvPicture*&) {
        EXPECT_STREQ(name, "gone.tga");
        asked++;
        if (!answer)
            path = there.c_str();
        return answer;
    };
    const auto check = [&](bool mayAsk) {
        bool missing = false;
        const int result = file.checkFile(locate, &missing, mayAsk);
        return std::pair(result, missing);
    };

    file.setPath("|ExtMap1");
    EXPECT_EQ(check(true), std::pair(0, false));
    file.setPath(gone.c_str());
    EXPECT_EQ(check(false), std::pair(0, true));
    EXPECT_TRUE(file.missing && file.isPlaceholderThumbnail());
    EXPECT_EQ(check(true), std::pair(0, true));
    EXPECT_EQ(asked, 0); // it was known to be missing

    file.missing = 0;
    answer = -3;
    EXPECT_EQ(check(true), std::pair(-3, true));
    EXPECT_TRUE(file.missing);
    file.missing = 0;
    answer = 0;
    EXPECT_EQ(check(true), std::pair(0, true));
    EXPECT_EQ(asked, 2);
    EXPECT_FALSE(file.missing || file.isPlaceholderThumbnail());
    EXPECT_STREQ(file.path().text(), there.c_str());
    ASSERT_TRUE(file.thumbnail());
    EXPECT_EQ(file.thumbnail()->width(), 37);

    constexpr int missingPicture = 1080;
    file.missing = 1; // it was gone, and is back
    file.setThumbnail(new qvPicture(missingPicture), false);
    ASSERT_TRUE(file.isPlaceholderThumbnail());
    EXPECT_EQ(check(true), std::pair(0, false));
    EXPECT_FALSE(file.missing || file.isPlaceholderThumbnail());

    SceneX other; // the text carries path and thumbnail along, as digits or as bytes
    ImageFile copy(&other, "copy"), bytes(&other, "bytes");
    EXPECT_EQ(readInto(copy, textOf(file)), "");
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 1);
    {
        MemCmdIO out(&file);
        out.setOutput(block, 0);
        file.write(out);
        out.finish();
        MemCmdIO in(&bytes);
        in.setInput(block, 0);
        in.readBlock(&bytes);
    }
    GlobalFree(block);
    for (ImageFile* read : {&copy, &bytes}) {
        EXPECT_TRUE(read->pathEquals(file));
        ASSERT_TRUE(read->thumbnail());
        EXPECT_EQ(read->thumbnail()->height(), 32);
        EXPECT_EQ(*read->thumbnail()->pixelAddress(5, 5), *file.thumbnail()->pixelAddress(5, 5));
    }
    std::remove((testing::TempDir() + "image_map_test.tga").c_str());
}
