// Render Preview: the finished picture in the 3D preview, in the shape of the output.
#include "images/image.h"
#include "panels/preview_panel.h"
#include "play.h"
#include "render/render_host.h"
#include "render/scene_renderer.h"
#include "render/texture.h"
#include "setup_window.h"

TEST(OutputPanel, PreviewShowsThePictureThatTheHostGets)
{
    const SetupWindow window([] {});
    VolmoSceneManager& scenes = *window.app->sceneManager;
    auto photo = std::make_unique<RasterImage>(4, 4, RGBA8);
    for (int i = 0; i < 4 * 4 * 4; i += 4)
        photo->pixelData()[i] = photo->pixelData()[i + 3] = 255; // red
    photo->setName("|ExtMapBGMedia");
    scenes.setBackgroundImage("|ExtMapBGMedia", nullptr, true);
    scenes.textureCache->addExternalImage(photo.release(), 0, false);
    scenes.renderer->current.useBackgroundMedia = true;
    window.frames().showPanel(PreviewPanel);

    const qvRect view = window.panel<Volmo3DPanel>(PreviewPanel).viewer().clientRect();
    const int left = view.centerX() - view.height() / 8, top = view.centerY() - view.width() / 80; // of the picture
    const struct {
        int width, height;
        qvPoint inside, outside; // in the view
    } cases[] = {{100, 400, {left + 2, 2}, {left - 2, 2}}, {4000, 100, {2, top + 2}, {2, top - 2}}};
    const auto pixel = [](const qvPoint& p, const char* color) {
        return std::string("\nexpect \"pixel ") + color + "\" pixel class:VolmoViewer " + std::to_string(p.x()) + " " +
               std::to_string(p.y());
    };
    for (const auto& c : cases) {
        scenes.renderer->setFrameSize(c.width, c.height, true);
        play("click \"text:Render Preview\"" + pixel(c.inside, "255 0 0") + pixel(c.outside, "230 230 230"));
    }
}

TEST(OutputPanel, ChoosesHowFinelyRendersAreSampled)
{
    const SetupWindow window([] {});
    VolmoSceneRenderer& renderer = *window.app->sceneManager->renderer;
    window.frames().showPanel(OutputPanel);
    play("choose class:VolmoOutputPanel>id:7 \"4x4 +1.0\"");
    EXPECT_EQ(renderer.current.aaLevel, 4);
    EXPECT_EQ(renderer.current.softness, 1);
    renderer.setAntiAliasPreset(1);
    window.frames().refreshAllPanels();
    play("expect \"*No AntiAliasing*\" text class:VolmoOutputPanel");
}

TEST(OutputPanel, LongRendersHaveAWindow)
{
    const TestApplication application;
    const std::unique_ptr<qvGLWindow> window(
        renderHost().makeRenderWindow({900, 700, 1000, 800}, "Wait", {0.2f, 0.6f, 0.2f, 1}));
    EXPECT_TRUE(window->context());
    EXPECT_TRUE(window->isHidden());
    window->show();
    play("expect \"pixel 51 153 51\" pixel top:Wait 50 50");
}
