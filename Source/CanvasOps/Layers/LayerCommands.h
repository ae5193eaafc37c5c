// Commands on the layers of the current document. They do nothing without a current layer.
#pragma once

void delete_btn_proc(); // the selected layers
void group_btn_proc();
void ungroup_btn_proc();
void collapse_btn_proc(); // makes one image layer of the selected ones
void drop_btn_proc();     // paints them onto the picture
void select_all_layers();
