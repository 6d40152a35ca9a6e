// The colour of a surface sample in the software renderer. The OpenGL drawing does the same in its shaders: whoever
// changes one of them changes the other.
#include "scene/shading.h"

#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>

// ---- Tones

double luminance(const ColorF& c)
{
    return 1.12f / 3 * c.r + 0.96f / 3 * c.g + 0.92f / 3 * c.b;
}

static double mix(double a, double b, double t)
{
    return a + (b - a) * t;
}

static ColorF mix(const ColorF& a, const ColorF& b, double t)
{
    return a * float(1 - t) + b * float(t);
}

ColorF lighten(float amount, float alpha, const ColorF& c)
{
    const auto channel = [amount](float value) { return 1 - (1 - amount) * (1 - value); };
    return {channel(c.r), channel(c.g), channel(c.b), alpha};
}

// Bright colours are darkened less, and pale ones least.
ColorF cartoonShadow(const ColorF& c)
{
    const double value = std::max({c.r, c.g, c.b}), low = std::min({c.r, c.g, c.b});
    const double saturation = value > low ? (value - low) / value : 0;
    const double pale = std::max(0.0, 1 - 2 * saturation);
    const double middle = mix(0.67, 0.8, pale), bright = mix(0.75, 0.85, pale); // at the values 0.75 and 1
    const double factor = value <= 0.25   ? 0.5
                          : value <= 0.5  ? mix(0.5, 0.67, 4 * value - 1)
                          : value <= 0.75 ? mix(0.67, middle, 4 * value - 2)
                                          : mix(middle, bright, 4 * value - 3);
    const float f = float(factor);
    return {f * c.r, f * c.g, f * c.b, c.a};
}

void cartoonRamp(const ColorF& color, int count, float* out)
{
    const ColorF dark = cartoonShadow(color), bright = lighten(0.5f, 1, color);
    for (int i = 0; i < count; i++) {
        const double lit = i / std::max(count - 1.0, 1.0);
        const ColorF& tone = lit <= 0.4 ? dark : lit <= 0.75 ? color : bright;
        *out++ = tone.r;
        *out++ = tone.g;
        *out++ = tone.b;
    }
}

// ---- Samples

namespace
{

class SampleShader
{
public:
    SampleShader(const MaterialX& material, ShadingSample& sample, double time);
    ColorF shade(const SceneX& scene, bool coverageOnly);

private:
    bool has(int flag) const { return m_flags & flag; }
    bool sample(MaterialX::Map map, ImageMap::Channel channel, double& out, double uShift = 0, double vShift = 0) const;
    void bendNormals();
    void addLight(LightX& light);
    void addHighlight(LightX& light, double shadow);
    ColorF cartoonTone() const;
    ColorF reflection() const;

