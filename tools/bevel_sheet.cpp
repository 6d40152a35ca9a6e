// Draws letters with the built-in bevels, to be looked at:
//     bevel_sheet FONT TEXT OUT.png [--zoom N] [--turn DEGREES] [BEVEL ...]
// Without bevels it draws all 107, 24 a sheet (OUT-1.png, ...); a bevel is given by its library index or by a part of
// its name. What is seen from its back is red: a hole, or a turned face.
#include "letter_meshes.h"

#include <png.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

class Picture
{
public:
    Picture(int width, int height)
        : m_width(width), m_height(height), m_rgb(3 * width * height, 40), m_near(width * height, -1e9)
    {
    }

    // Corners in pixels, with z towards the viewer.
    void triangle(const Vec3 p[3], const Vec3 n[3])
    {
        const double area = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (p[1].y - p[0].y);
        if (std::fabs(area) < 1e-9)
            return;
        const int x0 = std::max(0, int(std::min({p[0].x, p[1].x, p[2].x})));
        const int y0 = std::max(0, int(std::min({p[0].y, p[1].y, p[2].y})));
        const int x1 = std::min(m_width - 1, int(std::max({p[0].x, p[1].x, p[2].x}) + 1));
        const int y1 = std::min(m_height - 1, int(std::max({p[0].y, p[1].y, p[2].y}) + 1));
        for (int y = y0; y <= y1; y++)
            for (int x = x0; x <= x1; x++) {
                double w[3];
                for (int i = 0; i < 3; i++) {
                    const Vec3 &a = p[(i + 1) % 3], &b = p[(i + 2) % 3];
                    w[i] = ((b.x - a.x) * (y + 0.5 - a.y) - (x + 0.5 - a.x) * (b.y - a.y)) / area;
                }
                const double z = w[0] * p[0].z + w[1] * p[1].z + w[2] * p[2].z;
                if (w[0] < 0 || w[1] < 0 || w[2] < 0 || z <= m_near[y * m_width + x])
                    continue;
                m_near[y * m_width + x] = z;
                Vec3 normal = n[0] * w[0] + n[1] * w[1] + n[2] * w[2];
                normalizeVec3(normal, normal);
                const double key = std::max(0.0, dot(normal, Vec3(-0.36, 0.48, 0.8))), fill = std::max(0.0, normal.x);
                const double gold[3] = {235, 190, 110}, light = 0.18 + 0.7 * key + 0.15 * fill,
                             shine = 90 * std::pow(key, 24);
                for (int c = 0; c < 3; c++)
                    m_rgb[3 * (y * m_width + x) + c] =
                        area > 0 ? (unsigned char)std::min(255.0, gold[c] * light + shine) : (c == 0 ? 255 : 0);
            }
    }

    // Half the size, so that edges are smooth.
    void save(const char* path) const
    {
        std::vector<unsigned char> small(m_rgb.size() / 4);
        const int w = m_width / 2, h = m_height / 2;
        for (int y = 0; y < h; y++)
            for (int x = 0; x < w; x++)
                for (int c = 0; c < 3; c++) {
                    int sum = 0;
                    for (int k = 0; k < 4; k++)
                        sum += m_rgb[3 * ((m_height - 1 - 2 * y - k / 2) * m_width + 2 * x + k % 2) + c];
                    small[3 * (y * w + x) + c] = (unsigned char)(sum / 4);
                }
        png_image image = {};
        image.version = PNG_IMAGE_VERSION;
        image.width = w;
        image.height = h;
        image.format = PNG_FORMAT_RGB;
        png_image_write_to_file(&image, path, 0, small.data(), 0, nullptr);
    }

private:
    int m_width, m_height;
    std::vector<unsigned char> m_rgb;
    std::vector<double> m_near;
};

// Where the origin of a mesh lies on the picture, in pixels, and how it is seen.
struct View {
    double x, y, scale, yaw, pitch;

    Vec3 turn(const Vec3& v) const
    {
        const Vec3 a(v.x * std::cos(yaw) + v.z * std::sin(yaw), v.y, v.z * std::cos(yaw) - v.x * std::sin(yaw));
        return {a.x, a.y * std::cos(pitch) - a.z * std::sin(pitch), a.z * std::cos(pitch) + a.y * std::sin(pitch)};
    }
};

