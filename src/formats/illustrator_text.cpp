#include "formats/illustrator_text.h"

#include "core/file.h"

#include <algorithm>
#include <charconv>

#include <zlib.h>
#include <zstd.h>

static constexpr size_t pieceSize = 65536;

// Unpacks data that come in pieces.
class Unpacker
{
public:
    enum State { More, End, Damaged };

    virtual ~Unpacker() = default;
    // Takes bytes from the front of `in` and appends a piece to `out`. More without a new byte: it needs more input.
    State step(std::string_view& in, std::string& out)
    {
        const size_t before = out.size();
        size_t added = 0;
        out.resize(before + pieceSize);
        const State state = unpack(in, out.data() + before, added);
        out.resize(before + added);
        return state;
    }

protected:
    virtual State unpack(std::string_view& in, char* out, size_t& added) = 0;
};

namespace
{

class ZlibUnpacker : public Unpacker
{
public:
    ZlibUnpacker()
    {
        if (inflateInit(&m_state) != Z_OK)
            throw std::bad_alloc();
    }
    ~ZlibUnpacker() override { inflateEnd(&m_state); }

protected:
    State unpack(std::string_view& in, char* out, size_t& added) override
    {
        m_state.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(in.data()));
        m_state.avail_in = uInt(in.size());
        m_state.next_out = reinterpret_cast<Bytef*>(out);
        m_state.avail_out = pieceSize;
        const int result = inflate(&m_state, Z_SYNC_FLUSH);
        in.remove_prefix(in.size() - m_state.avail_in);
        added = pieceSize - m_state.avail_out;
        return result == Z_STREAM_END ? End : result == Z_OK || result == Z_BUF_ERROR ? More : Damaged;
    }

private:
    z_stream m_state{};
};

class ZstandardUnpacker : public Unpacker
{
public:
    ZstandardUnpacker() : m_state(ZSTD_createDStream(), ZSTD_freeDStream)
    {
        if (!m_state)
            throw std::bad_alloc();
    }

protected:
    State unpack(std::string_view& in, char* out, size_t& added) override
    {
        ZSTD_inBuffer input{in.data(), in.size(), 0};
        ZSTD_outBuffer output{out, pieceSize, 0};
        const size_t result = ZSTD_decompressStream(m_state.get(), &output, &input);
        in.remove_prefix(input.pos);
        added = output.pos;
        return result == 0 ? End : ZSTD_isError(result) ? Damaged : More;
    }

private:
    std::unique_ptr<ZSTD_DStream, size_t (*)(ZSTD_DStream*)> m_state;
};

struct PackedForm {
    std::string_view mark; // the packed data follow at once
    std::unique_ptr<Unpacker> (*unpacker)();
};
const PackedForm packedForms[] = {
    {"%AI12_CompressedData", [] { return std::unique_ptr<Unpacker>(new ZlibUnpacker); }},
    {"%AI24_ZStandard_Data", [] { return std::unique_ptr<Unpacker>(new ZstandardUnpacker); }}};

}

IllustratorText::IllustratorText() = default;
IllustratorText::~IllustratorText() = default;

bool IllustratorText::open(const char* path)
{
    if (!readWholeFile(path, m_file))
        return false;
    if (m_file.starts_with("%!PS-Adobe"))
        m_streams = {{m_file}};
    else if (m_file.starts_with("%PDF-1."))
        m_streams = findPrivateStreams(m_file);
    return skipToMark();
}

bool IllustratorText::skipToMark()
{
    constexpr size_t longestMark = 32;
    for (;;) {
        const size_t found =
            std::min(m_text.find("%AI5_BeginGradient", m_position), m_text.find(drawingMark, m_position));
        if (found != m_text.npos) {
            m_position = found;
            return true;
        }
        // a mark may go on in the next piece
        m_position = std::max(m_position, m_text.size() - std::min(m_text.size(), longestMark));
        if (!readOn())
            return false;
        findPackedText();
    }
}

void IllustratorText::findPackedText()
{
    for (const PackedForm& form : packedForms) {
        const size_t found = m_text.find(form.mark);
        if (m_textUnpacker || found == m_text.npos || found > m_text.find(drawingMark))
            continue;
        m_textUnpacker = form.unpacker();
        m_packed = m_text.substr(found + form.mark.size());
        m_packedRest = m_packed;
        m_text.clear();
    }
}

bool IllustratorText::readOn()
{
    m_text.erase(0, m_position);
    m_position = 0;
    if (!m_textUnpacker)
        return readStreams(m_text);
    const size_t before = m_text.size();
    while (m_textUnpacker->step(m_packedRest, m_text) == Unpacker::More && m_text.size() == before) {
        m_packed.clear();
        if (!readStreams(m_packed))
            return false;
        m_packedRest = m_packed;
    }
    return m_text.size() > before;
}

bool IllustratorText::readStreams(std::string& out)
{
    const size_t before = out.size();
    while (m_stream < m_streams.size() && out.size() == before) {
        auto& [data, packed] = m_streams[m_stream];
        Unpacker::State state = Unpacker::End;
        if (packed) {
            if (!m_streamUnpacker)
                m_streamUnpacker = std::make_unique<ZlibUnpacker>();
            state = m_streamUnpacker->step(data, out);
        } else {
            out += data.substr(0, pieceSize);
            data.remove_prefix(std::min(data.size(), pieceSize));
            if (!data.empty())
                state = Unpacker::More;
        }
        if (state == Unpacker::End) {
            m_streamUnpacker.reset();
            m_stream++;
        } else if (state == Unpacker::Damaged || out.size() == before)
            m_stream = m_streams.size(); // what follows would begin in the middle of something
    }
    return out.size() > before;
}

// Of the present line; reads on as far as that needs. What is longer can't be an operator, and might fill the memory.
size_t IllustratorText::findLineEnd()
{
    constexpr size_t longestLine = 1 << 24;
    for (size_t searched = 0;;) {
        const auto found = std::find_if(m_text.begin() + ptrdiff_t(m_position + searched), m_text.end(),
                                        [](char c) { return c == '\r' || c == '\n'; });
        if (found != m_text.end())
            return size_t(found - m_text.begin());
        searched = m_text.size() - m_position;
        if (searched > longestLine || !readOn())
            return m_text.size();
    }
}

bool IllustratorText::readLine(std::string_view& line)
{
    constexpr std::string_view dataMark = "%%BeginData:";
    for (;;) {
        const size_t end = findLineEnd();
        if (m_text.empty())
            return false;
        line = std::string_view(m_text).substr(m_position, end - m_position);
        m_position = std::min(end + 1, m_text.size());
        const size_t data = line.find(dataMark);
        if (data == line.npos && !line.empty())
            return true;
        if (data != line.npos)
            skipData(line.substr(data + dataMark.size()));
    }
}

// Embedded pictures are bytes of any value, which could look like lines.
void IllustratorText::skipData(std::string_view length)
{
    size_t count = 0;
    length.remove_prefix(std::min(length.find_first_not_of(' '), length.size()));
    std::from_chars(length.data(), length.data() + length.size(), count);

    const bool maybeTwoBytes = m_text[m_position - 1] == '\r'; // the line's end
    if (m_position == m_text.size() && !readOn())
        return;
    if (maybeTwoBytes && m_text[m_position] == '\n')
        m_position++;
    while (count > m_text.size() - m_position) {
        count -= m_text.size() - m_position;
        m_position = m_text.size();
        if (!readOn())
            return;
    }
    m_position += count;
}
