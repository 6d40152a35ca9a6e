// The user's objects: the selection and what is done to it, 3D text, and everything that makes or deletes objects.
//
// object_selection.cpp has the selection and the walks through it, object_edits.cpp the edits, text_objects.cpp the
// making of text, text_refresh.cpp what keeps objects and text together. Edits of the selection record their undo step
// themselves and do nothing without a current object. Lists of members own nothing.
#pragma once

#include "core/array.h"
#include "core/registry.h"
#include "scene/globals.h"
#include "ui/file_spec.h"

#include <vector>

class DAGNode;
class FilePath;
class LetterPlaces;
class MaterialX;
class Object;
class ObjectXStyle;
class Profile;
class SceneMember;
class TextBlock;
class Transform;
class VolmoTextDialog;
class qvWindow;
struct Placement;
struct Vec3;

// What the commands answer that read files or ask the user
enum ObjectCommandResult {
    OneObjectOnly = 202,
    NoCurrentObject = 203,
    WrongKindOfObject = 204,
    LayerNotFound = 205,
    NoProfile = 206,
    NoUsablePath = 207,
    CommandCancelled = 209
};

class VolmoObjectManager
{
public:
    virtual ~VolmoObjectManager() = default;

    // ---- Selection (object_selection.cpp). "Selected objects" are those selected and the children of selected groups.
    void selectionChanged(); // after every change of the scene's selection: the panels follow
    void reset();            // there is another scene
    void clearSelection();
    Object* currentObject() const;      // the first selected one, or null
    ObjectXStyle* currentStyle() const; // its style; null when it isn't extruded
    int selectedObjectCount() const;
    void selectedObjects(Array<Object*>& out) const;      // replaces the list, like the next one
    void selectedStyles(Array<ObjectXStyle*>& out) const; // of the extruded ones, each as often as it is used
    // The members with groups replaced by their children, one level deep; the second keeps the groups, too.
    static void expandGroups(Array<SceneMember*>& out, const Array<SceneMember*>& members);
    static void expandGroupsKeeping(Array<SceneMember*>& out, const Array<SceneMember*>& members);
    // One row of the object list; false at the end. The cursor starts at 0. Name: 256 bytes.
    bool nextListedObject(int& cursor, char* name, bool* selected, bool* shown) const;
    void selectByVisibility(bool visible);
    bool selectObjectNamed(const char* name, bool toggle); // false: there is none, or its track is locked
    bool selectTextBlockObjects(const char* name, bool toggle);
    bool selectWholeTextBlocks(); // of all selected letters; whether there were more

    // ---- Groups and placement (object_edits.cpp)
    int currentGroupNumber() const;
    // The object, or all selected ones for null. Nothing without such a group.
    void putIntoGroup(int n, Object* object, bool recordUndo, bool keepPivot);
    void centerSelection(bool flat); // flat: it keeps its depth
    // Sets what differs from the transform: place of the pivot, rotation, scale. One object, or null for all selected.
    void applyTransformToSelection(const Transform& transform, Object* object);
    static Placement firstPlacement(Object& object); // where it was made, and the original of a copy
    void resetSelectionTransforms();                 // there
    void setSelectionEnabled(bool enabled);
    void finishCreation(bool frameCamera); // after objects were made, with their undo step, and selected

