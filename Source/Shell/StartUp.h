// The program from its start to its end.
#pragma once

#include "Platform/Basics/Process.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Host/Host.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

// Runs on this desktop until the user quits; the exit status of the process.
int RunUmbrane(std::unique_ptr<Host> host);

// The steps of starting, in their order. The first that fails ends the program.
struct StartUpStep {
    const char* name;
    bool (*run)();
    int16_t message =
        0; // of string list 9876, shown when it fails; 0: the step is named, unless it says itself what is wrong
};
std::span<const StartUpStep> StartUpSteps();
int RunUmbrane(std::unique_ptr<Host> host, std::span<const StartUpStep> steps);

// --- Known from the start on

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

// --- Quitting

extern bool can_quit; // set while the program waits for events; commands that quit set it first
// Asks for unsaved work, then puts everything away. False when the program stays.
bool quit_check();
// Saves what is kept from run to run; false when the user would rather stay than lose something.
bool serialize_quit();
// At the end of the main loop, and of the program.
void clean_up();
void finalize_statics();
