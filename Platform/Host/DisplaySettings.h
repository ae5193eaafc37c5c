// What the user has set for all programs on an X server, and the desktop library doesn't hand on. On Wayland there is
// no such place.
#pragma once

#include <optional>
#include <string>
#include <utility>

// A number of the desktop's settings service, by its name there.
std::optional<int> DisplaySetting(const std::string& name);
// By how much the user's pointer is larger than the usual one, in whole steps.
int PointerEnlargement();
void RingBell();
// Width and height of an X server's screen, which may reach beyond the monitors; 0 on other desktops.
std::pair<int, int> ServerScreen();
