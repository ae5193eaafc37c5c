// The brush that paints.
#pragma once

bool pdef_modified(); // it must be built anew
// Makes `bdef` the brush that paints; with reset_interface its controls show it.
void build_current_variant(bool reset_interface);
// Takes the dabs that were built for the same variant before; false when there are none.
bool try_reuse_dab_from_current_variant();
bool brush_uses_clone_color();
bool brush_is_computed();
bool brush_can_paint_by_itself(); // automatic painting works with it
bool is_application_brush();      // it ships with the program
bool has_brush_look();            // one is current
