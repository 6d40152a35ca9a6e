// The Light Editor, as a user works with it.
#include "panels/light_panel.h"

#include "panel_undo.h"
#include "render/scene_renderer.h"
#include "scene/light.h"
#include "scene/scene.h"
#include "swatches/light_style.h"

namespace
{

struct LightEditor : TestApplication {
    LightX& light(int i) const { return *scene().lightAt(i); }

    TestDialog window{{0, 0, 325, 268}};
    VolmoLightPanel panel{{0, 0, 325, 268}, &window};
};

}

TEST(LightPanel, EachActionIsOneStep)
{
    LightEditor editor;
    editor.light(1).setShadow(true);
    editor.panel.update(0);
    const struct {
        const char* script;
        int steps;
    } cases[] = {
        {"click id:4", 1},
        {"click id:9", 1},
        {"click id:8 138 20", 0}, // on the handle
        {"drag id:8 138 20 60 20 3", 1},
        {"drag id:11 70 16 90 16 3\ndrag id:12 70 16 90 16 3", 2},
        {"click id:8>id:8\ntype \"30\"\nkey Enter", 1},
        {"click id:8>id:8\ntype \"30\"\nkey Escape", 0},
        {"answer color=255,0,0 ok\nclick id:6", 1},
        {"answer cancel\nclick id:6", 0},
        {"click id:13\nclick id:13", 0},
        {"drag class:VolmoLightingViewer 40 40 80 60 3", 1}, // turns the light
        {"click class:VolmoLightingViewer 40 40", 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        EXPECT_EQ(stepsRecordedBy(editor, c.script), c.steps);
        editor.panel.reloadLight();
    }
}

TEST(LightPanel, FollowsTheScene)
{
    LightEditor editor;
    play("expect \"Light 1*\" text id:1\nchoose id:1 \"Ambient\"");
    for (const qvWindow* child : editor.panel.children()) {
        const int id = child->childId();
        const auto* control = dynamic_cast<const qvControl*>(child);
        EXPECT_EQ(control && control->isDisabled(), id == 9 || (id >= 11 && id <= 13)) << id;
    }
    EXPECT_EQ(editor.panel.style()->light(), &editor.light(0));
    play("drag class:VolmoLightingViewer 40 40 80 60 3"); // turns nothing

    editor.panel.releaseStyle();
    editor.app->sceneManager->closeScene(false, false);
    editor.panel.refresh(0);
    EXPECT_EQ(editor.panel.style(), nullptr);
    play("click id:4\nclick id:8 50 20\nclick id:6");
    editor.app->sceneManager->ensureSceneDefaults();
    editor.panel.refresh(0);
}
