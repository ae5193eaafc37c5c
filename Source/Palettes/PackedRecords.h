// The stored forms of a compiled palette ('K7PA') and its controls. Each record lists its fields once, for reading, for
// writing and for the layout maker. Texts are Mac Roman.
#pragma once

#include "Platform/Basics/Endian.h"

#include <array>
#include <string>

// Goes through the fields of a record, and reads or writes them.
class PackedFields {
public:
    explicit PackedFields(BigReader& in) : in_(&in) {}
    explicit PackedFields(BigWriter& out) : out_(&out) {}

    template <class... Fields>
    void operator()(Fields&... fields) {
        (Field(fields), ...);
    }
    // Behind a length byte, in a field of `size` bytes.
    void Text(std::string& text, size_t size) {
        if (in_) {
            const std::string_view field = in_->Text(size);
            text = field.empty() ? field : field.substr(1, static_cast<uint8_t>(field[0]));
        } else {
            const std::string_view cut = std::string_view(text).substr(0, size - 1);
            out_->Pascal(cut).Zeros(size - 1 - cut.size());
        }
    }
    void Skip(size_t count) { in_ ? in_->Skip(count) : void(out_->Zeros(count)); }

private:
    template <std::integral T>
    void Field(T& value) {
        in_ ? void(value = in_->Get<T>()) : void(out_->Put<T>(value));
    }
    void Field(bool& value) { in_ ? void(value = in_->Byte() != 0) : void(out_->Byte(value)); }
    void Field(Rect& rect) { (*this)(rect.top, rect.left, rect.bottom, rect.right); }
    void Field(std::string& text) { Text(text, 64); }
    template <class T, size_t N>
    void Field(std::array<T, N>& values) {
        for (T& value : values)
            Field(value);
    }
    template <class Record>
    requires requires(Record record, PackedFields& f) { record.fields(f); }
    void Field(Record& record) { record.fields(*this); }

    BigReader* in_ = nullptr;
    BigWriter* out_ = nullptr;
};

template <class Record>
Record ReadPacked(BigReader& in) {
    Record record;
    PackedFields fields(in);
    record.fields(fields);
    return record;
}
template <class Record>
void WritePacked(BigWriter& out, Record record) {
    PackedFields fields(out);
    record.fields(fields);
}

// --- Palettes, their states and radio groups

struct palette_size {
    int16_t alternate_width = 0, width = 0, alternate_height = 0, height = 0;
    bool zoomed = false; // shows the alternate size
};

struct packed_palette : palette_size {
    int16_t number = 0, stored_short = 0;
    int16_t control_count = 0, state_count = 0, group_count = 0;
    int16_t state_id = 0; // of the current state; 0 for none

    void fields(PackedFields& f) {
        f.Skip(8), f(number), f.Skip(4), f(zoomed), f.Skip(1), f(stored_short), f.Skip(16), f(control_count);
        f.Skip(8), f(state_count), f.Skip(8), f(group_count, state_id), f.Skip(72);
        f(alternate_width, width, alternate_height, height), f.Skip(8);
    }
};

struct packed_palette_state : palette_size {
    int16_t id = 0, group_count = 0, control_count = 0, stored_short = 0;
    std::string title; // of the card that is made from it

    void fields(PackedFields& f) {
        f.Skip(8), f(id), f.Skip(8), f(group_count), f.Skip(12), f(control_count), f.Skip(4), f(title);
        f(alternate_width, width, alternate_height, height), f.Skip(8), f(stored_short);
    }
};

// The controls whose ids run from first_id act as one choice.
struct packed_rb_group {
    static constexpr uint16_t kPlain = 0x8000;      // of radio buttons, not icons
    static constexpr uint16_t kAlternates = 0x2000; // icons that share a place; the value is the id of the one shown

    int16_t value = 0, first_id = 0, count = 0;
    uint16_t flags = 0;
    int16_t click_lock = -1; // any other value makes its icons ignore clicks
    std::string command_name, double_click_name;

    void fields(PackedFields& f) {
        f.Skip(8), f(value, first_id, count, flags), f.Skip(8), f(click_lock, command_name, double_click_name);
    }
};

// Where a card stands at the first start. The records of resource 'K7CD' 1 are in the order of the cards.
struct packed_card_place {
    int16_t number = 0, palette = 0, menu_id = -1;
    bool open = false, shown = true;

    void fields(PackedFields& f) { f(number, palette, menu_id, open, shown); }
};

// --- What every control begins with

