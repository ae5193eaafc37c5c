// The mixer's two files: its swatches, and the pad with its view.
#pragma once

#include <string>
#include <string_view>

class CColorMixCanvas;

std::string pack_mixer_colors(const CColorMixCanvas&);
void unpack_mixer_colors(CColorMixCanvas&, std::string_view contents); // swatches without a line keep their colour

std::string pack_mixer_scratch(const CColorMixCanvas&);
// A picture of another size, or one that is cut short, leaves the paint as it is.
void unpack_mixer_scratch(CColorMixCanvas&, std::string_view contents);
