#include "document/letters.h"

#include "anim/anim_track.h"
#include "anim/placement.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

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

// ---- Pivots

// Where a step to the right leads in a line of letters, though each of them may be turned in its own place: most pairs
// agree on it. Nothing when they don't stand in a line.
static std::optional<Vec3> stepAlongLine(const std::vector<Placement>& letters)
{
    std::vector<Vec3> steps;
    for (size_t i = 1; i < letters.size(); i++) {
        const Matrix4 own = letters[i].transform().matrix();
        for (size_t j = 0; j < i; j++) {
            const Vec3 way = letters[i].origin - letters[j].origin;
            if (std::abs(way.x) > std::abs(way.y)) // else one stands below the other
                steps.push_back((letters[i].place() - letters[j].place() - own.axis(1) * way.y - own.axis(2) * way.z) *
                                (1 / way.x));
        }
    }
    if (steps.empty())
        return {};
    const auto median = [&](double Vec3::*part) {
        const auto middle = steps.begin() + std::ptrdiff_t(steps.size() / 2);
        std::nth_element(steps.begin(), middle, steps.end(),
                         [part](const Vec3& a, const Vec3& b) { return a.*part < b.*part; });
        return (*middle).*part;
    };
    const Vec3 step(median(&Vec3::x), median(&Vec3::y), median(&Vec3::z));
    const auto agreeing = std::count_if(steps.begin(), steps.end(),
                                        [&](const Vec3& other) { return length(other - step) < 0.05 * length(step); });
    return size_t(agreeing) * 2 > steps.size() ? std::optional(step) : std::nullopt;
}

struct NewPivot {
    ObjectX* letter;
    Vec3 pivot;
};

// With its matrix kept, a letter that gets another pivot moves within that matrix. What then leads it to the line, and
// along it by `shift`:
static std::vector<Vec3> waysToLine(const std::vector<Placement>& before, const std::vector<NewPivot>& letters,
                                    double shift)
{
    const std::optional<Vec3> step = stepAlongLine(before);
    std::vector<Vec3> ways(letters.size());
    for (size_t i = 0; i < letters.size(); i++) {
        const Vec3 own = before[i].transform().matrix().axis(0);
        if (step && length(*step - own) > 0.0001)
            ways[i] = (*step - own) * (letters[i].pivot.x - before[i].origin.x);
        ways[i] += step.value_or(own) * shift;
    }
    return ways;
}

// At home and in every pose
static void movePivots(AnimTrack& track, std::vector<NewPivot> letters, double shift)
{
    std::erase_if(letters, [&](const NewPivot& moved) { return !track.home(moved.letter->ref()); });
    std::vector<std::vector<Placement>> placements; // of each letter
    for (const NewPivot& moved : letters)
        placements.push_back(track.placements(*track.home(moved.letter->ref())));
    for (size_t k = 0; !letters.empty() && k < placements[0].size(); k++) {
        std::vector<Placement> together;
        for (const auto& own : placements)
            together.push_back(own[k]);
        const std::vector<Vec3> ways = waysToLine(together, letters, shift);
        for (size_t i = 0; i < letters.size(); i++) {
            placements[i][k].setPivot(letters[i].pivot);
            placements[i][k].translation += ways[i];
        }
    }
    for (size_t i = 0; i < letters.size(); i++)
        track.setPlacements(*track.home(letters[i].letter->ref()), placements[i]);
}

static void movePivots(const std::vector<NewPivot>& letters, double shift)
{
    std::vector<Placement> present;
    for (const NewPivot& moved : letters)
        present.emplace_back(moved.letter->transform());
    const std::vector<Vec3> ways = waysToLine(present, letters, shift);
    for (size_t i = 0; i < letters.size(); i++) {
        Transform& place = letters[i].letter->transform();
        const Matrix4 matrix = place.matrix() * Matrix4().setTranslation(ways[i]);
        place.setOrigin(letters[i].pivot);
        place.setMatrix(matrix);
    }
    for (SceneMember* track : letters[0].letter->scene()->members(AnimTrackMember))
        movePivots(*static_cast<AnimTrack*>(track), letters, shift);
}

// ---- Outlines

double outlineOffset(const TextBlock& block, int alignment)
{
    return alignment == 1 ? block.maxWidth * 0.5 : alignment == 2 ? -block.maxWidth * 0.5 : 0;
}

bool shapeLetters(TextBlock& block, const Array<ObjectX*>& letters, int alignmentBefore)
{
    const double left = outlineOffset(block, block.alignmentSummary()),
                 shift = outlineOffset(block, alignmentBefore) - left;
    bool isMissing = false, isMoved = false;
    std::vector<NewPivot> pivots;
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
        const Vec3 old = letters[i]->transform().origin(),
                   pivot = box.xmin > box.xmax ? Vec3(x + character.width / 2, y, old.z)
                                               : Vec3((box.xmin + box.xmax) / 2, (box.ymin + box.ymax) / 2, old.z);
        const bool moves = std::max(std::abs(pivot.x - old.x), std::abs(pivot.y - old.y)) > 0.001;
        pivots.push_back({letters[i], moves ? pivot : old});
        isMoved |= moves;
    }
    if (isMoved || shift)
        movePivots(pivots, shift);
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
