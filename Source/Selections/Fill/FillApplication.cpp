/*
 * Paints the current fill source into an area, a selection or a searched region, and works out
 * which of these a bucket click means. fillmain picks the case: regions and cels go to
 * fill_region, which searches from the seed and hands the marked pixels to the bitset fills; the
 * others go to fill_through, which fill_area shares. There an AreaPainter mixes row after row,
 * either into a PixelEdit for the document or into a dialog's preview. The globals bucket and
 * fill_with steer the work, and a false result travels up to fillmain, which shows the alert.
 */
#include "Source/Selections/Fill/FillApplication.h"

#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Display/DialogPreview.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/FillBitset.h"
#include "Source/Selections/Fill/SeedFill.h"
#include "Source/Selections/SelectionState.h"

bucket_settings bucket;

namespace {

constexpr uint32_t kFullOpacity = 65535;
constexpr int16_t kClick = token_umbrane3_paintbucket_down;

// Holds the source and two row buffers, which Fetch fills and Paint and Level share. So a painter
// serves one row at a time, and Level must follow Paint for that same row.
class AreaPainter {
public:
    // An opacity of 1 would give 65536, one more than the 16 bits that mix_colors takes, hence the
    // cap; 0.5 gives 32768.
    AreaPainter(const PixelTarget& target, const Rect& area, Through through, double opacity)
        : source(area), covers(target.as_layer() && !get_prefs_preserve_transparency()), doc(target.document()),
          through(through), opacity(std::min(Truncate<uint32_t>(opacity * kFixedOne + 0.5), kFullOpacity)) {}

    void Paint(int y, int x, std::span<uint32_t> row) {
        Fetch(y, x, row.size());
        // Paint that covers may turn clear pixels into painted ones. Otherwise only the colour is
        // mixed and the old top byte is put back.
        for (size_t i = 0; i < row.size(); ++i)
            if (const uint32_t amount = Amount(i); amount && opacity)
                row[i] = covers ? laid_over(row[i], colours[i], Scaled(amount))
                                : with_top_byte(Mixed(row[i], colours[i], amount), top_byte(row[i]));
    }

    void Paint(int y, int x, std::span<uint8_t> row) {
        Fetch(y, x, row.size());
        for (size_t i = 0; i < row.size(); ++i)
            if (const uint32_t amount = Amount(i))
                row[i] = static_cast<uint8_t>(Mixed(row[i], fill_luminance(colours[i]), amount));
    }

    // After the row has been painted.
    void Level(const PixelTarget& target, int y, int x) {
        // The colours have been used by now, so their buffer tells level_under_fill how much of
        // the old surface stays: 0 under full paint, 255 where nothing was laid.
        for (size_t i = 0; i < colours.size(); ++i)
            colours[i] = with_top_byte(0, 255 - Scaled(Amount(i)));
        level_under_fill(target, y, x, colours);
    }

    const FillSource source;
    const bool covers;

private:
    void Fetch(int y, int x, size_t count) {
        colours.resize(count);
        source.Get(y, x, colours);
        // Without a selection to read, the second buffer is left alone; Amount doesn't look at it
        // then.
        if (through == Through::everything) return;
        selection.resize(count);
        doc.color_plane->pb_get_extended(y, x, static_cast<int>(count), selection.data());
    }

    uint32_t Amount(size_t i) const {
        if (through == Through::everything) return 255;
        // In the colour plane the top byte counts what is not selected, so it serves unchanged for
        // the outside.
        return through == Through::selection ? selected_amount(selection[i]) : top_byte(selection[i]);
    }

    // Joins selection and opacity in one byte. At half opacity a full amount becomes (255 * 32768
    // + 32768) >> 16 = 128, the same as 32768 >> 8 gives without a selection.
    uint32_t Scaled(uint32_t amount) const {
        if (through == Through::everything) return opacity >> 8;
        return opacity == kFullOpacity ? amount : (amount * opacity + 32768) >> 16;
    }

