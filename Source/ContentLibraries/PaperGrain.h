// The grain of the current paper, which repeats over the whole canvas.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/ContentLibraries/LibraryKinds.h"

#include <map>
#include <string>

// Rows of grain_x_ncols bytes. Each repeats its start behind its end, so that 240 bytes can be read from any column on.
extern Handle grain_body; // null before a paper is loaded
extern int16_t grain_nrows, grain_ncols, grain_x_ncols;
extern int16_t grain_row_org, grain_col_org; // the canvas position of its first cell
extern uint8_t gGrainMin, gGrainMax, gGrainMedian;

// Part of a row of what is being painted; nothing without a paper.
void grain_get(int16_t row, int16_t column, int16_t count, uint8_t* out);
// Part of a row of the paper itself, as grey pixels.
void grain_get_expanded(int16_t row, int16_t column, int16_t count, uint32_t* out);
bool GetDirectionalGrain(); // brushes feel which way the grain slopes

// --- The papers of the current library, by name

// What the user has set for a paper. It is kept by the paper's name, also over restarts.
struct grain_state {
    bool inverted = false;
    Fixed scale = kFixedOne;
    Fixed contrast = kFixedOne;
    Fixed brightness = kFixedOne / 2; // which changes nothing
    bool operator==(const grain_state&) const = default;
};
extern grain_state paper_state; // of the current paper
extern bool directional_grain;
extern std::string cur_grain_name;

// Chooses a paper with its own settings. The second is what the user does, and is recorded.
void new_paper_grain(const std::string& name);
void set_paper(const std::string& name);
void take_carried_paper(const CarriedItemPtr& paper);
CarriedItemPtr carried_paper(); // null when the current one is the library's
// Loads a paper as the present settings have it. False, after a message, when there is no such paper; the grain then
// stays as it was.
bool load_fill_pattern(const std::string& name);
void invert_grain();
void show_paper(); // the controls show its name, size and grain
// By name. The second is true when the current paper looks different then.
std::map<std::string, grain_state> all_paper_states();
bool take_paper_states(std::map<std::string, grain_state> states);
void save_paper_states(); // to the user's settings, when the program ends
