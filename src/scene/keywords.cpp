#include "scene/keywords.h"

#include "core/file_path.h"
#include "scene/member.h"

#include <cstdio>
#include <string>

Registry& newKeywordTable(void (*addBase)(Registry&), std::initializer_list<Command> commands)
{
    Registry& table = newKeywordTable({});
    addBase(table);
    addCommands(table, commands);
    return table;
}

int readName(CommandIO& io, CommandEnabler& member)
{
    char name[256];
    if (io.readToken(name, sizeof name))
        return -1;
    static_cast<SceneMember&>(member).rename(name);
    return 0;
}

int readMemberName(CommandIO& io, char name[256])
{
    if (io.readToken(name, 256))
        return -1;
    SceneMember::sanitizeName(name);
    return 0;
}

ColorF readColor(CommandIO& io, int channels)
{
    float c[4] = {};
    io.readFloats(c, channels);
    return {c[0], c[1], c[2], c[3]};
}

Escaped::Escaped(const char* name)
{
    std::snprintf(text, sizeof text, "%s", name);
    CommandEnabler::escapeQuotes(text);
}

int printPath(CommandIO& io, const char* keyword, const char* path)
{
    return io.print("%s \"%s\"\n", keyword, CommandEnabler::escaped(path).c_str());
}

int printStoredPath(CommandIO& io, const char* keyword, const char* path)
{
    FilePath stripped;
    stripped.assignStripSuffix(path);
    return printPath(io, keyword, (std::string(path) + (stripped.equals(path) ? "" : ",0,0")).c_str());
}
