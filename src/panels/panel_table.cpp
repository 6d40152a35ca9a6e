#include "panels/panel_table.h"

#include "panels/animation_panel.h"
#include "panels/bin_panels.h"
#include "panels/forces_panel.h"
#include "panels/light_panel.h"
#include "panels/material_panel.h"
#include "panels/object_panel.h"
#include "panels/output_panel.h"
#include "panels/palette_panel.h"
#include "panels/preview_panel.h"
#include "panels/profile_panel.h"
#include "panels/timeline_panel.h"

const PanelRow panelTable[PanelCount] = {
    {"Output", "Output Settings", 0, 0, false, false, makePanel<VolmoOutputPanel>},
    {"3D Preview", "3D Preview", 0, 0, false, false, makePanel<Volmo3DPanel>},
    {"Animation Timeline", "Animation Timeline", 975, 209, false, false, makePanel<VolmoAnimTimelinePanel>},
    {"Animation Controls", "Animation Controls", 950, 71, true, true, makePanel<VolmoAnimControlPanel>},
    {"Objects", "Objects", 325, 520, true, true, makePanel<VolmoObjectPanel>},
    {"Object Style Swatches", "Object Style Swatches", 316, 415, false, false, makeBinPanel<ObjectStyleSwatch>},
    {"Material Editor", "Material Editor", 325, 268, true, true, makePanel<VolmoMaterialPanel>},
    {"Material Palette", "Material Palette", 302, 190, true, true, makePanel<VolmoPalettePanel>},
    {"Material Swatches", "Material Swatches", 316, 415, false, false, makeBinPanel<MaterialSwatch>},
    {"Light Editor", "Light Editor", 325, 268, true, true, makePanel<VolmoLightPanel>},
    {"Light Swatches", "Light Swatches", 316, 415, false, false, makeBinPanel<LightSwatch>},
    {"Lighting Style Swatches", "Lighting Style Swatches", 316, 415, false, false, makeBinPanel<LightingStyleSwatch>},
    {"Profile Viewer", "Profile Viewer", 0, 0, false, false, makePanel<VolmoProfilePanel>},
    {"Forces", "Forces", 180, 360, false, true, makePanel<VolmoForcesPanel>},
};
