// Movies and Photoshop pictures.
//
// They are read by a module beside the plug-in, which is loaded with the first such file: the libraries that it needs
// are large, and a machine without them has all the rest.
#pragma once

#include <memory>

class RasterImage;

class MovieSource
{
public:
    virtual ~MovieSource() = default;
    virtual double duration() const = 0; // in seconds, 0 for a still picture
    virtual int width() const = 0;
    virtual int height() const = 0;
    virtual std::unique_ptr<RasterImage> frame(double seconds) = 0; // null when it can't be read
};

class MovieService
{
public:
    virtual ~MovieService() = default;
    virtual bool start() = 0;                                        // whether the module is there; loads nothing
    virtual bool available() = 0;                                    // whether it can be loaded
    virtual const char* reason() const = 0;                          // for the user: why it isn't available
    virtual std::unique_ptr<MovieSource> open(const char* path) = 0; // null when it can't be read
};

MovieService& movieService();

// Pictures are looked for through this. Null for other files, and while the application hasn't switched movies on.
void setMovieReading(bool on);
std::unique_ptr<MovieSource> openMovie(const char* path);
bool isForMovieService(const char* path); // by its extension

// For each file that a map gets. The first one that would need the service, where that is missing, has the user told
// why. Null: nobody is told.
void setMovieAlert(void (*tell)(const char* reason));
void noteMapFile(const char* path);
