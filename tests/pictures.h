// Compares a picture with one in tests/pictures, or another folder there, that somebody has looked at.
#pragma once

#include "../tools/picture_file.h"

#include <gtest/gtest.h>

#include <cstdlib>

// When they differ, the new picture is written to the temporary folder, with what differs in white beside it. If the
// new one is right, it takes the place of the old one.
inline void expectPicture(const Picture& found, const std::string& name, const std::string& folder = "pictures")
{
    const Picture wanted = loadPicture(TEST_DATA "/" + folder + "/" + name + ".png");
    Picture difference = found;
    std::fill(difference.rgba.begin(), difference.rgba.end(), 255);
    double sum = 255, far = 1; // means over the pixels
    if (wanted.width == found.width && wanted.height == found.height) {
        sum = far = 0;
        const double pixels = found.width * found.height;
        for (size_t i = 0; i < found.rgba.size(); i += 4) {
            const auto seen = [i](const Picture& p, size_t channel) { // the colour doesn't count where it is clear
                return channel == 3 ? p.rgba[i + 3] : p.rgba[i + channel] * p.rgba[i + 3] / 255;
            };
            int most = 0;
            for (size_t channel = 0; channel < 4; channel++)
                most = std::max(most, std::abs(seen(found, channel) - seen(wanted, channel)));
            sum += most / pixels;
            far += (most > 24) / pixels;
            std::fill_n(&difference.rgba[i], 3, uint8_t(std::min(8 * most, 255)));
        }
    }
    EXPECT_LE(sum, 1) << name;
    EXPECT_LE(far, 0.01) << name;
    if (sum > 1 || far > 0.01) {
        savePicture(found, testing::TempDir() + name + ".png");
        savePicture(difference, testing::TempDir() + name + "_difference.png");
    }
}

// Of any channel of any pixel; 255 when the sizes differ
inline int greatestDifference(const Picture& a, const Picture& b)
{
    int greatest = a.rgba.size() == b.rgba.size() ? 0 : 255;
    for (size_t i = 0; i < a.rgba.size() && i < b.rgba.size(); i++)
        greatest = std::max(greatest, std::abs(a.rgba[i] - b.rgba[i]));
    return greatest;
}

// The sample photo in a third of its size, so that pictures are soon rendered
inline void saveSmallPhoto(const std::string& path)
{
    const Picture large = loadPicture(TEST_DATA "/scenes/photo.png");
    Picture small{large.width / 3, large.height / 3, {}};
    for (int y = 0; y < small.height; y++)
        for (int x = 0; x < small.width; x++)
            for (int channel = 0; channel < 4; channel++)
                small.rgba.push_back(large.rgba[size_t(4) * (3 * y * large.width + 3 * x) + size_t(channel)]);
    EXPECT_TRUE(savePicture(small, path));
}
