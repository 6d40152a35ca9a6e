#include "render/texture.h"

#include "images/image.h"
#include "images/image_files.h"
#include "images/movie_service.h"
#include "render/render_host.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/shading.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// ---- One texture

CachedTexture::CachedTexture(const char* file) : path(file), m_movie(openMovie(file))
{
    if (m_movie)
        duration = m_movie->duration();
}

CachedTexture::CachedTexture(std::unique_ptr<RasterImage> image, const char* imageName, bool alpha)
    : path(imageName), name(imageName), forceAlpha(alpha)
{
    takeImage(std::move(image));
}

CachedTexture::~CachedTexture()
{
    if (owner)
        owner->textureEntry = nullptr;
}

RasterImage* CachedTexture::image()
{
    if (m_isLoaded)
        return m_image.get();
    std::unique_ptr<RasterImage> loaded;
    if (m_movie) {
        if (time >= 0)
            loaded = m_movie->frame(time);
    } else {
        loaded = std::make_unique<RasterImage>();
        loadImageFile(*loaded, path);
    }
    takeImage(std::move(loaded));
    return m_image.get();
}

void CachedTexture::takeImage(std::unique_ptr<RasterImage> image)
{
    if (image && (image->width() < 1 || image->height() < 1))
        image.reset();
    if (image) {
        const int wanted = forceAlpha || image->hasAlpha() ? RGBA8 : RGB8;
        image->unpremultiplyAlpha();
        if (image->kind != wanted || !image->pixelData())
            image = std::make_unique<RasterImage>(*image, wanted);
        image->hasTransparency = false;
        image->scanTransparency();
        width = image->width();
        height = image->height();
    }
    m_image = std::move(image);
    m_isLoaded = true;
}

TextureSampler* CachedTexture::sampler()
{
    if (!m_sampler && image())
        m_sampler = std::make_unique<TextureSampler>(m_image.get());
    return m_sampler.get();
}

void CachedTexture::setTime(double seconds)
{
    if (m_movie && seconds != time) {
        uploaded.reset();
        m_sampler.reset();
        m_image.reset();
        m_isLoaded = false;
    }
    time = seconds;
}

// ---- Sampling

TextureSampler::TextureSampler(const RasterImage* image) : m_image(image)
{
    if (const uint8_t* pixels = image ? image->pixelData() : nullptr)
        m_levels.push_back({image->width(), image->height(), image->pixels->pixelSize, pixels});
}

int TextureSampler::size(int& width, int& height) const
{
    if (m_levels.empty())
        return -1;
    width = m_levels[0].width;
    height = m_levels[0].height;
    return 0;
}

// The mean of up to four pixels, weighted by their alpha
static void halvePixels(const TextureSampler::Level& from, int x, int y, uint8_t* out)
{
    int sum[3] = {}, weight = 0, alpha = 0, count = 0;
    for (int row = y; row < std::min(y + 2, from.height); row++)
        for (int column = x; column < std::min(x + 2, from.width); column++) {
            const uint8_t* pixel = from.pixels + (size_t(row) * size_t(from.width) + size_t(column)) * from.channels;
            const int a = from.channels == 4 ? pixel[3] : 255;
            for (int i = 0; i < 3; i++)
                sum[i] += a * pixel[i];
            weight += a;
            count++;
        }
    alpha = (2 * weight / count + 1) / 2;
    for (int i = 0; i < 3; i++)
        out[i] = uint8_t(weight ? (sum[i] + weight / 2) / weight : 0);
    if (from.channels == 4)
        out[3] = uint8_t(alpha);
}

TextureSampler::Level TextureSampler::level(int i) const
{
    while (int(m_levels.size()) <= i && !m_levels.empty()) {
        const Level from = m_levels.back();
        if (from.width == 1 && from.height == 1)
            return from;
        Level half{(from.width + 1) / 2, (from.height + 1) / 2, from.channels, nullptr};
        std::vector<uint8_t> pixels(size_t(half.width) * size_t(half.height) * size_t(half.channels));
        uint8_t* out = pixels.data();
        for (int y = 0; y < half.height; y++)
            for (int x = 0; x < half.width; x++, out += half.channels)
                halvePixels(from, 2 * x, 2 * y, out);
        half.pixels = pixels.data();
        m_halves.push_back(std::move(pixels));
        m_levels.push_back(half);
    }
    return m_levels.empty() ? Level() : m_levels[size_t(i)];
}

namespace
{
// A range of places along one side of the picture, where pixel i reaches from i to i + 1
struct Range {
    double from, to;

    // Moves the range by whole periods until its middle lies in the picture, and cuts off what sticks out.
    Range(double a, double b, int count)
    {
        if (a > b)
            std::swap(a, b);
        const double middle = a + (b - a) / 2, period = count - 1;
        const double shift = middle >= 0 && middle <= period ? 0
                             : period > 0                    ? std::floor(middle / period) * period
                                                             : a;
        from = std::clamp(a - shift, 0.0, period);
        to = std::clamp(b - shift, 0.0, period) + 1;
    }
};
}

