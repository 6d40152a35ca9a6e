// The installer, run by scripts: with a small payload of the test's own, and with the real one.
#include "text_files.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <set>
#include <spawn.h>
#include <string>
#include <sys/wait.h>

namespace fs = std::filesystem;

class Installer : public testing::Test, protected TextFiles
{
protected:
    static constexpr const char* accept = "click class:qvCheckbox\n";
    static constexpr const char* install = "click id:1\n";
    static constexpr const char* complete = "expect \"*Installation Complete.*\" text active\n";
    static constexpr const char* failed = "expect \"*ERROR: Installation Failed.*\" text active\n";

    void SetUp() override
    {
        enterNewFolder();
        folder = fs::current_path();
        for (const char* part : {"plug-ins", "data"})
            fs::create_directories(folder / part);
        setenv("QV_PLUGINS", (folder / "plug-ins").c_str(), 1);
        setenv("XDG_DATA_HOME", (folder / "data").c_str(), 1);
        setenv("QV_APPDATA", (folder / "settings").c_str(), 1);
        setenv("QV_DOCUMENTS", (folder / "documents").c_str(), 1);
    }
    void TearDown() override { deleteFolder(folder); }

    // A program beside a payload of two kinds, of which the second counts.
    void makePayload()
    {
        fs::create_directories("install files/App Files");
        fs::create_directories("install files/PS Files/inner/empty");
        fs::copy_file(INSTALLER "/ostrin", "ostrin");
        write("install files/product.txt", "Product\r\n");
        write("install files/App Files/wrong", "");
        write("install files/PS Files/program", "new");
        write("install files/PS Files/empty file", "");
        write("install files/PS Files/.hidden", "");
        write("install files/PS Files/inner/deep", "deep");
        fs::permissions("install files/PS Files/inner/deep", fs::perms::owner_exec, fs::perm_options::add);
    }

    int run(const std::string& script, const std::string& program = "./ostrin", const std::string& before = "")
    {
        write("script", script);
        return WEXITSTATUS(system((before + "QV_SCRIPT=script \"" + program + "\" >said 2>&1").c_str()));
    }

    static std::set<std::string> tree(const fs::path& root)
    {
        std::set<std::string> names;
        for (const auto& entry : fs::recursive_directory_iterator(root))
            names.insert(fs::relative(entry.path(), root));
        return names;
    }

    fs::path folder, product = "plug-ins/Product";
};

TEST_F(Installer, CopiesThePayloadOverAnOlderInstallation)
{
    makePayload();
    fs::create_directories(product);
    fs::copy("/bin/sleep", product / "program"); // runs while it is replaced
    char name[] = "sleep", seconds[] = "60", *arguments[] = {name, seconds, nullptr};
    pid_t old;
    ASSERT_EQ(posix_spawn(&old, (product / "program").c_str(), nullptr, nullptr, arguments, environ), 0);
    write(product / "own", "stays");
    EXPECT_EQ(run(std::string(accept) + install + complete + install), 0) << read("said");
    int end = 0;
    kill(old, SIGTERM);
    waitpid(old, &end, 0);
    EXPECT_TRUE(WIFSIGNALED(end)); // it was still there
    EXPECT_EQ(tree(product),
              (std::set<std::string>{"program", "own", "empty file", "inner", "inner/deep", "inner/empty"}));
    EXPECT_EQ(read(product / "program"), "new");
    EXPECT_NE(fs::status(product / "inner/deep").permissions() & fs::perms::owner_exec, fs::perms::none);

    // A target inside the payload comes to an end, too.
    setenv("QV_PLUGINS", (folder / "install files/PS Files/inner").c_str(), 1);
    EXPECT_EQ(run(std::string(accept) + install + complete + install), 0) << read("said");
    EXPECT_EQ(tree("install files/PS Files/inner/Product").count("inner/deep"), 1u);
}

