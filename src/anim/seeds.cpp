#include "anim/seeds.h"

#include "platform/api.h"

#include <cstdint>

double unitRandom(int seed, int k)
{
    uint32_t h = uint32_t(seed) * 0x9E3779B9u + (uint32_t(k) + 1) * 0x85EBCA6Bu;
    h ^= h >> 16;
    h *= 0x7FEB352Du;
    h ^= h >> 15;
    h *= 0x846CA68Bu;
    h ^= h >> 16;
    return (h >> 8) / 16777216.0;
}

double signedRandom(int seed, int k)
{
    return 2 * unitRandom(seed, k) - 1;
}

static uint32_t& freshSeedState()
{
    static uint32_t state = GetTickCount();
    return state;
}

int freshSeed()
{
    uint32_t& state = freshSeedState();
    state = state * 1664525u + 1013904223u;
    return int(state >> 8) + 2;
}

void setFreshSeedState(unsigned state)
{
    freshSeedState() = state;
}
