/*
 * Fills, clears and restores pixels in proportion to the selection, and carries out the Delete
 * command. The selection is the top byte of the document's own colour plane: kUnselected leaves a
 * pixel alone, 0 changes it fully, and values between mix old and new. under_selection walks a
 * plane beside that byte and passes both to a function given by the caller. For Delete,
 * CMDSelectionDelete deals with tools and hints, do_pixel_delete chooses between pixels, mask and
 * layers, and delete_selected_pixels does the edit and then drops the selection.
 */
#include "Source/Selections/MaskedPixels.h"

#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/MaskOperations.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/strokes/StrokeDriver.h"

namespace {

constexpr int16_t kFilling = 47; // in string list 1
constexpr uint32_t kClear = kUnselected << 24;

// Changes the cells of a plane that are selected at all, given the top byte of the document's pixel over each.
template <class Change>
void under_selection(picture& p, picture_database& plane, const Rect& r, bool progress, Change change) {
    // A picture without this plane is passed over, so callers need not test for it.
    if (!plane.valid() || !canvas::main_buffer) return;
    std::optional<ProgressScope> shown;
    if (progress) shown.emplace(kFilling);
    const int width = RectWidthOf(r);
    std::vector<uint32_t> row(width), selection(width);
    for (int y = r.top; y < r.bottom; ++y) {
        plane->pb_get(y, r.left, width, row.data());
        // The offsets turn the picture's pixels into the document's: with offset_h 40, pixel 10
        // lies under document pixel 50. The selection is read before the row is written, since the
        // plane may be the very one that holds it.
        canvas::main_buffer->color_plane->pb_get_extended(y + p.offset_v, r.left + p.offset_h, width, selection.data());
        for (int x = 0; x < width; ++x)
            if (top_byte(selection[x]) != kUnselected) row[x] = change(row[x], top_byte(selection[x]));
        plane->pb_put(y, r.left, width, row.data());
        if (progress) wk_fraction((y - r.top) / (1.0 * RectHeightOf(r)), false);
    }
}

// Moves a float cell towards the empty value: with empty -0.5, a cell of 1.5 and kept 51 the
// result is -0.5 + 2 * 51 / 255 = -0.1. With kept 0 the empty value comes out exactly.
auto floats_towards(float empty) {
    return [empty](uint32_t cell, uint32_t kept) {
        return std::bit_cast<uint32_t>(kept ? empty + (std::bit_cast<float>(cell) - empty) * kept / 255 : empty);
    };
}

void clear_other_planes(picture& p, const Rect& r) {
    if (p.kind == CruiserKind::WaterColor) {
        for (picture_database* dyes : {&p.depth_plane, &p.digital_wet_plane})
            under_selection(p, *dyes, r, false, [](uint32_t cell, uint32_t kept) {
                // Three fields of 10 bits share a cell, and each is scaled by kept / 256 on its
                // own: 800 with kept 128 becomes 400. The result can't outgrow its field, so
                // nothing spills into the next one.
                const auto dye = [&](int shift) { return (cell >> shift & 0x3FF) * kept >> 8 << shift; };
                return dye(20) | dye(10) | dye(0);
            });
        under_selection(p, p.wet_plane, r, false, floats_towards(0));
        return static_cast<water_color_layer&>(p).draw_R(&r, false);
    }
    if (p.kind == CruiserKind::LiquidInk) {
        under_selection(p, p.depth_plane, r, false, floats_towards(-0.5f));
        return static_cast<liquid_ink_layer&>(p).m2d_draw_R(&r);
    }
    // Only the low 16 bits are height, and they shrink towards the plane's constant value rather
    // than towards 0. With kept 128 the factor is 128 * 257 >> 2 = 8224, so a height 1000 above
    // the base ends 501 above it. The shift to 14 bits keeps the product within an int. At kept 0
    // the whole constant is stored, upper half included.
    under_selection(p, p.depth_plane, r, false, [&](uint32_t cell, uint32_t kept) {
        const uint32_t flat = p.depth_plane->GetConstValue();
        const int base = flat & 0xFFFF, height = static_cast<int>(cell & 0xFFFF) - base;
        return kept ? (cell & 0xFFFF0000) |
                          static_cast<uint16_t>(base + (static_cast<int>(kept * 257 >> 2) * height >> 14))
                    : flat;
    });
    // The scaling is done on what absorption_table gives for each colour byte, and density_table
    // turns the result back. The top byte stays unless the cell is fully selected, when all of it
    // becomes 0.
    under_selection(p, p.digital_wet_plane, r, false, [](uint32_t cell, uint32_t kept) {
        const auto thinned = [&](int shift) {
            return uint32_t{
                       HostInfoStorage::density_table[HostInfoStorage::absorption_table[cell >> shift & 255] * kept >>
                                                      8]}
                   << shift;
        };
        return kept && cell ? with_top_byte(thinned(16) | thinned(8) | thinned(0), top_byte(cell)) : 0;
    });
}

// The bits of `kept` stay in the current layer's pixels; the others are those of `value`.
void set_layer_bits(canvas* doc, const Rect* area, uint32_t kept, uint32_t value) {
    auto* item = dynamic_cast<picture*>(doc->current_layer);
    if (!item) return;
    Rect r = area ? *area : item->bounds;
    // The area comes in document pixels, but the plane is addressed in the layer's own.
    OffsetRect(&r, -item->offset_h, -item->offset_v);
    std::vector<uint32_t> row(RectWidthOf(r));
    for (int y = r.top; y < r.bottom; ++y) {
        item->color_plane->pb_get(y, r.left, RectWidthOf(r), row.data());
        for (uint32_t& pixel : row)
            pixel = (pixel & kept) | (value & ~kept);
        item->color_plane->pb_put(y, r.left, RectWidthOf(r), row.data());
    }
}

void delete_selected_pixels(canvas* doc, const PixelTarget& target) {
    // A layer loses its opacity, unless transparency is to be preserved; then, as in the picture
    // itself, the paper colour is filled in and the top byte stays.
    const bool clears = target.as_layer() && !get_prefs_preserve_transparency();
    PixelEdit edit(target, DocumentRect(doc->selection_bounds), target.mask() ? token_clear : token_backspace,
                   clears ? PixelEdit::Covers : PixelEdit::Recolours);
    const Rect r = target.mask() ? Rect(edit.area()) : Rect(edit.planes());
    if (target.mask())
        clear_mask_frisket(target.mask(), &r);
    else
        fill_picture_rect_mask(&target.pixels(), &r, clears ? kClear : doc->paper_color, clears, false);
    // The selection goes into the same undo step as the pixels, so this must come before the
    // commit and before the selection is removed.
    if (open_undo_step) add_undo_selection(doc);
    edit.commit();
    do_selection_remove(doc);
}

} // namespace

