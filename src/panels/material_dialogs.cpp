#include "panels/material_dialogs.h"

#include "document/app.h"
#include "scene/image_map.h"
#include "scene/material.h"
#include "timeline/track_manager.h"
#include "ui/color_swatch.h"
#include "ui/float_color.h"
#include "ui/slider.h"

#include <cstring>

using namespace kit;

// ---- Lines

enum LineId { LineWidth = 3, RespondToLighting = 4, FillWithColor = 5, FillColor = 6 };

static constexpr double thinnest = 0.2, thickest = 20;

static constexpr ControlRow wireframeRows[] = {
    check(RespondToLighting, 10, 10, "Respond To Lighting").sized(143, 15),
    slider(LineWidth, 0, 35, "Line Width", thinnest, thickest, 1)
        .sized(153, 28)
        .rounded(1)
        .with(ControlRow::Logarithmic),
    button(TableDialog::Cancel, 21, 85, "Cancel").sized(62, 20),
    button(TableDialog::Ok, 91, 85, "OK").sized(62, 20),
};
static constexpr ControlRow hiddenLineRows[] = {
    check(FillWithColor, 173, 10, "Fill With Color").sized(100, 15),
    colorWell(FillColor, 173, 35).sized(28, 28),
    wireframeRows[0],
    wireframeRows[1],
    button(TableDialog::Cancel, 151, 85, "Cancel").sized(62, 20),
    button(TableDialog::Ok, 221, 85, "OK").sized(62, 20),
};

static bool hasFill(const MaterialX& material)
{
    return material.style == MaterialX::HIDDENLINE;
}

VolmoMaterialOptionsDialog::VolmoMaterialOptionsDialog(MaterialX& material)
    : TableDialog(hasFill(material) ? 293 : 163, 115, hasFill(material) ? "Hidden Line Options" : "Wireframe Options",
                  hasFill(material) ? std::span<const ControlRow>(hiddenLineRows) : wireframeRows),
      m_material(material)
{
    controls.find<qvSlider>(LineWidth)->setLimits(thinnest, thickest);
    controls.show(LineWidth, material.getLineWidth());
    controls.show(RespondToLighting, material.getRespondToLighting());
    if (!hasFill(material))
        return;
    controls.show(FillWithColor, material.getUseHiddenFillMaterial());
    controls.find<qvColorControl>(FillColor)->setColor(toUiColor(material.getHiddenFillColor()));
}

bool VolmoMaterialOptionsDialog::accept()
{
    m_material.setLineWidth(controls.value(LineWidth));
    m_material.setRespondToLighting(controls.value(RespondToLighting));
    if (hasFill(m_material)) {
        m_material.setUseHiddenFillMaterial(controls.value(FillWithColor));
        m_material.setHiddenFillColor(toColorF(controls.find<qvColorControl>(FillColor)->color()));
    }
    return true;
}

// ---- Movies

enum MovieId { StartTime = 3, HoldFirstFrame = 4, HoldLastFrame = 5, Loop = 6 };

static constexpr ControlRow movieRows[] = {
    caption(10, 12, "Start Time:").sized(60, 15),
    field(StartTime, 70, 10).sized(70, 17),
    check(HoldFirstFrame, 10, 40, "Hold First Frame").sized(150, 15),
    check(HoldLastFrame, 10, 60, "Hold Last Frame").sized(150, 15),
    check(Loop, 10, 85, "Loop").sized(150, 15),
    button(TableDialog::Cancel, 38, 120, "Cancel").sized(62, 20),
    button(TableDialog::Ok, 108, 120, "OK").sized(62, 20),
};

static std::string timeText(const ImageMap& map)
{
    char text[32];
    getApp()->trackManager->secondsToTimecode(map.startTime, text, false);
    return text;
}

VolmoTextureOptionsDialog::VolmoTextureOptionsDialog(ImageMap& map)
    : TableDialog(180, 150, "Texture Options", movieRows), m_map(map)
{
    controls.showText(StartTime, timeText(map).c_str());
    controls.show(HoldFirstFrame, map.holdFirstFrame);
    controls.show(HoldLastFrame, map.holdLastFrame);
    controls.show(Loop, map.loop);
}

bool VolmoTextureOptionsDialog::accept()
{
    const std::string text = controls.text(StartTime);
    // What wasn't typed stays as exact as it was, and so does a movie that stands still.
    if (text != timeText(m_map) && std::strpbrk(text.c_str(), "0123456789"))
        m_map.startTime = getApp()->trackManager->timecodeToSeconds(text.c_str());
    m_map.holdFirstFrame = controls.value(HoldFirstFrame) != 0;
    m_map.holdLastFrame = controls.value(HoldLastFrame) != 0;
    m_map.loop = controls.value(Loop) != 0;
    return true;
}
