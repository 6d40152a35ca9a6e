#include "formats/byte_writer.h"

#include "core/replacing_file.h"

#include <algorithm>
#include <cmath>

uint32_t ByteWriter::floatBits(double value)
{
    const float single = float(value);
    return std::isfinite(single) ? std::bit_cast<uint32_t>(single) : 0;
}

void ByteWriter::put(size_t place, uint32_t value, int size, std::endian order)
{
    char out[4];
    for (int i = 0; i < size; i++)
        out[i] = char(value >> 8 * (order == std::endian::little ? i : size - 1 - i));
    if (place == bytes.size())
        bytes.append(out, size_t(size));
    else
        std::copy_n(out, size, bytes.begin() + ptrdiff_t(place));
}

int ByteWriter::commit(ReplacingFile& file) const
{
    if (bytes.size() > UINT32_MAX)
        return -1;
    constexpr size_t most = 1 << 30;
    for (size_t done = 0; done < bytes.size(); done += most)
        file.write(bytes.data() + done, int(std::min(most, bytes.size() - done)));
    return file.commit();
}

int byteOfFraction(double fraction, double scale)
{
    return fraction > 0 ? int(std::min(fraction, 1.0) * scale) : 0; // 0 also for what is no number
}