    uint32_t Mixed(uint32_t old, uint32_t colour, uint32_t amount) const {
        if (opacity < kFullOpacity) colour = mix_colors(old, colour, static_cast<uint16_t>(opacity));
        // Times 257 stretches a byte to 16 bits, 255 to 65535. The opacity has already gone into
        // the colour above, so the two weights multiply.
        return amount == 255 ? colour : mix_colors(old, colour, static_cast<uint16_t>(amount * 257));
    }

    canvas& doc;
    Through through;
    uint32_t opacity;
    std::vector<uint32_t> colours, selection;
};

// Paints over a copy of what lies in the preview's clip, so the document stays as it is and no
// undo step begins. Only Paint is called, so relief isn't levelled here.
void paint_preview(const PixelTarget& target, AreaPainter& painter) {
    picture* shown = nullptr;
    Rect r;
    preview_clip_rect(&shown, &r, false);
    if (!shown || EmptyRect(&r)) return;
    // The clip comes in the shown picture's coordinates, while reading and painting take those of
    // the document.
    OffsetRect(&r, shown->offset_h, shown->offset_v);
    std::vector<uint8_t> values(RectWidthOf(r));
    uint32_t* row = preview_write_start();
    for (int y = r.top; y < r.bottom; ++y) {
        // A mask is painted as bytes in a row of its own, then turned into greys; pixels are
        // painted right in the preview's row.
        if (target.mask()) {
            target.read(y, r.left, std::span(values));
            painter.Paint(y, r.left, std::span(values));
            std::ranges::transform(values, row, compute_gray_color);
        } else {
            target.read(y, r.left, std::span(row, values.size()));
            painter.Paint(y, r.left, std::span(row, values.size()));
        }
        row += preview_write_next_scan(row, RectWidthOf(r));
    }
    preview_write_end(row, RectHeightOf(r));
}

// A layer that is one sheet of paint hides the relief below it, which its own has added to so far. A glaze doesn't.
void lay_over_relief(layer& filled) {
    if (depth_method_of(filled) != Renderer::kAddDepth || filled.method != kCombineDefault) return;
    // The undo step has to keep the old methods before the next line changes them.
    if (open_undo_step) keep_layer_methods(&filled);
    set_composite_depth_method(filled.depth_method = Renderer::kReplaceDepth);
}

// True also when the area misses the page and nothing is painted. False means that the source
// didn't start, which is found out before a PixelEdit exists, so no step is left behind.
bool fill_through(const PixelTarget& target, Rect area, Point centre, Through through, double opacity, bool preview,
                  int16_t command) {
    canvas& doc = target.document();
    const Rect page = doc.whole();
    if (!SectRect(&area, &page, &area)) return true;
    // The gradient's extents are set before AreaPainter builds its FillSource, and from the area
    // as clipped to the page.
    if (fill_with == kFillGradient) {
        if (through == Through::selection)
            frisketextents(area, centre, doc);
        else
            rectextents(area, centre);
    }
    // One colour for all of a layer's mask hides or shows what lies beyond the page, too.
    const bool all_of_mask =
        target.mask() && fill_with == kFillColour && through == Through::everything && EqualRect(&area, &page);
    if (all_of_mask) area = target.extent();
    AreaPainter painter(target, area, through, opacity);
    if (!painter.source.started) return false;
    if (preview) return paint_preview(target, painter), true;
    PixelEdit edit(target, DocumentRect(area), command,
                   painter.covers || target.mask() ? PixelEdit::Covers : PixelEdit::Recolours);
    edit.dry_first();
    const auto paint = [&](int y, auto row) {
        painter.Paint(y, edit.area().left, row);
        painter.Level(target, y, edit.area().left);
    };
    // A mask has one byte for each place, hence the other row type; the lambda takes both.
    target.mask() ? edit.change_rows<uint8_t>(paint) : edit.change_rows(paint);
    const bool whole = painter.covers && through == Through::everything && opacity >= 1 && EqualRect(&area, &page);
    if (whole) lay_over_relief(*target.as_layer());
    // Read after the rows are painted: at full opacity every value in the mask's extent is then
    // the same, so the corner's can stand for what lies outside.
    if (user_mask* mask = all_of_mask && opacity >= 1 ? target.mask()->mask : nullptr)
        mask->SetOutside(static_cast<uint8_t>(mask->pixels->GetMaskPixel(0, 0) >> 24));
    edit.commit();
    if (whole) tell_if_glaze_hides_ridges(doc, *target.as_layer());
    return true;
}

// Labels name the colour that lies under them now.
void update_annotations(const PixelTarget& target, const FillRegion& region) {
    picture& pixels = target.pixels();
    UmbrEditArea* area = target.document().GetEditArea();
    for (annotation* label : listed<annotation>(pixels.annotations)) {
        Point p;
        // A label keeps its place within its picture, while the region is marked in the document's
        // coordinates. load_pixel below takes the picture's again.
        SetPt(&p, label->source.h + pixels.offset_h, label->source.v + pixels.offset_v);
        if (area && PtInRect(p, &region.totrect) && region.is_marked(p.h, p.v))
            back_annotate(*area, &pixels, label, load_pixel(&pixels, label->source.h, label->source.v));
    }
}

bool starts_on_clear_pixel(const PixelTarget& target, Point seed) {
    // Only a layer is read. For other targets the pixel stays 0, whose top byte stands for opaque.
    uint32_t pixel = 0;
    if (target.as_layer()) target.read(seed.v, seed.h, std::span(&pixel, 1));
    return is_nearly_clear(pixel);
}

// The top byte that a layer's pixels must exceed to be filled between lines. Ink is seldom wholly opaque, so at least
// what covers nine tenths holds the colour back; and what is clear always fills.
int least_clearness_between_lines() { return std::clamp(bucket.mask_threshold / 257, 25, 254); }

bool is_all_marked(const FillRegion& region, const Rect& area) {
    int64_t marked = 0;
    for (int y = area.top; y < area.bottom; ++y)
        region.for_each_run(y, area.left, area.right, [&](int, int count) { marked += count; });
    return marked == int64_t{RectWidthOf(area)} * RectHeightOf(area);
}

// True also when the click is answered with a beep, so that fillmain doesn't add its alert; false
// when painting failed. `found` is set only once the seed turns out to be marked.
bool fill_region(const PixelTarget& target, bool cel, Point seed, const Rect& limit, bool within_selection,
                 Rect* found) {
    const bool on_clear = starts_on_clear_pixel(target, seed);
    // Both cases would put paint on clear pixels, which the preference rules out.
    if (target.as_layer() && get_prefs_preserve_transparency() && (cel || on_clear)) {
        show_hint(LayerHint::ClearStays);
        return SysBeep(1), true;
    }
    const bool soft = bucket.antialias || bucket.feather;
    SeedSearch search{target, limit, soft || bucket.tolerance ? Match::tolerance : Match::exact_colour};
    // The search takes in the feathered rim as well: with a tolerance of 32 and a feather of 16 it
    // goes up to 48, and feather_fillbitset later fades what lies beyond 32.
    search.tolerance = bucket.tolerance + bucket.feather;
    search.within_selection = within_selection;
    // This replaces the tolerance set above. The default threshold gives 39321 / 257 = 153, so a
    // layer's pixel needs a top byte above 153 to count as open.
    if (cel)
        search.match = Match::cel, search.tolerance = least_clearness_between_lines();
    else if (on_clear)
        search.reading = LayerReading::transparency;
    else
        search.only_paint = target.as_layer();
    FillRegion region(search);
    cel ? region.seed_fill_search(seed) : region.flood_search(seed);
    if (cel) region.reach_under_lines();
    if (!region.is_marked(seed.h, seed.v)) { // a line, or filled already: no step to undo
        constexpr int16_t kNothingClear = 268;
        if (cel) show_hint(kNothingClear);
        return SysBeep(1), true;
    }
    if (found) *found = region.totrect;
    // A mask that is marked all over the page is filled like a whole document, so that a plain
    // colour reaches beyond the page too.
    if (const Rect page = target.document().whole(); target.mask() && is_all_marked(region, page))
        return fill_through(target, page, seed, Through::everything, 1, false, kClick);
    // The extents come from the marked bits, so they have to wait for the search, and they are set
    // before the bitset fills make their FillSource.
    if (fill_with == kFillGradient) bitsetextents(region.totrect, seed, region.row(0), region.bitrowbytes);
    // A mask takes the plain way even for cels and soft settings.
    const bool plain = target.mask() || (!cel && !soft);
    const bool done = plain ? fillbitset(target, region)
                      : cel ? cel_fillbitset(target, region)
                            : feather_fillbitset(target, region, bucket.tolerance, bucket.feather, bucket.antialias);
    if (done && !target.mask()) update_annotations(target, region);
    return done;
}

// Which side of the selection a seed means, if any.
std::optional<Through> side_of(canvas& doc, Point seed, bool from_click) {
    const auto side = [](bool inside) { return inside ? Through::selection : Through::outside_of_selection; };
    // A click reads the selection's own pixel, so it always yields a side.
    if (from_click) return side(counts_as_selected(doc.color_plane->GetPixel(seed.v, seed.h)));
    if (doc.selection_pixels) return side(doc.selection_inverted);
    const bool inside = pt_in_frisket_queue({seed.h * kFixedOne, seed.v * kFixedOne}, &doc.friskets);
    if (!emptyqueue(&doc.friskets) && inside == doc.selection_inverted) return side(inside);
    // The empty result makes fillmain fill nothing and still report success; the beep is the whole
    // answer.
    SysBeep(1);
    return {};
}

} // namespace

