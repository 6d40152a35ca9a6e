#include "scene/light.h"

#include "render/shadow_map.h"
#include "scene/keywords.h"

#include <algorithm>
#include <cmath>

static const double radiansPerDegree = 0.01745329278;

static const char* const typeWords[] = {"POINT", "DIRECTIONAL", "SPOT", "AMBIENT"};
static const char* const falloffWords[] = {"ABRUPT", "LINEAR", "INVERSE_SQUARE", "NONE"};

// ---- Settings

LightX::LightX(SceneX* scene, const char* name) : Camera(scene, LightMember, name)
{
    setAngles(15, 30);
}

LightX::LightX(SceneX* scene, const char* name, LightX& other)
    : Camera(scene, LightMember, name, other), m_settings(other.m_settings)
{
}

LightX::LightX(SceneX* scene, LightX& other) : Camera(scene, other), m_settings(other.m_settings) {}

void LightX::copyFrom(LightX& other)
{
    Camera::copyFrom(other);
    m_settings = other.m_settings;
    m_shadowMap = nullptr;
}

void LightX::setType(int type)
{
    if (type >= POINT && type <= AMBIENT)
        m_settings.type = type;
}

void LightX::setFalloff(int falloff)
{
    if (falloff >= ABRUPT && falloff <= NONE)
        m_settings.falloff = falloff;
}

void LightX::setShadowSoftness(int softness)
{
    m_settings.shadowSoftness = std::clamp(softness, 1, 100);
}

void LightX::setAngles(double inner, double outer)
{
    m_settings.innerCos = std::cos(std::min(inner, 90.0) * radiansPerDegree);
    m_settings.outerCos = std::min(std::cos(std::min(outer, 90.0) * radiansPerDegree), m_settings.innerCos);
}

void LightX::getAngles(double& inner, double& outer) const
{
    inner = std::acos(m_settings.innerCos) / radiansPerDegree;
    outer = std::acos(m_settings.outerCos) / radiansPerDegree;
}

bool LightX::sameSettings(SceneMember& member)
{
    const Settings &a = m_settings, &b = static_cast<LightX&>(member).m_settings;
    const auto same = [](double x, double y) { return std::abs(x - y) <= 0.001; };
    return a.type == b.type && a.falloff == b.falloff && a.shadow == b.shadow && a.shadowSoftness == b.shadowSoftness &&
           same(a.color.r, b.color.r) && same(a.color.g, b.color.g) && same(a.color.b, b.color.b) &&
           same(a.color.a, b.color.a) && same(a.intensity, b.intensity) && same(a.distance, b.distance) &&
           same(a.innerCos, b.innerCos) && same(a.outerCos, b.outerCos) && same(a.shadowDarkness, b.shadowDarkness);
}

// ---- Lighting

int LightX::updateDirection()
{
    if (getType() == DIRECTIONAL || getType() == SPOT) {
        Matrix4 toLight;
        invertMatrix(toLight, worldMatrix());
        m_direction = unit({toLight.m[0][2], toLight.m[1][2], toLight.m[2][2]});
    }
    return 0;
}

// How strong the light is at a point, whichever way the surface there looks; and the direction to the light.
double LightX::strengthAt(const Vec3& point, Vec3& toLight)
{
    const Settings& s = m_settings;
    double strength = s.intensity;
    toLight = m_direction;
    if (s.type != DIRECTIONAL || s.falloff != NONE) { // the place is costly: it is looked up through all parents
        Vec3 way;
        double distance;
        normalizeVec3(way, worldMatrix().translation() - point, &distance);
        if (s.type != DIRECTIONAL)
            toLight = way;
        if (s.falloff == INVERSE_SQUARE)
            strength /= std::max(distance * distance, 1e-6);
        else if (s.falloff != NONE && distance > s.distance)
            return 0;
        else if (s.falloff == LINEAR)
            strength *= 1 - distance / s.distance;
    }
    if (s.type == SPOT) {
        const double cosine = dot(toLight, m_direction);
        if (cosine < s.outerCos)
            return 0;
        if (cosine < s.innerCos) {
            const double t = (cosine - s.outerCos) / (s.innerCos - s.outerCos);
            strength *= t * t * (3 - 2 * t);
        }
    }
    return strength > 0 ? strength : 0;
}

float LightX::attenuatedIntensity(const Vec3& point, const Vec3& normal)
{
    Vec3 toLight;
    const double strength = strengthAt(point, toLight);
    const float lit = float(dot(toLight, normal) * strength);
    return lit > 0 ? lit : 0;
}

