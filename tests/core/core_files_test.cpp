// Files and folders: reading, safe replacing, rights, support data.
#include "core/folders.h"
#include "core/replacing_file.h"
#include "core/support_files.h"
#include "full_disk.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

// An empty folder for each test
struct Files : testing::Test {
    const fs::path folder = fs::path(testing::TempDir()) / ("core_files_test-" + std::to_string(getpid()));

    void SetUp() override { fs::create_directory(folder); }
    void TearDown() override { fs::remove_all(folder); }

    std::string at(const std::string& name) const { return folder / name; }
    std::string make(const std::string& name, const std::string& text) const
    {
        fs::create_directories(fs::path(at(name)).parent_path());
        std::ofstream(at(name), std::ios::binary) << text;
        return at(name);
    }
    std::string contents(const std::string& name) const
    {
        std::ifstream file(at(name), std::ios::binary);
        return file ? std::string(std::istreambuf_iterator<char>(file), {}) : "missing";
    }
    long entries() const { return std::distance(fs::directory_iterator(folder), {}); }
};

std::string lines(AFile& file, int (AFile::*readLine)(char*, int), int n)
{
    std::string all;
    char line[100];
    file.openRead();
    while ((file.*readLine)(line, n))
        all += line + std::string("|");
    return all;
}

}

TEST_F(Files, AreReadInLines)
{
    const struct {
        const char *text, *lines, *withEmptyOnes;
    } cases[] = {
        {"one\r\n\r\ntwo\r\n", "one|two|", "one| |two|"},
        {"\none\n\ntwo", "one|two|", " |one| |two|"},
        {"abcdefgh\nij", "abcde|fgh|ij|", "abcde|fgh|ij|"},
        {"abcde\nf", "abcde|f|", "abcde| |f|"},
        {"", "", ""},
    };
    for (const auto& c : cases) {
        AFile file(make("text", c.text).c_str());
        EXPECT_EQ(lines(file, &AFile::readLine, 5), c.lines);
        EXPECT_EQ(lines(file, &AFile::readLineKeepEmpty, 5), c.withEmptyOnes);
    }
}

TEST_F(Files, HoldNumbersWithTheHighByteFirst)
{
    AFile file(at("numbers").c_str());
    EXPECT_NE(file.openRead(), 0);
    EXPECT_NE(file.openAppend(), 0);
    ASSERT_EQ(file.openWrite(), 0);
    file.writeBE32(-2);
    file.writeBE16(0x1234);
    file.writeBEFloat(1.5f);
    file.writeByte(200);
    EXPECT_EQ(file.size(), 11);
    file.close();
    EXPECT_EQ(contents("numbers"), std::string("\xff\xff\xff\xfe\x12\x34\x3f\xc0\x00\x00\xc8", 11));

    int32_t wide;
    int16_t narrow;
    float real;
    bool flag;
    ASSERT_EQ(file.openReadWrite(), 0);
    EXPECT_EQ(file.size(), 11);
    file.readBE32(wide);
    file.markPosition();
    file.readBE16(narrow);
    file.readBEFloat(real);
    EXPECT_EQ(wide, -2);
    EXPECT_EQ(narrow, 0x1234);
    EXPECT_EQ(real, 1.5f);
    EXPECT_EQ(file.tell(), 10);
    file.readBE32(wide); // the data have ended
    file.readBool(flag);
    EXPECT_EQ(wide, 0);
    EXPECT_FALSE(flag);

    EXPECT_EQ(file.seekFromMark(-3), 0);
    file.readBool(flag);
    EXPECT_TRUE(flag);
    EXPECT_EQ(file.write("ab", 2), 2); // where the reader stands
    EXPECT_EQ(file.tell(), 4);
    file.readBool(flag);
    EXPECT_TRUE(flag);
    EXPECT_EQ(file.seekFromMark(-5), -1);
    file.close();
    EXPECT_EQ(contents("numbers").substr(0, 6), "\xff\xff"
                                                "ab\x12\x34");
}

