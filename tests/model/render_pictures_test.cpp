// Finished frames against pictures that somebody has looked at, by both paths.
#include "pictures.h"
#include "render_scene.h"

#include "render/scene_renderer.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{

struct PictureScene : RenderScene {
    PictureScene()
    {
        light.transform().setRotation({-38, -42, 0});
        LightX& fill = *new LightX(this, "fill");
        fill.setType(LightX::DIRECTIONAL);
        fill.setColor({1, 0.87f, 0.7f, 1});
        fill.setIntensity(0.6);
        fill.transform().setRotation({20, 60, 0});
        LightX& ambient = *new LightX(this, "ambient");
        ambient.setType(LightX::AMBIENT);
        ambient.setIntensity(0.15);
        context.outputWidth = context.fullWidth = 320;
        context.outputHeight = context.fullHeight = 200;
        context.shadows = true;
        camera.setAspect(1.6);
    }
    void frameObjects() { camera.frameAll(0.1, false); }

    // Bright above, dark below, with a window on every side
    void addSurroundings()
    {
        addMap("surroundings", false, [](double x, double y) {
            const bool isWindow = std::fmod(4 * x, 1) > 0.7 && y > 0.55 && y < 0.8;
            const float value = isWindow ? 1.0f : float(y < 0.5 ? 0.15 + 0.3 * y : 0.35 + 0.5 * (y - 0.5));
            return ColorF{value, value, isWindow ? 1 : value * 1.1f, 1};
        });
    }
    void reflect(MaterialX& shiny, double share)
    {
        shiny.setReflectionMap("surroundings");
        shiny.flags |= MaterialX::ReflectionMapFlag;
        shiny.setReflectivity(share);
    }
};

void goldTitle(PictureScene& s)
{
    s.addSurroundings();
    s.plain.setDiffuse({0.95f, 0.65f, 0.15f, 1});
    s.plain.setSpecular(40, 0.6);
    s.reflect(s.plain, 0.4);
    s.addText("Gold");
    s.frameObjects();
    s.material("ground", {0.9f, 0.9f, 0.9f, 1});
    s.add(PrimitivePlane, {900, 900, 0}, {0, -36, 0}, "ground", {-90, 0, 0});
    s.light.setShadowSoftness(12);
}

void glassSphere(PictureScene& s)
{
    s.addSurroundings();
    MaterialX& glass = s.material("glass", {0.6f, 0.8f, 0.9f, 1});
    glass.setTransparency(0.75);
    glass.setSpecular(60, 0.9);
    s.reflect(glass, 0.5);
    s.add(PrimitiveSphere, {50, 50, 50}, {-20, 0, 40}, "glass");
    s.material("red", {0.9f, 0.2f, 0.1f, 1});
    s.add(PrimitiveCube, {60, 60, 60}, {0, 0, -60}, "red", {0, 30, 0});
    s.frameObjects();
}

void cartoonTitle(PictureScene& s)
{
    s.material("defaultMtl", {0.2f, 0.5f, 0.9f, 1}, MaterialX::CARTOON);
    s.addText("Fun");
    s.add(PrimitiveSphere, {22, 22, 22}, {100, 20, 0}, "defaultMtl");
    s.frameObjects();
}

void hiddenLineTitle(PictureScene& s)
{
    s.material("defaultMtl", {0.1f, 0.1f, 0.3f, 1}, MaterialX::HIDDENLINE).setRespondToLighting(false);
    s.plain.setUseHiddenFillMaterial(true);
    s.plain.setHiddenFillColor({1, 0.95f, 0.8f, 1});
    s.plain.setLineWidth(1.5);
    s.addText("Lions"); // their outlines are alike in all versions of the font
    s.frameObjects();
}

void pictureOnCube(PictureScene& s)
{
    s.addMap("flag", false, [](double x, double y) {
        return std::hypot(x - 0.3, y - 0.65) < 0.15 ? ColorF{1, 0.85f, 0.1f, 1} : ColorF{float(x), 0.3f, float(y), 1};
    });
    s.plain.setColorMap("flag");
    s.plain.flags |= MaterialX::ColorMapFlag;
    s.add(PrimitiveCube, {100, 100, 100}, {}, "defaultMtl", {0, 15, 0});
    s.frameObjects();
}

}

TEST(RenderPictures, LookAsApproved)
{
    const struct {
        const char* name;
        void (*make)(PictureScene&);
    } cases[] = {{"gold_title", goldTitle},
                 {"glass_sphere", glassSphere},
                 {"cartoon_title", cartoonTitle},
                 {"hidden_line_title", hiddenLineTitle},
                 {"picture_on_cube", pictureOnCube}};
    for (const auto& c : cases)
        for (int type : {RenderContext::Software, RenderContext::OpenGL}) {
            SCOPED_TRACE(testing::Message() << c.name << (type == RenderContext::OpenGL ? ", OpenGL" : ", software"));
            PictureScene scene;
            c.make(scene);
            scene.context.rendererType = type;
            const std::unique_ptr<RasterImage> frame(VolmoSceneRenderer().render(&scene, scene.context));
            ASSERT_TRUE(frame);
            expectPicture(pictureOf(*frame), c.name);
        }
}
