// Textures: mean colours over parts of a picture, and the cache that keeps the pictures.
#include "images/image.h"
#include "render/render_host.h"
#include "render/texture.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/scene.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

TEST(TextureSampler, GivesTheMeanOverAnArea)
{
    // Red, green, blue, and a clear pixel, in each of two rows
    RasterImage stripes(4, 2, RGBA8), column(1, 2, RGB8);
    const ColorF colors[] = {{1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1}, {1, 1, 1, 0}};
    for (int i = 0; i < 8; i++)
        stripes.putColor(i % 4, i / 4, colors[i % 4]);
    column.putColor(0, 1, {1, 1, 1, 1});

    const struct {
        const RasterImage& image;
        double x0, y0, x1, y1;
        ColorF color;
    } cases[] = {
        {stripes, 1, 0, 1, 0, {0, 1, 0, 1}},           // a pixel's middle
        {stripes, 0.5, 0, 0.5, 0, {0.5f, 0.5f, 0, 1}}, // halfway between two
        {stripes, 1, 1, 0, 0, {0.5f, 0.5f, 0, 1}},     // exchanged ends
        {stripes, 2.5, 0, 2.5, 0, {0, 0, 1, 0.5f}},    // the clear one has no colour
        {stripes, 0, 0, 3, 1, {1 / 3.0f, 1 / 3.0f, 1 / 3.0f, 0.75f}},
        {stripes, -50, -50, 53, 51, {1 / 3.0f, 1 / 3.0f, 1 / 3.0f, 0.75f}},
        {stripes, 4, 0, 4, 0, {0, 1, 0, 1}}, // one period of 3 further
        {stripes, -2, -1, -2, -1, {0, 1, 0, 1}},
        {stripes, -0.5, 0, 0.5, 0, {2 / 3.0f, 1 / 3.0f, 0, 1}}, // nothing from the opposite border
        {column, 0, 1, 0, 1, {1, 1, 1, 1}},
        {column, 7.3, 0.5, 9, 0.5, {0.5f, 0.5f, 0.5f, 1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.x0 << " " << c.y0 << " " << c.x1 << " " << c.y1);
        ColorF found;
        EXPECT_EQ(TextureSampler(&c.image).areaSample(c.x0, c.y0, c.x1, c.y1, found), 0);
        EXPECT_NEAR(found.r, c.color.r, 0.003);
        EXPECT_NEAR(found.g, c.color.g, 0.003);
        EXPECT_NEAR(found.b, c.color.b, 0.003);
        EXPECT_NEAR(found.a, c.color.a, 0.003);
    }
    ColorF color;
    EXPECT_EQ(TextureSampler(&stripes).areaSample(0, 0, NAN, 0, color), -1);
    EXPECT_EQ(TextureSampler(&stripes).areaSample(0, 0, 0, INFINITY, color), -1);
    EXPECT_EQ(TextureSampler(nullptr).areaSample(0, 0, 0, 0, color), -1);
}

// Halved copies of the picture serve large areas: they must give what the pixels themselves would.
TEST(TextureSampler, LargeAreasAreExact)
{
    RasterImage image(101, 67, RGB8);
    for (int i = 0; i < 101 * 67; i++)
        image.putColor(i % 101, i / 101, {float(i % 101) / 100, float(i / 101) / 66, i % 3 ? 0.0f : 1.0f, 1});
    const TextureSampler sampler(&image);
    for (const auto& [x0, x1, y0, y1] :
         {std::array{3.3, 60.8, 10.0, 50.5}, {0.0, 100.0, 0.0, 66.0}, {90.0, 100.0, 20.0, 21.0}}) {
        ColorF sum;
        double weight = 0;
        for (int i = 0; i < 101 * 67; i++) {
            const auto part = [](double from, double to, int pixel) {
                return std::max(0.0, std::min(to, pixel + 0.5) - std::max(from, pixel - 0.5));
            };
            const double share = part(x0 - 0.5, x1 + 0.5, i % 101) * part(y0 - 0.5, y1 + 0.5, i / 101);
            ColorF color;
            image.getColor(i % 101, i / 101, color);
            sum = sum + color * float(share);
            weight += share;
        }
        ColorF found;
        sampler.areaSample(x0, y0, x1, y1, found);
        EXPECT_NEAR(found.r, sum.r / weight, 0.01);
        EXPECT_NEAR(found.g, sum.g / weight, 0.01);
        EXPECT_NEAR(found.b, sum.b / weight, 0.02);
    }
}

// ---- The cache

struct TestHost : RenderHost {
    explicit TestHost(SceneX& current) : scene(current) { setRenderHost(this); }
    ~TestHost() override { setRenderHost(nullptr); }
    SceneX* currentScene() override { return &scene; }
    SceneX& scene;
};

class Textures : public testing::Test
{
protected:
    ~Textures() override { setSceneTextures(nullptr); }

    static RasterImage* picture(const char* name, int side)
    {
        auto* image = new RasterImage(side, side, ARGBFloat);
        image->putColor(0, 0, {0.5f, 0, 0, 0.5f});
        image->premultiplied = true;
        image->setName(name);
        return image;
    }
    ImageMap& map(const char* name, const char* path)
    {
        auto* made = new ImageMap(&scene, name);
        made->setImagePath(path);
        return *made;
    }

    SceneX scene;
    TestHost host{scene};
    static inline TextureCache* current;
    TextureCache cache;

private:
    void SetUp() override
    {
        current = &cache;
        setSceneTextures([] { return current; });
    }
};

TEST_F(Textures, ThoseOfTheHostStayUntilTheyAreCleared)
{
    ImageMap &first = map("a", "|ExtMap1"), &second = map("b", "|ExtMapBGMedia");
    EXPECT_EQ(cache.textureFor(&first, 0, false), nullptr);
    CachedTexture* board = cache.textureFor(&first, 0, true);
    ASSERT_NE(board, nullptr);
    EXPECT_EQ(board->image()->width(), 64);

    cache.addExternalImage(picture("|ExtMap1", 3), 0, false);
    cache.addExternalImage(picture("|ExtMap1", 5), 0, false); // in place of the other
    cache.addExternalImage(picture("|ExtMapBGMedia", 7), 0, false);
    CachedTexture* texture = cache.textureFor(&first, 0, true);
    ASSERT_NE(texture, nullptr);
    EXPECT_EQ(texture->width, 5);
    ColorF color;
    texture->image()->getColor(0, 0, color);
    EXPECT_NEAR(color.r, 1, 0.01); // textures are straight
    EXPECT_EQ(texture->image()->kind, RGBA8);

    // The file may go, and come again; only a material keeps the picture when the rest is cleared.
    cache.textureFor(&second, 0, false);
    delete second.getImageFile();
    second.setImagePath("|ExtMapBGMedia");
    EXPECT_EQ(cache.textureFor(&second, 0, false)->width, 7);
    auto* material = new MaterialX(&scene, "m");
    material->setColorMap("a");
    cache.clearImages(false);
    cache.clearSceneTextures(true, false);
    EXPECT_EQ(cache.textureFor(&second, 0, false), nullptr);
    EXPECT_EQ(cache.textureFor(&first, 0, false), texture);
    cache.clearExternal(true, false);
    EXPECT_EQ(cache.textureFor(&first, 0, false), nullptr);
    EXPECT_EQ(first.getImageFile()->textureEntry, nullptr);
}

TEST_F(Textures, FilesAreLoadedOnce)
{
    const auto path = std::filesystem::temp_directory_path() / ("texture" + std::to_string(getpid()) + ".tga");
    const auto write = [&](uint8_t width) {
        std::string bytes(18 + width * 3, 0);
        bytes[2] = 2, bytes[12] = char(width), bytes[14] = 1, bytes[16] = 24;
        std::ofstream(path, std::ios::binary) << bytes;
    };
    ImageMap &picture = map("a", path.c_str()), &broken = map("b", "/no/such/file.tga");
    write(2);
    int width = 0, height = 0;
    EXPECT_TRUE(cache.imageSize(&picture, 0, width, height));
    EXPECT_EQ(width, 2);
    EXPECT_EQ(picture.getImageFile()->textureEntry, nullptr);
    write(3);
    picture.forceAlpha = 1;
    CachedTexture* texture = cache.textureFor(&picture, 0, false);
    ASSERT_NE(texture, nullptr);
    EXPECT_EQ(texture->image()->kind, RGBA8);
    write(4);
    EXPECT_EQ(cache.textureFor(&picture, 0, false), texture);
    EXPECT_EQ(texture->width, 3);
    std::filesystem::remove(path);

    EXPECT_FALSE(cache.imageSize(&broken, 0, width, height));
    EXPECT_EQ(cache.textureFor(&broken, 0, false)->sampler(), nullptr);
    broken.getImageFile()->missing = 1;
    EXPECT_EQ(cache.textureFor(&broken, 0, false), nullptr);
    cache.clearImages(false);
    EXPECT_EQ(picture.getImageFile()->textureEntry, nullptr);
}

TEST_F(Textures, CartoonMaterialsHaveTones)
{
    auto* material = new MaterialX(&scene, "m");
    EXPECT_EQ(cache.materialTexture(material), nullptr);
    material->style = MaterialX::CARTOON;
    const auto toneAt = [&](int i) {
        ColorF color;
        cache.materialTexture(material)->image()->getColor(i, 0, color);
        return color;
    };
    material->setDiffuse({0.8f, 0.4f, 0.2f, 1});
    EXPECT_NEAR(toneAt(150).g, 0.4, 0.005);
    EXPECT_LT(toneAt(10).g, 0.35);
    EXPECT_GT(toneAt(250).g, 0.6);
    material->setDiffuse({0.8f, 0.8f, 0.2f, 1});
    EXPECT_NEAR(toneAt(150).g, 0.8, 0.005);
    delete material;
    cache.purgeUnused();
}
