// The drop that falls in a watercolour layer's row of the layer list while its paint flows.
#pragma once

struct cruiser;

// `fallen` is a share of the drop's height; at 0 it is at rest. Nothing happens when the row is out of sight.
void show_water_color_flow(const cruiser* item, float fallen);
