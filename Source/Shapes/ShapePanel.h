// Shapes and the palettes: which ones are marked, and the property bar of the shape tools.
#pragma once

#include "Source/Shapes/ShapeAttributes.h"

#include <functional>

extern bool display_shape_marquee; // selected shapes show their outline

// Switches and colours of the selected shapes, and of new ones.
int32_t current_shape_value(ShapeAttribute which);
void set_pb_shape_value(ShapeAttribute which, int32_t value, bool dragging = false);
void set_pb_shape_default(ShapeAttribute which, int32_t value);
void switch_paint_of_new_shapes(ShapeAttribute paint, bool on); // one that had the current colour has it again
void UpdateShapePB();                                           // after the selection has changed
bool draws_shapes();                                            // the current tool
void begin_shapes_with_current_colour(); // when it is another than the last time that shapes were begun
void keep_colours_of_new_shapes();       // until another one is taken
void keep_own_colour_of_new_shapes(ShapeAttribute which); // until another one is taken with their tool in hand
void begin_shapes_as_stored();                            // with their own colours, until another one is taken
void store_colours_of_new_shapes();
void ResetShapePB();
void rec_shape_defaults();                   // for the start of a recording
std::function<void()> keep_shape_defaults(); // what this gives sets them again as they are now
void show_in_layer_controls(const shape_values& values, attribute_set which);

// While a shape tool is current, the selected or the next shapes take the changed colour for their stroke or fill.
void ShapesPB_OnColorPalFgChange(uint32_t rgb, bool dragging = false);
void ShapesPB_OnColorPalBgChange(uint32_t rgb, bool dragging = false);
void ShapesPB_OnColorSwap(); // after the two were exchanged

// The two colours stand for a stroke and a fill for a while: shapes, texts and the tool don't follow their changes.
extern bool colours_are_lent;
