#include "../../tests/application.h"
#include "../../tools/typed_text.h"
#include "ratio.h"

#include <memory>

// A text is made of the given number of letters, and the document written to memory and read back.
static BenchWork makeAndKeep(int letters)
{
    auto application = std::make_shared<TestApplication>();
    std::string text;
    for (int i = 0; i < letters; i++)
        text += i % 25 == 24 ? '\r' : char('A' + i % 25);
    return {[=] {
                typeText(text, textAttr("Liberation Sans", 40), true);
                VolmoSceneManager& manager = *application->app->sceneManager;
                const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 1);
                int size = 0;
                if (manager.writeSceneToMemory(block, 0, size, false, true, true) ||
                    manager.readSceneFromMemory(block, false, 0, false))
                    throw std::runtime_error("the scene didn't come back");
                GlobalFree(block);
            },
            [=] { application->app->sceneManager->loadScene(nullptr, false, false, false, true); }};
}

static RatioBenchmark letters(
    "text of 600 letters, written and read back / 150", 6, [] { return makeAndKeep(600); },
    [] { return makeAndKeep(150); });
