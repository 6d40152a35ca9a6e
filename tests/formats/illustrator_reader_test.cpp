// Drawings from Illustrator: which paths become outlines, and how.
#include "formats/illustrator_reader.h"

#include "modeling/outline_profiles.h"
#include "scene/scene.h"
#include "text_files.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include <zlib.h>
#include <zstd.h>

namespace
{

const char file[] = "illustrator_reader_test.ai";

void write(const std::string& text)
{
    std::filesystem::remove(file); // much faster than to write it over
    TextFiles::write(file, text);
}

enum Mode { Default, Ungrouped, Layers, LayerB, Whole };

bool parse(AIParser& reader, Mode mode)
{
    reader.setFileName(file);
    return reader.parse(mode == Layers, mode == LayerB ? "B" : nullptr, mode == Whole, mode == Ungrouped);
}

std::string colorText(const std::optional<ColorF>& color)
{
    char text[40] = "-";
    if (color)
        std::snprintf(text, sizeof text, "%.0f/%.0f/%.0f", color->r * 100, color->g * 100, color->b * 100);
    return text;
}

// "name:paint contours" of each outline; colours only where one was set
std::string summary(const AIParser& reader)
{
    std::string text;
    for (const AIParser::ProfileRecord& record : reader.results()) {
        text += text.empty() ? "" : ", ";
        text += record.objectName + ":" + "SFB"[record.profile->paintKind] +
                std::to_string(record.profile->inputOutline()->contours.count());
        if (record.fill || record.stroke)
            text += " " + colorText(record.fill) + " " + colorText(record.stroke);
    }
    return text;
}

// Each "#f" in the drawing stands for another triangle that is painted by "f".
std::string drawing(std::string text)
{
    int width = 10;
    for (size_t mark; (mark = text.find('#')) != text.npos; width++)
        text.replace(mark, 1, "0 0 m\n" + std::to_string(width) + " 0 l\n0 10 L\n0 0 L\n");
    return "%!PS-Adobe-3.0\nu\n%%EndSetup\n" + text + "\n%%PageTrailer\n#f\n";
}

}

