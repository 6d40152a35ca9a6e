// The letters of a 3D text: the extruded objects that show its characters. text_objects.cpp makes them,
// text_refresh.cpp keeps them in step with their text.
#pragma once

#include "anim/placement.h"

#include <map>
#include <span>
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
// has a matrix: that of the title, or of a word that was turned as one. On an arch each letter has its own. Where the
// layout moves them, the title's matrix leads the middle of those that stand together, and their own lead what each
// goes further. The turn and size of a letter are its own.
class LetterPlaces
{
public:
    explicit LetterPlaces(const TextBlock& block);
    // Gives each letter of the changed text the places of an old one (or its own), led on to its pivot, and `shift`
    // further in the layout. Returns those it led: none when the layout has moved none.
    Array<ObjectX*> lead(const Array<ObjectX*>& letters, const Array<ObjectX*>& old, const Vec3& shift);

    const int alignment; // TextBlock::alignmentSummary

private:
    struct Stand { // in a pose
        int line;  // its number; -1 for none, or on an arch
        Matrix4 matrix;
    };
    struct Letter {
        std::vector<Placement> places; // as in AnimTrack::placements
        std::vector<Stand> stands;     // found when letters are led: most changes move none
    };
    struct Led {
        ObjectX* letter;
        const Letter* old;
        Vec3 pivot; // in the layout
        bool isNew; // and has not the place of one that was deleted
        std::vector<Placement> places;
        // At the pose to which it is led
        const Letter* model = nullptr; // as which it is turned
        Vec3 goal = {};
    };
    static void findLines(const std::vector<Letter*>& letters, size_t k);
    static Matrix4 titleOf(const std::vector<Led>& letters, size_t k);
    static void leadTogether(std::span<Led> letters, const Matrix4& title, size_t k);
    static void leadTrack(std::vector<Led>& letters, size_t k);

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
