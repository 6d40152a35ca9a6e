#include "document/model_files.h"

#include "core/feedback.h"
#include "core/temporarily.h"
#include "document/app.h"
#include "document/object_file.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "document/undo.h"
#include "document/vector_objects.h"
#include "formats/model_formats.h"
#include "scene/compound_object.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"
#include "ui/loops.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <string>

namespace
{

struct ModelFormat {
    const char *name, *extension;
    int (*read)(const char* path, DAGNode& parent, Members& created);
    int (*write)(const char* path, const Members& objects, const ModelOptions& options);
};

int writeOwnFormat(const char* path, const Members& objects, const ModelOptions&)
{
    return writeObjectFile(path, objects);
}

int refuseFbx(const char*, const Members&, const ModelOptions&)
{
    attentionBox("FBX files cannot be written.");
    return 0;
}

// In the order of ObjectFileFormat
const ModelFormat formats[] = {{"QVO", ".qvo", readObjectFile, writeOwnFormat},
                               {"FACT", ".fac", read_fact, write_fact},
                               {"C4D", ".c4d", read_c4d, write_c4d},
                               {"OBJ", ".obj", read_obj, write_obj},
                               {"DXF", ".dxf", read_dxf, write_dxf},
                               {"LWO", ".lwo", read_lwo, write_lwo},
                               {"3DS", ".3ds", read_3ds, write_3ds},
                               {"FBX", ".fbx", nullptr, refuseFbx}};

}

int modelFormatOf(const char* path)
{
    const char* extension = std::strrchr(path, '.');
    const auto* found = std::find_if(std::begin(formats), std::end(formats), [=](const ModelFormat& format) {
        return extension && !strcasecmp(format.extension, extension);
    });
    return found == std::end(formats) ? -1 : int(found - formats);
}

static double usableScale(double scale)
{
    return std::isfinite(scale) && scale > 0 ? scale : 1;
}

// ---- Import

int readModelFile(int format, const char* path, DAGNode& parent, Array<SceneMember*>& created)
{
    if (format < 0 || format >= int(std::size(formats)) || !formats[format].read)
        return -1;
    const int result = formats[format].read(path, parent, created);
    for (SceneMember* member : created)
        if (auto* model = dynamic_cast<ObjectP*>(member))
            model->applySphericalTexCoords();
    return result;
}

// The world gets larger around its origin.
static void scaleInWorld(DAGNode& node, double scale)
{
    Matrix4 larger, toParent = node.parent()->worldMatrix();
    larger.setScale(scale, scale, scale);
    invertMatrix(toParent, toParent);
    node.transform().setMatrix(node.worldMatrix() * larger * toParent);
}

void takeNewObjects(const NewObjects& made)
{
    const QuorvaneApp& app = *getApp();
    VolmoObjectManager& manager = *app.objectManager;
    SceneX& scene = *currentScene();
    Array<DAGNode*> nodes;
    scene.select(nullptr);
    for (SceneMember* member : made.objects) {
        nodes.append(static_cast<DAGNode*>(member));
        scene.toggleSelect(member);
    }
    manager.putIntoGroup(app.prefs->defaultGroup, nullptr, false, false);
    if (made.centre)
        centreMembersAtOrigin(nodes, false);
    if (made.scale != 1)
        for (DAGNode* node : nodes)
            scaleInWorld(*node, made.scale);
    Array<SceneMember*> present;
    for (int i = 0; i < made.firstObject; i++)
        present.append(scene.objectAt(i));
    if (const double lift = liftBefore(present, made.objects))
        for (DAGNode* node : nodes)
            node->transform().setTranslation(node->transform().translation() + Vec3(0, 0, lift));
    app.trackManager->addTracksForNewObjects(made.firstObject, isShiftDown());
    if (made.recordUndo)
        recordUndoCreated(made.objects);
    manager.finishCreation(made.firstObject == 0);
    updatePanel(PreviewPanel); // also its menus: the first object sets the lens
}

static constexpr int noObjectsText = 254, unreadableText = 255;

static void tellUnusable(int format, int textNumber)
{
    char message[400];
    const bool isKnown = format >= 0 && format < int(std::size(formats));
    std::snprintf(message, sizeof message, uiString(textNumber), isKnown ? formats[format].name : "Unknown");
    attentionBox(message);
}

// Tells the user when there is nothing to be had from the file.
static int readModels(int format, const char* path, SceneX& scene, Members& objects)
{
    Members created;
    const int result = readModelFile(format, path, *scene.root(), created);
    for (SceneMember* member : created) {
        auto* object = dynamic_cast<Object*>(member);
        if (object && object->selectAsUnit)
            objects.append(object);
    }
    if (!result && objects.count())
        return 0;
    tellUnusable(format, result ? unreadableText : noObjectsText);
    for (SceneMember* object : objects)
        scene.deleteMember(object);
    return -1;
}

int VolmoObjectManager::importModel(const char* path, int format, bool centre, double scale)
{
    if (!currentScene())
        return -1;
    const WaitCursor cursor(1);
    NewObjects made;
    made.firstObject = currentScene()->objectCount();
    made.centre = centre;
    made.scale = usableScale(scale);
    if (readModels(format, path, *currentScene(), made.objects))
        return -1;
    takeNewObjects(made);
    return 0;
}