TEST_F(Files, AreReplacedOnlyWhenComplete)
{
    make("scene", "old");
    const auto save = [&](int size, bool commit) {
        ReplacingFile file(at("scene").c_str());
        EXPECT_EQ(file.openWrite(), 0);
        for (int i = 0; i < size; i++)
            file.write("0123456789", 10);
        return commit ? file.commit() : 0;
    };
    save(1, false);
    EXPECT_EQ(contents("scene"), "old");

    // A disk that fills up
    make("long source", std::string(200, 's'));
    {
        const FullDisk disk(95);
        EXPECT_EQ(save(10, true), -1);
        EXPECT_FALSE(copyFile(at("long source").c_str(), at("scene").c_str()));
    }
    EXPECT_EQ(contents("scene"), "old");

    EXPECT_EQ(save(10, true), 0);
    EXPECT_EQ(contents("scene").size(), 100u);
    EXPECT_TRUE(copyFile(at("long source").c_str(), at("scene").c_str()));
    EXPECT_EQ(contents("scene").size(), 200u);
    EXPECT_FALSE(copyFile(at("none").c_str(), at("target").c_str()));
    EXPECT_EQ(entries(), 2); // nothing else lies beside them

    fs::create_directory(at("elsewhere"));
    fs::create_symlink(at("scene"), at("elsewhere/link"));
    ReplacingFile linked(at("elsewhere/link").c_str());
    EXPECT_EQ(linked.openWrite() || linked.write("new", 3) != 3 || linked.commit(), 0);
    EXPECT_EQ(contents("scene"), "new");
    EXPECT_TRUE(fs::is_symlink(at("elsewhere/link")));
}

TEST_F(Files, KeepTheirRights)
{
    const auto rights = [&](const char* name) { return unsigned(fs::status(at(name)).permissions()); };
    const auto give = [&](const char* name, unsigned rights) { fs::permissions(at(name), fs::perms(rights)); };
    const auto save = [&] {
        ReplacingFile file(at("scene").c_str());
        return file.openWrite() || file.write("new", 3) != 3 || file.commit();
    };
    for (const unsigned own : {0600u, 0664u, 0777u}) {
        make("scene", "old");
        give("scene", own);
        EXPECT_FALSE(save());
        EXPECT_EQ(contents("scene"), "new");
        EXPECT_EQ(rights("scene"), own);
    }

    make("program", "run");
    give("program", 0755);
    EXPECT_TRUE(copyFile(at("program").c_str(), at("copy").c_str()));
    EXPECT_EQ(rights("copy"), (rights("copy") & 0666) | (rights("copy") & 0444) >> 2);
    make("plain", "text");
    give("plain", 0600);
    EXPECT_TRUE(copyFile(at("program").c_str(), at("plain").c_str())); // which is no new file
    EXPECT_EQ(rights("plain"), 0600u);
}

