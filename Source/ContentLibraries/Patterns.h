// The current pattern: a picture from the pattern libraries that repeats without end as the clone source.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

struct PairItem;
struct StoredItem;
struct picture;

// How its tiles are laid, as palettes and scripts count; a picture's wrap_kind is one more.
namespace PatternType {
enum : int16_t { Rectangular, RowsShifted, ColumnsShifted };
}

picture* GetCurrentPatternFromLibrary(); // null when none is chosen
std::string GetCurrentPatternName();
PairItem GetCurrentPatternItem();

// Makes an item current at its own size, and records that. The first is what the user does: it also becomes the fill.
void set_pattern(const StoredItem& item);
void new_pattern(const StoredItem& item);
// Brushes and fills clone from it from now on, over and over. Null changes nothing.
void set_clone_to_pattern(picture* pattern);
extern bool cloned_picture_stays; // a pattern then doesn't take the place of a picture that is cloned
// To be called when they clone from another picture: the settings are those of its tiles, if it has any.
void follow_clone_source();

// --- Its settings. Type and offset are those of a document while that is the pattern that is cloned.

extern Fixed pattern_scale;
extern Fixed pattern_offset; // of neighbouring rows or columns, as a share of a tile
int16_t get_pattern_type();
void set_pattern_type(int16_t type);
void set_pattern_scale(Fixed scale); // only the value
void rescale_pattern(Fixed scale);   // and the picture
void set_pat_offset(Fixed offset);
// The pixels by which an offset shifts the tiles of a picture of this size.
int16_t pattern_shift(int16_t type, Fixed offset, int height, int width);

// A slider has been moved, or has been let go; that is recorded.
void pat_scale_changeproc();
void pat_scale_respond();
void pat_offset_changeproc();
void pat_offset_respond();
void rec_pattern_options();
void init_patterns(); // the controls show it

// The view of it in a palette, which the user can drag about.
void compute_pattern_square(Handle pic, const Rect& area, int16_t message);
void drag_pattern_square();
void show_painted_pattern(); // after a change of the current document, which may be the pattern

// --- Commands

void check_out_pattern();            // opens it as a document
void add_image_to_pattern_library(); // the current document, when that is a pattern
// Makes the current document a pattern, in which strokes wrap around; the second also makes it a plain one again.
void do_define_pattern();
void toggle_pattern();
