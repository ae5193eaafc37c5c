/*
 * Pushes paint or relief along the stroke: a pixel under the dab is replaced by what lies behind
 * it, at a distance that grows with its coverage, grain and selection. Both stores go through one
 * function, which clips the dab, builds a Drop for it, moves all rows into a buffer and only then
 * writes them back. Drop turns direction and reach into a shift for each unit of weight, samples
 * the picture at the shifted place and tints the result. For layers that pick up underlying
 * colours it samples a PaintBelow snapshot instead, taken before anything is written.
 */
#include "RIPLib/Source/BrushEngine/DropProcedures.h"
#include "Platform/Basics/FixMath.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeEdge.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

namespace {

// In radians this is far outside one turn, so it cannot be mistaken for an angle within one. While
// the stroke's direction equals it, push returns before it touches the canvas.
constexpr Fixed kNoDirection = 100 * kFixedOne;

// The paint around a dab on a layer that takes up the colours below, too: where something is painted below, what one
// sees there, and the layer's own pixels over bare paper.
class PaintBelow {
public:
    // Copies the dab's surroundings, grown by reach and clipped to the layer, so that later
    // samples need no further compositing. Layer coordinates are used throughout; only the lookup
    // of what lies below is converted to document coordinates.
    PaintBelow(const Rect& dab, int reach, picture* target)
        : view_(glbFunc.view_picture(target)), top_(std::max(dab.top - reach, 0)), left_(std::max(dab.left - reach, 0)),
          width_(std::min(dab.right + reach, +view_.width) - left_),
          height_(std::min(dab.bottom + reach, +view_.height) - top_), pixels_(size_t(width_) * height_),
          covers_(pixels_.size()) {
        const auto count = static_cast<int16_t>(width_);
        std::vector<uint32_t> below(width_), seen;
        glbFunc.float_combine_setup(target, false);
        for (int row = 0; row < height_; ++row) {
            uint32_t* own = &pixels_[size_t(row) * width_];
            const Point there = to_document({.v = static_cast<int16_t>(top_ + row), .h = static_cast<int16_t>(left_)});
            glbFunc.pb_get_composited_below_floater(*glbUmbrane.main_drawing_buffer, target, there.v, there.h, count,
                                                    below.data());
            view_.color->pb_get(top_ + row, left_, width_, own);
            // The combine procedure writes its result over this copy, because the untouched row is
            // still needed to tell where something is painted below.
            seen = below;
            RIP_instance()->SetCombineCoordinates(left_, top_ + row);
            RIP_instance()->GetFloatCombineProc()(seen.data(), own, count);
            for (int i = 0; i < width_; ++i) {
                // Only the 24 colour bits are compared, so paint below in exactly the paper colour
                // counts as bare paper.
                const bool covers = (below[i] ^ pBSR->paper_color) & kColor;
                covers_[size_t(row) * width_ + i] = covers;
                // Masking off the top byte marks the seen colour as fully opaque. Over bare paper
                // the layer's own pixel stays, with its clearness.
                if (covers) own[i] = seen[i] & kColor;
            }
        }
    }

    // What goes to a place when the paint from another one is pushed there.
    uint32_t pushed(int h, int v, Fixed x, Fixed y) const {
        // Positions come in with pixel centres at one half, while between expects them at whole
        // numbers. An unmoved pixel h arrives as h + 0.5 and so reads exactly pixel h.
        const uint32_t paint = between(x - kFixedOne / 2, y - kFixedOne / 2);
        if (!covers_[index(h, v)]) return paint;
        // Where something is painted below, the result has to be opaque, so clear paint is filled
        // up with paper colour. The factor 257 stretches clearness from 0..255 to 0..65535.
        return mix_colors(paint, pBSR->paper_color, static_cast<uint16_t>((paint >> 24) * 257)) & kColor;
    }

private:
    static constexpr uint32_t kColor = 0xFFFFFF;

