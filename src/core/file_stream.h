// Command text in files. The files stay the caller's.
#pragma once

#include "core/command_io.h"
#include "core/file.h"

class AFileIO : public CommandIO
{
public:
    explicit AFileIO(CommandEnabler* root, bool presetMode = false) : CommandIO(root, presetMode)
    {
        setPiece(m_chunk, m_chunk);
    }

    // -1 for null
    int setInput(AFile* file);
    int setOutput(AFile* file);
    const char* inputPath() const { return m_input ? m_input->path() : ""; } // until the end of the file has been read

    int writeLine() override; // adds no line end
    int writeRaw(const void* data, int n) override;

    bool hasData() const override { return m_input; } // until the end of the file has been read
    int position() const override;
    int readToken(char* out, int size) override;
    int readRaw(void* out, int n) override;

protected:
    bool refill() override;

private:
    enum { ChunkSize = 50000 };

    AFile* m_input = nullptr;
    AFile* m_output = nullptr;
    int m_before = -1; // bytes consumed before the chunk; -1 because messages count from 0
    char m_chunk[ChunkSize];
};
