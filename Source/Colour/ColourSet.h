// The open colour set: the user's swatches with their names, and how they are laid out. Colours are 0x00RRGGBB, names
// are in Mac Roman.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

inline constexpr uint32_t kNoAlternateColor = 0xFFFFFFFF;

// How far painting with a colour strays from it, each 0 to 1.
struct color_variability {
    Fixed hue = 0, saturation = 0, value = 0;
    friend bool operator==(const color_variability&, const color_variability&) = default;
};

struct set_color {
    uint32_t color = 0;
    uint32_t alternate = kNoAlternateColor; // what exchanging the set's colours puts in its place
    color_variability variability;
};

// The brush engine reads these records too.
struct crec {
    int16_t saved_index = 0; // its place in the file; 0 for one that was added since
    uint32_t color = 0;
    uint32_t alternate = kNoAlternateColor;
    uint32_t name_offset = 0;
    color_variability variability;
    friend bool operator==(const crec&, const crec&) = default;
};

extern Handle color_set_handle; // the records; null while there is no set
extern int16_t n_colors_in_set;
std::span<crec> color_set_records();
std::string_view color_name(const crec& record); // until the set changes

struct color_set_layout {
    static constexpr int16_t kLargestSwatch = 256, kMostLines = 1024;
    static constexpr int kMostCells = 16000; // no file with more is taken, and none is written

    int16_t rows = 10, cols = 10;
    int16_t width = 36, height = 32; // of a swatch
    int16_t textheight = 18;         // above 5 names are shown
    int16_t spacing = 2;             // 1 shows the grid
    bool fits() const { return rows * cols <= kMostCells; }
    friend bool operator==(const color_set_layout&, const color_set_layout&) = default;
};
extern color_set_layout ct_layout;

namespace ColorSetOrder {
enum : int16_t { Saved, Hue, Luminance, Saturation };
}
extern int16_t global_sorttype;
extern bool color_set_locked;
extern bool color_set_changes; // that the user's default file doesn't have yet
extern bool own_swatches;      // swatches of the user's that no file but that one holds

// All of that, to be put back.
struct whole_color_set {
    std::vector<crec> colors;
    std::string names;
    color_set_layout layout;
    int16_t order = ColorSetOrder::Saved;
    bool locked = false, changes = false, own = false;
    friend bool operator==(const whole_color_set&, const whole_color_set&) = default;
};
whole_color_set current_color_set();
void take_color_set(const whole_color_set& set);
// A script has put the open set in the place of the user's. He is asked when that lacks swatches that are only his.
bool color_set_may_stay(const whole_color_set& users);

// --- Searching

// The first of the nearest colours; -1, or false, in an empty set.
int16_t lookup_color2(uint32_t color, bool* exact);
bool lookup_color(uint32_t color, bool* exact, uint32_t* found, std::string* name);
std::optional<set_color> search_cset_by_color(uint32_t color);
// The shortest of the names that hold the text; -1 for none.
int16_t find_color_by_name(std::string_view text);

// --- Changing it

// Whether another set may take the place of the open one. When that holds swatches of the user's that would be lost,
// the user is asked, and can save them.
bool color_set_may_give_way();
// An empty one in place of the present one; false when that may not give way, or can't be kept.
bool make_new_color_set();
bool color_set_has_room(size_t more); // false after a message
// Only the record and its name; false, after a message, when there is no room.
bool add_color_to_set(std::string_view name, const set_color& color);
// These show and select the new swatch. The first is for the user: it minds the lock, beeps at a colour that is there
// already and is recorded; without an argument it takes the brush's colour.
void add_color_to_color_set(uint32_t color);
void add_color_to_color_set();
void add_specific_color_to_set(uint32_t color, std::string_view name);
bool add_colors_to_set(std::span<const uint32_t> colors); // a new set with each once; false when none was made
void rec_added_colors(size_t first);                      // from that one on; a script takes each in hand and adds it
// A swatch takes the brush's colour and variability; recorded.
void add_color_to_color_set_index(int16_t index);
void delete_color_from_color_set(int16_t index);

void sort_colors(int16_t order);
void toggle_color_set_lock();
// False, after a message, while the set is locked.
bool color_set_may_change();

// --- Using it

uint32_t var_pixel(const crec& record); // a random variation

// --- For its files and its palette

bool empty_color_set();       // only the records; false without memory
void fit_layout_to_colors();  // after adding
void show_color_set();        // all its controls, and the swatches from the top
void update_color_set_lock(); // its controls dim
