#include "ui/picture.h"

#include "images/image.h"
#include "images/image_files.h"
#include "platform/own.h"
#include "ui/device.h"

#include <algorithm>
#include <cstring>

qvPicture::qvPicture(int resourceId)
{
    loadResource(resourceId);
}

qvPicture::qvPicture(int width, int height, int bitsPerPixel)
{
    createPixels(width, height, bitsPerPixel);
}

qvPicture::qvPicture(const qvPicture* source, int width, int height)
{
    if (!source || !source->m_header)
        return;
    if (!source->m_bitmap) {
        m_header = source->m_header;
        m_bits = source->m_bits;
        return;
    }
    if (width < 1 || height < 1) {
        width = source->width();
        height = source->height();
    }
    createPixels(width, height, source->m_header->biBitCount);
    const int left = (source->width() - width) / 2; // below 0 when the copy is wider
    const size_t bytes = size_t(std::min(width, source->width())) * size_t(bytesPerPixel());
    for (int y = 0; y < std::min(height, source->height()); y++)
        memcpy(pixelAddress(std::max(-left, 0), y), source->pixelAddress(std::max(left, 0), y), bytes);
    m_jpeg = source->m_jpeg;
}

qvPicture::qvPicture(const char* path, int width, int height)
{
    loadImageFile(path, width, height);
}

qvPicture::~qvPicture()
{
    clear();
}

void qvPicture::createPixels(int width, int height, int bitsPerPixel)
{
    m_ownHeader = {sizeof m_ownHeader, width, -height, 1, WORD(bitsPerPixel), BI_RGB, 0, 0, 0, 0, 0};
    void* bits = nullptr;
    m_bitmap =
        CreateDIBSection(nullptr, reinterpret_cast<BITMAPINFO*>(&m_ownHeader), DIB_RGB_COLORS, &bits, nullptr, 0);
    if (!m_bitmap)
        throw -1;
    m_bits = static_cast<uint8_t*>(bits);
    m_header = &m_ownHeader;
}

void qvPicture::clear()
{
    DeleteObject(m_bitmap);
    m_bitmap = nullptr;
    m_bits = nullptr;
    m_header = nullptr;
}

qvColor qvPicture::centerColor() const
{
    const uint8_t* pixel = pixelAddress(width() / 2, height() / 2);
    return {pixel[2] * 257, pixel[1] * 257, pixel[0] * 257};
}

void qvPicture::loadResource(int id)
{
    clear();
    const HMODULE module = plat::thisModule();
    void* data = LockResource(LoadResource(module, FindResource(module, id, RT_BITMAP)));
    if (!data)
        return;
    m_header = static_cast<const BITMAPINFOHEADER*>(data);
    m_bits = static_cast<uint8_t*>(data) + m_header->biSize;
}

void qvPicture::loadImageFile(const char* path, int width, int height)
{
    clear();
    RasterImage file;
    if (path)
        ::loadImageFile(file, path);
    if (width < 1 || height < 1 || file.width() < 1 || file.height() < 1)
        return;
    RasterImage scaled(width, height, 0);
    scaled.resampleFrom(file);
    scaled.flipVertical(); // images of files begin with the lowest row
    createPixels(width, height, 24);
    scaled.toPicture(nullptr, this);
}

uint8_t* qvPicture::pixelAddress(int x, int y) const
{
    const size_t rowBytes = (size_t(width()) * size_t(bytesPerPixel()) + 3) & ~size_t(3);
    const int row = m_header->biHeight < 0 ? y : height() - 1 - y;
    return m_bits + size_t(row) * rowBytes + size_t(x) * size_t(bytesPerPixel());
}

void qvPicture::draw(qvDevice& device, int x, int y, int width) const
{
    const int step = this->width(), right = x + (width && !m_bitmap ? width : step);
    for (int left = x; step && left < right; left += step) {
        const int place = std::min(left, right - step), hidden = std::max(x - place, 0);
        drawPart(device, {hidden, 0, step, height()}, {place + hidden, y, 0, 0});
    }
}

void qvPicture::drawPale(qvDevice& device, int x, int y, const qvColor& ground) const
{
    const int channels[] = {ground.blue() >> 8, ground.green() >> 8, ground.red() >> 8};
    qvPicture pale(width(), height(), 24);
    for (int row = 0; row < height(); row++)
        for (int column = 0; column < width(); column++)
            for (int c = 0; c < 3; c++)
                pale.pixelAddress(column, row)[c] = uint8_t((pixelAddress(column, row)[c] + channels[c]) / 2);
    pale.draw(device, x, y);
}

void qvPicture::drawPart(qvDevice& device, const qvRect& source, const qvRect& destination) const
{
    if (m_header)
        SetDIBitsToDevice(device.dc(), destination.left(), destination.top(), source.width(), source.height(),
                          source.left(), source.top(), 0, height(), m_bits,
                          reinterpret_cast<const BITMAPINFO*>(m_header), DIB_RGB_COLORS);
}
