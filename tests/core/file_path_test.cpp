// Paths and names.
#include "core/file_path.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

TEST(FilePath, PutsPathsTogetherAndTakesThemApart)
{
    const struct {
        const char *path, *appended, *folder, *name;
    } cases[] = {
        {"C:\\scenes\\a.qvp", "C:\\scenes\\a.qvp\\x", "C:\\scenes", "a.qvp"},
        {"C:/scenes/a.qvp", "C:/scenes/a.qvp\\x", "C:/scenes", "a.qvp"},
        {"C:\\", "C:\\x", "C:", ""},
        {"a.qvp", "a.qvp\\x", "", "a.qvp"},
        {"", "x", "", ""},
    };
    for (const auto& c : cases) {
        FilePath path(c.path), joined;
        char name[20];
        path.getFileName(name, 19);
        EXPECT_STREQ(name, c.name);
        path.join(joined, "x");
        EXPECT_STREQ(joined, c.appended);
        path.removeFileName();
        EXPECT_STREQ(path, c.folder);
    }
    FilePath folder("C:\\maps");
    folder.appendFileNameOf("D:\\pictures\\sky.jpg");
    EXPECT_STREQ(folder, "C:\\maps\\sky.jpg");
}

// Letters that aren't Latin take two or three bytes, so a few folders deep a path has hundreds.
TEST(FilePath, KeepsLongPathsAndTheEndOfLongerTexts)
{
    const std::string deep = "start" + std::string(900, 'a') + "end", text = "start" + std::string(1100, 'a') + "end";
    EXPECT_EQ(FilePath(deep.c_str()).text(), deep);
    EXPECT_FALSE(FilePath(deep.c_str()).equals(deep.substr(1).c_str()));
    FilePath path(text.c_str());
    EXPECT_EQ(path.text(), text.substr(text.size() - 1023));
    path.append("name");
    EXPECT_EQ(strlen(path), 1023u);
    EXPECT_TRUE(std::string(path).ends_with("end\\name"));
}

TEST(FilePath, StripsTheNumbersOfStoredNames)
{
    const struct {
        const char *stored, *path;
    } cases[] = {
        {"C:\\sky.jpg,-1,364611", "C:\\sky.jpg"},
        {"C:\\a,b.jpg,-1,364611", "C:\\a,b.jpg"},
        {"C:\\sky.jpg,5", "C:\\sky.jpg,5"},
        {"C:\\a,1,2\\sky.jpg", "C:\\a,1,2\\sky.jpg"},
        {"C:\\sky,x,2", "C:\\sky,x,2"},
        {",-1,5", ""},
        {"", ""},
    };
    for (const auto& c : cases) {
        FilePath path;
        path.constructFromStoredName(c.stored, true);
        EXPECT_STREQ(path, c.path);
    }
}

TEST(Names, AreMadeUsable)
{
    const struct {
        const char *text, *name, *file; // file null: refused
    } cases[] = {
        {"My Title", "My Title", "My Title"},
        {".a/b:c*?\"<>|\n", "_a_b_c_______", ".a_b_c*?\"<>|_"},
        {"Caf\xe9", "Caf_", "Caf\xe9"},
        {"..", "_.", nullptr},
        {"", "", nullptr},
        {"..\\..", "_._..", ".._.."},
        {"defaultMtl", "Pick_A_Different_Name", "defaultMtl"},
        {"defaultMtl2", "defaultMtl2", "defaultMtl2"},
    };
    for (const auto& c : cases) {
        char name[256], file[256];
        strcpy(name, c.text);
        sanitizeName(name);
        EXPECT_STREQ(name, c.name);
        strcpy(file, c.text);
        EXPECT_EQ(plainFileName(file), c.file != nullptr) << c.text;
        EXPECT_STREQ(file, c.file ? c.file : c.text);
    }
}
