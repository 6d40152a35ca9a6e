// One picture or movie on disk, with a thumbnail that the scene text carries along.
//
// Image maps refer to image files by name; maps of the same still picture share one. A path that begins with '|' is no
// file: it names a picture that the host supplies.
#pragma once

#include "core/file_path.h"
#include "scene/scene.h"
#include "scene/texture_owner.h"

class ImageFile : public SceneMember, public TextureOwner
{
public:
    ImageFile(SceneX* scene, const char* name);
    ImageFile(SceneX* scene, const char* name, const ImageFile& other);
    ImageFile(SceneX* scene, const ImageFile& other); // a copy for any copy mode
    ~ImageFile() override;

    void copyFrom(const ImageFile& other); // path, thumbnail and `missing`

    const FilePath& path() const { return m_path; }
    void setPath(const FilePath& path);
    bool pathEquals(const ImageFile& other) const { return m_path == other.m_path; }
    bool isExternal() const { return m_path.text()[0] == '|'; }

    // Null when there is none. With `copy` a copy is kept, else the picture itself; an empty one is not kept.
    qvPicture* thumbnail() const { return m_thumbnail.get(); }
    void setThumbnail(qvPicture* picture, bool copy);
    std::unique_ptr<qvPicture>& readThumbnail() { return m_thumbnail; } // for the two readers below
    bool isPlaceholderThumbnail() const;                                // the sign for a missing file

    // Sees whether the file is there and brings `missing` and the thumbnail up to date. One that has just gone is
    // looked for with `locate`, when that is given and mayAsk is set. 0, or -3 when `locate` wants no more questions.
    int checkFile(const ImageLocator& locate, bool* foundMissing, bool mayAsk);
    // Chosen by the user, it may be back or hold another picture: all scenes show it as it is now. While it isn't
    // there, they go on with what is loaded.
    void readAgain();

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ImageFile"; }

    unsigned char missing = 0; // it wasn't there at the last check

private:
    void loadThumbnail();

    FilePath m_path;
    std::unique_ptr<qvPicture> m_thumbnail;
};

// The path behind "image". 0, or -1 when there is none.
int readImagePath(CommandIO& io, FilePath& path);
// What the thumbnail keywords do with a picture, or null when nobody takes it: the size makes an empty one (-1 when a
// side is longer than 1024), the data fill it.
int readThumbnailSize(CommandIO& io, std::unique_ptr<qvPicture>* picture);
int readThumbnailData(CommandIO& io, std::unique_ptr<qvPicture>* picture, bool jpeg, bool binary);
