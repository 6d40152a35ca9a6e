// Items sorted into numbered groups: one list in order of the groups, and the place where each of them begins.
#pragma once

#include "core/array.h"

struct IndexGroups {
    Array<int> items;
    Array<int> start; // per group, and at last the end of all

    // groupOf gives the group of each item, or -1 for an item that belongs to none. Items keep their order.
    void build(const Array<int>& groupOf, int groups)
    {
        start.clear();
        start.setCount(groups + 1);
        for (int group : groupOf)
            if (group >= 0)
                start[group]++;
        int end = 0;
        for (int& count : start)
            count = end += count;
        items.setCount(end);
        for (int i = groupOf.count(); i-- > 0;) // the ends move down to the starts
            if (groupOf[i] >= 0)
                items[--start[groupOf[i]]] = i;
    }
};