void fill_picture_rect_mask(picture* p, const Rect* area, uint32_t colour, bool blend, bool progress) {
    Rect r = p->whole();
    if (!SectRect(&r, area, &r)) return;
    const WaitCursor wait;
    // Before the colours, which on the canvas hold the selection.
    if (p->kind == CruiserKind::Layer) clear_other_planes(*p, r);
    const bool on_canvas = p == canvas::main_buffer;
    under_selection(*p, p->color_plane, r, progress, [&](uint32_t pixel, uint32_t kept) {
        // Stretches 0 to 255 over the full 16 bits: 255 * 257 = 65535.
        const auto weight = static_cast<uint16_t>(kept * 257);
        if (!blend) return with_top_byte(kept ? mix_colors(colour, pixel, weight) : colour, top_byte(pixel));
        // A clear layer pixel has no colour worth mixing, so it takes the new value whole, even
        // where it is only partly selected.
        if (kept == 0 || (!on_canvas && top_byte(pixel) == kUnselected)) return colour;
        if (on_canvas) return mix_colors_mask(colour, pixel, weight);
        const int from = top_byte(colour), towards = top_byte(pixel);
        // Only the opacity moves here and the pixel keeps its colour. Clearing (from 255) an
        // opaque pixel (towards 0) with kept 128 gives 255 + ((128 * -255 + 128) >> 8) = 128,
        // about half clear.
        return with_top_byte(pixel, from + ((static_cast<int>(kept) * (towards - from) + 128) >> 8));
    });
    // For watercolour and liquid ink this ends by drawing the layer, so it follows the colour
    // fill.
    if (p->kind != CruiserKind::Layer) clear_other_planes(*p, r);
}

// The top byte is only ever raised: with kept 55 a pixel at 100 goes to 200, while one at 230
// stays, so no pixel becomes more opaque.
void clear_floater_mask_frisket(picture* item, const Rect* area, bool progress) {
    if (Rect r = item->whole(); SectRect(&r, area, &r))
        under_selection(*item, item->color_plane, r, progress, [](uint32_t pixel, uint32_t kept) {
            return with_top_byte(pixel, std::max(top_byte(pixel), kUnselected - kept));
        });
}

