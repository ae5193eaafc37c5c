// How paint looks: pigments, wet paint over dry, relief under light. Rows are 32-bit pixels.
#pragma once

#include "Platform/Basics/Types.h"

struct CEmap;

namespace Renderer {

// Pigment. A channel value absorbs light, 0 for white up to 1023 for black; paint laid over paint adds up. The second
// table gives the channel value back for any sum of two absorptions.
inline constexpr int kLargestAbsorption = 1023;
inline constexpr int kDensityEntries = 2048;
const int16_t* getAbsorptionTable(); // 256 entries
const uint8_t* getDensityTable();    // kDensityEntries

// Wet paint over a row, in place. The top byte of wet paint tells its edge: it rises to 65 where the paint is even and
// beyond where pigment gathers; fringe (0 to 1.0) says how much darker the gathered pigment is. An entry of 0 is dry.
void applyWetPaint(uint32_t* pixels, const uint32_t* wet, int32_t count, float fringe);
// The same over a layer, whose clear pixels become as opaque as the paint needs. A dye layer adds its pigment to what
// lies below; others cover it.
void applyWetPaintLayer(uint32_t* pixels, const uint32_t* wet, int32_t count, float fringe, bool dye);

// Relief. A picture's depth is 16 bits wide and flat at 32768; the depth of several pictures adds up in the low 20 bits
// of a row that starts out flat at 0x080000. The four bits above say how far the light takes a slope there for level
// ground, and the top byte how much of the light shows: both stay as they are.
inline constexpr uint32_t kFlatDepth = 0x8000;
// How high the depth of a picture stands over flat.
inline int32_t relief_of(uint32_t depth) { return static_cast<int32_t>(depth & 0xFFFF) - int32_t{kFlatDepth}; }
inline int32_t stacked_depth(uint32_t entry) { return static_cast<int32_t>(entry & 0xFFFFF); }
inline constexpr int kWhollyLevel = 15;
inline int levelled(uint32_t entry) { return static_cast<int>(entry >> 20 & kWhollyLevel); }
inline uint32_t with_levelled(uint32_t entry, int share) {
    return (entry & ~(uint32_t{kWhollyLevel} << 20)) | static_cast<uint32_t>(share) << 20;
}
inline constexpr int32_t kStackedDepthOffset = 0x78000; // from a picture's depth to a row's

enum DepthMethod : int16_t { kIgnoreDepth, kAddDepth, kSubtractDepth, kReplaceDepth };
void depth_combine_setup(int16_t method);
// Combines a layer's depth into the row by the method set up last. Only kReplaceDepth looks at the layer's colours:
// they say where it covers; without them it covers everywhere. offset: kStackedDepthOffset, or 0 when the row is a
// picture's own depth.
void call_depth_combine_proc(uint32_t* row, const uint32_t* depth, const uint32_t* colors, int32_t offset,
                             int32_t count);
void depth_composite_add(uint32_t* row, const uint32_t* depth, const uint32_t* colors, int32_t offset, int32_t count);

// Lights a row by its relief; the depth's top byte says how much of the light shows. The neighbour on the left is the
// entry before the row, unless the row starts at the picture's edge.
void apply_impasto(const CEmap*, uint32_t* pixels, const uint32_t* depth, const uint32_t* above, int32_t count,
                   bool at_left_edge);
// The same for one layer alone, whose clear pixels take no light; canvas: the picture is the document itself.
void apply_impasto_alpha(const CEmap*, uint32_t* pixels, const uint32_t* depth, const uint32_t* above, int32_t count,
                         bool at_left_edge, bool canvas);

} // namespace Renderer