TEST_F(Installer, SaysWhenItFailsAndKeepsWhatWasThere)
{
    makePayload();
    write("install files/PS Files/program", std::string(200000, 'n'));
    fs::create_directories(product);
    write(product / "program", "old");
    const std::string script = std::string(accept) + install + "answer ok\n" + failed + install;
    const struct {
        const char *what, *spoil, *mend, *before;
        bool keepsProgram; // files are copied before folders
    } cases[] = {
        {"a dead link", "ln -s nowhere 'install files/PS Files/link'", "rm 'install files/PS Files/link'", "", true},
        {"a file in a folder's place", "echo > plug-ins/Product/inner", "rm plug-ins/Product/inner", "", false},
        {"a full disk", "true", "true", "trap '' XFSZ; ulimit -f 100; ", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ASSERT_EQ(system(c.spoil), 0);
        EXPECT_EQ(run(script, "./ostrin", c.before), 0) << read("said");
        ASSERT_EQ(system(c.mend), 0);
        EXPECT_EQ(read(product / "program") == "old", c.keepsProgram);
        write(product / "program", "old");
    }
}

TEST_F(Installer, ThePageWaitsForWhatIsMissing)
{
    makePayload();
    // Without the tick, with two quick clicks, and once more after the first installation
    const std::string twice = "double id:1\n";
    EXPECT_EQ(run(install + std::string("answer ok\n") + accept + twice + complete + "click id:2\n" + install +
                  complete + install),
              0)
        << read("said");
    EXPECT_TRUE(fs::exists(product / "program"));

    fs::remove("install files/product.txt");
    EXPECT_EQ(run("answer ok\n"), 255) << read("said");
}

// Its font has no Japanese letters.
TEST_F(Installer, ShowsAFolderByItsNameOrLeavesItOut)
{
    makePayload();
    const std::pair<const char*, const char*> cases[] = {
        {"Vidéos/Титры", "/Vidéos/Титры"}, {"Титры/題名", "/Титры/..."}, {"題名/Titles", "/.../Titles"}};
    for (const auto& [name, shown] : cases) {
        fs::create_directories(folder / name);
        setenv("QV_PLUGINS", (folder / name).c_str(), 1);
        EXPECT_EQ(run("expect \"*" + std::string(shown) + " | *\" text active\nclick id:2\n"), 0) << read("said");
    }
}

// A payload for no program in particular proposes no folder.
TEST_F(Installer, AsksForAFolderAndOpensThePageOfTheProduct)
{
    makePayload();
    fs::remove_all("install files/App Files");
    fs::rename("install files/PS Files", "install files/Temp Files");
    const std::string notSet = "expect \"*<not set>*\" text active\n";
    for (const std::string page : {"https://example.org/thanks", "/bin/true"}) {
        SCOPED_TRACE(page);
        write("install files/post_url.txt", page + "\r\n");
        EXPECT_EQ(run(accept + notSet + install + "answer cancel\n" + notSet + install +
                      "answer folder=" + folder.string() + "/data ok\n" + complete + install),
                  0)
            << read("said");
        EXPECT_EQ(read("data/Product/program"), "new");
        EXPECT_EQ(read("said").find("web page " + page) != std::string::npos, page.starts_with("https:"));
    }
}

TEST_F(Installer, TextsAreBrokenAtBlanks)
{
    makePayload();
    const std::string full(70, 'f'), late = std::string(40, 'a') + " " + std::string(30, 'b');
    write("install files/readme.txt", full + "\r\n" + late + "\n\n" + std::string(150, 'w') + "\n");
    EXPECT_EQ(run("click id:3\nanswer file=notes.txt folder=" + folder.string() +
                  " ok\nclick id:3\nclick id:2\nclick id:2\n"),
              0)
        << read("said");
    EXPECT_EQ(read("notes.txt"), full + "\n" + std::string(40, 'a') + " \n " + std::string(30, 'b') + "\n \n" +
                                     std::string(70, 'w') + "\n" + std::string(70, 'w') + "\n" + std::string(10, 'w') +
                                     "\n");
}

TEST_F(Installer, PagingShowsEachLine)
{
    makePayload();
    std::string lines;
    for (int i = 0; i < 100; i++)
        lines += "line " + std::to_string(i) + "\n";
    write("install files/eula.txt", lines);
    // 25 lines lie above the horizontal bar, and one behind it.
    const std::string page = "click id:1 8 350\n", first = " | *\" text class:qvTextList\n";
    EXPECT_EQ(run("click id:5\nexpect \"line 0" + first + page + "expect \"line 25" + first + page +
                  "expect \"line 50" + first + "click id:2\nclick id:2\n"),
              0)
        << read("said");
}

// What a designer does: install, then put a title into a photo with the copy alone.
TEST_F(Installer, TheInstalledProgramWorksAlone)
{
    const std::string framed = "expect \"pixel 128 128 128\" pixel active 25 60\n"; // the steps lie on a light panel
    ASSERT_EQ(run(framed + accept + install + complete + install, INSTALLER "/ostrin"), 0) << read("said");
    const fs::path installed = "plug-ins/3D Volumora";
    EXPECT_NE(read("data/applications/volumora.desktop").find((folder / installed / "imagehost").string()),
              std::string::npos);
    const std::string title =
        " --replay --scene \"" TEST_DATA "/scenes/volumora.qvp\" --keep kept \"" TEST_DATA "/scenes/photo.png\" ";
    ASSERT_EQ(system(("'" + (installed / "imagehost").string() + "'" + title + "installed.png >said 2>&1").c_str()), 0)
        << read("said");
    ASSERT_EQ(system((IMAGEHOST " --plugin " PLUGIN + title + "built.png >said 2>&1").c_str()), 0) << read("said");
    EXPECT_EQ(read("installed.png"), read("built.png"));
    EXPECT_FALSE(fs::exists(installed / "Quorvane Volumora Startup")); // read once
    EXPECT_TRUE(fs::exists("settings/Quorvane/Quorvane VMRX System Workspaces"));
    EXPECT_TRUE(fs::exists("documents/Quorvane/3D Volumora/Quorvane Environments/Studio.jpg"));
}
