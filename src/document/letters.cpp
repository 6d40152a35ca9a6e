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

// One that was turned or sized alone goes as its neighbours do: it differs from both by more than they from each other.
static std::vector<Matrix4> smoothed(const std::vector<Matrix4>& own)
{
    const size_t n = own.size();
    if (n < 3)
        return own;
    std::vector<Matrix4> out = own;
    for (size_t i = 0; i < n; i++) {
        const Matrix4 &last = own[(i + n - 1) % n], &next = own[(i + 1) % n];
        const double apart = rotationDistanceSquared(last, next) * 1.01; // three letters on an arch differ evenly
        if (rotationDistanceSquared(own[i], last) > apart && rotationDistanceSquared(own[i], next) > apart)
            out[i] = i ? last : next;
    }
    return out;
}

// The letters tell the lines themselves. Those that were turned as one have the matrix of theirs. Where each was turned
// in its place, they stand as at home, or on another line, which any three of them tell. A letter belongs to the line
// that holds the most. Some stand on none: on an arch, or where each is larger than the one before, the matrices of
// neighbours lead from one to the other. What was moved alone goes as the others do: by these, by the longest line, or
// as at home, whatever tells best how the letters follow each other.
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
    const auto misses = [&](const std::vector<Matrix4>& ways, bool maySpread) {
        double sum = 0;
        for (size_t i = 0; i + 1 < n; i++) {
            const Vec3 half = (at(i + 1).origin - at(i).origin) * 0.5, step = at(i + 1).place() - at(i).place();
            const Vec3 led = along(ways[i], half) + along(ways[i + 1], half);
            sum += length(step - led * (maySpread ? std::max(1.0, length(step) / length(led)) : 1));
        }
        return sum;
    };
    const std::vector<Matrix4> longest(n, lines[0].matrix), arch = smoothed(own);
    const std::vector<Matrix4>& straight = misses(home, false) < misses(longest, false) ? home : longest;
    // Letters on an arch often stand further apart. Those that are tilted at random may seem to be one.
    const bool isArch = misses(arch, true) < 0.9 * misses(straight, false);
    const std::vector<Matrix4>& ways = isArch ? arch : straight;
    const int fewest = isArch ? 2 : 1; // two letters of an arch lie on one by chance
    for (size_t i = 0; i < n; i++) {
        const auto found =
            std::ranges::find_if(lines, [&](const Line& l) { return l.others >= fewest && l.holds(at(i)); });
        Matrix4 line = ways[n / 2]; // for other rows; along its own, each letter has its own way
        std::ranges::copy(ways[i].m[0], line.m[0]);
        letters[i]->lines.push_back(found == lines.end() ? line : found->matrix);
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

bool LetterPlaces::lead(ObjectX& letter, const ObjectX* old, AnimTrack& track, const Vec3& shift)
{
    const auto found = m_letters.find(old);
    if (found == m_letters.end())
        return false;
    const Vec3 pivot = letter.transform().origin(), way = pivot + shift - found->second.places[0].origin;
    if (&letter == old && way == Vec3() && shift == Vec3())
        return false;
    if (found->second.lines.empty())
        for (const auto& [own, letters] : m_tracks)
            for (size_t k = 0; k < letters[0]->places.size(); k++)
                findLines(letters, k);
    auto [places, lines] = found->second;
    for (size_t k = 0; k < places.size(); k++) {
        const Vec3 place = places[k].place() + along(lines[k], way);
        places[k].origin = pivot;
        places[k].moveTo(place);
    }
    track.setPlacements(*track.home(letter.ref()), places);
    return true;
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
