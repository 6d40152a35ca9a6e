// Command text in movable memory blocks: what the image host keeps, and copies of scenes. The blocks stay the caller's;
// they are locked while the stream exists.
#pragma once

#include "core/command_io.h"
#include "platform/api.h"

class MemCmdIO : public CommandIO
{
public:
    explicit MemCmdIO(CommandEnabler* root) : CommandIO(root) {}
    ~MemCmdIO() override;

    // Both answer 0, or -1 for a block that can't be locked.
    int setInput(HGLOBAL block, size_t offset);
    int setOutput(HGLOBAL block, size_t offset); // grows as the text needs; throws std::bad_alloc when it can't

    int writeLine() override; // adds a line feed
    int writeRaw(const void* data, int n) override;
    void finish(); // ends the text and cuts the block behind it (and one more byte)

    bool hasData() const override;
    int position() const override { return int(m_offset); }
    int readToken(char* out, int size) override; // a quoted text ends at the end of its line at the latest
    int readRaw(void* out, int n) override;

private:
    bool nextLine();
    void put(const void* data, size_t n);

    HGLOBAL m_input = nullptr;
    const char* m_inputData = nullptr;
    size_t m_inputSize = 0;
    size_t m_offset = 0; // of the next line

    HGLOBAL m_output = nullptr;
    char* m_outputData = nullptr;
    size_t m_outputSize = 0;
    size_t m_written = 0;
    bool m_extraLineEnd = false; // the last byte is a line feed that the text already had
};
