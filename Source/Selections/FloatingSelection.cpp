/*
 * Merges floating items into the pixels below them and unlinks items from the layer tree. There
 * are two ways down: Imprint paints an item with all it holds through the shared combine setup,
 * while merge_into lays one piece into the layer that holds it, so that the result looks as it did
 * before. Both go row by row through Overlap, which translates between document coordinates and
 * each picture's own. drop_floater_on_layer gathers the pieces, drop_on_holders prepares their
 * holders and wraps the steps of undo, and settle_floaters repeats this until nothing loose is
 * left. The top byte of a pixel is its clearness, 255 for wholly clear, and in the document itself
 * it holds the selection, which imprinting must leave alone unless drop_store_mask is set.
 */
#include "Source/Selections/FloatingSelection.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/strokes/StrokeDriver.h"

bool drop_store_mask = false;

namespace {

// Rows of two pictures over one rectangle of the document.
class Overlap {
public:
    // The area is what the target's planes and the source's bounds share, in document coordinates.
    // Without a common part it is empty, so loops from its top to its bottom do nothing.
    Overlap(picture& target, layer& source) : target(target), source(source) {
        const Rect planes = document_rect(target, target.whole());
        if (!SectRect(&planes, &source.bounds, &area)) area = {};
        for (auto* row : {&from, &to})
            row->resize(RectWidthOf(area));
    }
    Span At(int row) const { return {false, row, area.left, RectWidthOf(area)}; }
    // Turns a document place into the picture's own: with offset_h 100, document column 130 is
    // column 30 of its planes.
    static Span In(const picture& p, const Span& at) { return at.moved(-p.offset_h, -p.offset_v); }

    // Fills both buffers for one row. Write and MergeRelief work on what is in them, so this comes
    // first for each row.
    void Read(const Span& at) {
        read_shown(source, at, from.data());
        read_span(target.color_plane, In(target, at), to.data());
    }
    void Write(const Span& at) {
        const Span there = In(target, at);
        target.color_plane->pb_put(there.row, there.col, there.count, to.data());
    }
    // Made at the first row, so a depth plane that the target needs must exist before the loop
    // starts. It takes the piece's pixels from the buffer, which must still be those of this row.
    void MergeRelief(const Span& at) {
        if (!relief) relief.emplace(source, target);
        relief->Row(at, from, mask_in_force(&source));
    }

    picture& target;
    layer& source;
    Rect area;
    std::vector<uint32_t> from, to;
    std::optional<ReliefMerge> relief;
};

// Takes the smaller clearness of the two, so several pieces add up to one selection: a document
// value of 200 under a piece's 50 becomes 50, but under 230 it stays 200. The colours are
// untouched.
void select_coverage(const std::vector<uint32_t>& source, std::vector<uint32_t>& document) {
    for (size_t i = 0; i < source.size(); ++i)
        document[i] = (document[i] & ~kTopBits) | std::min(document[i] & kTopBits, source[i] & kTopBits);
}

class Imprint {
public:
    explicit Imprint(picture& target) : target(target) {}

    // The mask stays on the stack while the item and its members are painted, so that everything
    // inside is cut by it, and nested masks act together. Each push needs its pop before the next
    // item beside it.
    void Item(cruiser* item, Fixed from, Fixed to) {
        if (item->is_hidden()) return;
        // That of a layer of pixels comes with its rows, and doesn't hide what floats on it.
        const layer_mask* mask = dynamic_cast<layer*>(item) ? nullptr : mask_in_force(item);
        if (mask) masks.push_back(mask);
        if (auto* flat = mask ? dynamic_cast<layer*>(drawn_item(item)) : nullptr) { // all its parts under one mask
            // The mask is on the stack already, and would cut the pixels twice if the layer kept
            // it while its rows are read.
            const ScopedValue lent(flat->layer_mask, nullptr);
            Pixels(*flat, from, to);
        } else if (item->kind == CruiserKind::Shape)
            Shape(static_cast<shape*>(item), from, to);
        else if (item->kind == CruiserKind::Text)
            Text(static_cast<text_cruiser*>(item), from, to);
        else if (item->kind != CruiserKind::Group)
            Pixels(*static_cast<layer*>(item), from, to);
        if (cruiser_group* container = as_container(item)) Members(*container, from, to);
        if (mask) masks.pop_back();
    }

