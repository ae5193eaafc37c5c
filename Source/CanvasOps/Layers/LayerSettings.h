// Settings of the layer panel, which hold for all layers. Each change shows in its controls and is recorded.
#pragma once

extern bool display_item_marquee; // selected layers show their outline
void toggle_display_item_marquee();
void display_marquee_changeproc(bool on);
void toggle_drop_with_mask(); // what is dropped becomes the selection
void store_on_drop_changeproc(bool on);
void auto_select_layer_changeproc(bool on);        // a click chooses the layer below it
void preserve_transparency_changeproc(bool on);    // strokes keep what is clear as it is
void pick_up_underlying_color_changeproc(bool on); // brushes pick up colour from the layers below
