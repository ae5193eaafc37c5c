/*
 * Fades the last change by mixing the picture's present pixels with those saved in the newest undo
 * step. step_to_fade picks and checks that step, fading_planes says which planes its kind of
 * picture mixes and how, and blend_saved_tiles writes the mixture into the live planes. The saved
 * planes are only read here. The dialog and the script handler both leave their percentage in
 * undo_percentage and end in fade, which records the command when partial_undo succeeds. The
 * preview has its own path, working on rows of pixels rather than on the planes.
 */
#include "Source/ToneEffects/Fade.h"

#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/MaskedPixels.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"

#include <bit>
#include <cmath>

namespace {

// In percent, where 100 gives back the saved pixels in full. It lasts between calls, so the dialog
// opens with the amount used last, whether by hand or by a script.
int16_t undo_percentage = 50;
constexpr token_field kFields[] = {{nullptr, kShortField, 0, 0, 100, {303}}};

// A step without a target belongs to the canvas itself.
picture& picture_of(const undo_stack_entry& step) { return step.target ? *step.target : *step.canvas; }

// Transparency fades with the colours; the selection does not.
uint32_t mix_on_canvas(uint32_t now, uint32_t before, uint16_t weight) {
    return with_colour(now, RIP_mix_colors(now, before, weight));
}

uint32_t mix_dyes(uint32_t now, uint32_t before, uint16_t weight) {
    const dyePixel from(now), to(before);
    // A rounded weighted mean, 32767 being half the divisor. With components up to 65535 the sum
    // peaks at 65535 * 65535 + 32767 = 4294868992, which still fits in 32 bits.
    const auto mixed = [=](uint32_t a, uint32_t b) { return (a * (65535u - weight) + b * weight + 32767) / 65535; };
    dyePixel dye;
    dye.Store(mixed(from.GetCyan(), to.GetCyan()), mixed(from.GetMagenta(), to.GetMagenta()),
              mixed(from.GetYellow(), to.GetYellow()));
    return dye.Get();
}

// The cells hold the bits of floats, so they are reinterpreted and not converted. std::lerp is
// exact at both ends: weight 0 gives now and weight 65535 gives before.
uint32_t mix_floats(uint32_t now, uint32_t before, uint16_t weight) {
    return std::bit_cast<uint32_t>(
        std::lerp(std::bit_cast<float>(now), std::bit_cast<float>(before), static_cast<float>(weight) / 65535));
}

// Relief uses the whole 32 bits of a cell, so the products need 64. From 100 towards 200 at weight
// 32768 the result is 150.
uint32_t mix_relief(uint32_t now, uint32_t before, uint16_t weight) {
    return static_cast<uint32_t>((uint64_t{now} * (65535u - weight) + uint64_t{before} * weight + 32767) / 65535);
}

// Wet paint on the canvas and on plain layers: what each channel lets through, and 0 where there is none.
uint32_t mix_wet_paint(uint32_t now, uint32_t before, uint16_t weight) {
    // Full weight and unchanged cells return the saved value itself, so neither picks up errors
    // from the two tables and the truncating division below.
    if (weight == 65535 || now == before) return before;
    using Tables = HostInfoStorage;
    uint32_t mixed = 0;
    for (const int shift : {0, 8, 16}) {
        const auto absorbed = [=](uint32_t cell) -> uint32_t {
            return cell ? Tables::absorption_table[cell >> shift & 255] : 0;
        };
        // The mean is taken of the absorptions, not of the channel values, and density_table turns
        // it back into a channel value.
        mixed |=
            uint32_t{Tables::density_table[(absorbed(now) * (65535u - weight) + absorbed(before) * weight) / 65535]}
            << shift;
    }
    // Where there is no wet paint now, the saved cell supplies what lies outside the three colour
    // channels, since a cell of 0 has nothing to give.
    return with_colour(now ? now : before, mixed);
}

// Wet layers make their colours from other planes.
struct FadingPlane {
    // Pointers to members, so that one table serves any step and picture: saved names the plane in
    // the undo step, live its counterpart in the picture.
    picture_database undo_stack_entry::*saved;
    picture_database picture::*live;
    uint32_t (*mix)(uint32_t now, uint32_t before, uint16_t weight);
};
// The same plane holds different things by kind of picture: depth is relief on the canvas and on
// plain layers, dyes in watercolour and floats in liquid ink. A wrong pairing would mix the bits
// as the wrong type. The two wet kinds list no colour plane, because partial_undo redraws their
// colours after the mixing. The tables are static, so the returned span stays valid.
std::span<const FadingPlane> fading_planes(const picture& p) {
    using Step = undo_stack_entry;
    static constexpr FadingPlane kCanvas[] = {{&Step::color, &picture::color_plane, mix_on_canvas},
                                              {&Step::depth, &picture::depth_plane, mix_relief},
                                              {&Step::digital_wet, &picture::digital_wet_plane, mix_wet_paint}};
    static constexpr FadingPlane kLayer[] = {{&Step::color, &picture::color_plane, mix_paint},
                                             {&Step::depth, &picture::depth_plane, mix_relief},
                                             {&Step::digital_wet, &picture::digital_wet_plane, mix_wet_paint}};
    static constexpr FadingPlane kWatercolour[] = {{&Step::depth, &picture::depth_plane, mix_dyes},
                                                   {&Step::digital_wet, &picture::digital_wet_plane, mix_dyes},
                                                   {&Step::wet, &picture::wet_plane, mix_floats}};
    static constexpr FadingPlane kInk[] = {{&Step::depth, &picture::depth_plane, mix_floats},
                                           {&Step::wet, &picture::wet_plane, mix_paint}};
    if (p.is_document) return kCanvas;
    if (p.kind == CruiserKind::WaterColor) return kWatercolour;
    if (p.kind == CruiserKind::LiquidInk) return kInk;
    return kLayer;
}

// Maps 0 to 1 onto 0 to 65535, rounded: 0.5 gives 32768. A fraction outside that range would not
// fit the 16 bits.
uint16_t weight_of(double fraction) { return Truncate<uint16_t>(fraction * 65535 + 0.5); }

// Returns null unless the newest step holds colour pixels, and more than a change of the mask; a
// locked picture also brings up a hint. Both CMDFade and partial_undo call it, so the step is
// looked up and checked again after the dialog has closed.
undo_stack_entry* step_to_fade() {
    if (!canvas::main_buffer) return nullptr;
    done_with_undo();
    undo_stack_entry* step = newest_undo_step(canvas::main_buffer);
    if (!step || step->kind != kUndoPixels || step->mask_only || !step->color.valid()) return nullptr;
    const picture& p = picture_of(*step);
    if (is_locked(&p)) return show_hint(LayerHint::Locked), nullptr;
    // Tiles are matched by position, so the size saved with a layer step has to cover the layer as
    // it is now.
    return !step->layer_step || step->saved_size.is_as_large_as(p) ? step : nullptr;
}

// What the step can give back within the document, in its picture's own pixels.
Rect partial_undo_rect(const undo_stack_entry& step) {
    const picture& p = picture_of(step);
    Rect r{}, page = step.canvas->whole();
    // Brings the page into the picture's own coordinates: for a layer with offset_h 30 the page's
    // left edge lies at -30.
    OffsetRect(&page, -p.offset_h, -p.offset_v);
    for (const FadingPlane& plane : fading_planes(p))
        if (IPictureDatabase* saved = step.*plane.saved) {
            const Rect changed = saved->GetUndoneRect();
            UnionRect(&r, &changed, &r);
        }
    SectRect(&r, &page, &r);
    return r;
}

// Ink that is lower covers less, and is never lighter.
void lower_ink(const liquid_ink_layer& ink, int row, int left, std::span<uint32_t> pixels, uint16_t weight) {
    // Previews ink through its depth, since its colours follow from that. A pixel is cleared once
    // the mixed depth is no more than the threshold: with depth 0.8 now, 0 before and half weight,
    // the mixture is about 0.4, so a threshold of 0.5 clears it. Other pixels stay as they are.
    const undo_stack_entry* step = newest_undo_step(canvas::main_buffer);
    if (!step || !step->depth.valid()) return;
    const int count = static_cast<int>(pixels.size());
    std::vector<uint32_t> now(count), before(count);
    ink.depth_plane->pb_get(row, left, count, now.data());
    step->depth->pb_get_combined(ink.depth_plane, row, left, count, before.data());
    for (size_t i = 0; i < pixels.size(); ++i)
        if (std::bit_cast<float>(mix_floats(now[i], before[i], weight)) <= ink.parameters.threshold)
            pixels[i] = kClearPixel;
}

// The pane shows the relief that the picture has: while this lives, that is what will be left of it.
class FadedRelief {
public:
    // Writes the faded relief into the live depth plane, after keeping the present one for the
    // destructor. Other kinds of layer are left out because their depth plane holds dyes or
    // floats, which mix_relief would garble. The member relief is set only after all the checks,
    // so it also tells the destructor whether there is anything to put back.
    FadedRelief(const EffectPass& pass, uint16_t weight) : area(pass.area) {
        const undo_stack_entry* step = newest_undo_step(canvas::main_buffer);
        const bool has_relief = pass.target->is_document || pass.target->kind == CruiserKind::Layer;
        if (!has_relief || !step || !step->depth.valid() || !pass.target->depth_plane.valid()) return;
        relief = pass.target->depth_plane;
        kept.resize(static_cast<size_t>(pass.width()) * pass.height());
        relief->pb_get_rect(&area, kept.data());
        std::vector<uint32_t> row(pass.width());
        const uint32_t* now = kept.data();
        for (int y = area.top; y < area.bottom; ++y, now += row.size()) {
            step->depth->pb_get_combined(relief, y, area.left, pass.width(), row.data());
            std::transform(now, now + row.size(), row.begin(), row.begin(),
                           [=](uint32_t a, uint32_t b) { return mix_relief(a, b, weight); });
            relief->pb_put(y, area.left, pass.width(), row.data());
        }
    }
    // A copy would write the kept relief back a second time, perhaps over later changes.
    FadedRelief(const FadedRelief&) = delete;
    FadedRelief& operator=(const FadedRelief&) = delete;
    ~FadedRelief() {
        if (relief.valid()) relief->pb_put_rect(&area, kept.data());
    }

private:
    const Rect area;
    picture_database relief;
    std::vector<uint32_t> kept;
};

// Fills the pane from the present pixels and the saved ones. The relief object has to outlive
// change_rows, so that the faded relief is in place for all the rows and the real one returns
// afterwards. A watercolour layer is previewed by mixing its colours, while partial_undo mixes its
// dyes and wetness.
bool partial_undo_preview(const EffectPass& pass) {
    std::vector<uint32_t> saved(pass.width());
    const uint16_t weight = weight_of(undo_percentage / 100.0f);
    const FadedRelief relief(pass, weight);
    return change_rows(pass, {}, [&](int row, std::span<uint32_t> pixels) {
        pb_get_xundo(pass.doc, static_cast<int16_t>(row), pass.area.left, static_cast<int16_t>(pass.width()),
                     saved.data());
        if (pass.target->kind == CruiserKind::LiquidInk)
            return lower_ink(static_cast<const liquid_ink_layer&>(*pass.target), row, pass.area.left, pixels, weight);
        std::ranges::transform(pixels, saved, pixels.begin(), [&](uint32_t now, uint32_t before) {
            return (pass.on_layer() ? mix_paint : mix_on_canvas)(now, before, weight);
        });
    });
}

// Mixes one plane in place, a whole tile at a time, and does nothing when either side lacks the
// plane.
void blend_saved_tiles(const undo_stack_entry& step, const FadingPlane& plane, uint16_t weight) {
    constexpr int16_t kFading = 99;
    IPictureDatabase *saved = step.*plane.saved, *live = picture_of(step).*plane.live;
    if (!saved || !live) return;
    const ProgressScope progress(kFading);
    const int columns = saved->GetXTiles(), tiles = columns * saved->GetYTiles();
    std::vector<uint32_t> now(kTileSide * kTileSide), before(now.size());
    for (int i = 0; i < tiles; ++i) {
        // Tiles without this mark are skipped, so their live pixels stay untouched.
        if (!saved->GetTileControl(i)->IsUndone()) continue;
        Rect tile{0, 0, kTileSide, kTileSide};
        // Tiles are numbered row by row: with 5 columns, tile 7 lies in column 2 of row 1.
        OffsetRect(&tile, i % columns * kTileSide, i / columns * kTileSide);
        live->pb_get_rect(&tile, now.data());
        saved->pb_get_rect(&tile, before.data());
        std::ranges::transform(now, before, now.begin(),
                               [&](uint32_t a, uint32_t b) { return plane.mix(a, b, weight); });
        live->pb_put_rect(&tile, now.data());
        // The result is ignored and the loop runs to its end, so a picture is not left with only
        // some of its tiles faded.
        wk_fraction(double(i + 1) / tiles, false);
    }
}

struct FadeDialog : EffectDialog {
    explicit FadeDialog(const EffectPass& pass)
        : EffectDialog(26, pass, partial_undo_preview, {.changes_transparency = true}) {
        constexpr int16_t kAmount = 4, kTitle = 64;
        // The slider writes straight into undo_percentage, where the preview reads it, so Cancel
        // has to bring back the earlier amount.
        RestoreOnCancel(undo_percentage);
        AddSlider(
            kAmount, 0, 1, kTitle, percent_sign_report_proc, [] { return undo_percentage / 100.0; },
            [](double share) { undo_percentage = RoundHalfUp<int16_t>(share * 100); });
    }
};

// A fade that found no usable step is not recorded.
void fade() {
    if (partial_undo(undo_percentage / 100.0f)) rec_fields(token_fade, kFields, &undo_percentage);
}

} // namespace

