// Command text in tables of lines that are built into the program. Writing makes such a table from a scene, on the
// standard output.
#pragma once

#include "core/command_io.h"

class StringsIO : public CommandIO
{
public:
    explicit StringsIO(CommandEnabler* root) : CommandIO(root) {}

    int setLines(const char* const* lines); // ended by null or an empty line; -1 for an empty table

    int writeLine() override;
    int writeSecondLine() override; // the text as it is, to the standard error stream
    int writeRaw(const void*, int) override { return -1; }

    bool hasData() const override;
    int position() const override;
    int readToken(char* out, int size) override; // quoted texts have no escapes
    int readRaw(void*, int) override { return -1; }

private:
    const char* const* m_lines = nullptr; // the next one
    const char* m_lineStart = nullptr;
};
