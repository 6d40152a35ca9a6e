#include "scene/material.h"

#include "scene/image_file.h"
#include "scene/image_map.h"
#include "scene/keywords.h"
#include "scene/object_ports.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

static const char* const styleWords[] = {"STANDARD",       "ABSOLUTE",  "CARTOON",   "MATTE",
                                         "SHADOW_CATCHER", "WIREFRAME", "HIDDENLINE"};

static constexpr int mapFlags[MaterialX::MapCount] = {MaterialX::ColorMapFlag, MaterialX::BumpMapFlag,
                                                      MaterialX::SpecularMapFlag, MaterialX::ReflectionMapFlag,
                                                      MaterialX::TransparencyMapFlag};
static constexpr MaterialX::Map allMaps[] = {MaterialX::ColorMap, MaterialX::BumpMap, MaterialX::SpecularMap,
                                             MaterialX::ReflectionMap, MaterialX::TransparencyMap};

// ---- Copies

MaterialX::MaterialX(SceneX* scene, const char* name) : SceneMember(scene, MaterialMember, name) {}

MaterialX::MaterialX(SceneX* scene, const char* name, const MaterialX& other) : MaterialX(scene, name)
{
    copySettings(other);
    std::copy_n(other.m_maps, int(MapCount), m_maps);
}

static bool isMovie(const ImageMap& map)
{
    return map.getImagePath() && map.getImagePath()->isMovFile();
}

MaterialX::MaterialX(SceneX* scene, const MaterialX& other, CopyMode copyMode) : SceneMember(scene, other)
{
    copySettings(other);
    for (Map i : allMaps) {
        ImageMap* map = other.getMap(i);
        const auto isSame = [&](Map earlier) { return other.getMap(earlier) == map; };
        const Map first = *std::find_if(std::begin(allMaps), std::end(allMaps), isSame);
        const bool isDuplicate = scene == other.scene(); // and no copy for an undo step
        if (copyMode == CopyShared && !(isDuplicate && map && isMovie(*map)))
            m_maps[i] = other.m_maps[i];
        else if (map)
            m_maps[i] = first == i ? mapForCopy(*map, copyMode).ref() : m_maps[first];
    }
}

// The scene's map of that name stands for the other one only where nobody can see it: a movie has settings of its own,
// and one map for colour and transparency means another thing than two.
ImageMap& MaterialX::mapForCopy(ImageMap& map, CopyMode copyMode)
{
    ImageMap* own = scene()->findImageMap(map.name());
    const auto showsAnother = [&] {
        const FilePath *a = own->getImagePath(), *b = map.getImagePath();
        return a && b && !(*a == *b);
    };
    const auto isTaken = [&] { return std::ranges::any_of(allMaps, [&](Map i) { return getMap(i) == own; }); };
    if (!own || copyMode == CopyWithinScene || isMovie(map) || showsAnother() || isTaken())
        return *new ImageMap(scene(), map, copyMode == CopyShared ? CopyWithinScene : copyMode);
    if (copyMode == CopyOver && own != &map)
        own->copyFrom(map);
    return *own;
}

NamedRef materialForCopy(SceneX* scene, const NamedRef& source, CopyMode copyMode, bool duplicate)
{
    if (copyMode == CopyShared)
        return source;
    const auto* material = memberAs<MaterialX>(source);
    if (!material)
        return scene->reference("defaultMtl");
    MaterialX* present = scene->findMaterial(material->name());
    if (!present || ((duplicate || copyMode == CopyWithinScene) && std::strcmp(material->name(), "defaultMtl")))
        return (new MaterialX(scene, *material, copyMode))->ref();
    if (copyMode == CopyOver && present != material)
        present->assign(*material);
    return present->ref();
}

MaterialX::~MaterialX()
{
    deleteHiddenFillMaterial();
}

void MaterialX::copySettings(const MaterialX& other)
{
    flags = other.flags;
    style = other.style;
    m_settings = other.m_settings;
    releaseTexture();
    textureChanged = 0;
    deleteHiddenFillMaterial();
}

void MaterialX::takeMaps(const MaterialX& other, bool overwrite)
{
    for (Map i : allMaps) {
        ImageMap* map = other.getMap(i);
        ImageMap* own = map ? scene()->findImageMap(map->name()) : nullptr;
        if (map && !own)
            own = new ImageMap(scene(), *map, overwrite ? CopyOver : CopyForLibrary);
        else if (own != map && overwrite)
            own->copyFrom(*map);
        m_maps[i] = own ? own->ref() : NamedRef();
    }
}