// Needs a current document and an entry that has a mask. Values are raised to the selected amount
// and never lowered: 100 under an amount of 200 becomes 200, and 230 stays.
void clear_mask_frisket(mask_entry* entry, const Rect* area) {
    canvas* doc = canvas::main_buffer;
    const Rect extent = mask_extent(doc, *entry);
    Rect r = doc->whole();
    if (!SectRect(&r, area, &r) || !SectRect(&r, &extent, &r)) return;
    std::vector<uint8_t> row(RectWidthOf(r));
    std::vector<uint32_t> selection(row.size());
    for (int y = r.top; y < r.bottom; ++y) {
        get_mask_values(*entry->mask, extent, 0, y, r.left, row);
        doc->color_plane->pb_get(y, r.left, RectWidthOf(r), selection.data());
        for (size_t x = 0; x < row.size(); ++x)
            row[x] = std::max<uint8_t>(row[x], selected_amount(selection[x]));
        // The mask's rows and columns count from its extent, not from the document's corner.
        entry->mask->pixels->pb_put_mask_packed(y - extent.top, r.left - extent.left, RectWidthOf(r), row.data());
    }
}

// Keeps the top byte, so the layer's transparency is unchanged; the function below does the
// reverse and keeps the colour.
void fill_floating_selection(canvas* doc, const Rect* r, uint32_t colour) {
    set_layer_bits(doc, r, ~kColourBits, colour);
}

void clear_floating_selection_mask(canvas* doc, const Rect* r) { set_layer_bits(doc, r, kColourBits, 0); }

void under_mask(picture* p, const Rect* r) {
    const undo_stack_entry* step = newest_undo_step(canvas::main_buffer);
    // Without saved colours in the newest step there is nothing to bring back, and the pixels stay
    // as they are.
    if (!step || !step->color.valid() || EmptyRect(r)) return;
    const int16_t width = RectWidth(r);
    std::vector<uint32_t> row(width), old(width);
    for (int16_t y = r->top; y < r->bottom; ++y) {
        p->color_plane->pb_get(y, r->left, width, row.data());
        // Takes the old row from the step, with the current plane at hand for what the step
        // doesn't hold; the row is then merged according to the selection and written back.
        step->color->pb_get_combined(p->color_plane, y, r->left, width, old.data());
        restore_frisket_mask(p, y, r->left, width, row.data(), old.data(), true);
        p->color_plane->pb_put(y, r->left, width, row.data());
    }
}

void do_pixel_delete(canvas* doc, bool floaters_only, bool include_floaters) {
    if (!doc) return;
    if (IsLayerLocked()) return show_hint(LayerHint::Locked);
    // The commands called below would otherwise record themselves; CMDSelectionDelete records one
    // token for the whole.
    const RecordingPause pause;
    // When layers are to go first, both pixel branches are skipped, even if there is a selection.
    // With floaters_only and no floating layer, nothing happens.
    const bool layers_first = floaters_only || (include_floaters && is_floating(doc));
    const std::optional<PixelTarget> target = PixelTarget::Current(*doc);
    if (!layers_first && target && is_selection(doc, nullptr)) {
        delete_selected_pixels(doc, *target);
    } else if (!layers_first && target && target->mask()) {
        clear_the_mask();
    } else if (is_floating(doc)) {
        delete_layers(doc, token_backspace);
    }
}

void CMDSelectionDelete(const CMDParams&) {
    if (delete_with_shape_tool()) return;
    canvas* doc = canvas::main_buffer;
    if (Tessary::Umbrane::Tools::CToolSelector::CurrentTool() == ToolNumber::PathAdjuster) return clear_out_frisket();
    constexpr int16_t kSelectFirst = 308, kWentWhole = 362;
    const bool selected = is_selection(doc, nullptr);
    // The empty arm covers the case of no document, where there is nowhere to show a hint.
    if (!selected && !is_floating(doc)) return doc ? show_hint(kSelectFirst) : void();
    tell_what_selection_takes(*doc);
    // The selection went with the last Delete, which is easily missed when the same part is to go from the next layer.
    if (!selected && !is_channel(doc->get_selected_mask()) && check_last_undo(kUndoPixels, token_backspace))
        show_hint(kWentWhole);
    // Comes after the hint above, which asks about the last undo step; the deletion may put a new
    // one in its place.
    do_pixel_delete(doc, false, false);
    rec_token(token_backspace);
}
