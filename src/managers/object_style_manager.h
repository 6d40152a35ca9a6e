// The user's object styles: the bin of their swatches, and the way from a swatch to objects.
#pragma once

#include "core/command_io.h"
#include "managers/style_list.h"
#include "scene/globals.h"

#include <memory>

class AFile;
class VolmoSwatchControl;
struct SwatchDrop;

class VolmoObjectStyleManager : public CommandEnabler
{
public:
    VolmoObjectStyleManager();
    ~VolmoObjectStyleManager() override;

    StyleList styles{1};

    VolmoStyle* findStyle(const char* name) const; // null when there is none
    void markNeedsUpdate(const char* name);        // the extrusion style of that name was edited
    bool applyToSelection(VolmoStyle* style, bool share);
    void deleteStyles(bool selectedOnly, bool deleteFiles);

    void dropOnScene(const SwatchDrop& drop);
    bool onSwatchDrop(VolmoSwatchControl& source, VolmoSwatchControl* target, bool alt);

    // Libraries: the styles and swatches of the bin in a file that is open.
    int writeLibrary(AFile& file);
    int readLibrary(AFile& file, bool replace);

    int write(CommandIO&) override { return 0; }
    Registry& keywordTable() override; // the blocks of a library
    const char* className() const override { return "VolmoObjectStyleManager"; }

private:
    std::unique_ptr<SceneX> m_libraryScene; // only while a library is read or written
};
