// What volumora_movies.so offers. The module knows libavformat and its like, and nothing else of this program: so only
// plain numbers and pixels pass between the two.
#pragma once

#include <cstdint>

struct MovieFile {
    virtual ~MovieFile() = default;
    // The frame at a second, the last one after the end: straight colours, the bottom row first. False when it can't be
    // read.
    virtual bool read(double seconds, uint8_t* pixels) = 0;

    int width = 0, height = 0, channels = 3; // 4: with alpha
    double duration = 0;                     // in seconds, 0 for a still picture
};

// The module's one function. Null when the file can't be read; the caller deletes the movie.
using OpenMovieFile = MovieFile*(const char* linuxPath);
inline constexpr const char* openMovieFileName = "openMovieFile";
