#include "imagehost/services.h"
#include "imagehost/guarded.h"
#include "imagehost/new_file.h"

#include <algorithm>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <utility>

struct HostBlock : Guarded {
    using Guarded::Guarded;
};

namespace
{

constexpr int32_t noMemory = -108, badArgument = -30100;
constexpr uint32_t sceneKey = 'Q' << 24 | 'V' << 16 | 'S' << 8 | 'N';

using Record = std::map<uint32_t, std::string>; // raw data by key

// What the plug-in holds at present.
std::map<HostBlock*, std::unique_ptr<HostBlock>> blocks;
std::map<void*, std::unique_ptr<Guarded>> buffers;
std::map<void*, std::unique_ptr<Record>> records;
int breaches = 0;

struct {
    std::string routine;
    int call = 1, calls = 0;
    int32_t code = 0;
} failure;

// Enters an object in its account; the address is what the plug-in gets.
template <class Account, class Object>
Object* lend(Account& account, std::unique_ptr<Object> object)
{
    Object* address = object.get();
    account[address] = std::move(object);
    return address;
}

// ---- Memory blocks

HostBlock* liveBlock(HostHandle handle, const char* routine)
{
    if (blocks.count(handle))
        return handle;
    reportBreach(routine);
    return nullptr;
}

HostHandle newBlock(int32_t size)
{
    if (size < 0 || plannedFailure("newProc"))
        return nullptr;
    auto block = std::make_unique<HostBlock>(size);
    if (!block->made())
        return nullptr;
    memset(block->data(), 0, size);
    return lend(blocks, std::move(block));
}

void* lockBlock(HostHandle handle, bool)
{
    HostBlock* block = plannedFailure("lockProc") ? nullptr : liveBlock(handle, "lockProc");
    return block ? block->data() : nullptr;
}

void unlockBlock(HostHandle handle)
{
    liveBlock(handle, "unlockProc");
}

// ---- Buffers

void* newBuffer(const uint32_t* wanted, uint32_t minimum)
{
    if (plannedFailure("New"))
        return nullptr;
    for (uint32_t size : {wanted ? std::max(*wanted, minimum) : minimum, minimum}) {
        auto buffer = std::make_unique<Guarded>(size);
        if (!buffer->made())
            continue;
        void* data = buffer->data();
        buffers[data] = std::move(buffer);
        return data;
    }
    return nullptr;
}

void disposeBuffer(void** buffer)
{
    auto found = buffers.find(buffer ? *buffer : nullptr);
    if (found == buffers.end())
        return reportBreach("Dispose");
    if (!found->second->intact())
        reportBreach("buffer");
    buffers.erase(found);
    *buffer = nullptr;
}

// ---- Records. In a block they are a row of items: key, length, data.

Record* liveRecord(void* record, const char* routine)
{
    if (records.count(record))
        return static_cast<Record*>(record);
    reportBreach(routine);
    return nullptr;
}

int32_t makeRecord(void** out)
{
    if (int32_t error = plannedFailure("Make"))
        return error;
    *out = lend(records, std::make_unique<Record>());
    return 0;
}

int32_t freeRecord(void* given)
{
    Record* record = liveRecord(given, "Free");
    if (!record)
        return badArgument;
    records.erase(record);
    return plannedFailure("Free");
}

// Finds an item for the routines that read one.
int32_t findItem(const char* routine, void* given, uint32_t key, const std::string** item)
{
    if (int32_t error = plannedFailure(routine))
        return error;
    Record* record = liveRecord(given, routine);
    if (!record)
        return badArgument;
    auto found = record->find(key);
    *item = found == record->end() ? nullptr : &found->second;
    return 0;
}

int32_t hasKey(void* record, uint32_t key, bool* has)
{
    const std::string* item = nullptr;
    int32_t error = findItem("HasKey", record, key, &item);
    *has = item;
    return error;
}

int32_t getDataLength(void* record, uint32_t key, int32_t* length)
{
    const std::string* item = nullptr;
    int32_t error = findItem("GetDataLength", record, key, &item);
    *length = item ? int32_t(item->size()) : 0;
    return error ? error : item ? 0 : badArgument;
}

int32_t getData(void* record, uint32_t key, void* out)
{
    const std::string* item = nullptr;
    int32_t error = findItem("GetData", record, key, &item);
    if (item)
        memcpy(out, item->data(), item->size());
    return error ? error : item ? 0 : badArgument;
}

int32_t putData(void* given, uint32_t key, int32_t length, const void* data)
{
    if (int32_t error = plannedFailure("PutData"))
        return error;
    Record* record = liveRecord(given, "PutData");
    if (!record || length < 0)
        return badArgument;
    (*record)[key].assign(static_cast<const char*>(data), length);
    return 0;
}

HostHandle blockOf(const Record& record)
{
    std::string text;
    for (const auto& [key, data] : record) {
        const uint32_t head[] = {key, uint32_t(data.size())};
        text.append(reinterpret_cast<const char*>(head), sizeof head) += data;
    }
    auto block = std::make_unique<HostBlock>(text.size());
    if (!block->made())
        return nullptr;
    memcpy(block->data(), text.data(), text.size());
    return lend(blocks, std::move(block));
}

bool parseRecord(const HostBlock& block, Record& record)
{
    const uint8_t *at = block.data(), *end = at + block.size();
    uint32_t head[2];
    while (at < end) {
        if (size_t(end - at) < sizeof head)
            return false;
        memcpy(head, at, sizeof head);
        at += sizeof head;
        if (size_t(end - at) < head[1])
            return false;
        record[head[0]].assign(reinterpret_cast<const char*>(at), head[1]);
        at += head[1];
    }
    return true;
}

int32_t asHandle(void* given, HostHandle* copy)
{
    if (int32_t error = plannedFailure("AsHandle"))
        return error;
    Record* record = liveRecord(given, "AsHandle");
    *copy = record ? blockOf(*record) : nullptr;
    return !record ? badArgument : *copy ? 0 : noMemory;
}

int32_t handleToRecord(HostHandle handle, void** out)
{
    if (int32_t error = plannedFailure("HandleToDescriptor"))
        return error;
    auto record = std::make_unique<Record>();
    HostBlock* block = liveBlock(handle, "HandleToDescriptor");
    if (!block || !parseRecord(*block, *record))
        return badArgument;
    *out = lend(records, std::move(record));
    return 0;
}

// ---- The selection channel

int32_t canRead(void* port, bool* can)
{
    *can = port;
    return plannedFailure("CanRead");
}

int32_t readPixels(void* port, int32_t level, const Rect32* area, const PixelMemory* memory)
{
    if (int32_t error = plannedFailure("ReadPixelsFromLevel"))
        return error;
    auto selection = static_cast<const Selection*>(port);
    if (!selection || level || area->top < 0 || area->left < 0 || area->bottom > selection->height ||
        area->right > selection->width || memory->depth != 8 || memory->rowBits % 8 || memory->colBits % 8 ||
        memory->bitOffset % 8)
        return badArgument;
    for (int y = area->top; y < area->bottom; y++) {
        uint8_t* out = static_cast<uint8_t*>(memory->data) + memory->bitOffset / 8 +
                       ptrdiff_t(y - area->top) * (memory->rowBits / 8);
        for (int x = area->left; x < area->right; x++)
            out[ptrdiff_t(x - area->left) * (memory->colBits / 8)] = selection->bytes[size_t(y) * selection->width + x];
    }
    return 0;
}

// ---- Suites

const ChannelPortsSuite channelPorts = {canRead, readPixels};
const BufferSuite bufferSuite = {newBuffer, disposeBuffer};
const DescriptorSuite descriptorSuite = {makeRecord, freeRecord, hasKey,   getDataLength,
                                         getData,    putData,    asHandle, handleToRecord};
const HandleSuite handleSuite = {disposeBlock};

struct Suite {
    const char* name;
    int32_t version;
    const void* routines;
    bool mayStay; // a plug-in may hold it for the rest of the process
    int acquired = 0;
} suites[] = {
    {"Photoshop ChannelPorts Suite for Plug-ins", 3, &channelPorts, false},
    {"Photoshop Buffer Suite for Plug-ins", 1, &bufferSuite, false},
    {"Action Descriptor Suite", 2, &descriptorSuite, true},
    {"Handle Suite", 2, &handleSuite, true},
};

Suite* findSuite(const char* name, int32_t version)
{
    for (Suite& suite : suites)
        if (!strcmp(suite.name, name) && suite.version == version)
            return &suite;
    return nullptr;
}

int32_t acquireSuite(const char* name, int32_t version, const void** routines)
{
    if (int32_t error = plannedFailure("AcquireSuite"))
        return error;
    Suite* suite = findSuite(name, version);
    if (!suite)
        return badArgument;
    suite->acquired++;
    *routines = suite->routines;
    return 0;
}

int32_t releaseSuite(const char* name, int32_t version)
{
    Suite* suite = findSuite(name, version);
    if (!suite || !suite->acquired) {
        reportBreach("ReleaseSuite");
        return badArgument;
    }
    suite->acquired--;
    return plannedFailure("ReleaseSuite");
}

}

