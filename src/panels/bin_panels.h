// The four bins of the user's swatches.
#pragma once

#include "panels/swatch_panel.h"

const SwatchBin& swatchBin(SwatchKind kind);

template <SwatchKind kind>
std::unique_ptr<qvPanelChild> makeBinPanel(const qvRect& frame, qvWindow* parent)
{
    return std::make_unique<SwatchPanel>(frame, parent, swatchBin(kind));
}
