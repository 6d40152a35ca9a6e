// A small filter plug-in for the tests of the image host. It reddens the picture: the first plane moves halfway to full
// value, where mask and selection allow it; all other planes stay. Its stored scene grows by one "+" a run.
//
// The environment variable STAND_IN asks it to misbehave: "cancel", "leak" or "overrun". With "white" it moves all
// planes, as a half transparent white title does, and wants pictures with transparency over white. With "early" it
// stores its scene before it works on the picture. With "overtaken" a second window stores one for in.pam meanwhile.
#include "host/filter_api.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <vector>

namespace
{

constexpr int noMemory = -108, cancelled = -128, badArgument = -30100;
constexpr uint32_t sceneKey = 'Q' << 24 | 'V' << 16 | 'S' << 8 | 'N';

FilterRecord* record;

bool asked(const char* what)
{
    const char* wish = getenv("STAND_IN");
    return wish && strstr(wish, what);
}

// Errors travel as exceptions of type int.
void check(int error)
{
    if (error)
        throw error;
}

template <class Routines>
class Suite
{
public:
    Suite(const char* name, int32_t version) : m_name(name), m_version(version)
    {
        check(record->sSPBasic->AcquireSuite(name, version, &m_routines));
    }
    ~Suite() { record->sSPBasic->ReleaseSuite(m_name, m_version); }
    const Routines* operator->() const { return static_cast<const Routines*>(m_routines); }

private:
    const char* m_name;
    int32_t m_version;
    const void* m_routines = nullptr;
};

struct Descriptor {
    Suite<DescriptorSuite> suite{"Action Descriptor Suite", 2};
    void* items = nullptr;
    ~Descriptor()
    {
        if (items)
            suite->Free(items);
    }
};

std::string readScene()
{
    Descriptor descriptor;
    std::string scene;
    bool has = false;
    int32_t length = 0;
    if (!record->descriptorParameters->descriptor)
        return scene;
    check(descriptor.suite->HandleToDescriptor(record->descriptorParameters->descriptor, &descriptor.items));
    check(descriptor.suite->HasKey(descriptor.items, sceneKey, &has));
    if (has) {
        check(descriptor.suite->GetDataLength(descriptor.items, sceneKey, &length));
        scene.resize(length);
        check(descriptor.suite->GetData(descriptor.items, sceneKey, scene.data()));
    }
    return scene;
}

void writeScene(const std::string& scene)
{
    Descriptor descriptor;
    Suite<HandleSuite> handles("Handle Suite", 2);
    HostHandle& kept = record->descriptorParameters->descriptor;
    HostHandle made;
    check(descriptor.suite->Make(&descriptor.items));
    check(descriptor.suite->PutData(descriptor.items, sceneKey, int32_t(scene.size()), scene.data()));
    check(descriptor.suite->AsHandle(descriptor.items, &made));
    if (kept)
        handles->Dispose(kept);
    kept = made;
}

Rect32 area()
{
    const Rect16& r = record->filterRect;
    return record->bigDocumentData ? record->bigDocumentData->filterRect : Rect32{r.top, r.left, r.bottom, r.right};
}

void request(const Rect32& r)
{
    const Rect16 narrow = {int16_t(r.top), int16_t(r.left), int16_t(r.bottom), int16_t(r.right)};
    const bool empty = r.top == r.bottom;
    record->inRect = record->outRect = narrow;
    record->maskRect = record->haveMask ? narrow : Rect16();
    if (BigDocumentData* big = record->bigDocumentData) {
        big->inRect = big->outRect = r;
        big->maskRect = record->haveMask ? r : Rect32();
    }
    if (!empty)
        check(record->advanceState());
}

// One byte a pixel of the filter rectangle; everything without a selection.
std::vector<uint8_t> readSelection()
{
    const Rect32 all = area();
    const int width = all.right - all.left, height = all.bottom - all.top;
    std::vector<uint8_t> selected(size_t(width) * height, 1);
    ChannelInfo* channel = record->documentInfo->selection;
    if (!channel)
        return selected;
    Suite<ChannelPortsSuite> ports("Photoshop ChannelPorts Suite for Plug-ins", 3);
    Suite<BufferSuite> buffers("Photoshop Buffer Suite for Plug-ins", 1);
    bool can = false;
    check(ports->CanRead(channel->port, &can));
    void* buffer = buffers->New(nullptr, uint32_t(selected.size()));
    check(buffer ? 0 : noMemory);
    const PixelMemory memory = {buffer, width * 8, 8, 0, channel->depth};
    int32_t error = can ? ports->ReadPixelsFromLevel(channel->port, 0, &all, &memory) : badArgument;
    if (!error)
        memcpy(selected.data(), buffer, selected.size());
    buffers->Dispose(&buffer);
    check(error);
    return selected;
}

template <class Sample>
void redden(uint8_t* bytes, Sample full)
{
    Sample value;
    memcpy(&value, bytes, sizeof value);
    value = Sample(value + (full - value) / 2);
    memcpy(bytes, &value, sizeof value);
}

void work()
{
    const Rect32 all = area();
    const int width = record->outTileWidth, height = record->outTileHeight, size = record->depth / 8;
    check(width > 0 && height > 0 ? 0 : badArgument);
    const std::vector<uint8_t> selected = readSelection();
    for (int plane = 0; plane < record->planes; plane++) {
        record->outLoPlane = record->outHiPlane = int16_t(plane);
        for (int top = all.top; top < all.bottom; top += height) {
            for (int left = all.left; left < all.right; left += width) {
                const Rect32 tile = {top, left, std::min(top + height, all.bottom), std::min(left + width, all.right)};
                request(tile);
                for (int y = tile.top; y < tile.bottom && (plane == 0 || asked("white")); y++)
                    for (int x = tile.left; x < tile.right; x++) {
                        const size_t row = y - tile.top, column = x - tile.left;
                        auto sample =
                            static_cast<uint8_t*>(record->outData) + row * record->outRowBytes + column * size;
                        auto mask = static_cast<const uint8_t*>(record->maskData);
                        if ((mask && !mask[row * record->maskRowBytes + column]) ||
                            !selected[size_t(y - all.top) * (all.right - all.left) + (x - all.left)])
                            continue;
                        if (size == 1)
                            redden<uint8_t>(sample, 255);
                        else if (size == 2)
                            redden<uint16_t>(sample, 32768);
                        else
                            redden<float>(sample, 1);
                    }
                if (asked("overrun"))
                    static_cast<uint8_t*>(record->outData)[(tile.right - tile.left) * size] ^= 1;
            }
            record->progressProc(plane * (all.bottom - all.top) + top - all.top + 1,
                                 record->planes * (all.bottom - all.top));
            check(record->abortProc() ? cancelled : 0);
        }
    }
}

// Between the selectors the plug-in keeps one block, in the host's data word.
void dispose(intptr_t* data)
{
    record->handleProcs->disposeProc(reinterpret_cast<HostHandle>(*data));
    *data = 0;
}

}

