// What modelling asks of the application. app/links.cpp enters it at start-up; each link may be missing, as in a test.
#pragma once

#include "core/mesh_table.h"

class Profile;

// One face in the catalogue of installed fonts. The text manager fills it.
struct FontRecord {
    int kind = 1; // 1 TrueType, 0 Type 1
    char path[260] = "";
    char family[256] = "";
    int weight = 400; // 100 to 900
    bool italic = false;
    char faceName[256] = ""; // by which texts name the font
    char menuName[256] = "";
};

struct AppLinks {
    Profile* (*libraryProfile)(int i) = nullptr;                  // of the built-in bevel library; null beyond it
    int (*findFont)(const char* faceName, bool* found) = nullptr; // place in the catalogue; 0 when not found
    const FontRecord* (*fontRecord)(int i) = nullptr;
    int (*readObj)(GeometryInterface& mesh, const char* path) = nullptr; // below 0: unreadable
};

extern AppLinks appLinks;
