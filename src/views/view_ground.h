// What an OpenGL view shows while there is no scene to draw.
#pragma once

#include "ui/color.h"

class qvGLWindow;

extern bool glDrawing; // clear: OpenGL views only show their ground
// Fills a view with the background colour when that is all there is to paint: glDrawing is clear, or there is no scene
// or camera. Whether it did. Every OpenGL view of the set-up window asks it first.
bool paintGroundOnly(qvGLWindow& view);
qvColor viewGround(); // the background colour
