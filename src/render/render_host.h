// All that the renderer asks of the application. Without one, as in tests, it gets the answers given here.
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
};

void setRenderHost(RenderHost* host); // null: none; it stays the caller's
RenderHost& renderHost();
