// Papers, gradients, weaves, patterns, nozzles and other library items in scripts.
#pragma once

// Records which items are current, with their libraries and settings.
void rec_current_library_items();