void MaterialX::assign(const MaterialX& other)
{
    if (this == &other)
        return;
    copySettings(other);
    takeMaps(other, true);
}

void MaterialX::copyInto(const MaterialX& other)
{
    if (this == &other)
        return;
    copySettings(other);
    takeMaps(other, false);
}

// ---- Settings

void MaterialX::setDefaults()
{
    flags = DiffuseFlag | SpecularFlag | TransparencyFlag;
    style = STANDARD;
    m_settings = Settings();
    std::fill_n(m_maps, int(MapCount), NamedRef());
    releaseTexture();
    textureChanged = 0;
    deleteHiddenFillMaterial();
}

void MaterialX::setDiffuse(const ColorF& color)
{
    m_settings.diffuse = color;
    textureChanged = 1;
}

void MaterialX::setSpecular(double sharpness, double brightness)
{
    m_settings.highlightSharpness = sharpness;
    m_settings.highlightBrightness = brightness;
}

void MaterialX::getSpecular(double& sharpness, double& brightness) const
{
    sharpness = m_settings.highlightSharpness;
    brightness = m_settings.highlightBrightness;
}

void MaterialX::deleteHiddenFillMaterial()
{
    delete memberAs<MaterialX>(m_hiddenFillMaterial);
    m_hiddenFillMaterial = NamedRef();
}

void MaterialX::setHiddenFillColor(const ColorF& color)
{
    deleteHiddenFillMaterial();
    m_settings.hiddenFillColor = color;
}

MaterialX* MaterialX::hiddenFillMaterial()
{
    if (style != HIDDENLINE || !m_settings.useHiddenFillMaterial)
        return nullptr;
    if (!m_hiddenFillMaterial.get()) {
        char fillName[256 + 16];
        std::snprintf(fillName, sizeof fillName, "%s_fill_QUORVANE", name());
        auto* fill = new MaterialX(scene(), fillName);
        const ColorF& color = m_settings.hiddenFillColor;
        fill->setDiffuse({color.r, color.g, color.b, 0});
        fill->style = ABSOLUTE;
        m_hiddenFillMaterial = fill->ref();
    }
    return memberAs<MaterialX>(m_hiddenFillMaterial);
}

// ---- Maps

int MaterialX::mapFlag(Map map)
{
    return mapFlags[map];
}

void MaterialX::setMap(Map map, const char* name)
{
    m_maps[map] = name ? scene()->reference(name) : NamedRef();
    if (!name)
        flags &= ~mapFlags[map];
    if (map == ColorMap || map == TransparencyMap)
        textureChanged = 1;
}

ImageMap* MaterialX::getMap(Map map) const
{
    return memberAs<ImageMap>(m_maps[map]);
}

// Without any colour of its own a surface shows no colour map.
static bool usesMap(MaterialX::Map i, int flags)
{
    return flags & mapFlags[i] &&
           (i != MaterialX::ColorMap || flags & (MaterialX::AmbientFlag | MaterialX::DiffuseFlag));
}

ImageMap* MaterialX::usableMap(Map i, int flags) const
{
    ImageMap* map = usesMap(i, flags) ? getMap(i) : nullptr;
    const ImageFile* file = map ? map->getImageFile() : nullptr;
    return file && !file->missing ? map : nullptr;
}

bool MaterialX::hasMissingImage() const
{
    return std::any_of(std::begin(allMaps), std::end(allMaps),
                       [&](Map i) { return usesMap(i, flags) && !usableMap(i); });
}

void MaterialX::collectMissingImageFiles(Array<ImageFile*>& out) const
{
    for (Map i : allMaps) {
        ImageMap* map = usesMap(i, flags) ? getMap(i) : nullptr;
        ImageFile* file = map ? map->getImageFile() : nullptr;
        if (file && file->missing)
            out.append(file);
    }
}

bool MaterialX::usesExternalMap() const
{
    return std::any_of(m_maps, m_maps + MapCount,
                       [](const NamedRef& map) { return !std::strncmp(map.name(), "|ExtMap", 7); });
}

void MaterialX::vertexDataNeeds(ElementKey& key) const
{
    key.needs = 0;
    if (flags & (ColorMapFlag | TransparencyMapFlag | BumpMapFlag | SpecularMapFlag))
        key.needs |= NeedsTexture;
    if (flags & BumpMapFlag)
        key.needs |= NeedsTangents;
    if (flags & ReflectionMapFlag)
        key.needs |= NeedsCorners;
}

// ---- References

