#include "imagehost/new_file.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <sys/stat.h>
#include <unistd.h>

void fail(const std::string& path, const std::string& why)
{
    throw std::runtime_error(path + ": " + why);
}

void failBySystem(const std::string& path)
{
    fail(path, strerror(errno));
}

NewFile::NewFile(const std::string& target) : m_target(target), m_path(target + ".XXXXXX")
{
    int descriptor = mkstemp(m_path.data());
    if (descriptor < 0)
        failBySystem(target);
    mode_t mask = umask(0);
    umask(mask);
    struct stat old; // a picture that only its owner may see stays so
    fchmod(descriptor, stat(target.c_str(), &old) ? 0666 & ~mask : old.st_mode & 0777);
    m_file = fdopen(descriptor, "wb");
}

NewFile::~NewFile()
{
    if (m_file)
        fclose(m_file);
    if (!m_path.empty())
        unlink(m_path.c_str());
}

void NewFile::write(const void* data, size_t size)
{
    if (fwrite(data, 1, size, m_file) != size)
        failBySystem(m_target);
}

void NewFile::commit()
{
    // On the disk before it takes the old one's place: else a power cut may leave neither.
    bool written = !ferror(m_file) && !fflush(m_file) && (!fsync(fileno(m_file)) || errno == EINVAL);
    written &= !fclose(m_file);
    m_file = nullptr;
    if (!written || rename(m_path.c_str(), m_target.c_str()))
        failBySystem(m_target);
    m_path.clear();
}

std::string readWhole(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    std::ostringstream text;
    if (file.peek() != EOF) // an empty file is no failure
        text << file.rdbuf();
    if (!file.is_open() || file.bad() || !text)
        failBySystem(path);
    return text.str();
}

std::string freeName(const std::filesystem::path& folder, const std::string& name, const std::string& extension)
{
    std::filesystem::path path = folder / (name + extension);
    for (int n = 2; std::filesystem::exists(path); n++)
        path = folder / (name + "-" + std::to_string(n) + extension);
    return path;
}
