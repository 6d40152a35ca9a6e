// Lights, materials and the colour that a surface takes from both.
#include "images/image.h"
#include "member_text.h"
#include "near.h"
#include "render/shadow_map.h"
#include "render/texture.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/shading.h"

#include <cmath>
#include <gtest/gtest.h>

// A surface at the origin that faces the eye on the z axis, and a directional light that comes from there
class Shading : public testing::Test
{
protected:
    Shading()
    {
        light.setType(LightX::DIRECTIONAL);
        light.updateDirection();
        material.setDiffuse({0.8f, 0.4f, 0.2f, 1});
        material.flags = MaterialX::DiffuseFlag | MaterialX::TransparencyFlag;
        shadowMap.setBounds(-1, -1, 0, 1, 1, 10);
        for (int i = 0; i < 64; i++)
            shadowMap.setDepth(i % 8, i / 8, 1); // something right before the light
    }

    ColorF shade(bool coverageOnly = false)
    {
        ShadingSample copy = sample;
        const ColorF color = material.shade(copy, false, coverageOnly);
        bentNormal = copy.normal;
        return color;
    }
    void expectShade(const ColorF& wanted, bool coverageOnly = false)
    {
        expectColor(shade(coverageOnly), wanted, 0.0025);
    }

    SceneX scene;
    LightX& light = *new LightX(&scene, "light");
    MaterialX& material = *new MaterialX(&scene, "material");
    ShadingSample sample{.eye = {0, 0, 10},
                         .point = {},
                         .normal = {0, 0, 1},
                         .tangent = {1, 0, 0},
                         .bitangent = {0, 1, 0},
                         .cornerPoints = {},
                         .cornerNormals = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}}};
    ShadowMap shadowMap{true, Matrix4().setTranslation(0, 0, 5), 8, 8, 1};
    Vec3 bentNormal;
};

