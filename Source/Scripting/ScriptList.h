// The rows by which the script list shows a session: one for each token and stroke, and one for each value of a token
// that is open. Rows are made anew by every walk; whether a token is open or selected is kept in its stored header.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>
#include <string>

enum class RowKind : uint16_t {
    Command = 0,
    ByteCheckBox = 1,
    CheckBox = 2,
    RadioButtons = 3,
    Popup = 4,
    Short = 5,
    FixedSlider = 6,
    DoubleSlider = 7,
    ShortSlider = 8,
    FloatSlider = 9,
    Fixed = 10,
    Long = 11,
    Fract = 12,
    Float = 13,
    Double = 14,
    Colour = 15,
    PascalString = 16,
    WordString = 17,
    Parameter = 18,
    StringBlock = 20
};

struct script_list_element {
    Str63 name = {};
    int32_t offset = 0; // in the session, of the token's header or of the value
    int32_t size = 0;   // in the session; a closed stroke's runs to its end
    bool open = false;
    bool selected = false;
    RowKind kind = RowKind::Command;
    int16_t level = 0;       // 1 for tokens, one more for their values and for what is inside a stroke
    int16_t label = 0;       // of radio buttons, sliders and colours; a pop-up's menu
    int16_t detail = 0;      // radio buttons and menu items: how many; sliders: how they show their value
    double min = 0, max = 0; // in the value's own unit; without limits when min is above max
    int16_t first_item = 0;  // of a pop-up: added to the value, gives the menu item
};

// --- For handlers in list mode: one call for each value, in stored order. Labels are entries of string list 24; the
// offset is where the value begins.

extern const char* sl_keyword; // names the next value when the string list has no label for it

void add_sl_char_check_box(int16_t label, int32_t offset);
void add_sl_check_box(int16_t label, int32_t offset);
void add_sl_radio_buttons(int16_t label, int32_t offset, int16_t count);
void add_sl_popup(int16_t menu, int32_t offset, int16_t first);
void add_sl_short(int16_t label, int32_t offset, int16_t min, int16_t max);
void add_sl_long(int16_t label, int32_t offset, int32_t min, int32_t max);
void add_sl_Fixed(int16_t label, int32_t offset, Fixed min, Fixed max);
void add_sl_Fract(int16_t label, int32_t offset, Fract min, Fract max);
void add_sl_float(int16_t label, int32_t offset, float min, float max);
void add_sl_double(int16_t label, int32_t offset, double min, double max);
void add_sl_slider_fixed(int16_t label, int32_t offset, Fixed min, Fixed max, int16_t mode);
void add_sl_slider_double(int16_t label, int32_t offset, double min, double max, int16_t mode);
void add_sl_slider_short(int16_t label, int32_t offset, int16_t min, int16_t max, int16_t mode);
void add_sl_slider_ushort(int16_t label, int32_t offset, Fixed min, Fixed max, int16_t mode);
void add_sl_slider_float(int16_t label, int32_t offset, float min, float max, int16_t mode);
void add_sl_Pixel(int16_t label, int32_t offset);
void add_sl_pascal_string(int16_t label, int32_t offset, int32_t size);
void add_sl_word_string(int16_t label, int32_t offset, int32_t size);
void add_sl_string_block(int16_t label, int32_t offset, int32_t size);

// How many items a menu resource has, and the text of one of them.
std::pair<int16_t, std::string> menu_item_texts(int16_t id, int item);

// --- Walks

struct session_channel;
extern int16_t current_script;    // the script that the list shows; -1 for none
extern session_channel* scr_chan; // of the walk; may be moved and written, and must be put back where it stood
extern bool sl_abort;             // set by a row procedure to end the walk

using row_procedure = std::function<void(const script_list_element& row, int32_t index)>;

// Shows every row to the procedure, if there is one. How many there were; -1 when the walk was ended early, 0 when the
// script can't be opened.
int32_t for_all_script_list_elements(int16_t script, const row_procedure& procedure, int16_t level);
