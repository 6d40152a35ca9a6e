// Files. All reading and writing of the system goes through AFile.
#pragma once

#include "platform/api.h"

#include <memory>
#include <string>

class AFile
{
public:
    explicit AFile(const char* path); // opens nothing yet
    virtual ~AFile();
    AFile(const AFile&) = delete;
    AFile& operator=(const AFile&) = delete;

    const char* path() const { return m_path.c_str(); }

    // Each answers 0 on success. While a file is open, nobody else can open it. Type, creator and buffer size have no
    // effect.
    virtual int openRead(int bufferSize = 0); // it must exist, like for openAppend
    virtual int openAppend(int bufferSize = 0);
    virtual int openWrite(int type = 0, int creator = 0, int bufferSize = 0); // empties the file or makes it
    virtual int openReadWrite(int type = 0, int creator = 0, int bufferSize = 0);
    virtual void close();

    virtual int size() const;   // 0 when it isn't open
    virtual int markPosition(); // 0 or -1
    virtual int tell() const;
    virtual int seekFromMark(int offset); // 0 or -1; the mark is the start until markPosition moves it

    virtual int write(const void* data, int n); // bytes taken; they reach the file together with others, or by close()
    virtual int read(void* data, int n);        // bytes read, 0 at the end
    bool failed();                              // a write came up short since the file was opened

    // One line without its end, at most n characters and a zero: the buffer needs n + 1 bytes. The rest of a longer
    // line is the next one. Answers the length, 0 at the end of the file.
    virtual int readLine(char* out, int n);          // passes over empty lines
    virtual int readLineKeepEmpty(char* out, int n); // an empty line reads as one blank

    // High byte first. At the end of the data the readers store 0. All answer 0.
    int writeByte(int value);
    int writeBE16(int value);
    int writeBE32(int value);
    int writeBEFloat(float value);
    int readByte(uint8_t& out);
    int readBool(bool& out);
    int readBE16(int16_t& out);
    int readBE32(int32_t& out);
    int readBEFloat(float& out);

protected:
    int open(const char* path, DWORD access, DWORD disposition);

private:
    bool readAhead();   // false at the end of the file
    bool writeBehind(); // false when it came up short
    int unread() const { return m_aheadEnd - m_aheadNext; }

    std::string m_path;
    HANDLE m_handle = nullptr;
    int m_mark = 0;
    bool m_failed = false;
    std::unique_ptr<char[]> m_buffer; // so that single bytes are cheap: what was read ahead, or isn't written yet
    int m_aheadNext = 0;
    int m_aheadEnd = 0;
    int m_unwritten = 0;
};

// False when it can't be opened, can't be read or has 2 GB or more.
bool readWholeFile(const char* path, std::string& out);

// Reverse the bytes of the value in place when the two byte-order codes differ, and answer it.
uint16_t swapIfOrderDiffers16(int orderA, int orderB, uint16_t& value);
uint32_t swapIfOrderDiffers32(int orderA, int orderB, uint32_t& value);
