// Movies and Photoshop pictures, for systems that can read them.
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
    virtual bool start() = 0; // does its work once a process, and answers whether movies can be read
    virtual bool available() const = 0;
    virtual const char* reason() const = 0;                          // for the user: why it isn't available
    virtual std::unique_ptr<MovieSource> open(const char* path) = 0; // null when it can't be read
};

MovieService& movieService();

// Pictures are looked for through this: null too while the application hasn't switched movies on.
void setMovieReading(bool on);
std::unique_ptr<MovieSource> openMovie(const char* path);
