#include "panels/material_panel.h"

#include "document/app.h"
#include "document/member_names.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/ui_strings.h"
#include "document/undo.h"
#include "panels/material_dialogs.h"
#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "swatches/material_manager.h"
#include "swatches/material_style.h"
#include "swatches/object_style_manager.h"
#include "swatches/style_kinds.h"
#include "timeline/track_manager.h"
#include "ui/alerts.h"
#include "ui/check_box.h"
#include "ui/color_swatch.h"

using namespace kit;

enum Id {
    Name = 1,
    Commands = 2,
    Swatch = 3,
    Color = 5,
    Dropper = 6,
    Sharpness = 11,
    Brightness = 12,
    Bumpiness = 13,
    Transparency = 14,
    Reflectivity = 15,
    LineOptions = 39
};

enum MenuItem { NewMaterial = 1, DuplicateMaterial = 2, SaveToBin = 3, ClearMap = 4 };

// ---- What can be set

static constexpr struct {
    int id, style; // of MaterialX
    const char* text;
} shadings[] = {
    {32, MaterialX::STANDARD, "Standard Color"},       {33, MaterialX::ABSOLUTE, "Absolute Color"},
    {34, MaterialX::CARTOON, "Cartoon Color"},         {35, MaterialX::WIREFRAME, "Wireframe"},
    {36, MaterialX::HIDDENLINE, "Hidden Line"},        {37, MaterialX::MATTE, "Matte Color"},
    {38, MaterialX::SHADOW_CATCHER, "Shadow Catcher"},
};

// One line of wells: the picture, whether it is used, and how a movie runs
static constexpr struct MapRow {
    MaterialX::Map map;
    int well, used, options, y;
} mapRows[] = {
    {MaterialX::ColorMap, 7, 9, 10, 32},         {MaterialX::SpecularMap, 16, 18, 19, 86},
    {MaterialX::BumpMap, 20, 22, 23, 137},       {MaterialX::TransparencyMap, 24, 26, 27, 181},
    {MaterialX::ReflectionMap, 28, 30, 31, 225},
};

static const Setting<VolmoMaterialStyle> settings[] = {
    {Sharpness, [](VolmoMaterialStyle& m) { return m.highlightSharpness(); },
     [](VolmoMaterialStyle& m, double value) { m.setHighlightSharpness(value, false); }},
    {Brightness, [](VolmoMaterialStyle& m) { return m.highlightBrightness() * 100; },
     [](VolmoMaterialStyle& m, double percent) { m.setHighlightBrightness(percent / 100, false); }},
    {Bumpiness, [](VolmoMaterialStyle& m) { return m.bumpiness(); },
     [](VolmoMaterialStyle& m, double percent) { m.setBumpiness(percent, false); }},
    {Transparency, [](VolmoMaterialStyle& m) { return m.transparency(); },
     [](VolmoMaterialStyle& m, double percent) { m.setTransparency(percent, false); }},
    {Reflectivity, [](VolmoMaterialStyle& m) { return m.reflectivity(); },
     [](VolmoMaterialStyle& m, double percent) { m.setReflectivity(percent, false); }},
};

// ---- Controls

static const qvColor darkLine(25700, 25700, 25700), lightLine(41120, 41120, 41120);

static constexpr ControlRow valueSlider(int id, int y, const char* text, double low, double high, double start)
{
    return slider(id, 0, y, text, low, high, start).sized(133, 24).without(ControlRow::WithField);
}

static std::vector<ControlRow> makeRows()
{
    std::vector<ControlRow> rows = {
        field(Name, 5, 5).sized(176, 18),
        menu(Commands, 186, 5).sized(134, 17),
        caption(10, 39, "Color").sized(30, 17),
        colorWell(Color, 42, 36),
        dropper(Dropper, 72, 36),
        valueSlider(Sharpness, 74, "Highlight Sharpness", 2, 200, 20).with(ControlRow::Logarithmic),
        valueSlider(Brightness, 102, "Highlight Brightness", 0, 100, 50),
        valueSlider(Bumpiness, 140, "Bumpiness", -100, 100, 0),
        valueSlider(Transparency, 184, "Transparency", 0, 100, 0),
        valueSlider(Reflectivity, 228, "Reflectivity", 0, 100, 0),
        line(218, 32, 1, 233).on(darkLine),
        button(LineOptions, 236, 215, "Options...").sized(60, 17),
    };
    for (const MapRow& row : mapRows) {
        rows.push_back(check(row.used, 175, row.y - 1, "").sized(16, 14));
        rows.push_back(pictureButton(row.options, 192, row.y, 1152, 1153).sized(17, 13));
    }
    for (const int y : {70, 130, 174, 218, 262}) {
        rows.push_back(line(4, y, 209, 1).on(darkLine));
        rows.push_back(line(5, y + 1, 209, 1).on(lightLine));
    }
    int y = 98;
    for (const auto& shading : shadings) {
        rows.push_back(radio(shading.id, 225, y, shading.text, shading.style == MaterialX::STANDARD).sized(100, 15));
        y += 16;
    }
    return rows;
}