    // The combine setup is shared state that combine_row reads, so it is made once, before the
    // rows, and nothing between may set up another. The layer's view_mask is off only while that
    // is done, so that its colours are combined and not a view of its mask.
    void Pixels(layer& item, Fixed from, Fixed to) {
        const bool views_mask = std::exchange(item.view_mask, false);
        float_combine_setup(&item, !target.is_document);
        item.view_mask = views_mask;
        Overlap rows(target, item);
        std::vector<uint32_t> before;
        for (int row = rows.area.top; row < rows.area.bottom; ++row) {
            const Span at = rows.At(row);
            rows.Read(at);
            for (const layer_mask* mask : masks)
                mask_span(*mask, at, rows.from.data());
            // Needed only for the document, where combining would overwrite the selection in the
            // top byte.
            before = rows.to;
            combine_row(rows.to.data(), rows.from.data(), at.count, at.col, at.row);
            if (target.is_document) {
                for (size_t i = 0; i < before.size(); ++i) // its selection stays
                    rows.to[i] = (rows.to[i] & ~kTopBits) | (before[i] & kTopBits);
                if (drop_store_mask) select_coverage(rows.from, rows.to);
            }
            rows.Write(at);
            rows.MergeRelief(at);
            // Advances evenly by rows: after 50 of 200, a quarter of the way. When both ends are
            // equal it stays put. The height can't be zero inside the loop.
            wk_fraction(from + (to - from) * (row - rows.area.top) / RectHeightOf(rows.area), false);
        }
    }

private:
    // Each member gets an equal share of the progress, also a hidden one, which returns at once.
    // The count is at least 1 so that an empty group doesn't divide by zero. Three members from 0
    // to 65536 get 21845 each.
    void Members(cruiser_group& group, Fixed from, Fixed to) {
        const int count = std::max<int>(countqueue(&group.children), 1);
        const Fixed step = (to - from + count / 2) / count;
        for (cruiser* member : listed<cruiser>(group.children)) {
            Item(member, from, from + step);
            from += step;
        }
    }
    // Paints the lower layer first so that the upper covers it, each with half the progress. Both
    // are disposed of after a failure as well, which is why the callers start them as null.
    void Rendered(bool made, layer* lower, layer* upper, Fixed from, Fixed to) {
        if (!made) stop_alert(kNoMemoryMessage);
        if (made && lower) Pixels(*lower, from, (from + to) / 2);
        if (made && upper) Pixels(*upper, (from + to) / 2, to);
        dispose_picture_scrap(lower);
        dispose_picture_scrap(upper);
    }
    void Shape(shape* item, Fixed from, Fixed to) {
        if (item->n_points < 2 || !(item->is_filled() || (item->is_stroked() && item->stroke_width > 0))) return;
        resume_mem_with_mainbuf();
        layer *fill = nullptr, *stroke = nullptr;
        const bool made = rasterize_shape_into_floaters(item, &fill, &stroke);
        Rendered(made, fill, stroke, from, to);
    }
    void Text(text_cruiser* item, Fixed from, Fixed to) {
        CText* text = item->text;
        if (!text || !text->Shows(false)) return;
        resume_mem_with_mainbuf();
        layer *body = nullptr, *shadow = nullptr;
        const bool made = text->RasterizeTextIntoLayers(body, shadow);
        // The rasterizer gives the body first, but the shadow has to be painted first.
        Rendered(made, shadow, body, from, to);
    }

