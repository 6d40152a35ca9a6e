// Reload: the selected objects take their shapes from their files again.
#include "core/file.h"
#include "document/model_files.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/undo.h"
#include "document/vector_objects.h"
#include "modeling/extruded_object.h"
#include "modeling/outline_profiles.h"
#include "modeling/profile_sequence.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <cstring>
#include <map>
#include <memory>
#include <optional>
#include <string>

namespace
{

// The model file read last: objects of one file read it once.
struct ModelSource {
    std::string path;
    int format = -1;
    std::unique_ptr<SceneX> scene;

    ObjectP* find(const ObjectP& model, const char* file)
    {
        if (!scene || path != file || format != model.fileType) {
            path = file;
            format = model.fileType;
            scene = std::make_unique<SceneX>();
            Array<SceneMember*> created;
            readModelFile(format, file, *scene->root(), created);
        }
        for (int i = 0; i < scene->objectCount(); i++)
            if (auto* object = dynamic_cast<ObjectP*>(scene->objectAt(i)))
                if (!std::strcmp(object->origName(), model.origName()))
                    return object;
        return nullptr;
    }
};

// Files that aren't there any more. Each is asked for once, however many objects come from it.
struct MovedFiles {
    std::map<std::string, std::string> places; // by the old one; empty when the user has none

    bool find(std::string& path, const char* prompt, int type)
    {
        if (!AFile(path.c_str()).openRead())
            return true;
        const auto [place, isNew] = places.try_emplace(path);
        if (isNew) {
            char name[256];
            FilePath(path.c_str()).getFileName(name, sizeof name - 1);
            qvFileSpec file;
            if (file.chooseOpen(1, &type, (prompt + std::string(name)).c_str()))
                place->second = file.path();
        }
        path = place->second;
        return !path.empty();
    }
};

}

static int reloadModel(ObjectP& model, const char* path, ModelSource& source, const RecordUndo& record)
{
    ObjectP* read = source.find(model, path);
    if (!read)
        return -1;
    record();
    takeMesh(model, *read, true);
    model.setModelPath(path);
    return 0;
}

// Nothing when the object has no file; CommandCancelled when the user doesn't find it
static std::optional<int> reload(Object& object, ModelSource& source, MovedFiles& moved, const RecordUndo& record)
{
    constexpr const char* outlinePrompt = "Please locate Adobe Illustrator\xAE file: ";
    if (auto* model = dynamic_cast<ObjectP*>(&object)) {
        std::string path = model->modelPath.text();
        if (model->primitiveType() != PrimitiveCustom || path.empty())
            return {};
        if (!moved.find(path, "Please locate the file: ", qvFileSpec::AllFiles))
            return CommandCancelled;
        return reloadModel(*model, path.c_str(), source, record);
    }
    auto* extruded = dynamic_cast<ObjectX*>(&object);
    Profile* profile = extruded ? extruded->profile() : nullptr;
    auto* sequence = dynamic_cast<ProfileM*>(profile);
    auto* drawn = dynamic_cast<ProfileI*>(profile);
    std::string path;
    if (sequence && sequence->currentFileName())
        path = sequence->currentFileName();
    else if (drawn && !drawn->layerName().isEmpty())
        path = drawn->fileName().text();
    if (path.empty())
        return {};
    if (!moved.find(path, outlinePrompt, qvFileSpec::IllustratorFiles))
        return CommandCancelled;
    return sequence ? readLayerCycle(*sequence, path.c_str(), true, record)
                    : reloadOutline(*extruded, path.c_str(), record);
}

int VolmoObjectManager::reloadSourceFiles()
{
    Object* current = currentObject();
    if (!current)
        return NoCurrentObject;
    const auto* extruded = dynamic_cast<ObjectX*>(current);
    if (extruded ? !extruded->profile() : !dynamic_cast<ObjectP*>(current))
        return WrongKindOfObject;

    Array<Object*> objects;
    selectedObjects(objects);
    Array<SceneMember*> members;
    for (Object* object : objects)
        members.append(object);
    bool isRecorded = false;
    const auto record = [&] { // one step for all, however many layers the drawing has
        if (!isRecorded)
            recordUndoChange(members, false);
        isRecorded = true;
    };
    ModelSource source;
    MovedFiles moved;
    bool anyReloaded = false, isCancelled = false;
    int failure = 0;
    for (Object* object : objects)
        if (const std::optional<int> result = reload(*object, source, moved, record); result == CommandCancelled) {
            isCancelled = true;
        } else if (result) {
            anyReloaded = true;
            failure = *result ? *result : failure;
        }
    if (!anyReloaded)
        return isCancelled ? CommandCancelled : WrongKindOfObject;
    updatePanel(ObjectPanel);
    selectionChanged();
    return failure;
}
