// The command that gives the picture a lit relief.
#pragma once

void do_surface_texture(bool playback);
