// Shines spot lights on the picture.
#pragma once

void do_lighting(bool playback);
