// The scene members that come with the program: the bevel profiles, the shapes of the swatches and the default style.
//
// They are read once a process and never change. Others copy them into their own scenes.
#pragma once

class Object;
class Profile;
class RasterImage;

class PresetLibrary
{
public:
    static int build(); // 0; -1 when it is there, or can't be read: then it stays empty

    // The 107 bevels in the order of the menus, and behind them what the default style needs. Null beyond them, and
    // without the library.
    static int profileCount();
    static const char* profileName(int i);
    static Profile* profile(int i);

    static Object* object(const char* name); // "sphere", "lightIcon", "directionIcon" or "defaultObjXStyleObject"
};

// Builds the library and the backdrops, before the preferences are made. 0, or -1 at every later start.
int initStartupResources();

const RasterImage* swatchBackdrop(int i); // 50 x 50 greys behind a swatch: 0 materials, 1 lights