TEST(IllustratorReader, WhatBecomesAnOutline)
{
    const std::string named = "%AI5_BeginLayer\n1 Lb\n(A) Ln\n", end = "\nLB\n%AI5_EndLayer--\n";
    const std::string hiddenLayer = "%AI5_BeginLayer\n0 Lb\n(A) Ln\n", layerB = "%AI5_BeginLayer\n1 Lb\n(B) Ln\n";
    const std::string groups = "u\n#f\nu\n#S\nU\nU\n*u\n#F\n#f\n*U\n#b";
    const auto ring = [](const std::string& paint) {
        return "*u\n0 0 m\n9 0 l\n0 9 l\n" + paint + "\n1 1 m\n3 1 l\n1 3 l\n" + paint + "\n*U\n";
    };
    const std::string nested = named + "1 0 0 Xa\n#f\n" + layerB + "0 0 1 Xa\n#s\n#s" + end + "#f" + end;
    std::string noise(3000, ' ');
    std::mt19937 random(1);
    std::generate(noise.begin(), noise.end(), [&] { return "\r\nuUqmlf0 "[random() % 10]; });
    const struct {
        Mode mode;
        std::string text;
        const char* expected;
    } cases[] = {
        // Ways to paint; without any named layer an unpainted path counts, too
        {Default, "#f\n#F\n#s\n#S\n#b\n#B",
         "Object 1:F1, Object 2:F1, Object 3:S1, Object 4:S1, Object 5:B1, Object 6:B1"},
        {Default, "#n\n#N\n(N) *", "Object 1:B1, Object 2:B1"},
        {Default, named + "#n\n#N\n#f\nq\n#n\nQ\n#n" + end, "Object 1:F1, Object 2:B1"},
        {Whole, "#f\n#s\nu\n#S\nU\nu\nU\n#B", "Input 1:B4"},
        {Default, "0 0 m\n10 20 0 0 v\nf\n0 0 m\n0 0 0 0 v\nf", "Object 1:F1, Object 2:F0"}, // a leaf, and nothing
        // Groups and compound paths
        {Default, groups, "Group 1:F2, Object 1:F2, Object 2:B1"},
        {Ungrouped, groups, "Object 1:F1, Object 2:S1, Object 3:F2, Object 4:B1"},
        {Whole, groups, "Input 1:B5"},
        {Default, named + "u\n#n\nU\nU\nU\n#f" + end, "Object 1:F1"},
        {Default, named + "u\n#f" + end + "#f", "Group 1:F1, Object 1:F1"},
        // Layers
        {Layers, named + groups + end + layerB + "#s" + end, "A:B5, B:S1"},
        {Layers, hiddenLayer + "#f" + end + layerB + "#s" + end, "B:S1"},
        {Default, hiddenLayer + "u\n#f" + end + layerB + "#s" + end, "Object 1:S1"},
        {LayerB, named + "#f" + end + layerB + "#s" + end, "B:S1"},
        {LayerB, named + "#f" + end, ""},
        // Layers inside layers
        {Layers, nested, "A:F2 100/0/0 -, B:S2 0/0/100 -"},
        {LayerB, nested, "B:S2 0/0/100 -"},
        {Default, nested, "Object 1:F1 100/0/0 -, Object 2:S1 0/0/100 -, Object 3:S1, Object 4:F1"},
        {Layers, hiddenLayer + layerB + "#f" + end + "#f" + end + layerB + "#s" + end, "B:S1"},
        // Hidden objects, crop marks, copies and embedded pictures
        {Default, "1 Xw\n1 g\nu\n0 Xw\n#f\nU\n#f", "Object 1:F1 100/100/100 -"},
        {Default, "%AI3_BeginCrops\n#f\n%AI3_EndCrops\n#s", "Object 1:S1"},
        {Default, "%AI5_BeginRaster\n%%BeginData: 3\nXI\n#f\n%%EndData\nXH\n%AI5_EndRaster\n#s", "Object 1:S1"},
        {Default, "%_0 0 m\n10 0 l\n0 10 l\nf\n#s", "Object 1:S1"},
        {Default, "%%BeginData: 3000 Binary\n" + noise + "\n%%EndData\n#f", "Object 1:F1"},
        {Default, "%_%%BeginData: 99999\n#f", ""},
        // Colours: inks, gray, RGB alone and behind inks, named ones
        {Default, "0.2 0 0 0.9 k\n0.5 G\n#b", "Object 1:B1 0/10/10 50/50/50"},
        {Default, "1 .5 +0 Xa\n0 0 0 1 0 0.5 1 XA\n#b", "Object 1:B1 100/50/0 0/50/100"},
        {Default, "0 1 1 0 (Brand red) 0 x\n1 0 0 0 (Sky) 0 0 XX\n#b", "Object 1:B1 100/0/0 0/100/100"},
        {Default, "0 0 0 1 1 0.5 0 (A b) 0 1 Xx\n0 0 0 1 1 0.5 0 (A) 0 0 Xk\n#b", "Object 1:B1 0/0/0 -"},
        {Default, "0 0 0 1 1 0.5 0 (A b) 0 1 Xx\n#b\n#b", "Object 1:B1 100/50/0 -, Object 2:B1"},
        {Default, "1 1 1 1 ([Registration]) 0 Xs\n#f", "Object 1:F1 0/0/0 -"},
        // Filled and stroked by two paths
        {Default, "1 0 0 Xa\n" + ring("f") + "0 1 0 Xa\n0 0 1 XA\n" + ring("s") + "#f",
         "Object 1:B2 100/0/0 0/0/100, Object 2:F1 0/100/0 -"},
        {Default, ring("S") + ring("F") + ring("F"), "Object 1:B2, Object 2:F2"},
        {Layers, named + ring("f") + end + layerB + ring("s") + end, "A:F2, B:S2"},
    };
    for (const auto& [mode, text, expected] : cases) {
        SCOPED_TRACE(text.substr(0, 300));
        write(drawing(text));
        SceneX scene;
        AIParser reader(scene);
        EXPECT_TRUE(parse(reader, mode));
        EXPECT_EQ(summary(reader), expected);
    }
}

