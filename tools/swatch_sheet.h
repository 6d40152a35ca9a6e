// The pictures of presets side by side, at the sizes that the bins show.
#pragma once

#include "picture_file.h"
#include "swatches/style.h"
#include "ui/picture.h"

#include <cstring>

struct SwatchSheet {
    explicit SwatchSheet(int width) : m_width(width) {}

    void add(VolmoStyle& preset)
    {
        const bool isStyle = !strcmp(preset.className(), "VolmoObjectStyle");
        const bool isLighting = !strcmp(preset.className(), "VolmoLightingStyle");
        const int width = isStyle ? 64 : isLighting ? 110 : 50, height = isStyle || isLighting ? 73 : 50;
        if (m_x + width + gap > m_width || height != m_rowHeight)
            newRow(height);
        if (const qvPicture* thumbnail = preset.thumbnail(width, height))
            for (int y = 0; y < height; y++)
                for (int x = 0; x < width; x++) {
                    const uint8_t* from = thumbnail->pixelAddress(x, y);
                    uint8_t* to = &m_rgba[size_t((m_y + y) * m_width + m_x + x) * 4];
                    to[0] = from[2], to[1] = from[1], to[2] = from[0];
                }
        m_x += width + gap;
    }
    Picture picture() const { return {m_width, m_y + m_rowHeight + gap, m_rgba}; }

private:
    static constexpr int gap = 5;

    void newRow(int height)
    {
        m_x = gap;
        m_y += m_rowHeight + gap;
        m_rowHeight = height;
        m_rgba.resize(size_t(m_width * (m_y + height + gap)) * 4, 255);
    }

    const int m_width;
    int m_x = 0, m_y = 0, m_rowHeight = 0;
    std::vector<uint8_t> m_rgba;
};
