#include "render/surface_look.h"

#include "images/image.h"
#include "render/shadow_map.h"
#include "render/texture.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>

void setFloats(float to[3], const Vec3& v)
{
    to[0] = float(v.x);
    to[1] = float(v.y);
    to[2] = float(v.z);
}

static void set(float to[3], const ColorF& c)
{
    setFloats(to, {c.r, c.g, c.b});
}

// ---- Lights

// What LightX::shadowFactor does to find a cell: a point's column, row and depth are sums over its coordinates. For a
// spot light the first two must still be divided by the depth.
static void takeShadowMap(LightBlock& block, const ShadowMap& map, int layer)
{
    double x0 = -0.5, y0 = -0.5, z0, x1 = 0.5, y1 = 0.5, z1;
    if (map.directional)
        map.bounds(x0, y0, z0, x1, y1, z1);
    const double scale = map.directional ? 1 : map.scale;
    const double x = scale * map.width / (x1 - x0), y = scale * map.height / (y1 - y0);
    for (int i = 0; i < 4; i++) {
        const double* seen = map.viewMatrix().m[i];
        const bool shift = i == 3 && map.directional;
        block.toMap[0][i] = float((seen[0] - (shift ? x0 : 0)) * x);
        block.toMap[1][i] = float((seen[1] - (shift ? y0 : 0)) * y);
        block.toMap[2][i] = float(-seen[2]);
    }
    block.mapSize[0] = float(map.width);
    block.mapSize[1] = float(map.height);
    block.mapLayer = layer;
    block.softness = map.softness;
}

FrameLights collectLights(SceneX& scene, int limit, bool shadows)
{
    FrameLights out;
    for (int i = 0; i < std::min(scene.lightCount(), limit); i++) {
        LightX& light = *scene.lightAt(i);
        if (!light.isEnabled())
            continue;
        if (light.getType() == LightX::AMBIENT) {
            out.ambient = out.ambient + light.getColor() * float(light.getIntensity());
            continue;
        }
        if (out.lights.size() == LightBlock::maxLights)
            break;
        LightBlock block{};
        set(block.color, light.getColor());
        setFloats(block.place, light.worldMatrix().translation());
        setFloats(block.direction, light.getDirection());
        block.strength = float(light.getIntensity());
        block.type = light.getType();
        block.falloff = light.getFalloff();
        block.reach = float(light.getDistance());
        block.darkness = float(light.getShadowDarkness());
        double inner, outer;
        light.getAngles(inner, outer);
        block.outerCos = float(std::cos(outer * M_PI / 180));
        block.innerCos = std::max(float(std::cos(inner * M_PI / 180)), block.outerCos + 1e-5f);
        out.havePlaces |= block.type != LightX::DIRECTIONAL || block.falloff != LightX::NONE;
        if (const ShadowMap* map = shadows ? light.getShadowMap() : nullptr) {
            takeShadowMap(block, *map, int(out.maps.size()));
            out.lights.insert(out.lights.begin() + int(out.maps.size()), block);
            out.maps.push_back(map);
        } else {
            out.lights.push_back(block);
        }
    }
    return out;
}

// ---- Maps

// The picture of a map, or 0: then the map doesn't count.
static GLuint takeMap(SurfaceBlock::Map& out, ImageMap* map, bool alphaAlone)
{
    TextureCache* cache = map ? sceneTextures() : nullptr;
    CachedTexture* texture = cache ? cache->textureFor(map, currentAnimationSeconds, true) : nullptr;
    const ImageMap::Domain domain = map ? map->domain() : ImageMap::Domain();
    const double width = domain.uMax - domain.uMin, height = domain.vMax - domain.vMin;
    const GLuint name = texture && width != 0 && height != 0 ? texture->glTexture() : 0;
    if (!name)
        return 0;

    const auto fill = [](float to[4], double scaleX, double scaleY, double shiftX, double shiftY) {
        to[0] = float(scaleX), to[1] = float(scaleY), to[2] = float(shiftX), to[3] = float(shiftY);
    };
    fill(out.toPicture, 1 / width, 1 / height, -domain.uMin / width, -domain.vMin / height);
    // From the middle of the first pixel to that of the last one
    const double spanX = texture->uploaded->width, spanY = texture->uploaded->height;
    fill(out.toTexels, (texture->width - 1) / spanX, (texture->height - 1) / spanY, 0.5 / spanX, 0.5 / spanY);
    if (alphaAlone || (texture->image()->hasAlpha() && texture->image()->hasTransparency))
        fill(out.value, 0, 0, 0, 1);
    else
        fill(out.value, 0.299, 0.587, 0.114, 0);
    return name;
}