static StyleList& bin()
{
    return getApp()->materialManager->styles;
}

static MaterialX& defaultMaterial()
{
    return *currentScene()->findMaterial("defaultMtl");
}

static bool isUntouched(VolmoMaterialStyle& style)
{
    return style.binRow() < 0 && style.material() && style.material()->sameSettings(defaultMaterial());
}

VolmoMaterialPanel::VolmoMaterialPanel(const qvRect& frame, qvWindow* parent)
    : TablePanel(frame, parent, "Material Editor", makeRows()),
      m_swatch({236, 32, 296, 92}, this, Swatch, MaterialDrag, true, true, true, true)
{
    static constexpr int commandsText = 214; // and behind it those of the commands
    auto& menu = *controls.find<qvMenu>(Commands);
    menu.setFixedCaption(uiString(commandsText), false);
    menu.setFiller([this](qvMenu& menu) {
        for (const int command : {NewMaterial, DuplicateMaterial, SaveToBin, ClearMap})
            menu.addItem(uiString(commandsText + command), command);
        menu.setItemEnabledById(ClearMap, std::ranges::any_of(m_wells, &qvPictureChooser::isHighlighted));
    });
    for (const MapRow& row : mapRows) {
        m_wells.push_back(std::make_unique<qvPictureChooser>(qvRect(134, row.y, 171, row.y + 32), this, row.well, false,
                                                             "Texture Map Selected: "));
        controls.find<qvPictureButton>(row.options)->setDisabledPicture(1154);
    }
    newMaterial();
}

VolmoMaterialPanel::~VolmoMaterialPanel()
{
    if (VolmoMaterialStyle* edited = style(); edited && currentScene() && isUntouched(*edited))
        bin().remove(edited); // and no trace of it is left in the scene
}

// ---- Which material

VolmoMaterialStyle* VolmoMaterialPanel::style() const
{
    return static_cast<VolmoMaterialStyle*>(m_swatch.style());
}

void VolmoMaterialPanel::setMaterialStyle(VolmoMaterialStyle* style)
{
    SceneX* const scene = currentScene();
    if (!scene)
        return clearEditedStyle();
    if (style && style->material())
        style->material()->keep = 1;
    if (!style || style != this->style())
        leaveMaterial(false);
    getApp()->sceneManager->updateScene(); // purges the one that was left
    if (!style) {
        auto* material = new MaterialX(scene, freeName(*scene, "New Material.").c_str(), defaultMaterial());
        style = static_cast<VolmoMaterialStyle*>(getApp()->materialManager->addStyleFor(*material));
        material->keep = 1;
    }
    m_swatch.setStyle(style, true);
    getApp()->materialManager->deselectHidden();
    highlight(nullptr);
    showMaterial();
}

void VolmoMaterialPanel::newMaterial()
{
    setMaterialStyle(nullptr);
}

bool VolmoMaterialPanel::release()
{
    const bool mayGo = leaveMaterial(true);
    setMaterialStyle(style()); // a new one for what is gone
    return mayGo;
}

// What is in the bin, or worn by an object, stays.
bool VolmoMaterialPanel::leaveMaterial(bool offersCancel)
{
    using Manager = VolmoMaterialManager;
    VolmoMaterialStyle* const left = style();
    if (!left || left->binRow() >= 0)
        return true;
    if (MaterialX* material = left->material()) {
        const Manager::Fate fate =
            isUntouched(*left) ? Manager::Gone : getApp()->materialManager->keepEditorMaterial(left, offersCancel);
        if (fate != Manager::Gone)
            return fate == Manager::Kept;
        material->keep = 0;
        if (currentScene()->isMemberUsed(material))
            return true;
    }
    bin().remove(left);
    return true;
}

void VolmoMaterialPanel::clearEditedStyle()
{
    m_swatch.setStyle(nullptr, true);
    showMaterial();
}

