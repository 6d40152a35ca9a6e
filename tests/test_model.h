// The smallest object: a mesh that the test fills, and one material.
#pragma once

#include "scene/object.h"
#include "scene/scene.h"

class MeshPort : public OutputPort
{
public:
    using OutputPort::OutputPort;
    void* data() override { return &mesh; }
    PackedObjDB mesh;

protected:
    bool compute(Settings*) override { return true; }
};

class Model : public Object
{
public:
    Model(SceneX* scene, const char* name, const char* material = "defaultMtl") : Object(scene, name)
    {
        materials.append(scene->reference(material));
        for (ObjectPorts& ports : m_ports)
            ports.link(ref(), port.name());
    }

    PackedObjDB& mesh() { return port.mesh; }
    void addFace(std::initializer_list<PackedVertex> corners, int group = 0)
    {
        Array<int> indexes;
        for (const PackedVertex& corner : corners)
            indexes.append(mesh().vertices.append(corner));
        mesh().addPackedPolygon(indexes.count(), indexes.begin(), group, group, -1);
        mesh().flags = PackedObjDB::HasTexCoords | PackedObjDB::HasNormals;
        port.touch();
    }

    const Array<NamedRef>& materialList(bool) override { return materials; }
    void markReferences() override
    {
        if (MaterialX* held = material(0, true))
            held->mark();
    }
    Registry& keywordTable() override
    {
        static Registry& table = newKeywordTable({});
        addObjectKeywords(table);
        return table;
    }
    const char* className() const override { return "Model"; }

    Array<NamedRef> materials;
    MeshPort port{"Mesh", this};

protected:
    OutputPort* geometryPort(int) override { return &port; }
};