    picture& target;
    std::vector<const layer_mask*> masks;
};

// As a brush would lay it on, so that half-clear paint mixes with half-clear paint.
uint32_t merged_pixel(uint32_t source, uint32_t below, const layer& item, uint16_t opacity) {
    // The weight runs from 0 to 32640, which is 255 in steps of 1/128. An opaque source at opacity
    // 65535 gives (255 * 65535 + 256) >> 9 = 32640, and at 32768 it gives 16320, the half.
    constexpr int kWhole = 255 << 7;
    const int weight = static_cast<int>(((255 - (source >> 24)) * opacity + 256) >> 9);
    if (weight == 0) return below;
    // Over wholly clear ground there is nothing to mix with, so the source's colours are taken as
    // they are, and only the clearness follows from the weight.
    if (below >= kTopBits) return with_top_byte(source, 255 - (weight >> 7));
    uint8_t clear, channels[3];
    if (!trans_mask_load(below, weight >> 7, clear, channels[0], channels[1], channels[2])) return below;
    for (int i = 0; i < 3; ++i) {
        const int own = channels[i], laid = source >> (16 - 8 * i) & 255;
        if (item.method == kCombineDye) {
            const int16_t* absorption = Renderer::getAbsorptionTable();
            // Dye adds up in absorption, not in colour: the laid part is scaled by the weight and
            // rounded, and the sum is looked up to get the channel back.
            channels[i] =
                Renderer::getDensityTable()[absorption[own] + (absorption[laid] * weight + kWhole / 2) / kWhole];
        } else {
            // With own 100 and laid 200 at half weight the channel becomes 150. Multiply first
            // makes 128 laid on 100 into 50, and then goes toward that by the same weight.
            const int wanted = item.method == kCombineMultiply ? own * laid / 255 : laid;
            channels[i] = static_cast<uint8_t>(own + (wanted - own) * weight / kWhole);
        }
    }
    return trans_mask_encode(clear, channels[0], channels[1], channels[2]);
}

// Gives a piece the colours in which it shows on its layer, for merged_pixel, which knows only glazes and paint.
void blend_with_layer(const layer& item, const Span& at, std::span<const uint32_t> below, std::span<uint32_t> row) {
    constexpr int16_t kKnown[] = {kCombineDefault, kCombineNormal, kCombineDye, kCombineMultiply};
    if (std::ranges::find(kKnown, item.method) != std::end(kKnown)) return;
    std::vector<uint32_t> whole(row.begin(), row.end()), seen(below.begin(), below.end());
    // The piece is combined as if opaque, so that the method gives its full colour; its clearness
    // is put back below and acts later, in merged_pixel.
    for (uint32_t& pixel : whole)
        pixel &= kColourBits;
    RIP_float_combine_setup(UINT16_MAX, false, item.method, true, false, false, false, false);
    combine_row(seen.data(), whole.data(), at.count, at.col, at.row);
    for (int i = 0; i < at.count; ++i) {
        // From 0 where the ground is clear to 65535 where it is opaque, so the method's result
        // counts only as far as there is something below to combine with.
        const auto solid = static_cast<uint16_t>((255 - (below[i] >> 24)) * 257);
        row[i] = RIP_mix_colors(row[i], seen[i], solid) | (row[i] & kTopBits);
    }
}

// For a piece that becomes part of a layer with a mask: what the piece's own hides beyond that, or all that it hides
// where the layer's will open; out of use if nothing. Null: no memory for it.
std::unique_ptr<layer_mask> hidden_beyond(const layer_mask& holders, const layer_mask& own, const Rect& area) {
    auto rest = std::make_unique<layer_mask>();
    if (!new_mask_database(rest->pixels, nullptr, RectHeightOf(area), RectWidthOf(area), 255)) return nullptr;
    rest->mask_rect = area;
    rest->enabled = false;
    std::vector<uint8_t> shown(RectWidthOf(area)), there(shown.size());
    for (int y = area.top; y < area.bottom; ++y) {
        const Span row{false, y, area.left, RectWidthOf(area)};
        read_mask_span(own, row, shown.data());
        read_mask_span(holders, row, there.data());
        // Where the holder's mask lets through more, the rest is the ratio: 64 against 128 gives
        // 127, and both together hide about as much as 64 did. Where the piece shows more, the
        // holder's mask will open, so the piece's own value counts in full. When they are equal,
        // nothing is left to hide. The divisor is above a value that is at least 0, so it is never
        // zero.
        std::ranges::transform(shown, there, shown.begin(), [](int a, int b) {
            return static_cast<uint8_t>(a < b ? a * 255 / b : a > b ? a : 255);
        });
        // The new mask starts as 255 throughout, so such a row is right already, and the mask
        // comes into use only when some row differs.
        if (std::ranges::count(shown, 255) == std::ssize(shown)) continue;
        rest->enabled = true;
        rest->pixels->pb_put_mask_packed(y - area.top, 0, RectWidthOf(area), shown.data());
    }
    return rest;
}

// The mask of a layer that takes in a piece. It opens where the piece shows more than the mask lets through, so that
// what was in sight stays so; what the mask hid gives way there.
class OpeningMask {
public:
    OpeningMask(layer& holder, const layer_mask& mask, const layer_mask* own, const Rect& area)
        : holder_(holder), mask_(mask), own_(own), there_(RectWidthOf(area)), shown_(there_.size(), 255) {}

