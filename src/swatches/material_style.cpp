#include "swatches/material_style.h"

#include "document/app.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "render/scene_renderer.h"
#include "scene/image_map.h"
#include "scene/keywords.h"
#include "scene/light.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "swatches/material_manager.h"
#include "swatches/preset_library.h"
#include "ui/float_color.h"

static constexpr char newName[] = "New Material.";
static constexpr int colorWithoutMaterial = 29;

VolmoMaterialStyle::VolmoMaterialStyle(SceneX* scene) : VolmoStyle(scene, MaterialMember)
{
    reserveName(newName);
}

VolmoMaterialStyle::VolmoMaterialStyle(SceneX* scene, VolmoMaterialStyle& source, const char* name, CopyMode copyMode)
    : VolmoStyle(scene, MaterialMember)
{
    takeCopy(source, *name ? name : newName, copyMode);
}

VolmoMaterialStyle::VolmoMaterialStyle(SceneX* scene, MaterialX& material, CopyMode copyMode)
    : VolmoStyle(scene, MaterialMember)
{
    StyleList& bin = getApp()->materialManager->styles;
    bin.remove(bin.findByName(material.ref()));
    takeMember(material, copyMode);
}

VolmoStyle* VolmoMaterialStyle::copyTo(SceneX* scene, const char* name, CopyMode copyMode)
{
    return new VolmoMaterialStyle(scene, *this, name, copyMode);
}

MaterialX* VolmoMaterialStyle::material() const
{
    return memberAs<MaterialX>(m_member);
}

// ---- Settings

template <class Change>
void VolmoMaterialStyle::edit(bool recordUndo, Change change)
{
    if (MaterialX* edited = material()) {
        if (recordUndo)
            recordUndoChangeOne(edited, true);
        change(*edited);
    }
    setThumbnailDirty(true);
}

void VolmoMaterialStyle::setShadingStyle(int style)
{
    edit(true, [&](MaterialX& material) {
        material.style = style;
        material.textureChanged = 1;
    });
}

void VolmoMaterialStyle::setDiffuseColor(const qvColor& color)
{
    edit(true, [&](MaterialX& material) { material.setDiffuse(toColorF(color)); });
}

void VolmoMaterialStyle::setHighlightSharpness(double value, bool recordUndo)
{
    edit(recordUndo, [&](MaterialX& material) { material.setSpecular(value, highlightBrightness()); });
}

void VolmoMaterialStyle::setHighlightBrightness(double value, bool recordUndo)
{
    edit(recordUndo, [&](MaterialX& material) { material.setSpecular(highlightSharpness(), value); });
}

void VolmoMaterialStyle::setBumpiness(double percent, bool recordUndo)
{
    edit(recordUndo, [&](MaterialX& material) { material.setBumpDepth(percent / 100); });
}

void VolmoMaterialStyle::setTransparency(double percent, bool recordUndo)
{
    edit(recordUndo, [&](MaterialX& material) { material.setTransparency(percent / 100); });
}

void VolmoMaterialStyle::setReflectivity(double percent, bool recordUndo)
{
    edit(recordUndo, [&](MaterialX& material) { material.setReflectivity(percent / 100); });
}

int VolmoMaterialStyle::shadingStyle() const
{
    return material() ? material()->style : MaterialX::STANDARD;
}

qvColor VolmoMaterialStyle::diffuseColor() const
{
    return material() ? toUiColor(material()->getDiffuse()) : qvColor(colorWithoutMaterial);
}

double VolmoMaterialStyle::highlightSharpness() const
{
    double sharpness = 20, brightness;
    if (material())
        material()->getSpecular(sharpness, brightness);
    return sharpness;
}

double VolmoMaterialStyle::highlightBrightness() const
{
    double sharpness, brightness = 0.5;
    if (material())
        material()->getSpecular(sharpness, brightness);
    return brightness;
}

double VolmoMaterialStyle::bumpiness() const
{
    return material() ? material()->getBumpDepth() * 100 : 0;
}

double VolmoMaterialStyle::transparency() const
{
    return material() ? material()->getTransparency() * 100 : 0;
}

double VolmoMaterialStyle::reflectivity() const
{
    return material() ? material()->getReflectivity() * 100 : 0;
}

// ---- Maps

static void setMapFlag(MaterialX& material, MaterialX::Map map, bool on)
{
    const int flag = MaterialX::mapFlag(map);
    material.flags = on ? material.flags | flag : material.flags & ~flag;
    if (map == MaterialX::ColorMap || map == MaterialX::TransparencyMap)
        material.textureChanged = 1;
}

