// 3D text: its layout, and the whole way of a long one.
#include "../../tools/own_settings.h"
#include "../../tools/typed_text.h"
#include "app/links.h"
#include "ratio.h"

#include <memory>
#include <string>

static const TextAttr& sans()
{
    static const TextAttr attr = textAttr("Liberation Sans", 72);
    return attr;
}

static VolmoSceneManager& scenes()
{
    static const OwnSettings settings;
    static const std::unique_ptr<QuorvaneApp> app = [] {
        linkSubsystems();
        auto made = std::make_unique<QuorvaneApp>();
        made->init(false);
        return made;
    }();
    return *app->sceneManager;
}

static std::string words(int letters)
{
    std::string text;
    for (int i = 0; i < letters; i++)
        text += std::string(i % 8 ? "" : " ") + char('a' + i % 26);
    return text;
}

// ---- Layout

static std::shared_ptr<TextBlock> longText(SceneX& scene)
{
    auto text = std::make_shared<TextBlock>(&scene, "text");
    insertText(*text, 0, words(2000), sans());
    return text;
}

static BenchWork layingOut()
{
    scenes();
    auto scene = std::make_shared<SceneX>();
    return {[scene, text = longText(*scene)] { layoutTextBlock(*text); }};
}

// With a look at the font for each character
static BenchWork measuring()
{
    scenes();
    auto scene = std::make_shared<SceneX>();
    return {[scene, text = longText(*scene)] {
        for (int i = 0; i < text->charCount(); i++) {
            const HDC screen = GetDC(nullptr);
            const HGDIOBJ before = SelectObject(screen, text->attrAt(i)->gdiFont);
            TEXTMETRIC metrics;
            GetTextMetrics(screen, &metrics);
            int width;
            GetCharWidth32W(screen, text->chars[i].code, text->chars[i].code, &width);
            keep(width);
            SelectObject(screen, before);
            ReleaseDC(nullptr, screen);
        }
    }};
}

static RatioBenchmark layout("laying out 2,000 characters / measuring each one", 0.3, layingOut, measuring);

// ---- From typed characters to a scene that was saved and read

static BenchWork titleOf(int letters)
{
    const auto typeAndReload = [text = words(letters)] {
        typeText(text, sans(), true);
        const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 1);
        int size;
        scenes().writeSceneToMemory(block, 0, size, false, true, true);
        scenes().readSceneFromMemory(block, false, 0, false);
        GlobalFree(block);
    };
    return {typeAndReload, [] { scenes().loadScene(nullptr, false, false, false, true); }};
}

static RatioBenchmark title(
    "making, writing and reading 600 letters / 150 letters", 6, [] { return titleOf(600); },
    [] { return titleOf(150); });
