// The module volumora_movies.so: reads movies and Photoshop pictures with libavcodec.
//
// A movie keeps its decoder open, and holds the frame now shown and the one after it: going on by a frame decodes one.
// Only a way back, or one past another key frame, searches in the file.
#include "images/movie_file.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

namespace
{

template <auto Free>
struct Release {
    template <class T>
    void operator()(T* held) const
    {
        Free(&held);
    }
};
using FormatContext = std::unique_ptr<AVFormatContext, Release<avformat_close_input>>;
using CodecContext = std::unique_ptr<AVCodecContext, Release<avcodec_free_context>>;
using Frame = std::unique_ptr<AVFrame, Release<av_frame_free>>;
using Packet = std::unique_ptr<AVPacket, Release<av_packet_free>>;
struct FreeScaler {
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};

// A decoder that takes no larger frames than so small a file can hold
CodecContext openDecoder(AVCodecID id, const AVCodecParameters* parameters, const char* path)
{
    const AVCodec* codec = avcodec_find_decoder(id);
    CodecContext decoder(codec ? avcodec_alloc_context3(codec) : nullptr);
    std::error_code failed;
    const auto size = std::filesystem::file_size(path, failed);
    if (!decoder || failed || (parameters && avcodec_parameters_to_context(decoder.get(), parameters) < 0))
        return nullptr;
    decoder->thread_count = 1;
    decoder->max_pixels = int64_t(std::min<uintmax_t>(size, INT32_MAX)) * 4096;
    return avcodec_open2(decoder.get(), codec, nullptr) < 0 ? nullptr : std::move(decoder);
}

bool hasAlpha(int pixelFormat)
{
    const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(AVPixelFormat(pixelFormat));
    return format && (format->flags & AV_PIX_FMT_FLAG_ALPHA);
}

// ---- One frame

// Frames as the picture wants them: its size, its channels, its way up.
class FrameWriter
{
public:
    void describe(MovieFile& movie, const AVFrame& frame, int quarterTurns)
    {
        m_turns = quarterTurns;
        m_width = frame.width;
        m_height = frame.height;
        movie.width = m_turns % 2 ? m_height : m_width;
        movie.height = m_turns % 2 ? m_width : m_height;
        movie.channels = m_channels = hasAlpha(frame.format) ? 4 : 3;
    }

    bool write(const AVFrame& frame, uint8_t* out)
    {
        const AVPixelFormat format = AVPixelFormat(frame.format);
        m_scaler.reset(sws_getCachedContext(m_scaler.release(), frame.width, frame.height, format, m_width, m_height,
                                            m_channels == 4 ? AV_PIX_FMT_RGBA : AV_PIX_FMT_RGB24,
                                            SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT, nullptr, nullptr,
                                            nullptr));
        if (!m_scaler)
            return false;
        sws_setColorspaceDetails(m_scaler.get(), sws_getCoefficients(frame.colorspace),
                                 frame.color_range == AVCOL_RANGE_JPEG, sws_getCoefficients(SWS_CS_DEFAULT), 1, 0,
                                 1 << 16, 1 << 16);
        const int rowBytes = (m_width * m_channels + 63) & ~63; // it writes whole vectors
        m_upright.resize(size_t(rowBytes) * size_t(m_height) + 64);
        uint8_t* const planes[4] = {m_upright.data()};
        const int steps[4] = {rowBytes};
        if (sws_scale(m_scaler.get(), frame.data, frame.linesize, 0, frame.height, planes, steps) <= 0)
            return false;
        turn(rowBytes, out);
        return true;
    }

private:
    void turn(int rowBytes, uint8_t* out) const
    {
        const int right = m_width - 1, bottom = m_height - 1;
        const int width = m_turns % 2 ? m_height : m_width, height = m_turns % 2 ? m_width : m_height;
        for (int y = height - 1; y >= 0; y--)
            for (int x = 0; x < width; x++, out += m_channels) {
                const int fromX[] = {x, y, right - x, right - y}, fromY[] = {y, bottom - x, bottom - y, x};
                std::copy_n(&m_upright[size_t(fromY[m_turns]) * size_t(rowBytes) + size_t(fromX[m_turns] * m_channels)],
                            m_channels, out);
            }
    }

    int m_width = 0, m_height = 0, m_channels = 3; // as stored
    int m_turns = 0;                               // clockwise, by 90 degrees
    std::unique_ptr<SwsContext, FreeScaler> m_scaler;
    std::vector<uint8_t> m_upright;
};

// ---- Photoshop pictures

struct StillPicture : MovieFile {
    bool open(const char* path)
    {
        std::ifstream file(path, std::ios::binary);
        std::vector<char> bytes(std::istreambuf_iterator<char>(file), {});
        const CodecContext decoder = openDecoder(AV_CODEC_ID_PSD, nullptr, path);
        const Packet packet(av_packet_alloc());
        frame.reset(av_frame_alloc());
        if (!decoder || !packet || !frame || bytes.size() > INT32_MAX / 2 ||
            av_new_packet(packet.get(), int(bytes.size())) < 0)
            return false;
        std::copy(bytes.begin(), bytes.end(), packet->data);
        if (avcodec_send_packet(decoder.get(), packet.get()) < 0 ||
            avcodec_receive_frame(decoder.get(), frame.get()) < 0)
            return false;
        writer.describe(*this, *frame, 0);
        return true;
    }
    bool read(double, uint8_t* pixels) override { return writer.write(*frame, pixels); }

