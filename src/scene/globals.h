// What the scene shares with the rest of the program: the stamp counter of the ports, the time at which movies are
// shown, the two switches of the thumbnail text, and the way to the texture cache. Plus the codes used everywhere.
#pragma once

class SceneX;
class TextureCache;

// The kind of a member. The numbers are stored in undo steps and used as refresh codes.
enum MemberType {
    ObjectMember = 0,
    ObjectXStyleMember = 1,
    LightMember = 2,
    CameraMember = 3,
    GroupMember = 4,
    ImageMapMember = 5,
    ImageFileMember = 6,
    MaterialMember = 7,
    ProfileMember = 8,
    RootMember = 9,
    AnimGlobalsMember = 10,
    AnimTrackMember = 11,
    TextBlockMember = 14
};

// How fine a mesh is asked for. Passed as int.
enum RenderQuality {
    PreviewQuality = 0, // the interactive views
    FinalQuality = 1,   // the final render
    FlatQuality = 2     // flat views of outlines
};

extern int changeCounter; // last stamp given out
int nextChangeStamp();

extern double currentAnimationSeconds;
extern unsigned char saveModeFlag;        // 1: thumbnails are written as text, not as bytes
extern unsigned char legacyThumbnailRows; // 1: the text that is read holds thumbnails of the older layout

// The texture cache, or null: maps then have no picture. The application enters the function that answers.
TextureCache* sceneTextures();
void setSceneTextures(TextureCache* (*answer)());
