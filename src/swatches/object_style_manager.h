// The user's object styles: the bin of their swatches, and the way from a swatch to objects.
#pragma once

#include "swatches/style_list.h"

class AFile;
class NamedRef;
class VolmoSwatchControl;
struct SwatchDrop;

class VolmoObjectStyleManager
{
public:
    StyleList styles{1};

    VolmoStyle* findStyle(const char* name) const; // null when there is none
    void markNeedsUpdate(const char* name);        // the extrusion style of that name was edited
    void refreshSwatchesUsing(const NamedRef& material);
    void saveSwatchesUsing(const NamedRef& material); // which has another name
    bool applyToSelection(VolmoStyle* style, bool share);
    void deleteStyles(bool selectedOnly, bool deleteFiles);

    void dropOnScene(const SwatchDrop& drop);
    bool onSwatchDrop(VolmoSwatchControl& source, VolmoSwatchControl* target, bool alt);

    int writeLibrary(AFile& file); // see style_library.h
    int readLibrary(AFile& file, bool replace);
};
