// The artwork as it is linked into a module: every picture that the program asks for is there, in its size.
#include "platform/api.h"
#include "platform/resource_data.h"

#include <gtest/gtest.h>

#include <cstring>
#include <set>

namespace
{

struct Group {
    int width, height;
    std::vector<int> ids;
};

const std::vector<Group> bitmaps = {
    {3, 6, {22000, 22001, 22003}},
    {15, 6, {22002}},
    {10, 16, {22004, 22006, 22007, 22009}},
    {49, 16, {22005, 22008}},
    {6, 6, {22010, 22011}},
    {16, 20, {22020, 22021}},
    {20, 25, {22022}},
    {10, 10, {1073, 1075}},
    {14, 17, {1087, 1088, 1089}},
    {18, 17, {1090, 1091}},
    {20, 20, {323, 324, 1507, 1174, 1175, 1177, 1178, 1179, 1180, 1181, 1195, 1196, 1197, 1201}},
    {37, 32, {28100, 358, 1080}},
    {30, 22, {28103, 360}},
    {60, 64, {28110, 28111, 28112, 28113, 28114}},
    {70, 68, {28120, 28121, 28122, 28123, 28124}},
    {52, 52, {28130, 28131}},
    {60, 60, {28101}},
    {45, 45, {28102}},
    {24, 22, {114, 1021, 208, 104, 103,  356,  110,  108,  312,  109,  107,  127,  115,  128,  122, 123, 121,
              116, 117,  207, 119, 120,  118,  125,  126,  124,  132,  130,  322,  170,  190,  316, 168, 174,
              178, 179,  171, 189, 1044, 1045, 1046, 1055, 1056, 1057, 1058, 1059, 1051, 1052, 1066}},
    {36, 22, {1029, 1030, 1039, 1065, 1040, 1041, 1042, 1031, 1032, 1033, 1034,
              1035, 1060, 1061, 1053, 1054, 1036, 1037, 1050, 1043, 1200, 1199}},
    {25, 16, {1070, 1072, 1071, 1069, 1505, 1506}},
    {60, 17, {1182, 1183, 1184, 1185, 1188, 1189, 1190, 1191}},
    {17, 13, {1152, 1153, 1154}},
    {13, 13, {180, 181, 182, 183, 184, 185}},
    {25, 13, {346, 345, 344, 343, 342, 341, 1085, 1086, 1202, 1203}},
    {12, 12, {1194}},
    {635, 635, {1204}},
    {600, 300, {365}},
};
const std::vector<int> cursors = {208, 209, 210, 211, 212, 213, 214, 215, 216, 217, 360,
                                  361, 362, 363, 364, 600, 601, 602, 603, 604, 605, 606};

}

TEST(Artwork, HoldsEveryPictureInItsSize)
{
    ASSERT_TRUE(plat::linkedResources);
    size_t count = cursors.size() + 2; // and two icons
    std::set<std::string> seen;
    for (const auto& [width, height, ids] : bitmaps)
        for (int id : ids) {
            SCOPED_TRACE(id);
            count++;
            HRSRC resource = FindResource(nullptr, id, RT_BITMAP);
            ASSERT_TRUE(resource);
            const char* data = static_cast<const char*>(LockResource(LoadResource(nullptr, resource)));
            BITMAPINFOHEADER header;
            memcpy(&header, data, sizeof header);
            EXPECT_EQ(header.biWidth, width);
            EXPECT_EQ(header.biHeight, height);
            EXPECT_EQ(header.biBitCount, 24);
            EXPECT_EQ(SizeofResource(nullptr, resource), sizeof header + size_t(width * 3 + 3) / 4 * 4 * height);
            bool sameTabs = id >= 1188 && id <= 1191; // poses and paths have the same ones
            EXPECT_NE(seen.insert(std::string(data, SizeofResource(nullptr, resource))).second, sameTabs)
                << "two looks are alike";
        }
    plat::ResourceHeader file;
    memcpy(&file, plat::linkedResources, sizeof file);
    EXPECT_EQ(file.count, count);
}

TEST(Artwork, CursorsAreBlackWhiteAndClear)
{
    for (int id : cursors) {
        SCOPED_TRACE(id);
        plat::Picture picture;
        ASSERT_TRUE(plat::resourcePicture(id, RT_CURSOR, picture));
        EXPECT_EQ(picture.width, 32);
        EXPECT_EQ(picture.height, 32);
        EXPECT_EQ(std::set(picture.pixels.begin(), picture.pixels.end()),
                  (std::set<uint32_t>{0, 0xFF000000, 0xFFFFFFFF}));
        uint32_t hot = picture.pixels[size_t(picture.hotY) * 32 + picture.hotX];
        EXPECT_TRUE(id != 208 || hot == 0xFF000000) << "the dropper takes the colour at its tip";
    }
    for (int id : {107, 209}) {
        plat::Picture icon;
        EXPECT_TRUE(plat::resourcePicture(id, RT_ICON, icon) && icon.width == 32 && icon.height == 32) << id;
    }
}
