// Telling the controls of an update category that what they show has changed. With `redraw` they draw at once, without
// it at the next update. A control that does not show that kind of value ignores it.
#pragma once

#include "Platform/Basics/Types.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace UpdateCategory {
enum : int16_t {
#define CATEGORY(number, name, names) name = number,
#include "Source/Palettes/UpdateCategories.inc"
#undef CATEGORY
};
} // namespace UpdateCategory
inline constexpr int16_t kUpdateCategories = 1 + std::max<int16_t>({
#define CATEGORY(number, ...) number,
#include "Source/Palettes/UpdateCategories.inc"
#undef CATEGORY
                                                 });

void update_void_dispatcher(int16_t category, bool redraw);
void update_bool_dispatcher(int16_t category, bool value, bool redraw);
void update_short_dispatcher(int16_t category, int16_t value, bool redraw);
void update_fixed_dispatcher(int16_t category, Fixed value, bool redraw);
void update_text_dispatcher(int16_t category, const unsigned char* text, bool redraw);
void update_pixel_dispatcher(int16_t category, uint32_t rgb, bool redraw);

void enable_disable_objects_in_updt_cat(bool enable, int16_t category, bool redraw);
void show_hide_objects_in_updt_cat(bool show, int16_t category, bool redraw);
bool is_put_away(const struct palette_obj& control); // by that
void set_slider_title_in_updt_cat(int16_t category, const unsigned char* title);
void set_slider_tt_in_updt_cat(int16_t category, const unsigned char* tip);

// --- Who is in a category

struct palette_obj;
struct slider_object;
struct popup_object;
struct quickdraw_rect_object;
struct check_box_object;

// Category -1 and unknown names are ignored. A control leaves all its categories when it is destroyed.
void update_table_manager(bool add, int16_t category, palette_obj* control);
void update_table_manager(bool add, std::string_view name, palette_obj* control);
void remove_from_update_table(const palette_obj* control);
// In the order in which they are served; a control that left leaves a null, which the next to come takes.
const std::vector<palette_obj*>& update_slots(int16_t category);

// The first of its kind, or null.
slider_object* get_slider_object(int16_t category);
popup_object* get_popup_object(int16_t category);
quickdraw_rect_object* get_qdraw_rect_object(int16_t category);
check_box_object* get_checkbox_object(int16_t category);

// --- Groups of categories

void enable_disable_clone_controls(bool enable, bool redraw);

// The rectangle that the Info card shows, when the current tool is one that selects, or one that moves or draws layers.
void update_selection_rect_info(Rect rect, bool redraw);
void update_floater_rect_info(Rect rect, bool redraw);
void UpdateTracingOpacity();

// Enables the buttons of the custom palettes in sight by their commands. Nearly every push does it first.
void update_custom_palettes();
extern bool stop_update; // keeps it from that
