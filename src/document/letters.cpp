#include "document/letters.h"

#include "anim/anim_track.h"
#include "document/app.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

static const Quorvane::Font* fontOf(const TextBlock& block, const TextAttr& attr)
{
    return attr.index >= 0 && attr.index < block.fonts.count() ? block.fonts[attr.index].get() : nullptr;
}

static bool equal(const InputProfile2& a, const InputProfile2& b)
{
    const auto same = [](const auto& list, const auto& other, auto compare) {
        return std::equal(list.begin(), list.end(), other.begin(), other.end(), compare);
    };
    return same(a.contours, b.contours, [&](const CompositeCurve2& c, const CompositeCurve2& d) {
        return same(c.curves, d.curves, [&](const Curve2& e, const Curve2& f) {
            return e.type == f.type && same(e.points, f.points, [](const CurvePoint& p, const CurvePoint& q) {
                       return p.x == q.x && p.y == q.y;
                   });
        });
    });
}

// ---- Places

// Where a way in the layout leads
static Vec3 along(const Matrix4& line, const Vec3& way)
{
    return way * line - line.translation();
}

// The short way from one direction to another
static Matrix4 turnBetween(const Vec3& from, const Vec3& to)
{
    const Vec3 axis = cross(from, to);
    return Matrix4().setAxisAngle(unit(axis), std::atan2(length(axis), dot(from, to)));
}

// The line on which two others stand beside a letter: its own matrix, sized and turned further until it leads to the
// second, then turned about that way towards the third. It is never bent: one of them may have been moved alone, and
// others would then fit by chance.
static Matrix4 lineThrough(const Placement& letter, const Placement& second, const Placement& third)
{
    Matrix4 line = letter.transform().matrix();
    const Vec3 way = second.place() - letter.place(), own = along(line, second.origin - letter.origin);
    const double size = length(way) / length(own); // no number if the layout has both in one place: then it holds none
    line = line * turnBetween(own, way) * Matrix4().setScale(size, size, size);
    const Vec3 aside = cross(way, along(line, third.origin - letter.origin));
    if (length(aside) < 0.01 * dot(way, way)) // the layout has all three in a row
        return line;
    return line * turnBetween(aside, cross(way, third.place() - letter.place()));
}

// The letters tell the lines themselves. Those that were turned as one have the matrix of theirs. Where each was turned
// in its place, they stand as at home, or on another line, which any three of them tell. A letter belongs to the line
// that holds the most. One that was moved alone stands on none: it goes with the nearest that does. Where many stand on
// none, and their own matrices lead from one to the other, it is an arch, or each is larger than the one before.
void LetterPlaces::findLines(const std::vector<Letter*>& letters, size_t k)
{
    struct Line {
        const Placement* start;
        Matrix4 matrix;
        int others;    // that it holds, besides those that it was drawn through
        int alike = 0; // of all that it holds, those that are turned as it is

        bool holds(const Placement& letter) const
        {
            return length(letter.place() - start->place() - along(matrix, letter.origin - start->origin)) < 0.05;
        }
    };
    const size_t n = letters.size();
    const auto at = [&](size_t i) -> const Placement& { return letters[i % n]->places[k]; };
    std::vector<Matrix4> own, home;
    for (size_t i = 0; i < n; i++) {
        own.push_back(at(i).transform().matrix());
        home.push_back(k ? letters[i]->lines[0] : Matrix4());
    }
    std::vector<Line> lines;
    for (size_t i = 0; i < n; i++) {
        const auto isKnown = [&](const Line& l) { return l.holds(at(i)) && l.holds(at(i + 1)) && l.holds(at(i + 2)); };
        if (std::ranges::any_of(lines, isKnown)) // three on one line tell no other
            continue;
        lines.push_back({&at(i), own[i], -1});
        lines.push_back({&at(i), home[i], -1});
        lines.push_back({&at(i), lineThrough(at(i), at(i + 1), at(i + 2)), -3});
    }
    for (Line& line : lines)
        for (size_t i = 0; i < n; i++)
            if (line.holds(at(i))) {
                line.others++;
                line.alike += length(along(own[i], {1, 1, 0}) - along(line.matrix, {1, 1, 0})) < 0.01;
            }
    // Letters of one height lie on many lines: one that was tilted alone doesn't lead the others.
    std::ranges::stable_sort(lines, std::greater(), [](const Line& l) { return std::pair(l.others, l.alike); });

    const auto misses = [&](const std::vector<Matrix4>& ways) { // by how much they lead past the next letter
        double sum = 0;
        for (size_t i = 0; i + 1 < n; i++) {
            const Vec3 half = (at(i + 1).origin - at(i).origin) * 0.5;
            sum += length(at(i + 1).place() - at(i).place() - along(ways[i], half) - along(ways[i + 1], half));
        }
        return sum;
    };
    const bool isTilted = misses(own) < misses(home);
    int alone = 0;
    std::vector<const Matrix4*> found(n);
    for (size_t i = 0; i < n; i++) {
        const auto isAlike = [&](size_t j) { return j < n && rotationDistanceSquared(own[i], own[j]) < 1e-8; };
        const bool isOfWord = isAlike(i - 1) || isAlike(i + 1); // that was turned as one, then spread
        const auto line = std::ranges::find_if(lines, [&](const Line& l) { return l.others > 0 && l.holds(at(i)); });
        if (line != lines.end())
            found[i] = &line->matrix;
        else if (isTilted && isOfWord)
            found[i] = &own[i];
        alone += !isOfWord && (!found[i] || line->others == 1); // two letters of an arch lie on a line by chance
    }
    const bool isArch = isTilted && alone > 2;
    for (size_t i = 0; i < n; i++) {
        size_t nearest = i;
        const auto distance = [&](size_t j) { return found[j] ? length(at(j).origin - at(i).origin) : HUGE_VAL; };
        for (size_t j = 0; j < n && !found[i]; j++)
            if (distance(j) < distance(nearest))
                nearest = j;
        letters[i]->lines.push_back(isArch ? own[i] : found[nearest] ? *found[nearest] : home[i]);
        letters[i]->onArch.push_back(isArch);
    }
}

