#include "imagehost/images.h"
#include "imagehost/image_files.h"
#include "imagehost/new_file.h"

#include <algorithm>
#include <lcms2.h>
#include <memory>

void Image::allocate()
{
    bytes.assign(samples() * sampleBytes(), 0);
}

double Image::sample(size_t i) const
{
    if (depth == 8)
        return bytes[i];
    if (depth == 16)
        return reinterpret_cast<const uint16_t*>(bytes.data())[i];
    return reinterpret_cast<const float*>(bytes.data())[i];
}

void Image::setSample(size_t i, double value)
{
    if (depth == 32) {
        reinterpret_cast<float*>(bytes.data())[i] = float(value);
        return;
    }
    int whole = value > 0 ? int(std::min(value, double(maximum)) + 0.5) : 0; // 0 also for what is no number
    if (depth == 8)
        bytes[i] = uint8_t(whole);
    else
        reinterpret_cast<uint16_t*>(bytes.data())[i] = uint16_t(whole);
}

Image withSamples(const Image& image, int depth, int maximum)
{
    if (image.depth == depth && image.maximum == maximum)
        return image;
    Image out = {image.width, image.height,  image.planes,     depth,     maximum,
                 {},          image.profile, image.resolution, image.exif};
    out.allocate();
    for (size_t i = 0; i < out.samples(); i++)
        out.setSample(i, image.sample(i) * maximum / image.maximum);
    return out;
}

void layOverWhite(Image& image)
{
    const size_t size = size_t(image.width) * image.height, alpha = size * image.alphaPlane();
    const double white = image.maximum;
    for (size_t i = 0; i < alpha; i++)
        image.setSample(i, white - (white - image.sample(i)) * image.sample(alpha + i % size) / white);
}

void takeChanges(const Image& lent, const Image& edited, bool isOverWhite, Image& picture)
{
    const size_t size = size_t(picture.width) * picture.height, alpha = isOverWhite ? size * picture.alphaPlane() : 0;
    const double white = edited.maximum;
    const auto isChanged = [&](size_t i) { return edited.sample(i) != lent.sample(i); };
    for (size_t i = 0; i < picture.samples(); i++) {
        const bool isColour = i < alpha;
        const size_t cover = alpha + i % size;
        if (!isChanged(i) && !(isColour && isChanged(cover))) // white on white changes the transparency only
            continue;
        double value = edited.sample(i);
        if (isColour) {
            if (edited.sample(cover) <= 0)
                continue;
            value = white - (white - value) * white / edited.sample(cover);
        }
        picture.setSample(i, value * picture.maximum / white);
    }
}

// What each sample of a grey picture is in sRGB, as its profile tells. Without one for grey there are none.
static std::vector<double> tonesOf(const Image& grey)
{
    std::vector<double> tones;
    const cmsHPROFILE own = cmsOpenProfileFromMem(grey.profile.data(), cmsUInt32Number(grey.profile.size()));
    if (!own)
        return tones;
    const cmsHPROFILE sRGB = cmsCreate_sRGBProfile();
    const cmsHTRANSFORM change =
        cmsCreateTransform(own, TYPE_GRAY_DBL, sRGB, TYPE_RGB_DBL, INTENT_RELATIVE_COLORIMETRIC, 0);
    if (change) { // else the profile is damaged, or one for colours
        for (int i = 0; i <= grey.maximum; i++) {
            const double sample = double(i) / grey.maximum;
            double colour[3];
            cmsDoTransform(change, &sample, colour, 1);
            tones.push_back(colour[0] * grey.maximum);
        }
        cmsDeleteTransform(change);
    }
    cmsCloseProfile(sRGB);
    cmsCloseProfile(own);
    return tones;
}

Image withPlanes(const Image& image, int planes)
{
    if (image.planes == planes)
        return image;
    bool fromColour = image.planes >= 3, toColour = planes >= 3;
    Image out = {image.width, image.height, planes, image.depth, image.maximum, {}, {}, image.resolution, image.exif};
    if (image.profile.find(toColour ? "RGB " : "GRAY") == 16) // there it names the kind of picture that it is for
        out.profile = image.profile;
    out.allocate();
    const std::vector<double> tones = toColour && !fromColour ? tonesOf(image) : std::vector<double>();
    const size_t size = size_t(image.width) * image.height;
    const int colours = toColour ? 3 : 1;
    for (int plane = 0; plane < planes; plane++) {
        // Where the plane's samples come from: a colour or grey plane, or one beyond them such as transparency.
        int source = plane < colours ? (fromColour ? plane : 0) : plane - colours + (fromColour ? 3 : 1);
        for (size_t i = 0; i < size; i++) {
            double value = out.maximum;
            if (plane == 0 && fromColour && !toColour)
                value = 0.299 * image.sample(i) + 0.587 * image.sample(size + i) + 0.114 * image.sample(2 * size + i);
            else if (source < image.planes)
                value = image.sample(source * size + i);
            if (plane < colours && !tones.empty())
                value = tones[size_t(value)];
            out.setSample(plane * size + i, value);
        }
    }
    return out;
}

// ---- Formats

static const struct Format {
    const char* extension;
    const char* name;
    int fewest, most; // planes
    Image (*load)(FILE*, const std::string& path);
    void (*save)(const Image&, NewFile&);
} formats[] = {
    {"png", "PNG", 1, 4, loadPng, savePng},
    {"jpg", "JPEG", 1, 4, loadJpeg, saveJpeg},
    {"jpeg", "JPEG", 1, 4, loadJpeg, saveJpeg},
    {"pgm", "PGM", 1, 1, loadPortable, savePortable},
    {"ppm", "PPM", 3, 3, loadPortable, savePortable},
    {"pam", "PAM", 1, 5, loadPortable, savePam},
    {"fplanes", "FPLANES", 1, 5, loadFloats, saveFloats},
};

static const Format& formatOf(const std::string& path)
{
    std::string extension = path.substr(path.rfind('.') + 1);
    std::transform(extension.begin(), extension.end(), extension.begin(), [](unsigned char c) { return tolower(c); });
    for (const Format& format : formats)
        if (extension == format.extension)
            return format;
    fail(path, "unknown kind of picture; known are png, jpg, pgm, ppm, pam and fplanes");
}

std::string picturePatterns()
{
    std::string patterns;
    for (const Format& format : formats)
        patterns += (patterns.empty() ? "*." : ";*.") + std::string(format.extension);
    return patterns;
}

bool isPhoto(const std::string& path)
{
    const auto load = formatOf(path).load;
    return load == loadPng || load == loadJpeg;
}

bool canHold(const std::string& path, int planes)
{
    const Format& format = formatOf(path);
    return planes >= format.fewest && planes <= format.most;
}

void checkFormat(const std::string& path, int planes)
{
    if (!canHold(path, planes))
        fail(path, std::string("a ") + formatOf(path).name + " file can't hold a picture of " + std::to_string(planes) +
                       " planes");
}

Image loadImage(const std::string& path)
{
    const Format& format = formatOf(path);
    std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path.c_str(), "rb"), fclose);
    if (!file)
        failBySystem(path);
    return format.load(file.get(), path);
}

void saveImage(const Image& image, NewFile& file)
{
    checkFormat(file.target(), image.planes);
    formatOf(file.target()).save(image, file);
    file.commit();
}
