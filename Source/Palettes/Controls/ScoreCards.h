// A card: a header, and below it controls that show while it is open. Those of a closed card have places relative to
// the header's lower edge.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Source/Palettes/PaletteObject.h"

struct score_card_object : palette_obj {
    static constexpr int kHeaderHeight = 17;
    static constexpr int kWidth = 200;
    static constexpr int kGridCell = 44, kGridMargin = 10; // of custom palettes

    // hit_rect is its header, readout_rect its open content, draw_rect both.
    TQueue controls;
    rb_groups groups;
    int16_t content_height = 16, min_content_height = 16;
    bool closed = true;
    int16_t palette_number = 0; // from which its controls came
    int16_t card_number = 0;
    int16_t menu_id = -1;
    MenuRef menu = nullptr; // opens from its header
    bool title_highlight = false;

    score_card_object(int16_t id, uint32_t flags, palette* p, const Rect& header, std::string_view title);

    // With `relayout` its palette follows at once.
    void open(bool relayout);
    void close(bool relayout);
    void Show(bool relayout) { set_hidden(false, relayout); }
    void Hide(bool relayout) { set_hidden(true, relayout); }
    bool Visible() const { return state_id == 0; }
    int full_height() const { return kHeaderHeight + (closed ? 0 : content_height); }
    // Takes a control, whose place is relative to the header's lower edge.
    palette_obj* adopt(std::unique_ptr<palette_obj> control);
    void LayoutCustomControls();
    Rect menu_button() const;
    bool OpensAlone(Point where) const; // a press there closes the other cards

    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    void translatedeep(int dh, int dv) override;
    bool HasRORect() const override { return true; }
    bool PtInside(Point where) const override { return Visible() && palette_obj::PtInside(where); }
    palette_obj* FindObject(Point where) override;
    void OnParentResize(int dh, int dv) override;
    void Update(bool redraw) override { Refresh(hit_rect, redraw); }
    int16_t GetCursor(const EventRecord& event) override;
    void MoveToPalette(palette* p) override;
    bool HandlesOptionKey(const EventRecord& event) override;
    void OnPaletteVisibilityChange(bool visible) override;

private:
    void set_hidden(bool hidden, bool relayout);
    void set_closed(bool close, bool relayout);
    void show_controls();
    void fit_rects();
    bool hit_header(const EventRecord& event);

    bool header_pressed = false;
};
