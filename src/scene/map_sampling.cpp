// The way from the scene to the texture cache.
#include "images/image.h"
#include "render/texture.h"
#include "scene/image_file.h"
#include "scene/image_map.h"

#include <cmath>

void TextureOwner::releaseTexture()
{
    CachedTexture* texture = textureEntry;
    textureEntry = nullptr;
    if (!texture)
        return;
    texture->owner = nullptr;
    TextureCache* cache = sceneTextures();
    if (cache && texture->name.empty()) // the host's pictures stay
        cache->removeTexture(texture);
}

double ImageMap::movieTime(double sceneTime) const
{
    const ImageFile* file = getImageFile();
    const CachedTexture* texture = file ? file->textureEntry : nullptr;
    if (!texture)
        return sceneTime;
    return startTime < 0 ? texture->time : movieTime(sceneTime, texture->duration);
}

double ImageMap::movieTime(double sceneTime, double duration) const
{
    if (sceneTime == MiddleFrame)
        return duration / 2;
    if (!(duration > 0))
        return 0; // a still picture

    double time = sceneTime - startTime;
    if (std::abs(time) < 0.001)
        time = 0;
    if (loop && time >= duration)
        time = std::fmod(time, duration);
    if (time < 0)
        return holdFirstFrame ? 0 : -1;
    if (time >= duration)
        return holdLastFrame ? duration : -1;
    return time;
}

TextureSampler* ImageMap::sampleArea(double ua, double va, double ub, double vb, double time, ColorF& out)
{
    const double uRange = m_domain.uMax - m_domain.uMin, vRange = m_domain.vMax - m_domain.vMin;
    TextureCache* cache = sceneTextures();
    CachedTexture* texture = cache && uRange != 0 && vRange != 0 ? cache->textureFor(this, time, true) : nullptr;
    TextureSampler* sampler = texture ? texture->sampler() : nullptr;
    int width, height;
    if (!sampler || sampler->size(width, height))
        return nullptr;
    const double x = (width - 1) / uRange, y = (height - 1) / vRange; // pixels per unit
    const auto failed = sampler->areaSample((ua - m_domain.uMin) * x, (va - m_domain.vMin) * y,
                                            (ub - m_domain.uMin) * x, (vb - m_domain.vMin) * y, out);
    return failed ? nullptr : sampler;
}

bool ImageMap::sampleColor(double ua, double va, double ub, double vb, double time, ColorF& out)
{
    return sampleArea(ua, va, ub, vb, time, out);
}

bool ImageMap::sampleValue(double ua, double va, double ub, double vb, Channel channel, double time, double& out)
{
    ColorF color;
    TextureSampler* sampler = sampleArea(ua, va, ub, vb, time, color);
    return sampler && !sampler->channelValue(color, channel, out);
}

bool ImageMap::samplePixel(double x, double y, double time, ColorF& out)
{
    TextureCache* cache = sceneTextures();
    CachedTexture* texture = cache ? cache->textureFor(this, time, true) : nullptr;
    RasterImage* image = texture ? texture->image() : nullptr;
    return image && x >= 0 && y >= 0 && x < image->width() && y < image->height() &&
           !image->getColor(int(x), int(y), out);
}

bool ImageMap::getImageSize(int& width, int& height)
{
    width = height = 0;
    TextureCache* cache = sceneTextures();
    return cache && cache->imageSize(this, currentAnimationSeconds, width, height);
}
