#include "images/movie_service.h"

#include "core/folders.h"
#include "images/image.h"
#include "images/image_files.h"
#include "images/movie_file.h"
#include "platform/own.h"

#include <cstring>
#include <dlfcn.h>
#include <string>
#include <strings.h>

namespace
{

class ModuleMovie : public MovieSource
{
public:
    explicit ModuleMovie(MovieFile* file) : m_file(file) {}
    double duration() const override { return m_file->duration; }
    int width() const override { return m_file->width; }
    int height() const override { return m_file->height; }
    std::unique_ptr<RasterImage> frame(double seconds) override
    {
        auto image = std::make_unique<RasterImage>(width(), height(), m_file->channels == 4 ? RGBA8 : RGB8);
        return m_file->read(seconds, image->pixelData()) ? std::move(image) : nullptr;
    }

private:
    std::unique_ptr<MovieFile> m_file;
};

class ModuleMovies : public MovieService
{
public:
    bool start() override { return modulePath().exists(); }
    bool available() override
    {
        if (!m_isLoaded)
            load();
        return m_open;
    }
    const char* reason() const override { return m_reason.c_str(); }
    std::unique_ptr<MovieSource> open(const char* path) override
    {
        MovieFile* file = available() ? m_open(plat::toLinux(path).c_str()) : nullptr;
        return file ? std::make_unique<ModuleMovie>(file) : nullptr;
    }

private:
    static FilePath modulePath()
    {
        FilePath path;
        supportFolderPath(path, "volumora_movies.so");
        return path;
    }
    void load() // it stays for the rest of the process
    {
        m_isLoaded = true;
        if (void* module = dlopen(plat::toLinux(modulePath()).c_str(), RTLD_NOW | RTLD_LOCAL))
            m_open = reinterpret_cast<OpenMovieFile*>(dlsym(module, openMovieFileName));
        if (const char* why = m_open ? nullptr : dlerror())
            m_reason = m_reason + "\r\r" + why;
    }

    bool m_isLoaded = false; // or it failed
    OpenMovieFile* m_open = nullptr;
    std::string m_reason = "Movies and Photoshop pictures cannot be read on this system.";
};

}

static bool movieReading = false;
static void (*movieAlert)(const char* reason) = nullptr;

MovieService& movieService()
{
    static ModuleMovies service;
    return service;
}

void setMovieReading(bool on)
{
    movieReading = on;
}

bool isForMovieService(const char* path)
{
    const size_t length = path ? std::strlen(path) : 0;
    // Cameras write capital letters.
    return (length > 4 && !strcasecmp(path + length - 4, ".mov")) || imageFormatFromExtension(path) == PhotoshopFile;
}

std::unique_ptr<MovieSource> openMovie(const char* path)
{
    return movieReading && isForMovieService(path) ? movieService().open(path) : nullptr;
}

void setMovieAlert(void (*tell)(const char* reason))
{
    movieAlert = tell;
}

void noteMapFile(const char* path)
{
    static bool isTold = false;
    if (isTold || !movieAlert || !isForMovieService(path) || movieService().available())
        return;
    isTold = true;
    movieAlert(movieService().reason());
}