LetterPlaces::LetterPlaces(const TextBlock& block) : alignment(block.alignmentSummary())
{
    Array<SceneMember*> objects;
    block.collectCharObjects(objects);
    for (SceneMember* object : objects)
        if (AnimTrack* track = getApp()->trackManager->trackOfObject(object))
            if (const AnimTrack::Home* home = track->home(object->ref())) {
                m_letters[object].places = track->placements(*home);
                m_tracks[track].push_back(&m_letters[object]);
            }
}

// Leads the letters of a track at a pose.
void LetterPlaces::leadTrack(std::vector<Led>& letters, size_t k)
{
    std::vector<const Letter*> models; // as which they are turned
    std::vector<Vec3> goals;
    for (const Led& led : letters) {
        models.push_back(led.old);
        goals.push_back(led.old->places[k].place() + along(led.old->lines[k], led.way));
    }
    if (models[0]->onArch[k])
        leadOnArch(letters, k, models, goals);
    for (size_t i = 0; i < letters.size(); i++) {
        Placement place = models[i]->places[k];
        place.origin = letters[i].letter->transform().origin();
        place.moveTo(goals[i]);
        letters[i].places.push_back(place);
    }
}

// On an arch each follows the one before it: what they go in common doesn't part them. The one that hardly moves leads
// the others, or else that in the middle. New letters come last, and lead none that stay: these go back the same way
// when the new ones are deleted. What was typed beside them takes after the nearest: a line below an arch is one, too.
void LetterPlaces::leadOnArch(const std::vector<Led>& letters, size_t k, std::vector<const Letter*>& models,
                              std::vector<Vec3>& goals)
{
    const int n = int(letters.size());
    std::vector<const Letter*> starts = models; // from whose place they go
    const auto pivot = [&](int i) { return letters[i].letter->transform().origin(); };
    const auto follow = [&](int i, int leader) {
        const Placement &from = starts[i]->places[k], &other = starts[leader]->places[k];
        const Vec3 way = pivot(i) - from.origin - (pivot(leader) - other.origin);
        const Vec3 led = (along(models[i]->lines[k], way) + along(models[leader]->lines[k], way)) * 0.5;
        if (!letters[i].stays)
            goals[i] = goals[leader] + from.place() - other.place() + led;
    };

    std::vector<int> kept;
    for (int i = 0; i < n; i++)
        if (!letters[i].isNew)
            kept.push_back(i);
    if (kept.empty())
        kept.push_back(n / 2);
    const int last = int(kept.size()) - 1;
    const auto rank = [&](int i) {
        return std::pair(std::round(length(letters[kept[i]].way)), std::abs(2 * i - last));
    };
    const int first = std::ranges::min(std::views::iota(0, last + 1), {}, rank);
    for (int i = first; i > 0; i--)
        follow(kept[i - 1], kept[i]);
    for (int i = first; i < last; i++)
        follow(kept[i + 1], kept[i]);

    std::vector<int> placed = kept;
    for (int i = 0; i < n; i++) {
        if (!letters[i].isNew || i == kept[0])
            continue;
        const auto distance = [&](int other) { // rather in its own row
            const Vec3 way = pivot(other) - pivot(i);
            return std::hypot(way.x, 2 * way.y);
        };
        const int leader = std::ranges::min(placed, {}, distance);
        if (std::ranges::any_of(kept, [&](int other) { return letters[other].old == letters[i].old; })) {
            starts[i] = starts[leader];
            models[i] = models[std::ranges::min(kept, {}, distance)];
        } // else it has the place of one that was deleted
        follow(i, leader);
        placed.push_back(i);
    }
}