// One for each picture of the host, else a new one.
static ImageMap& mapForPath(SceneX* scene, const char* path)
{
    if (path[0] == '|') {
        ImageMap* present = scene->findImageMap(path);
        return present ? *present : *new ImageMap(scene, path);
    }
    return *new ImageMap(scene, freeName(*scene, "ImageMap").c_str());
}

void VolmoMaterialStyle::setMap(MaterialX::Map map, const char* path, qvPicture* picture)
{
    edit(true, [&](MaterialX& material) {
        material.setMap(map, nullptr);
        if (!path)
            return;
        ImageMap& image = mapForPath(scene(), path);
        image.setImagePath(path);
        if (picture)
            image.setPicture(picture, true);
        material.setMap(map, image.name());
        setMapFlag(material, map, true);
    });
}

void VolmoMaterialStyle::enableMap(MaterialX::Map map, bool on)
{
    edit(false, [&](MaterialX& material) { setMapFlag(material, map, on); });
}

ImageMap* VolmoMaterialStyle::map(MaterialX::Map map) const
{
    return material() ? material()->getMap(map) : nullptr;
}

const char* VolmoMaterialStyle::mapPath(MaterialX::Map map) const
{
    const ImageMap* image = this->map(map);
    const FilePath* path = image ? image->getImagePath() : nullptr;
    return path ? path->text() : nullptr;
}

qvPicture* VolmoMaterialStyle::mapPicture(MaterialX::Map map) const
{
    const ImageMap* image = this->map(map);
    return image ? image->getPicture() : nullptr;
}

bool VolmoMaterialStyle::isMapEnabled(MaterialX::Map map) const
{
    return material() && material()->flags & MaterialX::mapFlag(map);
}

bool VolmoMaterialStyle::hasMissingImages()
{
    return material() && material()->hasMissingImage();
}

void VolmoMaterialStyle::collectMissingImages(Array<ImageFile*>& out)
{
    out.clear();
    if (material())
        material()->collectMissingImageFiles(out);
}

// ---- For others

void VolmoMaterialStyle::applyToMaterial(MaterialX& target)
{
    const MaterialX* source = material();
    if (!source || source == &target)
        return;
    constexpr int copied =
        MaterialX::AmbientFlag | MaterialX::DiffuseFlag | MaterialX::SpecularFlag | MaterialX::TransparencyFlag;
    target.flags = (target.flags & ~copied) | (source->flags & copied);
    target.setAmbient(source->getAmbient());
    target.setDiffuse(source->getDiffuse());
    target.setSpecular(highlightSharpness(), highlightBrightness());
    target.setTransparency(source->getTransparency());
    target.setReflectivity(source->getReflectivity());
    target.setBumpDepth(source->getBumpDepth());
    const MaterialX copy(target.scene(), *source, CopyForLibrary); // knows which maps the two can share
    for (MaterialX::Map slot : {MaterialX::ColorMap, MaterialX::SpecularMap, MaterialX::BumpMap,
                                MaterialX::TransparencyMap, MaterialX::ReflectionMap}) {
        const ImageMap* image = copy.getMap(slot);
        target.setMap(slot, image ? image->name() : nullptr);
        if (image)
            setMapFlag(target, slot, isMapEnabled(slot));
    }
}

void VolmoMaterialStyle::applyToPreset(VolmoMaterialStyle& target)
{
    if (!target.material() || &target == this)
        return;
    recordUndoChangeOne(target.material(), true);
    applyToMaterial(*target.material());
    target.setPictureFrom(*this);
    if (target.shadingStyle() != shadingStyle()) // which it keeps
        target.setThumbnailDirty(true);
}

// ---- Picture and text

qvPicture* VolmoMaterialStyle::renderThumbnail(int width, int height)
{
    if (!material())
        return nullptr;
    SceneX& balls = *getApp()->prefs->materialPreviewScene;
    balls.deleteUnusedMembers();
    MaterialX& shown = *balls.findMaterial("ballMtl");
    shown.assign(*material());
    shown.setThickenSilhouette(false);
    if (shown.style == MaterialX::WIREFRAME || shown.style == MaterialX::HIDDENLINE)
        shown.setLineWidth(1);
    balls.lightAt(2)->setFlag(shown.style == MaterialX::CARTOON, LightX::Disabled);
    RenderContext context;
    sceneRenderer().prepareSwatchRender(context, &balls, width, height);
    return renderPicture(balls, context, swatchBackdrop(0));
}

int VolmoMaterialStyle::write(CommandIO& io)
{
    if (!material())
        return -1;
    VolmoStyle::write(io);
    return writeMember(io, "Material Swatch");
}
