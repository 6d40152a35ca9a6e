// Paths of files and folders, at most 1023 characters long: a longer text keeps its end.
//
// Both slashes separate folders when a path is taken apart; paths are put together with backslashes.
#pragma once

class FilePath
{
public:
    FilePath() = default;
    FilePath(const char* text) { assign(text); }

    const char* text() const { return m_text; }
    operator const char*() const { return m_text; }
    bool isEmpty() const { return !m_text[0]; }

    void assign(const char* text);
    void copyFrom(const FilePath& other) { *this = other; }
    // Scenes store a file name with a comma and two integers behind it (",-1,364611"); this leaves them out.
    void assignStripSuffix(const char* text);
    void constructFromStoredName(const char* text, bool strip);

    void append(const char* name);                    // with one backslash between, unless the path is empty
    bool join(FilePath& out, const char* name) const; // out = this path with the name appended; true
    void appendFileNameOf(const FilePath& other);
    void removeFileName(); // leaves drive and folder, without a slash at the end

    void getFileName(char* out, int n) const; // n characters at most, and a zero
    void copyTo(char* out, int size) const;   // size - 1 characters at most, and a zero
    void copyTail(char* out, int n) const;    // the last n characters, and a zero

    bool equals(const FilePath& other) const; // case counts
    bool operator==(const FilePath& other) const { return equals(other); }
    bool isMovFile() const; // ends with ".mov"

    bool exists() const;
    int createSubfolder(const char* name) const; // nonzero on success; fails when it exists
    int moveTo(const FilePath& other) const;     // 0 or -1; fails when the target exists

private:
    char m_text[1024] = {};
};

// Makes a typed text usable as the name of a file or a member, in place. The buffer needs room for 22 bytes.
void sanitizeName(char* text);

// Makes a name usable as that of one file in a folder, in place: what could lead out of the folder becomes '_', accents
// stay. False for a name that can't be used: empty, "." and "..".
bool plainFileName(char* text);