Array<ObjectX*> LetterPlaces::lead(const Array<ObjectX*>& letters, const Array<ObjectX*>& old, const Vec3& shift)
{
    Array<ObjectX*> moved;
    std::map<AnimTrack*, std::vector<Led>> rows;
    for (int i = 0; i < letters.count(); i++) {
        const auto found = m_letters.find(old[i]);
        AnimTrack* track = letters[i] ? getApp()->trackManager->trackOfObject(letters[i]) : nullptr;
        if (!track || found == m_letters.end())
            continue;
        const Vec3 way = letters[i]->transform().origin() + shift - found->second.places[0].origin;
        const bool isNew = letters[i] != old[i], stays = !isNew && way == Vec3() && shift == Vec3();
        rows[track].push_back({letters[i], &found->second, way, isNew, stays, {}});
        if (!stays)
            moved.append(letters[i]);
    }
    if (moved.count() == 0)
        return moved;
    for (const auto& [track, own] : m_tracks)
        for (size_t k = own[0]->lines.size(); k < own[0]->places.size(); k++)
            findLines(own, k);
    for (auto& [track, row] : rows) {
        for (size_t k = 0; k < row[0].old->places.size(); k++)
            leadTrack(row, k);
        for (const Led& led : row)
            if (!led.stays)
                track->setPlacements(*track->home(led.letter->ref()), led.places);
    }
    return moved;
}

// ---- Outlines

double outlineOffset(const TextBlock& block, int alignment)
{
    return alignment == 1 ? block.maxWidth * 0.5 : alignment == 2 ? -block.maxWidth * 0.5 : 0;
}

bool shapeLetters(TextBlock& block, const Array<ObjectX*>& letters)
{
    const double left = outlineOffset(block, block.alignmentSummary());
    bool isMissing = false;
    for (int i = 0; i < block.charCount(); i++) {
        if (!letters[i])
            continue;
        TextChar& character = block.chars[i];
        const TextAttr& attr = *block.attrAt(i);
        const Quorvane::Font* font = fontOf(block, attr);
        const double x = character.posX + left, y = block.topBaseline - character.posY;
        const double width = attr.size * attr.widthScale / 100, height = attr.size * attr.heightScale / 100;
        InputProfile2 outline;
        if (font && !character.isSpace() && font->hasGlyph(character.code)) {
            outline = font->outline(character.code);
            outline.scale(width, height);
        } else if (!character.isSpace()) {
            isMissing |= character.code > 32 && character.code <= 126;
            outline.placeholderBox();
            outline.scale(character.width, height);
        }
        outline.translate(x, y);
        ProfileT& profile = *characterProfile(letters[i]);
        if (!equal(*profile.inputOutline(), outline)) // else the meshes stay
            profile.setOutline(outline);
        character.baseY = y;

        const Box2 box = profile.bounds();
        Transform& place = letters[i]->transform();
        const Vec3 old = place.origin(),
                   pivot = box.xmin > box.xmax ? Vec3(x + character.width / 2, y, old.z)
                                               : Vec3((box.xmin + box.xmax) / 2, (box.ymin + box.ymax) / 2, old.z);
        if (length(pivot - old) > 0.001) {
            const Matrix4 matrix = place.matrix();
            place.setOrigin(pivot);
            place.setMatrix(matrix);
        }
    }
    return isMissing;
}

void takeReadText(TextBlock& block)
{
    SceneX& scene = *block.scene();
    const Vec3 origin(block.origin.x, block.origin.y, 0);
    block.origin = {};
    block.createWhitespaces = false;
    Array<SceneMember*> letters;
    block.collectCharObjects(letters);
    for (SceneMember* member : letters) {
        ProfileT& profile = *characterProfile(member);
        const TextChar* character = profile.textChar();
        block.createWhitespaces |= character && character->isSpace();
        if (origin == Vec3())
            continue;
        profile.inputOutline()->translate(-origin.x, -origin.y);
        profile.touch();
        Transform& place = static_cast<ObjectX*>(member)->transform();
        place.setOrigin(place.origin() - origin);
        place.setTranslation(place.translation() + origin);
        for (int i = 0; i < scene.trackCount(); i++)
            if (AnimTrack::Home* home = scene.trackAt(i)->home(member->ref())) {
                home->placement.origin = home->placement.origin - origin;
                home->placement.translation += origin;
            }
    }
}

void orderLetters(TextBlock& block, const Array<ObjectX*>& letters, int position)
{
    SceneX& scene = *block.scene();
    int number = 0;
    for (int i = 0; i < block.charCount(); i++) {
        block.chars[i].origIndex = letters[i] ? number++ : -1;
        if (!letters[i])
            continue;
        characterProfile(letters[i])->setCharIndex(i);
        if (scene.members(ObjectMember)[position] != letters[i]) {
            scene.removeMember(letters[i], ObjectMember);
            scene.insertMember(letters[i], ObjectMember, position - 1);
        }
        position++;
    }
}

Array<SceneMember*> withTheirTexts(const Array<SceneMember*>& objects)
{
    Array<SceneMember*> members;
    for (SceneMember* object : objects)
        if (const ProfileT* letter = characterProfile(object); letter && letter->textBlock())
            if (members.indexOf(letter->textBlock()) < 0)
                members.append(letter->textBlock());
    members.appendArray(objects);
    return members;
}
