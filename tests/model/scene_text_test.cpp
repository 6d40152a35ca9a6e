// Scenes as text: what comes back, and what broken texts can do.
#include "member_text.h"
#include "modeling/app_links.h"
#include "modeling/outline_profiles.h"
#include "scene/camera.h"
#include "scene/image_map.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>
#include <string>

static std::string wholeText(SceneX& scene)
{
    scene.writeAll = 1;
    return textOf(scene);
}

// Reads the body of a scene's block. The last warning or error.
static std::string read(SceneX& scene, const std::string& text)
{
    try {
        return readInto(scene, text + "\nend SceneX");
    } catch (const std::bad_alloc&) {
        return "bad_alloc";
    }
}

TEST(SceneText, ComesBackEqual)
{
    SceneX scene("a \"quoted\" scene");
    auto *late = new Group(&scene, "late"), *early = new Group(&scene, "early");
    auto* model = new ObjectP(&scene, "model");
    auto* camera = new CameraX(&scene, "camera");
    auto* light = new LightX(&scene, "light");
    late->setParent(early->ref()); // the text must turn them round
    camera->setParent(late->ref());
    model->setParent(late->ref());
    early->transform().setTranslation({1, 2, 3});
    late->transform().setScale({2, -3, 4});
    late->transform().setRotation({10, -20, 30});
    late->transform().setOrigin({4, 5, 6});
    late->setFlag(true, DAGNode::Disabled);
    camera->setLensType("#135");
    camera->setMode(Camera::TRANSFORM);
    camera->transform().setRotation({5, 6, 7});
    light->setColor({0.25f, 0.5f, 0.75f, 1});
    light->setIntensity(0.5);
    auto* material = new MaterialX(&scene, "gold");
    material->style = MaterialX::CARTOON;
    material->setColorMap("map");
    (new ImageMap(&scene, "map"))->setImagePath("C:\\pictures\\wood.jpg");

    model->setMaterialByName(2, "gold", true);
    model->hardShadingAngle = 30;
    model->setFileType(FormatOBJ);
    Array<int> corners;
    for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
        corners.append(model->customMesh().addPackedVertex(x, y, 0, x, y, 0, 0, 1));
    model->customMesh().addPackedPolygon(4, corners.begin(), 2, 2, -1);
    model->meshChanged();
    scene.select(model);

    const std::string text = wholeText(scene);
    SceneX copy;
    EXPECT_EQ(read(copy, text), "");
    EXPECT_EQ(wholeText(copy), text);
    EXPECT_EQ(copy.findCamera("camera")->parent(), copy.findGroup("late"));
    EXPECT_TRUE(copy.findObject("model")->isSelected());
}

// The file has a member of every class, with no value as a new one has it. Many numbers need more than six decimals.
TEST(SceneText, EveryMemberComesBackEqual)
{
    std::ifstream file(TEST_DATA "/data/every_member.txt");
    const std::string text(std::istreambuf_iterator<char>(file), {});
    static SceneX library;
    static Profile* bevel = new ProfileI(&library, "bevel");
    appLinks.libraryProfile = [](int) { return bevel; };
    SceneX scene;
    EXPECT_EQ(read(scene, text), "");
    const std::string saved = wholeText(scene);
    appLinks.libraryProfile = nullptr;
    const size_t same =
        size_t(std::mismatch(text.begin(), text.end(), saved.begin(), saved.end()).first - text.begin());
    EXPECT_EQ(saved.substr(same, 100), text.substr(same, 100)) << text.substr(same - std::min<size_t>(same, 200), 200);
    for (int type : {ObjectMember, ObjectXStyleMember, LightMember, CameraMember, GroupMember, ImageMapMember,
                     ImageFileMember, MaterialMember, ProfileMember, AnimTrackMember, TextBlockMember})
        EXPECT_GT(scene.members(type).count(), 0) << type;
}

