// Logos: extruded objects made of the paths of Illustrator files.
#include "document/vector_objects.h"

#include "anim/placement.h"
#include "core/feedback.h"
#include "document/model_files.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/undo.h"
#include "formats/illustrator_reader.h"
#include "modeling/extruded_object.h"
#include "modeling/outline_profiles.h"
#include "modeling/profile_sequence.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "ui/alerts.h"

#include <algorithm>
#include <cmath>
#include <string>

using Records = std::vector<AIParser::ProfileRecord>;

static constexpr const char* noPathsMessage = "There were no usable vector paths in this file.";

static bool hasContour(const AIParser::ProfileRecord& record)
{
    return record.profile->inputOutline()->contours.count() > 0;
}

// ---- Place of the whole drawing

static Box2 drawingBounds(const Records& records)
{
    Box2 bounds;
    for (const auto& record : records)
        if (const Box2 box = record.profile->bounds(); box.xmin <= box.xmax) {
            bounds.extend(box.xmin, box.ymin);
            bounds.extend(box.xmax, box.ymax);
        }
    return bounds;
}

static void moveDrawing(const Records& records, const Vec2& way)
{
    for (const auto& record : records) {
        record.profile->inputOutline()->translate(way.x, way.y);
        record.profile->touch();
    }
}

// A new drawing stands where the old one did. One that is only read again lies where the file has it.
static void keepPlace(const Records& records, Profile& shown, const Box2& before)
{
    moveDrawing(records, before.centre() - shown.bounds().centre());
}

// ---- Opening

namespace
{

// Makes the objects of one file. They share a related key, and materials where they have the same colour.
class LogoBuilder
{
public:
    LogoBuilder(SceneX& scene, AIParser& reader, bool useColors)
        : m_scene(scene), m_reader(reader), m_useColors(useColors), m_relatedKey(newRelatedKeyName(&scene)),
          m_defaultStyle(scene.findObjectStyle("defaultObjXStyle"))
    {
        if (!m_defaultStyle)
            throw std::bad_alloc();
    }

    ObjectX* makeObject(const AIParser::ProfileRecord& record)
    {
        auto* object = new ObjectX(&m_scene, record.objectName.c_str());
        object->setRelatedKey(m_relatedKey.cStr());
        auto* style = new ObjectXStyle(&m_scene, (std::string(object->name()) + "-style").c_str(), *m_defaultStyle);
        object->setStyle(style->name());
        object->setProfile(record.profile->name());
        if (record.profile->paintKind == 0) // a line becomes a wall
            for (int part : {FrontPart, BackPart, PerimeterPart, HolePart})
                style->setPartEnabled(part >= PerimeterPart, part);
        m_fill = record.fill ? record.fill : m_fill;
        m_stroke = record.stroke ? record.stroke : m_stroke;
        if (m_useColors)
            paint(*style, record.profile->paintKind);
        return object;
    }

    void dropObject(ObjectX& object)
    {
        ObjectXStyle* style = object.style();
        m_scene.deleteMember(&object);
        delete style;
    }

private:
    // The first slot has the colour of the faces, of a wall that of the stroke. The second one has that of the edges.
    void paint(ObjectXStyle& style, int paintKind)
    {
        Array<MaterialInterval> edges;
        edges.addOne();
        if (paintKind > 0) {
            setMaterial(style, 0, m_fill);
            style.setFrontMaterialIndex(0);
            style.setBackMaterialIndex(0);
        }
        if (paintKind == 1)
            return;
        const int slot = paintKind == 0 ? 0 : 1;
        setMaterial(style, slot, m_stroke);
        edges[0].material = slot;
        style.setPerimIntervals(-1, edges);
    }

    void setMaterial(ObjectXStyle& style, int slot, const std::optional<ColorF>& color)
    {
        if (!color)
            return;
        AIParser::ColorRecord& record = m_reader.colorFor(*color);
        if (!record.material) {
            record.material = new MaterialX(&m_scene, record.name.c_str());
            record.material->setDiffuse(*color);
        }
        style.setMaterial(slot, record.material->name(), true);
    }

    SceneX& m_scene;
    AIParser& m_reader;
    const bool m_useColors;
    const String m_relatedKey;
    ObjectXStyle* const m_defaultStyle;
    std::optional<ColorF> m_fill, m_stroke; // as the file has come to
};

}

static void showLayersInTurn(ObjectX& object, const Records& records)
{
    auto* sequence = new ProfileM(object.scene(), "Layer Cycle ");
    for (const auto& record : records)
        sequence->appendSubProfile(record.profile);
    sequence->touch();
    object.setProfile(sequence->name());
}

