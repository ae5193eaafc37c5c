// The buttons of compiled palettes. A click runs the function that the button, or its radio group, names.
#pragma once

#include "Source/Palettes/PaletteObject.h"

struct button_2_state_object : packed_control<packed_button_2_state_object> {
    button_2_state_object(const packed_palette_obj& header, const packed_button_2_state_object& part);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    bool HasBool() override { return true; }
    bool GetBool() override { return value; }
    void SetBool(bool on, bool redraw) override;

private:
    Handle off_picture, on_picture;
};

struct check_box_object : packed_control<packed_check_box_object> {
    check_box_object(const packed_palette_obj& header, const packed_check_box_object& part);
    check_box_object(const check_box_object& other, palette* p, palette_state* state);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void IdealResize() override;
    bool HasBool() override { return true; }
    bool GetBool() override { return value; }
    void SetBool(bool on, bool redraw) override;
    void SetShort(int16_t on, bool redraw) override { SetBool(on != 0, redraw); }
};

struct radio_btn_object : packed_control<packed_radio_btn_object> {
    rb_group* group = nullptr;

    radio_btn_object(const packed_palette_obj& header, const packed_radio_btn_object& part, rb_groups& groups);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void IdealResize() override;
    bool HasShort() override { return true; }
    int16_t GetShort() override { return choice; }
    void SetShort(int16_t value, bool redraw) override;
    void Enable(bool enable, bool redraw) override;
};

struct push_btn_object : packed_control<packed_push_btn_object> {
    push_btn_object(const packed_palette_obj& header, const packed_push_btn_object& part);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void IdealResize() override;
    void MakeRoomForLabel(); // two lines, on which it stands where it is too long for one
    bool ShowsWholeName() const;
    int16_t GetCursor(const EventRecord& event) override;
    void show_on(bool on); // what its command switches

private:
    bool on = false;
};

struct mini_btn_object : packed_control<packed_mini_btn_object> {
    mini_btn_object(const packed_palette_obj& header, const packed_mini_btn_object& part);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;

private:
    Handle picture;
};

// One of a group of icons, such as the tools. Alternates share a place, where the chosen one shows.
struct rect_rb_icon_object : packed_control<packed_rect_rb_icon_object> {
    rb_group *group = nullptr, *alternates = nullptr;
    Handle picture;

    rect_rb_icon_object(const packed_palette_obj& header, const packed_rect_rb_icon_object& part, rb_groups& groups);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    palette_obj* FindObject(Point where) override { return shows() ? palette_obj::FindObject(where) : nullptr; }
    bool HasShort() override { return true; }
    int16_t GetShort() override { return choice; }
    void SetShort(int16_t value, bool redraw) override;
    void Enable(bool enable, bool redraw) override;
    bool IsEnabled() const override { return !(state_byte & 1); }
    bool shows() const { return state_byte >= 0 && (!alternates || alternates->value == id); }
};

// An alternate that shows only in the pop-up of its group.
struct rect_rb_icon_X_object : rect_rb_icon_object {
    int16_t second_picture_id = -1;

    using rect_rb_icon_object::rect_rb_icon_object;
    bool draw(Handle, const Rect&, int16_t) override { return false; }
    void packdeep(BigWriter& out) override;
};

void update_rb_group(rb_group* group, int16_t choice, bool redraw);
void enable_disable_rb_group(bool enable, rb_group* group, bool redraw);
void enable_choice(bool enable, int16_t category, int16_t choice); // one icon of those that show the category
// Shows a button's alternates beside it while the pointer is down, and chooses the one on which it is released.
void popup_tool_change(rect_rb_icon_object* button, rb_group* alternates);

// Shift drags a button of a custom palette to another cell, or off its card, where it is destroyed. False: no drag.
bool drag_custom_button(palette_obj& button, const EventRecord& event);
