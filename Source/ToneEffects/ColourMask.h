// Makes a new channel, or the selection, of the colours that are near a chosen one.
#pragma once

void generate_selective_color_mask(bool quiet, bool select);
