#include "Source/ToneEffects/Fade.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"

namespace {

int16_t undo_percentage = 50;
constexpr token_field kFields[] = {{nullptr, kShortField, 0, 0, 100, {104}}};
constexpr uint32_t kDry = 0xFFFFFF; // in the plane of wet paint

picture& picture_of(const undo_stack_entry& step) { return step.target ? *step.target : *step.canvas; }
bool is_wet(const picture& p) { return p.kind == CruiserKind::WaterColor; }
IPictureDatabase* saved_plane(const undo_stack_entry& step) { return is_wet(picture_of(step)) ? step.wet : step.color; }
IPictureDatabase* live_plane(const picture& p) { return is_wet(p) ? p.wet_plane : p.color_plane; }
uint16_t weight_of(double fraction) { return Truncate<uint16_t>(fraction * 65535 + 0.5); }

undo_stack_entry* step_to_fade() {
    if (!canvas::main_buffer) return nullptr;
    done_with_undo();
    undo_stack_entry* step = newest_undo_step(canvas::main_buffer);
    if (!step || step->kind != kUndoPixels || step->mask_only || !saved_plane(*step)) return nullptr;
    const picture& p = picture_of(*step);
    return !step->layer_step || (p.height == step->saved_size[0] && p.width == step->saved_size[1]) ? step : nullptr;
}

// What the step can give back within the document, in its picture's own pixels.
Rect partial_undo_rect(const undo_stack_entry& step) {
    const picture& p = picture_of(step);
    Rect r = saved_plane(step)->GetUndoneRect(), page = step.canvas->whole();
    OffsetRect(&page, -p.offset_h, -p.offset_v);
    SectRect(&r, &page, &r);
    return r;
}

// Transparency fades with the colours; the selection does not.
void blend(const picture& p, std::span<uint32_t> pixels, const uint32_t* saved, uint16_t weight) {
    for (uint32_t& pixel : pixels) {
        const uint32_t before = *saved++;
        if (!p.is_document && !is_wet(p))
            pixel = mix_colors_mask(pixel, before, weight);
        else if (!is_wet(p) || pixel != kDry)
            pixel = with_colour(pixel, RIP_mix_colors(pixel, before, weight));
    }
}

bool partial_undo_preview(const EffectPass& pass) {
    std::vector<uint32_t> saved(pass.width());
    return change_rows(pass, {}, [&](int row, std::span<uint32_t> pixels) {
        pb_get_xundo(pass.doc, static_cast<int16_t>(row), pass.area.left, static_cast<int16_t>(pass.width()),
                     saved.data());
        if (is_wet(*pass.target)) {
            live_plane(*pass.target)->pb_get(row, pass.area.left, pass.width(), pixels.data());
            for (size_t i = 0; i < saved.size(); ++i)
                saved[i] = !pixels[i] ? 0 : saved[i] ? saved[i] : kDry;
        }
        blend(*pass.target, pixels, saved.data(), weight_of(undo_percentage / 100.0f));
    });
}

void blend_saved_tiles(const undo_stack_entry& step, uint16_t weight) {
    constexpr int16_t kFading = 99;
    const ProgressScope progress(kFading);
    IPictureDatabase *saved = saved_plane(step), *live = live_plane(picture_of(step));
    const int columns = saved->GetXTiles(), tiles = columns * saved->GetYTiles();
    std::vector<uint32_t> now(kTileSide * kTileSide), before(now.size());
    for (int i = 0; i < tiles; ++i) {
        if (!saved->GetTileControl(i)->IsUndone()) continue;
        Rect tile{0, 0, kTileSide, kTileSide};
        OffsetRect(&tile, i % columns * kTileSide, i / columns * kTileSide);
        live->pb_get_rect(&tile, now.data());
        saved->pb_get_rect(&tile, before.data());
        blend(picture_of(step), now, before.data(), weight);
        live->pb_put_rect(&tile, now.data());
        wk_fraction(double(i + 1) / tiles, false);
    }
}

struct FadeDialog : EffectDialog {
    explicit FadeDialog(const EffectPass& pass)
        : EffectDialog(26, pass, partial_undo_preview, {.changes_transparency = true}) {
        constexpr int16_t kAmount = 4, kTitle = 64;
        RestoreOnCancel(undo_percentage);
        AddSlider(
            kAmount, 0, 1, kTitle, percent_sign_report_proc, [] { return undo_percentage / 100.0; },
            [](double share) { undo_percentage = RoundHalfUp<int16_t>(share * 100); });
    }
};

void fade() {
    if (partial_undo(undo_percentage / 100.0f)) rec_fields(token_fade, kFields, &undo_percentage);
}

} // namespace

bool partial_undo(double fraction) {
    undo_stack_entry* step = step_to_fade();
    if (!step) return false;
    const KeepUndoStep keep(step);
    const WaitCursor busy;
    blend_saved_tiles(*step, weight_of(fraction));
    picture& p = picture_of(*step);
    if (is_wet(p)) static_cast<water_color_layer&>(p).draw_R(nullptr, false);
    if (p.kind == CruiserKind::LiquidInk) static_cast<liquid_ink_layer&>(p).m2d_draw_R(nullptr);
    if (!p.is_document) recompute_mask_bounds(static_cast<layer*>(&p), true); // what was erased comes back
    inval_picture_rect(step->canvas, nullptr);
    step->canvas->dirty = true;
    return true;
}

void do_fade() {
    const undo_stack_entry* step = step_to_fade();
    if (!step) return;
    const EffectPass pass{step->canvas, &picture_of(*step), partial_undo_rect(*step)};
    if (!EmptyRect(&pass.area) && FadeDialog(pass).DoModal()) fade();
}

bool proc_fade(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    int16_t percentage = 0;
    if (!handle_fields(token_fade, kFields, &percentage, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    undo_percentage = percentage;
    fade();
    return true;
}
