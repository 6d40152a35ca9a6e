#include "panels/object_panel.h"

#include "anim/flag_cluster.h"
#include "core/folders.h"
#include "core/support_files.h"
#include "document/app.h"
#include "document/member_names.h"
#include "document/menu_commands.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/prefs.h"
#include "document/ui_strings.h"
#include "document/undo.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "modeling/profile_sequence.h"
#include "panels/bevel_menus.h"
#include "panels/object_settings.h"
#include "platform/own.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"

#include <cstring>

using namespace kit;

enum Id {
    List = ObjectsList,
    Create = ObjectsCreate, // a command of the menu bar, like all buttons here
    Invisible = 5,
    ClearObjects = ObjectsClear,
    ClearScene = ObjectsClearScene,
    Reset = ObjectsReset,
    Delete = ObjectsDelete,
    MoveToCenter = 10,
    Duplicate = ObjectsDuplicate,
    Name = 12,
    Reload = 13,
    Replace = 14,
    EditText = 15,
    KindCaption = 100, // these tell nothing
    FileLabel,
    FileName,
    LineAbove,
    LineBelow
};

static constexpr int panelWidth = 325, paneX = 4, paneY = 149;
static constexpr int Left = 18, Middle = 118, Right = 218; // columns of buttons

static constexpr ControlRow wideButton(int id, int x, int y, const char* text)
{
    return button(id, x, y, text).sized(95, 17);
}

static const qvColor captionGround(15), lineColor(7);

static const ControlRow rows[] = {
    menu(List, Left, 5).sized(195, 17),
    check(Invisible, Right, 5, "Make Invisible").sized(95, 17),
    wideButton(ClearObjects, Left, 27, "Clear Objects"),
    wideButton(ClearScene, Left, 49, "Clear Scene"),
    wideButton(Reset, Middle, 27, "Reset"),
    wideButton(MoveToCenter, Middle, 49, "Move To Center"),
    wideButton(Delete, Right, 27, "Delete"),
    wideButton(Duplicate, Right, 49, "Duplicate"),
    line(0, 80, panelWidth, 1).on(lineColor).named(LineAbove),
    caption(0, 81, "").sized(panelWidth, 20).on(captionGround).with(ControlRow::Centered).named(KindCaption),
    line(0, 101, panelWidth, 1).on(lineColor).named(LineBelow),
    field(Name, 18, 107, 180).sized(180, 18),
    button(Reload, 203, 107, "Reload").sized(52, 18),
    button(Replace, 261, 107, "Replace").sized(52, 18),
    button(EditText, 203, 107, "Edit Text").sized(110, 18),
    caption(18, 129, "Filename:").named(FileLabel),
    caption(68, 129, "").sized(245, 15).named(FileName),
    line(4, 144, 317, 1).on(lineColor),
};

static constexpr int tweakWarning = 512; // in the string table

static VolmoObjectManager& manager()
{
    return *getApp()->objectManager;
}

VolmoObjectPanel::VolmoObjectPanel(const qvRect& frame, qvWindow* parent)
    : TablePanel(frame, parent, "Objects", rows), m_list(*controls.find<qvMenu>(List))
{
    setContentWidth(panelWidth);
    for (const ObjectKind kind : everyObjectKind)
        m_groups[size_t(kind)] = std::make_unique<PaneGroup>(kind, this, paneX, paneY);
    fillBevelMenus();
    showObject(nullptr);
}

// ---- Showing

void VolmoObjectPanel::refresh(int)
{
    fillBevelMenus();
    update(0);
}

void VolmoObjectPanel::update(int)
{
    m_list.fill();
    showObject(currentScene() ? manager().currentObject() : nullptr);
}

void VolmoObjectPanel::onSize()
{
    for (const int id : {int(LineAbove), int(KindCaption), int(LineBelow)})
        if (qvControl* control = controls.find(id)) { // it may be told while it is made
            qvRect frame = control->frameRect();
            frame.setWidth(clientRect().width());
            control->setFrame(frame);
        }
}

static std::optional<ObjectKind> kindOf(Object& object)
{
    if (const auto* extruded = dynamic_cast<ObjectX*>(&object)) {
        const Profile* profile = extruded->profile();
        return dynamic_cast<const ProfileM*>(profile)   ? ObjectKind::LayerCycle
               : dynamic_cast<const ProfileT*>(profile) ? ObjectKind::Text
                                                        : ObjectKind::Vector;
    }
    if (const auto* solid = dynamic_cast<ObjectP*>(&object))
        return solid->primitiveType() ? ObjectKind::Primitive : ObjectKind::Model;
    if (dynamic_cast<FlagCluster*>(&object))
        return ObjectKind::Flag;
    return {};
}

