// The settings of a render or of a view. The renderer's own ones are VolmoSceneRenderer::current; every render works
// with a copy.
#pragma once

#include "core/color.h"
#include "core/registry.h"

#include <algorithm>

// A part of a picture, both ends included. Row 0 is the bottom one.
struct PixelArea {
    int x0 = 0, y0 = 0, x1 = -1, y1 = -1;

    bool isEmpty() const { return x0 > x1 || y0 > y1; }
    int width() const { return x1 - x0 + 1; }
    int height() const { return y1 - y0 + 1; }
    PixelArea cut(const PixelArea& other) const // what lies in both
    {
        return {std::max(x0, other.x0), std::max(y0, other.y0), std::min(x1, other.x1), std::min(y1, other.y1)};
    }
};

struct RenderContext {
    enum RendererType { Software = 1, OpenGL = 2 }; // 3 and 4 come from older files and count as Software
    enum GLRenderMode { Wireframe = 0, Shaded = 1, Textured = 2 };

    void assign(const RenderContext& other) { *this = other; }

    // What is drawn
    NamedRef camera;
    int rendererType = Software;
    double outputWidth = 640, outputHeight = 480;                              // of the picture
    double fullWidth = 640, fullHeight = 480;                                  // the shape of the output frame
    double pixelAspect = 1;                                                    // width of a pixel to its height
    double frameShape() const { return pixelAspect * fullWidth / fullHeight; } // width to height
    int aaLevel = 3;                                                           // n × n samples a pixel
    double softness = 0; // radius of a blur over the whole picture
    bool shadows = false;
    int shadowMapSize = 1024;
    bool selectedOnly = false;
    bool middleFrame = false;    // movies at their middle frame
    bool restrictToRect = false; // draw only this part
    PixelArea outputRect;

    // What the result looks like
    bool noAlphaMask = false; // the background is part of the picture
    ColorF background{0.898f, 0.898f, 0.898f, 1};
    bool useBackgroundMedia = false; // the picture of the map "defaultBGImageMap", too
    bool hostBackgroundFlag = false; // which is the host's
    bool keepPremultiplied = false;  // else the colours are straight
    bool showBusyCursor = false;     // and Escape stops the render

    // OpenGL
    int glRenderMode = Textured;
    bool highQualityGL = true;       // several float passes
    bool highQualityTextures = true; // mipmaps
    bool hideRenderWindow = true;

    // Motion blur: as many passes, spread over a time that begins `blurPhase` frames after the frame and lasts
    // `blurShutter` frames. 0 turns it off.
    int blurPasses = 0;
    double blurShutter = 0;
    double blurPhase = 0;

    // Views only
    int displayPathType = 4; // motion paths: 1 dots, 2 lines, 3 both, else none
    bool alphaCheckers = false, actionSafe = false, titleSafe = false, lowerThird = false, upperThird = false;
    bool fieldGrid = false, inside4x3 = false;
    bool groundPlane = true;
    double groundOffset = 0;
    // In pixels of the view, from the top left; -1: none. The mark of a dragged swatch, and the selection band.
    int dropX = -1, dropY = -1, dropWidth = -1, dropHeight = -1;
    int bandX0 = -1, bandY0 = -1, bandX1 = -1, bandY1 = -1;

    // Only stored: one full frame is rendered, whatever they say
    int renderWhat = 1, renderFields = 4, resolution = 1;
    double dpi = 72;
};
