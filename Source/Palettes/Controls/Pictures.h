// The picture button, and controls that only decorate.
#pragma once

#include "Source/Palettes/PaletteObject.h"

// Its function's name is its category too, through which it lights up.
struct rect_picture_object : packed_control<packed_rect_picture_object, dimmable> {
    bool selected = false;
    Handle picture; // not owned

    rect_picture_object(const packed_palette_obj& header, const packed_rect_picture_object& part);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void SetBool(bool on, bool redraw) override;
    void SetPicId(int16_t id, bool redraw) override;
    int16_t GetCursor(const EventRecord& event) override;
};

struct rect_flat_color_object : packed_control<packed_rect_flat_color_object> {
    using packed_control::packed_control;
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
};

struct shaped_shadow_object : packed_control<packed_shaped_shadow_object> {
    using packed_control::packed_control;
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
};

// The dividers and rails; their type says which way they run.
struct divider_object : packed_control<packed_nothing> {
    using packed_control::packed_control;
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    void IdealResize() override;
};
