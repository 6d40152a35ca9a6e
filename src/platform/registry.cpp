// The registry, as far as the system asks it: the installed fonts, and where host programs keep their plug-ins.
#include "platform/core.h"
#include "platform/encoding.h"
#include "platform/fonts.h"
#include "platform/own.h"
#include "platform/paths.h"

#include <cstring>
#include <fstream>
#include <strings.h>
#include <utility>

namespace
{

using Values = std::vector<std::pair<std::string, std::string>>; // names and texts

plat::HandleTable<Values>& openKeys()
{
    static auto& table = *new plat::HandleTable<Values>;
    return table;
}

// For each face its full name, and the path of its file.
Values fontValues()
{
    Values values;
    const auto add = [&](const std::string& fullName, const plat::FontFace& face) {
        const size_t longest = 254; // readers stop at the first value that doesn't fit their buffers
        const std::string name = plat::textInside(fullName) + " (TrueType)", path = plat::fromLinux(face.path.c_str());
        if (name.size() <= longest && path.size() <= longest)
            values.emplace_back(name, path);
    };
    for (const plat::FontFace& face : plat::installedFonts())
        if (face.trueType)
            add(face.fullName, face);
    for (const std::string& family : plat::standInFamilies())
        for (const char* style : {"", " Bold", " Italic", " Bold Italic"})
            if (const plat::FontFace* face = plat::findFont(family + style, 400, false))
                add(family + style, *face);
    return values;
}

// Reads the values of a key from a text of lines "[key]" and "name=value". False when it isn't there.
bool readKey(const std::string& file, const char* key, Values& values)
{
    std::ifstream text(file);
    bool found = false, within = false;
    for (std::string line; std::getline(text, line);) {
        line = plat::textInside(line.substr(0, line.find('\r')));
        size_t equals = line.find('=');
        if (line.starts_with("[")) {
            within = !strcasecmp(line.c_str() + 1, (std::string(key) + "]").c_str());
            found |= within;
        } else if (within && equals != std::string::npos) {
            values.emplace_back(line.substr(0, equals), line.substr(equals + 1));
        }
    }
    return found;
}

// Copies a text with its final zero. `size` holds the buffer's size and then the size needed.
bool copyText(const std::string& text, void* out, DWORD* size)
{
    DWORD room = size ? *size : 0, needed = DWORD(text.size() + 1);
    if (size)
        *size = needed;
    if (out && room >= needed)
        memcpy(out, text.c_str(), needed);
    return !out || room >= needed;
}

}

LONG RegOpenKeyEx(HKEY root, const char* key, DWORD, DWORD, HKEY* out)
{
    auto values = std::make_unique<Values>();
    std::string file = plat::setting("QV_REGISTRY");
    bool found = false;
    if (root != HKEY_LOCAL_MACHINE)
        return ERROR_FILE_NOT_FOUND;
    if (!strcasecmp(key, "SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\Fonts")) {
        *values = fontValues();
        found = true;
    } else if (!file.empty()) {
        found = readKey(file, key, *values);
    } else if (!strcasecmp(key, "SOFTWARE\\Adobe\\Photoshop\\11.0")) {
        *values = {{"PluginPath", plat::fromLinux(plat::dataFolder("QV_PLUGINS", "plug-ins").c_str())}};
        found = true;
    }
    if (!found)
        return ERROR_FILE_NOT_FOUND;
    *out = static_cast<HKEY>(openKeys().add(std::move(values)));
    return ERROR_SUCCESS;
}

LONG RegCloseKey(HKEY key)
{
    return openKeys().take(key) ? ERROR_SUCCESS : ERROR_INVALID_PARAMETER;
}

static LONG answerData(const std::string& text, DWORD* type, BYTE* data, DWORD* size)
{
    if (type)
        *type = REG_SZ;
    return copyText(text, data, size) ? ERROR_SUCCESS : ERROR_MORE_DATA;
}

LONG RegEnumValue(HKEY key, DWORD index, char* name, DWORD* nameSize, DWORD*, DWORD* type, BYTE* data, DWORD* dataSize)
{
    const Values* values = openKeys().find(key);
    if (!values)
        return ERROR_INVALID_PARAMETER;
    if (index >= values->size())
        return ERROR_NO_MORE_ITEMS;
    if (!copyText((*values)[index].first, name, nameSize))
        return ERROR_MORE_DATA;
    --*nameSize; // the length of a name doesn't count its zero
    return answerData((*values)[index].second, type, data, dataSize);
}

LONG RegQueryValueEx(HKEY key, const char* name, DWORD*, DWORD* type, BYTE* data, DWORD* dataSize)
{
    const Values* values = openKeys().find(key);
    if (!values)
        return ERROR_INVALID_PARAMETER;
    for (const auto& [known, text] : *values)
        if (!strcasecmp(known.c_str(), name))
            return answerData(text, type, data, dataSize);
    return ERROR_FILE_NOT_FOUND;
}
