#include "core/file_path.h"

#include "platform/api.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

static const char slashes[] = "\\/";

// The part behind the last of the separators.
static const char* behindLast(const char* text, const char* separators)
{
    const char* found = text;
    for (const char* c = text; *c; c++)
        if (strchr(separators, *c))
            found = c + 1;
    return found;
}

static std::string joined(const char* path, const char* name)
{
    std::string all = path;
    if (!all.empty() && !strchr(slashes, all.back()))
        all += '\\';
    return all += name;
}

void FilePath::assign(const char* text)
{
    const size_t length = strlen(text);
    const size_t cut = length - std::min(length, sizeof m_text - 1);
    memmove(m_text, text + cut, length - cut + 1);
}

void FilePath::assignStripSuffix(const char* text)
{
    std::string path = text[0] == ',' ? "" : text;
    const size_t name = behindLast(text, "\\/:") - text;
    const size_t last = path.rfind(',');
    const size_t comma = last == std::string::npos || last == 0 ? last : path.rfind(',', last - 1);
    int a, b;
    if (comma != std::string::npos && comma >= name && sscanf(path.c_str() + comma + 1, "%d,%d", &a, &b) == 2)
        path.resize(comma);
    assign(path.c_str());
}

void FilePath::constructFromStoredName(const char* text, bool strip)
{
    if (strip)
        assignStripSuffix(text);
    else
        assign(text);
}

void FilePath::append(const char* name)
{
    assign(joined(m_text, name).c_str());
}

bool FilePath::join(FilePath& out, const char* name) const
{
    out = *this;
    out.append(name);
    return true;
}

void FilePath::appendFileNameOf(const FilePath& other)
{
    append(behindLast(other, "\\/:"));
}

void FilePath::removeFileName()
{
    char* end = m_text + (behindLast(m_text, "\\/:") - m_text);
    if (end > m_text && end[-1] != ':')
        end--;
    *end = 0;
}

void FilePath::getFileName(char* out, int n) const
{
    snprintf(out, size_t(n) + 1, "%s", behindLast(m_text, slashes));
}

void FilePath::copyTo(char* out, int size) const
{
    snprintf(out, size_t(std::max(size, 0)), "%s", m_text);
}

void FilePath::copyTail(char* out, int n) const
{
    const int length = int(strlen(m_text));
    strcpy(out, m_text + length - std::clamp(n, 0, length));
}

bool FilePath::equals(const FilePath& other) const
{
    return !strcmp(m_text, other.m_text);
}

bool FilePath::isMovFile() const
{
    char end[5];
    copyTail(end, 4);
    return !strcmp(end, ".mov");
}

bool FilePath::exists() const
{
    return GetFileAttributes(m_text) != INVALID_FILE_ATTRIBUTES;
}

int FilePath::createSubfolder(const char* name) const
{
    return CreateDirectory(joined(m_text, name).c_str(), nullptr);
}

int FilePath::moveTo(const FilePath& other) const
{
    return MoveFile(m_text, other) ? 0 : -1;
}

void sanitizeName(char* text)
{
    for (char* c = text; *c; c++)
        if (uint8_t(*c) < 32 || uint8_t(*c) >= 128 || strchr("\\/:*?\"<>|", *c) || (c == text && *c == '.'))
            *c = '_';
    // The scene's own default material, style and profile
    for (const char* taken : {"defaultMtl", "defaultObjXStyle", "defaultProfileI"})
        if (!strcmp(text, taken))
            strcpy(text, "Pick_A_Different_Name");
}

bool plainFileName(char* text)
{
    for (char* c = text; *c; c++)
        if (uint8_t(*c) < 32 || *c == 127 || strchr("\\/:", *c))
            *c = '_';
    return *text && strcmp(text, ".") && strcmp(text, "..");
}
