// The windows of compiled palettes: finding them, their states, the keyboard's focus, and docking.
#pragma once

#include "Platform/Windows/Windows.h"

#include <memory>
#include <vector>

class menu_window_object;
struct palette;
struct palette_obj;
struct palette_state;

namespace PaletteNumber {
enum : int16_t {
    Tools = 1,
    Brushes = 2,
    Controls = 3,     // the property bar
    CardContents = 4, // never shown: its states hold the controls of cards until these are made
    BrushCreator = 5,
    FirstWithCards = 6,
};
}

// All palettes, by number. It owns them.
struct CPaletteMgr {
    static palette* GetAt(int16_t number); // null when there is none
    static palette* SetAt(int16_t number, std::unique_ptr<palette> p);
    static int16_t GetCount(); // one more than the last number
};
std::vector<palette*> all_palettes();
inline palette* find_palette_using_index(int16_t number) { return CPaletteMgr::GetAt(number); }
palette* find_palette(WindowRef window);
void DisposePalette(palette* p);
void dispose_all_palettes();

// Gives a palette its hidden window and the object that serves it.
bool create_floating_palette(palette* p, const Rect& bounds);
menu_window_object* FindPaletteWindowObj(const palette* p);
bool is_palette_visible(const palette* p);
int palette_visibility(int16_t number); // 1 shown, 0 hidden, 2 there is no such palette
void toggle_palette(palette* p);
void keep_small_in_front(const palette* p); // those that it would hide
void palette_to_front(WindowRef window);
Rect palette_bounds(const palette* p); // of its content, on the screen
void size_palette(palette* p, int width, int height);

void palette_mouse_down(palette* p, const EventRecord& event);
// Scrolls what lies under a place of the screen; false when that is no palette.
bool palette_wheel(Point global, int lines);

// The control under the pointer lightens. `window` is the one at that place; null for none.
void palettes_follow_pointer(WindowRef window, Point global);
const palette_obj* get_obj_with_over();
void forget_obj_with_over(const palette_obj* control); // as it goes

// --- States

void change_palette_state(palette* p, int16_t id, bool toFront);
void temp_switch_palette_states(palette* p); // between its two sizes
// Shows a tool's controls in the property bar, with a choice in one of their groups (-1: none).
void show_tool_controls(int16_t state, int16_t choice, size_t group = 0);
// Of the state's controls in a hilite group. Flat colours show it up to `split`.
void update_hilite(palette_state* state, int16_t group, int16_t split, bool on, bool redraw);

// --- The control that gets the keys

palette_obj* get_obj_with_focus();
void set_obj_with_focus(palette_obj* control);
bool key_to_obj_with_focus(const EventRecord& event); // true when it was for the control
void deactivate_obj_with_focus();                     // also runs its function
bool is_typing_in_palette();
void idle_obj_with_focus(); // its caret blinks

// --- Places

// Lays the bars along the top of the screen, and the two docked palettes of cards at its right edge.
void adjust_docking_windows();
void place_brush_shelf();               // below the toolbox, or in its place when that is away
void fall_into_place(const palette* p); // when it lies near its usual place
bool is_docked(const palette* p);
bool is_in_property_bar(const palette* p);
// Palettes of cards open in columns beside the docked ones, until the user moves them. Where only one column has room,
// the others give way: for now, until the screen is wide again.
void take_free_column(palette* p, bool for_now);
void columns_close_up();             // after one was closed
bool stands_aside(const palette* p); // and the user hasn't moved it since
void own_palettes_go_back();         // those of the user's own that stepped aside for a column, when it is free again
void own_palettes_make_room(const palette* p, const Rect& before); // for a column that has another size
bool lies_over_palette(const palette* p);                          // over one in sight
// Over a picture, but over no other palette, no title or ruler, and not in that column.
void take_free_place(const palette* p, const Rect& column = {});
// What the palettes in sight take of the screen's left, top and right.
Rect palette_margins();
void palettes_follow_screen(); // after its size changed
void leave_toolbox_free();     // by those that had to come into a narrower screen
bool palettes_are_snapped_together(const palette* a, const palette* b);
std::vector<palette*> compute_palettes_already_snapped_to(palette* p); // with itself first

namespace ScreenEdge {
enum : int16_t { Left = 1, Top = 2, Right = 4, Bottom = 8 };
}
int16_t find_snap_borders(const Rect& global); // the edges that it touches
void edge_snap(int16_t edges, Rect* global);
void verify_onscreen(Rect* global, int16_t edges);
// As near to the place as the screen allows. One of the user's own then hides no other.
void move_on_screen(const palette* p, Rect place, int16_t edges, bool to_front);
