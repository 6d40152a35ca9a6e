// Objects as a file of their own: the lines of the members alone, without a scene around them.
#include "document/object_file.h"

#include "core/feedback.h"
#include "core/file_stream.h"
#include "core/replacing_file.h"
#include "core/temporarily.h"
#include "document/app.h"
#include "document/letters.h"
#include "document/member_copy.h"
#include "document/object_manager.h"
#include "document/scene_manager.h"
#include "document/scene_merge.h"
#include "modeling/character_profile.h"
#include "modeling/profile_sequence.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <unordered_set>

// In the order of the scene. Texts go as a whole, in front of their letters.
static Array<SceneMember*> withWholeTexts(const Array<SceneMember*>& objects)
{
    Array<SceneMember*> members, wanted = withTheirTexts(objects);
    for (SceneMember* member : wanted)
        if (member->memberType() == TextBlockMember)
            members.append(member);
    const int textCount = members.count();
    for (int i = 0; i < textCount; i++)
        static_cast<TextBlock*>(members[i])->collectCharObjects(wanted);
    const std::unordered_set<SceneMember*> known(wanted.begin(), wanted.end());
    for (int i = 0; objects.count() && i < objects[0]->scene()->objectCount(); i++)
        if (Object* object = objects[0]->scene()->objectAt(i); known.contains(object))
            members.append(object);
    return members;
}

int writeObjectFile(const char* path, const Array<SceneMember*>& objects)
{
    const WaitCursor cursor(1);
    ReplacingFile file(path);
    if (file.openWrite())
        return -1;
    SceneX scene;
    for (SceneMember* member : withWholeTexts(objects)) {
        SceneMember* copy = copyMemberToScene(&scene, member, CopyForLibrary);
        if (auto* object = dynamic_cast<Object*>(copy))
            object->transform().setMatrix(static_cast<Object*>(member)->worldMatrix()); // its groups stay behind
    }
    scene.connectAllPorts();
    AFileIO io(&scene);
    io.setOutput(&file);
    return scene.writePartial(io) ? -1 : file.commit();
}

// 0, or what was wrong with the text; half a file must not pass for a whole one.
static int readMembers(AFile& file, SceneX& scene)
{
    const Temporarily<unsigned char> thumbnails(legacyThumbnailRows, 0);
    WaitCursor cursor(10);
    AFileIO io(&scene);
    io.setInput(&file);
    const int depth = io.blockStack().count();
    const int result = io.readBlock(&scene, [&] {
        cursor.count();
        if (*commandMessage)
            getApp()->showMessage(commandMessage);
    });
    return result ? result : io.blockStack().count() > depth + 1 ? -1 : 0;
}

int readObjectFile(const char* path, DAGNode& parent, Array<SceneMember*>& created)
{
    AFile file(path);
    if (file.openRead())
        return -1;
    SceneX& scene = *parent.scene();
    SceneX read;
    const SequenceClock clock;
    const int result = readMembers(file, read);
    if (result || &scene != currentScene() || holdsLayerCycle(scene)) // else the first cycles bring their clock along
        clock.restore();
    if (result)
        return result;
    read.connectAllPorts(); // flags find their parts
    for (int i = 0; i < read.textBlockCount(); i++)
        takeReadText(*read.textBlockAt(i));
    checkSceneImages(&read, true);

    const int first = scene.objectCount();
    mergeScene(&scene, &read);
    scene.connectAllPorts();
    for (int i = first; i < scene.objectCount(); i++)
        if (Object* object = scene.objectAt(i); object->selectAsUnit) {
            object->setParent(parent.ref());
            created.append(object);
        }
    if (&scene == currentScene())
        getApp()->objectManager->refreshAllTextBlocks();
    return 0;
}
