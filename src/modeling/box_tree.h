// Boxes in pairs, pairs of pairs and so on up to the whole, so that those near a place are found without a look at all
// others. Neighbours should be near each other, as the edges of an outline are.
#pragma once

#include "core/array.h"
#include "core/vectors.h"

class BoxTree
{
public:
    explicit BoxTree(const Array<Box2>& boxes)
    {
        while (m_leaves < boxes.count())
            m_leaves *= 2;
        m_boxes.setCount(2 * m_leaves);
        std::copy(boxes.begin(), boxes.end(), m_boxes.at(m_leaves));
        for (int i = m_leaves - 1; i > 0; i--)
            for (const Box2& half : {m_boxes[2 * i], m_boxes[2 * i + 1]})
                if (half.xmin <= half.xmax) {
                    m_boxes[i].extend(half.xmin, half.ymin);
                    m_boxes[i].extend(half.xmax, half.ymax);
                }
    }

    // Calls visit(i) for every box whose parents and itself pass the test, in the order of the boxes, until it answers
    // true. Answers that i, or -1.
    template <class Test, class Visit>
    int find(Test test, Visit visit) const
    {
        for (int node = 1; node;) {
            if (m_boxes[node].xmin <= m_boxes[node].xmax && test(m_boxes[node])) {
                if (node < m_leaves) {
                    node *= 2;
                    continue;
                }
                if (visit(node - m_leaves))
                    return node - m_leaves;
            }
            while (node & 1) // both halves are done
                node /= 2;
            node += node != 0;
        }
        return -1;
    }

private:
    Array<Box2> m_boxes; // the halves of node i are nodes 2i and 2i + 1; the root is node 1; the leaves come last
    int m_leaves = 1;
};
