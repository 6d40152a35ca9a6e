// A scene to render: a camera that looks at the origin from 300 units away and a bit above, a light, and what the test
// puts there.
#pragma once

#include "extruded_scene.h"
#include "images/image.h"
#include "installed_fonts.h"
#include "modeling/font.h"
#include "render/render_context.h"
#include "render/texture.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/primitive_object.h"

#include <functional>
#include <string>

inline ColorF pixel(const RasterImage& frame, int x, int y)
{
    ColorF color;
    frame.getColor(x, y, color);
    return color;
}

struct RenderScene : SceneX {
    RenderScene()
    {
        camera.setMode(Camera::ORBIT);
        camera.setDistance(300);
        camera.setTumbleLeftRight(20);
        camera.setTumbleUpDown(-20);
        light.setType(LightX::DIRECTIONAL);
        light.transform().setRotation({-45, 30, 0});
        light.setShadow(true);
        context.outputWidth = 400;
        context.outputHeight = 300;
        static TextureCache* cache = new TextureCache;
        setSceneTextures([] { return cache; });
    }

    MaterialX& material(const char* name, const ColorF& color, int style = MaterialX::STANDARD)
    {
        MaterialX* made = findMaterial(name);
        if (!made)
            made = new MaterialX(this, name);
        made->setDiffuse(color);
        made->style = style;
        return *made;
    }

    Object& add(int kind, const Vec3& size, const Vec3& place, const char* materialName, const Vec3& turn = {})
    {
        auto& object = *new ObjectP(this, "object");
        object.setPrimitiveType(kind);
        object.setPrimVal1(size.x);
        object.setPrimVal2(size.y);
        object.setPrimVal3(size.z);
        object.transform().setRotation(turn);
        object.transform().setTranslation(place);
        for (int slot = 0; slot < 6; slot++)
            object.setMaterialByName(slot, materialName, true);
        object.connectPorts();
        object.pushPortSettings();
        return object;
    }
    Object& addFloor(const char* materialName)
    {
        return add(PrimitivePlane, {400, 400, 0}, {0, -40, 0}, materialName, {-90, 0, 0});
    }

    // Bevelled letters around the origin
    void addText(const char* text, double size = 100)
    {
        const auto isWanted = [](const char* path) {
            return std::string(path).ends_with("LiberationSans-Regular.ttf");
        };
        const Quorvane::Font font(FontFileKind::TrueType, "", installedFonts(isWanted).begin()->c_str(), nullptr);
        makeProfile(this, "bevel", outlineOf({polyline({{0, 0}, {10, 10}, {10, 90}, {0, 100}})}));
        auto* style = new ObjectXStyle(this, "defaultObjXStyle");
        style->setPerimProfile("bevel");
        style->setDepth(20);
        for (double x = -0.35 * size * double(std::strlen(text)); *text; x += size * font.advance(*text++)) {
            InputProfile2 outline = font.outline(*text);
            outline.scale(size, size);
            makeProfile(this, text, outline);
            auto* letter = new ObjectX(this, "letter");
            letter->setProfile(text);
            letter->setStyle("defaultObjXStyle");
            letter->transform().setTranslation({x, -0.35 * size, 0});
        }
    }

    // A picture of the host as a map; `colorAt` gets places from 0 to 1, from the lower left corner.
    void addMap(const char* name, bool alpha, const std::function<ColorF(double, double)>& colorAt)
    {
        const int side = 200;
        auto* image = new RasterImage(side, side, alpha ? RGBA8 : RGB8);
        for (int i = 0; i < side * side; i++)
            image->putColor(i % side, i / side, colorAt(i % side / (side - 1.0), i / side / (side - 1.0)));
        const std::string path = std::string("|") + name;
        image->setName(path.c_str());
        sceneTextures()->addExternalImage(image, 0, false);
        (new ImageMap(this, name))->setImagePath(FilePath(path.c_str()));
    }

    CameraX& camera = *new CameraX(this, "dflt_cam");
    LightX& light = *new LightX(this, "light");
    MaterialX& plain = material("defaultMtl", {0.8f, 0.5f, 0.2f, 1});
    RenderContext context;
};