void draw(Picture& picture, const PackedObjDB& mesh, const Vec3& shift, const View& view)
{
    for (const PackedPolygon& polygon : mesh.polygons)
        for (int k = 1; k + 1 < polygon.count; k++) {
            Vec3 p[3], n[3];
            int i = 0;
            for (int corner : {0, k, k + 1}) {
                const PackedVertex& v = mesh.vertices[mesh.indices[polygon.firstIndex + corner]];
                const Vec3 q = view.turn(Vec3(v.x, v.y, v.z) + shift);
                const double scale = view.scale * 500 / (500 - q.z);
                p[i] = {view.x + q.x * scale, view.y + q.y * scale, q.z};
                n[i++] = view.turn({v.nx, v.ny, v.nz});
            }
            picture.triangle(p, n);
        }
}

// Draws every letter of a text (one byte a letter), centred. Without a bevel, flat.
void drawText(Picture& picture, const Quorvane::Font& font, const std::string& text, const BuiltInBevel* bevel,
              const View& view)
{
    LetterOptions options;
    if (!bevel)
        options = {5, 0.05, 40, FrontPart};
    const Array<BevelCurve> curves = bevel ? bevelCurves(bevel->outline, options) : Array<BevelCurve>();
    auto advance = [&](char c) { return options.size * 1.15 * font.advance(static_cast<unsigned char>(c)); };
    Vec3 place(0, -0.35 * options.size, 0);
    for (char c : text)
        place.x -= advance(c) / 2;
    for (char c : text) {
        draw(picture, extrude(letterFace(font, static_cast<unsigned char>(c), options), curves, options), place, view);
        place.x += advance(c);
    }
}

}

int main(int argc, char** argv)
{
    if (argc < 4) {
        std::fprintf(stderr, "bevel_sheet FONT TEXT OUT.png [--zoom N] [--turn DEGREES] [BEVEL ...]\n");
        return 1;
    }
    const std::vector<BuiltInBevel> bevels = builtInBevels();
    const Quorvane::Font font(isType1FontPath(argv[1]) ? FontFileKind::Type1 : FontFileKind::TrueType, "", argv[1],
                              nullptr);
    double zoom = 1, turn = 24;
    std::vector<int> chosen;
    for (int i = 4; i < argc; i++) {
        const std::string word = argv[i];
        if (word == "--zoom" && i + 1 < argc)
            zoom = std::atof(argv[++i]);
        else if (word == "--turn" && i + 1 < argc)
            turn = std::atof(argv[++i]);
        else
            for (int b = 0; b < int(bevels.size()); b++)
                if (std::isdigit(word[0]) ? std::to_string(b) == word : bevels[b].name.find(word) != word.npos)
                    chosen.push_back(b);
    }
    for (int b = 0; b < int(bevels.size()) && int(chosen.size()) == b; b++)
        chosen.push_back(b);

    const int columns = std::min(zoom > 1 ? 2 : 4, int(chosen.size())), perSheet = columns * (zoom > 1 ? 2 : 6);
    const double width = 760 * zoom, height = 460 * zoom, degrees = M_PI / 180;
    for (int first = 0; first < int(chosen.size()); first += perSheet) {
        const int count = std::min(perSheet, int(chosen.size()) - first), rows = (count + columns - 1) / columns;
        Picture picture(int(columns * width), int(rows * height));
        for (int i = 0; i < count; i++) {
            const int index = chosen[first + i];
            const double x = (i % columns + 0.5) * width, y = (rows - 1 - i / columns) * height;
            drawText(picture, font, argv[2], &bevels[index],
                     {x, y + 0.54 * height, 2.55 * zoom, turn * degrees, 0.7 * turn * degrees});
            drawText(picture, font, std::to_string(index) + " " + bevels[index].name, nullptr,
                     {x, y + 0.05 * height, 5.2, 0, 0});
        }
        std::string path = argv[3];
        if (int(chosen.size()) > perSheet)
            path.insert(path.rfind('.'), "-" + std::to_string(first / perSheet + 1));
        picture.save(path.c_str());
    }
}
