// The menus of bevels: the user's own ones, and the built-in ones by what they look like.
#pragma once

#include "scene/globals.h"

#include <string>

class Profile;
class qvMenu;

constexpr int ReloadCustomEdges = 10000; // the last item

void fillBevelMenu(qvMenu& menu);
int bevelItem(const Profile* profile);         // its id; -1: none stands for it
Profile* bevelOfItem(SceneX& scene, int item); // made when the scene hasn't got it; null for another id
std::string bevelCaption(const Profile* profile);

// Gives the scene's bevels that come from the user's own drawings the outlines that these have now.
void updateCustomBevels(SceneX& scene);
