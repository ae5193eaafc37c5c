/*
 * Changes the relief of the canvas, kept as a 16-bit depth in the low half of each entry, with
 * 32768 as flat. The vp_ procedures hand a rule for the new depth to paint_depth, mostly through
 * raise, which adds smoothing, sign and clamping. paint_depth works out the weight from coverage,
 * selection and transparency. The two process_depth_well functions work on a buffer of depths
 * instead: one builds it up or lets it settle, the other smooths it along the brush's movement.
 */
#include "RIPLib/Source/BrushEngine/DepthVectors.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace {

constexpr int32_t kFlat = 32768, kHighest = 65535;

int32_t in_range(int32_t depth) { return std::clamp(depth, 0, kHighest); }

// Moves towards flat from either side without passing it: 40000 with a step of 10000 stops at
// 32768. The step must not be negative, or the depth would move away.
int32_t toward_flat(int32_t depth, int32_t step) {
    return depth <= kFlat ? std::min(depth + step, kFlat) : std::max(depth - step, kFlat);
}

// Asks change(d, w, i) for the new depth of every covered pixel, with a weight from 0 to 65535.
template <typename Change>
void paint_depth(VectorBrushMessage* run, const BrushStateRec* state, Change change) {
    const uint8_t kind = run->mask_kind();
    // Other mask kinds leave the run unpainted.
    if (kind < MaskMode::Unmasked || kind > MaskMode::InvertedSelection) return;
    const SelectedShare selected(kind);
    // Where a layer must stay clear there is no paint that could stand up.
    const bool keeps_clear = painting_a_layer() && !state->alter_transparency && run->depth_row != run->colors();
    for (int i = 0; i < run->count; ++i) {
        const uint32_t c = run->coverage[i];
        if (c == 0) continue;
        // Times 257 spreads 0 to 255 over 0 to 65535. With a selection, a coverage of 255 and a
        // share of 128 give 32768.
        uint32_t w = kind == MaskMode::Unmasked ? c * 257 : (c * selected(run->selection_row[i]) * 257 + 128) >> 8;
        // The colour's top byte counts as transparency: at 255 the weight drops to 0, at 0 it
        // stays whole.
        if (keeps_clear) w = w * (255 - (run->colors()[i] >> 24)) / 255;
        uint32_t& entry = run->depth_row[i];
        const auto depth = static_cast<int32_t>(entry & 0xFFFF);
        // The upper half of the entry is kept. The new depth is joined without a mask, so change
        // has to return 0 to 65535, or it would spill into that half.
        entry = (entry & 0xFFFF0000) | static_cast<uint32_t>(change(depth, static_cast<int32_t>(w), i));
    }
}

// Before the change the relief is pulled towards its average under the dab.
int32_t smoothed(const BrushStateRec* state, int32_t depth, int32_t w) {
    if (state->smoothing <= 0) return depth;
    // Needs 64 bits, as a difference of 16 bits times the weight can pass 32. An average of 40000,
    // a depth of 30000, half weight and smoothing_8 of 128 give a pull of 5000, of which 2500 is
    // added.
    const auto pull = static_cast<int32_t>(int64_t{z_average - depth} * w >> 16);
    return depth + (pull * state->smoothing_8 >> 8);
}

// step(w, i) says by how much the relief rises, or sinks for a carving brush.
template <typename Step>
void raise(VectorBrushMessage* run, const BrushStateRec* state, Step step) {
    const int32_t sign = state->z_drawing_mask & DepthDrawingMask::Subtract ? -1 : 1;
    paint_depth(run, state, [=](int32_t depth, int32_t w, int i) {
        // Clamping comes after both changes, so a carving brush stops at 0 and a raising one at
        // 65535.
        return in_range(smoothed(state, depth, w) + sign * step(w, i));
    });
}

uint32_t inverter(const BrushStateRec* state) {
    return state->z_drawing_mask & DepthDrawingMask::Invert ? 0xFFFFFF : 0;
}

} // namespace

void vp_pen(VectorBrushMessage* run, BrushStateRec* state) {
    // At full weight the step is nearly twice depth_8: 100 gives 199.
    raise(run, state, [=](int32_t w, int) { return state->depth_8 * w >> 15; });
}

// Lets the relief settle towards flat instead of raising it; Subtract has no effect here.
void vp_pen_limit(VectorBrushMessage* run, BrushStateRec* state) {
    paint_depth(run, state, [=](int32_t depth, int32_t w, int) {
        return toward_flat(in_range(smoothed(state, depth, w)), state->depth_8 * w >> 15);
    });
}

void vp_pen_grain(VectorBrushMessage* run, BrushStateRec* state) {
    const uint32_t flip = inverter(state);
    raise(run, state, [=](int32_t w, int i) {
        const auto grain = static_cast<int32_t>((run->grain_row[i] ^ flip) & 255);
        // Dividing by 256 before the grain comes in keeps the product small. Full grain with
        // depth_8 at 100 gives 199, the same as vp_pen.
        return grain * (w * state->depth_8 >> 8) >> 15;
    });
}

