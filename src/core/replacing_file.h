// A file that takes the place of its target only when it is complete. Everything that saves writes through it: when
// the disk is full or the program ends, the old file is still there.
#pragma once

#include "core/file.h"

class ReplacingFile : public AFile
{
public:
    explicit ReplacingFile(const char* target) : AFile(target) {} // a link stays: what it leads to is replaced
    ~ReplacingFile() override;                                    // without commit nothing has happened

    int openWrite(int type = 0, int creator = 0, int bufferSize = 0) override; // a new file beside the target

    // Closes the file and puts it in the target's place. 0, or -1 when that or any write before has failed: the target
    // is then as it was.
    int commit();

private:
    void discard();

    std::string m_target;
    std::string m_temporary; // empty when there is none
};
