#include "anim/flag_unit_manager.h"

#include "anim/flag_unit.h"
#include "core/file_stream.h"
#include "core/folders.h"
#include "core/replacing_file.h"
#include "scene/globals.h"
#include "ui/alerts.h"

#include <cstdio>
#include <cstring>

static const char header[] = "Pennato Version 1.0", oldHeader[] = "Vexilonde Version 1.0";

namespace
{

// The file as a whole: its version, then the unit
class UnitFile : public CommandEnabler
{
public:
    explicit UnitFile(const FlagUnit& unit) : unit(unit) {}

    int write(CommandIO& io) override
    {
        const int result = io.print("Version \"%s\"\n", header);
        return result | unit.writeBlock(io);
    }
    Registry& keywordTable() override
    {
        static Registry& table = newKeywordTable({{"Version", readVersion}, {"begin", beginUnit}});
        return table;
    }
    const char* className() const override { return "VolmoFlagUnitManager"; }

    FlagUnit unit;
    bool found = false;

private:
    static int readVersion(CommandIO& io, CommandEnabler&)
    {
        char version[256];
        if (io.readToken(version, sizeof version))
            return -1;
        if (std::strcmp(version, header) && std::strcmp(version, oldHeader)) {
            attentionBox("File version error. This file was created with a newer version of the software.");
            return -2;
        }
        legacyThumbnailRows = 0;
        return 0;
    }
    static int beginUnit(CommandIO& io, CommandEnabler& file)
    {
        UnitFile& self = static_cast<UnitFile&>(file);
        const int result = self.unit.openBlock(io);
        self.found |= !result;
        return result;
    }
};

}

int VolmoFlagUnitManager::readFile(const char* path, FlagUnit& unit)
{
    AFile file(path);
    if (file.openRead())
        return -1;
    UnitFile content(unit);
    AFileIO io(&content);
    io.setInput(&file);
    const int result = io.readBlock(&content);
    if (result == -2)
        return result;
    if (result || !content.found || *io.blockStack().fromEnd(0) != &content) // cut off in the middle
        return -1;
    unit = content.unit;
    return 0;
}

int VolmoFlagUnitManager::writeFile(const char* path, FlagUnit& unit)
{
    ReplacingFile file(path);
    if (file.openWrite())
        return -1;
    UnitFile content(unit);
    AFileIO io(&content);
    io.setOutput(&file);
    return content.write(io) || file.commit() ? -1 : 0;
}

bool VolmoFlagUnitManager::flagpolePicturePath(const char* name, FilePath& out)
{
    char plain[sizeof(FilePath)];
    std::snprintf(plain, sizeof plain, "%s", name);
    if (!plainFileName(plain) || std::strcmp(plain, name))
        return false;
    userDocumentsPath(out, "3D Volumora", "Flag Poles");
    out.append(name);
    return out.exists();
}