// ---- Materials

static GLuint toneTexture(MaterialX& material)
{
    TextureCache* cache = sceneTextures();
    CachedTexture* tones = cache ? cache->materialTexture(&material) : nullptr;
    return tones ? tones->glTexture() : 0;
}

static void define(SurfaceLook& look, const std::string& word)
{
    look.defines += "#define " + word + "\n";
}

static void takeMaps(SurfaceLook& look, const MaterialX& material, int flags, const LookOptions& options)
{
    static const char* const words[] = {"COLOR_MAP", "BUMP_MAP", "SPECULAR_MAP", "REFLECTION_MAP", "TRANSPARENCY_MAP"};
    for (int i = 0; i < MaterialX::MapCount; i++) {
        ImageMap* map = material.usableMap(MaterialX::Map(i), flags);
        const bool alphaAlone = i == MaterialX::TransparencyMap && map == material.getColorMap();
        look.textures[i] = takeMap(look.block.maps[i], map, alphaAlone);
        if (look.textures[i])
            define(look, words[i]);
    }
    if (!look.defines.empty() && options.mipmaps)
        define(look, "MIPMAPS");
    look.needsGradients = look.textures[MaterialX::BumpMap];
}

SurfaceLook lookOf(MaterialX& material, const FrameLights& lights, const LookOptions& options)
{
    const int style = options.plain ? int(MaterialX::ABSOLUTE) : material.style;
    const bool isCatcher = style == MaterialX::SHADOW_CATCHER, isShownCatcher = isCatcher && options.forView;
    const bool hasLines = style == MaterialX::WIREFRAME || style == MaterialX::HIDDENLINE;
    const bool isLit =
        style != MaterialX::ABSOLUTE && !isShownCatcher && !(hasLines && !material.getRespondToLighting());
    int flags = options.plain ? 0 : material.flags;
    if (style == MaterialX::ABSOLUTE || isCatcher)
        flags &=
            ~(MaterialX::AmbientFlag | MaterialX::SpecularFlag | MaterialX::ReflectionMapFlag | MaterialX::BumpMapFlag);
    if (options.isLine)
        flags &= ~MaterialX::BumpMapFlag;

    SurfaceLook look;
    if (options.maps && !isCatcher)
        takeMaps(look, material, flags, options);
    if (options.isLine)
        define(look, "LINES");
    if (options.isFlat)
        define(look, "FLAT");
    if (isCatcher && !isShownCatcher) {
        define(look, "CATCHER");
    } else if (isLit) {
        define(look, "LIT");
        if (lights.havePlaces)
            define(look, "PLACED_LIGHTS");
    }
    if (isLit && !lights.maps.empty())
        define(look, "SHADOWS " + std::to_string(lights.maps.size()));
    if (style == MaterialX::CARTOON) {
        define(look, "CARTOON");
        if (options.forView && !look.textures[MaterialX::ColorMap])
            look.textures[ToneTexture] = toneTexture(material);
        if (look.textures[ToneTexture])
            define(look, "TONES");
    }

    const bool isDiffuse = flags & MaterialX::DiffuseFlag;
    const bool isClear = flags & MaterialX::TransparencyFlag || look.textures[MaterialX::TransparencyMap];
    double sharpness, brightness;
    material.getSpecular(sharpness, brightness);
    SurfaceBlock& block = look.block;
    set(block.diffuse, isShownCatcher ? ColorF{0.5f, 0.5f, 0.5f, 1} : material.getDiffuse());
    block.alpha = isShownCatcher ? 0.2f : isCatcher ? isDiffuse : isClear ? float(1 - material.getTransparency()) : 1;
    block.diffuseLight = isDiffuse;
    block.sharpness = float(sharpness);
    block.brightness = flags & MaterialX::SpecularFlag ? float(brightness) : 0;
    if (style == MaterialX::STANDARD || hasLines) {
        if (flags & MaterialX::AmbientFlag)
            set(block.ambient, lights.ambient * material.getAmbient());
        else if (isDiffuse)
            set(block.ambientOnDiffuse, lights.ambient);
    }
    block.bumpDepth = float(3 * material.getBumpDepth());
    block.reflectivity = float(material.getReflectivity());
    block.lightCount = int(lights.lights.size());
    return look;
}
