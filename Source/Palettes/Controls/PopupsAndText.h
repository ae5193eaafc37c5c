// Pop-up menus, the strip of menus, and labels.
#pragma once

#include "Platform/Basics/Text.h"
#include "Source/Dialogs/DialogPopups.h"
#include "Source/Palettes/PaletteObject.h"

// Its value is the chosen item, counted from 0.
template <class Part>
struct menu_control : packed_control<Part> {
    popup_record record; // its procedure may give it another menu
    int16_t item = 1;
    std::string other; // shown while no item is chosen

    using packed_control<Part>::packed_control;
    bool HasShort() override { return true; }
    bool HasString() override { return true; }
    int16_t GetShort() override { return static_cast<int16_t>(*record.selection - 1); }
    void GetString(unsigned char* text) override {
        SetPascal(text, other);
        if (record.menu && *record.selection > 0) GetMenuItemText(record.menu, *record.selection, text);
    }
    void SetString(const unsigned char* text, bool redraw) override {
        other = TextOf(text);
        this->Update(redraw);
    }
    void SetShort(int16_t value, bool redraw) override {
        const bool same = std::exchange(*record.selection, static_cast<int16_t>(value + 1)) == value + 1;
        this->Update(redraw && !same);
    }
    void MoveToPalette(palette* p) override {
        palette_obj::MoveToPalette(p);
        record.window = this->window();
    }
};

struct popup_object : menu_control<packed_popup_object> {
    popup_object(const packed_palette_obj& header, const packed_popup_object& part);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void translatedeep(int dh, int dv) override;
    void IdealResize() override;
    void OnParentResize(int dh, int dv) override;
};
// Dims the other choices of a category's pop-up.
void enable_popup_items(int16_t category, const std::function<bool(int choice)>& enabled);

// An icon that opens a menu.
struct rect_picture_menu_object : menu_control<packed_rect_picture_menu_object> {
    rect_picture_menu_object(const packed_palette_obj& header, const packed_rect_picture_menu_object& part);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;

private:
    Handle picture;
};

struct menu_bar_object : packed_control<packed_menu_bar_object> {
    using packed_control::packed_control;
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;

private:
    Rect title_rect(int index) const;
    int open_title = -1;
};

// Its text is its name. Numbers reach it through its format.
struct text_object : packed_control<packed_text_object> {
    text_object(const packed_palette_obj& header, const packed_text_object& part);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    void IdealResize() override;
    void SetBool(bool, bool redraw) override { Update(redraw); }
    void SetShort(int16_t value, bool redraw) override { SetNumber(value, value, redraw); }
    void SetFixed(Fixed value, bool redraw) override { SetNumber(value, value / 65536.0, redraw); }
    void SetPixel(uint32_t pixel, bool redraw) override { SetNumber(static_cast<int32_t>(pixel), pixel, redraw); }
    void SetString(const unsigned char* text, bool redraw) override;

private:
    void SetNumber(int32_t whole, double real, bool redraw);
};

int16_t interface_string_width(const unsigned char* text);
// Shortens a text to a width, with three points at its end; false when it fits.
bool interface_limit_length(unsigned char* text, int16_t width);