int TextureSampler::areaSample(double x0, double y0, double x1, double y1, ColorF& out) const
{
    if (m_levels.empty() || !std::isfinite(x0 + x1) || !std::isfinite(y0 + y1))
        return -1;
    Range x(x0, x1, m_levels[0].width), y(y0, y1, m_levels[0].height);

    const auto [shorter, longer] = std::minmax({x.to - x.from, y.to - y.from});
    int depth = 0;
    double scale = 1;
    for (; shorter * scale > 4 || longer * scale > 16; scale /= 2)
        depth++;
    const Level source = level(depth);

    float sum[3] = {}, colorWeight = 0, weight = 0;
    for (int row = int(y.from * scale), lastRow = std::min(int(std::ceil(y.to * scale)), source.height); row < lastRow;
         row++) {
        const double height = std::min(y.to * scale, row + 1.0) - std::max(y.from * scale, double(row));
        for (int column = int(x.from * scale), last = std::min(int(std::ceil(x.to * scale)), source.width);
             column < last; column++) {
            const double width = std::min(x.to * scale, column + 1.0) - std::max(x.from * scale, double(column));
            const uint8_t* pixel =
                source.pixels + (size_t(row) * size_t(source.width) + size_t(column)) * size_t(source.channels);
            const float area = float(width * height), covered = source.channels == 4 ? area * pixel[3] : area * 255;
            for (int i = 0; i < 3; i++)
                sum[i] += covered * pixel[i];
            colorWeight += covered;
            weight += area;
        }
    }
    const float toOne = colorWeight > 0 ? 1 / (255 * colorWeight) : 0;
    out = {sum[0] * toOne, sum[1] * toOne, sum[2] * toOne, source.channels == 4 ? colorWeight / (255 * weight) : 1};
    return 0;
}

int TextureSampler::channelValue(const ColorF& color, int channel, double& out) const
{
    const float channels[] = {color.r, color.g, color.b, color.a};
    if (channel < 0 || channel > 4)
        return -1;
    if (channel < 4)
        out = channels[channel];
    else if (m_image && m_image->hasAlpha() && m_image->hasTransparency)
        out = color.a;
    else
        out = 0.299 * color.r + 0.587 * color.g + 0.114 * color.b;
    return 0;
}

// ---- The cache

TextureCache::TextureCache()
{
    constexpr int side = 64, square = 8;
    auto board = std::make_unique<RasterImage>(side, side, RGB8);
    for (int i = 0; i < side * side; i++) {
        const bool isWhite = (i % side / square + i / side / square) % 2 == 0;
        std::memset(board->pixelData() + 3 * i, isWhite ? 255 : 204, 3);
    }
    m_default = std::make_unique<CachedTexture>(std::move(board), "", false);
}

TextureCache::~TextureCache() = default;

void TextureCache::setMovieReading(bool on)
{
    ::setMovieReading(on);
}

template <class Condition>
void TextureCache::removeIf(bool forgetNames, Condition condition)
{
    std::erase_if(m_textures, [&](const std::unique_ptr<CachedTexture>& texture) {
        const bool goes = condition(*texture);
        if (goes && forgetNames && texture->uploaded)
            texture->uploaded->forget();
        return goes;
    });
}

static bool isExternal(const CachedTexture& texture)
{
    return !texture.name.empty();
}

static void bind(CachedTexture& texture, TextureOwner& owner)
{
    if (texture.owner)
        texture.owner->textureEntry = nullptr;
    texture.owner = &owner;
    owner.textureEntry = &texture;
}

CachedTexture* TextureCache::externalTexture(const char* name, bool allowDefault)
{
    for (const auto& texture : m_textures)
        if (texture->name == name)
            return texture.get();
    return allowDefault ? m_default.get() : nullptr;
}

// When memory runs out, the oldest texture that can be loaded again makes room.
void TextureCache::load(CachedTexture& texture)
{
    for (;;)
        try {
            texture.image();
            return;
        } catch (const std::bad_alloc&) {
            const auto oldest = std::find_if(m_textures.begin(), m_textures.end(), [&](const auto& other) {
                return !isExternal(*other) && other.get() != &texture;
            });
            if (oldest == m_textures.end())
                throw;
            m_textures.erase(oldest);
        }
}

static double frameTime(const ImageMap& map, const CachedTexture& texture, double time)
{
    return time < 0 ? texture.duration / 2 : map.movieTime(time);
}

