// Picking, deselecting and moving items of the layer tree.
#pragma once

#include "Platform/Basics/Types.h"

class DocEvent;
struct Menu;
struct canvas;
struct cruiser;
struct cruiser_group;

// What a click picks: the current layer, or with the preference for it, or without one, the topmost item that has
// something at that place; for one inside a closed group that group. Null when there is none.
cruiser* floater_hit_test(const DocEvent& e, bool* on_text_shadow = nullptr);
// A text, also between its letters, unless it is in a closed group or something covers it there.
cruiser* text_hit_test(const DocEvent& e);
// All items at that place, topmost first, and their names and the canvas's in a menu.
std::vector<cruiser*> floaters_at(const DocEvent& e);
void append_menu_with_floaters(const std::vector<cruiser*>& items, Menu* menu);

// Selects the items that meet a rectangle, or turns their selection over.
void pick_floaters_within(cruiser_group* group, const Rect& box, bool toggle);
void floaters_rt_select_down(const DocEvent& e); // with a rubber band
void deselect_all_floaters(cruiser_group* group);
void force_floating_tool(); // the layer adjuster, unless a selection tool is current

// Leaves a copy selected in an item's place, in the open step of undo. The first that fails stops all later ones.
void option_copy_proc(cruiser* item);
extern bool copy_memory_error;

// How far an item can go of a wished way before its planes, which span the page too, would become too large.
Point reachable_move(const canvas& doc, cruiser& item, Point wish);
Point reachable_move(const canvas& doc, Point wish); // of all that are chosen, together
// Moves an item, and what it holds, by whole pixels.
void add_delta_group(cruiser* item, int16_t dh, int16_t dv);
