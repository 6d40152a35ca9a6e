// OBJ and DXF texts, as other programs and people write them.
#include "../../tools/own_settings.h"
#include "formats/dxf_colors.h"
#include "formats/model_formats.h"
#include "platform/own.h"
#include "scene/material.h"
#include "scene/primitive_object.h"
#include "scene/scene.h"
#include "text_files.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{

class TextModels : public testing::Test, public OwnSettings, public TextFiles
{
protected:
    using Read = int (*)(const char*, DAGNode&, Members&);

    // Each object as "name: corners of each polygon, area", with its material's name when there is one; or "-1"
    std::string objectsOf(Read readFile, const std::string& text, SceneX&& scene = SceneX())
    {
        write(folder / "model", text);
        Members created;
        if (readFile(plat::fromLinux((folder / "model").c_str()).c_str(), *scene.root(), created))
            return "-1";
        std::string out;
        for (SceneMember* member : created) {
            auto& object = static_cast<ObjectP&>(*member);
            const PackedObjDB& mesh = object.customMesh();
            double area = 0;
            out += std::string(out.empty() ? "" : "; ") + object.name() + ":";
            for (const PackedPolygon& polygon : mesh.polygons) {
                out += " " + std::to_string(polygon.count);
                const auto corner = [&](int i) {
                    Vec3 value;
                    return mesh.getVertex(value, mesh.indices[polygon.firstIndex + i]);
                };
                for (int i = 2; i < polygon.count && polygon.kind == MeshFace; i++)
                    area += length(cross(corner(i - 1) - corner(0), corner(i) - corner(0))) / 2;
            }
            char number[32];
            std::snprintf(number, sizeof number, ", %.4g", area);
            out += number;
            out += mesh.texCoordCount() ? " textured" : "";
            for (const PackedVertex& vertex : mesh.vertices)
                if (!vertex.nx && !vertex.ny && !vertex.nz)
                    return out + " without normals";
            if (const MaterialX* material = object.material(0, true))
                out += std::string(" ") + material->name();
        }
        return out;
    }
};

std::string corner(char number, double x, double y, double z)
{
    const auto line = [&](char axis, double value) {
        return std::string{axis, number} + "\n" + std::to_string(value) + "\n";
    };
    return line('1', x) + line('2', y) + line('3', z);
}

// A square with sides of 1, in a DXF text
std::string square(const std::string& color = "1", const std::string& layer = "walls")
{
    return "0\n3DFACE\n5\n2A\n100\n\n8\n" + layer + "\n62\n" + color + "\n" + corner('0', 0, 0, 0) +
           corner('1', 1, 0, 0) + corner('2', 1, 0, 1) + corner('3', 0, 0, 1);
}

std::string drawing(const std::string& entities)
{
    return "0\nSECTION\n2\nENTITIES\n" + entities + "0\nENDSEC\n0\nEOF\n";
}

std::string withLineEnds(std::string text, const std::string& lineEnd)
{
    for (size_t i = 0; (i = text.find('\n', i)) != std::string::npos; i += lineEnd.size())
        text.replace(i, 1, lineEnd);
    return text;
}

}

