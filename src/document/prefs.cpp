#include "document/prefs.h"

#include "core/folders.h"
#include "core/support_files.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "formats/illustrator_reader.h"
#include "modeling/profile.h"
#include "render/scene_renderer.h"
#include "scene/scene.h"
#include "swatches/preview_scenes.h"
#include "ui/value_control.h"

#include <cstdio>

VolmoPrefs::VolmoPrefs()
{
    realtimeSlidersFlag = realtimeSliders;
}

VolmoPrefs::~VolmoPrefs() = default;

// ---- What others work with, too

void VolmoPrefs::setShadowQuality(int size)
{
    shadowQuality = sceneRenderer().current.shadowMapSize = size;
}

void VolmoPrefs::setGroundPlane(bool on, int value)
{
    groundPlane = on;
    groundPlaneValue = value;
    RenderContext& render = sceneRenderer().current;
    render.groundPlane = on;
    render.groundOffset = value;
}

void VolmoPrefs::setNumberUndos(int n)
{
    numberUndos = n;
    if (currentScene())
        setUndoLevels(currentScene(), n);
}

// ---- Recent projects

void VolmoPrefs::addRecentProject(const FilePath& path)
{
    const FilePath added = path; // which may lie in the list
    removeRecentProject(m_recentProjects.indexOf(added));
    m_recentProjects.insertAfter(added, -1);
    removeRecentProject(mostRecentProjects);
}

void VolmoPrefs::appendRecentProject(const FilePath& path)
{
    if (recentProjectCount() < mostRecentProjects)
        m_recentProjects.append(path);
}

void VolmoPrefs::removeRecentProject(int i)
{
    if (i >= 0 && i < recentProjectCount())
        m_recentProjects.removeRange(i, 1);
}

// ---- Scenes

void VolmoPrefs::makeSwatchScenes()
{
    materialPreviewScene = makeMaterialPreviewScene("renderBalls");
    lightDirectionScene = makeDirectionPreviewScene("direction");
    objectStylePreviewScene = makeObjectStylePreviewScene("oStyleScene");
    rebuildUserEdgeStyles();
}

void VolmoPrefs::rebuildUserEdgeStyles()
{
    userEdgeStyles = std::make_unique<SceneX>("UserEdgeStyles");
    SceneX& scene = *userEdgeStyles;
    FilePath folder;
    userDocumentsPath(folder, productFolder, customEdgesFolder, true);
    Array<String> names;
    listFolder(folder, names);
    for (const String& name : names) {
        FilePath file = folder;
        file.append(name.cStr());
        AIParser reader(scene);
        reader.setFileName(file);
        reader.setForBevels();
        reader.parse(true);
    }
    for (int i = scene.profileCount() - 1; i >= 0; i--) // an empty layer is no bevel
        if (Profile* profile = scene.profileAt(i); !profile->inputOutline()->contours.count())
            scene.deleteMember(profile);
}
