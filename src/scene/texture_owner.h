// What the texture cache makes textures for: image files, and materials with tones of their own.
#pragma once

class CachedTexture;

struct TextureOwner {
    TextureOwner() = default;
    TextureOwner(const TextureOwner&) = delete;
    TextureOwner& operator=(const TextureOwner&) = delete;
    ~TextureOwner() { releaseTexture(); }

    void releaseTexture(); // back to the cache, which keeps only the host's pictures

    CachedTexture* textureEntry = nullptr; // the cache's; it sets this, and clears it when the texture goes
};
