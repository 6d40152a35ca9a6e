#include "panels/wholes.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/vector_objects.h"
#include "scene/object.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <utility>

namespace
{

struct Part { // of a whole
    Object* object;
    Transform before; // the edit
    const AnimTrack* logo = isLogoShape(*object) ? getApp()->trackManager->trackOfObject(object) : nullptr;
    Vec3 middle = before.origin(); // of its piece
};
using Parts = std::vector<Part>;

}

static bool areAlike(const Vec3& v, const Vec3& w)
{
    return length(v - w) < 1e-3;
}

static bool areTurnedAlike(const Transform& a, const Transform& b)
{
    return areAlike(a.rotation(), b.rotation()) && areAlike(a.scale(), b.scale());
}

// The shapes of a logo share a track, and move as one. So do objects that were turned or sized as one: they have one
// matrix, but different places. In older scenes shapes were turned each for itself: they have one place, and go on so.
static bool areOne(const Part& part, const Part& other)
{
    const Transform &a = part.before, &b = other.before;
    if (a.matrix().volume() == 0) // a pose has made it flat: where others lie on it is lost
        return false;
    if (areTurnedAlike(a, b)) {
        const bool haveOneMatrix = areAlike(b.origin() * a.matrix(), b.origin() * b.matrix());
        if (haveOneMatrix != areAlike(a.translation(), b.translation()))
            return haveOneMatrix;
    }
    return part.logo && part.logo == other.logo;
}

// Whether a part stands where the matrix would put it, also if it was turned or sized alone
static bool standsOn(const Matrix4& matrix, const Part& part)
{
    const Transform& place = part.before;
    return length(place.origin() * matrix - place.origin() - place.translation()) < 0.2; // shapes lie a hair apart
}

// Parts of a whole that were turned or sized as one, too
static bool areOnePiece(const Part& part, const Part& other)
{
    return areTurnedAlike(part.before, other.before) && standsOn(part.before.matrix(), other);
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

// Where a whole is, most of its parts stand. If each was turned or sized alone, one of them tells it without that. But
// a part that isn't turned (for a reset: nor sized) shows that the whole isn't either, unless it stands elsewhere, too.
static Placement placeOf(const Parts& whole, bool isReset)
{
    static constexpr void (*guesses[])(Placement&) = {
        [](Placement&) {},
        [](Placement& place) { place.rotation = {}; },
        [](Placement& place) { place.rotation.z = 0; }, // each was tilted, and then all were turned to the side
        [](Placement& place) {
            place.rotation = {}, place.scale = {1, 1, 1};
        },
    };
    const auto plain = std::ranges::find_if(whole, [&](const Part& part) {
        const Placement first = VolmoObjectManager::firstPlacement(*part.object);
        return areAlike(part.before.rotation(), first.rotation) &&
               (!isReset || areAlike(part.before.scale(), first.scale));
    });
    Placement found(plain == whole.end() ? whole[0].before : plain->before);
    const auto standing = [&](const Matrix4& matrix) {
        return std::ranges::count_if(whole, [&](const Part& each) { return standsOn(matrix, each); });
    };
    ptrdiff_t most = standing(found.transform().matrix());
    for (const auto guess : guesses)
        for (const Part& part : whole) {
            Placement place(part.before);
            guess(place);
            const Matrix4 matrix = place.transform().matrix();
            if (const auto count = standing(matrix);
                count > most && (plain == whole.end() || standsOn(matrix, *plain))) {
                most = count;
                found = place;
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
    // A first part that was turned alone doesn't show along which axes the whole grows.
    Placement goal = isReset || changed == &Placement::scale ? placeOf(whole, isReset) : before;
    if (!isReset)
        goal.scale = before.scale; // typed back, it has the same middle
    findMiddles(whole);
    Placement start = goal, home;
    if (isReset) { // to where it was made, or was when it came to its track: there it may be turned, too
        Parts made;
        for (const Part& part : whole)
            made.push_back({part.object, VolmoObjectManager::firstPlacement(*part.object).transform()});
        home = placeOf(made, isReset);
        if (changed == &Placement::translation) { // they stand together again as they were made
            whole = made;
            start = home;
        }
    }
    Matrix4 back;
    invertMatrix(back, start.transform().matrix());
    Box3 bounds; // Turns and sizes of single parts don't count: resets lead home in any order.
    for (const Part& part : whole) {
        const Matrix4 move = Matrix4().setTranslation(part.middle * part.before.matrix() * back - part.middle);
        bounds.merge(transformBox(part.object->geometryBounds(PreviewQuality), move));
    }
    const Vec3 middle(bounds.centre().x, bounds.centre().y, start.origin.z);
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

void keepWholes(const std::vector<Object*>& objects, const std::vector<Transform>& before, Vec3 Placement::*changed,
                bool isReset)
{
    Parts parts;
    for (size_t i = 0; i < objects.size(); i++)
        parts.push_back({objects[i], before[i]});
    if (isReset) // what a pose has made flat comes home with the others
        std::ranges::stable_partition(parts, [](const Part& part) { return part.before.matrix().volume() != 0; });
    while (!parts.empty())
        if (const Parts whole = takeFirst(parts, areOne); whole.size() > 1)
            keepWhole(whole, changed, isReset);
}
