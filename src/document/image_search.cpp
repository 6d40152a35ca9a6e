// Finds pictures that don't lie where a scene expects them: in the folders where the user found others, among those
// that came with the program, and at last by asking.
#include "core/file.h"
#include "core/folders.h"
#include "document/app.h"
#include "document/scene_manager.h"
#include "ui/file_spec.h"
#include "ui/picture.h"

#include <algorithm>
#include <string>
#include <vector>

static bool takePicture(const std::string& file, FilePath& path, qvPicture*& thumbnail)
{
    if (AFile(file.c_str()).openRead())
        return false;
    path.assign(file.c_str());
    thumbnail = new qvPicture(file.c_str(), 37, 32);
    return true;
}

int VolmoSceneManager::relinkImage(const char* fileName, FilePath& path, qvPicture*& thumbnail, bool mayAsk)
{
    static std::vector<std::string> foundFolders; // with the last slash
    const std::string name = fileName;
    if (name.empty())
        return -1;
    const auto liesIn = [&](const std::string& folder) { return takePicture(folder + name, path, thumbnail); };
    if (std::any_of(foundFolders.begin(), foundFolders.end(), liesIn))
        return 0;
    std::vector<std::string> names{name};
    if (name.find('.') == std::string::npos)
        names.push_back(name + ".tga");
    for (const std::string& each : names)
        for (const char* folder : {"Quorvane Environments", "Quorvane Maps"}) {
            FilePath candidate;
            userDocumentsPath(candidate, productFolder, folder);
            if (takePicture(std::string(candidate.text()) + "\\" + each, path, thumbnail))
                return 0;
        }
    if (!mayAsk)
        return -1;

    const int types[] = {qvFileSpec::ImageFiles, qvFileSpec::PhotoshopFiles, qvFileSpec::TargaFiles,
                         qvFileSpec::JpegFiles};
    qvFileSpec file;
    bool skipAll = false;
    if (!file.locateFile(int(std::size(types)), types, ("Please locate image: " + name).c_str(), skipAll))
        return skipAll ? -3 : -1;
    if (std::find(foundFolders.begin(), foundFolders.end(), file.folder()) == foundFolders.end())
        foundFolders.push_back(file.folder());
    path.assign(file.path());
    thumbnail = new qvPicture(file.path(), 37, 32);
    return 0;
}
