// The image host as a program, with the stand-in plug-in: see there for what it does to a picture.
#include "text_files.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <sys/wait.h>

namespace fs = std::filesystem;

enum { Done, WrongUse, Failed, Cancelled, Unsound };

class ImageHost : public testing::Test, protected TextFiles
{
protected:
    void SetUp() override
    {
        enterNewFolder();
        for (const char* setting : {"DISPLAY", "QV_SCRIPT", "QV_OUTLET", "QV_PLUGINS"})
            unsetenv(setting);
    }
    void TearDown() override { deleteFolder(); }

    // Answers the exit code. What the program says is in the file "said".
    static int run(const std::string& arguments, const std::string& wish = "")
    {
        const std::string command = "STAND_IN=" + wish + " " IMAGEHOST " --log log --plugin " STAND_IN_PLUGIN " ";
        return WEXITSTATUS(system((command + arguments + " >said 2>&1").c_str()));
    }
};

// A picture whose samples run over the whole range, and files that hold it.
struct Samples {
    int width = 7, height = 5, planes = 3, maximum = 255; // 1: floats
    std::vector<double> values;                           // plane after plane

    Samples(int planes, int maximum) : planes(planes), maximum(maximum)
    {
        for (int i = 0; i < width * height * planes; i++) {
            double value = double(maximum) * (i * 31 % 129) / 128;
            values.push_back(maximum == 1 ? value : std::floor(value));
        }
    }
    std::string file() const
    {
        std::ostringstream out;
        if (maximum == 1) {
            out << "FPLANES " << width << " " << height << " " << planes << "\n";
            for (double value : values) {
                float single = float(value);
                out.write(reinterpret_cast<char*>(&single), sizeof single);
            }
            return out.str();
        }
        const char* kinds[] = {"GRAYSCALE", "GRAYSCALE_ALPHA", "RGB", "RGB_ALPHA"};
        out << "P7\nWIDTH " << width << "\nHEIGHT " << height << "\nDEPTH " << planes << "\nMAXVAL " << maximum
            << "\nTUPLTYPE " << kinds[planes - 1] << "\nENDHDR\n";
        for (int i = 0; i < width * height; i++)
            for (int plane = 0; plane < planes; plane++) {
                int value = int(values[plane * width * height + i]);
                if (maximum > 255)
                    out.put(char(value >> 8));
                out.put(char(value));
            }
        return out.str();
    }
    // What the stand-in makes of it, where `inside` says so.
    template <class Inside>
    Samples reddened(Inside inside) const
    {
        Samples out = *this;
        for (int i = 0; i < width * height; i++)
            if (double& value = out.values[i]; inside(i % width, i / width)) {
                value += (maximum - value) / 2;
                value = maximum == 1 ? value : std::floor(value);
            }
        return out;
    }
    Samples reddened() const
    {
        return reddened([](int, int) { return true; });
    }
};

TEST_F(ImageHost, EveryDepthInEveryTileSize)
{
    const struct {
        const char* extension;
        int planes, maximum;
    } cases[] = {{"pam", 3, 255}, {"pam", 1, 255}, {"pam", 4, 32768}, {"fplanes", 3, 1}};
    for (const auto& c : cases) {
        const std::string in = std::string("in.") + c.extension, out = std::string("out.") + c.extension;
        const Samples picture(c.planes, c.maximum);
        write(in, picture.file());
        for (const char* tile : {"1x1", "3x2", "999x999"}) {
            EXPECT_EQ(run("--replay --new --tile " + std::string(tile) + " " + in + " " + out), Done) << read("said");
            EXPECT_TRUE(read(out) == picture.reddened().file()) << in << " " << c.maximum << " in tiles of " << tile;
        }
    }
}

