// The readers of picture files. Every picture gets its bottom row first.
#pragma once

class RasterImage;

enum ImageFormat {
    SgiFile = 0,
    TiffFile = 3,
    TargaFile = 4,
    JpegFile = 5,
    PhotoshopFile = 6,
    ShaderFile = 7,
    UnknownFile = 8
};

// By the text from the last dot on, in capital or small letters. Null and an empty path give UnknownFile.
int imageFormatFromExtension(const char* path);

// Loads a file in place of what the image holds. Without a reader for its format, or when it is broken, the image has
// no pixels. Movies and Photoshop pictures go to the movie service.
void loadImageFile(RasterImage& image, const char* path);

// Each answers 0, or -1 and leaves the image without pixels. A JPEG file that is damaged or ends early keeps the rows
// that are there.
int readJpegImage(RasterImage& image, const char* path);
int readSgiImage(RasterImage& image, const char* path);
int readTgaImage(RasterImage& image, const char* path);