// White reaches to 20% of (A), red to 25% of (B (2)). (C) has no stops, and (D) one without numbers.
static const char gradients[] =
    "%!PS-Adobe-3.0\n%AI5_BeginGradient: (A)\n(A) 0 2 Bd\n0 0 50 100 %_Bs\n1 0 20 0 %_Bs\nBD\n"
    "(B \\(2\\)) 1 2 Bd\n0 0 0 0 1 0 0 2 1 6 50 0 %_BS\n1 1 0 0 (Deep blue) 0 3 1 6 50 50 %_BS\nBD\n"
    "(C) 0 2 Bd\nBD\n(D) 0 1 Bd\n %_BS\nBD\n%AI5_EndGradient\n%%BeginData: 99999\n";

TEST(IllustratorReader, GradientsGiveTheirMeanColor)
{
    write(gradients +
          drawing("0 1 0 Xa\n#f\n1 (A) 0 0 Bg\n#f\n1 (B \\(2\\)) 0 0 Bg\n#f\n1 (C) 0 0 Bg\n#f\n1 (D) Bg\nBg"));
    SceneX scene;
    AIParser reader(scene);
    ASSERT_TRUE(parse(reader, Default));
    EXPECT_EQ(summary(reader), "Object 1:F1 0/100/0 -, Object 2:F1 20/20/20 -, Object 3:F1 25/0/75 -, Object 4:F1");
}

TEST(IllustratorReader, CurvesAndJoins)
{
    write(drawing("0 0 m\n5 9 -5 9 0 0 c\n5 9 -5 9 0 0 c\n1 2 9 2 10 0 c\n12 -5 10 -10 v\n0 -8 0 0.05 y\nf"));
    SceneX scene;
    AIParser reader(scene);
    ASSERT_TRUE(parse(reader, Default));
    const CompositeCurve2& contour = reader.results()[0].profile->inputOutline()->contours[0];
    const double expected[4][4][2] = {{{0, 0}, {5, 9}, {-5, 9}, {0, 0}}, // once
                                      {{0, 0}, {1, 2}, {9, 2}, {10, 0}},
                                      {{10, 0}, {10, 0}, {12, -5}, {10, -10}},
                                      {{10, -10}, {0, -8}, {0, 0}, {0, 0}}};
    ASSERT_EQ(contour.curves.count(), 4);
    for (int i = 0; i < 4; i++)
        for (int k = 0; k < 4; k++) {
            const Vec2 p = contour.curves[i].point(k);
            EXPECT_NEAR(p.x, expected[i][k][0], 0.0001) << i << k;
            EXPECT_NEAR(p.y, expected[i][k][1], i == 3 && k == 2 ? 0.06 : 0.0001) << i << k;
        }
    EXPECT_TRUE(contour.closed); // the gap was small
    EXPECT_GT(contour.length(), 30);
}

