#include "managers/scene_manager.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

TEST(SwatchFiles, LieInOneFolderAKind)
{
    const fs::path documents = fs::path(testing::TempDir()) / ("swatch_bins_test-" + std::to_string(getpid()));
    fs::create_directory(documents);
    setenv("QV_DOCUMENTS", documents.c_str(), 1);

    EXPECT_FALSE(VolmoSceneManager::swatchFileExists(MaterialSwatch, "Gold"));
    for (const fs::path& entry : fs::recursive_directory_iterator(documents))
        if (entry.filename() == "Material Swatches")
            std::ofstream(entry / "Gold.qvm");
    EXPECT_TRUE(VolmoSceneManager::swatchFileExists(MaterialSwatch, "Gold"));
    EXPECT_FALSE(VolmoSceneManager::swatchFileExists(LightSwatch, "Gold"));

    FilePath path;
    VolmoSceneManager::swatchPath(MaterialSwatch, "..", path);
    EXPECT_TRUE(path.isEmpty());
    VolmoSceneManager::swatchPath(MaterialSwatch, "../../Gold", path);
    char name[100];
    path.getFileName(name, 99);
    EXPECT_STREQ(name, ".._.._Gold.qvm");

    fs::remove_all(documents);
}
