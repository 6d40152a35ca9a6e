// Memory may run out at any moment: the user's scene and files outlive it, and so does the image host.
#include "../tools/typed_text.h"
#include "application.h"
#include "core/global_buffer.h"
#include "render/image.h"
#include "ui/file_spec.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <functional>
#include <malloc.h>
#include <new>
#include <sstream>

static constexpr int64_t plenty = int64_t(1) << 50;
static int64_t bytesLeft = plenty; // of what the program may take; it gets back what it frees

static void* take(size_t size)
{
    void* memory = int64_t(size) > bytesLeft ? nullptr : std::malloc(size ? size : 1);
    bytesLeft -= memory ? int64_t(malloc_usable_size(memory)) : 0;
    return memory;
}

static void* takeOrThrow(size_t size)
{
    void* memory = take(size);
    return memory ? memory : throw std::bad_alloc();
}

static void giveBack(void* memory)
{
    bytesLeft += memory ? int64_t(malloc_usable_size(memory)) : 0;
    std::free(memory);
}

// All forms, for the address checks have their own. (Seen through, they would look mismatched to the compiler.)
#define REPLACED [[gnu::noinline]] void
REPLACED* operator new(size_t size)
{
    return takeOrThrow(size);
}
REPLACED* operator new[](size_t size)
{
    return takeOrThrow(size);
}
REPLACED* operator new(size_t size, const std::nothrow_t&) noexcept
{
    return take(size);
}
REPLACED operator delete(void* memory) noexcept
{
    giveBack(memory);
}
REPLACED operator delete[](void* memory) noexcept
{
    giveBack(memory);
}
REPLACED operator delete(void* memory, size_t) noexcept
{
    giveBack(memory);
}
REPLACED operator delete[](void* memory, size_t) noexcept
{
    giveBack(memory);
}

class OutOfMemory : public testing::Test
{
protected:
    void SetUp() override { document.quietMode = true; }

    std::string text()
    {
        GlobalBuffer block;
        block.allocate(1);
        int size = 0;
        document.writeSceneToMemory(block.block(), 0, size, false, true, true);
        return std::string(static_cast<char*>(GlobalLock(block.block())), size_t(size));
    }
    static std::string read(const std::filesystem::path& path)
    {
        std::ostringstream out;
        out << std::ifstream(path, std::ios::binary).rdbuf();
        return out.str();
    }
    // Tries it with more and more memory until it succeeds.
    static void tryHard(const std::function<int()>& work, const std::function<void(int bytes)>& afterFailure)
    {
        for (int bytes = 0, result = -1; result; bytes += 40 + bytes / 50) {
            bytesLeft = bytes;
            try {
                result = work();
            } catch (const std::bad_alloc&) {
            }
            bytesLeft = plenty;
            if (result)
                afterFailure(bytes);
        }
    }

    TestApplication application;
    VolmoSceneManager& document = *application.app->sceneManager;
};

TEST_F(OutOfMemory, SceneAndFileOutliveIt)
{
    const TextAttr sans = textAttr("Liberation Sans", 90);
    qvFileSpec title(application.path("title.qvp").c_str()), letter(application.path("letter.qvp").c_str());
    typeText("Title", sans, true);
    ASSERT_EQ(document.saveProject(title, false), 0);
    document.loadScene(nullptr, false, false, false, true);
    typeText("C", sans, true);
    ASSERT_EQ(document.saveProject(letter, false), 0);
    ASSERT_EQ(document.loadScene(letter.path(), false, false, false, true), 0);

    const std::string before = text(), saved = read(application.folder / "title.qvp");
    tryHard([&] { return document.loadScene(title.path(), false, false, false, true); },
            [&](int bytes) { EXPECT_TRUE(text() == before) << bytes; });
    EXPECT_EQ(application.scene().objectCount(), 5);
    typeText("C", sans, true);
    tryHard([&] { return document.saveProject(title, false); },
            [&](int bytes) { EXPECT_TRUE(read(application.folder / "title.qvp") == saved) << bytes; });
    EXPECT_EQ(application.scene().objectCount(), 6);
}

TEST_F(OutOfMemory, NothingIsNeededToEndARun)
{
    typeText("AB", textAttr("Liberation Sans", 90), true);
    delete application.plug->renderFrame(true);
    bytesLeft = 0;
    application.plug->destroyApp();
    bytesLeft = plenty;
    EXPECT_EQ(getApp(), nullptr);
}
