#include "scene/image_file.h"

#include "core/file.h"
#include "images/movie_service.h"
#include "render/texture.h"
#include "scene/keywords.h"
#include "ui/picture.h"

#include <algorithm>
#include <cstring>

static constexpr int placeholderPicture = 1080;

ImageFile::ImageFile(SceneX* scene, const char* name) : SceneMember(scene, ImageFileMember, name) {}

ImageFile::ImageFile(SceneX* scene, const char* name, const ImageFile& other) : ImageFile(scene, name)
{
    copyFrom(other);
}

ImageFile::ImageFile(SceneX* scene, const ImageFile& other) : SceneMember(scene, other)
{
    copyFrom(other);
}

ImageFile::~ImageFile() = default;

void ImageFile::copyFrom(const ImageFile& other)
{
    if (this == &other)
        return;
    missing = other.missing;
    setPath(other.m_path);
    setThumbnail(other.thumbnail(), true);
}

void ImageFile::setPath(const FilePath& path)
{
    if (!(m_path == path))
        releaseTexture(); // it shows the old file
    m_path = path;
}

// ---- Thumbnail

void ImageFile::setThumbnail(qvPicture* picture, bool copy)
{
    if (copy && picture)
        picture = new qvPicture(picture);
    if (picture != thumbnail())
        m_thumbnail.reset(picture);
    if (m_thumbnail && (m_thumbnail->width() < 1 || m_thumbnail->height() < 1))
        m_thumbnail.reset();
}

void ImageFile::loadThumbnail()
{
    setThumbnail(new qvPicture(m_path.text(), 37, 32), false);
}

bool ImageFile::isPlaceholderThumbnail() const
{
    static const qvPicture& placeholder = *new qvPicture(placeholderPicture);
    const int width = placeholder.width(), height = placeholder.height();
    if (!m_thumbnail || m_thumbnail->width() != width || m_thumbnail->height() != height)
        return false;
    for (int y = 0; y < height; y++)
        if (std::memcmp(m_thumbnail->pixelAddress(0, y), placeholder.pixelAddress(0, y), size_t(width) * 3))
            return false;
    return true;
}

int ImageFile::checkFile(const ImageLocator& locate, bool* foundMissing, bool mayAsk)
{
    if (isExternal())
        return 0;
    if (!AFile(m_path.text()).openRead()) {
        if (missing || isPlaceholderThumbnail())
            loadThumbnail();
        missing = 0;
        noteMapFile(m_path);
        return 0;
    }

    if (foundMissing)
        *foundMissing = true;
    m_thumbnail.reset();
    int answer = -1;
    if (!missing && mayAsk && locate) {
        char name[261];
        m_path.getFileName(name, 260);
        FilePath path = m_path;
        qvPicture* picture = nullptr;
        answer = locate(name, path, picture);
        setThumbnail(picture, false);
        if (!answer)
            setPath(path);
    }
    missing = answer != 0;
    if (missing)
        m_thumbnail = std::make_unique<qvPicture>(placeholderPicture);
    else if (!m_thumbnail)
        loadThumbnail();
    return answer == -3 ? -3 : 0;
}

void ImageFile::readAgain()
{
    if (!m_path.exists())
        return;
    checkFile(nullptr, nullptr, false);
    if (TextureCache* textures = sceneTextures())
        textures->removePicture(m_path);
}

// ---- Text

int ImageFile::write(CommandIO& io)
{
    SceneMember::write(io);
    printStoredPath(io, "image", m_path);
    if (m_thumbnail)
        m_thumbnail->writeThumbnail(io, !saveModeFlag, true);
    return 0;
}

int readImagePath(CommandIO& io, FilePath& path)
{
    char text[sizeof(FilePath) + 32]; // with the two integers
    if (io.readToken(text, sizeof text))
        return -1;
    path.assignStripSuffix(text);
    return 0;
}

int readThumbnailSize(CommandIO& io, std::unique_ptr<qvPicture>* picture)
{
    int width, height;
    if (io.readInt(width) || io.readInt(height) || std::min(width, height) < 0 || std::max(width, height) > 1024)
        return -1;
    if (picture)
        *picture = width && height ? std::make_unique<qvPicture>(width, height, 24) : nullptr;
    return 0;
}

int readThumbnailData(CommandIO& io, std::unique_ptr<qvPicture>* picture, bool jpeg, bool binary)
{
    if (!picture || !*picture) {
        if (jpeg)
            qvPicture(1, 1, 24).readJpegThumbnail(io, binary); // else its bytes would count as lines
        return 0;
    }
    if (jpeg ? (*picture)->readJpegThumbnail(io, binary)
             : (*picture)->readThumbnailRows(io, binary, legacyThumbnailRows))
        picture->reset();
    return 0;
}

static ImageFile& fileOf(CommandEnabler& object)
{
    return static_cast<ImageFile&>(object);
}

static int readPath(CommandIO& io, CommandEnabler& file)
{
    FilePath path;
    if (readImagePath(io, path))
        return -1;
    fileOf(file).setPath(path);
    return 0;
}

static int readSize(CommandIO& io, CommandEnabler& file)
{
    return readThumbnailSize(io, &fileOf(file).readThumbnail());
}

template <bool jpeg, bool binary>
static int readData(CommandIO& io, CommandEnabler& file)
{
    return readThumbnailData(io, &fileOf(file).readThumbnail(), jpeg, binary);
}

Registry& ImageFile::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"image", readPath},
        {"ThumbnailSize", readSize},
        {"Thumbnail", readData<false, false>},
        {"BinaryThumbnail", readData<false, true>},
        {"JPEGThumbnail", readData<true, false>},
        {"JPEGBinaryThumbnail", readData<true, true>},
        {"end", endBlock},
    });
    return table;
}
