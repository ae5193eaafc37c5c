// Turns the picture into a pencil drawing of its edges.
#pragma once

void do_sketch(bool playback);
