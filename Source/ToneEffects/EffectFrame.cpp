/*
 * Carries an effect from the choice of its pixels to a committed change that can be undone.
 * run_effect lets choose_effect_target find the layer or canvas and build an EffectPass, then asks
 * and calls apply_effect, which opens an edit, runs the worker and commits when it finishes. The
 * worker in turn calls change_rows or read_rows, which bring it the pass's rows one at a time. A
 * pass's area is in the target's own pixels, so the target's offset is added or taken away where
 * document coordinates are needed.
 */
#include "Source/ToneEffects/EffectFrame.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/PicDB/DatabaseConversion.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/UndoneUnlessKept.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Display/DialogPreview.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Selections/SelectionState.h"
#include "Source/ToneEffects/EffectSources.h"

#include <algorithm>
#include <new>
#include <utility>
#include <vector>

Rect EffectPass::in_document() const {
    Rect r = area;
    OffsetRect(&r, target->offset_h, target->offset_v);
    return r;
}

Point EffectPass::document_place(int row) const {
    return {static_cast<int16_t>(row + target->offset_v), static_cast<int16_t>(area.left + target->offset_h)};
}

// --- Progress

EffectProgress::EffectProgress(const EffectPass& pass, ProgressTitle title) : shown_(!pass.preview && title.index) {
    // shown_ decides both this and the wk_done in the destructor, so a preview or a title of index
    // 0 does neither.
    if (shown_) wk_start(PStr(IndexedString(title.list, title.index)));
}

EffectProgress::~EffectProgress() {
    if (!shown_) return;
    wk_done();
    set_arrow_cursor();
}

bool EffectProgress::Report(double done) const { return !shown_ || !wk_fraction(done, true); }

// done_ grows when a stage is handed out, not when it ends, so ask for each just before its filter
// runs. With shares 0.25 and 0.75 the second call sets wk_offset to 0.25 and wk_stepfactor to
// 0.75.
void (*EffectProgress::Stage(float share))(float) {
    if (!shown_) return nullptr;
    wk_offset = done_;
    wk_stepfactor = share;
    done_ += share;
    return fracproc;
}

bool EffectProgress::Stopped() const { return shown_ && aborted; }

// --- Rows

namespace {

void read_row(const EffectPass& pass, int row, std::span<uint32_t> pixels) {
    read_wet_combined(pass.target, {false, row, pass.area.left, pass.width()}, pixels.data());
    if (pass.plane == EffectPlane::mask)
        read_mask_row(*pass.doc->get_selected_mask(), pass.document_place(row), pixels);
}

void write_row(const EffectPass& pass, int row, std::span<const uint32_t> pixels) {
    if (pass.plane == EffectPlane::mask)
        write_mask_row(*pass.doc->get_selected_mask(), pass.document_place(row), pixels);
    else
        pass.target->color_plane->pb_put(row, pass.area.left, pass.width(), pixels.data());
}

} // namespace

bool change_rows(const EffectPass& pass, const EffectProgress& progress, double from, const RowChange& change) {
    const auto width = static_cast<int16_t>(pass.width());
    std::vector<uint32_t> pixels(width), kept;
    uint32_t* shown = pass.preview ? preview_write_start() : nullptr;
    for (int16_t row = pass.area.top; row < pass.area.bottom; ++row) {
        read_row(pass, row, pixels);
        // The change works in place, so the old row must be copied before it for
        // restore_frisket_mask to put back what the selection shuts out.
        if (pass.masked) kept = pixels;
        change(row, pixels);
        if (pass.masked)
            restore_frisket_mask(pass.target, row, pass.area.left, width, pixels.data(), kept.data(),
                                 pass.plane == EffectPlane::transparency);
        if (shown) {
            if (pass.plane == EffectPlane::mask)
                for (uint32_t& pixel : pixels)
                    pixel = (pixel & 255) * 0x010101;
            std::ranges::copy(pixels, shown);
            shown += preview_write_next_scan(shown, width);
            continue;
        }
        write_row(pass, row, pixels);
        // With `from` at 0.5 and ten rows, the first reports 0.55 and the last 1. On a stop the
        // rows above are already written; the uncommitted edit in apply_effect takes them back.
        if (!progress.Report(from + (1 - from) * (row + 1 - pass.area.top) / pass.height())) return false;
    }
    if (shown) preview_write_end(shown, static_cast<int16_t>(pass.height()));
    return true;
}