// The second ring is drawn the other way round; so is the square, which is a path of its own.
TEST(IllustratorReader, RimsRunInOneDirection)
{
    const std::string large = "0 0 m\n9 0 l\n9 9 l\n0 9 l\n0 0 l\nf\n",
                      small = "2 2 m\n2 7 l\n7 7 l\n7 2 l\n2 2 l\nf\n";
    const std::string largeTurned = "0 0 m\n0 9 l\n9 9 l\n9 0 l\n0 0 l\nf\n",
                      smallTurned = "2 2 m\n7 2 l\n7 7 l\n2 7 l\n2 2 l\nf\n";
    write(drawing("*u\n" + large + small + "*U\n*u\n" + smallTurned + largeTurned + "*U\n" + small));
    SceneX scene;
    AIParser reader(scene);
    ASSERT_TRUE(parse(reader, Whole));
    std::string directions;
    for (const CompositeCurve2& contour : reader.results()[0].profile->inputOutline()->contours) {
        const Curve2& curve = contour.curves[0];
        directions += cross(curve.point(1) - curve.point(0), curve.point(2) - curve.point(1)) > 0 ? '+' : '-';
    }
    EXPECT_EQ(directions, "+--++");
}

TEST(IllustratorReader, NamesGoOnAndLayerNamesAreKept)
{
    TextFiles::write(file,
                     drawing("%AI5_BeginLayer\n1 Lb\n(Gr\303\274n \\050a\\) \\\"1\\\") Ln\n#f\n%AI5_EndLayer--\n"));
    SceneX scene;
    ProfileI taken(&scene, "Object 7");
    AIParser reader(scene), byLayer(scene), again(scene);
    ASSERT_TRUE(parse(reader, Default));
    EXPECT_EQ(reader.results()[0].objectName, "Object 8");
    ASSERT_TRUE(parse(byLayer, Layers));
    const String& layer = byLayer.results()[0].profile->layerName();
    EXPECT_STREQ(layer.cStr(), "Gr\374n (a) '1'");
    again.setFileName(file);
    EXPECT_TRUE(again.parse(false, layer.cStr()));
    EXPECT_EQ(again.results().size(), 1U);

    EXPECT_EQ(&reader.colorFor({1, 0, 0, 1}), &reader.colorFor({1, 0, 0, 1}));
    EXPECT_NE(reader.colorFor({1, 0, 0, 1}).name, reader.colorFor({1, 0, 1, 1}).name);
}

// ---- The PDF form

namespace
{

enum Packing { Plain, EachStream, AllAsZlib, AllAsZstandard };

struct PdfForm {
    Packing packing = Plain;
    int streams = 1;
    bool indirectLengths = false;
    int pageDepth = 1;
    const char* lineEnd = "\r";
};

std::string packed(const std::string& text, bool zstandard)
{
    std::string out(zstandard ? ZSTD_compressBound(text.size()) : compressBound(text.size()), 0);
    uLongf size = out.size();
    if (zstandard)
        size = ZSTD_compress(out.data(), out.size(), text.data(), text.size(), 3);
    else
        compress(reinterpret_cast<Bytef*>(out.data()), &size, reinterpret_cast<const Bytef*>(text.data()), text.size());
    out.resize(size);
    return out;
}

std::string pdf(std::string text, const PdfForm& form)
{
    if (form.packing >= AllAsZlib) {
        const bool zstandard = form.packing == AllAsZstandard;
        text = "%!PS-Adobe-3.0\r" + std::string(zstandard ? "%AI24_ZStandard_Data" : "%AI12_CompressedData") +
               packed(text, zstandard) + std::string(40, '\0');
    }
    const std::string eol = form.lineEnd;
    std::string out = "%PDF-1.5" + eol;
    std::vector<size_t> offsets{0};
    const auto add = [&](const std::string& content) {
        offsets.push_back(out.size());
        out += std::to_string(offsets.size() - 1) + " 0 obj" + eol + content + eol + "endobj" + eol;
        return std::to_string(offsets.size() - 1) + " 0 R";
    };

    std::map<std::string, std::string> parts; // sorted as text, as the real ones are
    const size_t size = (text.size() + form.streams - 1) / form.streams;
    add("null");
    for (int i = 0; i < form.streams; i++) {
        std::string data = text.substr(std::min(text.size(), i * size), size);
        if (form.packing == EachStream)
            data = packed(data, false);
        std::string length = std::to_string(data.size());
        if (form.indirectLengths)
            length = add(length);
        parts["/AIPrivateData" + std::to_string(i + 1)] =
            add("<</Length " + length + (form.packing == EachStream ? "/Filter/FlateDecode" : "") + ">>stream\r\n" +
                data + eol + "endstream");
    }
    std::string dictionary = "<</AIMetaData 1 0 R";
    for (const auto& [name, reference] : parts)
        dictionary += name + " " + reference;
    const std::string info = add("<</LastModified(D:2015)/Private " + add(dictionary + "/NumBlock 9>>") + ">>");
    std::string page =
        add("<</Type/Page/Resources<<" + std::string(5000, ' ') + ">>/PieceInfo<</Illustrator " + info + ">>>>");
    for (int i = 0; i < form.pageDepth; i++)
        page = add("<</Count 1/Kids[" + page + "]/Type/Pages>>");
    const std::string root = add("<</OCProperties<<" + std::string(3000, ' ') + ">>/Pages " + page + "/Type/Catalog>>");

    const size_t table = out.size();
    out += "xref" + eol + "0 " + std::to_string(offsets.size()) + eol;
    for (size_t offset : offsets) {
        char entry[24];
        std::snprintf(entry, sizeof entry, "%010zu 00000 %c\r\n", offset, offset ? 'n' : 'f');
        out += entry;
    }
    return out + "trailer" + eol + "<</Size 9/Root " + root + ">>" + eol + "startxref" + eol + std::to_string(table) +
           eol + "%%EOF" + eol;
}

}

