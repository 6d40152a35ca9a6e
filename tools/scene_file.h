// Reads the scene of a project file, or the text of a scene alone.
#pragma once

#include "core/memory_stream.h"
#include "scene/scene.h"

#include <cstdio>
#include <cstring>
#include <fstream>
#include <iterator>
#include <string>

// False when there is no scene with a camera. Messages go to the error output.
inline bool readSceneFile(SceneX& scene, const char* path)
{
    std::ifstream file(path, std::ios::binary);
    const std::string all{std::istreambuf_iterator<char>(file), {}};
    const size_t begin = all.find("begin SceneX"); // which may lie in the block of a project
    const std::string text = all.substr(begin == all.npos ? 0 : all.find('\n', begin) + 1);

    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, text.size() + 1);
    std::memcpy(GlobalLock(block), text.c_str(), text.size() + 1);
    GlobalUnlock(block);
    {
        MemCmdIO io(&scene);
        io.setInput(block, 0);
        io.readBlock(&scene, [] {
            if (*commandMessage)
                std::fprintf(stderr, "%s\n", commandMessage);
        });
    }
    GlobalFree(block);
    scene.connectAllPorts();
    return scene.cameraCount() > 0;
}