// A file that may be written, in a folder where nothing new can be made
TEST_F(Files, AreWrittenOverWhereNoneCanBeMade)
{
    make("shared/scene", "old");
    fs::permissions(at("shared/scene"), fs::perms(0666));
    fs::permissions(at("shared"), fs::perms(0555));
    fs::permissions(folder, fs::perms(0755));
    const pid_t child = fork();
    if (!child) {
        if (!getuid() && setuid(65534)) // root may write everywhere
            _exit(9);
        ReplacingFile fresh(at("shared/fresh").c_str()), given_up(at("shared/scene").c_str()),
            file(at("shared/scene").c_str());
        const bool refused = fresh.openWrite() != 0;
        const bool kept = !given_up.openWrite() && given_up.write("x", 1) == 1;
        const bool saved = !file.openWrite() && file.write("new", 3) == 3 && !file.commit();
        _exit(refused && kept && saved ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    fs::permissions(at("shared"), fs::perms(0755));
    EXPECT_EQ(status, 0);
    EXPECT_EQ(contents("shared/scene"), "new");
}

TEST_F(Files, DeletingAFolderStaysInside)
{
    make("keep/file", "keep");
    make("old/sub/file", "");
    fs::create_directory_symlink(at("keep"), at("old/sub/link"));
    fs::create_symlink(at("keep/file"), at("old/file link"));
    fs::create_symlink(at("nowhere"), at("old/broken link"));
    const std::string longName(150, 'n'); // twice, it leads past the length of a FilePath
    make("old/" + longName + "/" + longName + "/file", "");

    deleteFileOrFolder(at("old").c_str());
    EXPECT_EQ(entries(), 1);
    EXPECT_EQ(contents("keep/file"), "keep");
}

TEST_F(Files, FoldersAreListed)
{
    make("b", "");
    make("a/inner", "");
    Array<String> names;
    EXPECT_TRUE(listFolder(folder.c_str(), names));
    ASSERT_EQ(names.count(), 2);
    EXPECT_STREQ(names[0].cStr(), "a");
    EXPECT_TRUE(std::string(*nthFolderEntry(folder.c_str(), 4)).ends_with("\\b")); // "." and ".." count
    EXPECT_EQ(nthFolderEntry(folder.c_str(), 5), nullptr);
    EXPECT_FALSE(listFolder(at("b").c_str(), names));
}

TEST_F(Files, SupportDataAreInstalledAndReset)
{
    setenv("QV_DOCUMENTS", at("documents").c_str(), 1);
    setenv("QV_APPDATA", at("settings").c_str(), 1);
    fs::create_directory(at("documents"));
    fs::create_directory(at("settings"));
    FilePath support;
    supportFolderPath(support, "Support Files - Do not edit");
    const fs::path shipped = fs::read_symlink("/proc/self/exe").parent_path() / "Support Files - Do not edit";
    ASSERT_FALSE(support.exists());
    const std::string product = "documents/Quorvane/Product/", swatches = product + "Quorvane Swatches/";

    make(swatches + "mine", "mine");
    installSupportFiles("Product", true); // nothing would come back
    EXPECT_EQ(contents(swatches + "mine"), "mine");

    fs::create_directories(shipped / "Quorvane Swatches");
    fs::create_directories(shipped / "Quorvane Maps/Sky");
    std::ofstream(shipped / "Quorvane Swatches/red") << "red";
    std::ofstream(shipped / "Quorvane Maps/Sky/.hidden") << "";
    std::ofstream(shipped / "Quorvane Maps/Sky/blue") << "blue";
    std::ofstream(shipped / "Quorvane VMRX Prefs") << "new";
    FilePath settings;
    settingsPath(settings, "Quorvane VMRX Prefs");
    EXPECT_TRUE(settings.exists()) << "the shipped ones, as long as the user has none";
    make("settings/Quorvane/Quorvane VMRX Prefs", "set");
    settingsPath(settings, "Quorvane VMRX Prefs");
    EXPECT_TRUE(std::string(settings).ends_with("settings\\Quorvane\\Quorvane VMRX Prefs"));
    fs::create_directories(at(product + "Quorvane Maps/Sky")); // an earlier start found nothing to copy

    std::ofstream(shipped / "Quorvane Maps/Sky/large") << std::string(200, ' ');
    make(product + "Quorvane Maps.part/half", "of a start that was killed");
    {
        const FullDisk disk;
        installSupportFiles("Product", false);
    }
    EXPECT_EQ(contents(product + "Quorvane Maps/Sky/blue"), "missing"); // a later start adds all or nothing

    installSupportFiles("Product", false);
    EXPECT_TRUE(fs::exists(at(product + "Custom Edges")));
    EXPECT_FALSE(fs::exists(at(product + "Quorvane Maps.part")));
    EXPECT_EQ(contents(product + "Quorvane Maps/half"), "missing");
    EXPECT_EQ(contents(product + "Quorvane Maps/Sky/large").size(), 200u);
    EXPECT_EQ(contents(swatches + "red"), "missing"); // that folder was there
    EXPECT_EQ(contents(product + "Quorvane Maps/Sky/blue"), "blue");
    EXPECT_EQ(contents(product + "Quorvane Maps/Sky/.hidden"), "missing");
    EXPECT_EQ(contents("settings/Quorvane/Quorvane VMRX Prefs"), "set");

    make("documents/Quorvane/Other/file", "other");
    make(product + "My Title.qvp", "project");
    make(product + "Custom Edges/wave.ai", "edge");
    installSupportFiles("", true);
    installSupportFiles("Product", true);
    fs::remove_all(shipped);
    EXPECT_EQ(contents(product + "My Title.qvp"), "project");
    EXPECT_EQ(contents(product + "Custom Edges/wave.ai"), "edge");
    EXPECT_EQ(contents(swatches + "mine"), "missing");
    EXPECT_EQ(contents(swatches + "red"), "red");
    EXPECT_EQ(contents("settings/Quorvane/Quorvane VMRX Prefs"), "new");
    EXPECT_EQ(contents("documents/Quorvane/Other/file"), "other");
}
