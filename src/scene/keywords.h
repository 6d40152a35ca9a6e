// Short forms for the keyword tables of members.
//
//     static Registry& table = newKeywordTable(addObjectKeywords, {
//         {"primVal1", setting<&ObjectP::setPrimVal1>},
//         {"end", endBlock},
//     });
#pragma once

#include "core/color.h"
#include "core/command_io.h"

#include <cstring>
#include <type_traits>

// A class's table: its own commands over those of its base.
Registry& newKeywordTable(void (*addBase)(Registry&), std::initializer_list<Command> commands);

// The handler of "name" for every member: renames it.
int readName(CommandIO& io, CommandEnabler& member);
// A member's name as an argument, cleaned as the member cleaned it. 0, or -1 when there is none.
int readMemberName(CommandIO& io, char name[256]);

// Reads one of these words. Its number, or -1 for another one.
template <size_t N>
int readWord(CommandIO& io, const char* const (&words)[N])
{
    char word[256];
    if (!io.readToken(word, sizeof word))
        for (size_t i = 0; i < N; i++)
            if (!std::strcmp(word, words[i]))
                return int(i);
    return -1;
}

// Red, green, blue and, for four channels, alpha. Those that are missing are 0.
ColorF readColor(CommandIO& io, int channels);

// A name ready to stand in double quotes: io.print("parent \"%s\"\n", Escaped(parent->name()).text)
struct Escaped {
    explicit Escaped(const char* name);
    char text[256];
};

int printPath(CommandIO& io, const char* keyword, const char* path); // the same for a path, which may be longer
// For a path that is read with FilePath::assignStripSuffix: what that would cut off a name like "sky,2,1.jpg" stays.
int printStoredPath(CommandIO& io, const char* keyword, const char* path);

// Reads one value and hands it to `use`. What can't be read is left out.
template <class Value, class Use>
int readValue(CommandIO& io, Use use)
{
    using T = std::remove_cvref_t<Value>;
    if constexpr (std::is_same_v<T, const char*>) {
        char text[256];
        if (!io.readToken(text, sizeof text))
            use(text);
    } else if constexpr (std::is_same_v<T, Vec3>) {
        Vec3 value;
        if (!io.readVec3(value))
            use(value);
    } else if constexpr (std::is_same_v<T, ColorF>) {
        use(readColor(io, 4));
    } else if constexpr (std::is_floating_point_v<T>) {
        double value;
        if (!io.readDouble(value))
            use(T(value));
    } else {
        static_assert(std::is_integral_v<T>);
        int value;
        if (!io.readInt(value))
            use(sizeof(T) == 1 ? T(value != 0) : T(value)); // bytes are switches
    }
    return 0;
}

// The handler of a keyword of older versions, or for them: its values count no more.
template <int Count>
int skipTokens(CommandIO& io, CommandEnabler&)
{
    char token[256];
    for (int i = 0; i < Count; i++)
        io.readToken(token, sizeof token);
    return 0;
}

template <class Class, class Value>
int readSetting(CommandIO& io, CommandEnabler& object, Value Class::*field) requires(!std::is_function_v<Value>)
{
    return readValue<Value>(io, [&](Value value) { static_cast<Class&>(object).*field = value; });
}
template <class Class, class Result, class Value>
int readSetting(CommandIO& io, CommandEnabler& object, Result (Class::*setter)(Value))
{
    return readValue<Value>(io, [&](const auto& value) { (static_cast<Class&>(object).*setter)(value); });
}

// The handler of a keyword with one value, which goes to a field or to a setter of the object's class.
template <auto Target>
int setting(CommandIO& io, CommandEnabler& object)
{
    return readSetting(io, object, Target);
}

// The same for a setter that takes the name of a member.
template <class Class, class Result>
int readNameSetting(CommandIO& io, CommandEnabler& object, Result (Class::*setter)(const char*))
{
    char name[256];
    if (readMemberName(io, name))
        return -1;
    (static_cast<Class&>(object).*setter)(name);
    return 0;
}
template <auto Setter>
int nameSetting(CommandIO& io, CommandEnabler& object)
{
    return readNameSetting(io, object, Setter);
}