bool fill_area(const PixelTarget& target, const Rect& area, Through through, double opacity, bool preview,
               int16_t command) {
    Point centre;
    // The middle of the area as given, before fill_through clips it to the page. It matters for
    // gradients alone.
    SetPt(&centre, (area.left + area.right) / 2, (area.top + area.bottom) / 2);
    return fill_through(target, area, centre, through, opacity, preview, command);
}

bool fillmain(const PixelTarget& target, WhatToFill what, Point seed, const Rect& limit, bool from_click,
              Rect* found) try {
    constexpr int16_t kNoCloneSource = 52;
    // Checked ahead, so that this lack gets its own alert instead of the one for memory.
    if (fill_with == kFillCloneSource && !clone_source) return stop_alert(kNoCloneSource), false;
    const WaitCursor wait;
    canvas& doc = target.document();
    scissor(&doc, &seed, 1);
    const auto fill = [&](const Rect& area, Through through) {
        return fill_through(target, area, seed, through, 1, false, kClick);
    };
    bool done = true;
    switch (what) {
    case WhatToFill::region:
    case WhatToFill::cel:
        done =
            fill_region(target, what == WhatToFill::cel, seed, limit, from_click && is_selection(&doc, nullptr), found);
        break;
    case WhatToFill::document:
        done = fill(doc.whole(), Through::everything);
        break;
    case WhatToFill::selection:
    case WhatToFill::channel_selection:
        // A seed outside of the selection fills all that surrounds it, but a click with
        // channel_selection does nothing there and still counts as done.
        if (const auto side = side_of(doc, seed, from_click); side == Through::selection)
            done = fill(doc.selection_bounds, *side);
        else if (side && (what == WhatToFill::selection || !from_click))
            done = fill(doc.whole(), *side);
        break;
    case WhatToFill::rectangle:
    case WhatToFill::channel_rectangle:
        // With channel_rectangle nothing outside is filled, click or not. When there is no
        // rectangle at all, WhatToFill::rectangle fills the whole document.
        if (doc.rect_selection && PtInRect(seed, &doc.effect_rect))
            done = fill(doc.effect_rect, Through::everything);
        else if (what == WhatToFill::rectangle)
            done = fill(doc.whole(), doc.rect_selection ? Through::outside_of_selection : Through::everything);
        break;
    }
    // Any false from above ends in this message, that of a source which didn't start included.
    if (!done) stop_alert(kNoMemoryMessage);
    return done;
} catch (const std::bad_alloc&) { // a step that had begun is taken back
    return stop_alert(kNoMemoryMessage), false;
}
