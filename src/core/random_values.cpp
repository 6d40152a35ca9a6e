// The subtractive generator in Knuth's manner, made anew from the seed at each call.

#include "core/random_values.h"

#include <algorithm>
#include <cstdint>

static const uint32_t modulus = 1000000000;

// a - b within the modulus
static uint32_t difference(uint32_t a, uint32_t b)
{
    return a >= b ? a - b : a + modulus - b;
}

float randomFromSeed(int seed)
{
    static uint32_t previous = 0;
    const uint32_t size = seed < 0 ? -uint32_t(seed) : uint32_t(seed);

    uint32_t table[56];
    uint32_t value = ((size ? size : previous) + 161803398) % modulus, next = 1;
    table[55] = value;
    for (int i = 1; i < 55; i++) {
        const int place = 21 * i % 55;
        table[place] = next;
        next = difference(value, next);
        value = table[place];
    }
    for (int round = 0; round < 4; round++)
        for (int i = 1; i < 56; i++)
            table[i] = difference(table[i], table[1 + (i + 30) % 55]);
    const double result = difference(table[1], table[32]) * 1e-9;
    previous = uint32_t(result * 1000000);
    return std::min(float(result), 0x1.fffffep-1f); // rounding must not make it 1
}