TEST_F(TextModels, Obj)
{
    const std::string points = "v 0 0 0\nv 2 0 0\nv 2 1 0\nv 1 1 0\nv 1 2 0\nv 0 2 0\n";
    std::string circle = "f";
    std::string circlePoints;
    for (int i = 1; i <= 2000; i++) {
        const double angle = i * 2 * 3.14159265358979 / 2000;
        circlePoints += "v " + std::to_string(std::cos(angle)) + " " + std::to_string(std::sin(angle)) + " 0\n";
        circle += " " + std::to_string(i);
    }
    const struct {
        std::string text, objects;
    } cases[] = {
        {points + "f 1 2 3\n", "OBJ default: 3, 1"},
        {points + "g a x\nf 1 2 3\ng b\nf 1 2 3\ng a\nf 1 3 2", "a: 3 3, 2; b: 3, 1"},
        {points + "f 1 2 3\ng late\nf 1 2 3", "late: 3 3, 2"},
        {points + "f -6 -5 -4\nf 1 2 3 0 9 -7\nf 0 8 9", "OBJ default: 3 3, 2"},
        {"v +0 +0. 0\nv\t+1 0 0\nv 0 +1e0 nan\nf +1 2 3", "OBJ default: 3, 0.5"},
        {points + "f 1 2 \\\n3\nf 1 2 3\\\n", "OBJ default: 3 3, 2"},
        {points + "f 1 2 3 4 5 6", "OBJ default: 4 4, 3"}, // an L
        {points + "f 1 2 3\nl 1 2 3 4 5 6\np 1", "OBJ default: 3 6 1, 1"},
        {points + "vt 0 0\nvt 1 0\nvt 1 1\nf 1/1 2/2 9/1 3/3", "OBJ default: 3, 1 textured"},
        {points + "vt 0 0\nvt 1 0\nf 1/1 2/2 3/3", "OBJ default: 3, 1"},
        {points + "vt 1 1\nvn 0 0 1\ng a\nf 1/1/1 2/1/1 3/1/1\ng b\nf 1 2 3", "a: 3, 1 textured; b: 3, 1"},
        {points, ""},
    };
    for (const auto& row : cases)
        for (const char* lineEnd : {"\n", "\r\n", "\r"}) {
            EXPECT_EQ(objectsOf(read_obj, withLineEnds(row.text, lineEnd)), row.objects) << row.text;
        }
    const std::string round = objectsOf(read_obj, circlePoints + circle);
    EXPECT_EQ(round.substr(round.size() - 7), ", 3.142") << round;
}

TEST_F(TextModels, Dxf)
{
    const std::string line = "0\nLINE\n8\nwires\n62\n3\n" + corner('0', 0, 0, 0) + corner('1', 5, 0, 0);
    std::string triangle = square();
    triangle.resize(triangle.find("13\n"));
    const struct {
        std::string text, objects;
    } cases[] = {
        {drawing(square()), "walls: 4, 1 DXF color 1"},
        {drawing(square("1") + square("10", "roof") + square(" 1", "floor")),
         "walls: 4, 1 DXF color 1; roof: 4, 1 DXF color 10; floor: 4, 1 DXF color 1"},
        {drawing(line + square() + line), "walls: 4, 1 DXF color 1"},
        {drawing(triangle), "-1"},
        {"0\nSECTION\n2\nENTITIES\n" + square(), "-1"},
        {"0\nSECTION\n2\nBLOCKS\n" + square() + "0\nENDSEC\n", ""},
    };
    for (const auto& row : cases)
        for (const char* lineEnd : {"\n", "\r\n", "\r"}) {
            EXPECT_EQ(objectsOf(read_dxf, withLineEnds(row.text, lineEnd)), row.objects) << row.text;
        }
    // The name is taken, and still each colour has its own material.
    SceneX scene;
    new MaterialX(&scene, "DXF color 1");
    EXPECT_EQ(objectsOf(read_dxf, drawing(square("1", "a") + square("10", "b") + square("1", "c")), std::move(scene)),
              "a: 4, 1 DXF color 1.1; b: 4, 1 DXF color 10; c: 4, 1 DXF color 1.1");
}

TEST(DxfColors, Numbers)
{
    const struct {
        int number;
        ColorF color;
    } cases[] = {{1, {1, 0, 0, 1}},
                 {8, {0, 0, 0, 1}},
                 {11, {1, 0.498F, 0.498F, 1}},
                 {13, {0.651F, 0.325F, 0.325F, 1}},
                 {19, {0.149F, 0.075F, 0.075F, 1}},
                 {21, {1, 0.624F, 0.498F, 1}},
                 {252, {0.463F, 0.463F, 0.463F, 1}},
                 {62, {0.496F, 0.651F, 0, 1}},
                 {170, {0, 0, 1, 1}},
                 {0, {0, 0, 0, 1}},
                 {257, {0, 0, 0, 1}}};
    for (const auto& row : cases)
        EXPECT_EQ(dxfColor(row.number), row.color) << row.number;
    EXPECT_EQ(nearestDxfColor({1, 1, 1, 1}), 7);
    EXPECT_EQ(nearestDxfColor({0.5F, 0.5F, 0.5F, 1}), 252);
    EXPECT_EQ(nearestDxfColor({0, 0, 1, 1}), 5);
}
