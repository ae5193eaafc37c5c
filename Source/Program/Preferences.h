// The general preferences, which many parts of the program read and some write, and the other records beside them in
// the settings file.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

// The settings file of the current workspace; -1 before it is open.
int16_t SettingsFile();

struct prefs_record {
    enum : uint8_t {
        kUpdateCloneSource = 0x01, // show the clone source's marker and follow it while cloning
        kKeepDirtyBuffers = 0x02,  // write no pixels to the disk in idle time
        kSavedOnce = 0x04,
        kAreaAveraging = 0x08, // for reduced views
        kSpareOption = 0x10,   // nothing asks for it, so that the dialog keeps its check box hidden
        kColourLayout = 0x60,  // of the colour palette: 0 standard, 0x20 compact, 0x40 the third
    };

    uint8_t version = 9;
    uint8_t flags = kUpdateCloneSource | kSavedOnce;
    uint16_t cursor_index = 0; // of the nine cursors of the cursor style
    std::string paper_library; // file names
    std::string brush_library;
    std::string selection_library;
    std::string portfolio_library;
    std::string color_set_name;
    std::string scratch_volume;
    uint16_t spare_word = 0;
    bool pick_up_underlying_color = false;
    Fixed zoom_step = 0x00014000; // of one click with the magnifier
    uint16_t units = 1;           // of document dimensions
    uint16_t format_word = 1;
    bool commit_without_asking = false; // shapes and text become image layers
    bool tool_tips = true;
    bool auto_build_brush = true;
    float brush_size_step = 1;
    bool brush_ghost = true;
    bool enhanced_brush_ghost = true;
    bool auto_select_layer = false;
    bool preserve_transparency = false;
    uint8_t quick_clone_options = 7; // 1 start empty, 2 tracing paper, 4 cloner tool, 8 clone colour
    uint32_t foreground_color = 0x002565AF;
    uint32_t background_color = 0x00FFFFFF;
    uint32_t foreground_hsv = 0, background_hsv = 0; // for the hue of a grey
    uint32_t memory_usage = 80;                      // percent of the machine's memory for pictures
    uint16_t cursor_style = 1;
    uint32_t cursor_color = 0;
    bool show_welcome = true;
    bool welcome_first_visit = true;
    uint16_t artists_page = 5;
    float tracing_paper_opacity = 0.5f;
    bool color_management = false; // documents are shown through the display's profile
    uint8_t background_window = 1; // the mode of the window behind the documents
    uint16_t tutorial_page = 0;
    bool keep_backup = true; // of a file that is saved again
    bool tracing_paper_on = false;
    uint16_t palette_mode = 0;
};
extern prefs_record prefs;
inline bool get_prefs_preserve_transparency() { return prefs.preserve_transparency; }

// Paths of the libraries that the user chose, UTF-8; an empty one stands for the library that ships.
struct prefs_libs {
    std::string portfolio, selections, brush_looks, gradients, weaves, nozzles, patterns;
};
extern prefs_libs prefs_libraries;

// What new shapes look like, and how shapes are edited.
struct shapes_prefs {
    enum : uint32_t {
        kOpenFilled = 0x01,
        kOpenStroked = 0x02,
        kClosedFilled = 0x04,
        kClosedStroked = 0x08,
        kLargeHandles = 0x10,
    };
    uint32_t tool_flags = kOpenStroked | kClosedStroked; // of the pen and the quick curve
    uint32_t default_flags = 2;                          // of the default shape
    uint32_t path_color = 0x006060FF;
    uint32_t selected_point_color = 0x00FF0000;
    uint32_t wing_color = 0x006060FF;
    uint32_t fill_color = 0;
    uint32_t stroke_color = 0;
    uint32_t fill_opacity = 0xFFFFFFFF; // the low 16 bits count
    uint32_t stroke_opacity = 0xFFFFFFFF;
    Fixed miter_limit = 7 << 16;
    Fixed stroke_width = 3 << 16;
    uint16_t flatness = 1;
    uint16_t cap = 0;
    uint16_t join = 0;
    Fixed snap_distance = 20 << 16; // in pixels of the window
    bool snap_hidden = false;       // also to hidden shapes
    uint32_t spare_long = 0;        // these two are only kept
    uint16_t spare_word = 0;
};
extern shapes_prefs shapes_preferences;

// Missing and unusable records are replaced by the defaults.
prefs_record default_prefs();
bool store_prefs(const prefs_record& values, int16_t file); // in another settings file than the user's
void load_prefs();
void hand_prefs_to_raster_library(); // its memory and scratch disk
void load_prefs_libs();
void load_shape_prefs();    // also into the default shape
void write_prefs_records(); // the general preferences, the libraries and the grids
void save_shape_prefs();
int16_t load_undo_levels(); // 1 to 32
// Everything that is written when the user quits. False when the disk has not taken it.
bool write_quit_data();
