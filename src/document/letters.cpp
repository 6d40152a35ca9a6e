#include "document/letters.h"

#include "anim/anim_track.h"
#include "modeling/character_profile.h"
#include "modeling/extruded_object.h"
#include "scene/scene.h"

#include <algorithm>
#include <cmath>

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

bool shapeLetters(TextBlock& block, const Array<ObjectX*>& letters)
{
    const int alignment = block.alignmentSummary();
    const double left = alignment == 1 ? block.maxWidth * 0.5 : alignment == 2 ? -block.maxWidth * 0.5 : 0;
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
        if (std::max(std::abs(pivot.x - old.x), std::abs(pivot.y - old.y)) > 0.001) {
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
