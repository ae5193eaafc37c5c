// The mixer's two files: its swatches, and the pad with its view.
#pragma once

#include <string>
#include <string_view>

class CColorMixCanvas;

std::string pack_mixer_colors(const CColorMixCanvas&);
// Swatches without a line keep their colour. False when there is none at all.
bool unpack_mixer_colors(CColorMixCanvas&, std::string_view contents);

std::string pack_mixer_scratch(const CColorMixCanvas&);
// False for a picture of another size, or one that is cut short: it leaves the paint as it is.
bool unpack_mixer_scratch(CColorMixCanvas&, std::string_view contents);

// Two programs wrote the same files: what the other changed holds wherever the pad is as before.
void take_in_mixer_changes(CColorMixCanvas&, const CColorMixCanvas& before, const CColorMixCanvas& theirs);
