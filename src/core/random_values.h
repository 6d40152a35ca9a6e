// Chance that can be repeated: the same seed gives the same number.
#pragma once

// A number from 0 to below 1 that depends on the seed alone; the sign of the seed doesn't count. Seed 0 goes on from
// the previous result, and soon runs in a circle of about a thousand values: a loop that waits for new ones needs a
// limit.
float randomFromSeed(int seed);