TEST_F(ImageHost, UntouchedSamplesStayExact)
{
    // The host has 32769 levels where the file has 65536. Mask everything out, and go through PNG as well.
    const Samples picture(4, 65535);
    write("in.pam", picture.file());
    write("black.pgm", "P5 7 5 255\n" + std::string(35, '\0'));
    for (const char* step : {"in.pam a.png", "a.png b.pam"})
        EXPECT_EQ(run("--replay --new --mask black.pgm " + std::string(step)), Done) << read("said");
    EXPECT_TRUE(read("b.pam") == read("in.pam"));
    EXPECT_EQ(run("--replay --new --depth 32 --mask black.pgm b.pam c.fplanes"), Done);
    EXPECT_EQ(run("--replay --new --depth 16 --mask black.pgm c.fplanes d.pam"), Done);
    EXPECT_TRUE(read("d.pam") == read("in.pam"));
}

TEST_F(ImageHost, MaskSelectionAndRectangle)
{
    const Samples picture(3, 255);
    write("in.pam", picture.file());
    std::string left(35, '\0'), top(35, '\0');
    for (int i = 0; i < 35; i++) {
        left[i] = i % 7 < 4;
        top[i] = i / 7 < 2 ? -1 : 0;
    }
    write("left.pgm", "P5 # comment\n7 5 255\n" + left);
    write("top.pgm", "P5 7 5 255\n" + top);
    const struct {
        const char* options;
        int x0, y0, x1, y1;
    } cases[] = {{"--mask left.pgm", 0, 0, 4, 5},
                 {"--selection top.pgm", 0, 0, 7, 2},
                 {"--rect 2,1,6,4", 2, 1, 6, 4},
                 {"--rect 2,1,6,4 --small --mask left.pgm --selection top.pgm --tile 1x2", 2, 1, 4, 2}};
    for (const auto& c : cases) {
        EXPECT_EQ(run("--replay --new " + std::string(c.options) + " in.pam out.pam"), Done) << read("said");
        auto inside = [&](int x, int y) { return x >= c.x0 && x < c.x1 && y >= c.y0 && y < c.y1; };
        EXPECT_TRUE(read("out.pam") == picture.reddened(inside).file()) << c.options;
    }
}

TEST_F(ImageHost, HiddenColoursStayHidden)
{
    // Plane after plane: a clear pixel with black beneath, half covered red, opaque blue
    const float before[] = {0, 1, 0, 0, 0, 0, 0, 0, 1, 0, 0.5f, 1};
    const float after[] = {1, 1, 0.5f, 1, 2 / 3.0f, 0.5f, 1, 2 / 3.0f, 1, 0.5f, 0.75f, 1}; // under half a white title
    write("in.fplanes", "FPLANES 3 1 4\n" + std::string(reinterpret_cast<const char*>(before), sizeof before));
    ASSERT_EQ(run("--replay --new --tile 1x1 in.fplanes out.fplanes", "white"), Done) << read("said");
    const std::string out = read("out.fplanes");
    for (size_t i = 0; i < std::size(after); i++) {
        float sample;
        memcpy(&sample, out.data() + out.size() - sizeof after + i * sizeof sample, sizeof sample);
        EXPECT_NEAR(sample, after[i], 1e-6) << i;
    }
}

TEST_F(ImageHost, FindsThePlugin)
{
    write("in.pam", Samples(3, 255).file());
    ASSERT_EQ(system("cp " IMAGEHOST " ."), 0); // away from other plug-ins
    const std::string here = "QV_PLUGINS=plug-ins ./imagehost --replay --new in.pam out.pam 2>said";
    EXPECT_EQ(WEXITSTATUS(system(here.c_str())), WrongUse);
    EXPECT_EQ(read("said"), "No plug-in found. Run the installer or give --plugin.\n");
    fs::create_directories("plug-ins/inner");
    write("plug-ins/a.so", "no library");
    ASSERT_EQ(system("cp " STAND_IN_PLUGIN " plug-ins/inner/b.so"), 0);
    EXPECT_EQ(WEXITSTATUS(system(here.c_str())), Done) << read("said");
}