bool partial_undo(double fraction) {
    undo_stack_entry* step = step_to_fade();
    if (!step) return false;
    forget_redo(*step->canvas); // those steps hold pixels from before
    const KeepUndoStep keep(step);
    const WaitCursor busy;
    picture& p = picture_of(*step);
    // The planes come first, since everything below is derived from them.
    for (const FadingPlane& plane : fading_planes(p))
        blend_saved_tiles(*step, plane, weight_of(fraction));
    if (p.digital_wet) p.digital_wet->SetWetRect(&p); // the effect had dried it
    // Watercolour has no colour mixed above, so its colours are drawn anew from the mixed planes.
    // The lights of its water ways then move by the same fraction towards those saved, if the step
    // has them, before the water is found again.
    if (p.kind == CruiserKind::WaterColor) {
        auto& layer = static_cast<water_color_layer&>(p);
        layer.draw_R(nullptr, false);
        WaterWays ways = layer.Ways();
        if (step->water_ways) ways.FadeLights(*step->water_ways, fraction);
        layer.FindWater(ways);
    }
    if (p.kind == CruiserKind::LiquidInk) static_cast<liquid_ink_layer&>(p).m2d_draw_R(nullptr);
    if (!p.is_document) recompute_mask_bounds(static_cast<layer*>(&p), true); // what was erased comes back
    inval_picture_rect(step->canvas, nullptr);
    step->canvas->dirty = true;
    return true;
}

void CMDFade(const CMDParams&) {
    const undo_stack_entry* step = step_to_fade();
    if (!step) return;
    const EffectPass pass{step->canvas, &picture_of(*step), partial_undo_rect(*step)};
    // Without a changed area inside the document no dialog opens. The picture is faded for good
    // only after the dialog is accepted.
    if (!EmptyRect(&pass.area) && FadeDialog(pass).DoModal()) fade();
}

bool proc_fade(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Read into a local first, so that modes other than playing leave the dialog's amount alone.
    int16_t percentage = 0;
    if (!handle_fields(token_fade, kFields, &percentage, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    undo_percentage = percentage;
    // The result is dropped: a script goes on even when there was nothing to fade.
    fade();
    return true;
}