HandleProcs handleProcs = {newBlock, lockBlock, unlockBlock, disposeBlock};
BasicSuite basicSuite = {acquireSuite, releaseSuite};

void disposeBlock(HostHandle handle)
{
    HostBlock* block = liveBlock(handle, "disposeProc");
    if (!block)
        return;
    if (!block->intact())
        reportBreach("block");
    blocks.erase(block);
}

HostHandle makeRecord(const std::string& scene)
{
    return blockOf({{sceneKey, scene}});
}

bool readRecord(HostHandle handle, std::string& scene)
{
    Record record;
    if (!blocks.count(handle) || !parseRecord(*handle, record) || !record.count(sceneKey))
        return false;
    scene = record[sceneKey];
    return true;
}

int countLent()
{
    size_t lent = blocks.size() + buffers.size() + records.size();
    for (const Suite& suite : suites)
        lent += suite.mayStay ? 0 : suite.acquired;
    return int(lent);
}

int takeBreaches()
{
    for (const auto& [handle, block] : blocks)
        if (!block->intact())
            reportBreach("block");
    for (const auto& [data, buffer] : buffers)
        if (!buffer->intact())
            reportBreach("buffer");
    return std::exchange(breaches, 0);
}

void reportBreach(const char* what)
{
    breaches++;
    logLine("breach %s", what);
}

