// The letters of a 3D text: the extruded objects that show its characters. text_objects.cpp makes them,
// text_refresh.cpp keeps them in step with their text.
#pragma once

#include "anim/placement.h"

#include <map>
#include <vector>

class AnimTrack;
class ObjectX;
class SceneMember;
class TextBlock;

// Lists of letters have one object for each character, null for one without.

// How far to the right of the layout the outlines are: text that is all on the left begins at 0, and text that is all
// on the right ends there. Alignments are those of TextBlock::alignmentSummary.
double outlineOffset(const TextBlock& block, int alignment);

// Gives the letters outlines and pivots where the layout has put the characters. Their matrices stay.
// The fonts of the block are loaded. True when one of them lacks a character that is typed with a single key.
bool shapeLetters(TextBlock& block, const Array<ObjectX*>& letters);

// Where the letters of a text stand on their tracks before it changes. In each pose a letter stands on a line, which
// has a matrix: where the layout then moves the letter, that matrix moves it there. Its turn and size are its own. On
// an arch letters have no line in common, and follow one another.
class LetterPlaces
{
public:
    explicit LetterPlaces(const TextBlock& block);
    // Gives each letter of the changed text the places of an old one (or its own), led on to its pivot, and `shift`
    // further in the layout. Returns those that have moved.
    Array<ObjectX*> lead(const Array<ObjectX*>& letters, const Array<ObjectX*>& old, const Vec3& shift);

    const int alignment; // TextBlock::alignmentSummary

private:
    struct Letter {
        std::vector<Placement> places; // as in AnimTrack::placements
        std::vector<Matrix4> lines;    // their matrices, found when letters are led: most changes move none
        std::vector<bool> onArch;      // with others of its track
    };
    struct Led {
        ObjectX* letter;
        const Letter* old;
        Vec3 way; // in the layout
        bool isNew, stays;
        std::vector<Placement> places;
    };
    static void leadTrack(std::vector<Led>& letters, size_t k);
    static void leadOnArch(const std::vector<Led>& letters, size_t k, std::vector<const Letter*>& models,
                           std::vector<Vec3>& goals);
    static void findLines(const std::vector<Letter*>& letters, size_t k);

    std::map<const SceneMember*, Letter> m_letters;
    std::map<const AnimTrack*, std::vector<Letter*>> m_tracks;
};

// For a text that was read. Files don't tell whether its blanks have objects. Those of older versions have an Origin
// that the outlines of the letters contain: it goes into the placements, for new outlines are made without it.
void takeReadText(TextBlock& block);

// Numbers the letters, and lists them in the scene one after the other, from that position on.
void orderLetters(TextBlock& block, const Array<ObjectX*>& letters, int position);

// The texts of the letters among the objects, then the objects: in this order an undo step makes them anew.
Array<SceneMember*> withTheirTexts(const Array<SceneMember*>& objects);