    // Places outside the snapshot take the nearest edge pixel, so a long shift near the picture's
    // border stays within the vectors.
    size_t index(int h, int v) const {
        return size_t(std::clamp(v - top_, 0, height_ - 1)) * width_ + std::clamp(h - left_, 0, width_ - 1);
    }
    // Pixels count by how much they cover.
    uint32_t between(Fixed x, Fixed y) const {
        // The shift rounds down and the mask gives the matching fraction for negative positions
        // too: -0.25 becomes pixel -1 with 0.75 of the way to pixel 0.
        const int h = x >> 16, v = y >> 16;
        const float across = static_cast<float>(x & 0xFFFF) / 65536, down = static_cast<float>(y & 0xFFFF) / 65536;
        std::array<float, 4> sums{}; // the channels, and how opaque it is
        for (const int i : {0, 1, 2, 3}) {
            const uint32_t pixel = pixels_[index(h + (i & 1), v + (i >> 1))];
            const float share = (i & 1 ? across : 1 - across) * (i >> 1 ? down : 1 - down);
            // Weighting by opacity keeps the colour of clear pixels out. Halfway between opaque
            // red and a fully clear pixel, the weights sum to 127.5: the colour stays pure red and
            // the top byte becomes 127.
            const float weight = share * static_cast<float>(255 - (pixel >> 24));
            for (int channel = 0; channel < 3; ++channel)
                sums[channel] += weight * static_cast<float>(pixel >> (8 * channel) & 255);
            sums[3] += weight;
        }
        uint32_t mixed = (255 - static_cast<uint32_t>(sums[3] + 0.5f)) << 24;
        // With four clear pixels there is no weight to divide by, so the result is clear white.
        if (sums[3] <= 0) return mixed | kColor;
        for (int channel = 0; channel < 3; ++channel)
            mixed |= static_cast<uint32_t>(sums[channel] / sums[3] + 0.5f) << (8 * channel);
        return mixed;
    }

    PictureView view_;
    int top_, left_, width_, height_;
    std::vector<uint32_t> pixels_; // a layer's: the top byte says how clear they are
    std::vector<bool> covers_;     // where something is painted below
};

class Drop {
public:
    Drop(const BrushStateRec& state, picture* target, PictureLayerType plane, const Rect& dab)
        : state_(state), target_(target), plane_(plane) {
        const int16_t method = glbUmbrane.bdef->pen_type;
        grainy_ = method == PenMethod::GrainDrop || method == PenMethod::HardGrainDrop;
        smooth_ = method == PenMethod::Drop || method == PenMethod::GrainDrop;
        const PictureView view = glbFunc.view_picture(target);
        on_layer_ = !view.is_document;
        clear_ = view.floating && view.mask_inverted ? 0 : 255;
        const bool masked = state.mask_mode != MaskMode::Unmasked;
        // The largest weight that a pixel can have.
        const int32_t most = grainy_ ? (masked ? 64770 : 65025) : (masked ? 65025 : 65280);
        const Fixed direction = *glbUmbrane.stroke_direc, reach = FixedProduct(state.grain, *glbUmbrane.cur_radius);
        // Chosen so that the largest weight moves a pixel by the full reach; the shift by 14 turns
        // 2.30 into 16.16. With a reach of 10 pixels, direction 0 and a largest weight of 65280,
        // dx_ is 657930: weight 65280 moves by about 10 pixels, and coverage 128, weight 32768, by
        // about 5. The product needs 64 bits.
        const auto per_weight = [&](Fract along) {
            return static_cast<Fixed>(int64_t{FixedProduct(reach, along >> 14)} * kFixedOne / most);
        };
        dx_ = per_weight(FracCos(direction));
        dy_ = per_weight(FracSin(direction));
        // The margin covers the whole pixels of the reach, plus two for its fraction and the
        // second neighbour in the interpolation: a reach of 10.5 gives 12.
        if (plane == kColorPlane && state.pick_up_underlying && state.alter_transparency)
            below_.emplace(dab, (std::abs(reach) >> 16) + 2, target);
    }

