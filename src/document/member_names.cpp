#include "document/member_names.h"

#include "document/app.h"
#include "document/frame_manager.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "swatches/object_style_manager.h"
#include "swatches/style.h"
#include "ui/alerts.h"
#include "ui/frame_window.h"

#include <cstdio>
#include <cstring>
#include <string>

bool sceneHasName(SceneX* scene, const char* name)
{
    return scene->nameRegistry()->contains(name);
}

std::string stemOf(const char* name)
{
    char stem[256];
    std::snprintf(stem, sizeof stem, "%s", name);
    stripNameSuffix(stem);
    return stem;
}

// ---- Typed names

bool askForName(const char* message, char name[256])
{
    const VolmoFrameManager* frames = getApp()->frameManager;
    char text[256];
    qvInputDialog dialog(1083, frames ? frames->frameWindow : nullptr, message, 1004, 1003, name, productName);
    if (dialog.askText(text, sizeof text) || !*text)
        return false;
    std::strcpy(name, text);
    return true;
}

static bool isTaken(const char* name, SwatchKind kind)
{
    return sceneHasName(currentScene(), name) || VolmoSceneManager::swatchFileExists(kind, name);
}

bool checkNewName(char name[256], SwatchKind kind)
{
    for (;;) {
        char suggestion[256];
        std::strcpy(suggestion, name);
        sanitizeName(suggestion);
        const char* problem = " contains illegal characters.\r(\\ / : * ? \" < > |)";
        if (!std::strcmp(suggestion, name)) {
            if (!isTaken(name, kind))
                return true;
            problem = " already exists.";
            for (int i = 1; isTaken(suggestion, kind); i++)
                std::strcpy(suggestion, numberedName(name, i).c_str());
        }
        const std::string message =
            "'" + std::string(name) + "'" + problem + "\r\rPlease type a new name.\r\rSuggestion: " + suggestion;
        if (!askForName(message.c_str(), suggestion))
            return false;
        std::strcpy(name, suggestion);
    }
}

bool renamePreset(VolmoStyle& preset, SwatchKind kind, const std::string& typed)
{
    const std::string before = preset.name();
    if (typed.empty() || typed == before)
        return false;
    char name[256];
    std::snprintf(name, sizeof name, "%s", typed.c_str());
    // Files are found whatever the case, so its own would count as another one.
    if ((strcasecmp(name, before.c_str()) && !checkNewName(name, kind)) || !preset.rename(name))
        return false;
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    if (preset.binRow() >= 0)
        scenes.renameSwatchFile(kind, before.c_str(), preset.name());
    scenes.saveSwatchBin(kind, &preset, false);
    if (kind == MaterialSwatch)
        getApp()->objectStyleManager->saveSwatchesUsing(preset.memberRef());
    return true;
}

void groupTagName(int n, char out[256])
{
    std::snprintf(out, 256, "|VOLMO_GROUP%d", n);
}
