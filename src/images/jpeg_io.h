// Where the JPEG library reads and writes: our files, and memory.
//
// A function that decodes installs jpegErrorExit and calls setjmp:
//
//     JpegErrors errors;
//     decompressor.err = errors.install();
//     if (setjmp(errors.back)) ...
//
// The jump passes over destructors: such a function holds no C++ object that has one.
#pragma once

#include "core/array.h"

#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>
#undef FALSE // the platform layer's are constants
#undef TRUE

class AFile;

struct JpegErrors : jpeg_error_mgr {
    jpeg_error_mgr* install();
    std::jmp_buf back;
};

void jpegErrorExit(j_common_ptr codec); // prints the message and jumps back, with 1; only for JpegErrors

// The compressed picture goes to the file and to the end of the array, each of which may be null. The counter holds the
// bytes appended so far.
void jpegDestFileOrMemory(j_compress_ptr compressor, AFile* file, Array<uint8_t>* memory, int& counter);

// Reads the file, or without one the memory. When the data run out, the picture ends there, with a warning.
void jpegSrcFileOrMemory(j_decompress_ptr decompressor, AFile* file, const uint8_t* data, int length);