    Frame frame;
    FrameWriter writer;
};

// ---- Movies

class Movie : public MovieFile
{
public:
    bool open(const char* path);
    bool read(double seconds, uint8_t* pixels) override;

private:
    bool decode(Frame& frame); // the next one; false at the end
    bool startAt(int64_t time);
    bool isBehindKeyFrame(int64_t time) const;

    FormatContext m_file;
    CodecContext m_decoder;
    AVStream* m_stream = nullptr;
    Packet m_packet{av_packet_alloc()};
    int64_t m_start = 0;   // times are those of the stream, which may begin late
    int64_t m_readTo = 0;  // of the packet that was read last
    Frame m_shown, m_next; // null: there is none
    FrameWriter m_writer;
};

bool Movie::open(const char* path)
{
    // Only this format, or a text inside could name other files and addresses.
    AVFormatContext* file = nullptr;
    if (avformat_open_input(&file, ("file:" + std::string(path)).c_str(), av_find_input_format("mov"), nullptr) < 0)
        return false;
    m_file.reset(file);
    if (avformat_find_stream_info(file, nullptr) < 0)
        return false;
    const int index = av_find_best_stream(file, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    if (index < 0)
        return false;
    m_stream = file->streams[index];
    for (unsigned i = 0; i < file->nb_streams; i++)
        if (int(i) != index)
            file->streams[i]->discard = AVDISCARD_ALL;
    m_decoder = openDecoder(m_stream->codecpar->codec_id, m_stream->codecpar, path);
    if (!m_decoder || !decode(m_shown))
        return false;
    decode(m_next);
    m_start = m_shown->best_effort_timestamp;
    duration = m_stream->duration > 0 ? double(m_stream->duration) * av_q2d(m_stream->time_base)
                                      : double(std::max<int64_t>(file->duration, 0)) / AV_TIME_BASE;

    const uint8_t* matrix = av_stream_get_side_data(m_stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
    const double angle = matrix ? av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix)) : 0;
    m_writer.describe(*this, *m_shown, std::isfinite(angle) ? int(std::lround(-angle / 90)) & 3 : 0);
    return true;
}

bool Movie::decode(Frame& frame)
{
    frame.reset(av_frame_alloc());
    for (;;) {
        const int result = frame ? avcodec_receive_frame(m_decoder.get(), frame.get()) : AVERROR_EOF;
        if (!result)
            return true;
        if (result != AVERROR(EAGAIN)) {
            frame.reset();
            return false;
        }
        av_packet_unref(m_packet.get());
        if (av_read_frame(m_file.get(), m_packet.get()) < 0) {
            avcodec_send_packet(m_decoder.get(), nullptr); // gives out what it still holds
        } else if (m_packet->stream_index == m_stream->index) {
            m_readTo = m_packet->dts;
            avcodec_send_packet(m_decoder.get(), m_packet.get()); // a broken one is left out
        }
    }
}

// Whether a key frame lies between what was read and this time.
bool Movie::isBehindKeyFrame(int64_t time) const
{
    const int key = av_index_search_timestamp(m_stream, time, AVSEEK_FLAG_BACKWARD);
    const AVIndexEntry* entry = key < 0 ? nullptr : avformat_index_get_entry(m_stream, key);
    return entry && entry->timestamp > m_readTo;
}

// Frames are stored in another order than they are shown: the one found may come too late.
bool Movie::startAt(int64_t time)
{
    const int64_t second = std::max<int64_t>(std::llround(1 / av_q2d(m_stream->time_base)), 1);
    for (int64_t back = 0;; back = 2 * back + second) {
        const bool isStart = time - back <= m_start;
        if (av_seek_frame(m_file.get(), m_stream->index, std::max(time - back, m_start), AVSEEK_FLAG_BACKWARD) < 0)
            return false;
        avcodec_flush_buffers(m_decoder.get());
        if (!decode(m_shown))
            return false;
        if (isStart || m_shown->best_effort_timestamp <= time)
            return decode(m_next), true;
    }
}

bool Movie::read(double seconds, uint8_t* pixels)
{
    // Times of frames are rounded, and so are those asked for: a frame that begins within 0.1 ms has begun.
    const double last = duration + 1;
    const int64_t time = m_start + int64_t((std::clamp(seconds, 0.0, last) + 0.0001) / av_q2d(m_stream->time_base));
    if ((!m_shown || time < m_shown->best_effort_timestamp || isBehindKeyFrame(time)) && !startAt(time))
        return false;
    while (m_next && m_next->best_effort_timestamp <= time) {
        std::swap(m_shown, m_next);
        decode(m_next);
    }
    return m_writer.write(*m_shown, pixels);
}

template <class File>
MovieFile* opened(const char* path)
{
    auto file = std::make_unique<File>();
    return file->open(path) ? file.release() : nullptr;
}

}

extern "C" [[gnu::visibility("default")]] MovieFile* openMovieFile(const char* path)
{
    av_log_set_level(AV_LOG_QUIET); // a broken file is told by its missing picture
    char mark[4] = {};
    std::ifstream(path, std::ios::binary).read(mark, sizeof mark);
    return std::string(mark, sizeof mark) == "8BPS" ? opened<StillPicture>(path) : opened<Movie>(path);
}
