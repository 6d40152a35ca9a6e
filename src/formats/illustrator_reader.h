// Reads the painted paths of an Illustrator file into a scene, as outlines to be extruded.
//
// An outline takes what the file holds together at its top level: a path, a group or a compound path. It can also take
// all paths of a layer, or of the file.
#pragma once

#include "core/color.h"
#include "modeling/contour.h"

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class IllustratorText;
class MaterialX;
class ProfileI;
class SceneX;

class AIParser
{
public:
    struct ProfileRecord {
        ProfileI* profile = nullptr;        // the scene's; how it is painted is in its paintKind
        std::string objectName;             // for the object that is made of it
        std::optional<ColorF> fill, stroke; // none: as before it in the file
        std::vector<int> paths;             // the first contour of each: a compound path has several
        bool isSeen = false;                // on the page; false for a mask
    };
    struct ColorRecord {
        std::string name;
        ColorF color;
        MaterialX* material = nullptr; // for the caller, who makes one for each colour
    };

    explicit AIParser(SceneX& scene) : m_scene(scene) {}

    void setFileName(const char* path) { m_path = path; }
    void setForBevels() { m_forBevels = true; } // their contours keep their directions

    // To be called once. With a layer's name only that layer is read. ignoreGroups: the paths of groups are on their
    // own. False: the file can't be read, or there is no drawing in it; one without paths gives no results.
    bool parse(bool layersAsObjects, const char* layerName = nullptr, bool singleProfile = false,
               bool ignoreGroups = false);
    const std::vector<ProfileRecord>& results() const { return m_results; }
    ColorRecord& colorFor(const ColorF& color);

private:
    enum Paint { Stroked, Filled, FilledAndStroked }; // as Profile::paintKind counts; together the highest counts
    enum NameKind { ObjectName, GroupName, LayerName };
    enum ColorModel { Gray, Cmyk, Rgb, Global };

    struct ColorHash {
        size_t operator()(const ColorF& color) const
        {
            return std::hash<std::string_view>()({reinterpret_cast<const char*>(&color), sizeof color});
        }
    };
    struct PaintColor {
        ColorF color{0.9F, 0.9F, 0.9F, 1};
        bool isNew = false; // since the last outline
    };
    struct Layer {
        std::string name;
        int paint = Stroked;
        bool invisible = false;
        bool unwanted = false; // another one was asked for
    };
    struct OuterLayer { // put aside while a layer inside it is read
        Layer layer;
        int record;
        PaintColor fill, stroke;
    };

    bool readComment(std::string_view line);
    void readOperator(std::string_view line);
    void readGroup(std::string_view name);
    void readPath(char name);
    void readColor(std::string_view name);
    void setColor(ColorF& color, ColorModel model) const; // as the operands tell
    bool readGradients(IllustratorText& text);
    void fillWithGradient(std::string_view line);
    void splitOperands(std::string_view text);
    std::optional<float> number(size_t operand) const;
    Vec2 point(size_t operand) const;

    void beginLayer();
    void endLayer();
    void nameLayer(std::string_view line);
    void endGroup(NameKind kind);

    Curve2& newCurve(Curve2::Type type); // begins where the path has come to
    void lineTo(const Vec2& end);
    void curveTo(const Vec2& handle1, const Vec2& handle2, const Vec2& end);
    void finishPath(Paint paint, bool isSeen = true);
    void dropPath();
    void endPath();

    void newProfile();
    static void takeColor(PaintColor& color, std::optional<ColorF>& target); // if it is new
    void finishProfile(int paint);
    bool joinLastShape(int paint); // false: the present one is a shape of its own
    std::string freeLayerName() const;
    void finishObject(NameKind kind, int paint);

    SceneX& m_scene;
    std::string m_path;
    bool m_forBevels = false, m_layersAsObjects = false, m_singleProfile = false, m_ignoreGroups = false;
    std::optional<std::string> m_wantedLayer;

    std::vector<ProfileRecord> m_results;
    std::vector<ColorF> m_fillColors; // in the file's order; few callers ask for colours
    std::unordered_map<ColorF, ColorRecord, ColorHash> m_colors;
    std::unordered_map<std::string, ColorF> m_gradients; // the mean colour of each
    int m_nextInput = 1, m_nextObject = 1, m_nextGroup = 1;

    std::vector<std::string_view> m_operands; // of the present line
    int m_record = -1;                        // the open one
    PaintColor m_fill, m_stroke;

    std::optional<CompositeCurve2> m_contour; // the path that is being drawn
    Vec2 m_point;                             // where it has come to
    bool m_lineGoesOn = false;                // its last curve is a polyline that ends there
    bool m_ignorePath = false;
    bool m_isCompound = false, m_pathGoesOn = false; // with the next contour

    Layer m_layer;
    std::vector<OuterLayer> m_outerLayers;
    bool m_insideLayer = false;
    bool m_layerNamed = false; // any in the file
    bool m_clipping = false, m_passOver = false, m_hidden = false;
    int m_hiddenDepth = 0; // open groups, from the hidden one on

    int m_groupDepth = 0;
    int m_groupPaint = Stroked;
    int m_pathsInGroup = 0;
};
