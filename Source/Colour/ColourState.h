// The two colours that everything paints with, the current one and the background, and what follows their changes:
// the brush, texts and shapes, the gradient, palettes and scripts.
#pragma once

#include "Platform/Basics/Types.h"

// 0x00RRGGBB, and the same packed as rgb2hsv does. Written directly only before total_rgb_change.
extern uint32_t fore_rgb_color, fore_hsv_color;
extern uint32_t back_rgb_color, back_hsv_color;
// The pair that the colour palette edits: the current colour or the background.
extern uint32_t* cur_rgb_color;
extern uint32_t* cur_hsv_color;
inline bool editing_current_color() { return cur_rgb_color == &fore_rgb_color; }
void edit_color(bool current);

void init_color_picker();  // at start-up: black on white
void update_color_prefs(); // the colours that the next run starts with

enum class e_color_selector : int16_t { edited = 0, current = 1, background = 2 };

// Change the edited colour. With `redraw` the palettes show it at once.
void set_color_rgb(uint32_t rgb, bool redraw, bool dragging = false);
void set_color_hsv(uint32_t hsv, bool redraw, bool dragging = false);
void drag_color_hsv(uint32_t hsv); // a step of a drag: shown at once and not recorded
void end_color_drag(e_color_selector changed = e_color_selector::edited); // records the last one
void set_fg_bg_colors(uint32_t current, uint32_t background);
void swap_colors();
void record_tool_without_colour(); // the one in hand, if playing a colour puts it away

// To be called after a new RGB value was stored in a pair. The colour isn't recorded.
void total_rgb_change(e_color_selector changed, bool dragging = false);

void color_squares_update(bool current, bool redraw);
void redraw_color_squares(); // both, as they turn grey or coloured again
void color_text_update(bool redraw);

// The three colour sliders, 16.16 values of 0 to 255: red, green and blue, or hue, saturation and value.
extern Fixed red_fixed, green_fixed, blue_fixed;
void set_red_fixed(Fixed value);
void set_green_fixed(Fixed value);
void set_blue_fixed(Fixed value);
void unpack_rgb_fixed(); // from the edited colour
void rgb_respond();      // into it
void rgb_dragged();      // the same, and the last one is then recorded

bool get_color_info_hsv();       // the sliders are for hue, saturation and value
int16_t get_report_rgb();        // how colour values are shown: 0, 1 or 2
void hsv_square_hit(bool shift); // the next way

// Brushes paint only what can be printed; the chosen colours stay as they are. The first form also records the change.
extern bool printable_colors;
void use_printable_color_changeproc(bool on);
bool set_printable_colors_check(bool on); // false when the separation can't be set up

// While a mask is painted colours count as grey: their blue.
bool is_grayscale_mode();
inline uint32_t compute_gray_color(uint32_t rgb) { return (rgb & 0xFF) * 0x010101; }