// On the page a shape covers those before it. Were their faces in one plane, it would be left to chance which one is
// seen, also once the user has coloured them. Shapes side by side stay in one plane, but for layers: they may overlap
// when their file is read again.
static void stackUp(const std::vector<ObjectX*>& shapes, bool areLayers)
{
    std::vector<Box2> boxes;
    std::vector<int> levels;
    double size = 0; // of the largest
    for (ObjectX* shape : shapes) {
        const Box2 box = shape->profile()->bounds();
        size = std::max({size, box.xmax - box.xmin, box.ymax - box.ymin});
        int level = 0;
        for (size_t i = 0; i < boxes.size(); i++)
            if (areLayers || (box.xmin < boxes[i].xmax && box.xmax > boxes[i].xmin && box.ymin < boxes[i].ymax &&
                              box.ymax > boxes[i].ymin))
                level = std::max(level, levels[i] + 1);
        boxes.push_back(box);
        levels.push_back(level);
    }
    const int top = *std::max_element(levels.begin(), levels.end());
    const double step = std::min(0.01, size / 1000 / (1 + top)); // all of it is flat enough to cast no shadow on itself
    for (size_t i = 0; i < shapes.size(); i++) {
        Transform& place = shapes[i]->transform();
        place.setTranslation(place.translation() + Vec3(0, 0, levels[i] * step));
    }
}

bool isLogoShape(const SceneMember& object)
{
    const auto* shape = dynamic_cast<const ObjectX*>(&object);
    return shape && dynamic_cast<const ProfileI*>(shape->profile());
}

// Whatever is lower than this above the lowest shape lies in one plane with it, as the user sees it.
static constexpr double flat = 1;

double liftBefore(const Array<SceneMember*>& others, const Array<SceneMember*>& shapes)
{
    constexpr double hair = 0.01;
    const auto heightOf = [](SceneMember* shape) { return static_cast<Object*>(shape)->transform().translation().z; };
    double ground = HUGE_VAL, lift = 0;
    for (SceneMember* shape : shapes)
        if (isLogoShape(*shape))
            ground = std::min(ground, heightOf(shape));
    for (SceneMember* other : others)
        if (const double height = isLogoShape(*other) ? heightOf(other) - ground : -1; height >= 0 && height < flat)
            lift = std::max(lift, height + hair);
    return lift;
}

void settleInLogo(std::span<Object* const> objects)
{
    for (Object* object : objects) {
        const Placement place(object->transform()), first = VolmoObjectManager::firstPlacement(*object);
        const Vec3 lift(0, 0, first.translation.z - place.translation.z);
        if (!isLogoShape(*object) || std::abs(lift.z) >= flat || length(place.rotation - first.rotation) >= 1e-3)
            continue;
        for (Object* other : objects)
            if (isLogoShape(*other))
                other->transform().setTranslation(other->transform().translation() + lift);
        return;
    }
}

int VolmoObjectManager::importIllustrator(const char* path, const qvFileSpec::IllustratorOptions& options,
                                          bool centreOutlines, bool recordUndo)
{
    if (!currentScene())
        return -1;
    const WaitCursor cursor(1);
    SceneX& scene = *currentScene();
    NewObjects made;
    made.firstObject = scene.objectCount();
    made.centre = options.moveToCenter;
    made.recordUndo = recordUndo;
    clearSelection();

    std::vector<ObjectX*> stack; // from the bottom; masks cover nothing
    AIParser reader(scene);
    reader.setFileName(path);
    reader.parse(options.asLayers, nullptr, false, options.dismantleGroups);
    const Records& records = reader.results();
    if (std::any_of(records.begin(), records.end(), hasContour)) {
        if (centreOutlines)
            moveDrawing(records, drawingBounds(records).centre() * -1);
        LogoBuilder builder(scene, reader, options.useIllustratorColors);
        for (const auto& record : records) {
            ObjectX* object = builder.makeObject(record);
            const PackedObjDB* mesh = object->geometry(PreviewQuality);
            const bool isEmpty = options.asLayerCycle ? !hasContour(record) : !mesh || !mesh->polygonCount();
            if (isEmpty) {
                builder.dropObject(*object);
                continue;
            }
            made.objects.append(object);
            stack.insert(record.isSeen ? stack.end() : stack.begin(), object);
            if (options.asLayerCycle)
                break;
        }
    }
    if (!made.objects.count()) {
        attentionBox(noPathsMessage);
        return -1;
    }
    stackUp(stack, options.asLayers);
    takeNewObjects(made);
    if (options.asLayerCycle) { // from now on: it was centred by a layer that isn't empty
        showLayersInTurn(static_cast<ObjectX&>(*made.objects[0]), records);
        selectionChanged();
    }
    return 0;
}

