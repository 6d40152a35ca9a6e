// The Material Editor: one material, which needs neither a cell in the bin nor an object that wears it.
//
// What is edited is what the swatch shows. While it is, its material is kept from purges; when the editor goes on to
// another one, a material that nobody would miss is deleted, and the user is asked about others that would go.
#pragma once

#include "panels/panel_kit.h"
#include "scene/material.h"
#include "ui/picture_chooser.h"
#include "views/swatch_control.h"

class VolmoMaterialStyle;

class VolmoMaterialPanel : public TablePanel
{
public:
    VolmoMaterialPanel(const qvRect& frame, qvWindow* parent);
    ~VolmoMaterialPanel() override;

    using TablePanel::refresh;
    void refresh(int kind) override; // begins with a new material
    void update(int kind) override;  // 1: only the swatch

    VolmoMaterialStyle* style() const; // null: none. The next command then takes a new one
    void setMaterialStyle(VolmoMaterialStyle* style);
    void newMaterial();
    bool release(); // before scene or window go, which the material may not outlive. False: the user wants to go on
    void clearEditedStyle(); // the presets are about to go
    void showStyleName();
    void reloadMaterial(); // its settings have been changed elsewhere

    bool onMouseDown(qvEvent& event) override;

private:
    void onControl(const qvEvent& event) override;
    void showMaterial();
    void highlight(const qvPictureChooser* well); // null: none
    bool leaveMaterial(bool offersCancel);        // false: cancelled

    void runCommand(int command);
    void renameMaterial();
    void editColor();
    void setShadingStyle(int shading); // MaterialX::Style
    void takeImage(int wellId);
    void useImage(MaterialX::Map map, bool on);
    void clearImage(); // of the highlighted well
    void editMovie(MaterialX::Map map);
    void tellIfImageIsMissing(int id);
    void afterEdit(Edit edit);

    VolmoSwatchControl m_swatch;
    std::vector<std::unique_ptr<qvPictureChooser>> m_wells; // from the top down
};

// Of the swatches that the editor, the palette and the bin show. Null: none
void selectMaterial(VolmoStyle* style, bool extend);
