#include "images/movie_service.h"

#include "images/image.h"

// This system has no such service.
class NoMovies : public MovieService
{
public:
    bool start() override { return false; }
    bool available() const override { return false; }
    const char* reason() const override { return "Movies and Photoshop pictures cannot be read on this system."; }
    std::unique_ptr<MovieSource> open(const char*) override { return nullptr; }
};

static bool movieReading = false;

MovieService& movieService()
{
    static NoMovies service;
    return service;
}

void setMovieReading(bool on)
{
    movieReading = on;
}

std::unique_ptr<MovieSource> openMovie(const char* path)
{
    return movieReading ? movieService().open(path) : nullptr;
}
