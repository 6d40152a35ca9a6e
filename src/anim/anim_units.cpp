#include "anim/anim_units.h"

Array<Vec3> AnimUnits::places(const Array<AnimState>& states) const
{
    Array<Vec3> sums;
    Array<int> members;
    sums.setCount(count);
    members.setCount(count);
    for (int e = 0; e < states.count(); e++)
        if (unitOf[e] >= 0) {
            sums[unitOf[e]] += states[e].placement.place();
            members[unitOf[e]]++;
        }
    for (int i = 0; i < count; i++)
        if (members[i] > 1)
            sums[i] = sums[i] * (1.0 / members[i]);
    return sums;
}
