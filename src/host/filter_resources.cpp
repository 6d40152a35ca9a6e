#include "host/filter_resources.h"
#include "app/plug.h"
#include "host/host_calls.h"

#include <cstring>
#include <string>

constexpr int32_t resourceId = 16000;
constexpr int32_t termCode = fourLetters("qvvm"); // suite, class and event in scripts

namespace
{

// Numbers of 32 bits, and texts with a final 0.
struct Data : std::string {
    Data& operator<<(int32_t number)
    {
        append(reinterpret_cast<const char*>(&number), sizeof number);
        return *this;
    }
    Data& operator<<(const char* text)
    {
        append(text, std::strlen(text) + 1);
        return *this;
    }
};

struct Property {
    const char (&key)[5];
    Data data;
};

}

static constexpr int32_t version(int major, int minor)
{
    return major << 16 | minor;
}

// How images with and without transparency and selection are handed over.
static Data filterCases()
{
    constexpr int32_t whiteMatting = 4;
    constexpr int32_t plain = 0x06;    // blank data will do, layer masks too, the source is copied before
    constexpr int32_t selected = 0x0E; // the filter writes outside the selection as well
    Data cases;
    for (int32_t flags : {plain, selected, selected, plain, selected, plain, selected})
        cases << whiteMatting << whiteMatting << flags;
    return cases;
}

static Data propertyList()
{
    const Property properties[] = {
        {"kind", Data() << fourLetters("8BFM")},
        {"name", Data() << "3D Volumora..."},
        {"catg", Data() << "Quorvane"},
        {"vers", Data() << version(4, 0)},
        {"wx86", Data() << "PluginMain"},
        {"mode", Data() << 0x5FC0}, // all but bitmap and indexed
        {"hstm", Data() << 0 << termCode << termCode << resourceId << pluginIdentity},
        {"enbl", Data() << "in (PSHOP_ImageMode, RGBMode, GrayScaleMode,CMYKMode, HSLMode, HSBMode, "
                           "MultichannelMode,DuotoneMode, LabMode, RGB48Mode, Gray16Mode) "
                           "||PSHOP_ImageDepth == 16 ||PSHOP_ImageDepth == 32"},
        {"ms32", Data() << 2000000 << 2000000},
        {"flly", Data() << 1},
        {"fici", filterCases()},
    };
    Data list;
    list << 0 << int32_t(std::size(properties));
    for (const Property& property : properties) {
        list << fourLetters("8BIM") << fourLetters(property.key) << 0 << int32_t(property.data.size());
        list.append(property.data).resize((list.size() + 3) & ~size_t(3));
    }
    return list;
}

static Data terminology()
{
    Data terms;
    terms << version(1, 0) << 0 << 0 << 1; // language, script, one suite
    terms << "Quorvane"
          << "Quorvane Volumora" << termCode << 1 << 1 << 1; // level, version, one event
    terms << "3D Volumora"
          << "Quorvane 3D Volumora" << termCode << termCode;
    terms << fourLetters("null") << "" << 0;      // the reply
    terms << fourLetters("#ImR") << "" << 0xB000; // the direct parameter
    terms << 0;                                   // further parameters
    terms << 0 << 0 << 0;                         // classes, comparisons, enumerations
    return terms;
}

const void* filterResource(const char* type, int32_t id, int32_t& size)
{
    static const Data properties = propertyList(), terms = terminology();
    const Data* const found = id != resourceId             ? nullptr
                              : !std::strcmp(type, "PiPL") ? &properties
                              : !std::strcmp(type, "aete") ? &terms
                                                           : nullptr;
    if (!found)
        return nullptr;
    size = int32_t(found->size());
    return found->data();
}
