#include "panels/bevel_menus.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/prefs.h"
#include "document/undo.h"
#include "modeling/outline_profiles.h"
#include "scene/scene.h"
#include "swatches/preset_library.h"
#include "ui/menu.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

static constexpr int FirstBuiltIn = 1000; // the user's own bevels have the ids below

// ---- The built-in bevels, by their place in the library

static constexpr struct {
    const char* title;
    int bevels[19]; // to the first 0 that isn't in front
} categories[] = {
    {"Bevels", {0, 1, 5, 6, 7, 8, 9, 10, 13, 14, 16, 15, 17, 71, 72, 73, 70, 77, 75}},
    {"Inset Face", {11, 12, 31, 52, 53, 54, 55, 56, 57, 58, 74, 76, 79, 91, 95, 105, 106}},
    {"Pipes and Half Pipes", {2, 4, 3, 85, 86, 87, 88, 89, 32, 33, 34, 60, 61, 59}},
    {"Sharp", {62, 63, 64, 65, 66, 67, 68, 69, 81, 82, 92, 93, 94, 97}},
    {"Stacks", {40, 41, 42, 43, 44, 45, 98, 99}},
    {"Woodwork", {48, 49, 50, 51, 78, 80, 83, 84, 100, 101, 102}},
    {"Special Purpose", {18, 19, 20, 21, 22, 35, 36, 37, 38, 39, 46, 47, 90, 96, 103, 104}},
    {"Chiseled", {23, 24, 25, 26, 27, 28, 29, 30}},
};

// visit(category, library index, id) for all of them. Stops when it answers true.
template <class Visit>
static void eachBuiltIn(Visit visit)
{
    int id = FirstBuiltIn;
    for (const auto& category : categories)
        for (int i = 0; i < int(std::size(category.bevels)) && (i == 0 || category.bevels[i]); i++)
            if (visit(category, category.bevels[i], id++))
                return;
}

// Some are shown under other names than those by which scenes know them.
static std::string displayName(int libraryIndex)
{
    static constexpr struct {
        int index;
        const char* name;
    } renamed[] = {
        {2, "Half Pipe, Double"},
        {3, "Half Pipe, Medium"},
        {4, "Half Pipe, Small"},
        {32, "Shallow Half Pipe"},
        {33, "Shallow Half Pipe, Flanged"},
        {34, "Shallow Half Pipe, Scooped"},
        {60, "Pipe, Small"},
        {61, "Pipe, Large"},
        {85, "Half Pipe"},
        {86, "Half Pipe, 3 Stripe"},
        {87, "Half Pipe, 5 Stripe"},
        {88, "Half Pipe, Grooved"},
        {89, "Half Pipe, Scooped"},
    };
    for (const auto& [index, name] : renamed)
        if (index == libraryIndex)
            return name;
    const char* const name = PresetLibrary::profileName(libraryIndex);
    return name ? name : "";
}

// ---- The user's own

static SceneX* ownBevels()
{
    return getApp()->prefs->userEdgeStyles.get();
}

static int ownBevelCount()
{
    return ownBevels() ? ownBevels()->profileCount() : 0;
}

// As the scene's bevel made from it is called
static std::string nameOfOwn(int i)
{
    const auto& drawn = *ownBevels()->profileAt<ProfileI>(i);
    char fileName[256];
    drawn.fileName().getFileName(fileName, sizeof fileName - 1);
    return std::string(fileName) + ":" + drawn.layerName().cStr();
}

static bool isSameOutline(const InputProfile2& a, const InputProfile2& b)
{
    const auto samePoint = [](const CurvePoint& p, const CurvePoint& q) {
        return std::hypot(p.x - q.x, p.y - q.y) < 1e-4; // as far as files keep it
    };
    const auto sameCurve = [&](const Curve2& c, const Curve2& d) {
        return std::ranges::equal(c.points, d.points, samePoint);
    };
    return std::ranges::equal(a.contours, b.contours, [&](const CompositeCurve2& c, const CompositeCurve2& d) {
        return std::ranges::equal(c.curves, d.curves, sameCurve);
    });
}

void updateCustomBevels(SceneX& scene)
{
    Array<SceneMember*> outdated;
    Array<ProfileI*> drawn;
    for (int i = 0; i < ownBevelCount(); i++) {
        auto* own = ownBevels()->profileAt<ProfileI>(i);
        own->normalizeBevel();
        auto* profile = scene.findProfile<ProfileI>(nameOfOwn(i).c_str());
        if (!profile || isSameOutline(*profile->inputOutline(), *own->inputOutline()))
            continue;
        outdated.append(profile);
        drawn.append(own);
    }
    recordUndoChange(outdated, true);
    for (int i = 0; i < outdated.count(); i++)
        static_cast<ProfileI*>(outdated[i])->copyFrom(*drawn[i]);
}

// ---- Menus

void fillBevelMenu(qvMenu& menu)
{
    menu.clearItems();
    if (ownBevelCount()) {
        qvMenuItems& own = menu.addSubmenu("Custom Edges");
        for (int i = 0; i < ownBevelCount(); i++)
            own.addItem(nameOfOwn(i).c_str(), i + 1);
    }
    qvMenuItems* items = nullptr;
    const char* title = nullptr;
    eachBuiltIn([&](const auto& category, int libraryIndex, int id) {
        if (title != category.title)
            items = &menu.addSubmenu(category.title);
        title = category.title;
        items->addItem(displayName(libraryIndex).c_str(), id);
        return false;
    });
    menu.addSeparator();
    menu.addItem("Reload Custom Edges", ReloadCustomEdges);
}

int bevelItem(const Profile* profile)
{
    int found = -1;
    if (const auto* builtIn = dynamic_cast<const ProfileL*>(profile))
        eachBuiltIn([&](const auto&, int libraryIndex, int id) {
            if (libraryIndex == builtIn->libraryIndex())
                found = id;
            return found >= 0;
        });
    else
        for (int i = 0; profile && found < 0 && i < ownBevelCount(); i++)
            if (nameOfOwn(i) == profile->name())
                found = i + 1;
    return found;
}

Profile* bevelOfItem(SceneX& scene, int item)
{
    int index = item - 1;
    if (item >= FirstBuiltIn) {
        index = -1;
        eachBuiltIn([&](const auto&, int libraryIndex, int id) {
            if (id == item)
                index = ownBevelCount() + libraryIndex;
            return id == item;
        });
    }
    return index < 0 ? nullptr : getApp()->objectManager->bevelProfileForMenuIndex(&scene, index);
}

std::string bevelCaption(const Profile* profile)
{
    if (!profile)
        return "";
    if (const auto* builtIn = dynamic_cast<const ProfileL*>(profile); builtIn && builtIn->libraryIndex() >= 0)
        return displayName(builtIn->libraryIndex());
    const char* const layer = std::strchr(profile->name(), ':');
    return layer && layer[1] ? layer + 1 : profile->name();
}