CachedTexture* TextureCache::textureFor(const ImageMap* map, double time, bool allowDefault)
{
    ImageFile* file = map ? map->getImageFile() : nullptr;
    if (!file || file->missing)
        return nullptr;
    CachedTexture* texture = file->textureEntry;
    if (!texture && file->isExternal()) {
        texture = externalTexture(file->path(), allowDefault);
        if (texture && texture != m_default.get())
            bind(*texture, *file);
        return texture;
    }
    if (!texture) {
        m_textures.push_back(std::make_unique<CachedTexture>(file->path()));
        texture = m_textures.back().get();
        texture->forceAlpha = map->forceAlpha;
        bind(*texture, *file);
        texture->setTime(frameTime(*map, *texture, time));
        load(*texture);
    } else if (texture->duration > 0) {
        const double wanted = frameTime(*map, *texture, time);
        if (std::abs(texture->time - wanted) > 0.001) {
            texture->setTime(wanted);
            load(*texture);
        }
    }
    return texture;
}

bool TextureCache::imageSize(const ImageMap* map, double time, int& width, int& height)
{
    const ImageFile* file = map ? map->getImageFile() : nullptr;
    const bool isNew = file && !file->missing && !file->textureEntry && !file->isExternal();
    CachedTexture* texture = textureFor(map, time, true);
    const bool found = texture && texture->image();
    if (found) {
        width = texture->width;
        height = texture->height;
    }
    if (isNew)
        removeTexture(texture);
    return found;
}

CachedTexture* TextureCache::materialTexture(MaterialX* material)
{
    if (material->textureChanged || material->style != MaterialX::CARTOON)
        material->releaseTexture();
    material->textureChanged = 0;
    if (material->style != MaterialX::CARTOON || material->textureEntry)
        return material->textureEntry;

    constexpr int count = 256;
    float tones[3 * count];
    cartoonRamp(material->getDiffuse(), count, tones);
    auto image = std::make_unique<RasterImage>(count, 1, RGB8);
    for (int i = 0; i < count; i++)
        image->putColor(i, 0, {tones[3 * i], tones[3 * i + 1], tones[3 * i + 2], 1});
    m_textures.push_back(std::make_unique<CachedTexture>(std::move(image), "", false));
    bind(*m_textures.back(), *material);
    return material->textureEntry;
}

void TextureCache::removeTexture(CachedTexture* entry)
{
    removeIf(false, [=](const CachedTexture& texture) { return &texture == entry && !isExternal(texture); });
}

void TextureCache::removePicture(const FilePath& path)
{
    removeIf(false, [&](const CachedTexture& texture) { return texture.path == path && !isExternal(texture); });
}

void TextureCache::addExternalImage(RasterImage* image, double time, bool forceAlpha)
{
    std::unique_ptr<RasterImage> owned(image);
    if (!image || !image->name[0])
        return;
    const std::string name = image->name;
    removeIf(false, [&](const CachedTexture& texture) { return texture.name == name; });
    m_textures.push_back(std::make_unique<CachedTexture>(std::move(owned), name.c_str(), forceAlpha));
    m_textures.back()->time = time;
}

void TextureCache::clearImages(bool forgetNames)
{
    removeIf(forgetNames, [](const CachedTexture& texture) { return !isExternal(texture); });
}

// Whether a material of the current scene shows a picture of the host
static bool isWorn(const std::string& name)
{
    const SceneX* scene = renderHost().currentScene();
    for (int i = 0; scene && i < scene->materialCount(); i++)
        for (int map = 0; map < MaterialX::MapCount; map++) {
            const ImageMap* held = scene->materialAt(i)->getMap(MaterialX::Map(map));
            const FilePath* path = held ? held->getImagePath() : nullptr;
            if (path && name == path->text())
                return true;
        }
    return false;
}

void TextureCache::clearExternal(bool numberedOnly, bool forgetNames, bool keepUsed)
{
    static const std::string prefix = "|ExtMap";
    removeIf(forgetNames, [=](const CachedTexture& texture) {
        const std::string& name = texture.name;
        const bool isNumbered = name.size() > prefix.size() && !name.compare(0, prefix.size(), prefix) &&
                                name.find_first_not_of("0123456789", prefix.size()) == std::string::npos;
        return isExternal(texture) && (!numberedOnly || isNumbered) && !(keepUsed && isWorn(name));
    });
}

void TextureCache::clearSceneTextures(bool withScene, bool forgetNames)
{
    clearExternal(false, forgetNames, true);
    const SceneX* scene = withScene ? renderHost().currentScene() : nullptr;
    for (int i = 0; scene && i < scene->imageFileCount(); i++) {
        const CachedTexture* held = scene->imageFileAt(i)->textureEntry;
        removeIf(forgetNames, [=](const CachedTexture& texture) { return &texture == held && !isExternal(texture); });
    }
}

void TextureCache::purgeUnused()
{
    removeIf(false, [](const CachedTexture& texture) { return !texture.owner && !isExternal(texture); });
}
