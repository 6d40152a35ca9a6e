// Takes the camera and the objects of another scene file into the current scene, where they stand as they did there.
#include "anim/anim_globals.h"
#include "anim/anim_track.h"
#include "core/feedback.h"
#include "core/file_stream.h"
#include "core/temporarily.h"
#include "document/app.h"
#include "document/camera_manager.h"
#include "document/letters.h"
#include "document/member_copy.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/scene_merge.h"
#include "document/undo.h"
#include "modeling/profile_sequence.h"
#include "scene/object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "ui/file_spec.h"

#include <cstring>
#include <string>
#include <vector>

using Members = Array<SceneMember*>;

// ---- Reading

// Goes on to what follows "begin SceneX". False, after a message, when there is no such block or the file is newer.
static bool findScene(CommandIO& io, int& formatMajor)
{
    char word[256], before[256] = "";
    while (!io.readToken(word, sizeof word)) {
        if (!std::strcmp(before, "begin") && !std::strcmp(word, "SceneX"))
            return true;
        if (!std::strcmp(before, "Version") && !acceptHeader(word, formatMajor)) {
            getApp()->showMessage(newerFileMessage);
            return false;
        }
        std::strcpy(before, word);
    }
    tellInvalidFile();
    return false;
}

// False, after a message, when there is nothing to be had from it.
static bool readScene(const char* path, SceneX& scene, bool& isWhole)
{
    const Temporarily<unsigned char> thumbnails(legacyThumbnailRows, 0);
    int formatMajor = 4;
    AFile file(path);
    AFileIO io(&scene);
    if (file.openRead() || io.setInput(&file) || !findScene(io, formatMajor))
        return false;
    isWhole = readSceneBlock(io, scene);
    if (!scene.cameraCount() && !scene.objectCount()) {
        tellInvalidFile();
        return false;
    }
    if (formatMajor <= 3)
        moveOldObjects(scene);
    return true;
}

// ---- Copying

// These and the next answer what is new in the scene. Cameras of the same name only take the other's settings.
static Members importCameras(SceneX& source, SceneX& scene)
{
    Members made;
    if (hasCameraTrack(scene))
        scene.deleteMember(scene.trackAt(0));
    for (SceneMember* camera : source.members(CameraMember)) {
        const bool isNew = !scene.findCamera(camera->name());
        SceneMember* copy = copyMemberToScene(&scene, camera, CopyOverAcrossScenes);
        if (isNew)
            made.append(copy);
    }
    if (hasCameraTrack(source))
        getApp()
            ->trackManager->addTrack("Camera Track", Members(), AnimTrack::CameraTrack, true, false, false)
            ->copyFrom(*source.trackAt(0));
    return made;
}

// Groups are not copied. So all objects first go to the root, with their homes, and at last into the group of the same
// name, if the scene has one.
static Members importObjects(SceneX& source, SceneX& scene)
{
    struct Import {
        Object* object;
        std::string group;
    };
    const VolmoTrackManager& tracks = *getApp()->trackManager;
    const auto updateHomes = [](const Members& list) {
        for (SceneMember* track : list)
            static_cast<AnimTrack*>(track)->updateHomes();
    };
    updateHomes(source.members(AnimTrackMember));
    std::vector<Import> imports;
    for (int i = 0; i < source.objectCount(); i++)
        if (Object* object = source.objectAt(i); object->selectAsUnit) {
            const AnimTrack* track = tracks.trackOfObject(object);
            const DAGNode* parent = track ? track->parentOf(*object) : object->parent();
            imports.push_back({object, parent && !parent->isRoot() ? parent->name() : ""});
        }
    for (const Import& import : imports)
        import.object->setParent(source.root()->ref());

    for (SceneMember* text : source.members(TextBlockMember))
        copyMemberToScene(&scene, text, CopyForLibrary);
    Members made, madeTracks;
    for (Import& import : imports) {
        import.object = static_cast<Object*>(copyMemberToScene(&scene, import.object, CopyForLibrary));
        made.append(import.object);
    }
    for (SceneMember* track : source.members(AnimTrackMember))
        if (static_cast<AnimTrack*>(track)->trackType != AnimTrack::CameraTrack)
            madeTracks.append(copyMemberToScene(&scene, track, CopyForLibrary));
    scene.connectAllPorts();
    updateHomes(madeTracks);
    for (const Import& import : imports)
        if (const Group* group = scene.findGroup(import.group.c_str()))
            import.object->setParent(group->ref());
    made = withTheirTexts(made);
    made.appendArray(madeTracks);
    return made;
}

int VolmoSceneManager::importScene(const char* path, bool cameras, bool objects)
{
    const WaitCursor cursor(1);
    SceneX source;
    bool isWhole;
    const SequenceClock clock;
    const bool isRead = readScene(path, source, isWhole);
    if (!isRead || !objects || holdsLayerCycle(*currentScene)) // else the first cycles bring their clock along
        clock.restore();
    if (!isRead)
        return -1;

    const QuorvaneApp& app = *getApp();
    VolmoTrackManager& tracks = *app.trackManager;
    SceneX& scene = *currentScene;
    tracks.rebuildTimelineKeepSelection(false);
    renameForImport(&source, &scene);
    const CameraOnline online;
    recordUndoTracks(scene, scene.members(CameraMember));
    Members made;
    if (cameras)
        made = importCameras(source, scene);
    if (objects)
        made.appendArray(importObjects(source, scene));
    addToLastStep(made);
    if (!cameras && !made.count())
        forgetLastStep(scene);

    checkSceneImages(&scene, true);
    tracks.clearTimelineRows(false); // a new camera track has come with its row
    tracks.rebuildTimelineRows();
    app.objectManager->refreshAllTextBlocks();
    tracks.addTracksForOrphanObjects();
    tracks.recomputeTracks(nullptr);
    if (cameras)
        app.cameraManager->updateCameraAspects(0, 0);
    tracks.setCurrentTime(tracks.currentFrame());
    showTimelineFrame(int(tracks.currentFrame()));
    updatePanel(ObjectPanel);
    updatePanel(AnimationControlPanel);
    app.objectManager->selectionChanged();
    return isWhole ? 0 : -1;
}

bool VolmoSceneManager::importSceneDialog(qvFileSpec& file)
{
    const int types[] = {qvFileSpec::ProjectFiles, qvFileSpec::AllFiles};
    if (!currentScene || !file.chooseOpen(2, types, "Select Scene file") || !file.exists())
        return false;
    enum { Both = 1, Objects, Camera };
    const int answer = askUser(Objects, "Would you like to import the Camera data, Object data, or both?", "Both",
                               "Objects", "Camera");
    const int result = importScene(file.path(), answer != Objects, answer != Camera);
    updatePanel(PreviewPanel); // only now the offline view is back
    return !result;
}
