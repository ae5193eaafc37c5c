// Commands on the layers of the current document, with their records in the script. They do nothing without a current
// layer.
#pragma once

#include <cstdint>

struct canvas;
struct cruiser;
struct picture;
struct queue;

// Within its group. One step goes past the nearest item that overlaps it.
void forwards_btn_proc();
void backwards_btn_proc();
void front_btn_proc();
void back_btn_proc();
// Links an item behind a place in any list of the tree, as a step of undo.
void reorder_floater(cruiser* item, queue* place, int16_t command, bool second_name = false);

void group_btn_proc();
void ungroup_btn_proc();
void collapse_btn_proc(); // makes one image layer of the selected ones
void drop_btn_proc();     // paints them onto the picture
void do_drop_all();
void toggle_layer_lock(cruiser* item); // with its members
void trim_btn_proc();                  // to what is not clear
void expand_btn_proc();                // asks by how much
void general_commit();                 // makes an image layer of the current one

// The selected layers, or unless layer_only the current layer's mask while that is selected.
void delete_btn_proc(bool layer_only);
// The selected layers for another command, whose name the undo step gets; records nothing.
void delete_layers(canvas* doc, int16_t command);
void delete_layer(canvas* doc, cruiser* item); // in the open step; one in which the painter has a part stays with him
void delete_empty_text_floater(canvas* doc);

void redo_floating_picture(); // makes the first selected layer current and shows its settings
void flo_deselect(canvas* doc);
void deselect_all_items();
void clear_all_selected(picture* p); // the marks alone
