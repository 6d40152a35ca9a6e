// Names and the references to them.
#include "core/registry.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
struct Names : testing::Test {
    std::shared_ptr<Registry> registry = std::make_shared<Registry>(16);
    int box = 0, ball = 0;
};
}

TEST_F(Names, CountTheirReferences)
{
    RegistryEntry* entry = registry->acquire("box", &box);
    EXPECT_EQ(registry->acquire("box"), entry);
    EXPECT_EQ(entry->refs, 2);
    EXPECT_EQ(entry->data, &box);
    EXPECT_NE(registry->acquire("Box"), entry);
    registry->release(entry);
    EXPECT_TRUE(registry->contains("box"));
    registry->release(entry);
    EXPECT_FALSE(registry->contains("box"));
    EXPECT_TRUE(registry->contains("BOX", false));
    EXPECT_EQ(registry->acquire("box")->data, nullptr);
}

TEST_F(Names, HandlesFollowRenames)
{
    NamedRef first(registry, "box", &box), second(first), third(first), unread(first);
    registry->rename(first.entry(), "crate");
    registry->rename(first.entry(), "crate"); // its own name changes nothing
    registry->rename(first.entry(), "chest");
    EXPECT_EQ(first.get(), &box);
    EXPECT_STREQ(second.name(), "chest");
    EXPECT_TRUE(third == first);
    EXPECT_EQ(first.entry()->refs, 4); // three, and one on the way that `unread` still has to go

    unread.assign(NamedRef(registry, "ball", &ball));
    second = unread;
    EXPECT_EQ(first.entry()->refs, 2);
    EXPECT_EQ(second.get(), &ball);
    EXPECT_FALSE(registry->contains("box") || registry->contains("crate"));
}

TEST_F(Names, AreFreeAgainWhenNobodyReadTheRename)
{
    {
        NamedRef only(registry, "box", &box);
        registry->rename(only.entry(), "crate");
    }
    EXPECT_EQ(registry->first(), nullptr);
}

TEST_F(Names, OutliveTheirScene)
{
    NamedRef reference(registry, "box", &box);
    reference.entry()->data = nullptr;
    registry.reset();
    EXPECT_EQ(reference.get(), nullptr);
    EXPECT_STREQ(reference.name(), "box");
    reference = NamedRef();
    EXPECT_STREQ(reference.name(), "unnamed");
}

TEST_F(Names, AreCutTo255Bytes)
{
    const std::string start(255, '\xe9');
    NamedRef reference(registry, (start + "tail").c_str(), &box);
    EXPECT_EQ(reference.name(), start);
    EXPECT_TRUE(registry->contains((start + "other").c_str()));
    registry->rename(reference.entry(), (start + "other").c_str());
    EXPECT_EQ(reference.get(), &box);
}

TEST_F(Names, AreWalkedThroughOnceEach)
{
    for (int i = 0; i < 100; i++)
        registry->acquire(std::to_string(i).c_str());
    int sum = 0;
    for (const RegistryEntry* entry = registry->first(); entry; entry = registry->next())
        sum += std::stoi(entry->name);
    EXPECT_EQ(sum, 4950);
}
