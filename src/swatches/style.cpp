#include "swatches/style.h"

#include "core/file_path.h"
#include "document/default_scene.h"
#include "document/member_copy.h"
#include "document/member_names.h"
#include "document/panel_calls.h"
#include "document/scene_merge.h"
#include "document/undo.h"
#include "images/image.h"
#include "render/scene_renderer.h"
#include "scene/image_file.h"
#include "scene/keywords.h"
#include "scene/scene.h"
#include "scene/scene_operations.h"
#include "scene/undo_history.h"
#include "swatches/member_scene.h"
#include "ui/picture.h"

#include <cstring>
#include <new>

static constexpr size_t longestDescription = 254;

VolmoStyle::VolmoStyle(SceneX* scene, int memberType) : m_scene(scene), m_memberType(memberType) {}

VolmoStyle::~VolmoStyle()
{
    keepMember(false);
    forgetSwatches(*this);
}

VolmoStyle* VolmoStyle::copyTo(SceneX*, const char*, CopyMode)
{
    throw std::bad_alloc();
}

bool VolmoStyle::hasContent() const
{
    return m_member.get();
}

// ---- The member

// The default material and style are kept in any case. And a name may have gone to a member of another kind.
void VolmoStyle::keepMember(bool on)
{
    auto* member = memberAs<SceneMember>(m_member);
    if (member && member->memberType() == m_memberType && (on || !isStandardMember(*member)))
        member->keep = on;
}

void VolmoStyle::bind(SceneMember& member)
{
    m_member = member.ref();
    member.keep = 1;
}

void VolmoStyle::reserveName(const char* name)
{
    m_member = m_scene->reference(freeName(*m_scene, name).c_str());
}

void VolmoStyle::takeCopy(VolmoStyle& source, const char* name, CopyMode copyMode)
{
    auto* member = memberAs<SceneMember>(source.memberRef());
    if (!member)
        throw std::bad_alloc();
    const bool doubles = copyMode == CopyWithinScene || copyMode == CopyForMerge || copyMode == CopyShared;
    SceneMember* copy = doubles ? nullptr : m_scene->findMember(name);
    if (copy && !std::strcmp(copy->className(), member->className())) {
        if (copyMode != CopyForLibrary && copy != member)
            assignMember(*copy, *member, copyMode);
    } else {
        copy = newMemberCopy(m_scene, *member, copyMode);
        if (!copy)
            throw std::bad_alloc();
        if (std::strcmp(name, member->name()))
            copy->rename(name);
    }
    bind(*copy);
    setPictureFrom(source);
}

void VolmoStyle::takeMember(SceneMember& member, CopyMode copyMode)
{
    SceneMember* own = member.scene() == m_scene ? &member : copyMemberToScene(m_scene, &member, copyMode);
    if (!own)
        throw std::bad_alloc();
    bind(*own);
}

bool VolmoStyle::rename(const char* name)
{
    char clean[256 + 22];
    std::snprintf(clean, 256, "%s", name);
    sanitizeName(clean);
    auto* member = memberAs<SceneMember>(m_member);
    if (!member || sceneHasName(m_scene, clean))
        return false;
    recordUndoRename(m_scene, member->name(), clean);
    member->rename(clean);
    return true;
}

void VolmoStyle::setMember(const NamedRef& member, SceneX* scene)
{
    m_member = member;
    m_thumbnailDirty = true;
    if (scene)
        m_scene = scene;
}

// ---- Cell and selection

void VolmoStyle::noteSaving()
{
    savePoint = {};
    if (m_scene && m_scene->hasUndoHistory())
        savePoint.step = m_scene->undoHistory().newestStep;
}

void VolmoStyle::setBinCell(int row, int column)
{
    if (m_row < 0 && row >= 0)
        noteSaving();
    m_row = row, m_column = column;
    isEdited &= row >= 0;
    keepMember(row >= 0 && column >= 0);
}

// ---- Picture

qvPicture* VolmoStyle::thumbnail(int width, int height)
{
    const bool isWanted = width != -1 && height != -1;
    if (isWanted &&
        (!m_thumbnail || m_thumbnailDirty || m_thumbnail->width() != width || m_thumbnail->height() != height))
        if (qvPicture* picture = renderThumbnail(width, height))
            setThumbnail(picture);
    return m_thumbnail.get();
}

qvPicture* VolmoStyle::renderThumbnail(int, int)
{
    return nullptr;
}

