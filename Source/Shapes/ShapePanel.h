#pragma once

extern bool display_shape_marquee; // selected shapes show their outline