    const MaterialX& m_material;
    const int m_style;
    int m_flags; // those that count for the style
    ShadingSample& m_sample;
    const Vec3 m_plainNormal; // before a bump map bends it
    const double m_time;
    double m_sharpness, m_brightness; // of the highlight
    ColorF m_mapColor;                // alpha 0 without a colour map
    ColorF m_surface;                 // the diffuse colour under that of the map
    double m_specularMap = 1;
    ColorF m_ambient, m_specular; // sums over the lights
    ColorF m_diffuse;             // alpha: the shadow on a SHADOW_CATCHER
    double m_cartoonLight = 0;
};

SampleShader::SampleShader(const MaterialX& material, ShadingSample& sample, double time)
    : m_material(material), m_style(material.style), m_flags(material.flags), m_sample(sample),
      m_plainNormal(sample.normal), m_time(time)
{
    material.getSpecular(m_sharpness, m_brightness);
    if (m_style == MaterialX::ABSOLUTE || m_style == MaterialX::SHADOW_CATCHER)
        m_flags &=
            ~(MaterialX::AmbientFlag | MaterialX::SpecularFlag | MaterialX::ReflectionMapFlag | MaterialX::BumpMapFlag);
}

// One value of a map over the pixel, or beside it
bool SampleShader::sample(MaterialX::Map i, ImageMap::Channel channel, double& out, double uShift, double vShift) const
{
    const ShadingSample& s = m_sample;
    ImageMap* map = m_material.usableMap(i, m_flags);
    return map &&
           map->sampleValue(s.uMin - uShift, s.vMin - vShift, s.uMax - uShift, s.vMax - vShift, channel, m_time, out);
}

void SampleShader::bendNormals()
{
    const double width = (m_sample.uMax - m_sample.uMin) * m_sample.pixelScale;
    const double height = (m_sample.vMax - m_sample.vMin) * m_sample.pixelScale;
    double here, left, below;
    if (!sample(MaterialX::BumpMap, ImageMap::AlphaOrLuminance, here))
        return;
    const double depth = 3 * m_material.getBumpDepth();
    const double du =
        sample(MaterialX::BumpMap, ImageMap::AlphaOrLuminance, left, width, 0) ? depth * (here - left) : 0;
    const double dv =
        sample(MaterialX::BumpMap, ImageMap::AlphaOrLuminance, below, 0, height) ? depth * (here - below) : 0;
    const auto bend = [&](Vec3& n) {
        n = unit(n + cross(n, m_sample.bitangent) * du - cross(n, m_sample.tangent) * dv);
    };
    bend(m_sample.normal);
    if (has(MaterialX::ReflectionMapFlag))
        std::for_each(m_sample.cornerNormals, m_sample.cornerNormals + 4, bend);
}

void SampleShader::addLight(LightX& light)
{
    const bool isPlain =
        m_style == MaterialX::STANDARD || m_style == MaterialX::WIREFRAME || m_style == MaterialX::HIDDENLINE;
    if (light.getType() == LightX::AMBIENT) {
        const ColorF color = light.getColor() * float(light.getIntensity());
        if (isPlain && has(MaterialX::AmbientFlag))
            m_ambient = m_ambient + color * m_material.getAmbient();
        else if (isPlain && has(MaterialX::DiffuseFlag))
            m_ambient = m_ambient + color * m_surface;
        return;
    }
    if (!has(MaterialX::DiffuseFlag | MaterialX::SpecularFlag))
        return;
    const double shadow = m_style == MaterialX::MATTE ? 1 : light.shadowFactor(m_sample.point, m_plainNormal);
    if (has(MaterialX::DiffuseFlag)) {
        if (m_style == MaterialX::SHADOW_CATCHER) {
            m_diffuse.a += float(std::max(1 - shadow, 0.0));
        } else {
            const double lit = shadow > 0 ? light.attenuatedIntensity(m_sample.point, m_sample.normal) * shadow : 0;
            if (m_style == MaterialX::CARTOON) {
                m_cartoonLight += lit;
                m_diffuse = m_surface;
            } else {
                m_diffuse = m_diffuse + light.getColor() * m_surface * float(lit);
            }
        }
    }
    if (has(MaterialX::SpecularFlag))
        addHighlight(light, shadow);
}

void SampleShader::addHighlight(LightX& light, double shadow)
{
    const ShadingSample& s = m_sample;
    if (m_style != MaterialX::CARTOON) {
        const double amount = m_specularMap * shadow * m_brightness;
        if (amount >= 0)
            m_specular = m_specular + light.illuminate(s.eye, s.point, s.normal, m_sharpness) * float(amount);
        return;
    }
    // A white spot with a narrow soft edge
    const ColorF white{1, 1, 1, 1};
    const double strength = light.illuminate(s.eye, s.point, s.normal, m_sharpness, &white).r;
    if (strength > 0.25)
        m_specular = white;
    else if (strength >= 0.23)
        m_specular = {1, 1, 1, float(mix(1, m_specular.a, std::min((0.25 - strength) * 50, 1.0)) * m_specularMap)};
}

// One of three tones, with narrow soft edges between them
ColorF SampleShader::cartoonTone() const
{
    const ColorF& color = m_diffuse;
    const double lit = m_cartoonLight;
    if (lit >= 0.75)
        return mix(lighten(0.5f, 1, color), color, std::clamp((0.76 - lit) * 100, 0.0, 1.0));
    if (lit >= 0.42)
        return color;
    if (m_mapColor.a > 0)
        return mix(cartoonShadow(color), cartoonShadow(m_mapColor), std::min(m_mapColor.a, 1.0f));
    return mix(color, cartoonShadow(color), std::min((0.42 - lit) * 50, 1.0));
}

// What the reflection map shows in the directions in which the pixel is mirrored. The map holds the whole surroundings:
// u goes round the y axis, v from below to above.
ColorF SampleShader::reflection() const
{
    ImageMap* map = m_material.usableMap(MaterialX::ReflectionMap, m_flags);
    if (!map)
        return {};
    Box2 seen;
    for (int i = 0; i < 4; i++) {
        const Vec3 toEye = unit(m_sample.eye - m_sample.cornerPoints[i]), &n = m_sample.cornerNormals[i];
        const Vec3 mirrored = unit(n * (2 * dot(toEye, n)) - toEye);
        const double turn = std::atan2(-mirrored.x, -mirrored.z) / (2 * M_PI);
        seen.extend(turn < 0 ? turn + 1 : turn, std::asin(std::clamp(mirrored.y, -1.0, 1.0)) / M_PI + 0.5);
    }
    ColorF color;
    if (seen.xmax - seen.xmin <= 0.5)
        return map->sampleColor(seen.xmin, seen.ymin, seen.xmax, seen.ymax, m_time, color) ? color : ColorF();

    // Across the seam: a part at either end of the picture
    ColorF first, last;
    const double firstWidth = seen.xmin, lastWidth = 1 - seen.xmax, width = firstWidth + lastWidth;
    const bool hasFirst = map->sampleColor(0, seen.ymin, seen.xmin, seen.ymax, m_time, first);
    const bool hasLast = map->sampleColor(seen.xmax, seen.ymin, 1, seen.ymax, m_time, last);
    if (!hasFirst || !hasLast)
        return hasFirst ? first : hasLast ? last : ColorF();
    return mix(first, last, width > 0 ? lastWidth / width : 0.5);
}

ColorF SampleShader::shade(const SceneX& scene, bool coverageOnly)
{
    const bool hasLines = m_style == MaterialX::WIREFRAME || m_style == MaterialX::HIDDENLINE;
    const bool isLit = m_style != MaterialX::ABSOLUTE && (!hasLines || m_material.getRespondToLighting());
    ColorF color;
    if (!coverageOnly) {
        const ShadingSample& s = m_sample;
        bendNormals();
        ImageMap* map = m_material.usableMap(MaterialX::ColorMap, m_flags);
        if (map && !map->sampleColor(s.uMin, s.vMin, s.uMax, s.vMax, m_time, m_mapColor))
            m_mapColor = {};
        m_surface = mix(m_material.getDiffuse(), m_mapColor, std::clamp(m_mapColor.a, 0.0f, 1.0f));
        if (isLit) {
            if (!sample(MaterialX::SpecularMap, ImageMap::AlphaOrLuminance, m_specularMap))
                m_specularMap = 1;
            for (SceneMember* member : scene.members(LightMember))
                if (LightX& light = static_cast<LightX&>(*member); light.isEnabled())
                    addLight(light);
            if (m_style == MaterialX::CARTOON && has(MaterialX::DiffuseFlag))
                m_diffuse = cartoonTone();
            color = m_diffuse + m_ambient;
        } else {
            color = m_surface;
        }
    }

    double opacity = 1;
    if (m_style == MaterialX::SHADOW_CATCHER) {
        color.a = m_diffuse.a;
    } else {
        const bool isInColorMap = m_material.getTransparencyMap() == m_material.getColorMap();
        if (sample(MaterialX::TransparencyMap, isInColorMap ? ImageMap::Alpha : ImageMap::AlphaOrLuminance, opacity)) {
            const float o = float(opacity);
            m_specular = m_specular * ColorF{o, o, o, 1};
            color.a = float(opacity * (1 - m_material.getTransparency()));
        } else {
            opacity = 1;
            color.a = has(MaterialX::TransparencyFlag) ? float(1 - m_material.getTransparency()) : 1;
        }
    }
    color.a = std::min(color.a, 1.0f);
    color = color * ColorF{color.a, color.a, color.a, 1};

    const auto add = [&color](const ColorF& light) {
        color = color + ColorF{light.r, light.g, light.b, float(luminance(light))};
    };
    if (m_style != MaterialX::CARTOON)
        add(m_specular);
    else if (const double amount = m_specular.a * m_brightness; amount > 0)
        color = lighten(float(amount), color.a, m_diffuse);
    add(reflection() * float(opacity * m_material.getReflectivity()));

    color.a = std::min(color.a, 1.0f);
    return {std::min(color.r, color.a), std::min(color.g, color.a), std::min(color.b, color.a), color.a};
}

}

ColorF MaterialX::shade(ShadingSample& sample, bool middleFrame, bool coverageOnly)
{
    return SampleShader(*this, sample, middleFrame ? ImageMap::MiddleFrame : currentAnimationSeconds)
        .shade(*scene(), coverageOnly);
}
