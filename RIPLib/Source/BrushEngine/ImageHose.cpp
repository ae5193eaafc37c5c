/*
 * Lays one item of a nozzle picture on the target for each call, in place of a brush dab. The
 * ranks and the sequence counters behind the hose parameters pick a grid cell. That cell is then
 * either copied pixel for pixel, or turned and scaled through the nozzle's mip. Both ways work out
 * the clipped rectangle first, save its tiles for undo, and then hand rows to a painter. The
 * painter sends them to the colour plane or to the plane of the selected mask. Opacity, grain and
 * background colour come from the shared brush state, which must be set up before the call.
 */
#include "RIPLib/Source/BrushEngine/ImageHose.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/ClipRotation.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PictureMips.h"
#include "RIPLib/Source/BrushEngine/StrokeEdge.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace {

constexpr int16_t kItemOutsideNozzle = 388;

// The item along a rank: the next one in sequence, or a share of them.
int item_along(uint32_t value, int count, uint16_t* next, bool advance) {
    // A count of 0 acts as 1, so the results below stay within 0 to count - 1.
    count = std::max(count, 1);
    // The value is a 16-bit share of the ranks: 0x8000 with 5 items gives 163840 >> 16 = 2.
    // Capping it at 0xFFFF keeps the result below the count.
    if (value != kNextInSequence) return static_cast<int>(std::min(value, 0xFFFFu) * count >> 16);
    if (!next) return 0;
    // The counter steps before it is read, so a counter at 0 yields item 1 first, and with 3 items
    // 2 wraps to 0.
    if (advance) *next = static_cast<uint16_t>(*next + 1 < count ? *next + 1 : 0);
    // Without a step the counter may still stand beyond the end of a smaller rank, hence the
    // limit.
    return std::min<int>(*next, count - 1);
}

// Returns the rectangle of the chosen item within the nozzle, or nothing after an alert.
// Sequential counters have already stepped by the time the rectangle is tested, so a rejected item
// still uses up its turn.
std::optional<Rect> choose_item(const PictureView& nozzle, const StructuredCloneParams& hose, uint32_t rank1,
                                uint32_t rank2, uint32_t rank3, bool advance) {
    int number = item_along(rank1, hose.rank1_count, hose.rank1_next, advance);
    if (hose.ranks >= 2) {
        int outer = item_along(rank2, hose.rank2_count, hose.rank2_next, advance);
        if (hose.ranks >= 3) outer += item_along(rank3, hose.rank3_count, hose.rank3_next, advance) * hose.rank2_count;
        // Rank 1 runs fastest. With 4 items in rank 1, index 1 there and index 2 in rank 2 give 2
        // * 4 + 1 = 9; in a nozzle of 4 columns that is row 2, column 1.
        number += outer * hose.rank1_count;
    }
    const int columns = std::max<int>(hose.columns, 1);
    const int top = number / columns * hose.item_height, left = number % columns * hose.item_width;
    const int bottom = top + hose.item_height, right = left + hose.item_width;
    // Callers divide by the item size and narrow these edges to 16 bits; both rely on this test.
    if (hose.item_width <= 0 || hose.item_height <= 0 || bottom > nozzle.height || right > nozzle.width) {
        glbFunc.stop_alert(kItemOutsideNozzle);
        return {};
    }
    return Rect{static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(bottom),
                static_cast<int16_t>(right)};
}

// The weights add up to 100 and the 50 rounds, so white stays 255 and pure red becomes 7700 / 100
// = 77.
uint32_t lightness(uint32_t pixel) {
    return (30 * (pixel >> 16 & 255) + 59 * (pixel >> 8 & 255) + 11 * (pixel & 255) + 50) / 100;
}

