/*
 * Stacks the depths of pictures in a row and lights pixels by the result. The combining functions
 * change the low 20 bits of an entry and keep the 12 above, which the lighting reads later.
 * depth_method is one setting for the whole program, so depth_combine_setup has to come before the
 * calls of call_depth_combine_proc that rely on it. apply_impasto_alpha has the CEmap find slopes
 * and lit colours, then blends these into the pixels.
 */
#include "Frameworks/Renderer/Emap.h"
#include "Frameworks/Renderer/Renderer.h"

#include <algorithm>

namespace Renderer {
namespace {

constexpr int32_t kDeepest = 0xFFFFF;

int16_t depth_method = kAddDepth;

// Clamped, so that a depth below 0 or above 0xFFFFF cannot spill into the bits above it.
uint32_t with_depth(uint32_t entry, int32_t depth) {
    return (entry & ~uint32_t{kDeepest}) | static_cast<uint32_t>(std::clamp(depth, 0, kDeepest));
}

// sign: 1 raises, -1 carves.
void add_relief(uint32_t* row, const uint32_t* depth, int sign, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        row[i] = with_depth(row[i], stacked_depth(row[i]) + sign * relief_of(depth[i]));
}

void replace_relief(uint32_t* row, const uint32_t* depth, const uint32_t* colors, int32_t offset, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        // A flat 0x8000 plus kStackedDepthOffset is 0x80000, which is flat for a row. The top byte
        // of a colour tells how clear it is: 127 makes an opacity of 128, and a difference of 1000
        // then moves the depth by 501.
        const int64_t below = stacked_depth(row[i]), own = int64_t(depth[i] & 0xFFFF) + offset;
        const int opacity = colors ? 255 - (colors[i] >> 24) : 255;
        row[i] = with_depth(row[i], static_cast<int32_t>(below + (own - below) * opacity / 255));
    }
}

uint32_t mix(uint32_t from, uint32_t to, uint32_t weight) {
    const auto channel = [&](int shift) {
        const int a = from >> shift & 255, b = to >> shift & 255;
        // The 127 takes the sign of the difference and so rounds to the nearest: from 10 to 20 at
        // weight 128, (1280 + 127) / 255 = 5 gives 15, and from 20 to 10 gives 15 too.
        return static_cast<uint32_t>(a + ((b - a) * static_cast<int>(weight) + (b > a ? 127 : -127)) / 255) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

} // namespace

void depth_combine_setup(int16_t method) { depth_method = method; }

void call_depth_combine_proc(uint32_t* row, const uint32_t* depth, const uint32_t* colors, int32_t offset,
                             int32_t count) {
    switch (depth_method) {
    case kAddDepth:
        return add_relief(row, depth, 1, count);
    case kSubtractDepth:
        return add_relief(row, depth, -1, count);
    case kReplaceDepth:
        return replace_relief(row, depth, colors, offset, count);
    default:
        return;
    }
}

// Adds whatever method is set up. Relief is counted from flat, so neither offset nor colors is
// needed.
void depth_composite_add(uint32_t* row, const uint32_t* depth, const uint32_t* colors, int32_t offset, int32_t count) {
    add_relief(row, depth, 1, count);
}

void apply_impasto(const CEmap* emap, uint32_t* pixels, const uint32_t* depth, const uint32_t* above, int32_t count,
                   bool at_left_edge) {
    apply_impasto_alpha(emap, pixels, depth, above, count, at_left_edge, true);
}

void apply_impasto_alpha(const CEmap* emap, uint32_t* pixels, const uint32_t* depth, const uint32_t* above,
                         int32_t count, bool at_left_edge, bool canvas) {
    if (!emap || count <= 0) return;
    constexpr int32_t kRun = 256;
    uint32_t lit[kRun];
    // At the edge the first entry is its own neighbour and has no slope sideways; elsewhere
    // depth[-1] must be readable.
    uint32_t left = at_left_edge ? depth[0] : depth[-1];
    for (int32_t start = 0; start < count; start += kRun) {
        const int32_t run = std::min(kRun, count - start);
        emap->compute_normals(depth + start, above + start, lit, left, run);
        emap->render_shaded(pixels + start, lit, lit, run);
        // Carried over so that no seam shows between two runs.
        left = depth[start + run - 1];
        for (int32_t i = 0; i < run; ++i) {
            uint32_t& pixel = pixels[start + i];
            const uint32_t shown = depth[start + i] >> 24;
            if (shown == 0 || (!canvas && pixel >> 24 == 255)) continue;
            pixel = (pixel & 0xFF000000) | (shown == 255 ? lit[i] & 0xFFFFFF : mix(pixel, lit[i], shown));
        }
    }
}

} // namespace Renderer
