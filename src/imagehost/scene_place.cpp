#include "imagehost/scene_place.h"
#include "imagehost/new_file.h"
#include "platform/encoding.h"
#include "platform/folder_lock.h"
#include "platform/form.h"
#include "platform/own.h"
#include "platform/paths.h"

#include <stdexcept>

namespace fs = std::filesystem;

// Answers what went wrong; nothing when the file is written.
static std::string writeScene(const std::string& scene, const fs::path& path)
{
    try {
        NewFile file(path);
        file.write(scene.data(), scene.size());
        file.commit();
        return "";
    } catch (const std::runtime_error& error) {
        return error.what();
    }
}

// Writes it to the first folder that takes it, and answers the new file; nothing when none does.
static fs::path rescue(const std::string& scene, const std::string& name, const std::vector<std::string>& folders)
{
    for (const fs::path folder : folders)
        try {
            NewFile file(folder, name, ".qvscene");
            file.write(scene.data(), scene.size());
            file.commit();
            return file.target();
        } catch (const std::runtime_error&) { // no room, or no such folder
        }
    return {};
}

// FILE~, or FILE~2 and so on
static fs::path freePlaceBeside(const fs::path& file)
{
    std::error_code ignored;
    for (int n = 1;; n++) {
        const std::string ending = file.extension().string() + "~" + (n > 1 ? std::to_string(n) : "");
        if (const fs::path path = fittingPath(file.parent_path(), file.stem(), ending); !fs::exists(path, ignored))
            return path;
    }
}

ScenePlace::ScenePlace(fs::path file, fs::path resultFolder, std::optional<std::string> replaced,
                       void (*tell)(const std::string&))
    : m_file(std::move(file)), m_resultFolder(std::move(resultFolder)), m_replaced(std::move(replaced)), m_tell(tell)
{
}

bool ScenePlace::holdsAnother() const
{
    std::error_code ignored;
    if (!m_replaced || !fs::is_regular_file(m_file, ignored) || fs::is_empty(m_file, ignored))
        return false;
    try {
        return readWhole(m_file) != *m_replaced;
    } catch (const std::runtime_error&) {
        return true;
    }
}

bool ScenePlace::store(const std::string& scene, const Manner& manner)
{
    const std::string failure = write(scene, manner.givesWay), name = m_file.stem();
    if (failure.empty())
        return true;
    fs::path rescued = rescue(scene, name, {m_resultFolder});
    if (rescued.empty() && manner.mayAsk && plat::interactive())
        rescued = storeWithUser(scene, failure);
    if (rescued == m_file)
        return true;
    if (rescued.empty())
        rescued = rescue(scene, name, plat::spareFolders());
    m_tell(failure);
    m_tell(rescued.empty() ? "There is no room for the scene anywhere."
                           : "The scene is in " + rescued.string() + " instead. --record takes it from there.");
    return false;
}

// Writes the file, and answers what went wrong; then all is as before.
std::string ScenePlace::write(const std::string& scene, bool givesWay)
{
    // When the user logs out, all windows over a picture store at once. Each must see what the one before has written.
    const plat::FolderLock lock(m_file.parent_path() / "."); // the present folder may be gone: it has no full path then
    // Nobody waits for ever for a folder that another program keeps locked. This program's own file is locked by its
    // windows alone.
    const plat::FolderLock ownLock("/proc/self/exe");
    fs::path aside;
    if (holdsAnother()) {
        if (givesWay)
            return "";
        std::error_code error;
        aside = freePlaceBeside(m_file);
        fs::rename(m_file, aside, error);
        if (error)
            return m_file.string() + ": " + reasonOf(error.value());
    }
    const std::string failure = writeScene(scene, m_file);
    std::error_code ignored;
    if (!failure.empty() && !aside.empty())
        fs::rename(aside, m_file, ignored);
    if (!failure.empty())
        return failure;
    if (!aside.empty())
        m_tell("The scene that was stored before is in " + aside.string() + " now.");
    if (m_replaced)
        m_replaced = scene;
    return "";
}

// The user makes room, or chooses another file. Answers where the scene is then; nothing when he closes the box.
fs::path ScenePlace::storeWithUser(const std::string& scene, std::string failure)
{
    while (true) {
        const std::string question =
            "The scene can't be stored:\n" + failure + "\n\nMake room and try again, or store it elsewhere.";
        const int answer =
            plat::showMessage(nullptr, plat::textInside(question), "3D Volumora", {"Try Again", "Elsewhere..."});
        if (answer < 0)
            return {};
        if (answer == 0) {
            failure = write(scene, false);
            if (failure.empty())
                return m_file;
            continue;
        }
        plat::FileChooser chooser;
        chooser.save = true;
        chooser.title = "Store Scene";
        chooser.name = plat::textInside(m_file.filename());
        if (!plat::chooseFile(chooser))
            continue;
        const fs::path chosen = plat::toLinuxAsWritten(chooser.path.c_str());
        failure = writeScene(scene, chosen);
        if (failure.empty())
            return chosen;
    }
}
