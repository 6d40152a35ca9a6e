// All that scenes, animation and renderer ask of the application. Without one, as in tests, they get these answers.
#pragma once

#include "core/color.h"

class Object;
class SceneX;
class qvGLWindow;
class qvRect;

class RenderHost
{
public:
    virtual ~RenderHost() = default;

    virtual SceneX* currentScene() { return nullptr; }
    virtual bool isCameraOffline() { return false; } // the tracks leave the cameras alone
    virtual bool isTimelinePlaying() { return false; }

    // What the tracks of the current scene say about its objects.
    virtual bool isObjectShown(Object&) { return true; }      // in views
    virtual bool isObjectRenderable(Object&) { return true; } // in renders
    virtual void applyTrackVisibility() {}                    // sets the hidden flags

    virtual Object* presetObject(const char* /*name*/) { return nullptr; } // of the built-in library

    // The window that stands for a long render, not shown yet; the renderer deletes it. Null: it can't be made.
    virtual bool hasRenderWindows() { return false; }
    virtual qvGLWindow* makeRenderWindow(const qvRect& /*frame*/, const char* /*title*/, const ColorF& /*fill*/)
    {
        return nullptr;
    }

    // The wind, for cloth
    virtual double windSpeedAt(int /*frame*/) { return 11; }
    virtual double windDirAngle() { return -85; }   // degrees
    virtual double windDirElevation() { return 5; } // degrees
    virtual double gravity() { return 9.8; }
    virtual bool simulationOn() { return true; }
};

void setRenderHost(RenderHost* host); // null: none; it stays the caller's
RenderHost& renderHost();
