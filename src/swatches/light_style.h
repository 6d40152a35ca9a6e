// The preset of a light.
#pragma once

#include "swatches/style.h"

class LightX;

class VolmoLightStyle : public VolmoStyle
{
public:
    explicit VolmoLightStyle(SceneX* scene); // for one that is read: with a free name, but no light yet
    VolmoLightStyle(SceneX* scene, VolmoLightStyle& source, const char* name, CopyMode copyMode);
    VolmoLightStyle(SceneX* scene, LightX& light, CopyMode copyMode); // a copy only from another scene

    LightX* light() const;                       // null: it is gone
    void applyToLight(LightX& target);           // which stays on or off
    void applyToPreset(VolmoLightStyle& target); // with undo and thumbnail; beeps when only one is ambient

    VolmoStyle* copyTo(SceneX* scene, const char* name, CopyMode copyMode) override;
    qvPicture* renderThumbnail(int width, int height) override;
    int write(CommandIO& io) override;
    const char* className() const override { return "VolmoLightStyle"; }
};
