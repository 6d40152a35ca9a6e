// Paths, files and folders, movable memory, the registry, and requests to a server.
#include "local_server.h"
#include "platform/own.h"
#include "text_files.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace fs = std::filesystem;

static const DWORD missing = INVALID_FILE_ATTRIBUTES;

// A folder of its own for each test, which stands for drive C and is the current folder.
class Files : public testing::Test
{
protected:
    void SetUp() override
    {
        TextFiles::enterNewFolder();
        root = fs::current_path();
        setenv("QV_DRIVE_C", root.c_str(), 1);
    }
    void TearDown() override { TextFiles::deleteFolder(root); }
    void put(const std::string& name, const std::string& text = "x")
    {
        fs::create_directories((root / name).parent_path());
        std::ofstream(root / name) << text;
    }
    std::string text(const std::string& name) { return TextFiles::read(root / name); }
    static HANDLE open(const char* path, DWORD access = GENERIC_READ, DWORD disposition = OPEN_EXISTING,
                       DWORD flags = 0)
    {
        return CreateFile(path, access, 0, nullptr, disposition, flags, nullptr);
    }
    static std::string list(const char* pattern)
    {
        std::string names;
        WIN32_FIND_DATA found;
        HANDLE listing = FindFirstFile(pattern, &found);
        for (BOOL more = listing != INVALID_HANDLE_VALUE; more; more = FindNextFile(listing, &found))
            names += std::string(found.cFileName) + "|";
        FindClose(listing);
        return names;
    }

    fs::path root;
};

