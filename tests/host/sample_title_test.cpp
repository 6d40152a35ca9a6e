// The sample title in its photo: it looks as approved, and the same in whatever form the image host serves the photo.
#include "../tools/own_settings.h"
#include "pictures.h"
#include "text_files.h"

#include <gtest/gtest.h>

static const char photoFile[] = TEST_DATA "/scenes/photo.png";

// Runs the filter as run.sh does; empty when it fails.
static Picture replay(const OwnSettings& settings, const std::string& options, const std::string& picture)
{
    const std::string result = (settings.folder / "result.png").string();
    std::filesystem::remove(result);
    const std::string command = IMAGEHOST " --replay --plugin " PLUGIN " --scene \"" TEST_DATA
                                          "/scenes/volumora.qvp\" " +
                                options + " \"" + picture + "\" " + result + " >" + result + ".said 2>&1";
    const int status = std::system(command.c_str());
    EXPECT_EQ(status, 0) << options << ": " << TextFiles::read(result + ".said");
    return status ? Picture() : loadPicture(result);
}

static Picture plain(int width, int height, uint8_t level)
{
    return {width, height, std::vector<uint8_t>(size_t(4) * width * height, level)};
}

// Within a larger picture of one level, 40 from the left and 30 from the top
static Picture framed(const Picture& inner, uint8_t level)
{
    Picture outer = plain(inner.width + 100, inner.height + 100, level);
    for (int y = 0; y < inner.height; y++)
        std::copy_n(&inner.rgba[size_t(4) * inner.width * y], size_t(4) * inner.width,
                    &outer.rgba[4 * (size_t(outer.width) * (30 + y) + 40)]);
    return outer;
}

TEST(SampleTitle, StandsInThePhotoInEveryForm)
{
    const OwnSettings settings;
    const Picture photo = loadPicture(photoFile), title = replay(settings, "", photoFile);
    ASSERT_EQ(title.rgba.size(), photo.rgba.size());
    expectPicture(title, "volumora", "scenes");
    // Sky and foreground: further than the shadow reaches
    for (const auto& [from, to] : {std::pair(0, 200), std::pair(500, 600)})
        EXPECT_TRUE(std::equal(&photo.rgba[size_t(3600) * from], &photo.rgba[size_t(3600) * to],
                               &title.rgba[size_t(3600) * from]))
            << from;
    for (const char* form : {"--depth 16 --tile 700x13", "--depth 32 --tile 33x999 --small"})
        EXPECT_LE(greatestDifference(replay(settings, form, photoFile), title), 1) << form;

    const std::string picture = (settings.folder / "framed.png").string(),
                      mask = (settings.folder / "mask.png").string();
    ASSERT_TRUE(savePicture(framed(photo, 255), picture));
    ASSERT_TRUE(savePicture(framed(plain(photo.width, photo.height, 255), 0), mask));
    for (const std::string& part : {std::string("--rect 40,30,940,630"), "--mask " + mask, "--selection " + mask})
        EXPECT_LE(greatestDifference(replay(settings, part, picture), framed(title, 255)), 1) << part;
}