bool change_rows(const EffectPass& pass, ProgressTitle title, const RowChange& change) {
    // The temporary lives until the full expression ends, so the window stays open for the whole
    // of the inner call.
    return change_rows(pass, EffectProgress(pass, title), 0, change);
}

bool read_rows(const EffectPass& pass, ProgressTitle title, const RowChange& look) {
    const EffectProgress progress(pass, title);
    std::vector<uint32_t> pixels(pass.width());
    for (int row = pass.area.top; row < pass.area.bottom; ++row) {
        read_row(pass, row, pixels);
        look(row, pixels);
        if (!progress.Report(double(row + 1 - pass.area.top) / pass.height())) return false;
    }
    return true;
}

// A layer's top byte tells how clear the pixel is: 0 is full paint, 255 none. Full paint hides the
// paper and needs no mixing.
static bool shows_paper(const EffectPass& pass, uint32_t pixel) {
    return pass.on_layer() && pass.plane == EffectPlane::colours && pixel >> 24;
}

uint32_t on_paper(const EffectPass& pass, uint32_t pixel) {
    if (!shows_paper(pass, pixel)) return pixel;
    // Times 257 stretches the byte over 16 bits: 255 gives 65535, all paper, and 128 gives 32896,
    // about half.
    return with_colour(pixel, RIP_mix_colors(pixel, pass.doc->paper_color, static_cast<uint16_t>((pixel >> 24) * 257)));
}

uint32_t off_paper(const EffectPass& pass, uint32_t pixel, uint32_t seen) {
    if (!shows_paper(pass, pixel)) return with_colour(pixel, seen);
    const int paint = 255 - static_cast<int>(pixel >> 24);
    // Without paint no colour could show as `seen`, so the pixel stays; elsewhere the paper's part
    // is taken out again, the reverse of on_paper.
    return paint == 0 ? pixel : with_colour(pixel, colour_off_ground(seen, pass.doc->paper_color, paint));
}

Rect with_paper_beside(const EffectPass& pass, int margin) {
    return pass.on_layer() ? grown_within(pass.area, margin, margin, pass.target->whole()) : pass.area;
}

Rect part_that_goes_on(const EffectPass& pass, int reach) {
    Rect part = pass.target->whole();
    const Rect paint = own_rect(*pass.target, pass.target->bounds), page = own_rect(*pass.target, pass.doc->bounds);
    if (!pass.on_layer() || pass.plane == EffectPlane::mask || !rects_overlap(paint, page)) return part;
    // Below 0 the paint stops inside the page and has a true edge; from `reach` on the filter
    // finds real paint beyond the page. With a reach of 8, paint from -3 and a page from 0 give 3,
    // so the part starts at 0.
    const auto ends_near = [reach](int beyond) { return beyond >= 0 && beyond < reach; };
    if (ends_near(page.top - paint.top)) part.top = page.top;
    if (ends_near(page.left - paint.left)) part.left = page.left;
    if (ends_near(paint.bottom - page.bottom)) part.bottom = page.bottom;
    if (ends_near(paint.right - page.right)) part.right = page.right;
    return part;
}

