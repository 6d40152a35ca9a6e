// Single members and whole scenes as command text.
#pragma once

#include "core/memory_stream.h"
#include "scene/member.h"

#include <cstring>
#include <string>

// What the member writes between "begin" and "end", one line after the other without indents
inline std::string textOf(CommandEnabler& member)
{
    MemCmdIO io(&member);
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 1);
    io.setOutput(block, 0);
    saveModeFlag = 1; // no bytes of thumbnails
    member.write(io);
    saveModeFlag = 0;
    io.finish();
    std::string text;
    const char* data = static_cast<const char*>(GlobalLock(block));
    for (size_t i = 0, n = std::strstr(data, "**EndOfStream**") - data; i < n; i++)
        if (data[i] != ' ' || (!text.empty() && text.back() != '\n'))
            text += data[i] == '\n' && (text.empty() || text.back() == '\n') ? "" : std::string(1, data[i]);
    GlobalUnlock(block);
    GlobalFree(block);
    return text;
}

// Reads such lines. The last warning or error, or an empty text.
inline std::string readInto(CommandEnabler& member, const std::string& text)
{
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, text.size() + 1);
    std::memcpy(GlobalLock(block), (text + "\n").data(), text.size() + 1);
    GlobalUnlock(block);
    std::string message;
    {
        MemCmdIO io(&member);
        io.setInput(block, 0);
        io.readBlock(&member, [&] { message = *commandMessage ? commandMessage : message; });
    }
    GlobalFree(block);
    return message;
}
