#include "imagehost/new_file.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <sys/stat.h>
#include <unistd.h>

void fail(const std::string& path, const std::string& why)
{
    throw std::runtime_error(path + ": " + why);
}

std::string reasonOf(int error)
{
    switch (error) {
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
        return "the disk is full";
    case EACCES:
    case EPERM:
    case EROFS:
        return "it is protected";
    case ENOENT:
        return "there is no such file or folder";
    case ENAMETOOLONG:
        return "the name is too long";
    default:
        return strerror(error);
    }
}

void failBySystem(const std::string& path)
{
    fail(path, reasonOf(errno));
}

static mode_t usualMode()
{
    const mode_t mask = umask(0);
    umask(mask);
    return 0666 & ~mask;
}

NewFile::NewFile(const std::string& target) : m_target(target)
{
    struct stat old; // a picture that only its owner may see stays so
    open(stat(target.c_str(), &old) ? usualMode() : old.st_mode & 0777);
}

NewFile::NewFile(const std::filesystem::path& folder, const std::string& name, const std::string& extension)
    : m_target(fittingPath(folder, name, extension)), m_folder(folder), m_name(name), m_extension(extension)
{
    open(usualMode());
}

void NewFile::open(mode_t mode)
{
    // A short name of its own: the target's may already be as long as names can be.
    m_path = std::filesystem::path(m_target).replace_filename("~save-XXXXXX");
    const int descriptor = mkstemp(m_path.data());
    if (descriptor < 0)
        failBySystem(m_target);
    fchmod(descriptor, mode);
    m_file = fdopen(descriptor, "wb");
}

NewFile::~NewFile()
{
    if (m_file)
        fclose(m_file);
    if (!m_path.empty())
        unlink(m_path.c_str());
}

void NewFile::fail(const std::string& why) const
{
    ::fail(m_target, ferror(m_file) ? reasonOf(errno) : why);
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
    if (written && !m_name.empty())
        takeFreeName();
    if (!written || rename(m_path.c_str(), m_target.c_str()))
        failBySystem(m_target);
    m_path.clear();
}

// Takes it with an empty file, which no other program can do at the same time.
void NewFile::takeFreeName()
{
    int descriptor = -1;
    for (int n = 1; descriptor < 0; n++) {
        m_target = fittingPath(m_folder, m_name, (n > 1 ? "-" + std::to_string(n) : "") + m_extension);
        descriptor = ::open(m_target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (descriptor < 0 && errno != EEXIST)
            failBySystem(m_target);
    }
    close(descriptor);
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

std::filesystem::path fittingPath(const std::filesystem::path& folder, std::string name, const std::string& ending)
{
    const long longest = pathconf(folder.empty() ? "." : folder.c_str(), _PC_NAME_MAX);
    if (longest > 0 && name.size() + ending.size() > size_t(longest)) {
        size_t length = std::max(size_t(longest), ending.size()) - ending.size();
        while (length && (name[length] & 0xC0) == 0x80) // within a letter
            length--;
        name.resize(length);
    }
    return folder / (name + ending);
}
