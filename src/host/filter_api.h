// What passes between the image host and a filter plug-in. Both sides compile this text: natural alignment, C linkage.
//
// The host calls PluginMain with the selectors 0 about, 1 parameters, 2 prepare, 3 start, 4 continue and 5 finish.
// `data` is the plug-in's own value, kept from one selector to the next; a result other than 0 ends the run.
#pragma once

#include <cstdint>

struct Rect16 {
    int16_t top, left, bottom, right;
};
struct Rect32 {
    int32_t top, left, bottom, right;
}; // bottom, right exclusive
typedef struct HostBlock* HostHandle;
struct HandleProcs {
    HostHandle (*newProc)(int32_t size);
    void* (*lockProc)(HostHandle, bool moveHigh);
    void (*unlockProc)(HostHandle);
    void (*disposeProc)(HostHandle);
};
struct BasicSuite {
    int32_t (*AcquireSuite)(const char* name, int32_t version, const void** suite);
    int32_t (*ReleaseSuite)(const char* name, int32_t version);
};
struct DescriptorParameters {
    HostHandle descriptor;
    int16_t playInfo, recordInfo;
};
struct ChannelInfo {
    void* port;
    int32_t depth;
};
struct DocumentInfo {
    ChannelInfo* selection;
};
struct BigDocumentData {
    int32_t PluginUsing32BitCoordinates;
    Rect32 filterRect, inRect, outRect, maskRect;
};
struct FilterRecord {
    BasicSuite* sSPBasic;
    HandleProcs* handleProcs;
    HostHandle parameters;
    Rect16 filterRect, inRect, outRect, maskRect;
    int16_t planes, imageMode, inLoPlane, inHiPlane, outLoPlane, outHiPlane, outTileWidth, outTileHeight;
    int32_t depth, maxSpace, bufferSpace, inputRate, maskRate, inRowBytes, outRowBytes, maskRowBytes;
    void *inData, *outData, *maskData;
    bool haveMask;
    int16_t (*advanceState)();
    void (*progressProc)(int32_t done, int32_t total);
    bool (*abortProc)();
    DescriptorParameters* descriptorParameters;
    DocumentInfo* documentInfo;
    BigDocumentData* bigDocumentData;
};
struct AboutRecord {
    BasicSuite* sSPBasic;
};
extern "C" {
void PluginMain(int16_t selector, void* record, intptr_t* data, int16_t* result);
const void* PluginResource(const char* type, int32_t id, int32_t* size); // 'PiPL' and 'aete' for the host
}

// "Photoshop ChannelPorts Suite for Plug-ins", 3            "Photoshop Buffer Suite for Plug-ins", 1
struct PixelMemory {
    void* data;
    int32_t rowBits, colBits, bitOffset, depth;
};
struct ChannelPortsSuite {
    int32_t (*CanRead)(void* port, bool* can);
    int32_t (*ReadPixelsFromLevel)(void* port, int32_t level, const Rect32*, const PixelMemory*);
};
struct BufferSuite {
    void* (*New)(const uint32_t* wanted, uint32_t minimum);
    void (*Dispose)(void** buffer);
};
// "Action Descriptor Suite", 2                              "Handle Suite", 2
struct DescriptorSuite {
    int32_t (*Make)(void** out);
    int32_t (*Free)(void*);
    int32_t (*HasKey)(void*, uint32_t key, bool* has);
    int32_t (*GetDataLength)(void*, uint32_t key, int32_t*);
    int32_t (*GetData)(void*, uint32_t key, void* out);
    int32_t (*PutData)(void*, uint32_t key, int32_t length, const void*);
    int32_t (*AsHandle)(void*, HostHandle* copy);
    int32_t (*HandleToDescriptor)(HostHandle, void** out);
};
struct HandleSuite {
    void (*Dispose)(HostHandle);
};