TEST_F(ImageHost, Log)
{
    write("in.pgm", "P5 6 4 255\n" + std::string(24, 'x'));
    EXPECT_EQ(run("--replay --new --about --tile 6x3 in.pgm out.png"), Done);
    EXPECT_EQ(read("log"), "selector 0 result 0\n"
                           "selector 1 result 0\n"
                           "selector 2 result 0\n"
                           "advance in 0,0,6,3 out 0,0,6,3 planes 0-0\n"
                           "progress 1/4\n"
                           "advance in 0,3,6,4 out 0,3,6,4 planes 0-0\n"
                           "progress 4/4\n"
                           "selector 3 result 0\n"
                           "selector 4 result 0\n"
                           "selector 5 result 0\n"
                           "record 1\n"
                           "end result 0 advances 2 reports 2 leaks 0\n");
}

TEST_F(ImageHost, EveryFailureEndsCleanly)
{
    write("in.pam", Samples(3, 255).file());
    write("white.pgm", "P5 7 5 255\n" + std::string(35, '\xFF'));
    write("scene", "one");
    const std::string options = "--replay --record scene --keep kept --selection white.pgm --tile 4x4 ";
    for (const char* failure : {"newProc",
                                "lockProc",
                                "advanceState",
                                "advanceState:5=-43",
                                "AcquireSuite",
                                "AcquireSuite:2",
                                "AcquireSuite:3",
                                "AcquireSuite:4",
                                "AcquireSuite:5",
                                "CanRead",
                                "ReadPixelsFromLevel",
                                "New",
                                "HandleToDescriptor",
                                "HasKey",
                                "GetDataLength",
                                "GetData",
                                "Make",
                                "PutData",
                                "AsHandle",
                                "tile"}) {
        EXPECT_EQ(run(options + "--fail " + failure + " in.pam out.pam"), Failed) << failure << "\n" << read("log");
        EXPECT_EQ(lastLine().substr(0, 12), "end result -") << failure;
        EXPECT_TRUE(lastLine().ends_with(" leaks 0")) << failure << ": " << lastLine();
        EXPECT_FALSE(fs::exists("out.pam")) << failure;
        EXPECT_EQ(read("kept"), "one") << failure; // the old scene is as good as before
    }
    EXPECT_EQ(run(options + "--abort 3 in.pam out.pam"), Cancelled);
    EXPECT_EQ(lastLine(), "end result -128 advances 6 reports 3 leaks 0");
    EXPECT_EQ(run(options + "in.pam out.pam", "leak"), Unsound);
    EXPECT_EQ(run(options + "in.pam out.pam", "overrun"), Unsound);
}