int VolmoObjectManager::importModelFile(SceneX* scene, FilePath* path, int* format)
{
    qvFileSpec file;
    qvFileSpec::ImportOptions options;
    if (!file.chooseModelFile(options, !scene))
        return CommandCancelled;
    // The name of a file tells more than the type that happens to be chosen.
    if (const int named = modelFormatOf(file.path()); named >= 0)
        options.format = named;
    if (path)
        path->assign(file.path());
    if (format)
        *format = options.format;
    if (!scene)
        return importModel(file.path(), options.format, options.moveToCenter, options.scale);
    Members objects;
    return readModels(options.format, file.path(), *scene, objects);
}

static bool haveCommonPoints(const Box3& a, const Box3& b)
{
    return a.xmin <= b.xmax && b.xmin <= a.xmax && a.ymin <= b.ymax && b.ymin <= a.ymax && a.zmin <= b.zmax &&
           b.zmin <= a.zmax;
}

void takeMesh(ObjectP& model, ObjectP& read, bool sameFile)
{
    const Box3 before = model.geometryBounds(FinalQuality), now = read.geometryBounds(FinalQuality);
    model.replaceGeometry(read);
    if (sameFile && haveCommonPoints(before, now))
        return;
    const Vec3 way = before.centre() - now.centre();
    for (PackedVertex& v : model.customMesh().vertices) {
        v.x += float(way.x);
        v.y += float(way.y);
        v.z += float(way.z);
    }
    model.meshChanged();
}

int VolmoObjectManager::replaceModelFile()
{
    if (!currentObject())
        return NoCurrentObject;
    if (selectedObjectCount() > 1)
        return OneObjectOnly;
    auto* model = dynamic_cast<ObjectP*>(currentObject());
    if (!model || model->primitiveType() != PrimitiveCustom)
        return WrongKindOfObject;

    SceneX scratch;
    FilePath path;
    int format;
    if (const int result = importModelFile(&scratch, &path, &format))
        return result;
    ObjectP* first = nullptr;
    for (int i = 0; i < scratch.objectCount() && !first; i++)
        first = dynamic_cast<ObjectP*>(scratch.objectAt(i));
    if (!first) { // a logo, say
        tellUnusable(format, noObjectsText);
        return NoUsablePath;
    }
    recordUndoChangeOne(model, true);
    takeMesh(*model, *first, false);
    model->setFileType(format);
    model->setModelPath(path);
    model->setOrigName(first->origName());
    updatePanel(ObjectPanel);
    selectionChanged();
    return 0;
}

// ---- Export

// What a file can hold as a mesh: flags and the like stand for their parts.
static void addMeshes(Members& objects, Object& object)
{
    auto* compound = dynamic_cast<ObjectC*>(&object);
    if (!compound) {
        objects.append(&object);
        return;
    }
    compound->geometry(FinalQuality); // brings the parts up to date
    for (Object* part : compound->parts())
        objects.append(part);
}

static Members objectsToExport(const qvFileSpec::ExportOptions& options, bool withCompounds)
{
    using Options = qvFileSpec::ExportOptions;
    const SceneX& scene = *currentScene();
    Array<Object*> chosen;
    if (options.objects == Options::Selected)
        getApp()->objectManager->selectedObjects(chosen);
    else
        for (int i = 0; i < scene.objectCount(); i++)
            if (Object* object = scene.objectAt(i); options.objects == Options::All || object->isEnabled())
                chosen.append(object);
    Members objects;
    for (Object* object : chosen) // their geometry may add parts to the scene
        if (!object->selectAsUnit)
            continue;
        else if (withCompounds)
            objects.append(object);
        else
            addMeshes(objects, *object);
    return objects;
}

int VolmoObjectManager::exportObjectsTo(const char* path, const qvFileSpec::ExportOptions& options)
{
    const int format = modelFormatOf(path);
    if (!currentScene() || format < 0)
        return -1;
    const WaitCursor cursor(1);
    const Members objects = objectsToExport(options, format == FormatQVO);
    if (!objects.count())
        return NoCurrentObject;
    Transform& root = currentScene()->root()->transform();
    Transform scaled = root;
    if (format != FormatQVO) // that one keeps everything as it is
        scaled.setScale(root.scale() * usableScale(options.scale));
    const Temporarily place(root, scaled);
    const int result = formats[format].write(path, objects,
                                             {.quality = options.quality == 1 ? PreviewQuality : FinalQuality,
                                              .bake = options.bakeTransforms,
                                              .hardShadingAngle = getApp()->prefs->hardShadingAngle});
    if (result)
        attentionBox((std::string("Unable to save:\r") + path).c_str());
    return result;
}

int VolmoObjectManager::exportObjects()
{
    static qvFileSpec::ExportOptions options{.bakeTransforms = true}; // as the user left them
    qvFileSpec file;
    if (!file.chooseExportFile("Export object(s) to:", options, true))
        return 0;
    return exportObjectsTo(file.path(), options);
}