TEST_F(Shading, Styles)
{
    enum { Lit, Shadowed, HalfClear, CoverageOnly };
    const struct {
        int style;
        double intensity;
        int sample;
        ColorF color;
    } cases[] = {
        {MaterialX::STANDARD, 0.5, Lit, {0.4f, 0.2f, 0.1f, 1}},
        {MaterialX::STANDARD, 0.5, Shadowed, {0.08f, 0.04f, 0.02f, 1}},
        {MaterialX::STANDARD, 0.5, HalfClear, {0.2f, 0.1f, 0.05f, 0.5f}},
        {MaterialX::STANDARD, 0.5, CoverageOnly, {0, 0, 0, 1}},
        {MaterialX::STANDARD, 3, Lit, {1, 1, 0.6f, 1}},
        {MaterialX::ABSOLUTE, 0.5, Shadowed, {0.8f, 0.4f, 0.2f, 1}},
        {MaterialX::ABSOLUTE, 0.5, HalfClear, {0.4f, 0.2f, 0.1f, 0.5f}},
        {MaterialX::CARTOON, 0.8, Lit, {0.9f, 0.7f, 0.6f, 1}},
        {MaterialX::CARTOON, 0.5, Lit, {0.8f, 0.4f, 0.2f, 1}},
        {MaterialX::CARTOON, 0.3, Lit, {0.549f, 0.274f, 0.137f, 1}},
        {MaterialX::CARTOON, 0.8, Shadowed, {0.549f, 0.274f, 0.137f, 1}},
        {MaterialX::CARTOON, 0.5, HalfClear, {0.4f, 0.2f, 0.1f, 0.5f}},
        {MaterialX::MATTE, 0.5, Shadowed, {0.4f, 0.2f, 0.1f, 1}},
        {MaterialX::SHADOW_CATCHER, 0.5, Lit, {0, 0, 0, 0}},
        {MaterialX::SHADOW_CATCHER, 0.5, Shadowed, {0, 0, 0, 0.8f}},
        {MaterialX::WIREFRAME, 0.5, Lit, {0.4f, 0.2f, 0.1f, 1}},
        {MaterialX::HIDDENLINE, 0.5, CoverageOnly, {0, 0, 0, 1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "style " << c.style << ", intensity " << c.intensity << ", sample "
                                        << c.sample);
        material.style = c.style;
        material.setTransparency(c.sample == HalfClear ? 0.5 : 0);
        light.setIntensity(c.intensity);
        light.setShadowMap(c.sample == Shadowed ? &shadowMap : nullptr);
        expectShade(c.color, c.sample == CoverageOnly);
    }
    material.style = MaterialX::WIREFRAME;
    material.setRespondToLighting(false);
    expectShade({0.8f, 0.4f, 0.2f, 1});
}

TEST_F(Shading, HighlightsAndAmbientLight)
{
    light.setIntensity(0.5);
    material.flags |= MaterialX::SpecularFlag;
    expectShade({0.5f, 0.3f, 0.2f, 1}); // 0.5 × 0.2 more
    material.style = MaterialX::CARTOON;
    expectShade({0.84f, 0.52f, 0.36f, 1}); // a fifth of the way to white
    double sharpness, brightness;
    material.getSpecular(sharpness, brightness);
    material.setSpecular(sharpness, 0); // nothing of it is seen, also where the surface is clear
    material.setTransparency(0.5);
    expectShade({0.4f, 0.2f, 0.1f, 0.5f});
    material.setSpecular(sharpness, brightness);
    material.setTransparency(0);

    LightX& ambient = *new LightX(&scene, "ambient");
    ambient.setType(LightX::AMBIENT);
    ambient.setIntensity(0.25);
    expectShade({0.84f, 0.52f, 0.36f, 1});
    material.style = MaterialX::STANDARD;
    expectShade({0.7f, 0.4f, 0.25f, 1}); // the diffuse colour, unless the material has another one
    material.setAmbient({0, 0, 1, 1});
    material.flags |= MaterialX::AmbientFlag;
    expectShade({0.5f, 0.3f, 0.45f, 1});
    ambient.setFlag(true, DAGNode::Disabled);
    light.setFlag(true, DAGNode::Disabled);
    expectShade({0, 0, 0, 1});
}

static TextureCache* textures = nullptr;

TEST_F(Shading, Maps)
{
    TextureCache cache;
    textures = &cache;
    setSceneTextures([] { return textures; });
    const auto makeMap = [&](const char* name, ColorF (*colorAt)(double u, double v)) {
        auto* image = new RasterImage(65, 65, 1, 0, false);
        for (int i = 0; i < 65 * 65; i++)
            image->putColor(i % 65, i / 65, colorAt(i % 65 / 64.0, i / 65 / 64.0));
        image->setName(name);
        cache.addExternalImage(image, 0, false);
        (new ImageMap(&scene, name))->setImagePath(name);
    };
    makeMap("|ExtMap1", [](double u, double) { return u < 0.5 ? ColorF{1, 0, 0, 1} : ColorF{0, 1, 0, 1}; });
    makeMap("|ExtMap2", [](double u, double v) { return ColorF{float(u), float(u), float(u), v < 0.5 ? 1.0f : 0.5f}; });
    makeMap("|ExtMap3", [](double u, double v) {
        return u > 0.2 && u < 0.8 ? ColorF{0, 0, 0, 1} : v > 0.5 ? ColorF{0, 0, 1, 1} : ColorF{0, 1, 0, 1};
    });
    makeMap("|ExtMap4", [](double u, double) { return ColorF{float(u), float(u), float(u), 1}; });
    const auto lookAt = [&](double u, double v) {
        sample.uMin = sample.uMax = u;
        sample.vMin = sample.vMax = v;
    };

    lookAt(0.25, 0.25);
    material.setColorMap("|ExtMap1");
    expectShade({0.8f, 0.4f, 0.2f, 1}); // its flag isn't set
    material.flags |= MaterialX::ColorMapFlag;
    expectShade({1, 0, 0, 1});
    lookAt(0.75, 0.25);
    expectShade({0, 1, 0, 1});
    material.getColorMap()->setDomain(0.5, 1.5, 0, 1);
    expectShade({1, 0, 0, 1});
    material.getColorMap()->setDomain(0.5, 0.5, 0, 1); // no picture: the plain colour
    expectShade({0.8f, 0.4f, 0.2f, 1});

    material.setColorMap("|ExtMap2"); // one map for colour and transparency: its alpha
    material.setTransparencyMap("|ExtMap2");
    material.flags |= MaterialX::ColorMapFlag | MaterialX::TransparencyMapFlag;
    lookAt(1, 0.75);
    expectShade({0.45f, 0.35f, 0.3f, 0.5f});
    expectShade({0, 0, 0, 0.5f}, true);
    material.setColorMap(nullptr);
    material.setTransparencyMap(nullptr);
    EXPECT_EQ(material.flags, MaterialX::DiffuseFlag | MaterialX::TransparencyFlag);

    material.setBumpMap("|ExtMap4"); // rises to the right: the surface turns left
    material.setBumpDepth(1);
    material.flags |= MaterialX::BumpMapFlag;
    sample.uMin = 0.25, sample.uMax = 0.5, sample.vMin = 0.125, sample.vMax = 0.25;
    shade();
    EXPECT_LT(bentNormal.x, -0.3);
    EXPECT_NEAR(bentNormal.y, 0, 1e-6);
    EXPECT_NEAR(length(bentNormal), 1, 1e-9);
    material.setBumpMap(nullptr);

    // A mirror under or above the line of sight shows what lies ahead: there the picture has its seam.
    light.setIntensity(0);
    material.setReflectionMap("|ExtMap3");
    material.flags |= MaterialX::ReflectionMapFlag;
    material.setReflectivity(0.5);
    expectShade({0, 0, 0, 1}); // right opposite: what lies behind the eye
    for (double up : {1, -1})
        for (double side : {0.0, 0.02}) {
            sample.eye = {0, 5 * up, 8};
            for (int i = 0; i < 4; i++)
                sample.cornerNormals[i] = {i % 2 ? side : -side, up, 0};
            expectShade({0, up > 0 ? 0 : 0.5f, up > 0 ? 0.5f : 0, 1});
        }
    setSceneTextures(nullptr);
}

TEST(Light, StrengthByPlaceAndType)
{
    SceneX scene;
    const struct {
        int type, falloff;
        Vec3 point;
        double strength;
    } cases[] = {
        {LightX::POINT, LightX::NONE, {0, 0, -20000}, 1},
        {LightX::POINT, LightX::ABRUPT, {0, 0, -100}, 1},
        {LightX::POINT, LightX::ABRUPT, {0, 0, -101}, 0},
        {LightX::POINT, LightX::LINEAR, {0, 0, -25}, 0.75},
        {LightX::POINT, LightX::LINEAR, {0, 0, -100}, 0},
        {LightX::POINT, LightX::INVERSE_SQUARE, {0, 0, -2}, 0.25},
        {LightX::DIRECTIONAL, LightX::NONE, {700, 0, 50}, 1}, // behind it, too
        {LightX::DIRECTIONAL, LightX::LINEAR, {0, 0, -25}, 0.75},
        {LightX::SPOT, LightX::NONE, {0, 0, -10}, 1},
        {LightX::SPOT, LightX::NONE, {0, 5.77, -10}, 0}, // 30 degrees off
        {LightX::SPOT, LightX::NONE, {0, 0, 10}, 0},
    };
    LightX light(&scene, "light");
    light.setDistance(100);
    for (const auto& c : cases) {
        light.setType(c.type);
        light.setFalloff(c.falloff);
        light.updateDirection();
        Vec3 towards = unit(Vec3() - c.point);
        if (c.type == LightX::DIRECTIONAL)
            towards = {0, 0, 1};
        EXPECT_NEAR(light.attenuatedIntensity(c.point, towards), c.strength, 0.001) << "case " << &c - cases;
        EXPECT_EQ(light.attenuatedIntensity(c.point, -towards), 0);
    }
    light.setType(LightX::SPOT); // halfway between the cones, measured in cosines
    light.setFalloff(LightX::NONE);
    const double middle = std::acos((std::cos(M_PI / 12) + std::cos(M_PI / 6)) / 2);
    EXPECT_NEAR(light.attenuatedIntensity({0, std::tan(middle), -1}, {0, 0, 1}) / std::cos(middle), 0.5, 0.001);

    light.setFalloff(LightX::INVERSE_SQUARE); // at the light itself
    EXPECT_TRUE(std::isfinite(light.attenuatedIntensity({0, 0, 0}, {0, 0, 1})));

    // Turned and moved by its parent
    Group group(&scene, "group");
    light.setParent(group.ref());
    group.transform().setRotation({0, 90, 0});
    light.setType(LightX::DIRECTIONAL);
    light.updateDirection();
    EXPECT_NEAR(light.getDirection().x, 1, 1e-6);
}

TEST(Light, Angles)
{
    SceneX scene;
    LightX light(&scene, "light");
    double inner, outer;
    const struct {
        double inner, outer, heldInner, heldOuter;
    } cases[] = {{10, 50, 10, 50}, {40, 20, 40, 40}, {120, 150, 90, 90}};
    for (const auto& c : cases) {
        light.setAngles(c.inner, c.outer);
        light.getAngles(inner, outer);
        EXPECT_NEAR(inner, c.heldInner, 1e-4);
        EXPECT_NEAR(outer, c.heldOuter, 1e-4);
    }
}

TEST(Light, ReadsItsLines)
{
    SceneX scene;
    LightX light(&scene, "light"), copy(&scene, "copy");
    EXPECT_EQ(readInto(light, "distance 7\ntype SPOT\ndistance 90\nangles 10 20\nfalloff LINEAR\ncolor 1 0.5 0.25 1\n"
                              "intensity 0.75\nshadow 1\nshadow-softness 1000000\nshadow-darkness 0.5"),
              "");
    EXPECT_EQ(light.getDistance(), 90);
    EXPECT_EQ(light.getShadowSoftness(), 100);
    EXPECT_EQ(readInto(copy, textOf(light).substr(textOf(light).find("enabled"))), "");
    EXPECT_TRUE(copy.sameSettings(light));
    EXPECT_NE(readInto(light, "type Spot"), "");
    EXPECT_NE(readInto(light, "falloff QUADRATIC"), "");
    EXPECT_TRUE(copy.sameSettings(light));
    EXPECT_EQ(readInto(light, "shadow 2"), ""); // only 1 turns it on
    EXPECT_FALSE(light.isShadowOn());
}

TEST(Material, KnowsItsMissingImages)
{
    SceneX scene;
    MaterialX material(&scene, "material");
    const struct {
        MaterialX::Map map;
        const char* path;
        int flag;
        bool isMissing;
    } maps[] = {{MaterialX::ColorMap, "there.jpg", MaterialX::ColorMapFlag, false},
                {MaterialX::BumpMap, "unused.jpg", 0, true},
                {MaterialX::SpecularMap, "gone.jpg", MaterialX::SpecularMapFlag, true}};
    for (const auto& [map, path, flag, isMissing] : maps) {
        EXPECT_FALSE(material.hasMissingImage());
        auto* made = new ImageMap(&scene, path);
        made->setImagePath(path);
        made->getImageFile()->missing = isMissing;
        material.setMap(map, path);
        material.flags |= flag;
    }
    EXPECT_TRUE(material.hasMissingImage());
    Array<ImageFile*> files;
    material.collectMissingImageFiles(files);
    ASSERT_EQ(files.count(), 1);
    EXPECT_STREQ(files[0]->path(), "gone.jpg");

    material.setTransparency(0.5);
    material.setDefaults();
    EXPECT_FALSE(material.hasMissingImage());
    EXPECT_TRUE(material.sameSettings(*new MaterialX(&scene, "new")));
}

TEST(Material, Text)
{
    SceneX scene;
    MaterialX material(&scene, "plain");
    EXPECT_EQ(textOf(material),
              "name \"plain\"\nambient 0.150000 0.150000 0.150000\ndiffuse 0.800000 0.800000 0.800000\n"
              "specular 80.000000 0.200000\ntransparency 0.000000\nstyle \"STANDARD\"\n"
              "ambientFlag 0\ndiffuseFlag 1\nspecularFlag 1\ntransparencyFlag 1\ncolorMapFlag 0\nspecularMapFlag 0\n"
              "reflectionMapFlag 0\ntransparencyMapFlag 0\nbumpMapFlag 0\n"
              "lineWidth 1.000000\nlineWidth2 1.000000\nrespondToLighting 1\nuseHiddenFillMaterial 0\n"
              "hiddenFillColor 1.000000 1.000000 1.000000 1.000000\nthickenSilhouette 1\n");

    // An older file, without flags: what it gives a value for is used.
    ImageMap map(&scene, "a map");
    MaterialX older(&scene, "older");
    older.flags = 0;
    EXPECT_EQ(readInto(older, "ambient 1 0 0\nbumpMap \"a map\" 0.5\nstyle Cartoon"), "");
    EXPECT_EQ(older.flags, MaterialX::AmbientFlag | MaterialX::BumpMapFlag);
    EXPECT_EQ(older.style, MaterialX::STANDARD);
    EXPECT_EQ(older.getBumpMap(), &map);
    MaterialX again(&scene, "again");
    EXPECT_EQ(readInto(again, textOf(older).substr(13)), "");
    EXPECT_EQ(again.getBumpDepth(), 0.5);
}

TEST(Material, FillBetweenHiddenLines)
{
    SceneX scene;
    auto* material = new MaterialX(&scene, "lines");
    EXPECT_EQ(material->hiddenFillMaterial(), nullptr);
    material->style = MaterialX::HIDDENLINE;
    material->setUseHiddenFillMaterial(true);
    material->setHiddenFillColor({0, 1, 0, 1});
    MaterialX* fill = material->hiddenFillMaterial();
    EXPECT_STREQ(fill->name(), "lines_fill_QUORVANE");
    EXPECT_EQ(material->hiddenFillMaterial(), fill);
    material->setHiddenFillColor({1, 0, 0, 1});
    EXPECT_EQ(scene.materialCount(), 1);
    EXPECT_EQ(material->hiddenFillMaterial()->getDiffuse().r, 1);
    delete material;
    EXPECT_EQ(scene.materialCount(), 0);
}