TEST_F(ImageHost, TheSceneStaysWithThePicture)
{
    write("in.pam", Samples(3, 255).file());
    write("script", "");
    EXPECT_EQ(run("in.pam"), WrongUse); // no display, no script
    EXPECT_EQ(run("--replay in.pam"), WrongUse);
    EXPECT_EQ(run("--script script in.pam"), Done) << read("said");
    EXPECT_EQ(run("--script script in.pam"), Done);
    EXPECT_TRUE(fs::exists("in-3d.pam") && fs::exists("in-3d-2.pam"));
    EXPECT_EQ(read("in.pam.qvscene"), "++");
    EXPECT_EQ(run("--replay --keep other in.pam out.pam"), Done);
    EXPECT_EQ(read("in.pam.qvscene"), "++");
    EXPECT_EQ(read("other"), "+++");

    // A scene whose own place can't be written isn't lost, nor is the picture.
    fs::create_directories("blocked.pam.qvscene/full");
    fs::create_directories("blocked.pam.qvscene~/full");
    fs::create_directory("results");
    fs::copy("in.pam", "blocked.pam");
    EXPECT_EQ(run("--script script --new blocked.pam results/out.pam"), WrongUse);
    EXPECT_EQ(read("results/blocked.pam.qvscene"), "+") << read("said");
    EXPECT_TRUE(fs::exists("results/out.pam"));

    // The picture comes also when the scene has room nowhere, and the home can't be looked into.
    write("large", std::string(9000, ' '));
    fs::create_symlink("loop", "loop");
    const char* command = "trap '' XFSZ; ulimit -f 8; HOME=loop " IMAGEHOST " --plugin " STAND_IN_PLUGIN
                          " --script script --record large in.pam results/small.pam >said 2>&1";
    EXPECT_EQ(WEXITSTATUS(system(command)), WrongUse);
    EXPECT_NE(read("said").find("no room for the scene anywhere"), std::string::npos) << read("said");
    EXPECT_TRUE(fs::exists("results/small.pam"));

    // Cancel keeps the scene, and makes no picture.
    fs::remove("out.pam");
    EXPECT_EQ(run("--script script in.pam out.pam", "cancel"), Cancelled);
    EXPECT_EQ(read("in.pam.qvscene"), "+++");
    EXPECT_FALSE(fs::exists("out.pam"));
    EXPECT_EQ(run("--script script --new --repeat 4 in.pam out.pam"), Done);
    EXPECT_EQ(read("in.pam.qvscene"), "++++");
    EXPECT_EQ(read("in.pam.qvscene~"), "+++");                     // what "--new" has put aside
    EXPECT_EQ(read("out.pam"), Samples(3, 255).reddened().file()); // always from the original picture

    // A project file becomes a record of the usual form.
    const std::string text = "begin VolmoSceneManager\nVersion 4\nend VolmoSceneManager\n**EndOfStream**\n";
    const std::string stored = std::string(8, '\0') + text + '\0';
    write("project", "Version 4");
    write("text", text);
    for (const char* name : {"project", "text"}) {
        EXPECT_EQ(run("--replay --keep kept --scene " + std::string(name) + " in.pam out.pam"), Done);
        EXPECT_EQ(read("kept"), stored + "+") << name;
    }
    const std::string indented = std::string(8, '\0') + "  " + text + '\0'; // as the plug-in writes it
    write("record", indented);
    EXPECT_EQ(run("--replay --keep kept --scene record in.pam out.pam"), Done);
    EXPECT_EQ(read("kept"), indented + "+");
}

TEST_F(ImageHost, NoSceneIsLostToAnother)
{
    write("in.pam", Samples(3, 255).file());
    write("script", "");
    const struct {
        const char *options, *standIn;
        int exitCode;
        const char *stored, *aside;
    } cases[] = {
        {"", "", Done, "old+", ""},
        {"--new", "", Done, "+", "old"},
        {"--new", "cancel", Cancelled, "old", ""},
        {"--new --abort 1", "early", Cancelled, "+", "old"}, // stopped, but after OK
        {"", "overtaken", Done, "old+", "theirs"},
        {"", "overtaken,cancel", Cancelled, "theirs", ""},
    };
    for (const auto& c : cases) {
        write("in.pam.qvscene", "old");
        write("in.pam.qvscene~", "older");
        fs::remove("in.pam.qvscene~2");
        EXPECT_EQ(run(std::string(c.options) + " --script script in.pam out.pam", c.standIn), c.exitCode);
        EXPECT_EQ(read("in.pam.qvscene"), c.stored) << c.options << c.standIn;
        EXPECT_EQ(read("in.pam.qvscene~"), "older");
        EXPECT_EQ(read("in.pam.qvscene~2"), c.aside) << c.options << c.standIn;
    }
}