TEST(SceneText, KeepsReferencesApart)
{
    SceneX scene;
    new ImageMap(&scene, "a\"b");
    (new MaterialX(&scene, "gold"))->setColorMap("a\"b");
    SceneX copy;
    EXPECT_EQ(read(copy, wholeText(scene)), "");
    EXPECT_NE(copy.findMaterial("gold")->getColorMap(), nullptr);

    // Two members of one name, one that wants to be the root, and references that look like temporary names.
    SceneX odd;
    Array<NamedRef> lookalikes;
    for (int i = 0; i < 1000; i++)
        lookalikes.append(odd.reference(("imagemap" + std::to_string(i)).c_str()));
    EXPECT_EQ(read(odd, "begin MaterialX\n name root\n colorMap twin\n end MaterialX\n"
                        "begin ImageMap\n name twin\n end ImageMap\n"
                        "begin ImageMap\n name twin\n end ImageMap\n"),
              "");
    for (const NamedRef& reference : lookalikes)
        EXPECT_EQ(reference.get(), nullptr) << reference.name();
    MaterialX* material = odd.materialAt(0);
    EXPECT_STREQ(material->name(), "root.1");
    delete odd.imageMapAt(1);
    EXPECT_NE(material->getColorMap(), nullptr);
    EXPECT_EQ(material->getColorMap(), odd.findImageMap("twin"));
}

// What was put into a mirrored group stays as it was, also in a saved scene.
TEST(SceneText, KeepsMirroredPlaces)
{
    SceneX scene, copy;
    auto *group = new Group(&scene, "group"), *node = new Group(&scene, "node");
    group->transform().setScale({-2, 2, 2});
    node->transform().setRotation({10, 20, 30});
    const Matrix4 place = node->worldMatrix();
    node->setParent(group->ref());
    EXPECT_EQ(read(copy, wholeText(scene)), "");
    EXPECT_LT(rotationDistanceSquared(copy.findGroup("node")->worldMatrix(), place), 1e-6);
}

// One broken number must not make a saved scene unreadable.
TEST(SceneText, WritesNumbersOnly)
{
    SceneX scene, copy;
    auto* node = new Group(&scene, "a nan inf");
    node->transform().setTranslation({NAN, -INFINITY, 5});
    EXPECT_EQ(read(copy, wholeText(scene)), "");
    ASSERT_TRUE(copy.findGroup("a nan inf"));
    EXPECT_EQ(copy.findGroup("a nan inf")->transform().translation(), Vec3(0, 0, 5));
}

TEST(SceneText, SurvivesBrokenTexts)
{
    const struct {
        const char *text, *message;
    } cases[] = {
        {"begin Group\n name a\n parent a\n end Group", "bad_alloc"},
        {"begin Group\n name a\n end Group\n begin Group\n name b\n parent a\n end Group", ""},
        {"begin Group\n name a\n parent later\n end Group", "bad_alloc"},
        {"begin MaterialX\n name m\n end MaterialX\n begin Group\n parent m\n end Group", "bad_alloc"},
        {"begin Group\n end CameraX", "Error processing"},
        {"begin Group\n translate 1 2\n end Group", "Error processing"},
        {"begin ObjectC\n end ObjectC", "Error processing"},
        {"begin Nothing\n end Nothing", "Error processing"},
        {"begin", "Error processing"},
        {"select nobody", "Error processing"},
        {"dump\n query\n ?", ""},
        {"delete\n delete", ""},
        {"begin Group\n name a\n end Group\n select a\n delete\n selectToggle a", ""},
        {"begin ObjectP\n selected 1\n end ObjectP\n delete", ""},
        {"begin MaterialX\n colorMap lamp\n end MaterialX\n begin LightX\n name lamp\n end LightX", ""},
        {"begin Group\n rotate 1e30 1e30 1e300\n scale nan 0 0\n end Group", "Error processing"},
        {"nonsense 1 2 3\n name found", "Warning"},
    };
    for (const auto& [text, message] : cases) {
        SceneX scene;
        const std::string messages = read(scene, text);
        EXPECT_EQ(messages.empty(), !*message) << text << messages;
        EXPECT_NE(messages.find(message), std::string::npos) << text << messages;
        scene.markUsedMembers();
        scene.sceneBounds();
        wholeText(scene);
    }
}
