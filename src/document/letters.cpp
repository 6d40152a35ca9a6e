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
#include <set>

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

static bool areAlike(const Matrix4& a, const Matrix4& b)
{
    return length(along(a, {1, 1, 0}) - along(b, {1, 1, 0})) < 0.01;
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
// in its place, they stand as at home, or on another line, which any three of them tell. Where many stand on none, and
// their own matrices lead from one to the other, it is an arch, or each is larger than the one before. Else one that
// was moved alone goes with its neighbours: the word stays whole.
void LetterPlaces::findLines(const std::vector<Letter*>& letters, size_t k)
{
    struct Line {
        const Placement* start;
        Matrix4 matrix;
        int others; // that it holds, besides those that it was drawn through

        bool holds(const Placement& letter) const
        {
            return length(letter.place() - start->place() - along(matrix, letter.origin - start->origin)) < 0.05;
        }
    };
    const size_t n = letters.size();
    const auto at = [&](size_t i) -> const Placement& { return letters[i % n]->places[k]; };
    const Matrix4 home = k ? letters[0]->stands[0].matrix : Matrix4();
    std::vector<Matrix4> own;
    for (size_t i = 0; i < n; i++)
        own.push_back(at(i).transform().matrix());
    std::vector<Line> lines;
    for (size_t i = 0; i < n; i++) {
        const auto isKnown = [&](const Line& l) { return l.holds(at(i)) && l.holds(at(i + 1)) && l.holds(at(i + 2)); };
        if (std::ranges::any_of(lines, isKnown)) // three on one line tell no other
            continue;
        lines.push_back({&at(i), home, -1});
        lines.push_back({&at(i), own[i], -1});
        lines.push_back({&at(i), lineThrough(at(i), at(i + 1), at(i + 2)), -3});
    }
    for (Line& line : lines)
        for (size_t i = 0; i < n; i++)
            line.others += line.holds(at(i));
    std::ranges::stable_sort(lines, std::greater(), &Line::others);

    const auto misses = [&](auto matrixOf) { // by how much they lead past the next letter
        double sum = 0;
        for (size_t i = 0; i + 1 < n; i++) {
            const Vec3 half = (at(i + 1).origin - at(i).origin) * 0.5;
            sum += length(at(i + 1).place() - at(i).place() - along(matrixOf(i), half) - along(matrixOf(i + 1), half));
        }
        return sum;
    };
    const bool isTilted = n == 1 || misses([&](size_t i) { return own[i]; }) < misses([&](size_t) { return home; });
    int alone = 0;
    for (size_t i = 0; i < n; i++) {
        const auto holds = [&](const Line& l) { // two lie on one by chance, unless they are turned as it is
            return l.others > 0 && l.holds(at(i)) && (l.others > 1 || areAlike(own[i], l.matrix));
        };
        const auto line = std::ranges::find_if(lines, holds);
        alone += line == lines.end();
        letters[i]->stands.push_back(line != lines.end() ? Stand{int(line - lines.begin()), line->matrix}
                                                         : Stand{-1, isTilted ? own[i] : home});
    }
    const bool isArch = isTilted && alone > 2;
    for (size_t i = 0; i < n; i++) {
        Stand& stand = letters[i]->stands[k];
        const auto distance = [&](size_t j) { // to one on a line
            return j < n && letters[j]->stands[k].line >= 0 ? length(at(j).origin - at(i).origin) : HUGE_VAL;
        };
        const size_t nearest = distance(i - 1) < distance(i + 1) ? i - 1 : i + 1;
        if (isArch)
            stand = {-1, own[i]};
        else if (stand.line < 0 && distance(nearest) < HUGE_VAL) // it was moved alone
            stand = letters[nearest]->stands[k];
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

// On an arch each letter is turned another way, or is larger than the one before. The title leans as a third of them
// do, else as the one nearest to their mean, or not at all if that one hardly does. It is as large as at home, unless
// all letters are larger or smaller.
static Matrix4 leanOfArch(const std::vector<Matrix4>& letters, const Matrix4& home)
{
    const auto size = [](const Vec3& corner) { return length(corner); };
    const Vec3 atHome = along(home, {1, 1, 0});
    Array<Vec3> corners;
    for (const Matrix4& letter : letters)
        corners.append(along(letter, {1, 1, 0}));
    const Vec3 middle = mean(corners);
    const auto oddness = [&](const Vec3& corner) { // rounded: of two as near it is the first
        const auto isSame = [&](const Vec3& other) { return length(other - corner) < 0.01; };
        const double share = double(std::ranges::count_if(corners, isSame)) / corners.count();
        return share > 0.3 ? -share : std::round(100 * length(corner - middle));
    };
    const auto usual = std::ranges::min_element(corners, {}, oddness);
    if (atHome == Vec3() || *usual == Vec3() || size(middle) < 0.1 * size(*usual)) // sized to nothing, or a ring
        return home;
    const bool isStraight = length(unit(*usual) - unit(atHome)) < 0.15;
    const auto [least, most] = std::ranges::minmax(corners, {}, size);
    const double factor = std::clamp(size(atHome), size(least), size(most)) / size(isStraight ? atHome : *usual);
    return (isStraight ? home : letters[size_t(usual - corners.begin())]) * Matrix4().setScale(factor, factor, factor);
}

// A title that was turned as one has the matrix of its letters, though one may have been turned alone since. Else it is
// the one that leads from the middle of each line to that of the next: words that were turned in their places stand as
// at home. Only letters that stay tell it, so that they go back the same way.
Matrix4 LetterPlaces::titleOf(const std::vector<Led>& letters, size_t k)
{
    struct Middle {
        int count = 0;
        Vec3 place, pivot;
        Matrix4 matrix;
    };
    Middle all;
    std::map<int, Middle> lines;
    std::vector<Matrix4> own;
    for (const Led& led : letters) {
        if (led.isNew)
            continue;
        const Stand& stand = led.old->stands[k];
        own.push_back(stand.matrix);
        for (Middle* middle : {&all, &lines[stand.line]}) {
            const double part = 1.0 / ++middle->count;
            middle->place += (led.old->places[k].place() - middle->place) * part;
            middle->pivot += (led.old->places[0].origin - middle->pivot) * part;
            middle->matrix = stand.matrix;
        }
    }
    const auto count = [](const auto& line) { return line.second.count; };
    const Matrix4& most = std::ranges::max_element(lines, {}, count)->second.matrix;
    const auto isUnlike = [&](const Matrix4& matrix) { return !areAlike(matrix, most); };
    if (std::ranges::count_if(own, isUnlike) <= 1)
        return most;
    Matrix4 best = k ? letters[0].old->stands[0].matrix : Matrix4();
    if (lines.size() == 1) // they stand on none
        return leanOfArch(own, best);

    const auto misses = [&](const Matrix4& matrix) {
        double sum = 0;
        for (const auto& [number, line] : lines)
            sum += length(line.place - all.place - along(matrix, line.pivot - all.pivot));
        return sum;
    };
    double least = misses(best) / 2;
    for (const auto& [number, line] : lines)
        if (const double missed = misses(line.matrix); missed < least) {
            least = missed;
            best = line.matrix;
        }
    return best;
}

// Leads letters that stay together. Their middle goes as the title does. Each follows the one before it, but none that
// stays follows a new one, so that it goes back the same way when that is deleted.
void LetterPlaces::leadTogether(std::span<Led> letters, const Matrix4& title, size_t k)
{
    const bool areNew = std::ranges::all_of(letters, &Led::isNew);
    const Led *before = nullptr, *oldBefore = nullptr;
    Array<Vec3> ways;
    for (Led& led : letters) {
        const Placement& from = led.model->places[k];
        if (const Led* leader = led.isNew || !oldBefore ? before : oldBefore) {
            const auto step = [&](const Vec3& way) {
                return (along(led.model->stands[k].matrix, way) + along(leader->model->stands[k].matrix, way)) * 0.5;
            };
            led.goal = leader->goal + step(led.pivot - leader->pivot);
            if (!led.isNew && !leader->isNew) // they stay beside each other as they were
                led.goal += from.place() - leader->model->places[k].place() -
                            step(from.origin - leader->model->places[k].origin);
        }
        before = &led;
        if (!led.isNew)
            oldBefore = &led;
        if (!led.isNew || areNew)
            ways.append(from.place() + along(title, led.pivot - from.origin) - led.goal);
    }
    const Vec3 way = mean(ways);
    for (Led& led : letters)
        led.goal += way;
}

// Leads the letters of a track at a pose. Those that are on one line, and in one row before and after, stay together.
void LetterPlaces::leadTrack(std::vector<Led>& letters, size_t k)
{
    for (Led& led : letters) {
        const auto distance = [&](const Led& other) { // rather in its own row
            const Vec3 way = other.pivot - led.pivot;
            return other.isNew ? HUGE_VAL : std::hypot(way.x, 2 * way.y);
        };
        const bool isOnArch = led.isNew && led.old->stands[k].line < 0; // there a new line is one, too
        led.model = isOnArch ? std::ranges::min_element(letters, {}, distance)->old : led.old;
        led.goal = {};
    }
    const Matrix4 title = titleOf(letters, k);
    const auto isStraight = [&](const Led& led) { // turned as the title
        const Placement& place = led.old->places[k];
        return !led.isNew && led.old->stands[k].line >= 0 && areAlike(place.transform().matrix(), title);
    };
    const auto straight = std::ranges::find_if(letters, isStraight);
    for (size_t first = 0, end; first < letters.size(); first = end) {
        const Led* old = nullptr; // the last one that isn't new
        const auto isNext = [&](const Led& led, const Led& before) {
            return led.model->stands[k].line == before.model->stands[k].line && led.pivot.x > before.pivot.x &&
                   (led.isNew || !old || led.old->places[0].origin.x > old->old->places[0].origin.x);
        };
        for (end = first; end < letters.size() && (end == first || isNext(letters[end], letters[end - 1])); end++)
            if (!letters[end].isNew)
                old = &letters[end];
        const std::span<Led> group(&letters[first], end - first);
        if (!old && straight != letters.end()) // a new row doesn't take after a word that was turned
            for (Led& led : group)
                led.model = straight->old;
        leadTogether(group, title, k);
    }
    for (Led& led : letters) {
        Placement place = led.model->places[k];
        place.origin = led.letter->transform().origin();
        place.moveTo(led.goal);
        led.places.push_back(place);
    }
}

Array<ObjectX*> LetterPlaces::lead(const Array<ObjectX*>& letters, const Array<ObjectX*>& old, const Vec3& shift)
{
    Array<ObjectX*> moved;
    std::map<AnimTrack*, std::vector<Led>> rows;
    std::set<const ObjectX*> taken; // whose places new ones have
    bool haveMoved = false;
    for (int i = 0; i < letters.count(); i++) {
        const auto found = m_letters.find(old[i]);
        AnimTrack* track = letters[i] ? getApp()->trackManager->trackOfObject(letters[i]) : nullptr;
        if (!track || found == m_letters.end())
            continue;
        const Vec3 pivot = letters[i]->transform().origin();
        const bool isOwn = letters[i] == old[i];
        const bool isNew = !isOwn && (letters.indexOf(old[i]) >= 0 || !taken.insert(old[i]).second);
        rows[track].push_back({letters[i], &found->second, pivot + shift, isNew, {}});
        moved.append(letters[i]);
        haveMoved |= !isOwn || pivot != found->second.places[0].origin || shift != Vec3();
    }
    if (!haveMoved)
        return Array<ObjectX*>();
    for (const auto& [track, own] : m_tracks)
        for (size_t k = own[0]->stands.size(); k < own[0]->places.size(); k++)
            findLines(own, k);
    for (auto& [track, row] : rows) {
        for (size_t k = 0; k < row[0].old->places.size(); k++)
            leadTrack(row, k);
        for (size_t i = 0; i < row.size(); i++)
            track->setPlacements(*track->home(row[i].letter->ref(), int(i)), row[i].places);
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
