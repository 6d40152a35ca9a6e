// Lights: placed and aimed like cameras. They shine along their -z axis.
//
// The light operations are made for the shading, which asks them for every sample.
#pragma once

#include "core/color.h"
#include "scene/camera.h"

class ShadowMap;

class LightX : public Camera
{
public:
    enum Type { POINT, DIRECTIONAL, SPOT, AMBIENT };
    enum Falloff { ABRUPT, LINEAR, INVERSE_SQUARE, NONE };

    LightX(SceneX* scene, const char* name);
    LightX(SceneX* scene, const char* name, LightX& other);
    LightX(SceneX* scene, LightX& other); // a copy for any copy mode
    void copyFrom(LightX& other);         // the camera's part too; never the shadow map

    void setType(int type); // unknown ones change nothing
    int getType() const { return m_settings.type; }
    void setColor(const ColorF& color) { m_settings.color = color; }
    const ColorF& getColor() const { return m_settings.color; }
    void setIntensity(double intensity) { m_settings.intensity = intensity; }
    double getIntensity() const { return m_settings.intensity; }
    void setFalloff(int falloff); // unknown ones change nothing
    int getFalloff() const { return m_settings.falloff; }
    void setDistance(double reach) override { m_settings.distance = reach; } // for ABRUPT and LINEAR
    double getDistance() const override { return m_settings.distance; }

    // The cone of a spot light, from its axis: full strength within `inner`, none beyond `outer`. At most 90 degrees.
    void setAngles(double inner, double outer);
    void getAngles(double& inner, double& outer) const;

    void setShadow(bool on) { m_settings.shadow = on; }
    bool isShadowOn() const { return m_settings.shadow; }
    void setShadowSoftness(int softness); // 1 to 100
    int getShadowSoftness() const { return m_settings.shadowSoftness; }
    void setShadowDarkness(double darkness) { m_settings.shadowDarkness = darkness; } // 1: shadows are black
    double getShadowDarkness() const { return m_settings.shadowDarkness; }
    void setShadowMapXRes(int cells) { m_settings.shadowMapXRes = cells; }
    void setShadowMapYRes(int cells) { m_settings.shadowMapYRes = cells; }

    // The render's, for as long as it lasts.
    void setShadowMap(ShadowMap* map) { m_shadowMap = map; }
    ShadowMap* getShadowMap() const { return m_shadowMap; }

    // Call it before the operations below whenever the light may have turned.
    int updateDirection();                                   // 0
    const Vec3& getDirection() const { return m_direction; } // towards the light; only of DIRECTIONAL and SPOT lights

    // Not for AMBIENT lights. The first is the share of light that reaches a point, 1 without a shadow map; it takes
    // the surface's own normal, not one that a bump map has bent. The second is how brightly a surface is lit there;
    // the third the highlight, in the colour given or else the light's.
    double shadowFactor(const Vec3& point, const Vec3& normal);
    float attenuatedIntensity(const Vec3& point, const Vec3& normal);
    ColorF illuminate(const Vec3& eye, const Vec3& point, const Vec3& normal, double sharpness,
                      const ColorF* color = nullptr);

    bool sameSettings(SceneMember& other) override;
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "LightX"; }

private:
    struct Settings {
        int type = POINT;
        ColorF color{1, 1, 1, 1};
        double intensity = 1;
        int falloff = NONE;
        double distance = 5000;
        double innerCos = 1, outerCos = 1;
        bool shadow = false;
        int shadowSoftness = 6;
        double shadowDarkness = 0.8;
        int shadowMapXRes = 512, shadowMapYRes = 512;
    };

    double strengthAt(const Vec3& point, Vec3& toLight);

    Settings m_settings;
    Vec3 m_direction;
    ShadowMap* m_shadowMap = nullptr;
};