void vp_clone(VectorBrushMessage* run, BrushStateRec* state) {
    const uint32_t flip = inverter(state);
    raise(run, state, [=](int32_t w, int i) {
        const uint32_t pixel = run->clone_row[i] ^ flip;
        // The factors add up to 257, so white gives exactly 65535.
        const auto lightness =
            static_cast<int32_t>(77 * (pixel >> 16 & 255) + 152 * (pixel >> 8 & 255) + 28 * (pixel & 255));
        // The shifts bring the step to the scale of vp_pen: white with depth_8 at 100 gives 199
        // again.
        return static_cast<int32_t>(int64_t{lightness >> 4} * (w * state->depth_8 >> 8) >> 19);
    });
}

void vp_weaving(VectorBrushMessage* run, BrushStateRec* state) {
    const uint32_t flip = inverter(state);
    raise(run, state, [=](int32_t w, int i) {
        const auto saturation = static_cast<int32_t>((rgb2hsv(run->clone_row[i]) >> 16 ^ flip) & 255);
        // A shift of 12 instead of 15 makes this step eight times as high as that of vp_pen_grain.
        return saturation * (w * state->depth_8 >> 8) >> 12;
    });
}

void vp_vector(VectorBrushMessage* run, BrushStateRec* state) {
    paint_depth(run, state, [=](int32_t depth, int32_t w, int i) {
        const uint32_t well = run->clone_row[i] & 0xFFFF;
        // The two shares add up to 65535, so the sum fits 32 unsigned bits and the result needs no
        // clamp.
        return static_cast<int32_t>((static_cast<uint32_t>(depth) * (kHighest - w) + well * w) >> 16);
    });
}

// Adds one step of depth to a row of the well. Unlike paint_depth it writes whole entries, so
// their upper halves become zero.
void process_depth_well_resat(uint32_t* row, int, int, int count) {
    const int32_t step = pBSR->depth >> 12;
    if (step <= 0) return;
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const int32_t signed_step = brush.z_drawing_mask & DepthDrawingMask::Subtract ? -step : step;
    for (int i = 0; i < count; ++i) {
        const auto depth = static_cast<int32_t>(row[i] & 0xFFFF);
        row[i] =
            static_cast<uint32_t>(brush.z_drawing_type == DepthDrawingType::PenLimit ? toward_flat(depth, step)
                                                                                     : in_range(depth + signed_step));
    }
}

// Pixel by pixel from one place to another, without the first.
static std::vector<Point> way_between(int dv, int dh) {
    const int across = std::abs(dh), down = std::abs(dv);
    const int longer = std::max(across, down), shorter = std::min(across, down);
    const bool steep = across < down;
    std::vector<Point> way;
    Point at{};
    int error = shorter - std::max(longer >> 1, 1);
    // Moves by one row or one column at a time, so the way has across + down places. For dv = 1
    // and dh = 2 it goes one column, one row, one column.
    for (bool down_the_rows = steep; std::ssize(way) < across + down;) {
        down_the_rows ? at.v += dv < 0 ? -1 : 1 : at.h += dh < 0 ? -1 : 1;
        way.push_back(at);
        const bool along = error < 0;
        error += along ? shorter : -longer;
        // A negative error means that the longer direction is still due; otherwise the next step
        // goes sideways.
        down_the_rows = along == steep;
    }
    return way;
}

void process_depth_well_smoothing(uint32_t* origin, int height, int width, int dv, int dh) {
    const float smoothing = glbUmbrane.bdef->smoothing;
    // Without movement the way would be empty, and the average below would divide by zero.
    if ((dv == 0 && dh == 0) || smoothing < 0.001f || height <= 0 || width <= 0) return;
    const int stride = clone_buf_depth_org_width;
    const std::vector<Point> way = way_between(dv, dh);

    // The average depth along the way from each place on, kept until every place has been read.
    uint32_t* average = wellbuf2_depth;
    for (int r = 0; r < height; ++r, average += width) {
        std::fill_n(average, width, 0);
        for (const Point place : way) { // whole rows at once; beyond the edges their first and last depths go on
            const uint32_t* row = origin + std::clamp(r + place.v, 0, height - 1) * stride;
            // Splits the row where the shifted column leaves it. With width 5 and place.h = 2,
            // columns 0 to 2 read their neighbour, and 3 and 4 take the last depth.
            const int first = std::clamp(-place.h, 0, width), end = std::clamp(width - place.h, 0, width);
            for (int c = 0; c < first; ++c)
                average[c] += row[0] & 0xFFFF;
            for (int c = first; c < end; ++c)
                average[c] += row[c + place.h] & 0xFFFF;
            for (int c = end; c < width; ++c)
                average[c] += row[width - 1] & 0xFFFF;
        }
        for (int c = 0; c < width; ++c)
            average[c] /= static_cast<uint32_t>(way.size());
    }

    // A smoothing of 1 gives a share of 32768, so half of the average enters.
    const auto share = static_cast<uint32_t>(std::min(to_fixed(0.5 * smoothing), kHighest));
    average = wellbuf2_depth;
    // Changes the well after the averages are complete; doing both in one pass would feed smoothed
    // depths into later averages. The averages lie packed by width, while the well advances by
    // stride.
    for (int r = 0; r < height; ++r, origin += stride)
        for (int c = 0; c < width; ++c)
            origin[c] = (origin[c] & 0xFFFF0000) |
                        ((origin[c] & 0xFFFF) * (kHighest - share) + 0x8000 + share * *average++) >> 16;
}
