#include "panels/wholes.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/vector_objects.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <set>
#include <string>
#include <utility>

namespace
{

// Shapes of a logo, and parts of a 3D model
bool comeTogether(const Object& object)
{
    const auto* model = dynamic_cast<const ObjectP*>(&object);
    return isLogoShape(object) || (model && model->primitiveType() == PrimitiveCustom);
}

struct Part { // of a whole
    Object* object;
    Transform before; // the edit
    Transform home = VolmoObjectManager::firstPlacement(*object).transform();
    const AnimTrack* track = comeTogether(*object) ? getApp()->trackManager->trackOfObject(object) : nullptr;
    Vec3 middle = before.origin(); // of its piece
};
using Parts = std::vector<Part>;

struct Way { // from a home to where a part, or most of a whole, stands now
    Placement home, now;

    explicit Way(const Part& part) : home(part.home), now(part.before) {}
    Matrix4 matrix() const
    {
        Matrix4 back;
        invertMatrix(back, home.transform().matrix());
        return back * now.transform().matrix();
    }
};

}

constexpr double hair = 0.2; // shapes of a logo lie less apart

static bool areAlike(const Vec3& v, const Vec3& w)
{
    return length(v - w) < 1e-3;
}

static bool areTurnedAlike(const Transform& a, const Transform& b)
{
    return areAlike(a.rotation(), b.rotation()) && areAlike(a.scale(), b.scale());
}

static bool haveOneMatrix(const Transform& a, const Transform& b)
{
    return areAlike(b.origin() * a.matrix(), b.origin() * b.matrix());
}

// As shapes of a logo do, and parts of a model
static bool lieOnEachOther(const Transform& a, const Transform& b)
{
    const Vec3& pivot = b.origin();
    return areTurnedAlike(a, b) && length(pivot * a.matrix() - pivot * b.matrix()) < hair;
}

// The shapes of a logo share a track, and move as one. On other tracks they still lie on each other; so do drawings of
// one page that were opened one after the other. Objects that were turned or sized as one have one matrix, but
// different places. In older scenes shapes were turned each for itself: they have one place, and go on so.
static bool areOne(const Part& part, const Part& other)
{
    const Transform &a = part.before, &b = other.before;
    if (a.matrix().volume() == 0) // a pose has made it flat: where others lie on it is lost
        return false;
    if (areTurnedAlike(a, b) && haveOneMatrix(a, b) != areAlike(a.translation(), b.translation()))
        return haveOneMatrix(a, b);
    const bool areShapes = isLogoShape(*part.object);
    if (!part.track || !other.track || areShapes != isLogoShape(*other.object))
        return false;
    // Two models may share a track, too.
    return lieOnEachOther(a, b) || (part.track == other.track && (areShapes || lieOnEachOther(part.home, other.home)));
}

// What came to another track after it was turned or sized has its home there: a reset leads it back without the others.
static bool haveOneHome(const Part& part, const Part& other)
{
    return (part.track && part.track == other.track) || lieOnEachOther(part.home, other.home);
}

// Whether a part stands where the way leads from its home, also if it was turned or sized alone
static bool follows(const Matrix4& way, const Part& part)
{
    const Vec3& pivot = part.before.origin();
    return length(pivot * part.home.matrix() * way - pivot * part.before.matrix()) < hair;
}

// Parts of a whole that were turned or sized as one, too
static bool areOnePiece(const Part& part, const Part& other)
{
    return lieOnEachOther(part.before, other.before);
}

// Takes out the first part and those that belong to it. Some do so only through a third part: letters above each other
// still have one place after a turn to the side.
static Parts takeFirst(Parts& parts, bool (&belong)(const Part&, const Part&))
{
    Parts taken{parts[0]};
    parts.erase(parts.begin());
    for (size_t i = 0; i < taken.size(); i++) {
        const auto others = std::ranges::stable_partition(parts, [&](auto& each) { return !belong(taken[i], each); });
        taken.insert(taken.end(), others.begin(), others.end());
        parts.erase(others.begin(), others.end());
    }
    return taken;
}

