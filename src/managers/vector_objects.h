// Takes outlines from their Illustrator files again.
#pragma once

class ObjectX;
class ProfileM;

// With undo. 0, or LayerNotFound: the user was told then, and nothing has changed.
int reloadOutline(ObjectX& object, const char* path);                    // its profile is a ProfileI with a layer
int readLayerCycle(ProfileM& sequence, const char* path, bool sameFile); // else the file replaces the old one
