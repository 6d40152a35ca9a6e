// How a surface looks: colours, highlight, transparency, up to five image maps, and a style that changes it all.
#pragma once

#include "core/color.h"
#include "scene/member.h"
#include "scene/texture_owner.h"

class ImageFile;
class ImageMap;
struct ElementKey;
struct ShadingSample;

class MaterialX : public SceneMember, public TextureOwner
{
public:
    enum Style {
        STANDARD,
        ABSOLUTE,       // the plain colour, unlit
        CARTOON,        // three flat tones
        MATTE,          // hides what is behind it and is clear itself
        SHADOW_CATCHER, // shows nothing but the shadows on it
        WIREFRAME,
        HIDDENLINE
    };
    enum Flags {
        AmbientFlag = 1,
        DiffuseFlag = 2,
        SpecularFlag = 4,
        TransparencyFlag = 8,
        ColorMapFlag = 0x10,
        ReflectionMapFlag = 0x20,
        TransparencyMapFlag = 0x40,
        BumpMapFlag = 0x80,
        SpecularMapFlag = 0x400
    };
    enum Needs { NeedsTexture = 1, NeedsTangents = 2, NeedsCorners = 4 };

    MaterialX(SceneX* scene, const char* name);
    MaterialX(SceneX* scene, const char* name, const MaterialX& other); // uses the same maps
    // Mode 5 shares the references to the maps. In the others, a map of the same name in the target scene is used when
    // it shows the same picture (never with CopyWithinScene; with CopyOver it takes the other's settings), else a copy.
    MaterialX(SceneX* scene, const MaterialX& other, CopyMode copyMode);
    ~MaterialX() override;

    void setDefaults();                    // all settings as in a new material, without maps
    void assign(const MaterialX& other);   // all settings; maps of the same names take the other's
    void copyInto(const MaterialX& other); // all settings; maps of the same names stay as they are

    void setAmbient(const ColorF& color) { m_settings.ambient = color; }
    const ColorF& getAmbient() const { return m_settings.ambient; }
    void setDiffuse(const ColorF& color);
    const ColorF& getDiffuse() const { return m_settings.diffuse; }
    void setSpecular(double sharpness, double brightness);
    void getSpecular(double& sharpness, double& brightness) const;
    void setTransparency(double value) { m_settings.transparency = value; } // 0 opaque, 1 clear
    double getTransparency() const { return m_settings.transparency; }
    void setBumpDepth(double value) { m_settings.bumpDepth = value; }
    double getBumpDepth() const { return m_settings.bumpDepth; }
    void setReflectivity(double value) { m_settings.reflectivity = value; }
    double getReflectivity() const { return m_settings.reflectivity; }

    // Lines, for WIREFRAME and HIDDENLINE
    void setLineWidth(double pixels) { m_settings.lineWidth = pixels; }
    double getLineWidth() const { return m_settings.lineWidth; }
    void setLineWidth2(double pixels) { m_settings.lineWidth2 = pixels; } // what a thick silhouette adds
    double getLineWidth2() const { return m_settings.lineWidth2; }
    void setThickenSilhouette(bool on) { m_settings.thickenSilhouette = on; }
    bool getThickenSilhouette() const { return m_settings.thickenSilhouette; }
    void setRespondToLighting(bool on) { m_settings.respondToLighting = on; }
    bool getRespondToLighting() const { return m_settings.respondToLighting; }

    // The surfaces between the lines of HIDDENLINE: a companion material shows them in one colour.
    void setUseHiddenFillMaterial(bool on) { m_settings.useHiddenFillMaterial = on; }
    bool getUseHiddenFillMaterial() const { return m_settings.useHiddenFillMaterial; }
    void setHiddenFillColor(const ColorF& color);
    const ColorF& getHiddenFillColor() const { return m_settings.hiddenFillColor; }
    MaterialX* hiddenFillMaterial(); // made when it is first needed; null without a fill

    // Maps, by member name. A map is used while its flag is set, too. Null takes the map away and clears the flag; a
    // name leaves the flag as it is.
    enum Map { ColorMap, BumpMap, SpecularMap, ReflectionMap, TransparencyMap, MapCount };
    void setMap(Map map, const char* name);
    static int mapFlag(Map map);     // of Flags
    ImageMap* getMap(Map map) const; // null when there is none
    void setColorMap(const char* name) { setMap(ColorMap, name); }
    void setSpecularMap(const char* name) { setMap(SpecularMap, name); }
    void setTransparencyMap(const char* name) { setMap(TransparencyMap, name); }
    void setReflectionMap(const char* name) { setMap(ReflectionMap, name); }
    void setBumpMap(const char* name) { setMap(BumpMap, name); }
    ImageMap* getColorMap() const { return getMap(ColorMap); }
    ImageMap* getSpecularMap() const { return getMap(SpecularMap); }
    ImageMap* getTransparencyMap() const { return getMap(TransparencyMap); }
    ImageMap* getReflectionMap() const { return getMap(ReflectionMap); }
    ImageMap* getBumpMap() const { return getMap(BumpMap); }
    // The same, but null too when the file is missing or the map's flag isn't set.
    ImageMap* usableMap(Map map) const { return usableMap(map, flags); }
    ImageMap* usableMap(Map map, int flags) const;

    bool hasMissingImage() const; // a map in use has no file, or a missing one
    void collectMissingImageFiles(Array<ImageFile*>& out) const;
    bool usesExternalMap() const; // one of the maps is a picture of the host

    // False for a default material, though nothing shows through it.
    bool isOpaque() const { return !(flags & TransparencyFlag); }
    void vertexDataNeeds(ElementKey& key) const; // sets key.needs to what `shade` will read, see Needs

    // The colour of a sample, premultiplied. It changes the sample's normals when there is a bump map: give each
    // surface its own copy. `middleFrame`: movies at their middle frame. `coverageOnly`: black with the right alpha.
    ColorF shade(ShadingSample& sample, bool middleFrame, bool coverageOnly);

    void markReferences() override;
    bool referencesFit(SceneX* other) override;
    void uniquifyReferences(SceneX* other) override;
    bool sameSettings(SceneMember& other) override;
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "MaterialX"; }

    int flags = DiffuseFlag | SpecularFlag | TransparencyFlag;
    int style = STANDARD;
    unsigned char textureChanged = 0; // the drawing shall make the material's texture anew, and clear this

private:
    struct Settings {
        ColorF ambient{0.15f, 0.15f, 0.15f, 1}, diffuse{0.8f, 0.8f, 0.8f, 1};
        double highlightSharpness = 80, highlightBrightness = 0.2;
        double transparency = 0, bumpDepth = 0, reflectivity = 0;
        double lineWidth = 1, lineWidth2 = 1;
        bool respondToLighting = true, thickenSilhouette = true, useHiddenFillMaterial = false;
        ColorF hiddenFillColor{1, 1, 1, 1};
    };

    void copySettings(const MaterialX& other);
    void takeMaps(const MaterialX& other, bool overwrite);
    ImageMap& mapForCopy(ImageMap& map, CopyMode copyMode);
    void deleteHiddenFillMaterial();

    Settings m_settings;
    NamedRef m_maps[MapCount];
    NamedRef m_hiddenFillMaterial;
};

// What a slot of a copy shall refer to in its scene. With CopyShared that is the very material; else the one of the
// same name or, where there is none and in the modes that duplicate, a new copy. With CopyOver the one that is there
// takes the other's settings.
NamedRef materialForCopy(SceneX* scene, const NamedRef& source, CopyMode copyMode, bool duplicate = false);
