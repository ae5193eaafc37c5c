#include "RIPLib/Source/BrushEngine/DropProcedures.h"
#include "Platform/Basics/FixMath.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"

#include <algorithm>
#include <vector>

namespace {

constexpr Fixed kNoDirection = 100 * kFixedOne;

class Drop {
public:
    Drop(const BrushStateRec& state, picture* target, PictureLayerType plane)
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
        const auto per_weight = [&](Fract along) {
            return static_cast<Fixed>(int64_t{FixedProduct(reach, along >> 14)} * kFixedOne / most);
        };
        dx_ = per_weight(FracCos(direction));
        dy_ = per_weight(FracSin(direction));
    }

    // Moves the pixels of one row, of which out holds a copy.
    void push_row(int row, int column, int count, const uint8_t* coverage, const uint32_t* selection,
                  uint32_t* out) const {
        const uint8_t* grain = grainy_ ? brush_get_grain(column, row, count) : nullptr;
        const uint32_t written = plane_ == kDepthPlane || state_.alter_transparency ? 0xFFFFFFFF : 0x00FFFFFF;
        for (int i = 0; i < count; ++i) {
            if (coverage[i] == 0) continue;
            const uint32_t weight = this->weight(coverage[i], grain ? grain[i] : 256, selection[i] >> 24);
            if (weight == 0 && state_.mask_mode != MaskMode::Unmasked) continue;
            uint32_t pixel = sample(column + i, row, static_cast<int32_t>(weight));
            if (plane_ == kColorPlane && on_layer_ && !state_.alter_transparency) pixel = unless_thinner(pixel, out[i]);
            if (plane_ == kColorPlane) pixel = tinted(pixel, weight, coverage[i]);
            out[i] = (out[i] & ~written) | (pixel & written);
        }
    }

private:
    uint32_t weight(uint32_t c, uint32_t g, uint32_t m) const {
        if (state_.mask_mode == MaskMode::Unmasked) return c * g;
        if (state_.mask_mode == MaskMode::InvertedSelection) m = 255 - m;
        return c * g * m >> 8;
    }
    uint32_t sample(int h, int v, int32_t weight) const {
        const Fixed centre = smooth_ ? kFixedOne / 2 : 0;
        const Fixed x = h * kFixedOne + centre - FixedProduct(weight, dx_);
        const Fixed y = v * kFixedOne + centre - FixedProduct(weight, dy_);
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
        if (fresh >= old) return moved;
        return toward_color(there, moved, std::max(4 * fresh - 3 * old, 0) * kFixedOne / old);
    }
    uint32_t tinted(uint32_t pixel, uint32_t weight, uint32_t c) const {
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
    glbFunc.zelkTouchRect(part, target, plane);

    // All rows are moved before any is written, so that no pixel is moved twice.
    const Drop drop(*state, target, plane);
    std::vector<uint32_t> moved(size_t(width) * height), selection(width);
    for (int16_t row = part.top; row < part.bottom; ++row) {
        uint32_t* out = &moved[size_t(row - part.top) * width];
        glbFunc.zelkGetPictureRow(target, plane, row, part.left, width, out);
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
void drop_depth_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    push(dab, point, target, state, kDepthPlane);
}