    // Moves the pixels of one row, of which out holds a copy.
    void push_row(int row, int column, int count, const uint8_t* coverage, const uint32_t* selection,
                  uint32_t* out) const {
        const uint8_t* grain = grainy_ ? brush_get_grain(column, row, count) : nullptr;
        // On a layer whose transparency is kept, the top byte of the old pixel survives and only
        // the colour moves.
        const uint32_t written = plane_ == kDepthPlane || state_.alter_transparency ? 0xFFFFFFFF : 0x00FFFFFF;
        const SelectedShare selected;
        const bool masked = state_.mask_mode != MaskMode::Unmasked;
        for (int i = 0; i < count; ++i) {
            if (coverage[i] == 0) continue;
            const uint32_t weight = this->weight(coverage[i], grain ? grain[i] : 256, selected(selection[i]));
            if (masked && weight == 0) continue;
            FixedPoint way = {FixedProduct(static_cast<int32_t>(weight), dx_),
                              FixedProduct(static_cast<int32_t>(weight), dy_)};
            if (masked) way = within_selection(column + i, row, way);
            uint32_t pixel = sample(column + i, row, way);
            if (plane_ == kColorPlane && on_layer_ && !state_.alter_transparency) pixel = unless_thinner(pixel, out[i]);
            if (plane_ == kColorPlane) pixel = tinted(pixel, weight, coverage[i]);
            out[i] = (out[i] & ~written) | (pixel & written);
        }
    }

private:
    // The limits in the constructor follow from this product and must change with it. Without
    // grain g is 256, so the unmasked maximum is 255 * 256 = 65280; with grain and a selection it
    // is 255 * 255 * 255 >> 8 = 64770.
    uint32_t weight(uint32_t c, uint32_t g, uint32_t m) const {
        if (state_.mask_mode == MaskMode::Unmasked) return c * g;
        return c * g * m >> 8;
    }
    // From beyond the edge of the selection comes what lies on the edge, and from there by whole pixels: between them
    // the colour outside would come in.
    FixedPoint within_selection(int h, int v, FixedPoint way) const {
        const auto whole = [](Fixed along) { return (along + 0x8000) >> 16; };
        const int steps = std::max(std::abs(whole(way.h)), std::abs(whole(way.v)));
        const FixedPoint step = {way.h / std::max(steps, 1), way.v / std::max(steps, 1)};
        // Starts at the far end and walks back towards the pixel, about one pixel at a time: a way
        // of 3 tries 3, 2, 1 and 0. If no place is selected or on the rim, the pixel does not
        // move. corner_ brings layer coordinates into the document's for the test.
        for (int i = 0; i <= steps; ++i, way.h -= step.h, way.v -= step.v) {
            const int across = whole(way.h), down = whole(way.v);
            const Selected from = selected_at(corner_.h + h - across, corner_.v + v - down);
            if (from == Selected::Yes) return way;
            if (from == Selected::OnRim) return {across * kFixedOne, down * kFixedOne};
        }
        return {};
    }
    uint32_t sample(int h, int v, const FixedPoint& way) const {
        // Interpolated reads take pixel centres at one half, the others at whole numbers. The way
        // is subtracted because the paint comes from behind: for a way of 2.25 the hard methods
        // read pixel h - 2.
        const Fixed centre = smooth_ ? kFixedOne / 2 : 0;
        const Fixed x = h * kFixedOne + centre - way.h, y = v * kFixedOne + centre - way.v;
        if (below_) return below_->pushed(h, v, x + kFixedOne / 2 - centre, y + kFixedOne / 2 - centre);
        uint32_t pixel = 0;
        if (smooth_)
            glbFunc.zelkGetPicturePixelInterp(target_, plane_, pixel, x, y);
        else
            glbFunc.zelkGetPicturePixel(target_, plane_, pixel, static_cast<int16_t>((x + 0x8000) >> 16),
                                        static_cast<int16_t>((y + 0x8000) >> 16));
        return pixel;
    }
    // On a layer that stays as clear as it is, paint takes no colour from much thinner paint, which has too few levels
    // to tell its own.
    uint32_t unless_thinner(uint32_t moved, uint32_t there) const {
        const auto opacity = [this](uint32_t pixel) { return static_cast<Fixed>((pixel >> 24) ^ clear_); };
        const Fixed fresh = opacity(moved), old = opacity(there);
        // Past this test old is above 0, so the division below is sound. The share falls from 1 at
        // equal opacity to 0 at three quarters: for old 200 and fresh 175 it is (700 - 600) / 200,
        // one half.
        if (fresh >= old) return moved;
        LeftOver half = 0x808080; // to the nearest value
        return toward_color(there, moved, std::max(4 * fresh - 3 * old, 0) * kFixedOne / old, half);
    }
    uint32_t tinted(uint32_t pixel, uint32_t weight, uint32_t c) const {
        // With grain the tint follows the weight, otherwise the coverage alone. It is capped
        // because the mix takes 16 bits, and the top byte is kept, so tinting does not change how
        // clear a pixel is.
        const uint32_t tint = grainy_ ? weight * state_.opacity_k258 >> 8 : c * state_.opacity_k257;
        if (tint == 0) return pixel;
        return (pixel & 0xFF000000) | mix_colors(pixel, state_.color, static_cast<uint16_t>(std::min(tint, 0xFFFFu)));
    }