picture_database copy_to_filter(const EffectPass& pass, const Rect& area, int reach) {
    picture_database copy = scratch_plane(*pass.target);
    EffectPass all = pass;
    all.area = area;
    Rect part = common_part(area, part_that_goes_on(pass, reach));
    // Without an overlap nothing is extended, and the indices taken from `part` below stay inside
    // the row.
    if (EmptyRect(&part)) part = area;
    const int width = all.width();
    // A smaller top byte is more paint. On a tie the first wins, so a pixel's own colour goes
    // before the edge's.
    const auto fuller = [](uint32_t a, uint32_t b) { return a >> 24 <= b >> 24 ? a : b; };
    // First sideways here, then up and down in go_on: the edge rows are by then filled to their
    // full width, so the corners are covered too.
    read_rows(all, {}, [&](int row, std::span<uint32_t> pixels) {
        for (int x = area.left; x < part.left; ++x)
            pixels[x - area.left] = fuller(pixels[x - area.left], pixels[part.left - area.left]);
        for (int x = part.right; x < area.right; ++x)
            pixels[x - area.left] = fuller(pixels[x - area.left], pixels[part.right - 1 - area.left]);
        copy->pb_put(row, area.left, width, pixels.data());
    });
    std::vector<uint32_t> edge(width), line(width);
    const auto go_on = [&](int from, int first, int end) {
        copy->pb_get(from, area.left, width, edge.data());
        for (int row = first; row < end; ++row) {
            copy->pb_get(row, area.left, width, line.data());
            std::ranges::transform(line, edge, line.begin(), fuller);
            copy->pb_put(row, area.left, width, line.data());
        }
    };
    // With area rows 0 to 19 and a part from 3 up to 15, row 3 fills rows 0 to 2 and row 14 fills
    // rows 15 to 19, in the columns where it has more paint.
    go_on(part.top, area.top, part.top);
    go_on(part.bottom - 1, part.bottom, area.bottom);
    return copy;
}

picture_database copy_on_paper(const EffectPass& pass, const Rect& area, int reach) {
    // The paint is extended before the paper is mixed in, since afterwards the colours of clear
    // pixels would be the paper's and no longer black.
    picture_database copy = copy_to_filter(pass, area, reach);
    if (!pass.on_layer()) return copy;
    std::vector<uint32_t> pixels(RectWidthOf(area));
    for (int row = area.top; row < area.bottom; ++row) {
        copy->pb_get(row, area.left, RectWidthOf(area), pixels.data());
        std::ranges::transform(pixels, pixels.begin(), [&](uint32_t pixel) { return on_paper(pass, pixel); });
        copy->pb_put(row, area.left, RectWidthOf(area), pixels.data());
    }
    return copy;
}

picture_database scratch_plane(const picture& like, tile_data_type type) {
    picture_database plane;
    const uint32_t blank = type == kPixelData ? ~kColourBits : 0;
    if (!picture_database::new_database(plane, nullptr, like.width, like.height, blank, type, false, 0, 0))
        throw std::bad_alloc();
    return plane;
}

// --- The sequence

static bool stopped = false;

EffectPlane selected_plane(const canvas& doc) {
    const mask_entry* entry = doc.get_selected_mask();
    if (is_channel(entry) && entry->mask) return EffectPlane::mask;
    const bool transparency = entry && entry->kind == MaskKind::Transparency && doc.current_layer;
    return transparency ? EffectPlane::transparency : EffectPlane::colours;
}

std::optional<EffectPass> choose_effect_target(bool quiet) {
    stopped = false;
    canvas* doc = canvas::main_buffer;
    if (!doc) return {};
    const bool takes_more = takes_layer_for_piece(*doc);
    effect_target reach = is_selection_effect(doc);
    picture* target = doc;
    if (reach.on_layer) {
        cruiser* item = doc->current_layer;
        if (item->kind == CruiserKind::Group) {
            if (!quiet) show_hint(LayerHint::NoPixels);
            return {};
        }
        // The kind is tested first because the cast holds for a Layer alone. After a conversion
        // the reach is asked again, and the target is read from the document, not from `item`.
        if (item->kind != CruiserKind::Layer || static_cast<layer*>(item)->is_reference()) {
            if (!(quiet ? commit_to_floater(item) : commit_to_floater_dialog(item))) return {};
            reach = is_selection_effect(doc);
        }
        target = dynamic_cast<picture*>(doc->current_layer);
        if (!target) return {};
    }
    // From the document's pixels to the target's own, then cut to its planes: a left side of 100
    // on a layer offset by 30 becomes 70.
    Rect area = doc->effect_rect;
    OffsetRect(&area, -target->offset_h, -target->offset_v);
    const Rect planes = target->whole();
    if (!SectRect(&area, &planes, &area)) {
        if (!quiet) show_hint(LayerHint::NoPaint);
        return {};
    }
    return EffectPass{
        .doc = doc, .target = target, .area = area, .masked = !reach.whole_rect, .takes_more = takes_more};
}

