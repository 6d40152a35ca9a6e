// Memory may run out at any moment: the user's scene and files outlive it, and so does the image host.
#include "../tools/typed_text.h"
#include "application.h"
#include "core/global_buffer.h"
#include "images/image.h"
#include "limited_memory.h"
#include "text_files.h"
#include "ui/file_spec.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

class OutOfMemory : public testing::Test, protected TextFiles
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
    tryHard([&] { return !document.loadScene(title.path(), false, false, false, true); },
            [&](int bytes) { EXPECT_TRUE(text() == before) << bytes; });
    EXPECT_EQ(application.scene().objectCount(), 5);
    typeText("C", sans, true);
    tryHard([&] { return !document.saveProject(title, false); },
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