qvPicture* VolmoStyle::renderPicture(SceneX& scene, const RenderContext& context, const RasterImage* backdrop)
{
    const std::unique_ptr<RasterImage> image(sceneRenderer().render(&scene, context));
    return image ? image->toPicture(backdrop) : nullptr;
}

void VolmoStyle::setThumbnail(qvPicture* picture)
{
    if (picture != m_thumbnail.get())
        m_thumbnail.reset(picture);
    m_thumbnailDirty = !picture;
}

void VolmoStyle::setPictureFrom(VolmoStyle& source)
{
    const qvPicture* picture = source.thumbnail(-1, -1);
    setThumbnail(picture ? new qvPicture(picture) : nullptr);
    m_thumbnailDirty |= source.m_thumbnailDirty;
}

void VolmoStyle::setDescription(const char* text)
{
    if (std::strlen(text) <= longestDescription)
        m_description = text;
}

// ---- Text

int VolmoStyle::write(CommandIO& io)
{
    // One that is out of date would count as up to date when it is read again.
    if (m_thumbnail && m_thumbnailDirty)
        thumbnail(m_thumbnail->width(), m_thumbnail->height());
    if (m_thumbnail)
        m_thumbnail->writeThumbnail(io, true, true);
    return 0;
}

void VolmoStyle::writeDescription(CommandIO& io)
{
    io.print("Description \"%s\"\n", escapedNotes(description()).c_str());
}

int VolmoStyle::writeMember(CommandIO& io, const char* sceneName)
{
    return sceneOfMember(*memberAs<SceneMember>(m_member), sceneName)->writeBlock(io);
}

bool VolmoStyle::readScene(CommandIO& io)
{
    SceneX scene;
    if (!readSceneBlock(io, scene))
        return false;
    const Array<SceneMember*>& members = scene.members(m_memberType);
    if (SceneMember* copy = members.count() ? copyMemberToScene(m_scene, members[0], CopyForLibrary) : nullptr)
        bind(*copy);
    return true;
}

struct StyleText {
    static VolmoStyle& styleOf(CommandEnabler& object) { return static_cast<VolmoStyle&>(object); }

    static int binPosition(CommandIO& io, CommandEnabler&) // the index of the bin tells it
    {
        int row, column;
        return io.readInt(row) || io.readInt(column) ? -1 : 0;
    }
    static int thumbnailSize(CommandIO& io, CommandEnabler& object)
    {
        styleOf(object).m_thumbnailDirty = false;
        return readThumbnailSize(io, &styleOf(object).m_thumbnail);
    }
    template <bool jpeg, bool binary>
    static int thumbnailData(CommandIO& io, CommandEnabler& object)
    {
        return readThumbnailData(io, &styleOf(object).m_thumbnail, jpeg, binary);
    }
    static int name(CommandIO& io, CommandEnabler& object)
    {
        VolmoStyle& style = styleOf(object);
        char text[256];
        if (readMemberName(io, text))
            return -1;
        SceneMember* member = style.m_scene->findMember(text);
        if (!member || member->memberType() != style.m_memberType)
            return -1;
        style.bind(*member);
        return 0;
    }
    static int begin(CommandIO& io, CommandEnabler& object)
    {
        char className[256];
        if (io.readToken(className, sizeof className) || std::strcmp(className, "SceneX"))
            return -1;
        return styleOf(object).readScene(io) ? 0 : -1;
    }
};

int readDescription(CommandIO& io, CommandEnabler& style)
{
    return readValue<const char*>(io, [&](const char* text) { static_cast<VolmoStyle&>(style).setDescription(text); });
}

void addStyleKeywords(Registry& table)
{
    using T = StyleText;
    addCommands(table, {
                           {"BinPosition", T::binPosition},
                           {"ThumbnailSize", T::thumbnailSize},
                           {"Thumbnail", T::thumbnailData<false, false>},
                           {"BinaryThumbnail", T::thumbnailData<false, true>},
                           {"JPEGThumbnail", T::thumbnailData<true, false>},
                           {"JPEGBinaryThumbnail", T::thumbnailData<true, true>},
                           {"Name", T::name},
                           {"begin", T::begin},
                           {"end", endBlock},
                       });
}

Registry& VolmoStyle::keywordTable()
{
    static Registry& table = newKeywordTable(addStyleKeywords, {});
    return table;
}