// How items are combined with what they land on, for one dab.
class ItemPainter {
public:
    // Settles the destination and the opacity once, for all rows of the dab. The opacity goes into
    // the shared raster instance, so it has to be set before the first row is laid.
    explicit ItemPainter(picture* target) : target_(target), view_(glbFunc.view_picture(target)) {
        glbFunc.zelkGetPictureSize(target, view_.width, view_.height); // a layer's mask is larger than its paint
        const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
        // A setting under an animator counts as in use even when its present value is full.
        use_opacity_ = brush.opacity_animator != Animator::None || pBSR->opacity_u16 != 0xFFFF;
        tint_ = brush.grain_animator != Animator::None || pBSR->grain_u16 != 0xFFFF;
        if (use_opacity_) RIP_instance()->SetFloatCombineOpacity(pBSR->opacity_u16);
        // A selected mask with a plane of its own takes the paint instead of the colour.
        if (canvas* document = *glbUmbrane.main_buffer)
            if (mask_entry* selected = glbFunc.view_document(document).selected_mask)
                if (const MaskView mask = glbFunc.view_mask(selected); mask.has_own_plane()) channel_ = mask.plane;
    }

    const PictureView& view() const { return view_; }

    // Must run before the first lay(), while the tiles still hold the old pixels. The area must
    // not be empty: the last tile is found from bottom - 1 and right - 1, so an edge exactly on a
    // tile border does not touch the next tile. Tiles are touched even when undo is off, then with
    // a null copy.
    void save_for_undo(const Rect& area) const {
        IPictureDatabase* db = channel_ ? channel_ : view_.color;
        canvas* document = *glbUmbrane.main_drawing_buffer;
        const bool save = *glbUmbrane.main_drawing_undo;
        IPictureDatabase* copy = save ? glbFunc.undo_plane(document, kColorPlane) : nullptr;
        // A tile of a mask plane spans four times as many pixels across as a colour tile.
        const int width = channel_ ? 4 * kTileSide : kTileSide;
        for (int row = area.top / kTileSide; row <= (area.bottom - 1) / kTileSide; ++row)
            for (int column = area.left / width; column <= (area.right - 1) / width; ++column)
                touch_for_paint(db, column, row, copy, save);
    }

    // The item's pixels are changed.
    void lay(int row, int column, uint32_t* item, int count) {
        if (row < 0 || row >= view_.height) return;
        // Cuts the row at both sides. Column -3 with 10 pixels skips 3 and leaves 7 from column 0;
        // a picture 5 wide then leaves 5.
        const int skipped = std::max(-column, 0);
        item += skipped;
        column += skipped;
        count = std::min(count - skipped, view_.width - column);
        if (count <= 0) return;
        under_.resize(count);
        if (channel_) return lay_in_channel(row, column, item, count);
        // Grain works as a tint here, from the background colour at 0 to the item's own at full.
        // The mix has no top byte, so the item's transparency is put back.
        if (tint_)
            for (int i = 0; i < count; ++i)
                item[i] = (item[i] & 0xFF000000) | mix_colors(pBSR->bkg_color, item[i], pBSR->grain_u16);
        view_.color->pb_get(row, column, count, under_.data());
        combine(row, column, item, count);
        view_.color->pb_put(row, column, count, under_.data());
    }

private:
    void combine(int row, int column, const uint32_t* item, int count) {
        const BrushStateRec& state = *pBSR;
        // The ready-made row procedures serve the ordinary case; these three states need the
        // weights worked out pixel by pixel.
        if (!state.alter_transparency && !state.masked_target && !state.whole_edge) return combine_plainly(item, count);
        if (state.masked_target) {
            // A masked target has its selection in separate rows; otherwise it is read from the
            // pixels being painted.
            selection_.resize(count);
            glbFunc.zelkGetPictureRow(target_, kSelectionRows, static_cast<int16_t>(row), static_cast<int16_t>(column),
                                      static_cast<int16_t>(count), selection_.data());
        }
        const SelectedShare selected;
        for (int i = 0; i < count; ++i) {
            const uint32_t mask = selected(state.masked_target ? selection_[i] : under_[i]),
                           cover = 255 - (item[i] >> 24);
            // Weights are in 32768ths, to suit the shift by 15 in mixed().
            const uint32_t weight = state.mask_mode == MaskMode::Unmasked
                                        ? cover * state.opacity_k257 >> 1
                                        : (mask * cover * state.opacity_k257 + 256) >> 9;
            if (weight != 0) under_[i] = mixed(under_[i], item[i], weight);
        }
    }

