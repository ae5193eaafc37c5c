// What is known from the start of the program on.
#pragma once

#include "Platform/Basics/Process.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/QuickDraw.h"

#include <string>

extern ProcessSerialNumber gOurSN;
extern int16_t application_rsrcid; // the program's own resource file
extern int16_t main_rsrcid;        // the texts in the user's language; normally the current resource file
extern int16_t application_vref;   // the folder that holds the program
extern int32_t application_dirID;

// Frames and gaps that the layout of windows reckons with.
extern int16_t window_scroll_bar_width, window_scroll_bar_height;
extern int16_t palette_top_structure_height, palette_left_structure_width, palette_right_structure_width,
    palette_bottom_structure_height;
extern int16_t window_top_structure_height, window_left_structure_width, window_right_structure_width,
    window_bottom_structure_height;
extern int16_t inter_window_h_gap, inter_window_v_gap;

inline constexpr Rect qd_plane{-32000, -32000, 32000, 32000};
extern RgnHandle save_GrayRgn;          // the desktop as it was at the start
extern const uint8_t* marquee_patterns; // eight bytes each

// A resource of the current file, loaded only when the raster library has made room for it; else null.
Handle BetterGet1Resource(ResType type, int16_t id);
// The raster library tells its errors here: a message of string list 1 with a text for its ^3.
void ReportError4thParam(int16_t message, const unsigned char* text);

// --- Layers of plug-ins that wait for their place in the palettes

struct WaitingIcon {
    Handle icon; // a picture of type 'PICH'
    bool flag;
    std::string name;
};
// Without an icon, the standard one is taken. The icon is kept in the settings file too.
void add_icon_to_waiting_list(Handle icon, bool flag, const unsigned char* name);