// ---- Failures on demand

bool planFailure(const std::string& text)
{
    static const char* const routines[] = {"newProc",      "lockProc", "advanceState", "AcquireSuite",
                                           "ReleaseSuite", "New",      "CanRead",      "ReadPixelsFromLevel",
                                           "Make",         "Free",     "HasKey",       "GetDataLength",
                                           "GetData",      "PutData",  "AsHandle",     "HandleToDescriptor",
                                           "tile"};
    size_t colon = text.find(':'), equals = text.find('=');
    failure.routine = text.substr(0, std::min(colon, equals));
    failure.call = colon == std::string::npos ? 1 : atoi(text.c_str() + colon + 1);
    failure.code = equals == std::string::npos ? noMemory : atoi(text.c_str() + equals + 1);
    return failure.call > 0 && failure.code &&
           std::any_of(std::begin(routines), std::end(routines), [](const char* r) { return failure.routine == r; });
}

int32_t plannedFailure(const char* routine)
{
    if (failure.routine != routine || ++failure.calls != failure.call)
        return 0;
    logLine("fail %s %d", routine, failure.code);
    return failure.code;
}

// ---- Log

static FILE* logFile = nullptr;

void openLog(const std::string& path)
{
    logFile = fopen(path.c_str(), "w");
    if (!logFile)
        failBySystem(path);
    setvbuf(logFile, nullptr, _IOLBF, BUFSIZ); // whole lines, also when the plug-in ends the process
}

void logLine(const char* format, ...)
{
    if (!logFile)
        return;
    va_list values;
    va_start(values, format);
    vfprintf(logFile, format, values);
    va_end(values);
    fputc('\n', logFile);
}
