#include "ui/file_spec.h"

#include "platform/own.h"
#include "ui/device.h"
#include "ui/illustrator_preview.h"
#include "ui/picture.h"
#include "ui/window.h"

#include <algorithm>
#include <cstdio>

using plat::ChooserItem;
using plat::FileChooser;
using FileTypes = std::vector<std::pair<std::string, std::string>>;

// In the order of qvFileSpec::Type
static const std::pair<const char*, const char*> fileTypes[] = {
    {"Adobe Illustrator Files (*.ai)", "*.ai"},
    {"Image Files", "*.tga;*.jpg;*.jpeg;*.psd"},
    {"Image/Movie Files", "*.tga;*.jpg;*.jpeg;*.psd;*.mov"},
    {"PICT (*.pic)", "*.pic"},
    {"Targa (*.tga)", "*.tga"},
    {"JPEG (*.jpg)", "*.jpg"},
    {"Bitmap (*.bmp)", "*.bmp"},
    {"Quorvane Material Library (*.qvm)", "*.qvm"},
    {"Quorvane Object Style Library (*.qvs)", "*.qvs"},
    {"Quorvane Light Library (*.qvl)", "*.qvl"},
    {"Quorvane Lighting Styling Library (*.qvi)", "*.qvi"},
    {"Quorvane Project (*.qvp)", "*.qvp"},
    {"Quorvane Motivora Project (*.qva)", "*.qva"},
    {"Quorvane Pennato Project (*.qvf)", "*.qvf"},
    {"All Quorvane Projects", "*.qvp;*.qva"},
    {"FACT (*.fac)", "*.fac"},
    {"C4D (*.c4d)", "*.c4d"},
    {"OBJ (*.obj)", "*.obj"},
    {"DXF (*.dxf)", "*.dxf"},
    {"LWO (*.lwo)", "*.lwo"},
    {"3DS (*.3ds)", "*.3ds"},
    {"Quorvane Objects (*.qvo)", "*.qvo"},
    {"Font Files", "*.ttf;*.pfb;*.pfa"},
    {"Text Files", "*.txt"},
    {"Movie Files (*.mov)", "*.mov"},
    {"AVI Files (*.avi)", "*.avi"},
    {"PDF Files", "*.pdf"},
    {"Photoshop Files (*.psd)", "*.psd"},
    {"FBX Files", "*.fbx"},
    {"All Files", "*.*"},
};

// In the order of the list; each with its number for the object manager.
static const struct {
    const char *description, *pattern;
    int format;
} exportFormats[] = {
    {"Quorvane Objects (*.qvo)", "*.qvo", 0},      {"FBX Scenes (*.fbx)", "*.fbx", 7},
    {"Maya/Wavefront Models (*.obj)", "*.obj", 3}, {"3D Studio Models (*.3ds)", "*.3ds", 6},
    {"Lightwave Models (*.lwo)", "*.lwo", 5},      {"ElectricImage Models (*.fac)", "*.fac", 1},
    {"Cinema 4D Models (*.c4d)", "*.c4d", 2},      {"Autocad Models (*.dxf)", "*.dxf", 4},
};

static FileTypes listed(int count, const int* types)
{
    FileTypes result;
    for (int i = 0; i < count; i++)
        result.push_back(fileTypes[types[i]]);
    return result;
}

// ---- Names

qvFileSpec::qvFileSpec(const char* path) : m_path(path ? path : "")
{
    splitPath();
}

qvFileSpec qvFileSpec::ofModule()
{
    char path[MAX_PATH] = "";
    GetModuleFileName(plat::thisModule(), path, sizeof path);
    return qvFileSpec(path);
}

void qvFileSpec::splitPath()
{
    const size_t slash = m_path.find_last_of("\\/");
    if (slash == std::string::npos)
        return;
    m_folder = m_path.substr(0, slash + 1);
    m_name = m_path.substr(slash + 1);
}

void qvFileSpec::joinPath()
{
    if (!m_folder.ends_with('\\') && !m_folder.ends_with('/'))
        m_folder += '\\';
    m_path = m_folder + m_name;
}

void qvFileSpec::copyFrom(const qvFileSpec& other)
{
    endFind();
    m_path = other.m_path;
    m_name = other.m_name;
    m_folder = other.m_folder;
}

void qvFileSpec::clear()
{
    copyFrom(qvFileSpec());
}

void qvFileSpec::setName(const char* name)
{
    m_name = name;
    joinPath();
}

void qvFileSpec::appendFolder(const char* name)
{
    joinPath();
    m_folder += name;
    joinPath();
}

bool qvFileSpec::exists() const
{
    return GetFileAttributes(path()) != INVALID_FILE_ATTRIBUTES;
}

// ---- Search

