// The preset of a lighting: all lights of a scene, in a scene of its own.
#pragma once

#include "swatches/style.h"

class VolmoLightingStyle : public VolmoStyle
{
public:
    VolmoLightingStyle(SceneX* scene, SceneX* source); // with copies of the source's lights; null: none yet
    VolmoLightingStyle(SceneX* scene, VolmoLightingStyle& source, const char* name, CopyMode copyMode);
    ~VolmoLightingStyle() override;

    SceneX* styleScene() const; // its own one, with the lights; null: none

    VolmoStyle* copyTo(SceneX* scene, const char* name, CopyMode copyMode) override;
    bool hasContent() const override { return m_lights != nullptr; }
    bool rename(const char* name) override; // without undo
    qvPicture* renderThumbnail(int width, int height) override;
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "VolmoLightingStyle"; }

protected:
    bool readScene(CommandIO& io) override;

private:
    void copyLights(SceneX& source, CopyMode copyMode);
    void takeName(const char* name);

    std::unique_ptr<SceneX> m_lights;
};
