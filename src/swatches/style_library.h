// Libraries: the presets of a bin in one file, to be kept or given to others.
//
// The file holds a scene with the members, and then a block for each preset. It is command text without a header.
#pragma once

#include "document/scene_manager.h"

class AFile;

// Into a file that is open: the caller commits it. 0, or -1 when not all could be written.
int writeStyleLibrary(SwatchKind kind, AFile& file);

// From a file that is open. The presets come behind those of the bin, or with `replace` in place of these, and the
// swatch files follow. The user is asked what to do about names that are taken. 0, or -1 for a file without any preset:
// then nothing has changed, and the user was told.
int readStyleLibrary(SwatchKind kind, AFile& file, bool replace);
