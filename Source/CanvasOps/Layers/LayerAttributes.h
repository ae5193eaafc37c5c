// The attributes of layers and shapes that the layer panel edits. Each has a value that its control shows, and a
// procedure that gives that value to the current or the selected items, with undo and a record in the script.
#pragma once

#include "RIPLib/Source/Combine/CombineSetup.h"

struct cruiser;
struct layer;
struct picture;

// Loads the values from the current layer and makes the panel's rows anew. Whoever changes the layers, or which one is
// current, notes Change::layers instead.
void flo_reset();
extern bool dont_flo_reset;

// --- How the layer and its depth lie on what is below. The setters change the controls only.

inline constexpr int16_t kLastCompositeMethod = kCombineMethods - 1, kLastDepthMethod = 3;
extern int16_t algorithm, depth_algorithm;
void set_composite_method(int16_t method);
void set_composite_depth_method(int16_t method);
void keep_layer_methods(layer* item); // for the open step of undo, before they change
void respond_composite_menu();
void respond_composite_depth_menu();

// --- Opacity, soft edges of the layer's paths, and the line and fill of shapes; 16.16

extern Fixed floater_opacity, floater_feather, local_lineWidth;
void set_floater_opacity(Fixed opacity);
void set_floater_feather(Fixed feather);
void set_shape_linewidth(Fixed width);
void opacity_floating_respond_proc();
void feather_floating_respond_proc();
void linewidth_shape_respond_proc();
void shape_fill_changeproc(bool on);

bool new_feather_value(layer* item, Fixed feather, bool with_undo);
void restore_frisket(picture* item); // its selected paths become its transparency again

// --- Whether its transparency masks the layer: 1 no, 2 inverted, 3 yes

int16_t get_item_mask_value(); // of the current layer, counted from 0
void item_popup_changed(layer* item, int16_t mode);
void masking_floating_respond_proc(int16_t mode); // of the current layer, recorded

void redo_flo_list(); // shows the list of layers anew
