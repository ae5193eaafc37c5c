// Commands on the layers of the current document. They do nothing without a current layer.
#pragma once

#include <cstdint>

struct canvas;

void delete_btn_proc(); // the selected layers
// The same for another command, whose name the undo step gets; records nothing.
void delete_layers(canvas* doc, int16_t command);
void group_btn_proc();
void ungroup_btn_proc();
void collapse_btn_proc(); // makes one image layer of the selected ones
void drop_btn_proc();     // paints them onto the picture
void select_all_layers();
void do_drop_all();
void delete_empty_text_floater(canvas* doc);
