// How saving and loading grow with the scene.
#include "core/memory_stream.h"
#include "ratio.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <memory>

// Writes a scene, reads it and deletes the copy.
static BenchWork roundTrip(int objects)
{
    auto scene = std::make_shared<SceneX>();
    for (int i = 0; i < objects; i++)
        (new ObjectP(scene.get(), "object.1"))->setPrimitiveType(PrimitiveSphere);
    scene->writeAll = 1;
    return {[scene] {
        HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 65536);
        {
            MemCmdIO io(scene.get());
            io.setOutput(block, 0);
            scene->writeBlock(io);
            io.finish();
        }
        SceneX holder;
        {
            MemCmdIO io(&holder);
            io.setInput(block, 0);
            char token[64];
            io.readToken(token, sizeof token); // begin SceneX
            io.readToken(token, sizeof token);
            io.readBlock(&holder, [] {});
        }
        GlobalFree(block);
        keep(holder.objectCount());
    }};
}

static RatioBenchmark sceneText(
    "write, read and delete 3,000 objects / 300", 20, [] { return roundTrip(3000); }, [] { return roundTrip(300); });
