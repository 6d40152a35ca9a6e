#include "scene/globals.h"

int changeCounter = 0;
double currentAnimationSeconds = 0;
unsigned char saveModeFlag = 0;
unsigned char legacyThumbnailRows = 0;

static TextureCache* (*textureSource)() = nullptr;

int nextChangeStamp()
{
    changeCounter = static_cast<int>(static_cast<unsigned>(changeCounter) + 1); // wraps after 2^32 changes
    return changeCounter;
}

TextureCache* sceneTextures()
{
    return textureSource ? textureSource() : nullptr;
}

void setSceneTextures(TextureCache* (*answer)())
{
    textureSource = answer;
}
