#include "swatches/style_library.h"

#include "core/file_stream.h"
#include "document/app.h"
#include "document/member_copy.h"
#include "document/panel_calls.h"
#include "document/scene_merge.h"
#include "document/ui_strings.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "swatches/style.h"
#include "swatches/style_kinds.h"

#include <cstring>
#include <map>

namespace
{

// What a file holds. The scene goes after the presets: these touch their members to the last.
class StyleLibrary : public CommandEnabler
{
public:
    explicit StyleLibrary(SwatchKind kind) : kind(kind), presets(binOf(kind).columns()) {}

    int write(CommandIO&) override { return 0; }
    Registry& keywordTable() override;
    const char* className() const override { return "StyleLibrary"; }

    const SwatchKind kind;
    SceneX scene;
    StyleList presets;
};

// Asks once for each kind of member, and keeps to the answer.
class ConflictQuestions
{
public:
    // About two members of a type, or -1 for lightings. A ConflictAnswer.
    int answer(int type)
    {
        static const std::map<int, int> questions = {{MaterialMember, 246}, {ObjectXStyleMember, 249}, {-1, 253}};
        const auto question = questions.find(type);
        if (type == ProfileMember)
            return ReplaceMember;
        if (question == questions.end())
            return RenameMember;
        const bool isPart = type == MaterialMember && m_kind == ObjectStyleSwatch;
        int& given = m_answers[type];
        if (!given)
            given = ask(uiString(isPart ? 250 : question->second));
        return given;
    }
    bool isIgnored(int type) const
    {
        const auto found = m_answers.find(type);
        return found != m_answers.end() && found->second == IgnoreMember;
    }
    explicit ConflictQuestions(SwatchKind kind) : m_kind(kind) {}

private:
    static int ask(const char* question)
    {
        static constexpr int answers[] = {ReplaceMember, RenameMember, IgnoreMember};
        const int button = askUser(2, question, "Replace old", "Rename new", "Ignore new");
        return answers[std::clamp(button, 1, 3) - 1];
    }

    const SwatchKind m_kind;
    std::map<int, int> m_answers; // by type
};

}

static int beginBlock(CommandIO& io, CommandEnabler& object)
{
    auto& library = static_cast<StyleLibrary&>(object);
    char name[256];
    if (io.readToken(name, sizeof name))
        return -1;
    if (!std::strcmp(name, "SceneX") && library.kind != LightingStyleSwatch)
        return readSceneBlock(io, library.scene) ? 0 : -1;
    if (std::strcmp(name, styleKind(library.kind).className))
        return -1;
    return readPreset(io, library.kind, &library.scene, library.presets);
}

Registry& StyleLibrary::keywordTable()
{
    static Registry& table = newKeywordTable({{"begin", beginBlock}});
    return table;
}

// ---- Writing

int writeStyleLibrary(SwatchKind kind, AFile& file)
{
    static const char* const sceneNames[] = {"", "MaterialLib", "ObjectStyleLib", "LightLib", ""};
    SceneX scene(sceneNames[kind]);
    scene.writeAll = 1;
    const StyleList& bin = binOf(kind);
    AFileIO io(&scene);
    io.setOutput(&file);
    const auto isPlaced = [](const VolmoStyle& preset) { return preset.binRow() >= 0 && preset.binColumn() >= 0; };
    if (kind != LightingStyleSwatch) {
        for (int i = 0; i < bin.count(); i++)
            if (auto* member = memberAs<SceneMember>(bin.at(i)->memberRef()))
                if (isPlaced(*bin.at(i)) || kind == ObjectStyleSwatch)
                    copyMemberToScene(&scene, member, CopyForLibrary);
        scene.writeBlock(io);
    }
    for (int i = 0; i < bin.count(); i++)
        if (isPlaced(*bin.at(i)) && bin.at(i)->hasContent())
            bin.at(i)->writeBlock(io);
    return file.failed() ? -1 : 0;
}

// ---- Reading

// The first thing that was wrong, or an empty text
static std::string readFile(StyleLibrary& library, AFile& file)
{
    AFileIO io(&library);
    io.setInput(&file);
    std::string message;
    while (io.hasData()) {
        const int result = io.readAll();
        if (message.empty())
            message = commandMessage;
        if (result)
            break;
    }
    return message;
}

// The presets of a library whose members have been merged
static void takePresets(StyleLibrary& library, ConflictQuestions& questions, bool replace)
{
    const SwatchKind kind = library.kind;
    const int type = styleKind(kind).memberType;
    StyleList& bin = binOf(kind);
    SceneX* scene = sceneOf(kind);
    const int firstRow = bin.rowCount();
    for (int i = 0; i < library.presets.count(); i++) {
        VolmoStyle& incoming = *library.presets.at(i);
        std::string name = incoming.name();
        int row = incoming.binRow() + firstRow, column = incoming.binColumn();
        VolmoStyle* old = bin.findByName(incoming.memberRef());
        if (old && kind == LightingStyleSwatch && questions.answer(type) == RenameMember) {
            name = freeName(*scene, name);
            old = nullptr;
        }
        const bool isIgnored = questions.isIgnored(type);
        if (old && isIgnored && !replace)
            continue;
        const bool wasEdited = old && old == editedMaterial();
        if (old) {
            if (old->binRow() >= 0)
                row = old->binRow(), column = old->binColumn();
            bin.remove(old);
        }
        VolmoStyle* preset = bin.place(incoming.copyTo(scene, name.c_str(), CopyForLibrary), row, column);
        if (isIgnored)
            preset->setThumbnailDirty(true); // its member looks as it did
        if (wasEdited)
            showMaterial(preset);
    }
}

int readStyleLibrary(SwatchKind kind, AFile& file, bool replace)
{
    StyleLibrary library(kind);
    const std::string message = readFile(library, file);
    if (!library.presets.count()) {
        tellInvalidFile();
        return -1;
    }
    if (!message.empty())
        getApp()->showMessage(message.c_str());
    if (replace)
        deletePresets(kind, false, true);

    ConflictQuestions questions(kind);
    if (kind != LightingStyleSwatch) {
        checkSceneImages(&library.scene, true);
        mergeScene(sceneOf(kind), &library.scene,
                   [&](SceneMember*, SceneMember* incoming) { return questions.answer(incoming->memberType()); });
    }
    if (kind != MaterialSwatch || replace || !questions.isIgnored(MaterialMember))
        takePresets(library, questions, replace);
    binOf(kind).packSlots();
    updatePanel(styleKind(kind).panel);
    if (kind == MaterialSwatch) {
        updatePanel(MaterialPanel);
        updatePanel(PalettePanel);
    }
    return getApp()->sceneManager->saveSwatchBin(kind, nullptr, false);
}