void selectMaterial(VolmoStyle* style, bool extend)
{
    bin().select(style, extend);
    updatePanel(MaterialPanel, 1);
    updatePanel(PalettePanel, 1);
    redrawSwatches(MaterialStylePanel);
}

// ---- Showing it

void VolmoMaterialPanel::refresh(int)
{
    newMaterial();
}

void VolmoMaterialPanel::update(int kind)
{
    if (kind == 0)
        showMaterial();
    m_swatch.refresh();
}

void VolmoMaterialPanel::showStyleName()
{
    controls.showText(Name, style() ? style()->name() : "");
}

void VolmoMaterialPanel::showMaterial()
{
    showStyleName();
    if (!style())
        return;
    VolmoMaterialStyle& edited = *style();
    const int shading = edited.shadingStyle();
    for (const auto& row : shadings)
        controls.show(row.id, row.style == shading);
    controls.fill(edited, settings);
    controls.find<qvColorControl>(Color)->setColor(edited.diffuseColor());

    const bool hasColor = shading != MaterialX::MATTE && shading != MaterialX::SHADOW_CATCHER;
    const bool hasLight = hasColor && shading != MaterialX::ABSOLUTE;
    for (const int id : {int(Color), int(Dropper), int(Transparency)})
        controls.enable(id, hasColor);
    for (const int id : {int(Sharpness), int(Brightness), int(Bumpiness), int(Reflectivity)})
        controls.enable(id, hasLight);
    controls.enable(LineOptions, shading == MaterialX::WIREFRAME || shading == MaterialX::HIDDENLINE);
    for (size_t i = 0; i < m_wells.size(); i++) {
        const MapRow& row = mapRows[i];
        const char* path = edited.mapPath(row.map);
        const bool isOn = row.map == MaterialX::ColorMap || row.map == MaterialX::TransparencyMap ? hasColor : hasLight;
        isOn ? m_wells[i]->enable() : m_wells[i]->disable();
        m_wells[i]->setImage(path, edited.mapPicture(row.map));
        controls.enable(row.used, isOn && edited.map(row.map));
        controls.show(row.used, path && path[0] != '|' && edited.isMapEnabled(row.map)); // not for pictures of the host
        controls.enable(row.options, path && FilePath(path).isMovFile());
    }
}

void VolmoMaterialPanel::highlight(const qvPictureChooser* well)
{
    for (const auto& other : m_wells)
        other->setHighlighted(other.get() == well);
}

// ---- Commands

bool VolmoMaterialPanel::onMouseDown(qvEvent&)
{
    highlight(nullptr);
    selectMaterial(nullptr, false);
    return false;
}

void VolmoMaterialPanel::onControl(const qvEvent& event)
{
    if (!currentScene() || event.value == qvControl::HoverChanged)
        return;
    if (event.controlId == Swatch)
        return selectMaterial(style(), event.shift);
    if (event.controlId == Name)
        return style() && controls.isEntered(event) ? renameMaterial() : void();
    if (!style() || !style()->material())
        newMaterial();

    if (event.controlId == qvPictureChooser::ImageChosen)
        return takeImage(int(event.value));
    for (size_t i = 0; i < m_wells.size(); i++) {
        const MapRow& row = mapRows[i];
        if (event.controlId == row.well)
            return highlight(m_wells[i].get());
        if (event.controlId == row.used)
            return useImage(row.map, controls.value(row.used));
        if (event.controlId == row.options)
            return editMovie(row.map);
    }
    for (const auto& shading : shadings)
        if (event.controlId == shading.id)
            return setShadingStyle(shading.style);
    switch (event.controlId) {
    case Commands:
        return runCommand(int(event.value));
    case Color:
    case Dropper:
        return editColor();
    case LineOptions:
        if (VolmoMaterialOptionsDialog(*style()->material()).run())
            afterEdit(Edit::Done);
        return;
    }
    const auto record = [this] { recordUndoChangeOne(style()->material(), true); };
    const Edit edit = controls.apply(event, settings, std::vector{style()}, record);
    afterEdit(edit);
    if (edit == Edit::Done)
        tellIfImageIsMissing(event.controlId);
}

// Some settings do nothing alone.
void VolmoMaterialPanel::tellIfImageIsMissing(int id)
{
    const bool isBump = id == Bumpiness;
    if ((!isBump && id != Reflectivity) || !controls.value(id) ||
        style()->map(isBump ? MaterialX::BumpMap : MaterialX::ReflectionMap))
        return;
    attentionBox(isBump ? "Notice: You will need to select a Bump Map before this feature will work."
                        : "Notice: You will need to select a Reflection Map before this feature will work.");
}