    void Read(const Span& at) {
        read_mask_span(mask_, at, there_.data());
        if (own_) read_mask_span(*own_, at, shown_.data());
        changed_ = false;
    }
    // Without a mask of its own the piece counts as 255 throughout, so this holds wherever the
    // holder's mask hides anything.
    bool OpensAt(int i) const { return shown_[i] > there_[i]; }
    uint32_t Merged(int i, uint32_t source, uint32_t below, const layer& item, uint16_t opacity) {
        if (source >= kTopBits) return below;
        // What the mask hides of the ground counts as clear, so the piece is merged with what was
        // in sight. Opaque ground under a mask of 128 gets a clearness of 127, and under 0 it is
        // wholly clear.
        const uint32_t hidden = (255 - (below >> 24)) * (255 - there_[i]) / 255;
        const uint32_t seen = merged_pixel(source, with_top_byte(below, (below >> 24) + hidden), item, opacity);
        const uint32_t cover = 255 - (seen >> 24);
        if (cover == 0) return below;
        // Say a piece covers 128 where the mask was 0: the mask opens to 128 and the pixel is
        // stored opaque, which shows as 128 again. If the mask already lets through more, it
        // stays, and the pixel is stored clearer instead. As the cover is at least 1 here, so is
        // the divisor.
        if (cover > there_[i]) there_[i] = static_cast<uint8_t>(cover), changed_ = true;
        return with_top_byte(seen, 255 - cover * 255 / there_[i]);
    }
    void Write(const Span& at) {
        if (!changed_ || !Keep()) return;
        const Rect& full = mask_.GetFullRect();
        mask_.pixels->pb_put_mask_packed(at.row - full.top, at.col - full.left, at.count, there_.data());
    }

private:
    // As it was, for undo.
    bool Keep() {
        if (kept_) return true;
        picture_database copy;
        const Rect& full = mask_.GetFullRect();
        // The copy has the same rectangle as the old mask, so the places that Write works out hold
        // for both. The old pixels go to undo before the copy replaces them, and this happens once
        // for all rows.
        if (!relay_mask(copy, mask_, full, full, &holder_)) return false;
        add_undo_item(kept_mask(*holder_.layer_mask));
        holder_.layer_mask->pixels = copy;
        return kept_ = true;
    }

