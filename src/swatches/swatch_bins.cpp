// The user's swatches on disk: a folder for each kind, with a file for each swatch and an index that keeps their order.
//
// A swatch's file is named after its member. So what a scene brings along under the name of a swatch makes room for it
// when the bin is loaded: else the next save would write the scene's version over the user's file. For the same reason
// a new swatch takes a free name when there is a file that this run doesn't know: a second window has saved it.
#include "core/feedback.h"
#include "core/file_stream.h"
#include "core/folders.h"
#include "core/replacing_file.h"
#include "core/temporarily.h"
#include "document/app.h"
#include "document/default_scene.h"
#include "document/frame_manager.h"
#include "document/member_names.h"
#include "document/panel_calls.h"
#include "document/scene_merge.h"
#include "modeling/extrusion_style.h"
#include "scene/image_file.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "swatches/lighting_style.h"
#include "swatches/member_scene.h"
#include "swatches/object_style_manager.h"
#include "swatches/style_kinds.h"
#include "ui/alerts.h"
#include "ui/loops.h"
#include "ui/picture.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <map>
#include <set>
#include <vector>

static constexpr int longestFileName = 100;

static std::string lower(std::string text)
{
    std::transform(text.begin(), text.end(), text.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    return text;
}

// ---- Files

static void binFolder(SwatchKind kind, FilePath& out)
{
    userDocumentsPath(out, productFolder, nullptr, true);
    for (const char* folder : {"Quorvane Swatches", styleKind(kind).folder}) {
        out.createSubfolder(folder);
        out.append(folder);
    }
}

static FilePath indexPath(SwatchKind kind)
{
    FilePath path;
    binFolder(kind, path);
    path.append(("_" + std::string(styleKind(kind).folder) + ".idx").c_str());
    return path;
}

static std::vector<std::string> filesOf(SwatchKind kind)
{
    FilePath folder;
    binFolder(kind, folder);
    Array<String> names;
    listFolder(folder, names);
    std::vector<std::string> files;
    for (const String& name : names)
        files.push_back(name.cStr());
    return files;
}

void VolmoSceneManager::swatchPath(SwatchKind kind, const char* name, FilePath& out)
{
    out = FilePath();
    char fileName[264];
    std::snprintf(fileName, 256, "%s", name);
    if (kind == NoSwatch || !plainFileName(fileName))
        return;
    std::strcat(fileName, styleKind(kind).extension);
    binFolder(kind, out);
    out.append(fileName);
}

bool VolmoSceneManager::swatchFileExists(SwatchKind kind, const char* name)
{
    FilePath path;
    swatchPath(kind, name, path);
    return !path.isEmpty() && path.exists();
}

int VolmoSceneManager::renameSwatchFile(SwatchKind kind, const char* oldName, const char* newName)
{
    FilePath from, to;
    swatchPath(kind, oldName, from);
    swatchPath(kind, newName, to);
    m_ownSwatches[kind].erase(lower(oldName)); // a second window may use it now
    m_ownSwatches[kind].insert(lower(newName));
    return renameFile(from, to) ? 0 : -1;
}

// Files are found whatever their case, but another preset's file must stay.
static void deleteFileNamed(SwatchKind kind, const std::string& name)
{
    const std::vector<std::string> files = filesOf(kind);
    FilePath path;
    VolmoSceneManager::swatchPath(kind, name.c_str(), path);
    if (std::find(files.begin(), files.end(), name + styleKind(kind).extension) != files.end())
        DeleteFile(path);
}

int VolmoSceneManager::deleteSwatchFile(VolmoStyle& style)
{
    const SwatchKind kind = styleKindOf(style.className())->kind;
    deleteFileNamed(kind, style.name());
    m_ownSwatches[kind].erase(lower(style.name()));
    return 0;
}

// ---- Saving

static bool isPlaced(const VolmoStyle& preset)
{
    return preset.binRow() >= 0 && preset.hasContent();
}

static int placedCount(const StyleList& bin)
{
    int count = 0;
    for (int i = 0; i < bin.count(); i++)
        count += isPlaced(*bin.at(i));
    return count;
}

static void takeName(VolmoStyle& preset, const char* name)
{
    if (auto* member = memberAs<SceneMember>(preset.memberRef()))
        member->rename(name);
    else
        preset.rename(name); // a lighting
}

// Names of presets are names of files, and two of them must not mean the same one. Answers the presets that got other
// names, with the old ones.
static std::map<VolmoStyle*, std::string> takeFileNames(SwatchKind kind, const std::set<std::string>& own)
{
    StyleList& bin = binOf(kind);
    std::map<VolmoStyle*, std::string> renamed;
    std::set<std::string> taken;
    const auto isTaken = [&](const std::string& name) {
        return taken.count(lower(name)) ||
               (!own.count(lower(name)) && VolmoSceneManager::swatchFileExists(kind, name.c_str()));
    };
    std::vector<VolmoStyle*> presets;
    for (int i = 0; i < bin.count(); i++)
        if (isPlaced(*bin.at(i)))
            presets.push_back(bin.at(i));
    // Capitals alone make no other file: a new preset gives way to the one that has it.
    std::ranges::stable_partition(presets, [&, files = filesOf(kind)](const VolmoStyle* preset) {
        return std::ranges::count(files, preset->name() + std::string(styleKind(kind).extension)) > 0;
    });
    for (VolmoStyle* preset : presets) {
        char plain[256];
        std::snprintf(plain, sizeof plain, "%.*s", longestFileName, preset->name());
        if (!plainFileName(plain))
            std::strcpy(plain, "_");
        std::string name = plain;
        if (name != preset->name() || isTaken(name)) {
            renamed[preset] = preset->name();
            for (int n = 1; isTaken(name) || sceneHasName(preset->scene(), name.c_str()); n++)
                name = numberedName(plain, n);
            takeName(*preset, name.c_str());
        }
        taken.insert(lower(name));
    }
    return renamed;
}

void VolmoSceneManager::takeFreeSwatchNames(SwatchKind kind)
{
    takeFileNames(kind, m_ownSwatches[kind]);
}

static void showNewName(SwatchKind kind, const VolmoStyle& preset)
{
    updatePanel(styleKind(kind).panel);
    if (kind == MaterialSwatch) {
        showStyleName();
        getApp()->objectStyleManager->saveSwatchesUsing(preset.memberRef());
    }
}

static int saveFile(const char* path, const std::string& text)
{
    std::string old;
    if (readWholeFile(path, old) && old == text)
        return 0; // most swatches are as they were
    ReplacingFile file(path);
    if (file.openWrite())
        return -1;
    file.write(text.data(), int(text.size()));
    return file.commit();
}

static std::string textWithNotes(SwatchKind kind, const FilePath& path, const VolmoStyle& preset);

int VolmoSceneManager::saveSwatchBin(SwatchKind kind, VolmoStyle* style, bool indexOnly)
{
    std::set<std::string>& own = m_ownSwatches[kind];
    const std::map<VolmoStyle*, std::string> renamed = takeFileNames(kind, own);
    const StyleList& bin = binOf(kind);
    std::string failed, index;
    const auto save = [&](const FilePath& path, const std::string& text) {
        if (saveFile(path, text) && failed.empty())
            failed = path.text();
    };
    std::set<std::string> names;
    for (int i = 0; i < bin.count(); i++) {
        VolmoStyle* preset = bin.at(i);
        if (!isPlaced(*preset))
            continue;
        FilePath path;
        swatchPath(kind, preset->name(), path);
        const bool isWanted = !indexOnly && (!style || style == preset);
        if ((isWanted && !preset->isEdited) || renamed.count(preset)) {
            save(path, savedText(*preset));
            own.insert(lower(preset->name()));
        } else if (isWanted) {
            if (const std::string text = textWithNotes(kind, path, *preset); !text.empty())
                save(path, text);
        }
        index += std::string(preset->name()) + "\n";
        names.insert(preset->name());
    }
    for (const std::string& file : m_unreadableSwatches[kind])
        index += file + "\n";
    save(indexPath(kind), index);
    if (failed.empty())
        for (const auto& [preset, name] : renamed)
            if (!names.count(name) && own.count(lower(name)))
                deleteFileNamed(kind, name);
    if (renamed.count(style))
        showNewName(kind, *style);

    if (failed.empty()) {
        if (m_failedBin == kind)
            m_failedBin = NoSwatch;
        return 0;
    }
    if (m_failedBin == NoSwatch) {
        m_failedBin = kind;
        getApp()->showMessage(("Unable to save:\r" + failed).c_str());
    }
    return -1;
}

int VolmoSceneManager::saveAllSwatchBins()
{
    WaitCursor cursor(1);
    int result = 0;
    for (const StyleKind& kind : styleKinds) {
        const int saved = saveSwatchBin(kind.kind, nullptr, false);
        result = result ? result : saved;
        cursor.count();
    }
    return result;
}

// Whether an object of the scene shows the member, or a material of it
static bool isWorn(SceneMember& member)
{
    member.scene()->markUsedMembers();
    const auto isMarked = [](const NamedRef& part) {
        const auto* material = memberAs<SceneMember>(part);
        return material && material->marked && !isStandardMember(*material);
    };
    const auto* style = dynamic_cast<ObjectXStyle*>(&member);
    return member.marked || (style && std::ranges::any_of(style->materialList(true), isMarked));
}

void VolmoSceneManager::saveEditedSwatch(SwatchKind kind, VolmoStyle& preset)
{
    if (!isPlaced(preset))
        return;
    preset.isEdited |= isWorn(*memberAs<SceneMember>(preset.memberRef()));
    saveSwatchBin(kind, &preset, preset.isEdited);
}

void VolmoSceneManager::saveEditedSwatches()
{
    for (const StyleKind& kind : styleKinds) {
        const StyleList& bin = binOf(kind.kind);
        for (int i = 0; i < bin.count(); i++)
            if (std::exchange(bin.at(i)->isEdited, false))
                saveSwatchBin(kind.kind, bin.at(i), false);
    }
}

// ---- Loading

// In the order of the index; behind them those that it doesn't know.
static std::vector<std::string> swatchNames(SwatchKind kind)
{
    std::vector<std::string> names;
    std::set<std::string> known;
    const auto add = [&](const std::string& name) {
        if (known.insert(name).second)
            names.push_back(name);
    };
    if (AFile index(indexPath(kind)); !index.openRead())
        for (char name[256]; index.readLine(name, 255);)
            add(name);
    const std::string extension = styleKind(kind).extension;
    for (const std::string& file : filesOf(kind))
        if (file.size() > extension.size() && file.ends_with(extension) && file[0] != '.')
            add(file.substr(0, file.size() - extension.size()));
    return names;
}

// A swatch as its file has it. Its member lies in a scene of its own, which must outlive the preset.
struct SwatchFile {
    SwatchFile(SwatchKind kind, AFile& file) : preset(newPreset(kind, &scene))
    {
        std::string message;
        try {
            AFileIO io(preset.get());
            io.setInput(&file);
            while (io.hasData() && !io.readAll())
                if (message.empty())
                    message = commandMessage;
        } catch (const std::bad_alloc&) { // a parent that isn't there, or an impossible value: it can't be loaded
            preset = newPreset(kind, &scene);
        }
        if (!message.empty() && preset->hasContent())
            getApp()->showMessage(message.c_str());
        // Pictures are looked for without a question: that comes once, for all that are loaded.
        checkSceneImages(&scene, false);
        for (int i = 0; i < scene.imageFileCount(); i++)
            scene.imageFileAt(i)->missing = 0;
    }

    SceneX scene;
    std::unique_ptr<VolmoStyle> preset;
};

// The swatch as its file has it, with new notes. Empty when there are none.
static std::string textWithNotes(SwatchKind kind, const FilePath& path, const VolmoStyle& preset)
{
    AFile file(path);
    if (file.openRead())
        return "";
    const SwatchFile saved(kind, file);
    if (!saved.preset->hasContent() || !std::strcmp(saved.preset->description(), preset.description()))
        return "";
    saved.preset->setDescription(preset.description());
    return savedText(*saved.preset);
}

static std::string contentOf(VolmoStyle& preset)
{
    auto* lighting = dynamic_cast<VolmoLightingStyle*>(&preset);
    if (!lighting)
        return contentOf(*memberAs<SceneMember>(preset.memberRef()));
    lighting->styleScene()->writeAll = 1;
    const std::string text = savedText(*lighting->styleScene());
    return text.substr(text.find('\n')); // without the name
}

// A member that has the name of something from a swatch, but looks different, takes another name. False when it can't.
// What comes with the swatch keeps its names: none of them is free.
static bool makeRoom(SceneMember& member, int type, SceneX& swatch)
{
    static constexpr int movable[] = {ObjectMember,    ObjectXStyleMember, ImageMapMember,
                                      ImageFileMember, MaterialMember,     ProfileMember};
    const bool isMovable = std::find(std::begin(movable), std::end(movable), member.memberType()) != std::end(movable);
    if (isStandardMember(member) || (member.memberType() != type && (member.keep || !isMovable)))
        return false;
    member.rename(freeName(*member.scene(), member.name(), &swatch).c_str());
    return true;
}

// The same for the materials and bevels of an object style, which would else take those of the scene.
static void makeRoomForParts(SceneX& source, SceneX& scene)
{
    for (int type : {MaterialMember, ProfileMember})
        for (SceneMember* part : source.members(type))
            if (SceneMember* own = scene.findMember(part->name()); own && !isStandardMember(*part))
                if (own->memberType() != type || contentOf(*own) != contentOf(*part))
                    makeRoom(*own, type, source);
}

namespace
{

// Brings swatch files into a bin. When it merges, the presets that a scene has brought are there already.
class BinLoader
{
public:
    BinLoader(SwatchKind kind, bool merges)
        : m_kind(kind), m_type(styleKind(kind).memberType), m_merges(merges), m_bin(binOf(kind)),
          m_scene(*sceneOf(kind))
    {
    }

    void take(SwatchFile& swatch, std::string name)
    {
        if (m_kind != LightSwatch) // whose members have a scene of their own
            name = settleWithOtherKinds(name);
        if (m_kind == ObjectStyleSwatch)
            makeRoomForParts(swatch.scene, m_scene);
        VolmoStyle* preset = m_bin.findByName(m_scene.reference(name.c_str()));
        if (!isSame(preset, swatch, name)) {
            if (!giveNameAway(preset, name, swatch))
                return;
            preset = m_merges ? findAlike(swatch, name) : nullptr;
            if (preset)
                takeName(*preset, name.c_str());
        }
        matches += preset && isPlaced(*preset);
        if (const qvPicture* picture = swatch.preset->thumbnail(-1, -1); preset && picture)
            if (!preset->thumbnail(-1, -1)) // the palette has made it, for what the scene wears
                preset->setThumbnail(new qvPicture(picture));
        if (!preset)
            preset = swatch.preset->copyTo(&m_scene, name.c_str(), CopyForLibrary);
        preset = m_bin.place(preset, StyleList::NextFreeCell, StyleList::NextFreeCell);
        m_bin.moveBefore(preset, m_bin.at(0));
    }

    int matches = 0;        // files that the bin had a placed preset for
    bool isRenamed = false; // a swatch has given way to one of another kind

private:
    // Two kinds can't share a name in the scene. The material keeps it, since saved styles know it by that, and a
    // lighting gives way to both others: the swatch to be taken, whose name this answers, or the one that is there.
    std::string settleWithOtherKinds(std::string name)
    {
        for (const SwatchKind other : {MaterialSwatch, ObjectStyleSwatch, LightingStyleSwatch}) {
            VolmoStyle* const holder =
                other == m_kind ? nullptr : binOf(other).findByName(m_scene.reference(name.c_str()));
            if (!holder || !isPlaced(*holder))
                continue;
            const SwatchKind giving = std::max(other, m_kind);
            const std::string free = freeNameWithFiles(name);
            getApp()->sceneManager->renameSwatchFile(giving, name.c_str(), free.c_str());
            if (giving == m_kind)
                name = free;
            else
                takeName(*holder, free.c_str());
            isRenamed = true;
        }
        return name;
    }
    std::string freeNameWithFiles(const std::string& name) // in the scene and in the folders of all kinds
    {
        std::string free;
        const auto hasFile = [&](const StyleKind& kind) {
            return VolmoSceneManager::swatchFileExists(kind.kind, free.c_str());
        };
        int n = 1;
        do
            free = numberedName(name, n++);
        while (sceneHasName(&m_scene, free.c_str()) || std::ranges::any_of(styleKinds, hasFile));
        return free;
    }
    // Whether what has the name of the swatch is what the swatch stands for
    bool isSame(VolmoStyle* preset, SwatchFile& swatch, const std::string& name)
    {
        if (m_kind == LightingStyleSwatch)
            return preset && contentOf(*preset) == contentOf(*swatch.preset);
        SceneMember* own = m_scene.findMember(name.c_str());
        return own && own->memberType() == m_type &&
               (isStandardMember(*own) || contentOf(*own) == contentOf(*swatch.preset));
    }
    bool giveNameAway(VolmoStyle* preset, const std::string& name, SwatchFile& swatch)
    {
        if (SceneMember* own = m_scene.findMember(name.c_str()))
            return makeRoom(*own, m_type, swatch.scene);
        if (preset) // a lighting
            preset->rename(freeName(m_scene, name).c_str());
        return true;
    }
    // What the scene has brought under a numbered name, since another one had the name itself
    VolmoStyle* findAlike(SwatchFile& swatch, const std::string& name)
    {
        const std::string stem = stemOf(name.c_str()), content = contentOf(*swatch.preset);
        for (int i = 0; i < m_bin.count(); i++)
            if (VolmoStyle* preset = m_bin.at(i); isPlaced(*preset) && stemOf(preset->name()) == stem)
                if (contentOf(*preset) == content)
                    return preset;
        return nullptr;
    }

    const SwatchKind m_kind;
    const int m_type;
    const bool m_merges;
    StyleList& m_bin;
    SceneX& m_scene;
};

}

// Once, not at each start
void VolmoSceneManager::tellUnreadable(SwatchKind kind, const std::string& file,
                                       const std::vector<std::string>& indexed)
{
    if (std::ranges::count(indexed, file) == 0) {
        if (quietMode)
            return;
        getApp()->showMessage(("Unable to load " + std::string(styleKind(kind).word) + " swatch: " + file).c_str());
        std::string index;
        readWholeFile(indexPath(kind), index);
        saveFile(indexPath(kind), index + file + "\n");
    }
    m_unreadableSwatches[kind].insert(file);
}

VolmoSceneManager::LoadedBin VolmoSceneManager::loadSwatchBin(SwatchKind kind, bool clearFirst, bool merges)
{
    const StyleKind& info = styleKind(kind);
    const Temporarily<unsigned char> thumbnails(legacyThumbnailRows, 1);
    WaitCursor cursor(5);
    if (clearFirst)
        deletePresets(kind, false, false);
    StyleList& bin = binOf(kind);
    const int before = placedCount(bin);
    BinLoader loader(kind, merges);
    // From the last one to the first: each goes to the front.
    const std::vector<std::string> names = swatchNames(kind);
    m_unreadableSwatches[kind].clear();
    for (auto name = names.rbegin(); name != names.rend(); ++name) {
        cursor.count();
        FilePath path;
        swatchPath(kind, name->c_str(), path);
        AFile file(path);
        if (path.isEmpty() || file.openRead())
            continue;
        SwatchFile swatch(kind, file);
        if (!swatch.preset->hasContent()) {
            tellUnreadable(kind, *name + info.extension, names);
            continue; // a new swatch of that name leaves the file alone
        }
        m_ownSwatches[kind].insert(lower(*name));
        loader.take(swatch, *name);
    }
    bin.packSlots();
    if (kind == MaterialSwatch) {
        showStyleName();
        sceneOf(kind)->deleteUnusedMembers();
    }
    updatePanel(info.panel);
    return {before - loader.matches, loader.isRenamed};
}

void VolmoSceneManager::loadSwatchBins(bool clearFirst)
{
    if (!currentScene)
        return;
    bool isRenamed = false;
    for (SwatchKind kind : {ObjectStyleSwatch, MaterialSwatch, LightSwatch, LightingStyleSwatch})
        isRenamed |= loadSwatchBin(kind, clearFirst, false).isRenamed;
    const bool mayAsk = getApp()->frameManager->frameWindow; // which loads the bins when it opens
    if (checkSceneImages(currentScene.get(), mayAsk) || isRenamed)
        saveAllSwatchBins(); // with the paths found, and under the new names
}

// ---- Swatches in scene files

void VolmoSceneManager::importEmbeddedSwatches()
{
    static constexpr const char* words[] = {"Materials", "Object Styles", "Lighting", "Lighting Styles"};
    if (isShiftDown())
        return;
    std::string news;
    for (const StyleKind& kind : styleKinds) {
        if (!placedCount(binOf(kind.kind)))
            continue;
        const int added = loadSwatchBin(kind.kind, false, true).newPresets;
        saveSwatchBin(kind.kind, nullptr, false);
        if (added > 0)
            news += "- " + std::string(words[&kind - styleKinds]) + " (" + std::to_string(added) + ")\r";
    }
    if (!news.empty())
        getApp()->showMessage(("New swatches have been found and added:\r" + news).c_str());
}

void VolmoSceneManager::releaseBins()
{
    for (const StyleKind& kind : styleKinds)
        if (binOf(kind.kind).count())
            deletePresets(kind.kind, false, false);
}

// ---- Missing pictures

int VolmoSceneManager::askRepairSwatch(VolmoStyle& style, const char* kindWord)
{
    const std::string question = "This " + std::string(kindWord) +
                                 " is missing one or more texture maps.\r\rDo you want to Repair the problem, Delete "
                                 "the swatch, or deal with it "
                                 "later?";
    const int answer = alertBox(nullptr, question.c_str(), "Repair", "Delete", "Cancel", 3);
    if (answer == 1) {
        Array<ImageFile*> files;
        style.collectMissingImages(files);
        for (ImageFile* file : files)
            file->missing = 0; // else nobody would be asked
        SceneX& scene = *style.scene();
        checkSceneImages(&scene, true);
        for (int i = 0; i < scene.imageFileCount(); i++)
            scene.imageFileAt(i)->missing = 0;
        checkSceneImages(&scene, false); // others may lie beside them
    }
    return answer;
}
