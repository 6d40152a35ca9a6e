#include "swatches/member_scene.h"

#include "core/command_io.h"
#include "document/member_copy.h"
#include "scene/image_file.h"
#include "scene/scene.h"

#include <new>

namespace
{

class TextOutput : public CommandIO
{
public:
    using CommandIO::CommandIO;

    int writeLine() override
    {
        text += indentedLine();
        return 0;
    }
    int writeRaw(const void* data, int n) override
    {
        text.append(static_cast<const char*>(data), size_t(n));
        return 0;
    }
    int position() const override { return 0; }
    int readToken(char*, int) override { return EndOfInput; }
    int readRaw(void*, int) override { return -1; }

    std::string text;
};

}

static void numberPictures(SceneX& scene)
{
    const auto number = [&](int type, const char* stem) {
        int i = 0;
        for (SceneMember* picture : scene.members(type))
            if (picture->name()[0] != '|')
                picture->rename((stem + std::to_string(++i)).c_str());
    };
    // Twice, for one may have the name that another one is about to get.
    for (int type : {ImageFileMember, ImageMapMember})
        number(type, "picture ");
    number(ImageFileMember, "ImageFile.");
    number(ImageMapMember, "ImageMap.");
}

std::unique_ptr<SceneX> sceneOfMember(SceneMember& member, const char* name)
{
    auto scene = std::make_unique<SceneX>(name);
    if (!copyMemberToScene(scene.get(), &member, CopyForLibrary))
        throw std::bad_alloc();
    numberPictures(*scene);
    scene->writeAll = 1;
    return scene;
}

std::string savedText(CommandEnabler& object)
{
    TextOutput io(&object);
    object.write(io);
    return io.text;
}

std::string contentOf(SceneMember& member)
{
    const std::unique_ptr<SceneX> scene = sceneOfMember(member, "content");
    scene->members(member.memberType())[0]->rename("content");
    for (int i = 0; i < scene->imageFileCount(); i++)
        scene->imageFileAt(i)->setThumbnail(nullptr, false);
    return savedText(*scene);
}
