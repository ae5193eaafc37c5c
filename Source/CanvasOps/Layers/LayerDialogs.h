// The dialogs for the settings of layers. True when the user confirmed.
#pragma once

struct cruiser;

bool do_floater_options(cruiser* item); // image layers and groups
bool do_liquid_ink_layer_options(cruiser* item);
