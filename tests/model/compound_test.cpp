// Compound objects: what they do with their parts.
#include "member_text.h"
#include "scene/compound_object.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"

#include <gtest/gtest.h>

static ObjectP* addPart(ObjectC& compound, const char* suffix, double size)
{
    const std::string name = std::string(compound.name()) + suffix;
    ObjectP* part = ObjectP::makeCube(compound.scene(), name.c_str(), size, size, size);
    compound.addChild(part->name());
    part->setParent(compound.ref());
    part->selectAsUnit = 0;
    return part;
}

TEST(Compound, PartsFollow)
{
    SceneX scene;
    auto* banner = new ObjectC(&scene, "Banner");
    EXPECT_GT(banner->worldBounds().xmin, banner->worldBounds().xmax); // nothing there
    ObjectP *flag = addPart(*banner, "|Flag", 20), *pole = addPart(*banner, "|Pole1", 10);
    auto* hung = new ObjectP(&scene, "hung");
    hung->setParent(pole->ref());
    new ObjectP(&scene, "taken");
    const std::string longName(300, 'x');
    const struct {
        std::string name, result;
    } names[] = {{"Banner2", "Banner2"},
                 {"Banner2", "Banner2"},
                 {"taken", "taken.1"},
                 {longName, longName.substr(0, 241)},
                 {"Banner", "Banner"}};
    for (const auto& [name, result] : names) {
        banner->rename(name.c_str());
        EXPECT_EQ(banner->name(), result);
        EXPECT_EQ(flag->name(), std::string(banner->name()) + "|Flag");
        EXPECT_EQ(pole->name(), std::string(banner->name()) + "|Pole1");
    }

    // Bounds and meshes follow every change of a part, at each quality.
    pole->transform().setTranslation({0, 100, 0});
    banner->transform().setTranslation({1000, 0, 0});
    EXPECT_EQ(banner->geometryBounds(PreviewQuality).ymax, 105);
    EXPECT_EQ(banner->worldBounds().xmin, 990);
    pole->setPrimVal2(40);
    for (int quality : {PreviewQuality, FinalQuality, FlatQuality}) {
        EXPECT_EQ(banner->geometryBounds(quality).ymax, 120);
        int stamp, again;
        banner->geometry(quality, &stamp);
        EXPECT_FALSE(banner->needsRebuild(quality));
        banner->geometry(quality, &again);
        EXPECT_EQ(stamp, again);
    }
    pole->setPrimitiveType(PrimitiveNull);
    EXPECT_TRUE(banner->needsRebuild(FlatQuality));
    EXPECT_EQ(banner->geometryBounds(PreviewQuality).ymax, 10);

    banner->setOpacity(0.5);
    EXPECT_EQ(flag->opacity, 0.5);
    scene.clearMarks();
    banner->mark();
    EXPECT_TRUE(flag->marked);

    scene.select(flag);
    scene.deleteSelection();
    EXPECT_EQ(scene.objectCount(), 2); // what isn't a part stays
    EXPECT_EQ(hung->parent(), scene.root());
    EXPECT_EQ(hung->worldBounds().ymin, 100);
}

TEST(Compound, IgnoresPartsThatAreNone)
{
    SceneX scene;
    new MaterialX(&scene, "material");
    auto *a = new ObjectC(&scene, "a"), *b = new ObjectC(&scene, "b");
    ObjectP* part = addPart(*a, "|part", 10);
    for (const char* name : {"a", "b", "material", "nobody", "a|part", "a|part"})
        for (ObjectC* compound : {a, b})
            compound->addChild(name);
    EXPECT_EQ(b->geometryBounds(PreviewQuality).xmin, Box3().xmin);
    EXPECT_EQ(a->geometryBounds(PreviewQuality).xmax, 5);
    EXPECT_TRUE(a->needsRebuild(PreviewQuality));
    a->geometry(FinalQuality);
    a->mark();
    delete b;
    ASSERT_EQ(a->parts().count(), 1);
    EXPECT_EQ(a->parts()[0], part);
    a->rename("c");
    EXPECT_STREQ(part->name(), "c|part");
    delete a;
    EXPECT_EQ(scene.objectCount(), 0);
}

TEST(Compound, ComesBackFromText)
{
    SceneX scene, other;
    new MaterialX(&scene, "gold");
    ObjectC banner(&scene, "Banner"), copy(&other, "copy");
    banner.setClusterTypeByName("Flag");
    banner.setSmoothnessPreview(5);
    banner.setSmoothnessRender(6);
    banner.setMaterialByName(1, "gold", true);
    banner.addChild("Banner|Flag");
    EXPECT_EQ(readInto(copy, textOf(banner) + "end ObjectC"), "");
    EXPECT_EQ(textOf(copy), textOf(banner));

    ObjectC twin(&scene, "twin", banner);
    ObjectP solid(&scene, "solid");
    solid.setMaterialByName(1, "gold", true);
    EXPECT_TRUE(banner.sameMaterials(1, twin));
    EXPECT_FALSE(banner.sameMaterials(0, twin));
    EXPECT_FALSE(banner.sameMaterials(1, solid));
    twin.setMaterialByName(5, "gold", false);
    EXPECT_FALSE(banner.sameMaterials(1, twin));
    EXPECT_EQ(textOf(twin).find("object "), std::string::npos);
    twin.assignFrom(banner);
    EXPECT_TRUE(banner.sameMaterials(1, twin));
}
