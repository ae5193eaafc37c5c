// Showing and hiding palettes, their size, their saved layouts and their tool tips.
#pragma once

#include "Platform/Windows/Windows.h"

#include <optional>

struct palette;
struct palette_obj;
struct score_card_object;

extern bool palettes_hidden; // all at once, to be shown again
void hide_palettes(bool remember);
void end_palettes_hidden();
void update_show_hide();
void ShowHidePaletteWindow(palette* p, bool show, bool updateObject = true);
void OnPaletteVisibilityChange(palette* p, bool visible); // tells its controls

// --- Size

inline int16_t get_property_bar_width() { return 900; } // at least
// Right of cards, with the gap: as wide as the margin at the screen's edge, where the scroll bar stands while there is
// something to scroll. At its end is the grow box.
inline constexpr int kCardStrip = 8, kGrowBoxHeight = 15;
void resize_palette(palette* p, int dv, int dh);
void palette_grow_box_hit(palette* p, const EventRecord& event);
// With a card, that takes the change of height.
void TrackPaletteResize(palette* p, Point start, score_card_object* card, bool freeWidth);

// --- Layouts

extern int16_t palette_layout_mode;
bool has_saved_layouts();
void rebuild_palette_layout_menu();
bool restore_palette_layout(ResType type, int16_t id); // of the settings file; false when it is not there
void cleanup_palettes(int16_t item);                   // a layout of the menu, from 1; below that the default one

// --- Tool tips, one at a time

bool get_tool_tips_on();
WindowRef get_global_tool_tip();
void dispose_global_tool_tip();
void set_global_tool_tip(WindowRef tip); // unless there is one
WindowRef create_tool_tip(const unsigned char* text, Point local, WindowRef window);
WindowRef create_popup_window(const Rect& global);
std::string object_tool_tip(palette_obj* control, Point where); // Mac Roman; empty for none
WindowRef show_tool_tip(palette* p, Point where);
void end_press_on_control(); // the pointer went to the picture: what was clicked tells about itself again

// Is given the events of a window, takes the tip away when the pointer moves further than the slop, and says when it
// has rested long enough for one.
class ToolTipTimer {
public:
    explicit ToolTipTimer(int slop) : slop_(slop) {}
    bool IsDue(const EventRecord& event);

private:
    int slop_;
    Point place_;
    std::optional<uint32_t> since_;
    bool pressed_ = false; // there: whoever has clicked a control knows it, and looks at what it opened
    bool held_ = false;    // and not let go
};