// The way of a whole from its home is that of most parts. If each was turned or sized alone, one of them tells it
// without that. But a part that isn't turned (for a reset: nor sized) shows that the whole isn't either, unless it
// stands elsewhere, too.
static Way wayOf(const Parts& whole, bool isReset)
{
    static constexpr void (*guesses[])(Way&) = {
        [](Way&) {},
        [](Way& way) { way.now.rotation = way.home.rotation; },
        [](Way& way) { way.now.rotation.z = way.home.rotation.z; }, // each was tilted, and then all turned to the side
        [](Way& way) { way.now.rotation = way.home.rotation, way.now.scale = way.home.scale; },
    };
    const auto plain = std::ranges::find_if(whole, [&](const Part& part) {
        return areAlike(part.before.rotation(), part.home.rotation()) &&
               (!isReset || areAlike(part.before.scale(), part.home.scale()));
    });
    const auto followers = [&](const Matrix4& way) {
        return std::ranges::count_if(whole, [&](const Part& each) { return follows(way, each); });
    };
    Way found(plain == whole.end() ? whole[0] : *plain);
    ptrdiff_t most = followers(found.matrix());
    for (const auto guess : guesses)
        for (const Part& part : whole) {
            if (most == std::ssize(whole))
                return found;
            Way way(part);
            guess(way);
            const Matrix4 matrix = way.matrix();
            if (const auto count = followers(matrix);
                count > most && (plain == whole.end() || follows(matrix, *plain))) {
                most = count;
                found = way;
            }
        }
    return found;
}

// Such a piece stays one: the whole takes its middle along.
static void findMiddles(Parts& whole)
{
    for (Parts rest = std::exchange(whole, {}); !rest.empty();) {
        Parts piece = takeFirst(rest, areOnePiece);
        Box3 bounds;
        for (const Part& part : piece)
            bounds.merge(part.object->geometryBounds(PreviewQuality));
        if (piece.size() > 1)
            for (Part& part : piece)
                part.middle = {bounds.centre().x, bounds.centre().y, piece[0].before.origin().z};
        whole.insert(whole.end(), piece.begin(), piece.end());
    }
}

// What the first part does, the whole does about its middle, and takes the others with it. Each turns and grows along
// its own axes: no pose and no file holds a shear.
static void keepWhole(Parts whole, Vec3 Placement::*changed, bool isReset)
{
    const Placement first(whole[0].object->transform()), before(whole[0].before);
    const AnimDelta change = first - before;
    Way found(whole[0]);
    auto& [home, goal] = found;
    // A first part that was turned alone doesn't show along which axes the whole grows.
    if (isReset || changed == &Placement::scale) {
        found = wayOf(whole, isReset);
        if (isReset && changed == &Placement::translation) // they stand together again as they do at home
            for (Part& part : whole)
                part.before.setTranslation(part.middle * part.home.matrix() * found.matrix() - part.middle);
        findMiddles(whole);
    }
    if (!isReset)
        goal.scale = before.scale; // typed back, it has the same middle
    Matrix4 back;
    invertMatrix(back, goal.transform().matrix());
    Box3 bounds; // Turns and sizes of single parts don't count: resets lead home in any order.
    for (const Part& part : whole) {
        const Matrix4 move = Matrix4().setTranslation(part.middle * part.before.matrix() * back - part.middle);
        bounds.merge(transformBox(part.object->geometryBounds(PreviewQuality), move));
    }
    const Vec3 middle(bounds.centre().x, bounds.centre().y, goal.origin.z);
    goal.setPivot(middle);
    home.setPivot(middle);
    if (isReset)
        goal.*changed = home.*changed;
    else
        goal = goal + change;
    const Matrix4 way = back * goal.transform().matrix();
    for (const Part& part : whole) {
        Placement place(part.object->transform());
        if (!isReset && part.object != whole[0].object)
            place = Placement(part.before) + change;
        if (!isReset && areAlike(part.before.rotation(), before.rotation))
            place.rotation = first.rotation; // not by other angles for the same turn: poses are joined by them
        place.translation += part.middle * part.before.matrix() * way - part.middle * place.transform().matrix();
        part.object->transform() = place.transform();
    }
}