namespace ControlType {
enum : int16_t {
    MaskedPicture = 1,
    Icon = 2,
    Shadow = 3,
    VerticalDivider = 4,
    HorizontalDivider = 5,
    TwoStateButton = 6,
    ProgrammedArea = 7,
    Slider = 8,
    Popup = 9,
    Label = 11,
    PushButton = 12,
    VerticalRail = 13,
    MiniButton = 17,
    FlatColour = 18,
    PictureButton = 19,
    DrawingArea = 20,
    ScrollBar = 21,
    NarrowSlider = 22,
    CheckBox = 23,
    RadioButton = 24,
    HorizontalRail = 25,
    MenuBar = 26,
    EditText = 27,
    ScoreCard = 28,
    PictureMenu = 29,
    AlternateIcon = 30,
    Browser = 31,
};
}

namespace ControlFlag {
enum : uint32_t {
    BottomFollows = 0x100, // the edges, when the parent changes its size
    TopPinned = 0x200,
    RightFollows = 0x400,
    LeftPinned = 0x800,
    DropDown = 0x1000,     // a number field with a pop-up slider
    CustomLayout = 0x2000, // a card that lays its buttons out on a grid
    NoGap = 0x4000,        // after it in the property bar
    Bound = 0x10000,
    Hilited = 0x200000,
    Undrawn = 0x02000000,
    FillBackground = 0x04000000,
    Clickable = 0x08000000,
    SecondPicture = 0x20000000,
};
}

struct packed_palette_obj {
    static constexpr size_t kLongestName = 31;

    int16_t id = 0, type = 0;
    uint32_t flags = 0;
    int16_t state_id = 0; // in which it shows; on a card 0 shown, 1 hidden, -1 always hidden
    int16_t hilite_group = 0;
    Rect hit_rect, draw_rect, readout_rect, extra_rect;
    std::string name; // its label

    void fields(PackedFields& f) {
        f(id, type, flags, state_id, hilite_group, hit_rect, draw_rect, readout_rect, extra_rect);
        f.Text(name, kLongestName + 1);
    }
};

// --- The parts of the classes. Fields named aux are carried along unread; picture -1 is none.

struct control_names {
    std::string tool_tip;
    std::string command_name; // what it runs, or what selects its procedures
    std::string update_category;
};

struct packed_nothing : control_names {
    void fields(PackedFields&) {}
};

struct packed_button_2_state_object : control_names {
    std::array<int16_t, 6> picture_ids{-1, -1, -1, -1, -1, -1}; // the third shows off, the fourth on
    bool value = false, off_mark = true, on_mark = false, disabled = false, pressed = false;
    std::array<uint8_t, 5> aux{};
    void fields(PackedFields& f) {
        f(picture_ids, value, off_mark, on_mark, disabled, pressed, aux, tool_tip, command_name, update_category);
    }
};

struct packed_check_box_object : control_names {
    bool value = false, disabled = false, pressed = false;
    std::array<uint8_t, 7> aux{};
    void fields(PackedFields& f) { f(value, disabled, pressed, aux, tool_tip, command_name, update_category); }
};

struct packed_radio_btn_object : control_names {
    uint8_t aux_byte = 0;
    bool selected = false, disabled = false, pressed = false;
    int16_t choice = 0;
    int32_t aux = 0;
    void fields(PackedFields& f) { f(aux_byte, selected, disabled, pressed, choice, aux, tool_tip, update_category); }
};

struct packed_push_btn_object : control_names {
    std::array<int16_t, 2> no_pictures{-1, -1};
    bool disabled = false, pressed = false;
    std::array<int16_t, 3> aux{-1, -1, 9};
    void fields(PackedFields& f) {
        f(no_pictures), f.Skip(1), f(disabled), f.Skip(1), f(pressed, aux, tool_tip, command_name, update_category);
    }
};

struct packed_mini_btn_object : control_names {
    int16_t picture_id = -1;
    bool disabled = false, pressed = false;
    int16_t bind_flag = -1; // -1: joins its category
    void fields(PackedFields& f) {
        f(picture_id, disabled, pressed, bind_flag, tool_tip, command_name, update_category);
    }
};

struct packed_rect_rb_icon_object : control_names {
    int16_t picture_id = -1;
    bool selected = false, pressed = false;
    int8_t state_byte = 0; // bit 0 disabled; below 0 hidden
    int16_t choice = 0, aux = 0, unused = -1;
    void fields(PackedFields& f) {
        f(picture_id), f.Skip(1), f(selected, state_byte, pressed, choice, aux, unused, tool_tip, update_category);
    }
};

struct packed_masked_24_bit_object : control_names {
    int16_t picture_id = -1, second_picture_id = -1, overlay_picture_id = -1, aux = 0;
    Rect overlay_rect;
    bool computed = false; // its draw procedure paints the picture before it is shown
    bool disabled = false;
    std::string indicator_name;
    void fields(PackedFields& f) {
        f(picture_id, second_picture_id, overlay_rect, overlay_picture_id, aux, computed, disabled);
        f(tool_tip, command_name, update_category, indicator_name);
    }
};

struct packed_rect_picture_object : control_names {
    int16_t picture_id = -1;
    void fields(PackedFields& f) {
        f(picture_id, tool_tip, command_name);
        update_category = command_name;
    }
};