    // ---- Materials and styles
    const NamedRef* partMaterial(int part) const;                             // of the current object; null without one
    bool setPartMaterial(Object& object, int part, const NamedRef& material); // part 0 to 5, else false
    struct PartMaterial {
        int part;
        const NamedRef& material;
    };
    // One step for all parts. False: there is nothing to change, or the user refused one of them, and all stays.
    bool setPartMaterialsOfSelection(const std::vector<PartMaterial>& parts);
    bool setPartMaterialOfSelection(int part, const NamedRef& material)
    {
        return setPartMaterialsOfSelection({{part, material}});
    }
    void resetPartMaterials();
    void resetProfileProperties();
    // Hands an edit of the current style in the profile editor on to the other selected ones. Kind: 1 front, 2 back
    // material, 4 perimeter, 8 hole intervals of a contour.
    void applyProfileEdit(int contour, int kind, bool recordUndo, int currentInterval);
    void makeStylesUnique();
    void resetStylesToDefault();
    bool applyObjectStyle(ObjectXStyle* style, bool share); // without `share` a copy; whether any object got it
    void recordSelectionUndo();
    void recordStylesUndo();
    void recordPlacementUndo(); // before an edit of placements, which the poses of the tracks hold, too
    void showStyleInProfilePanel();
    // Of the menu of bevels: the user's own first, then the built-in ones. Null beyond them.
    Profile* bevelProfileForMenuIndex(SceneX* scene, int i);

    // ---- 3D text (text_objects.cpp, text_refresh.cpp). The objects of a text: TextBlock::collectCharObjects.
    void editText(TextBlock* block); // the dialog; null: new text
    // Whether no letter was moved, turned or scaled alone: an edit gives all of them the place of the first one.
    bool lettersShareTheirPlace(const TextBlock& block) const;
    // What the dialog does after OK: the block takes the edited text, laid out, and gets its objects, with undo.
    // `before` is a copy of the block as it was, null for new text. 0, or -1: nothing to show was left, and the block
    // is gone.
    int commitText(TextBlock& block, const TextBlock& edited, const TextBlock* before, bool centre,
                   bool createWhitespaces);
    // Makes, reuses and deletes the objects of a block until they fit its characters, whose origIndex says where each
    // came from: its place in oldBlock (a copy as it was, or null), below -1 a place whose look it takes (see
    // text_objects.cpp), or -1. Text and fonts are ready. They join the track of that row, or for -1 that of the old
    // objects, or a new one. The answer is that of commitText.
    int buildTextObjects(TextBlock& block, const TextBlock* oldBlock, int trackRow = -1);
    // Lays the texts of the current scene out again and gives their objects new outlines.
    void refreshAllTextBlocks();
    void refreshTextBlock(TextBlock& block, LetterPlaces& before); // the text has changed since

    // ---- Deleting
    // With undo. Interactive: the user may refuse. The step also takes in what the caller is about to change then.
    void deleteSelection(bool interactive, const Array<SceneMember*>& alsoChanging = Array<SceneMember*>());
    // Without undo. Letters leave their texts, and emptied texts the scene.
    void deleteSelectedObjects(SceneX& scene);

    // ---- Other objects, models and files. Null: the current scene.
    int createPrimitive(SceneX* scene, bool interactive);
    int createFlag(SceneX* scene, bool interactive);
    int openIllustratorFile(bool recordUndo, int layers, bool centreOutlines, qvWindow* owner);
    int replaceIllustratorFile();
    int importModelFile(SceneX* scene, FilePath* path, int* format);
    int replaceModelFile();
    int exportObjects();
    int reloadSourceFiles();
    // The same without a dialog: vector_objects.cpp, model_files.cpp. 0, or -1 when there was nothing to be had; the
    // user is told why.
    int importIllustrator(const char* path, const qvFileSpec::IllustratorOptions& options, bool centreOutlines,
                          bool recordUndo = true);
    int importModel(const char* path, int format, bool centre, double scale); // an ObjectFileFormat
    // The path's extension tells the format. NoCurrentObject: the options leave none.
    int exportObjectsTo(const char* path, const qvFileSpec::ExportOptions& options);
    // Copies, with their whole texts, and selects the copies. Null: moved by the offset of the preferences.
    void duplicateSelection(const Vec3* offset);
    // In place, without undo and tracks. Copy i is that of object i; further letters of their texts follow.
    void duplicateTrackObjects(const Array<SceneMember*>& objects, Array<SceneMember*>& copies);

    VolmoTextDialog* textDialog = nullptr; // while it is open
};