ColorF LightX::illuminate(const Vec3& eye, const Vec3& point, const Vec3& normal, double sharpness, const ColorF* color)
{
    Vec3 toLight;
    const double strength = strengthAt(point, toLight);
    if (strength == 0)
        return {};
    if (m_settings.type == SPOT)
        toLight = m_direction;
    const double h = dot(unit(unit(eye - point) + toLight), unit(normal));
    if (!(h > 0))
        return {};
    const float s = float(strength * h / (h + sharpness - h * sharpness)); // close to h to the power of the sharpness
    return (color ? *color : m_settings.color) * s;
}

double LightX::shadowFactor(const Vec3& point, const Vec3& normal)
{
    if (!m_shadowMap)
        return 1;
    const ShadowMap& map = *m_shadowMap;
    const Vec3 seen = point * map.viewMatrix();
    const Vec3 side = normal * map.viewMatrix() - map.viewMatrix().translation(); // the normal as the light sees it
    const double depth = -seen.z;
    double x, y, width, height; // from 0 to 1 across the map, and how far that reaches
    double facing = side.z;
    if (m_settings.type == DIRECTIONAL) {
        double x0, y0, z0, x1, y1, z1;
        map.bounds(x0, y0, z0, x1, y1, z1);
        width = x1 - x0;
        height = y1 - y0;
        x = (seen.x - x0) / width;
        y = (seen.y - y0) / height;
    } else {
        width = height = std::max(depth, 0.001) / map.scale;
        x = seen.x / width + 0.5;
        y = seen.y / height + 0.5;
        facing = -dot(side, seen) / std::max(depth, 0.001);
    }
    Vec2 slope;
    if (std::abs(facing) > 1e-4) // else the light runs along the surface
        slope = {side.x * width / map.width / facing, side.y * height / map.height / facing};
    const double lit = map.litFraction(x * map.width, y * map.height, depth, slope);
    return lit >= 1 ? lit : 1 - (1 - lit) * m_settings.shadowDarkness;
}

// ---- Text

int LightX::write(CommandIO& io)
{
    Camera::write(io);
    const Settings& s = m_settings;
    io.print("type %s\n", typeWords[s.type]);
    if (s.type != AMBIENT)
        io.printNumbers("distance", s.distance);
    if (s.type == SPOT) {
        double inner, outer;
        getAngles(inner, outer);
        io.print("angles %f %f\n", inner, outer); // kept as cosines, which cost them the last digits
    }
    if (s.type != AMBIENT)
        io.print("falloff %s\n", falloffWords[s.falloff]);
    io.printNumbers("color", s.color.r, s.color.g, s.color.b, s.color.a);
    io.printNumbers("intensity", s.intensity);
    if (s.type == AMBIENT)
        return 0;
    io.print("shadow %d\n", s.shadow);
    io.print("shadow-softness %d\n", s.shadowSoftness);
    io.printNumbers("shadow-darkness", s.shadowDarkness);
    io.print("shadowmap-xres %d\n", s.shadowMapXRes);
    return io.print("shadowmap-yres %d\n", s.shadowMapYRes);
}

static int readType(CommandIO& io, CommandEnabler& light)
{
    const int type = readWord(io, typeWords);
    static_cast<LightX&>(light).setType(type);
    return std::min(type, 0);
}

static int readFalloff(CommandIO& io, CommandEnabler& light)
{
    const int falloff = readWord(io, falloffWords);
    static_cast<LightX&>(light).setFalloff(falloff);
    return std::min(falloff, 0);
}

static int readAngles(CommandIO& io, CommandEnabler& light)
{
    double angles[2];
    if (!io.readVec2(angles))
        static_cast<LightX&>(light).setAngles(angles[0], angles[1]);
    return 0;
}

static int readShadow(CommandIO& io, CommandEnabler& light)
{
    int on;
    if (io.readInt(on))
        return -1;
    static_cast<LightX&>(light).setShadow(on == 1);
    return 0;
}

Registry& LightX::keywordTable()
{
    // "distance" is among the camera's keywords. It sets the reach, so the light's line, which comes later, wins.
    static Registry& table =
        newKeywordTable(addCameraKeywords, {
                                               {"type", readType},
                                               {"color", setting<&LightX::setColor>},
                                               {"intensity", setting<&LightX::setIntensity>},
                                               {"falloff", readFalloff},
                                               {"angles", readAngles},
                                               {"shadow", readShadow},
                                               {"shadow-softness", setting<&LightX::setShadowSoftness>},
                                               {"shadow-darkness", setting<&LightX::setShadowDarkness>},
                                               {"shadowmap-xres", setting<&LightX::setShadowMapXRes>},
                                               {"shadowmap-yres", setting<&LightX::setShadowMapYRes>},
                                           });
    return table;
}
