#include "swatches/preset_library.h"

#include "core/table_stream.h"
#include "images/image.h"
#include "modeling/app_links.h"
#include "modeling/preset_tables.h"
#include "modeling/profile.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <array>

static std::unique_ptr<SceneX> library;
static std::unique_ptr<RasterImage> backdrops[2];

static bool readTables(SceneX& scene)
{
    StringsIO io(&scene);
    for (int i = 0; i < 5; i++) {
        if (io.setLines(presetTable(i)))
            return false;
        while (io.hasData())
            if (io.readAll())
                return false;
    }
    return true;
}

int PresetLibrary::build()
{
    if (library)
        return -1;
    // The last table asks for a bevel of the first one.
    appLinks.libraryProfile = profile;
    library = std::make_unique<SceneX>();
    if (readTables(*library))
        return 0;
    library.reset();
    return -1;
}

int PresetLibrary::profileCount()
{
    return library ? library->profileCount() : 0;
}

Profile* PresetLibrary::profile(int i)
{
    return library ? library->profileAt(i) : nullptr;
}

const char* PresetLibrary::profileName(int i)
{
    const Profile* found = profile(i);
    return found ? found->name() : nullptr;
}

Object* PresetLibrary::object(const char* name)
{
    return library ? library->findObject(name) : nullptr;
}

static std::unique_ptr<RasterImage> greyPicture(const unsigned char* levels)
{
    auto image = std::make_unique<RasterImage>(RasterFormat{50, 50, 3, 8});
    for (int y = 0; y < 50; y++)
        for (int x = 0; x < 50; x++) {
            const uint8_t grey = *levels++;
            image->putColor(x, y, ColorF::fromRGB8(std::array{grey, grey, grey}.data()));
        }
    return image;
}

int initStartupResources()
{
    if (PresetLibrary::build())
        return -1;
    for (int i = 0; i < 2; i++)
        backdrops[i] = greyPicture(swatchLevels(i));
    return 0;
}

const RasterImage* swatchBackdrop(int i)
{
    return backdrops[i].get();
}