    layer& holder_;
    const layer_mask &mask_, *own_;
    std::vector<uint8_t> there_, shown_;
    bool changed_ = false, kept_ = false;
};

// A step of undo of its own, so callers that merge as well need a joint one. It reads the pieces,
// so it comes before they are merged and gone. All of them must be image layers.
void select_coverage_of(canvas* doc, const std::vector<cruiser*>& pieces) {
    save_selection_undo(doc, token_drop);
    clear_selection(doc);
    for (cruiser* piece : pieces) {
        Overlap rows(*doc, *static_cast<layer*>(piece));
        for (int row = rows.area.top; row < rows.area.bottom; ++row) {
            rows.Read(rows.At(row));
            select_coverage(rows.from, rows.to);
            rows.Write(rows.At(row));
        }
    }
    done_with_undo();
    show_dropped_selection(doc);
}

// What is hidden was put aside, and what is locked stays.
bool is_loose(const cruiser* item) { return !item->is_hidden() && !is_locked(item); }

// The topmost, or null.
picture* last_loose_floater(cruiser_group& holder) {
    // The queue is a ring whose head is the holder's own, so the walk ends there. The first loose
    // item decides: if it is no picture the result is null, and no lower one is tried.
    for (queue* at = holder.children.prev; at != &holder.children; at = at->prev)
        if (auto* item = static_cast<cruiser*>(at); is_loose(item)) return dynamic_cast<picture*>(item);
    return nullptr;
}

// After the loose ones that it covers, from the bottom up. Put down later, those would cover it.
std::vector<cruiser*> with_covered(const layer& holder, cruiser* piece) {
    std::vector<cruiser*> pieces{piece};
    if (plays_script_before(kCoveredPieces)) return pieces;
    // Each piece found can bring in others below it. If C covers B and B covers A, all three go,
    // as A, B, C, even if C doesn't touch A. The piece must be among the holder's children.
    for (queue* at = piece->prev; at != &holder.children; at = at->prev) {
        auto* below = static_cast<cruiser*>(at);
        const auto covers = [below](const cruiser* item) { return rects_overlap(item->bounds, below->bounds); };
        if (below->kind == CruiserKind::Layer && is_loose(below) && std::ranges::any_of(pieces, covers))
            pieces.insert(pieces.begin(), below);
    }
    return pieces;
}

// A layer with handles shows its source, and would lose what is merged into it. It becomes pixels, and the copies of
// what floated on it take the places of those. False when memory is short.
bool take_handles_off(canvas* doc, layer& holder, std::vector<cruiser*>& floating) {
    // The two lists match by position, so this one is taken before the layer is replaced.
    // Afterwards its pointers serve only to be compared.
    const std::vector<cruiser*> old = with_members(&holder);
    reference_to_floater(&holder);
    // Still in the tree, so it was not replaced.
    if (real_find_enclosing_group(doc, &holder)) return false;
    const std::vector<cruiser*> made = with_members(doc->current_layer);
    for (cruiser*& item : floating)
        if (const auto at = std::ranges::find(old, item); at != old.end()) item = made[at - old.begin()];
    // The first replaces the old choice and the others extend it.
    for (cruiser* item : floating)
        select_floater(doc, item, {.extend = item != floating.front()});
    return true;
}

// Some layers show their inverse, or what is clear as well, and with that the ground round what reaches beyond them.
bool takes_as_seen(const layer& holder, const cruiser& piece) {
    if (holder.mask_on) return !holder.mask_inverted;
    Rect both;
    // The union equals the holder's bounds just when the piece lies within them: for 0 to 100 and
    // a piece from 80 to 120 it reaches 120, and the answer is no.
    UnionRect(&holder.bounds, &piece.bounds, &both);
    return EqualRect(&both, &holder.bounds);
}

// Its pixels become what it shows, also by its mask: what that hides, an inverse shows.
void make_plain(canvas* doc, layer& item) {
    const Rect area = own_rect(item, item.bounds);
    save_floating_for_undo(doc, &item, &area, token_drop);
    const layer_mask* mask = mask_in_force(&item);
    std::vector<uint32_t> row(RectWidthOf(area));
    for (int y = area.top; y < area.bottom; ++y) {
        item.color_plane->pb_get(y, area.left, RectWidthOf(area), row.data());
        if (mask) mask_span(*mask, {false, y + item.offset_v, item.bounds.left, RectWidthOf(area)}, row.data());
        // A layer that comes here with mask_on shows its inverse, so clearness is turned over, 0
        // to 255. Without mask_on it shows clear pixels too, and becomes opaque.
        for (uint32_t& pixel : row)
            pixel = item.mask_on ? pixel ^ kTopBits : pixel & ~kTopBits;
        item.color_plane->pb_put(y, area.left, RectWidthOf(area), row.data());
    }
    // The mask is now in the pixels and would act twice if it stayed. It goes into the step that
    // is still open.
    if (mask) keep_old_mask(&item, std::exchange(item.layer_mask, nullptr));
    done_with_undo();
    constexpr int16_t kNormal = 3;
    item_popup_changed(&item, kNormal);
}

bool is_open_group(const cruiser* item) { return item->kind == CruiserKind::Group && item->open; }

} // namespace