// A typed number that at least half of the parts have from home is meant for the others alone: they come home, and
// those that were turned or sized as one do so as one. So 0 straightens a word with a tilted letter. False: it isn't
// one.
static bool bringHome(Parts& whole, Vec3 Placement::*changed, double Vec3::*typed)
{
    const Vec3 first = Placement(whole[0].object->transform()).*changed;
    const auto isHome = [&](const Part& part, const Vec3& now) {
        const Vec3 home = Placement(part.home).*changed;
        // One of three angles tells little alone: letters that stand on a lying plate aren't at home.
        if (changed == &Placement::rotation && !areAlike(now, home) && !areAlike(now, first))
            return false;
        const double near = changed == &Placement::translation ? 0.02 : 1e-3; // shapes at 0 lie a hundredth apart
        return std::abs(now.*typed - home.*typed) < near;
    };
    const auto wasHome = [&](const Part& part) { return isHome(part, Placement(part.before).*changed); };
    if (!isHome(whole[0], first) || 2 * std::ranges::count_if(whole, wasHome) < std::ssize(whole))
        return false;
    for (const Part& part : whole) {
        Placement place(part.before);
        place.*changed.*typed = Placement(part.home).*changed.*typed;
        part.object->transform() = place.transform();
    }
    // What a pose has made flat comes home alone.
    std::erase_if(whole, [&](const Part& part) { return wasHome(part) || part.before.matrix().volume() == 0; });
    while (!whole.empty())
        if (Parts piece = takeFirst(whole, areOnePiece); piece.size() > 1)
            keepWhole(std::move(piece), changed, false);
    return true;
}

// Wheels alone turn and grow each for itself, neither with each other nor with what else is selected. Parts of their
// model that can't be seen or selected aren't missed.
static void leaveSingleParts(Parts& parts)
{
    using Name = std::pair<std::string, std::string>; // of a model's file, and in it; empty for others
    const auto nameOf = [](const SceneMember* object) {
        const auto* model = dynamic_cast<const ObjectP*>(object);
        return model ? Name(model->modelPath.text(), model->origName()) : Name();
    };
    std::set<Name> selected;
    for (const Part& part : parts)
        selected.insert(nameOf(part.object));
    const VolmoTrackManager& tracks = *getApp()->trackManager;
    const SceneX& scene = *parts[0].object->scene();
    std::set<std::string> torn;
    for (int i = 0; i < scene.objectCount(); i++) {
        Object* const object = scene.objectAt(i);
        const Name name = nameOf(object);
        if (!name.first.empty() && !selected.count(name) && object->isEnabled() && tracks.isObjectShown(object) &&
            tracks.objectSelectable(object))
            torn.insert(name.first);
    }
    std::erase_if(parts, [&](const Part& part) { return torn.count(nameOf(part.object).first) > 0; });
}

void keepWholes(const std::vector<Object*>& objects, const std::vector<Transform>& before, Vec3 Placement::*changed,
                bool isReset, double Vec3::*typed)
{
    Parts parts;
    for (size_t i = 0; i < objects.size(); i++)
        parts.push_back({objects[i], before[i]});
    if (isReset) // what a pose has made flat comes home with the others
        std::ranges::stable_partition(parts, [](const Part& part) { return part.before.matrix().volume() != 0; });
    else if (changed != &Placement::translation)
        leaveSingleParts(parts);
    while (!parts.empty())
        for (Parts rest = isReset ? takeFirst(parts, haveOneHome) : std::exchange(parts, {}); !rest.empty();)
            if (Parts whole = takeFirst(rest, areOne); whole.size() > 1)
                if (!typed || !bringHome(whole, changed, typed))
                    keepWhole(std::move(whole), changed, isReset);
}
