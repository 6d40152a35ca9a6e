// Movies and Photoshop pictures as maps. `ramp.mov` has ten frames a second, of which number i has the red 10 * i, and
// lasts 2.6 seconds. Some of its frames need a later one first, so the search for a time can't just take the nearest.
#include "images/movie_service.h"
#include "render/texture.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/scene.h"
#include "ui/picture.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

static TextureCache* cache;

class Movies : public testing::Test
{
protected:
    Movies()
    {
        cache = &m_cache;
        setSceneTextures([] { return cache; });
        TextureCache::setMovieReading(true);
    }
    ~Movies() override { setSceneTextures(nullptr); }

    // In the middle of the texture; -1: nothing is shown
    static int redAt(ImageMap& map, double time)
    {
        ColorF color;
        return map.sampleColor(0.5, 0.5, 0.5, 0.5, time, color) ? int(color.r * 255 + 0.5f) : -1;
    }

    SceneX scene;

private:
    TextureCache m_cache;
};

TEST_F(Movies, ShowTheFrameOfTheTime)
{
    ASSERT_TRUE(movieService().start());
    ASSERT_TRUE(movieService().available()) << movieService().reason();
    ImageMap map(&scene, "map");
    map.setImagePath(TEST_DATA "/data/ramp.mov");
    const struct {
        double start;
        int first, last, loop;
        double sceneTime;
        int red;
    } cases[] = {
        {0, 1, 0, 1, 0, 0},     {0, 1, 0, 1, 0.1, 10}, // on from frame to frame, over a key frame, and back
        {0, 1, 0, 1, 0.25, 20}, {0, 1, 0, 1, 1.9, 190},
        {0, 1, 0, 1, 1.1, 110}, {0, 1, 0, 1, 2.7, 10},
        {2, 1, 0, 0, 1, 0},     {2, 0, 0, 0, 1, -1},
        {2, 0, 0, 0, 3, 100},   {2, 0, 0, 0, 5, -1},
        {2, 0, 1, 0, 5, 250},   {2, 0, 0, 0, ImageMap::MiddleFrame, 130},
        {-1, 0, 0, 0, 2, 130}, // it stands still
    };
    for (const auto& c : cases) {
        map.startTime = c.start;
        map.holdFirstFrame = c.first;
        map.holdLastFrame = c.last;
        map.loop = c.loop;
        EXPECT_NEAR(redAt(map, c.sceneTime), c.red, 3) << "case " << &c - cases;
    }
}

TEST_F(Movies, PhotoshopPicturesHaveTheirAlpha)
{
    ImageMap map(&scene, "map");
    map.setImagePath(TEST_DATA "/data/corners.psd");
    const struct {
        int x, y;
        ColorF color;
    } cases[] = {{0, 1, {1, 0, 0, 1}}, {1, 0, {0, 0, 0, 1}}, {2, 1, {0, 0, 1, 100 / 255.0f}}};
    for (const auto& c : cases) {
        ColorF color;
        ASSERT_TRUE(map.samplePixel(c.x, c.y, 0, color));
        EXPECT_NEAR(color.r, c.color.r, 0.01);
        EXPECT_NEAR(color.b, c.color.b, 0.01);
        EXPECT_NEAR(color.a, c.color.a, 0.01);
    }
    const qvPicture thumbnail(TEST_DATA "/data/corners.psd", 37, 32);
    ASSERT_EQ(thumbnail.width(), 37);
    EXPECT_EQ(thumbnail.pixelAddress(2, 2)[2], 255);
}

TEST_F(Movies, BrokenFilesAreNoPictures)
{
    const auto path = std::filesystem::temp_directory_path() / ("movies" + std::to_string(getpid()) + ".MOV");
    std::ifstream whole(TEST_DATA "/data/ramp.mov", std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(whole), {});
    for (const size_t length : {bytes.size(), bytes.size() / 2, size_t(0)}) {
        std::ofstream(path, std::ios::binary) << bytes.substr(0, length);
        ImageMap map(&scene, "map");
        map.setImagePath(path.c_str());
        EXPECT_EQ(redAt(map, 0), length == bytes.size() ? 0 : -1) << length;
        delete map.getImageFile();
    }
    std::filesystem::remove(path);
}
