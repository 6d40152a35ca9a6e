// Random values that depend on a seed and an index alone. An animation thus looks the same at whatever frame, and in
// whatever order, it is evaluated.
#pragma once

double unitRandom(int seed, int k);   // from 0 to below 1
double signedRandom(int seed, int k); // from -1 to below 1

// A new seed, always 2 or more: 0 and 1 ask for new ones.
int freshSeed();
void setFreshSeedState(unsigned state); // makes the following ones known, for tests