// Only the tightest enclosing group counts: an item in a group that itself floats on a layer has
// no holder here.
layer* holder_of(canvas* doc, cruiser* item) {
    if (!item || item->kind != CruiserKind::Layer) return nullptr;
    cruiser_group* holder = find_tightest_enclosing_group(doc, item);
    return holder && holder != doc && holder->kind == CruiserKind::Layer ? static_cast<layer*>(holder) : nullptr;
}

uint16_t opacity_within(const layer& holder, const layer& floating) {
    // The holder's opacity will act on the merged pixels again, so it is divided out: 20000 on a
    // holder of 40000 goes in with 32767. A piece more opaque than its holder can't get beyond the
    // full value. A holder of opacity 0 ends here too, before the division.
    if (floating.opacity >= holder.opacity) return UINT16_MAX;
    return static_cast<uint16_t>(uint32_t{floating.opacity} * UINT16_MAX / holder.opacity);
}

void imprint_item_subroutine(picture* destination, cruiser* item, Fixed progress_from, Fixed progress_to) {
    Imprint(*destination).Item(item, progress_from, progress_to);
}

void imprint_floating_selection(canvas* doc) {
    auto* item = dynamic_cast<layer*>(doc->current_layer);
    if (!item) return;
    const Rect own = own_rect(*item, item->bounds);
    // Only colour bits are copied, so the document's selection stays.
    blit_pd(&own, item->bounds.left, item->bounds.top, ~kTopBits, item, doc);
}

void imprint_floating_selection_mask(canvas* doc) {
    // Goes straight to the pixels: neither what floats on the layer nor whether it is hidden
    // matters here.
    if (auto* item = dynamic_cast<layer*>(doc->current_layer)) Imprint(*doc).Pixels(*item, 0, 0);
}

