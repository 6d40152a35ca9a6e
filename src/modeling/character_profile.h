// The outline of one character of a text block. It is saved with the scene, which therefore shows its text without the
// font.
#pragma once

#include "modeling/outline_profiles.h"
#include "modeling/text_block.h"

class ProfileT : public OutlineProfile
{
public:
    ProfileT(SceneX* scene, const char* name, TextBlock* block = nullptr, int charIndex = 0);
    ProfileT(SceneX* scene, const char* name, ProfileT& other);  // of the same character
    ProfileT(SceneX* scene, ProfileT& other, CopyMode copyMode); // of the block with the same name in that scene
    Profile* copyTo(SceneX* scene, CopyMode copyMode) override { return new ProfileT(scene, *this, copyMode); }

    TextBlock* textBlock() const { return memberAs<TextBlock>(m_block); } // null when it is gone
    void setTextBlock(TextBlock* block);
    int charIndex() const { return m_charIndex; }
    void setCharIndex(int i) { m_charIndex = i; }
    TextChar* textChar() const; // null when there is none

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ProfileT"; }

private:
    NamedRef m_block;
    int m_charIndex;
};

// The profile of an object that shows a character; null for all other members.
ProfileT* characterProfile(SceneMember* member);
inline bool isTextCharacterObject(SceneMember* member)
{
    return characterProfile(member);
}
