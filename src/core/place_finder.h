// Which vertices of a mesh lie at one place.
#pragma once

#include "core/packed_mesh.h"

#include <algorithm>
#include <bit>
#include <cmath>

// Answers for each vertex of a mesh a vertex that stands for its place. Vertices closer than `samePlace` share one,
// also when others link them. They are found through a hash of cells, much wider than that, so that most vertices look
// into one cell only.
class PlaceFinder
{
public:
    explicit PlaceFinder(const Array<PackedVertex>& vertices, double samePlace = 0.0001)
        : m_vertices(vertices), m_samePlace(samePlace), m_cells(0.1 / samePlace)
    {
        const int n = vertices.count();
        int buckets = 64;
        while (buckets < n && buckets < 1 << 30)
            buckets *= 2;
        m_heads.setCount(buckets);
        std::fill(m_heads.begin(), m_heads.end(), -1);
        m_next.setCount(n);
        m_parent.setCount(n);
        for (int i = 0; i < n; i++)
            add(i);
    }

    int placeOf(int vertex)
    {
        while (m_parent[vertex] != vertex)
            vertex = m_parent[vertex] = m_parent[m_parent[vertex]];
        return vertex;
    }

private:
    int& bucket(double x, double y, double z)
    {
        const auto cell = [this](double x) { return std::floor(x * m_cells + 0.5); }; // round numbers lie amid a cell
        const double mixed = cell(x) * 73856093 + cell(y) * 19349663 + cell(z) * 83492791;
        return m_heads[int(std::bit_cast<uint64_t>(mixed) * 0x9E3779B97F4A7C15u >> 34) & (m_heads.count() - 1)];
    }

    void add(int i)
    {
        const PackedVertex& v = m_vertices[i];
        m_parent[i] = i;
        int& own = bucket(v.x, v.y, v.z);
        // A second vertex at exactly one place has the neighbours of the first.
        for (int j = own; j >= 0; j = m_next[j])
            if (m_vertices[j].x == v.x && m_vertices[j].y == v.y && m_vertices[j].z == v.z) {
                m_parent[i] = j;
                return;
            }
        const int* previous = nullptr;
        for (int corner = 0; corner < 8; corner++) {
            const auto side = [&](int bit) { return corner & bit ? m_samePlace : -m_samePlace; };
            const int& head = bucket(v.x + side(1), v.y + side(2), v.z + side(4));
            for (int j = &head == previous ? -1 : head; j >= 0; j = m_next[j])
                if (isNear(m_vertices[j], v))
                    m_parent[placeOf(j)] = placeOf(i);
            previous = &head;
        }
        m_next[i] = own;
        own = i;
    }

    bool isNear(const PackedVertex& a, const PackedVertex& b) const
    {
        const double x = a.x - b.x, y = a.y - b.y, z = a.z - b.z;
        return x * x + y * y + z * z < m_samePlace * m_samePlace;
    }

    const Array<PackedVertex>& m_vertices;
    double m_samePlace, m_cells; // cells a unit
    Array<int> m_heads;          // per bucket the newest vertex
    Array<int> m_next;           // the one before it in the bucket
    Array<int> m_parent;         // towards the vertex that stands for the place
};