bool qvFileSpec::findFirst(int type)
{
    endFind();
    joinPath();
    const char* pattern = type == IllustratorFiles ? "*.ai" : type == ImageFiles ? "*.bmp" : "*";
    const HANDLE search = FindFirstFile((m_folder + pattern).c_str(), &m_found);
    m_search = search == INVALID_HANDLE_VALUE ? nullptr : search;
    m_firstReturned = false;
    return m_search;
}

bool qvFileSpec::findNext()
{
    if (!m_search)
        return false;
    if (m_firstReturned && !FindNextFile(m_search, &m_found)) {
        endFind();
        return false;
    }
    m_firstReturned = true;
    setName(m_found.cFileName);
    return true;
}

void qvFileSpec::endFind()
{
    if (m_search)
        FindClose(m_search);
    m_search = nullptr;
}

// ---- Choosers

bool qvFileSpec::choose(FileChooser& chooser)
{
    const bool chosen = plat::chooseFile(chooser);
    clear();
    if (chosen)
        *this = qvFileSpec(chooser.path.c_str());
    return chosen;
}

bool qvFileSpec::chooseOpen(int count, const int* types, const char* prompt)
{
    if (!count)
        return true;
    FileChooser chooser;
    chooser.prompt = prompt ? prompt : "";
    chooser.types = listed(count, types);
    return choose(chooser);
}

bool qvFileSpec::chooseSave(int count, const int* types, const char* prompt, const char* initialName, int* chosenType,
                            int* index)
{
    if (!count)
        return false;
    FileChooser chooser;
    chooser.save = true;
    chooser.prompt = prompt ? prompt : "";
    chooser.path = m_folder; // else the name would be proposed for the folder of the last map or logo
    chooser.name = initialName ? initialName : "";
    chooser.types = listed(count, types);
    chooser.type = index ? *index + 1 : 1;
    const bool chosen = choose(chooser);
    const int place = chosen ? chooser.type - 1 : 0;
    if (chosenType)
        *chosenType = types[place];
    if (index)
        *index = place;
    return chosen;
}

static const char* boxValue(bool on)
{
    return on ? "on" : "";
}

bool qvFileSpec::locateFile(int count, const int* types, const char* title, bool& skipAll)
{
    FileChooser chooser;
    chooser.title = title ? title : "";
    chooser.types = listed(count, types);
    chooser.cancelLabel = "Skip";
    chooser.items = {{ChooserItem::Check, 1082, "Skip All", boxValue(skipAll)}};
    const bool chosen = choose(chooser);
    skipAll = !chooser.items[0].value.empty();
    return chosen;
}

bool qvFileSpec::chooseFolder(const char* title, bool startAtPath)
{
    std::string path = startAtPath ? m_path : "";
    const bool chosen = plat::chooseFolder(nullptr, title ? title : "", path);
    clear();
    if (chosen) {
        *this = qvFileSpec(path.c_str());
        m_folder = path;
    }
    return chosen;
}

bool qvFileSpec::chooseIllustratorFile(IllustratorOptions& options, bool fixedOptions, bool layerCycleAllowed,
                                       qvWindow* owner, const char* prompt)
{
    options = {options.asLayers, options.asLayerCycle};

    enum { Layers, LayerCycle, Colors, Dismantle, Center, Preview };
    FileChooser chooser;
    chooser.owner = owner ? owner->handle() : nullptr;
    chooser.prompt = prompt ? prompt : "Please select an Illustrator format vector file to open.";
    chooser.types = {{"Adobe Illustrator Files", "*.ai"}};
    const bool asLayers = options.asLayers && !fixedOptions, asCycle = options.asLayerCycle && !fixedOptions;
    const bool enabled = !fixedOptions;
    chooser.items = {
        {ChooserItem::Check, 1005, "Open as Layers", boxValue(asLayers), 0, enabled},
        {ChooserItem::Check, 1008, "Open as Layer Cycle Object", boxValue(asCycle), 0, enabled, layerCycleAllowed},
        {ChooserItem::Check, 1006, "Use Illustrator Colors", "", 0, enabled},
        {ChooserItem::Check, 1007, "Dismantle Incoming Groups", "", 0, enabled},
        {ChooserItem::Check, 1018, "Move Objects to Center", "on", 0, enabled},
        {ChooserItem::Picture, 1010, "", "", 1}};

    std::unique_ptr<qvPicture> picture;
    chooser.changed = [&](FileChooser& now, int what) {
        if (what == -2)
            picture = loadIllustratorThumbnail(now.selected.c_str());
        else if (what == now.items[Layers].id && now.items[Layers].value.empty())
            now.items[LayerCycle].value = "";
        else if (what == now.items[LayerCycle].id && !now.items[LayerCycle].value.empty())
            now.items[Layers].value = "on";
    };
    chooser.paint = [&](HDC context, const RECT& place) {
        constexpr int side = 128;
        qvDevice device(context);
        qvRect area = place;
        area.setWidth(side);
        area.setHeight(side);
        device.frameRect(area, qvColor());
        if (!picture)
            return;
        area.inset(1, 1);
        IntersectClipRect(context, area.left(), area.top(), area.right(), area.bottom());
        device.fillRect(area, qvColor(10));
        picture->draw(device, int(place.left) + std::max(0, (side - 2 - picture->width()) / 2),
                      int(place.top) + std::max(0, (side - 2 - picture->height()) / 2));
        SelectClipRgn(context, nullptr);
    };
    if (!choose(chooser))
        return false;
    const auto isOn = [&](int item) { return !chooser.items[size_t(item)].value.empty(); };
    if (!fixedOptions)
        options = {isOn(Layers), isOn(LayerCycle), isOn(Colors), isOn(Dismantle), isOn(Center)};
    return true;
}

