// Dialogs of the Material Editor: the lines of a drawn material, and how a movie runs on one.
#pragma once

#include "panels/panel_kit.h"

class ImageMap;
class MaterialX;

// Of a WIREFRAME or HIDDENLINE material
class VolmoMaterialOptionsDialog : public TableDialog
{
public:
    explicit VolmoMaterialOptionsDialog(MaterialX& material);

private:
    bool accept() override;

    MaterialX& m_material;
};

class VolmoTextureOptionsDialog : public TableDialog
{
public:
    explicit VolmoTextureOptionsDialog(ImageMap& map);

private:
    bool accept() override;

    ImageMap& m_map;
};