extern "C" __attribute__((visibility("default"))) void PluginMain(int16_t selector, void* given, intptr_t* data,
                                                                  int16_t* result)
{
    if (selector == 0)
        return;
    record = static_cast<FilterRecord*>(given);
    if (record->bigDocumentData)
        record->bigDocumentData->PluginUsing32BitCoordinates = 1;
    try {
        if (selector == 1) {
            *data = reinterpret_cast<intptr_t>(record->handleProcs->newProc(16));
            check(*data ? 0 : noMemory);
        } else if (selector == 3) {
            check(record->handleProcs->lockProc(reinterpret_cast<HostHandle>(*data), true) ? 0 : noMemory);
            const std::string scene = readScene();
            if (asked("early")) {
                writeScene(scene + "+");
                record->progressProc(0, 1);
            }
            if (asked("overtaken"))
                std::ofstream("in.pam.qvscene") << "theirs";
            work();
            if (!asked("early"))
                writeScene(scene + "+");
            check(asked("cancel") ? cancelled : 0);
            record->handleProcs->unlockProc(reinterpret_cast<HostHandle>(*data));
            if (asked("leak"))
                record->handleProcs->newProc(1);
        } else if (selector == 4) {
            request(Rect32());
        } else if (selector == 5) {
            dispose(data);
        }
    } catch (int error) {
        *result = int16_t(error);
        if (*data)
            dispose(data);
    }
}

// Every mode but bitmap and indexed; the seven filter cases.
extern "C" __attribute__((visibility("default"))) const void* PluginResource(const char* type, int32_t, int32_t* size)
{
    constexpr int32_t vendor = '8' << 24 | 'B' << 16 | 'I' << 8 | 'M', mode = 'm' << 24 | 'o' << 16 | 'd' << 8 | 'e',
                      cases = 'f' << 24 | 'i' << 16 | 'c' << 8 | 'i';
    static std::vector<int32_t> properties = {0, 2, vendor, mode, 0, 4, 0x5FC0, vendor, cases, 0, 7 * 3 * 4};
    properties.resize(11 + 7 * 3, asked("white") ? 4 : 0);
    if (strcmp(type, "PiPL"))
        return nullptr;
    *size = int32_t(properties.size() * sizeof(int32_t));
    return properties.data();
}