// What the object was read from, as its kind shows it
static std::string fileNameOf(Object& object)
{
    if (const auto* model = dynamic_cast<ObjectP*>(&object))
        return model->modelPath.text();
    const auto* extruded = dynamic_cast<ObjectX*>(&object);
    Profile* profile = extruded ? extruded->profile() : nullptr;
    if (auto* cycle = dynamic_cast<ProfileM*>(profile))
        profile = cycle->currentSubProfile();
    char name[256] = "";
    if (const auto* drawn = dynamic_cast<ProfileI*>(profile))
        drawn->fileName().getFileName(name, sizeof name - 1);
    return name;
}

void VolmoObjectPanel::showObject(Object* object)
{
    static constexpr int kindTexts[] = {37, 36, 39, 35, 38, 34}; // by ObjectKind
    const auto* const extruded = dynamic_cast<ObjectX*>(object);
    if (extruded && !extruded->profile())
        return;
    const std::optional<ObjectKind> kind = object ? kindOf(*object) : std::nullopt;
    if (object && !kind) {
        if (m_unknown != object->name())
            attentionBox("Unknown object type.", this);
        m_unknown = object->name();
        return;
    }
    for (const int id : {int(Invisible), int(Reset), int(Delete), int(MoveToCenter), int(Duplicate), int(Name)})
        controls.enable(id, object);
    const bool hasFile = kind == ObjectKind::Model || kind == ObjectKind::Vector || kind == ObjectKind::LayerCycle;
    for (const int id : {int(Reload), int(Replace), int(FileLabel), int(FileName)})
        controls.setVisible(id, hasFile);
    controls.setVisible(EditText, kind == ObjectKind::Text);
    controls.show(Invisible, object && !object->isEnabled());
    controls.showText(Name, object ? object->name() : "");
    controls.showText(KindCaption, kind ? uiString(kindTexts[int(*kind)]) : "");
    controls.showText(FileName, hasFile ? plat::shownText(fileNameOf(*object)).c_str() : "");
    if (kind)
        showObjectSettings(group(*kind).controls, *object);
    showGroup(kind);
}

void VolmoObjectPanel::showGroup(std::optional<ObjectKind> kind)
{
    if (kind == m_shown)
        return;
    if (m_shown)
        group(*m_shown).hide();
    m_shown = kind;
    if (m_shown)
        group(*m_shown).show();
    stackPanes();
}

void VolmoObjectPanel::stackPanes()
{
    setContentHeight(m_shown ? group(*m_shown).stack() : paneY, true);
}

void VolmoObjectPanel::onTimeChanged()
{
    Object* const object = m_shown ? manager().currentObject() : nullptr;
    if (object)
        showPlacement(group(*m_shown).controls, *object);
}

void VolmoObjectPanel::fillBevelMenus()
{
    for (const auto& group : m_groups)
        for (const int id : {int(OutsideBevel), int(HoleBevel)})
            if (auto* menu = group->controls.find<qvMenu>(id))
                ::fillBevelMenu(*menu);
}

void VolmoObjectPanel::reloadCustomEdges()
{
    getApp()->prefs->rebuildUserEdgeStyles();
    if (currentScene())
        updateCustomBevels(*currentScene());
    fillBevelMenus();
    if (getApp()->prefs->userEdgeStyles->profileCount())
        return;
    FilePath folder;
    userDocumentsPath(folder, productFolder, customEdgesFolder);
    attentionBox((std::string("There are no bevels in:\r") + folder.text()).c_str(), topLevel());
}

// ---- Commands