TEST(IllustratorReader, PdfsHoldTheSameText)
{
    std::string layers;
    for (int i = 0; i < 30; i++)
        layers += "%AI5_BeginLayer\n1 Lb\n(L" + std::to_string(i) + ") Ln\n1 (A) Bg\n#f\n\n#s\n%AI5_EndLayer--\n";
    const std::string text = gradients + drawing(layers);
    write(text);
    SceneX scene;
    AIParser plain(scene);
    ASSERT_TRUE(parse(plain, Default));
    ASSERT_EQ(plain.results().size(), 60U);

    for (const Packing packing : {Plain, EachStream, AllAsZlib, AllAsZstandard})
        for (const int streams : {1, 2, 12, 100})
            for (const bool other : {false, true}) {
                write(pdf(text, {packing, streams, other, other ? 3 : 1, other ? "\r\n" : "\r"}));
                SceneX pdfScene;
                AIParser reader(pdfScene);
                ASSERT_TRUE(parse(reader, Default)) << packing << " " << streams << other;
                EXPECT_EQ(summary(reader), summary(plain)) << packing << " " << streams << other;
            }
}

TEST(IllustratorReader, DamagedFiles)
{
    const std::string text = gradients + drawing("u\n#f\n#s\nU\n0 1 0 0 k\n#f\n1 (A) 0 0 Bg\n#f");
    for (const std::string& whole :
         {text, pdf(text, {EachStream, 3, true}), pdf(text, {AllAsZlib, 2}), pdf(text, {AllAsZstandard, 2})}) {
        std::mt19937 random(1);
        for (int i = 0; i < 200; i++) {
            std::string damaged = whole;
            if (i < 50)
                damaged.resize(whole.size() * size_t(i) / 50);
            else
                damaged[random() % whole.size()] = char(random());
            write(damaged);
            SceneX scene;
            AIParser reader(scene);
            parse(reader, i % 2 ? Layers : Default); // any answer will do
        }
    }
    for (const char* foreign : {"", "GIF89a", "%PDF-1.4\nstartxref\n99\n", "%!PS-Adobe-3.0\n0 0 m\n"}) {
        write(foreign);
        SceneX scene;
        AIParser reader(scene);
        EXPECT_FALSE(parse(reader, Default)) << foreign;
    }
}
