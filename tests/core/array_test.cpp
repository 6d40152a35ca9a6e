// The growable array, and text that is one.
#include "core/text.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

TEST(Array, GrowsInStepsTakenFromItsCapacity)
{
    Array<int> list;
    const struct {
        int count, capacity, growBy;
    } cases[] = {{0, 0, 10}, {1, 10, 10}, {10, 10, 10}, {11, 20, 10}, {5, 20, 10}, {41, 60, 15}, {61, 90, 22}};
    for (const auto& c : cases) {
        list.setCount(c.count);
        EXPECT_EQ(list.capacity(), c.capacity) << c.count;
        EXPECT_EQ(list.growBy(), c.growBy) << c.count;
    }
    list.setCount(3);
    list.reserve(2);
    EXPECT_EQ(list.capacity(), 90);
    list.reserve(3);
    EXPECT_EQ(list.capacity(), 3);
}

TEST(Array, HoldsNothingThatHasLeftIt)
{
    auto thing = std::make_shared<int>(7);
    Array<std::shared_ptr<int>> list;
    for (int i = 0; i < 25; i++)
        list.append(thing);
    list.removeRange(3, 10);
    list.insertAfter(thing, -1);
    EXPECT_EQ(thing.use_count(), 17);
    list.clear();
    EXPECT_EQ(thing.use_count(), 1);

    Array<int> numbers;
    numbers.append(5);
    numbers.clear();
    numbers.grow(2);
    EXPECT_EQ(numbers[0], 0);
}

static std::string joined(const Array<String>& list)
{
    std::string all;
    for (const String& text : list)
        all += text.cStr() + std::string("|");
    return all;
}

TEST(Array, TakesItsOwnElements)
{
    Array<String> list(2);
    list.append("a");
    list.append("b");
    list.append(list[0]); // the storage moves
    list.insertAfter(list[1], -1);
    list.insertAfter(list[3], 1);
    EXPECT_EQ(joined(list), "b|a|a|b|a|");
    EXPECT_EQ(list.appendArray(list), 5);
    EXPECT_EQ(joined(list), "b|a|a|b|a|b|a|a|b|a|");
}

TEST(Array, SortKeepsTheOrderOfEqualElements)
{
    Array<String> list;
    for (const char* text : {"b2", "a1", "b1", "a2"})
        list.append(text);
    list.sort([](const String& x, const String& y) { return x[0] - y[0]; });
    EXPECT_EQ(joined(list), "a1|a2|b2|b1|");
}

TEST(String, SplitsAtDelimitersAndIntoWords)
{
    Array<String> pieces;
    const struct {
        const char *text, *pieces, *words;
    } cases[] = {{"a,,b", "a||b|", "a,,b|"},
                 {"a,", "a||", "a,|"},
                 {"", "|", ""},
                 {"  one\ttwo \n", "  one\ttwo \n|", "one|two|"}};
    for (const auto& c : cases) {
        String(c.text).split(";,", pieces);
        EXPECT_EQ(joined(pieces), c.pieces);
        String(c.text).splitWords(pieces);
        EXPECT_EQ(joined(pieces), c.words);
    }
}

TEST(String, GivesItsTextAndNumbers)
{
    String text("-12.5e1mm");
    EXPECT_EQ(text.toDouble(), -125);
    EXPECT_EQ(text.toInt(), -12);
    EXPECT_EQ(String("99999999999").toInt(), 2147483647);
    EXPECT_EQ(text.lastIndexOf('m'), 8);

    const char* first = text.cStr();
    for (int i = 0; i < 7; i++)
        String(std::string(5000, 'x').c_str()).cStr();
    EXPECT_STREQ(first, "-12.5e1mm");

    char part[4];
    text.copyTo(part, sizeof part);
    EXPECT_STREQ(part, "-12");
}
