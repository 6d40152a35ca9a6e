// Textures: the pictures that materials and backgrounds show, kept for as long as somebody may draw them.
#pragma once

#include "core/color.h"
#include "core/file_path.h"

#include <memory>
#include <string>
#include <vector>

class ImageMap;
class MaterialX;
class MovieSource;
class RasterImage;
struct TextureOwner;

// Mean colours over parts of a picture. Coordinates are in pixels: pixel i reaches from i - 0.5 to i + 0.5.
//
// The picture repeats with a period of one less than its size, so that its first and last pixel fall together.
class TextureSampler
{
public:
    explicit TextureSampler(const RasterImage* image); // which may be null and must stay

    int size(int& width, int& height) const; // 0, or -1 without an image

    // Over the rectangle and half a pixel around it: a single point gives a blend of its neighbours. What sticks out of
    // the repetition that holds the middle is left out. 0, or -1 for numbers that aren't finite and without an image.
    int areaSample(double x0, double y0, double x1, double y1, ColorF& out) const;

    // Of a colour that areaSample gave: red, green, blue, alpha, and in channel 4 the alpha of a picture that shows
    // something through, else the lightness. 0, or -1 for another channel.
    int channelValue(const ColorF& color, int channel, double& out) const;

    // The picture (level 0) and its halved copies, made when they are first asked for. Texel i of level n stands for
    // the pixels from i × 2^n on, as many as there are.
    struct Level {
        int width = 0, height = 0;
        int channels = 0; // bytes a pixel: straight red, green, blue, and of 4 alpha
        const uint8_t* pixels = nullptr;
    };
    Level level(int i) const; // beyond the last one, which is 1 × 1, that one again

private:
    const RasterImage* m_image;
    mutable std::vector<Level> m_levels;
    mutable std::vector<std::vector<uint8_t>> m_halves; // the pixels of the levels from 1 on
};

// What the OpenGL drawing keeps of a texture. Destroying it deletes the name there.
struct UploadedTexture {
    virtual ~UploadedTexture() = default;
    virtual void forget() = 0; // the name stays in OpenGL

    int width = 0, height = 0; // in pixels of the picture; a smaller copy of it may reach a little further
};

class CachedTexture
{
public:
    explicit CachedTexture(const char* path); // loads nothing yet
    CachedTexture(std::unique_ptr<RasterImage> image, const char* name, bool forceAlpha);
    ~CachedTexture(); // clears the owner's textureEntry
    CachedTexture(const CachedTexture&) = delete;
    CachedTexture& operator=(const CachedTexture&) = delete;

    // Straight colours of kind 0 or 1. A failed attempt to load it isn't repeated: then both are null.
    RasterImage* image();
    TextureSampler* sampler();
    void setTime(double seconds); // another frame of a movie
    unsigned glTexture();         // in the current OpenGL context; 0 without an image

    TextureOwner* owner = nullptr; // whose textureEntry this is
    const FilePath path;
    const std::string name;    // of a picture that the host supplies, else empty
    int width = 0, height = 0; // once it is loaded
    double duration = 0;       // of a movie, in seconds
    double time = 0;           // the frame shown
    bool forceAlpha = false;
    std::unique_ptr<UploadedTexture> uploaded; // filled by glTexture

private:
    void takeImage(std::unique_ptr<RasterImage> image);

    std::unique_ptr<MovieSource> m_movie;
    std::unique_ptr<RasterImage> m_image;
    std::unique_ptr<TextureSampler> m_sampler;
    bool m_isLoaded = false; // or it failed
};

// All textures of a scene manager: those of image files, those of materials, the pictures that the host supplies, and a
// checkerboard for a picture of the host that isn't there.
//
// `forgetNames` drops names of OpenGL without deleting them.
class TextureCache
{
public:
    TextureCache();
    ~TextureCache();
    TextureCache(const TextureCache&) = delete;
    TextureCache& operator=(const TextureCache&) = delete;

    // The texture of the map's image file at a time of the scene. Null without a file and for a missing one. For a
    // picture of the host that isn't there: the checkerboard when `allowDefault` is set, else null.
    CachedTexture* textureFor(const ImageMap* map, double time, bool allowDefault);
    // The size of that texture, without keeping one that is made for the question. False when there is none.
    bool imageSize(const ImageMap* map, double time, int& width, int& height);
    // The tones of a CARTOON material, 256 pixels in a row; null for other styles. Clears the material's
    // textureChanged.
    CachedTexture* materialTexture(MaterialX* material);

    // Its owner doesn't need it any more. Pictures of the host and the checkerboard stay; null will do.
    void removeTexture(CachedTexture* entry);
    void removePicture(const FilePath& path); // those of this file in all scenes

    // Takes over a picture of the host, in place of an older one of its name. Every image file whose path is that name
    // shows it.
    void addExternalImage(RasterImage* image, double time, bool forceAlpha);

    void clearImages(bool forgetNames); // the textures of image files and materials
    // The host's pictures; `numberedOnly`: just "|ExtMap" and a number; `keepUsed`: not those that a material of the
    // current scene shows.
    void clearExternal(bool numberedOnly, bool forgetNames, bool keepUsed = false);
    // The host's pictures that no material shows; `withScene`: the textures of the current scene's image files too.
    void clearSceneTextures(bool withScene, bool forgetNames);
    void purgeUnused(); // textures without an owner, but the host's pictures

    static void setMovieReading(bool on); // without it the movie service is never asked

private:
    CachedTexture* externalTexture(const char* name, bool allowDefault);
    void load(CachedTexture& texture);
    template <class Condition>
    void removeIf(bool forgetNames, Condition condition);

    std::vector<std::unique_ptr<CachedTexture>> m_textures; // the oldest first
    std::unique_ptr<CachedTexture> m_default;
};