static bool merge_into(canvas* doc, layer& holder, layer& item, bool keep) {
    inval_floating_selection(doc, &item);
    // Before the rows, because the relief is merged into the holder's plane.
    if (item.depth_plane.valid() && !holder.depth_plane.valid()) create_impasto_db(&holder);
    if (!init_floating_undo(doc, &holder, false, token_drop, nullptr)) return stop_alert(kCannotUndoMessage), false;
    Overlap rows(holder, item);
    const Rect changed = own_rect(holder, rows.area);
    // The holder's pixels are saved before drying or merging changes them.
    save_pixels_for_undo(doc, &holder, &changed, false);
    DigitalWet::DryWithinStep(doc, &holder);
    const uint16_t opacity = opacity_within(holder, item);
    // Within a layer like it, a difference or a false colour would be taken twice.
    const bool blends =
        item.method != holder.method || (item.method != kCombineDifference && item.method != kCombinePseudocolor);
    layer_mask* const own_mask = item.layer_mask;
    std::unique_ptr<layer_mask> rest;
    std::optional<OpeningMask> opening;
    if (const auto* outer = mask_in_force(&holder)) {
        const auto* own = mask_in_force(&item);
        // The opened mask is written over the whole width of the rows without clipping, so it has
        // to span them first.
        layer_mask_cover_oversize(&holder, rows.area);
        opening.emplace(holder, *outer, own, rows.area);
        if (own) rest = hidden_beyond(*outer, *own, rows.area);
        // Lent only for the reading of rows. The piece's own mask is put back before the piece
        // goes to undo and before this one is freed.
        if (rest) item.layer_mask = rest.get(); // or else what was hidden stays so
    }
    const auto merged = [&](uint32_t source, uint32_t below) {
        // Its clearness is right in both cases. For a layer that shows clear pixels, the colour
        // comes from a second merge over opaque ground: 200, half clear, on 100 gives about 150,
        // where merging over clear ground would give the plain 200.
        const uint32_t pixel = merged_pixel(source, below, item, opacity);
        if (holder.mask_on) return pixel;
        // It shows its colours whole, also where they are clear.
        return with_top_byte(merged_pixel(source, below & ~kTopBits, item, opacity), pixel >> 24);
    };
    for (int row = rows.area.top; row < rows.area.bottom; ++row) {
        const Span at = rows.At(row);
        rows.Read(at);
        // Needs the holder's pixels as they were, so it runs before the loop below overwrites
        // them.
        if (blends) blend_with_layer(item, at, rows.to, rows.from);
        if (opening) opening->Read(at);
        for (int i = 0; i < at.count; ++i)
            rows.to[i] = opening && opening->OpensAt(i) ? opening->Merged(i, rows.from[i], rows.to[i], item, opacity)
                                                        : merged(rows.from[i], rows.to[i]);
        rows.Write(at);
        if (opening) opening->Write(at);
        rows.MergeRelief(at);
    }
    item.layer_mask = own_mask;
    if (!keep) {
        open_undo_step->kind = kUndoLayersDropped;
        // The current layer and the choice are noted before the holder becomes current.
        open_undo_step->position = doc->current_layer;
        open_undo_step->chosen = selected_layers(doc);
        add_undo_dropped(&item);
        set_floating_picture(doc, &holder);
    }
    done_with_undo();
    recompute_mask_bounds(&holder, false);
    inval_floating_selection(doc, &holder);
    doc->dirty = true;
    return true;
}

bool drop_on_holders(canvas* doc, std::vector<cruiser*> pieces, bool keep) {
    const RecordingPause pause;
    // Relies on each piece having a holder; callers check that before.
    const auto takes_more_steps = [doc](cruiser* piece) {
        const layer* holder = holder_of(doc, piece);
        return holder->is_reference() || !takes_as_seen(*holder, *piece);
    };
    // Taking handles off, making a layer plain, storing the selection and each merge are steps of
    // their own; together they undo as one.
    std::optional<CMetaUndo> one_step;
    if (pieces.size() > 1 || drop_store_mask || std::ranges::any_of(pieces, takes_more_steps))
        one_step.emplace(doc, L"Undo", L"Drop");
    // Taking the handles off replaces the pieces by copies in this same vector, so each holder is
    // looked up afresh, and later pieces of the same layer find it converted already.
    for (size_t i = 0; i < pieces.size(); ++i) {
        layer* holder = holder_of(doc, pieces[i]);
        if (is_reference_layer(holder) && !take_handles_off(doc, *holder, pieces)) return false;
    }
    if (drop_store_mask) select_coverage_of(doc, pieces);
    // Stops at the first piece that can't be merged; those merged before stay merged.
    return std::ranges::all_of(pieces, [&](cruiser* piece) {
        layer* holder = holder_of(doc, piece);
        if (holder && !takes_as_seen(*holder, *piece)) make_plain(doc, *holder);
        return holder && merge_into(doc, *holder, *static_cast<layer*>(piece), keep);
    });
}

bool drop_floater_on_layer(canvas* doc, picture* floating, bool keep) {
    cruiser* piece = floating ? floating : doc->current_layer;
    const layer* holder = holder_of(doc, piece);
    // A kept piece may be locked, as it isn't taken out of its layer.
    if (!holder || is_locked(holder) || (!keep && is_locked(piece))) return false;
    return drop_on_holders(doc, keep ? std::vector{piece} : with_covered(*holder, piece), keep);
}

