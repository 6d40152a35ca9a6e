// The preset of a material: its settings as the panels show them, percentages and texture pictures.
#pragma once

#include "scene/material.h"
#include "swatches/style.h"
#include "ui/color.h"

class VolmoMaterialStyle : public VolmoStyle
{
public:
    explicit VolmoMaterialStyle(SceneX* scene); // for one that is read: with a free name, but no material yet
    VolmoMaterialStyle(SceneX* scene, VolmoMaterialStyle& source, const char* name, CopyMode copyMode);
    // Takes the place of the bin's preset of that name. A copy only from another scene.
    VolmoMaterialStyle(SceneX* scene, MaterialX& material, CopyMode copyMode);

    MaterialX* material() const; // null: it is gone. The setters then do nothing

    // These record an undo step.
    void setShadingStyle(int style); // MaterialX::Style
    void setDiffuseColor(const qvColor& color);
    void setMap(MaterialX::Map map, const char* path, qvPicture* picture); // copied; without a path the map goes
    // These only when it is wanted.
    void setHighlightSharpness(double value, bool recordUndo);
    void setHighlightBrightness(double value, bool recordUndo); // 0 to 1
    void setBumpiness(double percent, bool recordUndo);
    void setTransparency(double percent, bool recordUndo);
    void setReflectivity(double percent, bool recordUndo);
    // This one never.
    void enableMap(MaterialX::Map map, bool on);

    int shadingStyle() const;
    qvColor diffuseColor() const;
    double highlightSharpness() const, highlightBrightness() const;
    double bumpiness() const, transparency() const, reflectivity() const; // percent
    ImageMap* map(MaterialX::Map map) const;                              // these three: null without one
    const char* mapPath(MaterialX::Map map) const;
    qvPicture* mapPicture(MaterialX::Map map) const;
    bool isMapEnabled(MaterialX::Map map) const;

    void applyToMaterial(MaterialX& target);
    void applyToPreset(VolmoMaterialStyle& target); // with undo and thumbnail

    VolmoStyle* copyTo(SceneX* scene, const char* name, CopyMode copyMode) override;
    qvPicture* renderThumbnail(int width, int height) override;
    bool hasMissingImages() override;
    void collectMissingImages(Array<ImageFile*>& out) override;
    int write(CommandIO& io) override;
    const char* className() const override { return "VolmoMaterialStyle"; }

private:
    template <class Change>
    void edit(bool recordUndo, Change change); // of the material; the picture is then out of date
};
