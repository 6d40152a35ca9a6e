#include "scene/image_map.h"

#include "images/movie_service.h"
#include "scene/image_file.h"
#include "scene/keywords.h"
#include "ui/picture.h"

// ---- Copies

ImageMap::ImageMap(SceneX* scene, const char* name) : SceneMember(scene, ImageMapMember, name) {}

ImageMap::ImageMap(SceneX* scene, const char* name, const ImageMap& other) : ImageMap(scene, name)
{
    copyTiming(other);
    forceAlpha = other.forceAlpha;
    m_imageFile = other.m_imageFile;
}

ImageMap::ImageMap(SceneX* scene, const ImageMap& other, CopyMode copyMode) : SceneMember(scene, other)
{
    copyTiming(other);
    forceAlpha = other.forceAlpha;
    ImageFile* file = other.getImageFile();
    const bool isMovie = file && file->path().isMovFile(); // whose file shows one frame at a time
    if (copyMode == CopyShared || (file && file->scene() == scene && !isMovie))
        m_imageFile = other.m_imageFile;
    if (!file || m_imageFile.get())
        return;
    ImageFile* own = scene->findImageFile(file->name());
    if (own && copyMode != CopyWithinScene && own->pathEquals(*file) && !isMovie)
        own->copyFrom(*file);
    else
        own = own ? new ImageFile(scene, "ImageFile.1", *file) : new ImageFile(scene, *file);
    m_imageFile = own->ref();
}

void ImageMap::copyTiming(const ImageMap& other)
{
    m_domain = other.m_domain;
    startTime = other.startTime;
    holdFirstFrame = other.holdFirstFrame;
    holdLastFrame = other.holdLastFrame;
    loop = other.loop;
}

void ImageMap::copyFrom(const ImageMap& other)
{
    copyTiming(other);
    ImageFile* file = other.getImageFile();
    if (file && file->scene() != scene()) {
        ImageFile* own = scene()->findImageFile(file->name());
        if (own)
            own->copyFrom(*file);
        else
            own = new ImageFile(scene(), *file);
        file = own;
    }
    m_imageFile = file ? file->ref() : NamedRef();
}

void ImageMap::copySettingsByName(const ImageMap& other)
{
    m_domain = other.m_domain;
    ImageFile* file = other.getImageFile();
    if (file && !scene()->findImageFile(file->name()))
        file = new ImageFile(scene(), *file);
    m_imageFile = file ? scene()->reference(file->name()) : NamedRef();
}

// ---- The image file

void ImageMap::setImageFileName(const char* name)
{
    m_imageFile = name ? scene()->reference(name) : NamedRef();
}

ImageFile* ImageMap::getImageFile() const
{
    return memberAs<ImageFile>(m_imageFile);
}

const FilePath* ImageMap::getImagePath() const
{
    const ImageFile* file = getImageFile();
    return file ? &file->path() : nullptr;
}

void ImageMap::setImagePath(const FilePath& path)
{
    holdFile(path);
    getImageFile()->readAgain();
    noteMapFile(path);
}

void ImageMap::holdFile(const FilePath& path)
{
    if (const FilePath* held = getImagePath(); held && *held == path)
        return;
    ImageFile* file = nullptr;
    for (int i = 0; i < scene()->imageFileCount() && !file && !path.isMovFile(); i++)
        if (scene()->imageFileAt(i)->path() == path)
            file = scene()->imageFileAt(i);
    if (!file) {
        file = new ImageFile(scene(), "ImageFile.1");
        file->setPath(path);
    }
    m_imageFile = file->ref();
}

qvPicture* ImageMap::getPicture() const
{
    const ImageFile* file = getImageFile();
    return file ? file->thumbnail() : nullptr;
}

void ImageMap::setPicture(qvPicture* picture, bool copy)
{
    if (ImageFile* file = getImageFile())
        file->setThumbnail(picture, copy);
    else if (!copy)
        delete picture;
}

void ImageMap::markReferences()
{
    if (ImageFile* file = getImageFile())
        file->mark();
}

// ---- Text

int ImageMap::write(CommandIO& io)
{
    SceneMember::write(io);
    if (ImageFile* file = getImageFile())
        io.print("imageFile \"%s\"\n", Escaped(file->name()).text);
    if (m_domain != Domain())
        io.printNumbers("domain", m_domain.uMin, m_domain.vMin, m_domain.uMax, m_domain.vMax);
    io.printNumbers("startTime", startTime);
    io.print("holdFirstFrame %d\n", holdFirstFrame);
    io.print("holdLastFrame %d\n", holdLastFrame);
    return io.print("loop %d\n", loop);
}

static ImageMap& mapOf(CommandEnabler& object)
{
    return static_cast<ImageMap&>(object);
}

static int readImageFile(CommandIO& io, CommandEnabler& map)
{
    char name[256];
    if (readMemberName(io, name))
        return -1;
    mapOf(map).setImageFileName(name);
    return 0;
}

static int readDomain(CommandIO& io, CommandEnabler& map)
{
    double low[2], high[2];
    if (!io.readVec2(low) && !io.readVec2(high))
        mapOf(map).setDomain(low[0], high[0], low[1], high[1]);
    return 0;
}

// Older scenes place the picture in space. That has no effect.
static int skipVector(CommandIO& io, CommandEnabler&)
{
    return readValue<Vec3>(io, [](const Vec3&) {});
}

// In older scenes the map holds path and thumbnail.
static int readPath(CommandIO& io, CommandEnabler& map)
{
    FilePath path;
    if (readImagePath(io, path))
        return -1;
    mapOf(map).holdFile(path); // who reads a scene looks at its files afterwards
    return 0;
}

static std::unique_ptr<qvPicture>* thumbnailOf(CommandEnabler& map)
{
    ImageFile* file = mapOf(map).getImageFile();
    return file ? &file->readThumbnail() : nullptr;
}

static int readSize(CommandIO& io, CommandEnabler& map)
{
    return readThumbnailSize(io, thumbnailOf(map));
}

static int readRows(CommandIO& io, CommandEnabler& map)
{
    return readThumbnailData(io, thumbnailOf(map), false, false);
}

static int endMap(CommandIO& io, CommandEnabler& map)
{
    const int result = endBlock(io, map);
    if (!result && !mapOf(map).getImageFile())
        mapOf(map).setImageFileName(nullptr);
    return result;
}

Registry& ImageMap::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"imageFile", readImageFile},
        {"domain", readDomain},
        {"translate", skipVector},
        {"rotate", skipVector},
        {"scale", skipVector},
        {"startTime", setting<&ImageMap::startTime>},
        {"holdFirstFrame", setting<&ImageMap::holdFirstFrame>},
        {"holdLastFrame", setting<&ImageMap::holdLastFrame>},
        {"loop", setting<&ImageMap::loop>},
        {"image", readPath},
        {"ThumbnailSize", readSize},
        {"Thumbnail", readRows},
        {"end", endMap},
    });
    return table;
}
