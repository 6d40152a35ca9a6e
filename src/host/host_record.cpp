#include "host/host_record.h"
#include "app/plug.h"
#include "core/folders.h"
#include "core/global_buffer.h"
#include "core/replacing_file.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "host/host_calls.h"
#include "platform/folder_lock.h"
#include "platform/own.h"
#include "platform/paths.h"
#include "scene/scene.h"

#include <new>
#include <string>
#include <vector>

constexpr int32_t sceneKey = fourLetters("QVSN");
constexpr int32_t leadingBytes = 8; // before the text of the scene

namespace
{

// The script parameters while they are open.
struct Descriptor {
    explicit Descriptor(const FilterRecord& record) : suite(record, "Action Descriptor Suite", 2) {}
    ~Descriptor()
    {
        if (items)
            suite->Free(items);
    }

    const HostSuite<DescriptorSuite> suite;
    void* items = nullptr;
};

}

// Answers its length; 0 when no scene is stored.
static int32_t getStoredScene(const FilterRecord& record, GlobalBuffer& text)
{
    Descriptor stored(record);
    checkHost(stored.suite->HandleToDescriptor(record.descriptorParameters->descriptor, &stored.items));
    bool isStored = false;
    int32_t length = 0;
    checkHost(stored.suite->HasKey(stored.items, sceneKey, &isStored));
    if (isStored)
        checkHost(stored.suite->GetDataLength(stored.items, sceneKey, &length));
    if (length <= leadingBytes)
        return 0;
    if (!text.allocate(size_t(length)))
        throw std::bad_alloc();
    checkHost(stored.suite->GetData(stored.items, sceneKey, text.data()));
    return length;
}

// False when no scene is stored.
static bool loadStoredScene(const FilterRecord& record, QuorvanePlug& plug)
{
    GlobalBuffer text;
    if (!getStoredScene(record, text))
        return false;
    checkHost(plug.loadSceneFromMemory(text.block()));
    return true;
}

bool readSceneFromDescriptor(const FilterRecord& record, PluginState& state)
{
    const DescriptorParameters* kept = record.descriptorParameters;
    if (!kept || !kept->descriptor) {
        state.app->mayWriteRecord = true;
        return state.firstRun;
    }
    const bool showWindow = kept->playInfo == 1;
    VolmoSceneManager& scenes = *state.app->sceneManager;
    const auto hasCamera = [&] { return scenes.currentScene && scenes.currentScene->findCamera("dflt_cam"); };
    try {
        state.hadScene = loadStoredScene(record, *state.plug);
        state.app->mayWriteRecord = !state.hadScene || hasCamera();
    } catch (...) { // mayWriteRecord is still off
    }
    if (!state.app->mayWriteRecord) {
        if (!showWindow)
            throw HostError{BadParameters};
        if (!hasCamera())
            scenes.loadScene(nullptr, false, false, false, true);
    }
    return showWindow;
}

// False when there is no room for it.
static bool writeNewFile(const FilePath& folder, const void* text, int32_t length, FilePath& path)
{
    const plat::FolderLock lock(plat::toLinux(folder.text())); // each of several windows finds a number of its own
    int number = 1;
    do
        folder.join(path, ("Damaged Scene " + std::to_string(number++) + ".qvscene").c_str());
    while (path.exists());
    ReplacingFile file(path);
    return !file.openWrite() && file.write(text, length) == length && !file.commit();
}

bool rescueStoredScene(const FilterRecord& record)
{
    GlobalBuffer text;
    const int32_t length = getStoredScene(record, text);
    FilePath documents, path;
    userDocumentsPath(documents, productFolder, nullptr, true);
    std::vector<std::string> folders = {documents.text()};
    for (const std::string& spare : plat::spareFolders())
        folders.push_back(plat::fromLinux(spare.c_str()));
    for (const std::string& folder : folders)
        if (writeNewFile(folder.c_str(), text.data(), length, path)) {
            const std::string message = "The damaged scene that was stored before is kept as:\r";
            getApp()->showMessage((message + path.text()).c_str());
            return true;
        }
    return false;
}

void writeSceneToDescriptor(const FilterRecord& record, QuorvanePlug& plug)
{
    DescriptorParameters* kept = record.descriptorParameters;
    if (!kept)
        return;
    int size = 0;
    const std::unique_ptr<char[]> text = plug.saveSceneToMemory(size);
    checkHost(text ? 0 : BadParameters);

    const HostSuite<HandleSuite> handles(record, "Handle Suite", 2);
    Descriptor made(record);
    HostHandle handle = nullptr;
    checkHost(made.suite->Make(&made.items));
    checkHost(made.suite->PutData(made.items, sceneKey, size, text.get()));
    checkHost(made.suite->AsHandle(made.items, &handle));
    if (kept->descriptor)
        handles->Dispose(kept->descriptor);
    kept->descriptor = handle;
    kept->recordInfo = 0; // a replay shows the window only when it is asked to
}
