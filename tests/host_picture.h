// An image host of a few lines: an image whose planes are served in place. So a sample that is written outside its tile
// shows in the image.
#pragma once

#include "host/filter_api.h"

#include <cstring>
#include <vector>

class HostPicture
{
public:
    HostPicture(int width, int height, int planes, int depth) : width(width), height(height), m_bytes(depth / 8)
    {
        current = this;
        m_samples.resize(size_t(width) * height * planes * m_bytes);
        record.filterRect = {0, 0, int16_t(height), int16_t(width)};
        record.planes = int16_t(planes);
        record.imageMode = planes < 3 ? 1 : 3;
        record.outTileWidth = record.outTileHeight = 256;
        record.depth = depth;
        record.advanceState = [] { return current->advance(); };
        record.progressProc = [](int32_t done, int32_t total) { current->reports = {done, total}; };
        record.abortProc = [] { return current->reports.done == current->abortAt; };
    }

    void setMask(const std::vector<uint8_t>& bytes) // one for each pixel of the image
    {
        m_mask = bytes;
        record.haveMask = true;
    }

    double sample(int plane, int x, int y) const
    {
        const uint8_t* at = m_samples.data() + offset(plane, x, y);
        return m_bytes == 1 ? *at : m_bytes == 2 ? read<uint16_t>(at) : read<float>(at);
    }
    void setSample(int plane, int x, int y, double value)
    {
        uint8_t* at = m_samples.data() + offset(plane, x, y);
        m_bytes == 1 ? void(*at = uint8_t(value)) : m_bytes == 2 ? write(at, uint16_t(value)) : write(at, float(value));
    }
    void fill(double value)
    {
        for (int plane = 0; plane < record.planes; plane++)
            for (int i = 0; i < width * height; i++)
                setSample(plane, i % width, i / width, value);
    }

    const int width, height;
    FilterRecord record{};
    int advances = 0, abortAt = -1; // the report after which the user stops
    struct {
        int done = 0, total = 0;
    } reports; // the last one

private:
    inline static HostPicture* current = nullptr;

    size_t offset(int plane, int x, int y) const { return ((size_t(plane) * height + y) * width + x) * m_bytes; }
    template <class T>
    static T read(const uint8_t* at)
    {
        T value;
        std::memcpy(&value, at, sizeof value);
        return value;
    }
    template <class T>
    static void write(uint8_t* at, T value)
    {
        std::memcpy(at, &value, sizeof value);
    }

    int16_t advance()
    {
        advances++;
        record.outData = m_samples.data() + offset(record.outLoPlane, record.outRect.left, record.outRect.top);
        record.outRowBytes = width * m_bytes;
        record.maskData = m_mask.empty() ? nullptr : m_mask.data() + record.maskRect.top * width + record.maskRect.left;
        record.maskRowBytes = width;
        return 0;
    }

    const int m_bytes; // of a sample
    std::vector<uint8_t> m_samples, m_mask;
};