TEST_F(Files, PathsLeadToTheRightPlace)
{
    put("Maps/Wood.jpg");
    put("Maps/b.txt");
    put("Maps/B.txt");
    put("Gr\xC3\xBC\xC3\x9F"
        "e.txt");                          // "Grüße"
    put("\xE6\x97\xA5\xE6\x9C\xAC/a.txt"); // a name that Windows-1252 cannot hold
    put("\xFC.txt");                       // no UTF-8 at all
    const std::string r = root;
    const struct {
        std::string inside, outside;
    } cases[] = {
        {"C:\\maps\\WOOD.JPG", r + "/Maps/Wood.jpg"},
        {"c:/Maps\\/Wood.jpg", r + "/Maps/Wood.jpg"},
        {"C:\\Maps\\B.txt", r + "/Maps/B.txt"},
        {"C:\\Maps\\new\\File", r + "/Maps/new/File"},
        {"C:\\..\\..\\Maps\\.\\x\\..\\Wood.jpg", r + "/Maps/Wood.jpg"},
        {"Z:" + r + "\\maps", r + "/Maps"},
        {r + "/maps/wood.jpg", r + "/Maps/Wood.jpg"},
        {"maps\\wood.jpg", r + "/Maps/Wood.jpg"},
        {"..\\..\\..\\..\\..\\..\\..\\..\\..\\..\\tmp", "/tmp"},
        {"Z:\\", "/"},
        {"C:\\GR\xDC\xDF"
         "E.TXT",
         r + "/Gr\xC3\xBC\xC3\x9F"
             "e.txt"},
        {"C:\\\xE6\x97\xA5\xE6\x9C\xAC\\A.txt", r + "/\xE6\x97\xA5\xE6\x9C\xAC/a.txt"},
        {"C:\\\xFC.txt", r + "/\xFC.txt"},
        {"C:\\\x80.txt", r + "/\xE2\x82\xAC.txt"}, // the euro sign
        {"D:\\x", ""},
        {"\\\\server\\x", ""},
        {"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(plat::toLinux(c.inside.c_str()), c.outside) << c.inside;
    for (const char* name : {"Gr\xC3\xBC\xC3\x9F"
                             "e.txt",
                             "\xE6\x97\xA5\xE6\x9C\xAC/a.txt", "\xFC.txt"})
        EXPECT_EQ(plat::toLinux(plat::fromLinux(name).c_str()), r + "/" + name);
    EXPECT_EQ(plat::fromLinux("/a/Gr\xC3\xBC.txt"), "Z:\\a\\Gr\xFC.txt");
    EXPECT_EQ(plat::fromLinux("/"), "Z:\\");
    EXPECT_EQ(plat::shownText("No room:\rZ:\\a b\\c.png\rZ:\\ \\d"), "No room:\r/a b/c.png\r/ /d");
}

TEST_F(Files, OpenReadWriteSeek)
{
    HANDLE file = open("C:\\new.txt", GENERIC_READ | GENERIC_WRITE, OPEN_ALWAYS);
    DWORD count = 0;
    char buffer[20] = {};
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    EXPECT_TRUE(WriteFile(file, "0123456789", 10, &count, nullptr));
    EXPECT_EQ(SetFilePointer(file, -4, nullptr, FILE_END), 6u);
    EXPECT_TRUE(ReadFile(file, buffer, 20, &count, nullptr));
    EXPECT_EQ(std::string(buffer, count), "6789");
    EXPECT_EQ(SetFilePointer(file, -1, nullptr, FILE_BEGIN), INVALID_SET_FILE_POINTER);
    EXPECT_EQ(SetFilePointer(file, 0, nullptr, FILE_CURRENT), 10u);
    EXPECT_EQ(GetFileSize(file, nullptr), 10u);

    // No sharing: nobody opens it a second time, and an attempt to empty it leaves it whole.
    EXPECT_EQ(open("c:\\NEW.txt", GENERIC_WRITE, CREATE_ALWAYS), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    EXPECT_EQ(GetFileSize(file, nullptr), 10u);
    EXPECT_TRUE(CloseHandle(file));
    EXPECT_FALSE(CloseHandle(file));
    EXPECT_FALSE(ReadFile(file, buffer, 1, &count, nullptr));

    CloseHandle(open("C:\\new.txt", GENERIC_WRITE, CREATE_ALWAYS));
    EXPECT_EQ(text("new.txt"), "");
    fs::create_directory("folder");
    const struct {
        const char* path;
        DWORD access, disposition, error;
    } refused[] = {
        {"C:\\none", GENERIC_READ, OPEN_EXISTING, ERROR_FILE_NOT_FOUND},
        {"C:\\none\\none", GENERIC_WRITE, CREATE_ALWAYS, ERROR_PATH_NOT_FOUND},
        {"C:\\folder", GENERIC_READ, OPEN_EXISTING, ERROR_ACCESS_DENIED},
        {"C:\\folder", GENERIC_WRITE, CREATE_ALWAYS, ERROR_ACCESS_DENIED},
        {"D:\\x", GENERIC_READ, OPEN_EXISTING, ERROR_PATH_NOT_FOUND},
    };
    for (const auto& r : refused) {
        EXPECT_EQ(open(r.path, r.access, r.disposition), INVALID_HANDLE_VALUE) << r.path;
        EXPECT_EQ(GetLastError(), r.error) << r.path;
    }
    file = open("/dev/full", GENERIC_WRITE);
    EXPECT_FALSE(WriteFile(file, "x", 1, &count, nullptr));
    EXPECT_EQ(count, 0u);
    CloseHandle(file);
}

TEST_F(Files, DeletingAndMoving)
{
    put("folder/inner.txt");
    put("a.txt", "a");
    put("b.txt", "b");
    fs::create_directory_symlink("folder", "link");
    fs::create_symlink("nowhere", "dead");

    EXPECT_EQ(GetFileAttributes("C:\\folder"), FILE_ATTRIBUTE_DIRECTORY);
    EXPECT_EQ(GetFileAttributes("C:\\link"), DWORD(FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_LINK));
    EXPECT_NE(GetFileAttributes("C:\\dead"), missing);
    EXPECT_EQ(GetFileAttributes("C:\\none"), missing);

    // Deleting a link leaves what it names.
    EXPECT_TRUE(RemoveDirectory("C:\\link"));
    EXPECT_FALSE(RemoveDirectory("C:\\folder"));
    EXPECT_TRUE(CloseHandle(open("C:\\dead", 0, OPEN_EXISTING, FILE_FLAG_DELETE_ON_CLOSE)));
    EXPECT_EQ(open("C:\\folder", 0, OPEN_EXISTING, FILE_FLAG_DELETE_ON_CLOSE), INVALID_HANDLE_VALUE);
    EXPECT_EQ(list("C:\\*"), ".|..|a.txt|b.txt|folder|");
    EXPECT_EQ(text("folder/inner.txt"), "x");

    EXPECT_FALSE(CreateDirectory("C:\\FOLDER", nullptr));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_FALSE(MoveFile("C:\\a.txt", "C:\\b.txt"));
    EXPECT_EQ(text("b.txt"), "b");
    EXPECT_TRUE(MoveFile("C:\\a.txt", "C:\\A.txt"));
    EXPECT_TRUE(MoveFileEx("C:\\A.txt", "C:\\b.txt", MOVEFILE_REPLACE_EXISTING));
    EXPECT_EQ(text("b.txt"), "a");
    EXPECT_TRUE(DeleteFile("C:\\b.txt"));
    EXPECT_EQ(list("C:\\*.*"), ".|..|folder|");
}

TEST_F(Files, Listing)
{
    for (const char* name : {"b.TXT", "A.txt", "c.txt.bak", "a\\..\\x.txt", "_.txt"})
        put(name);
    // A backslash would read as a separator: such a file can't be named from inside.
    EXPECT_EQ(list("C:\\*.txt"), "_.txt|A.txt|b.TXT|");
    EXPECT_EQ(list("C:\\*.*"), ".|..|_.txt|A.txt|b.TXT|c.txt.bak|");
    EXPECT_EQ(list("B.txt"), "b.TXT|");
    EXPECT_EQ(list("C:\\none\\*"), "");
}

TEST_F(Files, KnownPlaces)
{
    char path[MAX_PATH];
    setenv("HOME", root.c_str(), 1);
    unsetenv("QV_APPDATA");
    unsetenv("QV_DOCUMENTS");
    unsetenv("QV_DRIVE_C");
    EXPECT_EQ(SHGetFolderPath(nullptr, CSIDL_PERSONAL, nullptr, 0, path), 0);
    EXPECT_EQ(plat::toLinux(path), root / "Documents");
    EXPECT_EQ(SHGetFolderPath(nullptr, CSIDL_APPDATA, nullptr, 0, path), 0);
    EXPECT_EQ(plat::toLinux(path), root / ".config");
    put(".config/user-dirs.dirs", "# places\nXDG_MUSIC_DIR=\"$HOME/Music\"\nXDG_DOCUMENTS_DIR=\"$HOME/My Papers\"\n");
    EXPECT_EQ(SHGetFolderPath(nullptr, CSIDL_PERSONAL, nullptr, 0, path), 0);
    EXPECT_EQ(plat::toLinux(path), root / "My Papers");
    const fs::path deep = root / std::string(200, 'd') / std::string(200, 'd');
    setenv("HOME", deep.c_str(), 1);
    EXPECT_EQ(SHGetFolderPath(nullptr, CSIDL_PERSONAL, nullptr, 0, path), 0);
    EXPECT_EQ(plat::toLinux(path), deep / "Documents");
    EXPECT_EQ(GetFileAttributes("C:\\Program Files"), FILE_ATTRIBUTE_DIRECTORY);

    EXPECT_GT(GetModuleFileName(plat::thisModule(), path, sizeof path), 0u);
    EXPECT_EQ(plat::toLinux(path), fs::read_symlink("/proc/self/exe"));
}

// A request that can't be met must fail, not end the test.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options()
{
    return "allocator_may_return_null=1";
}

TEST(Memory, SizesAreExactAndNewBytesZero)
{
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 10);
    memset(GlobalLock(block), 'x', 10);
    for (size_t size : {3, 100000, 7, 0, 50}) {
        EXPECT_EQ(GlobalReAlloc(block, size, GMEM_MOVEABLE), block);
        EXPECT_EQ(GlobalSize(block), size);
    }
    EXPECT_EQ(std::string(static_cast<char*>(GlobalLock(block)), 50), std::string(50, '\0'));
    EXPECT_EQ(GlobalReAlloc(block, SIZE_MAX / 2, GMEM_MOVEABLE), nullptr);
    EXPECT_EQ(GlobalSize(block), 50u);
    EXPECT_EQ(GlobalFree(block), nullptr);
    EXPECT_EQ(GlobalLock(block), nullptr);
    EXPECT_NE(GlobalFree(block), nullptr);
}

TEST_F(Files, Registry)
{
    HKEY key;
    char name[255], data[255];
    auto query = [&](const char* path, const char* value) -> std::string {
        DWORD size = sizeof data, type = 0;
        if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, path, 0, KEY_READ, &key))
            return "no key";
        LONG result = RegQueryValueEx(key, value, nullptr, &type, reinterpret_cast<BYTE*>(data), &size);
        RegCloseKey(key);
        return result || type != REG_SZ || size != strlen(data) + 1 ? "no value" : data;
    };
    setenv("QV_PLUGINS", (root / "plug").c_str(), 1);
    EXPECT_EQ(plat::toLinux(query("SOFTWARE\\Adobe\\Photoshop\\11.0", "PluginPath").c_str()), root / "plug");
    EXPECT_EQ(query("SOFTWARE\\Adobe\\Photoshop\\10.0", "PluginPath"), "no key");
    put("registry", "[software\\one]\r\nPath=Z:\\a=b\r\n[SOFTWARE\\Two]\r\n");
    setenv("QV_REGISTRY", (root / "registry").c_str(), 1);
    EXPECT_EQ(query("SOFTWARE\\One", "path"), "Z:\\a=b");
    EXPECT_EQ(query("SOFTWARE\\Two", "Path"), "no value");
    unsetenv("QV_REGISTRY");

    // Every font value fits a reader's buffers and names a file; names that scenes use are among them.
    ASSERT_EQ(
        RegOpenKeyEx(HKEY_LOCAL_MACHINE, "SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\Fonts", 0, KEY_READ, &key),
        0);
    std::string fonts;
    LONG result = 0;
    for (DWORD i = 0; !result; i++) {
        DWORD nameSize = sizeof name, dataSize = sizeof data;
        result = RegEnumValue(key, i, name, &nameSize, nullptr, nullptr, reinterpret_cast<BYTE*>(data), &dataSize);
        if (!result) {
            EXPECT_EQ(nameSize, strlen(name));
            EXPECT_NE(GetFileAttributes(data), missing) << data;
            fonts += std::string("|") + name;
        }
    }
    EXPECT_EQ(result, LONG(ERROR_NO_MORE_ITEMS));
    EXPECT_NE(fonts.find("|Arial Bold Italic (TrueType)"), std::string::npos);
    DWORD small = 1, none = 0;
    EXPECT_EQ(RegEnumValue(key, 0, name, &small, nullptr, nullptr, nullptr, &none), LONG(ERROR_MORE_DATA));
    EXPECT_GT(small, 1u);
    RegCloseKey(key);
}

