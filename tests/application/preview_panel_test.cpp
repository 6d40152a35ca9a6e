// The 3D preview and the profile viewer in the set-up window, used with mouse and keys.
#include "../tools/typed_text.h"
#include "managers/camera_manager.h"
#include "managers/default_scene.h"
#include "managers/undo.h"
#include "modeling/extruded_object.h"
#include "panels/preview_panel.h"
#include "panels/profile_panel.h"
#include "play.h"
#include "render/scene_renderer.h"
#include "setup_window.h"

struct Preview : testing::Test {
    SetupWindow window{[] { typeText("Ab", textAttr("Liberation Sans", 90), true); }};
    Volmo3DPanel& panel = window.panel<Volmo3DPanel>(PreviewPanel);
    VolmoSceneManager& manager = *window.app->sceneManager;
    SceneX& scene = window.scene();
    CameraX& camera = *currentCamera();

    int undoSteps()
    {
        int undoCount, redoCount;
        getUndoRedoCounts(&scene, undoCount, redoCount);
        return undoCount;
    }
    std::string latched() // the buttons that are lit
    {
        std::string ids;
        for (qvWindow* child : panel.toolbar().children())
            if (static_cast<qvPictureButton*>(child)->isLatched())
                ids += std::to_string(child->childId() - 10400) + " ";
        return ids;
    }
};

TEST_F(Preview, ToolsAgreeAfterEveryDrag)
{
    using Tool = ViewManipulator;
    const struct {
        int id, mode, target;
    } modes[] = {{10403, ObjectMode, Tool::Members},
                 {10401, CameraMode, Tool::CameraTarget},
                 {10402, LightMode, Tool::LightTarget}};
    const struct {
        int id, tool, mode;
    } tools[] = {{10408, TumbleTool, Tool::Tumble}, {10409, RollTool, Tool::Roll},   {10410, TrackTool, Tool::Track},
                 {10411, DollyTool, Tool::Dolly},   {10412, ScaleTool, Tool::Scale}, {10413, PickTool, Tool::Select},
                 {10414, ZoomTool, Tool::Zoom}};
    for (const auto& mode : modes)
        for (const auto& tool : tools) {
            if (mode.mode == CameraMode && tool.tool == ScaleTool)
                continue;
            // The tool is chosen first: a light keeps it for the time after.
            play("click id:10403\nclick id:" + std::to_string(tool.id) + "\nclick id:" + std::to_string(mode.id));
            for (const char* keys : {"Ctrl", "Space", "Space Ctrl Alt"}) {
                SCOPED_TRACE(testing::Message() << mode.id << " " << tool.id << " " << keys);
                std::istringstream held(keys);
                std::string hold, let;
                for (std::string key; held >> key;) {
                    hold += "hold " + key + "\n";
                    let += "let " + key + "\n";
                }
                const bool isLight = mode.mode == LightMode;
                play(hold + "drag class:VolmoViewer 300 200 340 230 2\n" + let);
                EXPECT_EQ(manager.viewerMode(), mode.mode);
                EXPECT_EQ(manager.viewerTool(), tool.tool);
                EXPECT_EQ(panel.manipulator().target(), mode.target);
                EXPECT_EQ(panel.manipulator().mode(), isLight ? int(Tool::Tumble) : tool.mode);
                EXPECT_EQ(latched(), std::to_string(mode.id - 10400) + " " +
                                         (isLight ? "8" : std::to_string(tool.id - 10400)) + " ");
            }
        }
}