    // Moves a pixel towards the item: 100 towards 200 at weight 16384 gives 150. Unless
    // transparency may change, the old top byte is kept.
    static uint32_t mixed(uint32_t under, uint32_t item, uint32_t weight) {
        const auto toward = [&](int32_t value, int shift) {
            return static_cast<uint32_t>(
                value + ((static_cast<int32_t>(item >> shift & 255) - value) * static_cast<int32_t>(weight) >> 15));
        };
        if (!pBSR->alter_transparency)
            return (under & 0xFF000000) | toward(under >> 16 & 255, 16) << 16 | toward(under >> 8 & 255, 8) << 8 |
                   toward(under & 255, 0);
        uint8_t t, r, g, b;
        // The shift brings the 15-bit weight down to 8 bits. A refusal leaves the pixel as it was.
        if (!trans_mask_load(under, weight >> 7, t, r, g, b)) return under;
        return trans_mask_encode(t, toward(r, 16), toward(g, 8), toward(b, 0));
    }

    // The procedure depends on whether the picture has selection masks, whether they are inverted,
    // and whether an opacity is in use.
    void combine_plainly(const uint32_t* item, int count) {
        const UmbraneGlobalFunctions& f = glbFunc;
        const auto proc = !view_.selection_masks     ? (use_opacity_ ? f.fc_opacity_mask_flat : f.fc_max_mask_flat)
                          : view_.selection_inverted ? (use_opacity_ ? f.fc_opacity_mask_inv : f.fc_max_mask_inv)
                                                     : (use_opacity_ ? f.fc_opacity_mask_norm : f.fc_max_mask_norm);
        proc(under_.data(), item, static_cast<int16_t>(count));
    }

    // Paints lightness into the mask plane, whose values travel in the top byte of the row buffer.
    // The picture's selection is not consulted.
    void lay_in_channel(int row, int column, const uint32_t* item, int count) {
        const auto back = static_cast<int32_t>(lightness(pBSR->bkg_color));
        channel_->pb_get_mask(row, column, count, under_.data(), 3, false);
        for (int i = 0; i < count; ++i) {
            auto paint = static_cast<int32_t>(lightness(item[i]));
            if (tint_) paint = back + (((pBSR->grain_u16 >> 1) * (paint - back) + 16384) >> 15);
            uint32_t cover = 255 - (item[i] >> 24);
            if (use_opacity_) cover = cover * RIP_instance()->GetFloatCombineOpacity() >> 16;
            // Cover 128 becomes weight 16448, which moves a mask of 0 towards paint 200 to 100.
            // Full cover takes the paint directly.
            const auto mask = static_cast<int32_t>(under_[i] >> 24), weight = static_cast<int32_t>(cover * 257 >> 1);
            const int32_t laid = cover == 255 ? paint : mask + ((weight * (paint - mask) + 16384) >> 15);
            under_[i] = static_cast<uint32_t>(laid) << 24;
        }
        channel_->pb_put_mask(row, column, count, under_.data(), 3, false);
    }

    picture* target_;
    PictureView view_;
    // Null while the paint goes to the colour plane.
    IPictureDatabase* channel_ = nullptr;
    bool use_opacity_ = false, tint_ = false;
    std::vector<uint32_t> under_, selection_;
};

// A rectangle wholly outside comes back with its edges crossed or equal, which callers must test
// for.
Rect clipped(const Rect& r, const PictureView& view) {
    return {std::max<int16_t>(r.top, 0), std::max<int16_t>(r.left, 0), std::min(r.bottom, view.height),
            std::min(r.right, view.width)};
}

// The place of an item that keeps to a grid of such items.
int on_grid(int place, int size) { return static_cast<int>(DivideHalfUp(place, size)) * size; }

} // namespace

