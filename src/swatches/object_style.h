// The preset of an object style: depth, bevels and materials of extruded objects.
#pragma once

#include "swatches/style.h"

class ObjectXStyle;

class VolmoObjectStyle : public VolmoStyle
{
public:
    explicit VolmoObjectStyle(SceneX* scene); // for one that is read: with a free name, but no extrusion style yet
    VolmoObjectStyle(SceneX* scene, VolmoObjectStyle& source, const char* name, CopyMode copyMode);
    // Takes the place of the bin's preset of that name. A copy only from another scene.
    VolmoObjectStyle(SceneX* scene, ObjectXStyle& style, bool useDefaultScene, CopyMode copyMode);

    ObjectXStyle* extrusionStyle() const; // null: it is gone
    bool needsUpdate = false;             // its picture is out of date. Files keep that
    bool useDefaultScene = true;          // its picture shows the sample object, not the selected ones

    VolmoStyle* copyTo(SceneX* scene, const char* name, CopyMode copyMode) override;
    qvPicture* thumbnail(int width, int height) override;
    qvPicture* renderThumbnail(int width, int height) override;
    bool hasMissingImages() override;
    void collectMissingImages(Array<ImageFile*>& out) override;
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "VolmoObjectStyle"; }

protected:
    bool readScene(CommandIO& io) override;
};