struct packed_rect_picture_menu_object : control_names {
    int16_t picture_id = -1, menu_id = 0;
    void fields(PackedFields& f) { f(picture_id, menu_id, command_name, update_category); }
};

struct packed_rect_flat_color_object : control_names {
    uint32_t colour = 0, hilite_colour = 0;
    int16_t split = -1; // up to this x the hilite shows; -1 all of it
    std::string aux;
    void fields(PackedFields& f) { f(colour, hilite_colour, split, tool_tip, aux); }
};

struct packed_shaped_shadow_object : control_names {
    int16_t picture_id = -1;
    void fields(PackedFields& f) { f(picture_id); }
};

// How a 16.16 value is shown and typed.
namespace Readout {
enum : int16_t {
    None = -1,
    Degrees = 1,  // of radians
    Diameter = 2, // of the logarithm of a radius
    OneDecimal = 3,
    TwoDecimals = 4,
    ThreeDecimals = 5,
    Whole = 6,
    Percent = 7,
    Exponent = 8, // of a logarithm, with one decimal
    FineExponent = 9,
    PercentAboveOne = 10,
    Pixels = 11,
    Direction = 12, // degrees that go round
};
}

struct packed_slider_object : control_names {
    int32_t value = 0; // shown while no setting is bound
    int32_t aux = 0;
    bool disabled = false;
    int32_t min_value = 0, max_value = 0, step = 0;
    int16_t edit_font = -1, edit_size = 0, readout_kind = Readout::None, aux_short = 0;
    void fields(PackedFields& f) {
        f(value, aux, disabled), f.Skip(1),
            f(min_value, max_value, step, edit_font, edit_size, readout_kind, aux_short);
        f(tool_tip, command_name, update_category);
    }
};

struct packed_edit_text_object : control_names {
    int16_t font = -1, size = 0;
    int16_t lowest = 0, highest = 0; // both 0: a field for text
    void fields(PackedFields& f) { f(font, size, lowest, highest, tool_tip, command_name, update_category); }
};

struct packed_narrow_slider_object : control_names {
    int16_t aux = 0, position = 0, positions = 2, drag_offset = 0, drag_position = 0;
    int16_t hilite_item = -1, hilite_base = -1; // hilite groups: while dragging, and of the label of position 0
    bool dragging = false;
    uint8_t aux_flag = 0;
    void fields(PackedFields& f) {
        f(aux, position, positions, drag_offset, drag_position, hilite_item, hilite_base, dragging, aux_flag);
        f(tool_tip, command_name, update_category);
    }
};

struct packed_popup_object : control_names {
    int16_t dialog_item = -1, label_item = -1, menu_id = 0;
    Rect button_rect, label_rect;
    bool record_enabled = true, show_label = false, disabled = false;
    uint8_t record_kind = 0;
    int16_t bind_flag = 0; // -1: its category's procedure fills the menu
    void fields(PackedFields& f) {
        f(dialog_item, label_item, button_rect, label_rect, menu_id, record_enabled, record_kind, bind_flag);
        f(show_label, disabled, tool_tip, command_name, update_category);
    }
};

struct packed_menu_bar_object : control_names {
    int16_t title_margin = 0, title_spacing = 1, menu_count = 0;
    std::array<int16_t, 5> menu_ids{};
    uint32_t fill_colour = 0, text_colour = 0, aux = 0;
    void fields(PackedFields& f) {
        f(title_margin, title_spacing, menu_count, menu_ids, fill_colour, text_colour, aux);
    }
};

struct packed_text_object : control_names {
    bool disabled = false;
    std::array<uint8_t, 11> aux{};
    std::string format; // for printf, with one conversion; empty: it ignores numbers
    void fields(PackedFields& f) { f(disabled, aux, update_category, format); }
};

struct packed_quickdraw_rect_object : control_names {
    int16_t hit_flag = -1; // -1: without a buddy its hit procedure gets the clicks
    std::string hit_name, draw_name;
    void fields(PackedFields& f) { f(hit_flag, tool_tip, hit_name, update_category, draw_name); }
};

struct packed_rect_program_object : control_names {
    int16_t picture_id = -1; // -1: a picture of its own
    int16_t proc_flag = -1;  // -1: takes clicks
    std::array<uint8_t, 3> aux{};
    bool disabled = false;
    std::string compute_name;
    void fields(PackedFields& f) {
        f(picture_id, proc_flag, aux[0], aux[1], disabled, aux[2], tool_tip, command_name, update_category,
          compute_name);
    }
};

struct packed_scroll_bar_object : control_names {
    int16_t proc_flag = -1, aux = 0; // -1: takes clicks
    std::string proc_name;
    void fields(PackedFields& f) { f(proc_flag, proc_name, update_category, aux); }
};
