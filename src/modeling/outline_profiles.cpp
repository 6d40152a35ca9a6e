#include "modeling/outline_profiles.h"

#include "modeling/app_links.h"
#include "scene/keywords.h"
#include "scene/scene.h"

#include <algorithm>
#include <cctype>
#include <cstring>

// ---- Flattening

void FlattenedPort::setSettings(const Settings& settings)
{
    const FlattenOptions& options = static_cast<const FlattenSettings&>(settings).record;
    if (!m_results.empty()) {
        Result& current = *m_results.front();
        if (current.options == options)
            return;
        current.stamp = m_changeStamp;
        current.dirty = m_dirty;
    }
    constexpr size_t mostResults = 16;
    auto found = std::find_if(m_results.begin(), m_results.end(),
                              [&](const auto& result) { return result->options == options; });
    if (found == m_results.end()) {
        if (m_results.size() < mostResults)
            m_results.emplace_back();
        found = m_results.end() - 1;
        *found = std::make_unique<Result>(options);
    }
    std::rotate(m_results.begin(), found, found + 1);
    m_changeStamp = m_results.front()->stamp;
    m_dirty = m_results.front()->dirty;
}

static double toleranceFor(const InputProfile2& outline, const FlattenOptions& options)
{
    if (options.usualSize <= 0)
        return options.tolerance;
    Box2 box;
    for (const CompositeCurve2& contour : outline.contours)
        for (const Curve2& curve : contour.curves)
            for (const CurvePoint& p : curve.points)
                box.extend(p.x, p.y);
    const double size = std::max(box.xmax - box.xmin, box.ymax - box.ymin);
    return options.tolerance * std::clamp(size / options.usualSize, 0.01, 1.0);
}

bool FlattenedPort::compute(Settings*)
{
    const auto* outline = outlineInput.pull<InputProfile2>();
    if (m_results.empty())
        setSettings(FlattenSettings({}));
    const FlattenOptions& options = m_results.front()->options;
    Shape2DB& polygons = m_results.front()->polygons;
    polygons.clear();
    if (!outline || outline->flattenAdaptive(toleranceFor(*outline, options), options.creaseAngle, polygons))
        return false;
    for (int i = 0; i < polygons.polygonCount(); i++)
        polygons.measurePolygon(i);
    return true;
}

// ---- Profiles with an outline

OutlineProfile::OutlineProfile(SceneX* scene, const char* name) : Profile(scene, name)
{
    m_flattened.outlineInput.link(ref(), m_outline.name());
}

OutlineProfile::OutlineProfile(SceneX* scene, const char* name, OutlineProfile& other) : OutlineProfile(scene, name)
{
    saveFlag = other.saveFlag;
    paintKind = other.paintKind;
    setOutline(other.m_outline.outline);
}

void OutlineProfile::setOutline(const InputProfile2& outline)
{
    m_outline.outline = outline;
    touch();
}

bool OutlineProfile::copyFrom(Profile& other)
{
    if (std::strcmp(className(), other.className()))
        return false;
    paintKind = other.paintKind;
    copyProfileOutline(*this, other);
    return true;
}

void copyProfileOutline(Profile& target, Profile& source)
{
    InputProfile2 *to = target.inputOutline(), *from = source.inputOutline();
    if (!to || !from)
        return;
    *to = *from;
    target.touch();
}

static int endOutline(CommandIO& io, CommandEnabler& object)
{
    static_cast<OutlineProfile&>(object).finishOutline();
    return endBlock(io, object);
}

// ---- ProfileI

ProfileI::ProfileI(SceneX* scene, const char* name, ProfileI& other)
    : OutlineProfile(scene, name, other), m_fileName(other.m_fileName), m_layerName(other.m_layerName)
{
}

bool ProfileI::copyFrom(Profile& other)
{
    if (!OutlineProfile::copyFrom(other))
        return false;
    m_fileName = static_cast<ProfileI&>(other).m_fileName;
    m_layerName = static_cast<ProfileI&>(other).m_layerName;
    return true;
}

void ProfileI::normalizeBevel()
{
    inputOutline()->normalizeBevel();
    touch();
}

void ProfileI::snapBevelEnds()
{
    inputOutline()->snapBevelEnds();
    touch();
}

int ProfileI::write(CommandIO& io)
{
    Profile::write(io);
    printStoredPath(io, "filename", m_fileName);
    printPath(io, "layer", m_layerName.cStr());
    return inputOutline()->writeBlock(io);
}

Registry& ProfileI::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"filename",
         [](CommandIO& io, CommandEnabler& object) {
             char text[sizeof(FilePath) + 32]; // with the two integers
             if (!io.readToken(text, sizeof text))
                 static_cast<ProfileI&>(object).setStoredFileName(text);
             return 0;
         }},
        {"layer", setting<&ProfileI::setLayerName>},
        {"begin",
         [](CommandIO& io, CommandEnabler& object) {
             InputProfile2* outline = static_cast<ProfileI&>(object).inputOutline();
             char className[256];
             if (io.readToken(className, sizeof className) || std::strcmp(className, outline->className()))
                 return -1;
             io.pushBlock(outline);
             return 0;
         }},
        {"load", [](CommandIO&, CommandEnabler&) { return -1; }}, // outlines are only imported
        {"end", endOutline},
    });
    return table;
}

// ---- ProfileL

ProfileL::ProfileL(SceneX* scene, const char* name, ProfileL& other)
    : OutlineProfile(scene, name, other), m_libraryIndex(other.m_libraryIndex)
{
}

bool ProfileL::copyFrom(Profile& other)
{
    if (!OutlineProfile::copyFrom(other))
        return false;
    m_libraryIndex = static_cast<ProfileL&>(other).m_libraryIndex;
    return true;
}

void ProfileL::setLibraryIndex(int i)
{
    m_libraryIndex = i;
    touch();
}

int ProfileL::loadOutline()
{
    Profile* entry = appLinks.libraryProfile ? appLinks.libraryProfile(m_libraryIndex) : nullptr;
    if (!entry)
        return -1;
    copyProfileOutline(*this, *entry);
    return 0;
}

int ProfileL::write(CommandIO& io)
{
    Profile::write(io);
    io.print("libIdx %d\n", m_libraryIndex);
    return m_libraryIndex < 0 ? 0 : io.print("load\n"); // without an entry it would end the reading
}

// A copy got a number when the scene held the library profile already. It takes the plain name as soon as that is free.
static int endLibraryProfile(CommandIO& io, CommandEnabler& object)
{
    auto& profile = static_cast<ProfileL&>(object);
    char name[256];
    std::strcpy(name, profile.name());
    const size_t n = std::strlen(name);
    if (n > 2 && name[n - 2] == '.' && std::isdigit(static_cast<unsigned char>(name[n - 1]))) {
        name[n - 2] = 0;
        if (!profile.scene()->findMember(name))
            profile.rename(name);
    }
    return endOutline(io, object);
}

Registry& ProfileL::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"libIdx", setting<&ProfileL::setLibraryIndex>},
        {"load", [](CommandIO&, CommandEnabler& object) { return static_cast<ProfileL&>(object).loadOutline(); }},
        {"end", endLibraryProfile},
    });
    return table;
}