// False means nothing was painted, though sequential ranks may have stepped.
bool structured_clone_store(picture* target, const FixedPoint* position, uint32_t rank1, uint32_t rank2, uint32_t rank3,
                            uint16_t angle, Fixed scale, Rect* painted, bool advance, StructuredCloneParams& hose) {
    if (!hose.nozzle) return false;
    const PictureView nozzle = glbFunc.view_picture(hose.nozzle);
    const std::optional<Rect> item = choose_item(nozzle, hose, rank1, rank2, rank3, advance);
    if (!item) return false;
    ItemPainter painter(target);

    // Upright items at full size are copied without resampling, so their pixels stay exact.
    if (angle == 0 && scale == kFixedOne) {
        // The centre is rounded to a whole pixel: 10.5 becomes 11, and an item 5 high then starts
        // at 9.
        int top = ((position->v + 0x8000) >> 16) - hose.item_height / 2;
        int left = ((position->h + 0x8000) >> 16) - hose.item_width / 2;
        if (hose.align_to_grid) top = on_grid(top, hose.item_height), left = on_grid(left, hose.item_width);
        const Rect whole = {static_cast<int16_t>(top), static_cast<int16_t>(left),
                            static_cast<int16_t>(top + hose.item_height), static_cast<int16_t>(left + hose.item_width)};
        *painted = clipped(whole, painter.view());
        if (painted->top >= painted->bottom || painted->left >= painted->right) return false;
        painter.save_for_undo(*painted);
        std::vector<uint32_t> row(hose.item_width);
        for (int k = painted->top - top; k < painted->bottom - top; ++k) {
            // The whole item row is read anew each time, because lay() does its own cutting and
            // may tint the buffer.
            nozzle.color->pb_get(item->top + k, item->left, hose.item_width, row.data());
            painter.lay(top + k, left, row.data(), hose.item_width);
        }
    } else {
        TurnedClip clip{.item = *item, .h = position->h, .v = position->v, .scale = scale, .angle = angle};
        // The grid step shrinks and grows with the scale, and here the centre is what snaps: size
        // 20 at scale 1.5 makes steps of 30, so 50 moves to 60. The test on the scale also keeps
        // the step from being 0.
        if (hose.align_to_grid && scale >= 2) {
            const auto snapped = [&](Fixed place, int size) {
                const double step = size * (scale / 65536.0);
                return to_fixed(step * std::floor((place / 65536.0 + step / 2) / step));
            };
            clip.h = snapped(clip.h, hose.item_width);
            clip.v = snapped(clip.v, hose.item_height);
        }
        *painted = clipped(clip.bounds(), painter.view());
        if (painted->top >= painted->bottom || painted->left >= painted->right) return false;
        painter.save_for_undo(*painted);
        std::vector<uint32_t> row;
        IMip* mip = mip_of_picture(hose.nozzle);
        constexpr int kMostHalvings = 12;
        constexpr Fixed kHalf = kFixedOne / 2;
        // One level for each halving, to the nearest: scale 0.5 gives 1, 0.3 gives 2, and enlarged
        // items stay at 0.
        const int level =
            std::clamp(static_cast<int>(std::lround(std::log2(65536.0 / std::max(scale, 1)))), 0, kMostHalvings);
        // Finds the item's number again from its place, since the mip is asked by item.
        const int number = item->top / hose.item_height * std::max<int>(hose.columns, 1) + item->left / hose.item_width;
        // Not beyond the middle of the outermost pixels, where the next items mix in.
        const auto within = [&](Fixed place, int size) { return std::clamp(place, kHalf, size * kFixedOne - kHalf); };
        const auto sample = [&](Fixed x, Fixed y) {
            x = within(x - item->left * kFixedOne, hose.item_width);
            y = within(y - item->top * kFixedOne, hose.item_height);
            // The mip takes coordinates within the item, less half a pixel of its level, which is
            // 2 nozzle pixels at level 2. Without a mip the nozzle itself is sampled, so the
            // item's corner is added back.
            return mip ? mip->MipSample(x - (kHalf << level), y - (kHalf << level), level * kFixedOne, number)
                       : pb_get_tmap_alpha(nozzle, x + item->left * kFixedOne, y + item->top * kFixedOne);
        };
        clip.for_each_span(*painted, [&](const TurnedClip::Span& span) {
            row.resize(span.count);
            for (int i = 0; i < span.count; ++i)
                row[i] = sample(span.x + i * span.step_x, span.y + i * span.step_y);
            painter.lay(span.row, span.column, row.data(), span.count);
        });
    }
    glbFunc.zelkTouchCanvas();
    return true;
}
