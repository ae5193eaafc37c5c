#pragma once

struct shape;

// Puts layers in place of the current shape, with undo records; false when nothing has changed.
bool shape_to_floater(shape* item);
