// Soften and Sharpen, for colours, for a layer's transparency or for the selected mask.
#pragma once

void do_image_processor(bool sharpen, bool playback);
