// Gives every pixel the nearest colour that the printer can make.
#pragma once

void do_enforce_printables(bool playback);
