// Records of settings whose text is one line for each field. One table tells both the writing and the reading:
//
//     class AnimVis : public SettingRecord<AnimVis>
//     {
//     public:
//         int visType = 0;
//         static std::span<const SettingLine> lines();
//         const char* className() const override { return "AnimVis"; }
//     };
//     std::span<const SettingLine> AnimVis::lines()
//     {
//         static const SettingLine table[] = {settingLine<&AnimVis::visType>("visType")};
//         return table;
//     }
//
// A value that can't be read, or isn't finite, leaves the field as it is.
#pragma once

#include "scene/keywords.h"

#include <cmath>
#include <span>

struct SettingLine {
    const char* keyword;
    CommandHandler read;
    int (*write)(CommandIO& io, const char* keyword, const CommandEnabler& record);
};

template <auto Field>
struct SettingField;
template <class Record, class Value, Value Record::*Field>
struct SettingField<Field> {
    static int read(CommandIO& io, CommandEnabler& record)
    {
        return readValue<Value>(io, [&](const Value& value) {
            if constexpr (std::is_floating_point_v<Value>)
                if (!std::isfinite(value))
                    return;
            static_cast<Record&>(record).*Field = value;
        });
    }
    static int write(CommandIO& io, const char* keyword, const CommandEnabler& record)
    {
        const Value& value = static_cast<const Record&>(record).*Field;
        if constexpr (std::is_same_v<Value, Vec3> || std::is_floating_point_v<Value>)
            return io.printNumbers(keyword, value);
        else
            return io.print("%s %d\n", keyword, value);
    }
};

template <auto Field>
SettingLine settingLine(const char* keyword)
{
    return {keyword, SettingField<Field>::read, SettingField<Field>::write};
}

template <class Record>
class SettingRecord : public CommandEnabler
{
public:
    int write(CommandIO& io) override
    {
        int result = 0;
        for (const SettingLine& line : Record::lines())
            result |= line.write(io, line.keyword, *this);
        return result;
    }
    Registry& keywordTable() override
    {
        static Registry& table = newTable();
        return table;
    }

private:
    static Registry& newTable()
    {
        Registry& table = newKeywordTable({{"end", endBlock}});
        for (const SettingLine& line : Record::lines())
            addCommands(table, {{line.keyword, line.read}});
        return table;
    }
};
