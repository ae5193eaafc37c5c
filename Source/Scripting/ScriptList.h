// The script list shows a token's values as rows. In list mode a handler adds one row for each, in stored order.
#pragma once

#include <cstdint>

// Labels are entries of string list 24; the offset is where the value begins in the session. Ranges with min above max
// have no limits.
void add_sl_char_check_box(int16_t label, int32_t offset);
void add_sl_check_box(int16_t label, int32_t offset);
void add_sl_radio_buttons(int16_t label, int32_t offset, int16_t count);
void add_sl_popup(int16_t menu, int32_t offset, int16_t first); // first: added to the value, gives the menu item
void add_sl_short(int16_t label, int32_t offset, int16_t min, int16_t max);
void add_sl_long(int16_t label, int32_t offset, int32_t min, int32_t max);
void add_sl_Fixed(int16_t label, int32_t offset, int32_t min, int32_t max);
void add_sl_Fract(int16_t label, int32_t offset, int32_t min, int32_t max);
void add_sl_float(int16_t label, int32_t offset, float min, float max);
void add_sl_double(int16_t label, int32_t offset, double min, double max);
void add_sl_slider_fixed(int16_t label, int32_t offset, int32_t min, int32_t max, int32_t step, int16_t mode);
void add_sl_slider_double(int16_t label, int32_t offset, double min, double max, double step, int16_t mode);
void add_sl_slider_short(int16_t label, int32_t offset, int16_t min, int16_t max, int16_t mode);
void add_sl_slider_ushort(int16_t label, int32_t offset, int32_t min, int32_t max, int32_t step, int16_t mode);
void add_sl_slider_float(int16_t label, int32_t offset, float min, float max, float step, int16_t mode);
void add_sl_Pixel(int16_t label, int32_t offset);
void add_sl_pascal_string(int16_t label, int32_t offset, int32_t size);
void add_sl_word_string(int16_t label, int32_t offset, int32_t size);
void add_sl_string_block(int16_t label, int32_t offset, int32_t size);