// As when the user logs out with many windows open over one picture
TEST_F(ImageHost, RunsThatEndAtOnceReplaceNothing)
{
    constexpr int runs = 12;
    write("in.pam", Samples(3, 255).file());
    write("script", "");
    const std::string start = IMAGEHOST " --plugin " STAND_IN_PLUGIN " --script script --new in.pam 2>>said & ";
    std::string all;
    for (int i = 0; i < runs; i++)
        all += start;
    ASSERT_EQ(system((all + "wait").c_str()), 0);
    int scenes = 0, pictures = 0;
    for (const fs::directory_entry& entry : fs::directory_iterator(".")) {
        const std::string name = entry.path().filename();
        scenes += name.starts_with("in.pam.qvscene");
        pictures += name.starts_with("in-3d");
    }
    EXPECT_EQ(scenes, runs) << read("said");
    EXPECT_EQ(pictures, runs) << read("said");
}

TEST_F(ImageHost, LongNames)
{
    write("script", "");
    const auto open = [](const std::string& name) {
        write(name, Samples(3, 255).file());
        return run("--script script --new " + name);
    };
    const std::string longest = std::string(243, 'x') + ".pam"; // "….pam.qvscene" is as long as names can be
    EXPECT_EQ(open(longest), Done) << read("said");
    EXPECT_EQ(open(longest), Done) << read("said");
    EXPECT_EQ(read(longest + ".qvscene"), "+");
    EXPECT_EQ(read(longest.substr(0, 246) + ".qvscene~"), "+"); // put aside by the second run
    EXPECT_EQ(open("x" + longest), WrongUse);
    EXPECT_NE(read("said").find("Give the picture a shorter name."), std::string::npos) << read("said");
}

TEST_F(ImageHost, GoesOnWhenNobodyReadsItsMessages)
{
    write("in.pam", Samples(3, 255).file());
    write("in.pam.qvscene", "old"); // that it is put aside is said before the picture is written
    write("script", "");
    const char* command =
        "(sleep .2; " IMAGEHOST " --plugin " STAND_IN_PLUGIN " --script script --new in.pam out.pam) 2>&1 | true";
    EXPECT_EQ(system(command), 0);
    EXPECT_TRUE(fs::exists("out.pam"));
}

TEST_F(ImageHost, SaysWhenTheDiskIsFull)
{
    std::string noise;
    for (unsigned i = 0, value = 1; i < 40000; i++, value = value * 1664525 + 1013904223)
        noise += char(value >> 24);
    write("in.pgm", "P5 200 200 255\n" + noise);
    for (const char* result : {"out.pgm", "out.png", "out.jpg"}) {
        const std::string command = "trap '' XFSZ; ulimit -f 8; " IMAGEHOST " --plugin " STAND_IN_PLUGIN
                                    " --replay --new in.pgm " +
                                    std::string(result) + " 2>said";
        EXPECT_EQ(WEXITSTATUS(system(command.c_str())), WrongUse);
        EXPECT_EQ(read("said"), std::string(result) + ": the disk is full. Once that is settled, try again.\n");
    }
}

#ifndef __SANITIZE_ADDRESS__ // the checks need far more
TEST_F(ImageHost, SaysWhenMemoryIsShort)
{
    write("in.pgm", "P5 3000 2000 255\n" + std::string(6000000, '\0'));
    const std::string command = IMAGEHOST " --plugin " STAND_IN_PLUGIN " --replay --new --tile 3000x2000 in.pgm 2>said";
    std::set<int> codes;
    for (int kilobytes = 10000; !codes.contains(Done) && kilobytes < 1000000; kilobytes += 5000) {
        const int code = WEXITSTATUS(system(("ulimit -d " + std::to_string(kilobytes) + "; " + command).c_str()));
        ASSERT_TRUE(code == Done || read("said").starts_with("There is not enough memory")) << kilobytes;
        codes.insert(code);
    }
    EXPECT_EQ(codes, (std::set<int>{Done, WrongUse, Failed})); // too little for the picture, then for its tiles
}
#endif

