// The bevels, shapes and objects that are built into the program.
#include "swatches/preset_library.h"

#include "core/packed_mesh.h"
#include "images/image.h"
#include "modeling/extruded_object.h"
#include "scene/object.h"
#include "scene/scene.h"

#include <gtest/gtest.h>

TEST(PresetLibrary, HoldsBevelsShapesAndTheDefaultStyle)
{
    EXPECT_EQ(PresetLibrary::profileCount(), 0);
    EXPECT_EQ(PresetLibrary::profile(0), nullptr);
    ASSERT_EQ(initStartupResources(), 0);
    EXPECT_EQ(initStartupResources(), -1);

    EXPECT_STREQ(PresetLibrary::profileName(0), "Basic, Flat Sides");
    EXPECT_STREQ(PresetLibrary::profileName(8), "Bevel, Medium");
    EXPECT_STREQ(PresetLibrary::profileName(106), "Wavey");
    EXPECT_EQ(PresetLibrary::profileName(-1), nullptr);
    EXPECT_EQ(PresetLibrary::profileName(PresetLibrary::profileCount()), nullptr);

    const struct {
        const char* name;
        int faces;
    } shapes[] = {{"sphere", 800}, {"lightIcon", 52}, {"directionIcon", 52}};
    for (const auto& shape : shapes) {
        Object* object = PresetLibrary::object(shape.name);
        ASSERT_TRUE(object) << shape.name;
        EXPECT_EQ(object->geometry(PreviewQuality)->polygonCount(), shape.faces) << shape.name;
    }

    auto* sample = dynamic_cast<ObjectX*>(PresetLibrary::object("defaultObjXStyleObject"));
    ASSERT_TRUE(sample && sample->style());
    EXPECT_STREQ(sample->style()->name(), "defaultObjXStyle");
    EXPECT_GT(sample->geometry(PreviewQuality)->polygonCount(), 100);

    ColorF grey;
    ASSERT_EQ(swatchBackdrop(1)->getColor(49, 49, grey), 0);
    EXPECT_EQ(grey.r, grey.b);
}
