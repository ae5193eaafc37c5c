// Controls whose look and behaviour come from procedures of other areas (see ControlTables.h), and the scroll bar.
#pragma once

#include "Platform/Controls/Controls.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/PaletteObject.h"

// A drawing area. Its hit_rect is its place.
struct quickdraw_rect_object : packed_control<packed_quickdraw_rect_object, dimmable> {
    std::unique_ptr<CPalettedBuddy> buddy; // may be null

    quickdraw_rect_object(const packed_palette_obj& header, const packed_quickdraw_rect_object& part);
    ~quickdraw_rect_object() override;

    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    bool HandlesOptionKey(const EventRecord& event) override;
    bool HasContextMenu() const override;
    void OnParentResize(int dh, int dv) override;
};

// A picture that a procedure computes whenever it is drawn. Any value pushed to it only redraws it.
struct rect_program_object : packed_control<packed_rect_program_object> {
    OwnedHandle picture;

    rect_program_object(const packed_palette_obj& header, const packed_rect_program_object& part);

    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void OnParentResize(int dh, int dv) override;
    void SetBool(bool, bool redraw) override { Update(redraw); }
    void SetShort(int16_t, bool redraw) override { Update(redraw); }
    void SetFixed(Fixed, bool redraw) override { Update(redraw); }
    void SetPixel(uint32_t, bool redraw) override { Update(redraw); }
    void SetString(const unsigned char*, bool redraw) override { Update(redraw); }
};

// A picture with transparency, such as the colour wheel. Its second picture, in extra_rect, is an indicator.
struct masked_24_bit_object : packed_control<packed_masked_24_bit_object> {
    OwnedHandle picture, second_picture, overlay_picture; // the first is clear when the layout names none

    masked_24_bit_object(const packed_palette_obj& header, const packed_masked_24_bit_object& part);

    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void translatedeep(int dh, int dv) override { OffsetRect(&overlay_rect, dh, dv); }
    void OnParentResize(int dh, int dv) override;
    void Update(bool redraw) override;
    void SetFixed(Fixed, bool redraw) override { Update(redraw); }
    int16_t GetCursor(const EventRecord& event) override;
    bool HandlesOptionKey(const EventRecord& event) override;
};

struct scroll_bar_object : packed_control<packed_scroll_bar_object> {
    ControlRef control = nullptr; // while it belongs to a palette with a window

    scroll_bar_object(const packed_palette_obj& header, const packed_scroll_bar_object& part);
    ~scroll_bar_object() override;

    // For hit procedures: follows a press, or a turn of the wheel, and calls `scroll` with each new value.
    bool track(const EventRecord& event, int line, int page, const std::function<void(int16_t value)>& scroll);
    bool wheel(int lines); // false when there is nothing to scroll

    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void translatedeep(int, int) override { place_control(); }
    void ShowHide(bool show) override;
    void OnParentResize(int dh, int dv) override;
    void Update(bool redraw) override;
    void MoveToPalette(palette* p) override;
    void place_control();

private:
    void ReadMetrics();
    int wheel_lines_ = 0;
};

// The application's 'K7PC' picture for a control; a missing one is reported. -1 is none.
Handle control_picture(int16_t id);
// Where a picture that stands at `place` goes in the offscreen picture of `area`; false when nothing of it does.
bool offscreen_placement(const Rect& place, const Rect& area, Rect& from, Rect& to);