TEST_F(ImageHost, Formats)
{
    const Samples picture(4, 255);
    write("in.pam", picture.file());
    const std::string replay = "--replay --new --rect 0,0,1,1 ";
    for (const char* files :
         {"in.pam a.png", "a.png b.jpg", "b.jpg c.PPM", "--planes 1 c.PPM d.pgm", "--planes 2 d.pgm e.png"})
        EXPECT_EQ(run(replay + files), Done) << files << read("said");
    // JPEG: transparency lies over white, and what is flat stays what it was.
    write(
        "flat.pam", "P7 WIDTH 16 HEIGHT 16 DEPTH 2 MAXVAL 255 ENDHDR\n" + []() {
            std::string samples;
            for (int i = 0; i < 256; i++)
                samples += "\x64\x80"; // 100, half covered
            return samples;
        }());
    EXPECT_EQ(run("--replay --new --rect 0,0,1,1 flat.pam flat.jpg"), Done);
    EXPECT_EQ(run("--replay --new --rect 0,0,1,1 flat.jpg flat.pgm"), Done);
    EXPECT_NEAR(int(uint8_t(read("flat.pgm").back())), 177, 1);

    write("cut.pam", picture.file().substr(0, 100));
    write("huge.pgm", "P5 2000000000 2000000000 255\nx");
    write("cut.png", read("a.png").substr(0, 60));
    std::string jpeg = read("b.jpg");
    jpeg.replace(jpeg.find("\xFF\xC0") + 5, 4, "\xFD\xE8\xFD\xE8"); // 65000 x 65000
    write("huge.jpg", jpeg);
    for (const char* wrong :
         {"none.png", "cut.pam a.png", "huge.pgm a.png", "huge.jpg a.png", "cut.png a.png", "in.pam a.tif",
          "in.pam a.ppm", "in.pam none/a.png", "--mask d.pgm flat.pam a.png", "--rect 0,0,8,1 in.pam a.png",
          "--tile 3 in.pam a.png", "--fail nothing in.pam a.png", "--depth 12 in.pam a.png"}) {
        EXPECT_EQ(run("--replay --new " + std::string(wrong)), WrongUse) << wrong;
        EXPECT_NE(read("said"), "") << wrong;
    }
    EXPECT_EQ(run("--replay --new --mode 2 in.pam a.png"), Failed);
}

TEST_F(ImageHost, JpegFromACamera)
{
    std::string quarters;
    for (int i = 0; i < 32 * 16; i++)
        quarters += char(i / 32 < 8 ? (i % 32 < 16 ? 40 : 100) : (i % 32 < 16 ? 160 : 220));
    write("in.pgm", "P5 32 16 255\n" + quarters);
    ASSERT_EQ(run("--replay --new --rect 9,1,10,2 in.pgm plain.jpg"), Done);
    const std::string plain = read("plain.jpg");
    using namespace std::string_literals;
    const auto entry = [](int tag, int value) {
        return std::string{char(tag), char(tag >> 8), 3, 0, 1, 0, 0, 0, char(value), 0, 0, 0};
    };
    // With a small picture of 7 bytes in a table of its own
    const auto notes = [&](int width, int height, int held, char nextTable, const std::string& small) {
        return "\xFF\xE1\0\x5F"
               "Exif\0\0II*\0\x08\0\0\0\x03\0"s +
               entry(0x0100, width) + entry(0x0101, height) + entry(0x0112, held) + nextTable + "\0\0\0\x02\0"s +
               entry(0x0201, 80) + entry(0x0202, 7) + "\0\0\0\0"s + small;
    };
    // How the camera was held, 1 to 8, and what then lies in the upper corners
    const int corners[][2] = {{40, 100}, {100, 40}, {220, 160}, {160, 220},
                              {40, 160}, {160, 40}, {220, 100}, {100, 220}};
    for (int held = 1; held <= 8; held++) {
        const std::string profile = "\xFF\xE2\0\x17ICC_PROFILE\0\x01\x01"
                                    "colours"s;
        const std::string exif = notes(32, 16, held, 50, "\xFF\xD8small");
        write("held.jpg", plain.substr(0, 2) + exif + profile + plain.substr(2));
        ASSERT_EQ(run("--replay --new --rect 2,2,3,3 held.jpg out.pgm"), Done) << read("said");
        const std::string out = read("out.pgm");
        const int width = held < 5 ? 32 : 16;
        EXPECT_EQ(out.substr(3, 5), held < 5 ? "32 16" : "16 32");
        const std::string pixels = out.substr(out.size() - 32 * 16);
        EXPECT_NEAR(uint8_t(pixels[0]), corners[held - 1][0], 3) << held;
        EXPECT_NEAR(uint8_t(pixels[width - 1]), corners[held - 1][1], 3) << held;
    }
    EXPECT_EQ(run("--replay --new --planes 1 held.jpg out.jpg"), Done);
    EXPECT_NE(read("out.jpg").find("colours"), std::string::npos);
    EXPECT_NE(read("out.jpg").find(notes(16, 32, 1, 0, std::string(7, 0))), std::string::npos);
}