    const BrushStateRec& state_;
    picture* target_;
    PictureLayerType plane_;
    bool grainy_, smooth_, on_layer_;
    uint32_t clear_; // the top byte where a layer has no paint
    Fixed dx_, dy_;
    Point corner_ = to_document({});
    std::optional<PaintBelow> below_;
};

void push(const pen_header* dab, Point point, picture* target, BrushStateRec* state, PictureLayerType plane) {
    if (*glbUmbrane.stroke_direc == kNoDirection) return;
    update_clone_offsets(point, false);
    update_grain_offsets();
    const PictureView view = glbFunc.view_picture(target);
    Rect r;
    get_pen_rect(dab, point, &r);
    const Rect part = {std::max<int16_t>(r.top, 0), std::max<int16_t>(r.left, 0), std::min(r.bottom, view.height),
                       std::min(r.right, view.width)};
    const int16_t width = part.right - part.left, height = part.bottom - part.top;
    if (width <= 0 || height <= 0) return;
    if (state->clone_color) glbFunc.clone_screen_update(point);
    glbFunc.zelkTouchCanvas();
    touch_for_paint(part, target, plane);

    // All rows are moved before any is written, so that no pixel is moved twice.
    const Drop drop(*state, target, plane, part);
    std::vector<uint32_t> moved(size_t(width) * height), selection(width);
    for (int16_t row = part.top; row < part.bottom; ++row) {
        // Starts as a copy of the row, so pixels that push_row skips are written back unchanged.
        uint32_t* out = &moved[size_t(row - part.top) * width];
        glbFunc.zelkGetPictureRow(target, plane, row, part.left, width, out);
        // Depth rows carry no selection, so a masked depth push has to fetch one. For colour it is
        // fetched only if the target keeps it apart; otherwise the row's own pixels serve.
        const bool beside = plane == kDepthPlane ? state->mask_mode != MaskMode::Unmasked : state->masked_target;
        if (beside)
            glbFunc.zelkGetPictureRow(target, kSelectionRows, row, part.left, width, selection.data());
        else
            std::copy_n(out, width, selection.begin());
        const uint8_t* coverage = dab->coverage() + (row - r.top) * dab->ncols + (part.left - r.left);
        drop.push_row(row, part.left, width, coverage, selection.data(), out);
    }
    for (int16_t row = part.top; row < part.bottom; ++row)
        glbFunc.zelkPutPictureRow(target, plane, row, part.left, width, &moved[size_t(row - part.top) * width]);
}

} // namespace

void drop_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    push(dab, point, target, state, kColorPlane);
}
// On the depth plane whole pixels move, without tint, snapshot or regard for layer transparency.
void drop_depth_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    push(dab, point, target, state, kDepthPlane);
}