void VolmoObjectPanel::onControl(const qvEvent& event)
{
    const WindowWatch watch(*this); // another scene may bring other panels
    switch (event.controlId) {
    case PaneToggled:
        return stackPanes();
    case List:
        m_list.choose(int(event.value), event.shift);
        break;
    case Create:
        create(int(event.value));
        break;
    case Invisible:
        manager().setSelectionEnabled(!controls.value(Invisible));
        break;
    case ClearObjects:
        if (alertBox(this, "Are you sure you want to delete all objects in the scene?", "Yes", "No") == 1)
            getApp()->sceneManager->clearObjects();
        break;
    case ClearScene:
        if (alertBox(this, "Are you sure you want to delete everything in the scene?", "Yes", "No") == 1)
            getApp()->onCommand(NewSceneCommand);
        break;
    case Reset:
    case MoveToCenter:
        place(event.controlId == Reset);
        break;
    case Delete:
        manager().deleteSelection(true);
        break;
    case Duplicate:
        manager().duplicateSelection(nullptr);
        break;
    case Name:
        if (!controls.isEntered(event))
            return;
        renameObject();
        break;
    case Reload:
        reloadObjects();
        break;
    case Replace:
        replaceObject();
        break;
    case EditText:
        if (const ProfileT* letter = characterProfile(manager().currentObject()); letter && letter->textBlock())
            manager().editText(letter->textBlock());
        break;
    case OutsideBevel:
    case HoleBevel:
        if (event.value == ReloadCustomEdges) {
            reloadCustomEdges();
            break;
        }
        [[fallthrough]];
    default:
        if (m_shown)
            afterEdit(applyObjectCommand(group(*m_shown).controls, event));
        return;
    }
    if (watch)
        afterCommand();
}

void VolmoObjectPanel::create(int what)
{
    switch (what) {
    case CreateFromIllustrator:
    case CreateLayerCycle:
        manager().openIllustratorFile(true, what == CreateLayerCycle, false, this);
        break;
    case CreateText:
        manager().editText(nullptr);
        break;
    case CreatePrimitive:
        manager().createPrimitive(nullptr, true);
        break;
    case CreateFromModel:
        manager().importModelFile(nullptr, nullptr, nullptr);
        break;
    case ExportSelected:
        manager().exportObjects();
        break;
    case CreateFlag:
        manager().createFlag(nullptr, true);
        break;
    }
}

// Once in each run the user learns, in place of the edit, that poses serve him better.
static bool warnOfTweaks()
{
    static bool isWarned = false;
    if (isWarned || !panelOpen(TimelinePanel) || !getApp()->prefs->doIAlertAboutTweaks)
        return false;
    isWarned = true;
    attentionBox(uiString(tweakWarning));
    return true;
}

void VolmoObjectPanel::place(bool reset)
{
    if (!manager().selectedObjectCount() || warnOfTweaks())
        return;
    if (reset)
        manager().resetSelectionTransforms();
    else
        manager().centerSelection(false);
    getApp()->trackManager->checkEditAtPose(false, true, false, nullptr, nullptr, true);
    forgetStepWithoutMove(*currentScene());
}

void VolmoObjectPanel::renameObject()
{
    Object* const object = manager().currentObject();
    std::string name = controls.text(Name);
    SceneMember::sanitizeName(name.data());
    if (!object || name == object->name())
        return;
    if (sceneHasName(currentScene(), name.c_str()))
        return attentionBox("That name already exists. Please choose another.", this);
    recordUndoRename(currentScene(), object->name(), name.c_str());
    object->rename(name.c_str());
}

void VolmoObjectPanel::reloadObjects()
{
    const bool isModel = dynamic_cast<ObjectP*>(manager().currentObject());
    const int result = manager().reloadSourceFiles();
    if (result && result != CommandCancelled && result != LayerNotFound) // which the user knows
        attentionBox(isModel ? "Unable to reload the selected object(s)."
                             : "You can only \"Reload\" object(s) that have been created with the \"Open as Layers\" "
                               "option turned on.",
                     this);
}

void VolmoObjectPanel::replaceObject()
{
    Object* const object = manager().currentObject();
    const int result = dynamic_cast<ObjectX*>(object)   ? manager().replaceIllustratorFile()
                       : dynamic_cast<ObjectP*>(object) ? manager().replaceModelFile()
                                                        : int(WrongKindOfObject);
    if (result == OneObjectOnly)
        attentionBox("You can only replace a single object at a time.", this);
    else if (result == NoCurrentObject)
        attentionBox("Select an object to be replaced.", this);
    else if (result == WrongKindOfObject)
        attentionBox("Selected type of object cannot be replaced.", this);
}

// ---- The other panels

void VolmoObjectPanel::afterCommand()
{
    manager().selectionChanged(); // this panel, too
    updatePanel(PreviewPanel, 1);
    updatePanel(AnimationControlPanel);
}

void VolmoObjectPanel::afterEdit(Edit edit)
{
    if (edit == Edit::None)
        return;
    updatePanel(PreviewPanel, 1);
    if (edit == Edit::Live)
        return;
    refreshSwatchesOfSelection();
    manager().showStyleInProfilePanel(); // it may have another bevel
    for (const PanelId panel : {PalettePanel, ProfilePanel, AnimationControlPanel})
        updatePanel(panel);
    update(0);
}
