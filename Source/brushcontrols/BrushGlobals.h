// The settings of the current brush as its controls hold them.
#pragma once

// To be called when a brush has become current: the controls' values and the engine follow it.
void update_brush_globals();