void MaterialX::markReferences()
{
    for (Map i : allMaps)
        if (ImageMap* map = getMap(i))
            map->mark();
}

bool MaterialX::referencesFit(SceneX* other)
{
    return std::none_of(std::begin(allMaps), std::end(allMaps), [&](Map i) {
        const ImageMap* map = getMap(i);
        const ImageFile* file = map ? map->getImageFile() : nullptr;
        return (map && other->findImageMap(map->name())) || (file && other->findImageFile(file->name()));
    });
}

void MaterialX::uniquifyReferences(SceneX* other)
{
    const auto makeFree = [&](SceneMember* member) {
        char name[256];
        std::snprintf(name, sizeof name, "%s", member->name());
        scene()->uniqueNameAgainst(other, name);
        member->rename(name);
    };
    for (Map i : allMaps)
        if (ImageMap* map = getMap(i)) {
            makeFree(map);
            if (ImageFile* file = map->getImageFile())
                makeFree(file);
        }
}

bool MaterialX::sameSettings(SceneMember& member)
{
    const auto& other = static_cast<const MaterialX&>(member);
    const Settings &a = m_settings, &b = other.m_settings;
    const auto same = [](double x, double y) { return std::abs(x - y) <= 0.001; };
    const auto sameColor = [&](const ColorF& x, const ColorF& y) {
        return same(x.r, y.r) && same(x.g, y.g) && same(x.b, y.b);
    };
    const auto samePicture = [&](Map i) {
        const ImageMap *x = getMap(i), *y = other.getMap(i);
        if (!x || !y)
            return x == y;
        const FilePath *p = x->getImagePath(), *q = y->getImagePath();
        return p && q && *p == *q;
    };
    return flags == other.flags && style == other.style && sameColor(a.diffuse, b.diffuse) &&
           sameColor(a.ambient, b.ambient) && same(a.highlightSharpness, b.highlightSharpness) &&
           same(a.highlightBrightness, b.highlightBrightness) && same(a.transparency, b.transparency) &&
           same(a.bumpDepth, b.bumpDepth) && same(a.reflectivity, b.reflectivity) &&
           std::all_of(std::begin(allMaps), std::end(allMaps), samePicture);
}

// ---- Text

template <int flag>
static int readFlag(CommandIO& io, CommandEnabler& object)
{
    return readValue<bool>(io, [&](bool on) {
        MaterialX& material = static_cast<MaterialX&>(object);
        material.flags = on ? material.flags | flag : material.flags & ~flag;
        if (flag & (MaterialX::ColorMapFlag | MaterialX::TransparencyMapFlag))
            material.textureChanged = 1;
    });
}

static const struct {
    const char* keyword;
    int flag;
    CommandHandler read;
} flagLines[] = {
    {"ambientFlag", MaterialX::AmbientFlag, readFlag<MaterialX::AmbientFlag>},
    {"diffuseFlag", MaterialX::DiffuseFlag, readFlag<MaterialX::DiffuseFlag>},
    {"specularFlag", MaterialX::SpecularFlag, readFlag<MaterialX::SpecularFlag>},
    {"transparencyFlag", MaterialX::TransparencyFlag, readFlag<MaterialX::TransparencyFlag>},
    {"colorMapFlag", MaterialX::ColorMapFlag, readFlag<MaterialX::ColorMapFlag>},
    {"specularMapFlag", MaterialX::SpecularMapFlag, readFlag<MaterialX::SpecularMapFlag>},
    {"reflectionMapFlag", MaterialX::ReflectionMapFlag, readFlag<MaterialX::ReflectionMapFlag>},
    {"transparencyMapFlag", MaterialX::TransparencyMapFlag, readFlag<MaterialX::TransparencyMapFlag>},
    {"bumpMapFlag", MaterialX::BumpMapFlag, readFlag<MaterialX::BumpMapFlag>},
};

