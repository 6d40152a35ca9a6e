// A file that takes the place of its target only when it is complete. Everything that saves writes through it: when
// the disk is full or the program ends, the old file is still there.
#pragma once

#include "core/file.h"

class ReplacingFile : public AFile
{
public:
    explicit ReplacingFile(const char* target) : AFile(target) {} // a link stays: what it leads to is replaced
    ~ReplacingFile() override;                                    // without commit nothing has happened

    // A new file beside the target, with its group and rights. Where none can be made beside a target that may be
    // written, it lies in the system's folder for temporary files.
    int openWrite(int type = 0, int creator = 0, int bufferSize = 0) override;

    // Closes the file and puts it in the target's place. 0, or -1 when that or any write before has failed: the target
    // is then as it was. Only one that had to be written over may be damaged; its new text stays in the temporary file.
    int commit();

private:
    int openBeside();
    int openElsewhere();
    bool replace();
    void discard();

    std::string m_target;
    std::string m_temporary; // empty when there is none
    bool m_isElsewhere = false;
};