int VolmoObjectManager::openIllustratorFile(bool recordUndo, int layers, bool centreOutlines, qvWindow* owner)
{
    qvFileSpec file;
    qvFileSpec::IllustratorOptions options;
    options.asLayers = options.asLayerCycle = layers != 0;
    if (!file.chooseIllustratorFile(options, false, false, owner, "Select an Illustrator format vector file to open."))
        return CommandCancelled;
    return importIllustrator(file.path(), options, centreOutlines, recordUndo);
}

// ---- Reading again

int reloadOutline(ObjectX& object, const char* path, const RecordUndo& record)
{
    auto& profile = static_cast<ProfileI&>(*object.profile());
    SceneX scratch;
    AIParser reader(scratch);
    reader.setFileName(path);
    reader.parse(true);
    const Records& records = reader.results();
    const auto layer = std::find_if(records.begin(), records.end(), [&](const AIParser::ProfileRecord& record) {
        return record.profile->layerName() == profile.layerName();
    });
    if (layer == records.end() || !hasContour(*layer)) {
        attentionBox("The original layer is no longer available.\r"
                     "Check to see if it is now invisible or has been renamed.");
        return LayerNotFound;
    }
    record();
    profile.copyFrom(*layer->profile);
    return 0;
}

static int replaceOutline(ObjectX& object, const char* path)
{
    SceneX scratch;
    AIParser reader(scratch);
    reader.setFileName(path);
    reader.parse(false, nullptr, true);
    const Records& records = reader.results();
    if (records.empty() || !hasContour(records[0])) {
        attentionBox(noPathsMessage);
        return NoUsablePath;
    }
    keepPlace(records, *records[0].profile, object.profile()->bounds());
    recordUndoChangeOne(&object, false);
    object.profile()->copyFrom(*records[0].profile);
    return 0;
}

// The layer shown or, when it is empty before or now, the first that isn't. -1: there is none
static int comparableLayer(const Records& records, ProfileM& sequence)
{
    const int count = std::min(int(records.size()), sequence.subProfileCount());
    const auto isComparable = [&](int i) {
        Profile* before = sequence.subProfile(i);
        return before && before->inputOutline()->contours.count() && hasContour(records[size_t(i)]);
    };
    if (const int shown = sequence.currentIndex(); shown >= 0 && shown < count && isComparable(shown))
        return shown;
    for (int i = 0; i < count; i++)
        if (isComparable(i))
            return i;
    return -1;
}

int readLayerCycle(ProfileM& sequence, const char* path, bool sameFile, const RecordUndo& record)
{
    AIParser reader(*sequence.scene());
    reader.setFileName(path);
    reader.parse(true);
    const Records& records = reader.results();
    if (std::none_of(records.begin(), records.end(), hasContour)) {
        attentionBox(noPathsMessage);
        return LayerNotFound;
    }
    if (const int i = sameFile ? -1 : comparableLayer(records, sequence); i >= 0)
        keepPlace(records, *records[size_t(i)].profile, sequence.subProfile(i)->bounds());
    record();
    sequence.clearSubProfiles();
    for (const auto& layer : records)
        sequence.appendSubProfile(layer.profile);
    sequence.touch();
    return 0;
}

int VolmoObjectManager::replaceIllustratorFile()
{
    Object* object = currentObject();
    if (!object)
        return NoCurrentObject;
    if (selectedObjectCount() > 1)
        return OneObjectOnly;
    auto* extruded = dynamic_cast<ObjectX*>(object);
    Profile* profile = extruded ? extruded->profile() : nullptr;
    auto* sequence = dynamic_cast<ProfileM*>(profile);
    auto* drawn = dynamic_cast<ProfileI*>(profile);
    if (!sequence && !drawn)
        return WrongKindOfObject;

    qvFileSpec::IllustratorOptions options;
    options.asLayers = sequence || !drawn->layerName().isEmpty();
    options.asLayerCycle = sequence;
    const char* kind = sequence ? "Layer Cycling " : options.asLayers ? "Layer " : "";
    const std::string prompt =
        "Select a new Illustrator\xAE file to Replace the " + std::string(kind) + "0bject: " + object->name();
    qvFileSpec file;
    if (!file.chooseIllustratorFile(options, true, false, nullptr, prompt.c_str()))
        return CommandCancelled;
    const auto record = [=] { recordUndoChangeOne(sequence, false); };
    const int result =
        sequence ? readLayerCycle(*sequence, file.path(), false, record) : replaceOutline(*extruded, file.path());
    if (!result) {
        updatePanel(ObjectPanel);
        selectionChanged();
    }
    return result;
}
