// An explicit mesh as command text: the block "GeometryCmd" inside the block of a model.
//
// Two vocabularies are read: one with separate lists of positions, normals and texture coordinates, and the packed one,
// which alone is written. Vertices that no polygon uses are not written.
#pragma once

#include "core/command_io.h"
#include "core/packed_mesh.h"

class GeometryCmd : public CommandEnabler
{
public:
    explicit GeometryCmd(PackedObjDB& target) : mesh(target) {}

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "GeometryCmd"; }

    PackedObjDB& mesh; // not owned
};
