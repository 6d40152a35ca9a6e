// Pictures that don't lie where the scene expects them
#include "application.h"
#include "document/scene_merge.h"
#include "play.h"
#include "scene/image_file.h"
#include "ui/picture.h"

#include <gtest/gtest.h>

#include <fstream>

class ImageSearch : public testing::Test
{
protected:
    TestApplication application;
    SceneX& scene = application.scene();

    // An uncompressed Targa file of one pixel
    void put(const std::string& name) const
    {
        std::filesystem::create_directories((application.folder / name).parent_path());
        std::ofstream(application.folder / name, std::ios::binary)
            << std::string("\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\30\0\377\0\0", 21);
    }
    ImageFile& expected(const char* name)
    {
        auto* file = new ImageFile(&scene, name);
        file->setPath(FilePath((std::string("C:\\old place\\") + name).c_str()));
        return *file;
    }
    void search(const std::string& script)
    {
        play([&] { EXPECT_TRUE(checkSceneImages(&scene, true)); }, script);
    }
};

TEST_F(ImageSearch, AsksOnlyForWhatItCannotFind)
{
    const std::string own = "QV_DOCUMENTS/Quorvane/3D Volumora/";
    put(own + "Quorvane Maps/wood.tga");
    put(own + "Quorvane Environments/sky.tga");
    put("elsewhere/gold.tga");
    put("elsewhere/silver.tga");
    ImageFile &wood = expected("wood.tga"), &sky = expected("sky"); // older files leave the extension out
    search("");
    EXPECT_EQ(wood.path().text(), application.path((own + "Quorvane Maps/wood.tga").c_str()));
    EXPECT_EQ(sky.path().text(), application.path((own + "Quorvane Environments/sky.tga").c_str()));
    EXPECT_EQ(wood.thumbnail()->width(), 37);

    // The second one lies beside the first. Two are gone, but no more questions come; the last one is found all the
    // same.
    ImageFile &gold = expected("gold.tga"), &silver = expected("silver.tga"), &lost = expected("lost.tga");
    expected("also lost.tga");
    put("elsewhere/late.tga");
    ImageFile& late = expected("late.tga");
    search("expect \"*Please locate image: gold.tga*\" tree active\nanswer folder=" + application.path("elsewhere") +
           " file=gold.tga ok\nexpect \"*Please locate image: lost.tga*\" tree active\nanswer 1082=1 cancel");
    EXPECT_EQ(silver.path().text(), application.path("elsewhere/silver.tga"));
    EXPECT_EQ(late.path().text(), application.path("elsewhere/late.tga"));
    EXPECT_FALSE(gold.missing);
    EXPECT_TRUE(lost.missing);
    EXPECT_STREQ(lost.path().text(), "C:\\old place\\lost.tga");
}

// Where nobody may be asked, those are found that can be.
TEST_F(ImageSearch, WorksWithoutAUser)
{
    application.app->sceneManager->quietMode = true;
    put("QV_DOCUMENTS/Quorvane/3D Volumora/Quorvane Maps/stone.tga");
    ImageFile &stone = expected("stone.tga"), &lost = expected("lost.tga");
    EXPECT_TRUE(checkSceneImages(&scene, true));
    EXPECT_FALSE(stone.missing);
    EXPECT_TRUE(lost.missing);
}
