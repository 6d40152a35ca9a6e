#include "app/script_commands.h"

#include "core/file_stream.h"
#include "core/replacing_file.h"
#include "document/app.h"
#include "document/frame_manager.h"
#include "document/scene_manager.h"
#include "platform/own.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "ui/frame_window.h"

#include <cstdlib>

using plat::ScriptError;
using Words = std::vector<std::string>;

static double number(const Words& words, size_t i)
{
    const char* text = i < words.size() ? words[i].c_str() : "";
    char* end;
    const double value = std::strtod(text, &end);
    if (!*text || *end)
        throw ScriptError("word " + std::to_string(i + 1) + " must be a number");
    return value;
}

static QuorvaneApp& app()
{
    if (!currentScene())
        throw ScriptError("there is no scene");
    return *getApp();
}

static std::string sendCommand(const Words& words)
{
    const int panel = int(number(words, 0));
    const VolmoFrameManager* frames = getApp() ? getApp()->frameManager : nullptr;
    qvWindow* window = nullptr;
    if (frames && panel < 0)
        window = frames->frameWindow;
    else if (frames)
        window = getApp()->frameManager->panel(panel);
    if (!window)
        throw ScriptError("there is no such window");
    window->sendCommand(int(number(words, 1)), intptr_t(number(words, 2)),
                        words.size() > 3 ? int(number(words, 3)) : int(qvEvent::Other));
    return "";
}

static std::string showFrameOf(const Words& words)
{
    app().trackManager->setCurrentTime(number(words, 0));
    return "";
}

static std::string writeScene(const Words& words)
{
    VolmoSceneManager& scenes = *app().sceneManager;
    scenes.currentScene->markUsedMembers();
    ReplacingFile file(words.empty() ? "" : words[0].c_str());
    AFileIO io(&scenes);
    io.setOutput(&file);
    if (file.openWrite() || scenes.write(io) || file.commit())
        throw ScriptError("the scene can't be written");
    return "";
}

void addScriptCommands()
{
    plat::addScriptCommand("command", sendCommand);
    plat::addScriptCommand("frame", showFrameOf);
    plat::addScriptCommand("scene", writeScene);
}
