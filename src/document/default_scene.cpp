#include "document/default_scene.h"

#include "document/member_names.h"
#include "modeling/extrusion_style.h"
#include "modeling/outline_profiles.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "swatches/preset_library.h"

#include <cstdlib>
#include <cstring>
#include <string>

// ---- Built-in bevels

static constexpr char standardBevel[] = "Bevel, Medium";

int libraryProfileIndex(const char* name)
{
    for (const char* wanted : {name, standardBevel})
        for (int i = 0; i < PresetLibrary::profileCount(); i++)
            if (!std::strcmp(PresetLibrary::profileName(i), wanted))
                return i;
    return -1;
}

Profile* libraryProfileInScene(SceneX* scene, int i)
{
    const char* name = PresetLibrary::profileName(i);
    if (!scene || !name)
        return nullptr;
    if (Profile* present = scene->findProfile(name))
        return present;
    for (SceneMember* member : scene->members(ProfileMember)) // numbered, when something else has its name
        if (auto* present = dynamic_cast<ProfileL*>(member); present && present->libraryIndex() == i)
            return present;
    auto* profile = new ProfileL(scene, name);
    profile->setLibraryIndex(i);
    profile->loadOutline();
    return profile;
}

// ---- Views and lenses

void applyViewPreset(Camera* camera, int preset, bool fitAll, bool localBounds)
{
    static const struct {
        Vec3 eye;
        double distance, tumbleLeftRight, tumbleUpDown;
    } views[] = {
        {{0, 0, 500}, 500, 0, 0},          // FrontView
        {{500, 0, 0}, 500, 90, 0},         // RightView
        {{-500, 0, 0}, 500, -90, 0},       // LeftView
        {{0, 500, 0}, 500, 0, -90},        // TopView
        {{300, 500, 500}, 768, 30, -20},   // HighRightView
        {{300, -500, 500}, 768, 30, 20},   // LowRightView
        {{-300, 500, 500}, 768, -30, -20}, // HighLeftView
        {{-300, -500, 500}, 768, -30, 20}, // LowLeftView
        {{0, 0, 9}, 9, 0, 0},              // LightEditorView
    };
    if (!camera || preset < FrontView || preset > LightEditorView)
        return;
    CameraState state;
    state.eye = views[preset].eye;
    state.distance = views[preset].distance;
    state.tumbleLeftRight = views[preset].tumbleLeftRight;
    state.tumbleUpDown = views[preset].tumbleUpDown;
    camera->setState(state, false);
    constexpr double margin = 0.1;
    if (fitAll)
        camera->frameAll(margin, localBounds);
    else
        camera->frameSelection(margin, localBounds);
}

static void setPerspectiveLens(Camera& camera, int millimetres)
{
    camera.setProjection(Camera::PERSPECTIVE);
    camera.setAperture(35);
    camera.setLens(millimetres);
}

void applyLensPreset(Camera* camera, int preset)
{
    static const int lenses[] = {0, 12, 28, 50, 85, 200, 1000};
    if (!camera || preset < OrthographicLens || preset > WildlifeLens)
        return;
    camera->setLensType(std::to_string(preset).c_str());
    if (preset != OrthographicLens)
        return setPerspectiveLens(*camera, lenses[preset]);
    camera->setProjection(Camera::ORTHOGRAPHIC);
    camera->setAperture(200);
}

void applyLensText(Camera* camera, const char* text)
{
    if (!camera)
        return;
    if (*text != '#')
        return applyLensPreset(camera, std::atoi(text));
    setPerspectiveLens(*camera, std::atoi(text + 1));
    camera->setLensType(text);
}

// ---- Lights

static const struct {
    const char* name;
    int type;
    ColorF color;
    double intensity;
    Vec3 rotation;
    bool on;
} rig[] = {
    {"Ambient", LightX::AMBIENT, {0.099992f, 0.099992f, 0.099992f, 1}, 1, {}, true},
    {"Light 1", LightX::DIRECTIONAL, {1, 1, 1, 1}, 1, {-38.1, -42.2, 0}, true},
    {"Light 2", LightX::DIRECTIONAL, {1, 0.87f, 0.698f, 1}, 0.8, {48.38, 94.154, 0}, true},
    {"Light 3", LightX::DIRECTIONAL, {1, 0.71f, 0.63f, 1}, 0.3, {10.588, -170, 0}, true},
    {"Light 4", LightX::DIRECTIONAL, {0.39215f, 0.333f, 0.25882f, 1}, 0.8, {0, 180, 0}, false},
    {"Light 5", LightX::DIRECTIONAL, {0.39215f, 0.333f, 0.25882f, 1}, 0.8, {0, 180, 0}, false},
    {"Light 6", LightX::DIRECTIONAL, {0.39215f, 0.333f, 0.25882f, 1}, 0.8, {0, 180, 0}, false},
};

static int lightsIn(LightRig kind)
{
    return kind == ThreeLights ? 3 : std::size(rig);
}

void createDefaultLights(SceneX* scene, LightRig kind)
{
    for (int i = 0; i < lightsIn(kind); i++)
        new LightX(scene, rig[i].name);
    configureLightRig(scene, kind);
}

void configureLightRig(SceneX* scene, LightRig kind)
{
    for (int i = 0; i < lightsIn(kind); i++) {
        LightX* light = scene->lightAt(i);
        if (!light)
            return;
        light->setType(rig[i].type);
        light->setFalloff(LightX::NONE);
        light->setColor(rig[i].color);
        light->setIntensity(rig[i].intensity);
        if (rig[i].type != LightX::AMBIENT)
            light->transform().setRotation(rig[i].rotation);
        light->setFlag(!rig[i].on, DAGNode::Disabled);
    }
}

// ---- The default scene

static constexpr char defaultMaterial[] = "defaultMtl", defaultStyle[] = "defaultObjXStyle";

void keepDefaultMembers(SceneX* scene)
{
    if (MaterialX* material = scene->findMaterial(defaultMaterial))
        material->keep = 1;
    if (ObjectXStyle* style = scene->findObjectStyle(defaultStyle))
        style->keep = 1;
}

bool isStandardMember(const SceneMember& member)
{
    const bool isHostPicture = member.memberType() == ImageMapMember && member.name()[0] == '|';
    return !std::strcmp(member.name(), defaultMaterial) || !std::strcmp(member.name(), defaultStyle) ||
           dynamic_cast<const ProfileL*>(&member) || isHostPicture;
}

std::unique_ptr<SceneX> makeDefaultScene(const char* name, bool withBevel)
{
    auto scene = std::make_unique<SceneX>(name);
    char group[256];
    groupTagName(0, group);
    new Group(scene.get(), group);

    auto* camera = new CameraX(scene.get(), "dflt_cam");
    camera->setEye({300, 200, 300});
    camera->setFieldOfView(50);
    camera = new CameraX(scene.get(), "profile_cam");
    applyViewPreset(camera, FrontView, true, false);
    applyLensPreset(camera, OrthographicLens);
    camera = new CameraX(scene.get(), "lighting_cam");
    applyViewPreset(camera, LightEditorView, true, false);
    applyLensPreset(camera, PortraitLens);

    new MaterialX(scene.get(), defaultMaterial);
    auto* style = new ObjectXStyle(scene.get(), defaultStyle); // its holes follow the perimeter's bevel
    if (Profile* bevel = withBevel ? libraryProfileInScene(scene.get(), libraryProfileIndex(standardBevel)) : nullptr)
        style->setPerimProfile(bevel->name());
    keepDefaultMembers(scene.get());
    createDefaultLights(scene.get(), FullRig);
    return scene;
}