// Goes down to the topmost loose piece, merges it and starts again from the holder, which is
// current then. With A and B loose on a layer, B goes first, together with A if it covers it, and
// the walk ends at the layer unless that floats itself. Each merge takes a piece away, so the
// recursion ends.
cruiser* settle_floaters(canvas* doc, cruiser* item) {
    if (!item || item->is_document || item->kind != CruiserKind::Layer || is_locked(item)) return item;
    if (layer* holder = item->is_hidden() ? holder_of(doc, item) : nullptr) {
        select_floater(doc, holder, {.record = true});
        return settle_floaters(doc, holder);
    }
    cruiser_group* container = as_container(item);
    if (!container) {
        if (!drop_floater_on_layer(doc, static_cast<picture*>(item), false)) return item;
        rec_token_and_flags(token_drop, kAlternateToken);
        return settle_floaters(doc, doc->current_layer); // more may float there
    }
    picture* last = last_loose_floater(*container);
    if (!last) return item;
    select_floater(doc, last, {.record = true}); // for scripts, which drop what is current
    return settle_floaters(doc, last);
}

cruiser* find_next_floater(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    if (!doc || item != doc->current_layer) return nullptr;
    // The choice falls on the item before it in its row, else on the layer it floats on, else on
    // the outermost group around it if scripts count that.
    const std::vector<cruiser*> row = items_beside(doc, item);
    const auto place = std::ranges::find(row, item);
    if (place == row.end()) return nullptr;
    if (place != row.begin()) return *(place - 1);
    if (cruiser* holder = holder_of(doc, item)) return holder;
    cruiser* group = undo_outermost_enclosing_group(doc, item);
    return counts_in_script(group) ? group : nullptr;
}

void kill_floater(canvas* doc, cruiser* item, bool with_undo) {
    // The item may be freed later, so the clone source and the main drawing picture must not go on
    // pointing to it.
    if (item == clone_source) {
        clone_source = nullptr;
        if (picture* pattern = GetCurrentPatternFromLibrary()) set_clone_to_pattern(pattern);
    }
    if (item == main_drawing_picture) main_drawing_picture = nullptr;
    // Found while the item still has its place in the tree, since unlinking it would lose its
    // neighbours.
    cruiser* next = find_next_floater(item);
    with_undo ? add_undo_delete(item, nullptr) : void(remqueue(item));
    item->selected = false;
    recompute_group_rects(doc);
    // This also catches a current layer that was inside the removed item. Then there is no
    // neighbour to take over, and null is set.
    if (doc->current_layer && !real_find_enclosing_group(doc, doc->current_layer)) {
        set_floating_picture(doc, next);
        inval_layer_choice(doc, next);
    }
    doc->dirty = true;
}

void kill_floating_selection(canvas* doc, cruiser* item, bool record) {
    if (is_open_group(item)) return;
    if (record && init_other_undo(doc, kUndoLayerRemoved, token_float_kill, false)) {
        open_undo_step->item = item;
        // Its place is known only until it is unlinked, so the step is filled first. The step owns
        // the item from then on, and the removal below adds nothing to undo.
        open_undo_step->position = item->prev;
        done_with_undo();
    }
    // Once the item isn't current, kill_floater finds no neighbour for it, and none is chosen in
    // its place.
    if (item == doc->current_layer) set_floating_picture(doc, nullptr);
    kill_floater(doc, item, false);
    if (record) rec_token(token_float_kill);
}

void floating_selection_inval_rect(const UmbrEditArea& area, const cruiser* item, Rect* out) {
    // Handles reach farther out than the outline, so the rectangle grows by 4 instead of 2. Among
    // items with pixels only reference layers have them, and among the others all but texts.
    const bool has_handles = item->has_pixels() ? is_reference_layer(item) : item->kind != CruiserKind::Text;
    area.screen_bounding_rect(&item->bounds, out);
    InsetRect(out, has_handles ? -4 : -2, has_handles ? -4 : -2);
}