// Titles on them are in colour, and they are as bright as their profile tells.
TEST_F(ImageHost, GreyPhotos)
{
    using namespace std::string_literals;
    const std::string evenLight = "\0\0\0\x9C"s + std::string(12, 0) + "GRAYXYZ " + std::string(12, 0) + "acsp" +
                                  std::string(88, 0) + "\0\0\0\x01kTRC\0\0\0\x90\0\0\0\x0C"s + "curv\0\0\0\0\0\0\0\0"s;
    write("in.pgm", "P5 8 8 255\n" + std::string(64, 100));
    ASSERT_EQ(run("--replay --new --rect 0,0,1,1 in.pgm plain.jpg"), Done);
    const std::string plain = read("plain.jpg");
    write("photo.jpg", plain.substr(0, 2) + "\xFF\xE2\0\xACICC_PROFILE\0\x01\x01"s + evenLight + plain.substr(2));
    ASSERT_EQ(run("--replay --new --rect 0,0,1,1 photo.jpg out.ppm"), Done) << read("said");
    EXPECT_NEAR(uint8_t(read("out.ppm").back()), 168, 2); // in sRGB
    ASSERT_EQ(run("--replay --new photo.jpg out.png"), Done);
    EXPECT_EQ(read("out.png")[25], 2) << "the kind of a PNG in colour";
}

TEST_F(ImageHost, TheResolutionIsCarriedOver)
{
    using namespace std::string_literals;
    write("in.pgm", "P5 2 2 255\nabcd");
    ASSERT_EQ(run("--replay --new in.pgm plain.jpg"), Done);
    const std::string plain = read("plain.jpg"), notes = "\xFF\xE1\0\x4A"
                                                         "Exif\0\0MM\0*\0\0\0\x08\0\x03"
                                                         "\x01\x12\0\x03\0\0\0\x01\0\x06\0\0" // lay on its side
                                                         "\x01\x1A\0\x05\0\0\0\x01\0\0\0\x32"
                                                         "\x01\x1B\0\x05\0\0\0\x01\0\0\0\x3A\0\0\0\0"
                                                         "\0\0\0\x96\0\0\0\x01\0\0\x01\x2C\0\0\0\x01"s;
    constexpr size_t head = 2, plainNotes = 18;
    write("camera.jpg", plain.substr(0, head) + notes + plain.substr(head + plainNotes));
    // 300 by 150 pixels an inch, as each format tells it
    const std::string inPng = "pHYs\0\0\x2E\x23\0\0\x17\x12\x01"s, inJpeg = "JFIF\0\x01\x01\x01\x01\x2C\0\x96"s;
    for (const std::string files :
         {"camera.jpg a.png", "a.png b.png", "--depth 16 --planes 3 b.png c.jpg", "c.jpg d.jpg"}) {
        ASSERT_EQ(run("--replay --new " + files), Done) << read("said");
        const std::string out = read(files.substr(files.rfind(' ') + 1));
        EXPECT_NE(out.find(out[0] == '\xFF' ? inJpeg : inPng), std::string::npos) << files;
    }
}