TEST(Http, Requests)
{
    const struct {
        std::string reply;
        bool hangsUp;
        int error;
        std::string body;
    } cases[] = {
        {"HTTP/1.1 200 OK\r\nA: b\r\n\r\nlist", true, 0, "list"},
        {"HTTP/1.1 200 OK\r\n\r\n" + std::string(40000, 'x'), true, 0, std::string(19, 'x')},
        {"HTTP/1.1 404 Not Found\r\n\r\nlost", true, 0, ""},
        {"nonsense", true, 0, ""},
        {"HTTP/1.1 200 OK\r\n\r\npart", false, ETIMEDOUT, "part"},
        {"", false, ETIMEDOUT, ""}, // accepts and never answers
    };
    for (const auto& c : cases) {
        LocalServer server(c.reply, c.hangsUp);
        char out[20];
        int length = -1;
        const int patience = c.error ? 300 : 5000; // a busy machine may need long for an answer
        auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(plat::httpGet(server.name.c_str(), "/a", "Agent", patience, out, sizeof out, &length), c.error);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(patience + 1700));
        EXPECT_EQ(std::string(out, length), c.body);
        server.wait();
        EXPECT_EQ(server.request, "GET /a HTTP/1.0\r\nHost: " + server.name + "\r\nUser-Agent: Agent\r\n\r\n");
    }
    int length;
    char out[20];
    EXPECT_NE(plat::httpGet("", "/", "Agent", 300, out, sizeof out, &length), 0);
    EXPECT_NE(plat::httpGet("127.0.0.1:1", "/", "Agent", 300, out, sizeof out, &length), 0);
}
