// The brush that paints.
#pragma once

// Makes `bdef` the brush that paints; with reset_interface its controls show it.
void build_current_variant(bool reset_interface);
// Set while a tool keeps the clone source where it is when brushes change.
extern bool reset_clone_points_on_brush_build;

// Loads the captured dab of the current variant again; false when it has none.
bool try_reuse_dab_from_current_variant();

bool brush_uses_clone_color();
bool brush_clones(); // its colour or, by its method, the picture
bool brush_is_computed();
bool has_brush_look(); // one is current