static void takePercent(const ChooserItem& field, double& factor)
{
    double percent;
    if (sscanf(field.value.c_str(), "%lf", &percent) == 1)
        factor = percent * 0.01;
}

bool qvFileSpec::chooseModelFile(ImportOptions& options, bool askOptions)
{
    // The place in the list is the number of the format.
    constexpr int types[] = {ObjectFiles, FactFiles, Cinema4DFiles, ObjFiles, DxfFiles, LightwaveFiles, Studio3DFiles};
    enum { Center, Scale };
    options = {};
    FileChooser chooser;
    chooser.title = "Import file";
    chooser.types = listed(std::size(types), types);
    chooser.items = {{ChooserItem::Check, 1018, "Move Objects to Center", "on", 0, true, askOptions},
                     {ChooserItem::Field, 1017, "Scale:", "100.000", 0, true, askOptions}};
    if (!choose(chooser))
        return false;
    options.format = chooser.type - 1;
    options.moveToCenter = !chooser.items[Center].value.empty();
    takePercent(chooser.items[Scale], options.scale);
    return true;
}

bool qvFileSpec::chooseExportFile(const char* prompt, ExportOptions& options, bool bestDraftWording)
{
    enum { All = 1, Selected, Visible, QualityWord, FirstQuality, Bake = FirstQuality + 2, Scale };
    FileChooser chooser;
    chooser.save = true;
    chooser.prompt = prompt ? prompt : "";
    chooser.name = "Untitled";
    for (const auto& format : exportFormats) {
        chooser.types.emplace_back(format.description, format.pattern);
        if (format.format == options.format)
            chooser.type = int(chooser.types.size());
    }
    char scale[32];
    snprintf(scale, sizeof scale, "%.3f", options.scale * 100);
    chooser.items = {{ChooserItem::Text, 1021, "Export:", "", 1},
                     {ChooserItem::Radio, 1011, "All Objects", "", 1},
                     {ChooserItem::Radio, 1012, "Selected Objects", "", 1},
                     {ChooserItem::Radio, 1013, "Visible Objects", "", 1},
                     {ChooserItem::Text, 1022, "Quality:", "", 2},
                     {ChooserItem::Radio, 1014, bestDraftWording ? "Best" : "Final", "", 2},
                     {ChooserItem::Radio, 1015, bestDraftWording ? "Draft" : "Preview", "", 2},
                     {ChooserItem::Check, 1016, "Bake Transforms", boxValue(options.bakeTransforms), 3},
                     {ChooserItem::Field, 1017, "Scale:", scale, 3}};
    chooser.items[size_t(All + options.objects)].value = "on";
    chooser.items[size_t(FirstQuality + options.quality)].value = "on";

    chooser.changed = [](FileChooser& now, int) { // the system's own format keeps everything as it is
        for (size_t i = QualityWord; i < now.items.size(); i++)
            now.items[i].enabled = now.type != 1;
    };
    chooser.finish = [](std::string& path, int type) {
        const size_t dot = path.rfind('.'), slash = path.rfind('\\');
        if (dot != std::string::npos && (slash == std::string::npos || dot > slash))
            path.resize(dot);
        path += exportFormats[type - 1].pattern + 1;
    };
    if (!choose(chooser))
        return false;
    const auto isOn = [&](int item) { return !chooser.items[size_t(item)].value.empty(); };
    options.format = exportFormats[chooser.type - 1].format;
    options.objects = isOn(All)        ? ExportOptions::All
                      : isOn(Selected) ? ExportOptions::Selected
                                       : ExportOptions::Visible;
    options.quality = isOn(FirstQuality) ? 0 : 1;
    options.bakeTransforms = isOn(Bake);
    takePercent(chooser.items[Scale], options.scale);
    return true;
}
