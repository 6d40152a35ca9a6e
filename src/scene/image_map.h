// A picture or movie as one of the maps of a material: which file, which part of the texture plane it covers, and how
// the time of the scene runs in a movie.
//
// image_map.cpp has settings, copies and text; map_sampling.cpp all that asks the texture cache.
#pragma once

#include "core/color.h"
#include "core/file_path.h"
#include "scene/member.h"

class ImageFile;
class TextureSampler;
class qvPicture;

class ImageMap : public SceneMember
{
public:
    ImageMap(SceneX* scene, const char* name);
    ImageMap(SceneX* scene, const char* name, const ImageMap& other);
    // Mode 5 shares the reference to the image file. In the others, a file of the same name in the target scene is used
    // when it shows the same still picture (never with CopyWithinScene), else a copy.
    ImageMap(SceneX* scene, const ImageMap& other, CopyMode copyMode);

    void copyFrom(const ImageMap& other); // all but forceAlpha; a file of the same name takes the other's settings
    void copySettingsByName(const ImageMap& other); // the domain, and the file of the same name as it is

    // The image file. Without one, these give null.
    void setImageFileName(const char* name); // null: none
    ImageFile* getImageFile() const;
    const FilePath* getImagePath() const;
    void setImagePath(const FilePath& path);        // shares the file of a still picture, else makes one
    void holdFile(const FilePath& path);            // the same, but the user hears nothing of a file that can't be read
    qvPicture* getPicture() const;                  // the file's thumbnail
    void setPicture(qvPicture* picture, bool copy); // without `copy` the map takes the picture

    // The texture coordinates that the whole picture covers. Without width or height there is nothing to sample.
    struct Domain {
        double uMin = 0, uMax = 1, vMin = 0, vMax = 1;
        bool operator==(const Domain&) const = default;
    };
    void setDomain(double uMin, double uMax, double vMin, double vMax) { m_domain = {uMin, uMax, vMin, vMax}; }
    const Domain& domain() const { return m_domain; }

    // As a time: the middle of the movie.
    static constexpr double MiddleFrame = -2;
    // The time in the movie to show at a time of the scene, in seconds; -1 for no frame.
    double movieTime(double sceneTime) const;
    double movieTime(double sceneTime, double duration) const; // of a movie that the scene drives

    // The mean colour over a rectangle of texture coordinates, one of its channels, or the colour of one pixel (row 0
    // is the bottom), at a time of the scene. False when there is nothing to sample.
    enum Channel { Red, Green, Blue, Alpha, AlphaOrLuminance };
    bool sampleColor(double ua, double va, double ub, double vb, double time, ColorF& out);
    bool sampleValue(double ua, double va, double ub, double vb, Channel channel, double time, double& out);
    bool samplePixel(double x, double y, double time, ColorF& out);
    bool getImageSize(int& width, int& height); // at the present time; 0 and 0 without a picture

    void markReferences() override;
    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ImageMap"; }

    unsigned char forceAlpha = 0;     // the texture gets an alpha channel even when the picture has none
    double startTime = 0;             // of the movie, in seconds of the scene; negative: it stands still
    unsigned char holdFirstFrame = 1; // shown before the start, else nothing
    unsigned char holdLastFrame = 0;  // shown after the end, else nothing
    unsigned char loop = 1;

private:
    void copyTiming(const ImageMap& other);
    TextureSampler* sampleArea(double ua, double va, double ub, double vb, double time, ColorF& out);

    NamedRef m_imageFile;
    Domain m_domain;
};