int MaterialX::write(CommandIO& io)
{
    SceneMember::write(io);
    const Settings& s = m_settings;
    io.printNumbers("ambient", s.ambient.r, s.ambient.g, s.ambient.b);
    io.printNumbers("diffuse", s.diffuse.r, s.diffuse.g, s.diffuse.b);
    io.printNumbers("specular", s.highlightSharpness, s.highlightBrightness);
    io.printNumbers("transparency", s.transparency);
    const struct {
        const char* keyword;
        Map map;
    } mapLines[] = {{"colorMap", ColorMap},
                    {"specularMap", SpecularMap},
                    {"transparencyMap", TransparencyMap},
                    {"reflectionMap", ReflectionMap}};
    for (const auto& [keyword, map] : mapLines)
        if (getMap(map))
            io.print("%s \"%s\"\n", keyword, Escaped(getMap(map)->name()).text);
    if (getReflectionMap())
        io.printNumbers("reflectivity", s.reflectivity);
    if (getBumpMap())
        io.print("bumpMap \"%s\" %s\n", Escaped(getBumpMap()->name()).text, exactNumber(s.bumpDepth).c_str());
    io.print("style \"%s\"\n", styleWords[std::clamp<int>(style, STANDARD, HIDDENLINE)]);
    for (const auto& line : flagLines)
        io.print("%s %d\n", line.keyword, (flags & line.flag) != 0);
    io.printNumbers("lineWidth", s.lineWidth);
    io.printNumbers("lineWidth2", s.lineWidth2);
    io.print("respondToLighting %d\n", s.respondToLighting);
    io.print("useHiddenFillMaterial %d\n", s.useHiddenFillMaterial);
    const ColorF& fill = s.hiddenFillColor;
    io.printNumbers("hiddenFillColor", fill.r, fill.g, fill.b, fill.a);
    return io.print("thickenSilhouette %d\n", s.thickenSilhouette);
}

// Files without flag lines use whatever they give a value for: so each value sets its flag, and the flag lines follow.
template <int flag, CommandHandler readValue>
static int readUsed(CommandIO& io, CommandEnabler& material)
{
    static_cast<MaterialX&>(material).flags |= flag;
    return readValue(io, material);
}

static int readAmbient(CommandIO& io, CommandEnabler& material)
{
    static_cast<MaterialX&>(material).setAmbient(readColor(io, 3));
    return 0;
}

static int readDiffuse(CommandIO& io, CommandEnabler& material)
{
    ColorF color = readColor(io, 3);
    color.a = 1;
    static_cast<MaterialX&>(material).setDiffuse(color);
    return 0;
}

static int readSpecular(CommandIO& io, CommandEnabler& material)
{
    double values[2];
    if (!io.readVec2(values))
        static_cast<MaterialX&>(material).setSpecular(values[0], values[1]);
    return 0;
}

template <MaterialX::Map map>
static int readMap(CommandIO& io, CommandEnabler& material)
{
    char name[256];
    if (readMemberName(io, name))
        return -1;
    static_cast<MaterialX&>(material).setMap(map, name);
    return map == MaterialX::BumpMap ? setting<&MaterialX::setBumpDepth>(io, material) : 0;
}

static int readStyle(CommandIO& io, CommandEnabler& object)
{
    MaterialX& material = static_cast<MaterialX&>(object);
    material.style = std::max(readWord(io, styleWords), int(MaterialX::STANDARD));
    material.textureChanged = 1;
    return 0;
}

static void addFlagKeywords(Registry& table)
{
    for (const auto& line : flagLines)
        addCommands(table, {{line.keyword, line.read}});
}

Registry& MaterialX::keywordTable()
{
    static Registry& table = newKeywordTable(
        addFlagKeywords, {
                             {"name", readName},
                             {"ambient", readUsed<AmbientFlag, readAmbient>},
                             {"diffuse", readUsed<DiffuseFlag, readDiffuse>},
                             {"specular", readUsed<SpecularFlag, readSpecular>},
                             {"transparency", readUsed<TransparencyFlag, setting<&MaterialX::setTransparency>>},
                             {"reflectivity", setting<&MaterialX::setReflectivity>},
                             {"colorMap", readUsed<ColorMapFlag, readMap<ColorMap>>},
                             {"specularMap", readUsed<SpecularMapFlag, readMap<SpecularMap>>},
                             {"transparencyMap", readUsed<TransparencyMapFlag, readMap<TransparencyMap>>},
                             {"reflectionMap", readUsed<ReflectionMapFlag, readMap<ReflectionMap>>},
                             {"bumpMap", readUsed<BumpMapFlag, readMap<BumpMap>>},
                             {"style", readStyle},
                             {"lineWidth", setting<&MaterialX::setLineWidth>},
                             {"lineWidth2", setting<&MaterialX::setLineWidth2>},
                             {"respondToLighting", setting<&MaterialX::setRespondToLighting>},
                             {"thickenSilhouette", setting<&MaterialX::setThickenSilhouette>},
                             {"useHiddenFillMaterial", setting<&MaterialX::setUseHiddenFillMaterial>},
                             {"hiddenFillColor", setting<&MaterialX::setHiddenFillColor>},
                             {"end", endBlock},
                         });
    return table;
}
