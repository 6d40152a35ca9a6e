#include "images/jpeg_io.h"

#include "core/file.h"

#include <algorithm>

#include <jerror.h>

static constexpr int blockSize = 4096;

jpeg_error_mgr* JpegErrors::install()
{
    jpeg_std_error(this);
    error_exit = jpegErrorExit;
    return this;
}

void jpegErrorExit(j_common_ptr codec)
{
    codec->err->output_message(codec);
    std::longjmp(static_cast<JpegErrors*>(codec->err)->back, 1);
}

// Both records live in the codec's own memory and go with it.
template <class Record, class Codec>
static Record* makeRecord(Codec codec)
{
    void* room = codec->mem->alloc_small(reinterpret_cast<j_common_ptr>(codec), JPOOL_PERMANENT, sizeof(Record));
    return new (room) Record();
}

// ---- Writing

namespace
{
struct Destination : jpeg_destination_mgr {
    AFile* file;
    Array<uint8_t>* memory;
    int* counter;
    uint8_t block[blockSize];

    void restart()
    {
        next_output_byte = block;
        free_in_buffer = blockSize;
    }
    void flush()
    {
        const int n = blockSize - int(free_in_buffer);
        if (file)
            file->write(block, n);
        if (memory) {
            memory->appendRange(block, n);
            *counter += n;
        }
        restart();
    }
};
}

void jpegDestFileOrMemory(j_compress_ptr compressor, AFile* file, Array<uint8_t>* memory, int& counter)
{
    auto* destination = makeRecord<Destination>(compressor);
    destination->file = file;
    destination->memory = memory;
    destination->counter = &counter;
    counter = 0;
    destination->init_destination = [](j_compress_ptr c) { static_cast<Destination*>(c->dest)->restart(); };
    destination->empty_output_buffer = [](j_compress_ptr c) -> boolean {
        auto* dest = static_cast<Destination*>(c->dest);
        dest->free_in_buffer = 0; // the library leaves it as it was
        dest->flush();
        return true;
    };
    destination->term_destination = [](j_compress_ptr c) { static_cast<Destination*>(c->dest)->flush(); };
    compressor->dest = destination;
}

// ---- Reading

namespace
{
struct Source : jpeg_source_mgr {
    AFile* file;
    const uint8_t* data;
    int left;
    uint8_t block[blockSize];

    void fill(j_decompress_ptr codec)
    {
        int n = file ? file->read(block, blockSize) : std::min(left, blockSize);
        next_input_byte = file ? block : data;
        if (n <= 0) {
            WARNMS(codec, JWRN_JPEG_EOF);
            block[0] = 0xFF;
            block[1] = JPEG_EOI;
            next_input_byte = block;
            n = 2;
        } else if (!file) {
            data += n;
            left -= n;
        }
        bytes_in_buffer = size_t(n);
    }
};
}

void jpegSrcFileOrMemory(j_decompress_ptr decompressor, AFile* file, const uint8_t* data, int length)
{
    auto* source = makeRecord<Source>(decompressor);
    source->file = file;
    source->data = data;
    source->left = length;
    source->init_source = [](j_decompress_ptr) {};
    source->fill_input_buffer = [](j_decompress_ptr c) -> boolean {
        static_cast<Source*>(c->src)->fill(c);
        return true;
    };
    source->skip_input_data = [](j_decompress_ptr c, long count) {
        auto* src = static_cast<Source*>(c->src);
        while (count > long(src->bytes_in_buffer)) {
            count -= long(src->bytes_in_buffer);
            src->fill(c);
            if (src->next_input_byte == src->block && src->bytes_in_buffer == 2)
                return; // the end
        }
        if (count > 0) {
            src->next_input_byte += count;
            src->bytes_in_buffer -= size_t(count);
        }
    };
    source->resync_to_restart = jpeg_resync_to_restart;
    source->term_source = [](j_decompress_ptr) {};
    decompressor->src = source;
}
