// Between the image host and the application: starts a run, turns the scene into bytes and back, and renders the frame.
#pragma once

#include "platform/api.h"

#include <memory>

class RasterImage;

// Tells the host's scripts which filter a record belongs to.
constexpr char pluginIdentity[] = "quorvane.volumora.filter";

class QuorvanePlug
{
public:
    QuorvanePlug();          // installs the support files that are missing
    virtual ~QuorvanePlug(); // leaves the application alone
    QuorvanePlug(const QuorvanePlug&) = delete;
    QuorvanePlug& operator=(const QuorvanePlug&) = delete;

    // Makes the application, and with 0 initialises it and loads the start-up scene. 0, or what failed; it may throw
    // std::bad_alloc. What was made then stays until destroyApp.
    virtual int start(int arg);
    virtual int destroyApp(); // 0

    // The scene as the host keeps it, a new copy of `size` bytes. Null and 0 when it can't be written. The first
    // eight bytes mean nothing.
    std::unique_ptr<char[]> saveSceneToMemory(int& size);
    // 0, or what stopped the reading; then the document holds what could be read.
    int loadSceneFromMemory(HGLOBAL block);

    // True for OK, false for Cancel.
    bool runSetupWindow(const char* title);

    // The current frame in the renderer's output size, a new image of kind ARGBFloat for the caller to delete. Null
    // when there is none.
    virtual RasterImage* renderFrame(bool useGL);
};

// The filter: always renders with OpenGL, and tidies the scene around it.
class VolumoraPlug : public QuorvanePlug
{
public:
    RasterImage* renderFrame(bool useGL) override;
};

VolumoraPlug* newVolumoraPlug(int kind); // 3, the filter; the caller deletes it