void VolmoMaterialPanel::runCommand(int command)
{
    VolmoSceneManager& scenes = *getApp()->sceneManager;
    switch (command) {
    case NewMaterial:
        return newMaterial();
    case DuplicateMaterial:
        return setMaterialStyle(static_cast<VolmoMaterialStyle*>(bin().addCopy(style(), false)));
    case SaveToBin:
        if (style()->binRow() >= 0)
            return;
        m_swatch.setStyle(bin().place(style(), StyleList::NextFreeCell, StyleList::NextFreeCell), true);
        showSwatch(*style());
        scenes.saveSwatchBin(MaterialSwatch, style(), false);
        return;
    case ClearMap:
        return clearImage();
    }
}

void VolmoMaterialPanel::renameMaterial()
{
    const std::string typed = controls.text(Name);
    const bool isRenamed = renamePreset(*style(), MaterialSwatch, typed);
    const bool isRefused = !isRenamed && !typed.empty() && typed != style()->name();
    showStyleName();
    if (isRefused)
        controls.find(Name)->beginEditing();
}

void VolmoMaterialPanel::editColor()
{
    const qvColor chosen = controls.find<qvColorControl>(Color)->color();
    if (chosen == style()->diffuseColor())
        return; // the chooser was cancelled
    style()->setDiffuseColor(chosen);
    afterEdit(Edit::Done);
}

void VolmoMaterialPanel::setShadingStyle(int shading)
{
    if (shading == style()->shadingStyle())
        return;
    style()->setShadingStyle(shading);
    showMaterial();
    afterEdit(Edit::Done);
}

// ---- Images

// The file was read again, and other swatches may show it, too.
static void redrawSwatchesWith(const ImageFile& file)
{
    for (const SwatchKind kind : {MaterialSwatch, ObjectStyleSwatch}) {
        const StyleList& swatches = binOf(kind);
        for (int i = 0; i < swatches.count(); i++) {
            file.scene()->clearMarks();
            if (auto* member = memberAs<SceneMember>(swatches.at(i)->memberRef()))
                member->mark();
            if (file.marked)
                swatches.at(i)->setThumbnailDirty(true);
        }
        redrawSwatches(styleKind(kind).panel);
    }
}

void VolmoMaterialPanel::takeImage(int wellId)
{
    for (size_t i = 0; i < m_wells.size(); i++) {
        qvPictureChooser& well = *m_wells[i];
        if (well.childId() != wellId)
            continue;
        if (!well.picture() || !well.picture()->width()) {
            attentionBox((std::string("Unable to open:\r") + well.imagePath()).c_str());
            return showMaterial();
        }
        style()->setMap(mapRows[i].map, well.imagePath(), well.picture());
        redrawSwatchesWith(*style()->map(mapRows[i].map)->getImageFile());
        showMaterial();
        highlight(&well);
        afterEdit(Edit::Done);
        topLevel()->focus();
    }
}

void VolmoMaterialPanel::useImage(MaterialX::Map map, bool on)
{
    style()->enableMap(map, on);
    afterEdit(Edit::Done);
}

void VolmoMaterialPanel::clearImage()
{
    for (size_t i = 0; i < m_wells.size(); i++) {
        if (!m_wells[i]->isHighlighted())
            continue;
        style()->setMap(mapRows[i].map, nullptr, nullptr);
        highlight(nullptr);
        showMaterial();
        return afterEdit(Edit::Done);
    }
}

void VolmoMaterialPanel::editMovie(MaterialX::Map map)
{
    ImageMap* const movie = style()->map(map);
    if (!movie || !VolmoTextureOptionsDialog(*movie).run())
        return;
    showTimelineFrame(int(getApp()->trackManager->currentFrame()));
    afterEdit(Edit::Done);
}

// ---- What shows the material

void VolmoMaterialPanel::reloadMaterial()
{
    showMaterial();
    if (style())
        afterEdit(Edit::Done);
}

void VolmoMaterialPanel::afterEdit(Edit edit)
{
    if (edit == Edit::None)
        return;
    style()->setThumbnailDirty(true);
    m_swatch.refresh();
    updatePanel(PreviewPanel, 1);
    if (edit == Edit::Live)
        return;
    updatePanel(PalettePanel, 1);
    redrawSwatches(MaterialStylePanel);
    getApp()->objectStyleManager->refreshSwatchesUsing(style()->memberRef());
    getApp()->sceneManager->saveEditedSwatch(MaterialSwatch, *style());
}