std::optional<EffectPass> choose_effect_target(bool quiet, const std::function<bool(EffectPass&)>& agrees) {
    // Stands before the choice, so that it covers a conversion made there. Leaving without Keep,
    // also after a worker that failed inside `agrees`, undoes it.
    UndoneUnlessKept conversion;
    std::optional<EffectPass> pass = choose_effect_target(quiet);
    if (!pass || !agrees(*pass)) return {};
    conversion.Keep();
    return pass;
}

static bool work_or_say_why(const EffectWorker& work, const EffectPass& pass) {
    try {
        return work(pass);
    } catch (const std::bad_alloc&) {
        stop_alert(kNoMemoryMessage);
        return false;
    }
}

// A hint says why more has changed than was chosen, or nothing is to be seen as the layer has no paint, or is hidden.
static void tell_if_unexpected(const EffectPass& pass) {
    if (pass.takes_more) return show_hint(LayerHint::PieceMerged);
    tell_if_hidden(pass.target);
    if (!pass.on_layer() || pass.plane != EffectPlane::colours) return;
    std::vector<uint32_t> pixels(pass.width());
    for (int row = pass.area.top; row < pass.area.bottom; ++row) {
        read_row(pass, row, pixels);
        if (std::ranges::any_of(pixels, [](uint32_t pixel) { return top_byte(pixel) != kUnselected; })) return;
    }
    show_hint(LayerHint::NoPaint);
}

bool apply_effect(const Effect& effect, const EffectPass& chosen) {
    canvas& doc = *chosen.doc;
    const ScopedValue undo_off(doc.undo_off, doc.undo_off || !effect.command);
    const PixelTarget target = chosen.plane == EffectPlane::mask ? PixelTarget(doc, *doc.get_selected_mask())
                                                                 : PixelTarget(doc, *chosen.target);
    const bool covers = effect.changes_transparency || chosen.plane == EffectPlane::transparency;
    PixelEdit edit(target, DocumentRect(chosen.in_document()), effect.command,
                   covers ? PixelEdit::Covers : PixelEdit::Recolours);
    if (EmptyRect(&edit.area())) return false;
    edit.dry_first();
    if (open_undo_step && chosen.plane == EffectPlane::transparency) open_undo_step->mask_only = true;
    EffectPass pass = chosen;
    // The edit decides the area, in the document's pixels; working on the chosen one instead could
    // write where nothing was saved.
    pass.area = edit.area();
    OffsetRect(&pass.area, -pass.target->offset_h, -pass.target->offset_v);
    const bool finished = work_or_say_why(effect.work, pass);
    // The flag is cleared whatever the outcome, or it would still be set for the next effect. A
    // worker that finished all the same does not count as stopped, nor does one that failed by
    // itself.
    stopped = std::exchange(aborted, false) && !finished;
    if (!finished) return false;
    edit.commit();
    if (undo_stack_entry* step = effect.in_scripts ? nullptr : newest_undo_step(pass.doc)) step->commands = 0;
    if (effect.record) effect.record();
    if (effect.command) tell_if_unexpected(pass);
    return true;
}

bool effect_was_stopped() { return stopped; }

bool run_effect(const Effect& effect, bool playback) {
    const auto works = [&](EffectPass& pass) {
        // The plane is set before the question, so that a dialog works on the same one. The worker
        // runs inside the choice's `agrees`: if it fails, a layer converted for it goes back as
        // well.
        if (effect.changes_masks) pass.plane = selected_plane(*pass.doc);
        return (playback || !effect.ask || effect.ask(pass)) && apply_effect(effect, pass);
    };
    return choose_effect_target(playback, works).has_value();
}
