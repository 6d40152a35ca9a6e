// Edges that go round a part of a mesh.
//
// Every face enters its directed edges, and an edge and its reverse cancel each other. What is left lies on the border.
#pragma once

#include "core/packed_mesh.h"

struct MeshEdge {
    int start, end; // packed vertices
    int polygon;    // the one that has this edge
    int triangle;   // and the triangle of its fan: the corners 0, triangle + 1 and triangle + 2
};

// The border of a set of polygons. Corners meet where they share a vertex.
Array<MeshEdge> boundaryEdges(const PackedObjDB& mesh, const Array<int>& polygons);

// The outline of all triangles that face the viewer: silhouettes and open borders. Vertices that lie together count as
// one. `facing` has a position for each vertex, in a space whose z axis points to the viewer: there it is judged which
// triangles face him. For a list of another length there is no outline.
Array<MeshEdge> silhouetteEdges(const PackedObjDB& mesh, const Array<Vec3f>& facing);
