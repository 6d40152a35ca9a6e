// Numbers that look like chance but depend on their seed.
#include "core/random_values.h"

#include <gtest/gtest.h>

// Stored scenes rely on these very values.
TEST(RandomValues, DependOnTheSeedAlone)
{
    const struct {
        int seed;
        double value;
    } cases[] = {{0, 0.53392385},  {0, 0.317361196},   {5, 0.71240636},           {0, 0.136127662},
                 {-5, 0.71240636}, {1000, 0.23042585}, {2147483647, 0.234026644}, {-2147483647 - 1, 0.469723146}};
    for (const auto& c : cases)
        EXPECT_EQ(randomFromSeed(c.seed), float(c.value)) << c.seed;
}
