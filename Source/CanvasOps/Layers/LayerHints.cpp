/*
 * Decides when a layer command needs a hint, and answers whether some commands may go ahead. The
 * tell functions show at most one hint per call, picking the first reason that applies, so the
 * order of their tests is the order of importance. has_layers_to_move and chosen_layers_are_free
 * combine both: they return false after showing why. How a selection relates to the current layer
 * is judged by bounds first, and by single pixels where bounds can't settle it.
 */
#include "Source/CanvasOps/Layers/LayerHints.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/SelectionState.h"

#include <algorithm>

// The document's own item takes its title from the text list instead of its name. Both are
// converted to UTF-8.
std::string title_of(const cruiser& item) {
    constexpr int16_t kCanvas = 123;
    return item.is_document ? UTF8FromMacRoman(IndexedString(kTextList, kCanvas)) : UTF8FromPascal(item.name);
}

// Null shows nothing. Hidden comes before see-through, since a hidden layer stays unseen at any
// opacity; items that are not layers are tested for hiding alone.
void tell_if_hidden(const cruiser* changed) {
    constexpr int16_t kHidden = 279, kSeeThrough = 310;
    const auto* item = dynamic_cast<const layer*>(changed);
    if (changed && changed->is_hidden())
        show_hint(kHidden);
    else if (item && item->opacity == 0)
        show_hint(kSeeThrough);
}

void tell_if_glaze_hides_ridges(canvas& doc, layer& glaze) {
    constexpr int16_t kLeftFlat = 355;
    const bool covers = glaze.method == kCombineDefault || glaze.method == kCombineNormal;
    if (!covers && glaze.kind == CruiserKind::Layer && doc.impasto_shown && hides_relief(doc, glaze))
        show_hint_once(kLeftFlat);
}

void tell_of_ridges_below(canvas& doc, layer& item, const Rect& area) {
    constexpr int16_t kRidgesShow = 367;
    // hint_is_due is asked before adds_to_ridges, so that the test of the area is skipped once the
    // hint has had its turn.
    if (doc.impasto_shown && hint_is_due(kRidgesShow) && adds_to_ridges(doc, item, area)) show_hint_once(kRidgesShow);
}

bool holds_hidden(cruiser* item) { return std::ranges::any_of(with_members(item), &cruiser::is_hidden); }

bool has_layers_to_move() {
    constexpr int16_t kOpenGroupStays = 275;
    if (!selected_floaters().empty()) return true;
    show_hint(kOpenGroupStays);
    return false;
}

void tell_if_nothing_selected(canvas& doc) {
    constexpr int16_t kNothingFound = 299;
    if (!is_selection(&doc, nullptr)) show_hint(kNothingFound);
}

// A lock on the current layer is named first, as choosing a shape would not help while it holds.
void tell_why_no_shape() {
    constexpr int16_t kChooseShape = 261;
    const canvas* doc = canvas::main_buffer;
    const bool is_locked = doc && doc->current_layer && is_held(doc->current_layer);
    show_hint(is_locked ? int16_t{LayerHint::Locked} : kChooseShape);
}

// Bounds tell it of all but a layer's paint, which may lie within those of a lasso, and beside it all the same.
static bool reaches_beyond_selection(canvas& doc, cruiser& item, bool plain) {
    const Rect selected = plain ? doc.effect_rect : doc.selection_bounds;
    Rect seen, both;
    // What lies off the page doesn't count. If the union with the selection is larger than the
    // selection, the item sticks out: columns 30 to 70 against a selection of 10 to 50 give 10 to
    // 70.
    SectRect(&item.bounds, &doc.bounds, &seen);
    UnionRect(&seen, &selected, &both);
    if (!EqualRect(&both, &selected)) return true;
    // Within a plain rectangle, lying inside the bounds settles it. For other selections a plain
    // layer needs a look at its pixels.
    if (plain || !is_plain_layer(&item)) return false;
    std::vector<uint32_t> paint(RectWidthOf(seen)), page(paint.size());
    for (int y = seen.top; y < seen.bottom; ++y) {
        PixelTarget(doc, static_cast<layer&>(item)).read(y, seen.left, paint);
        doc.color_plane->pb_get(y, seen.left, RectWidthOf(seen), page.data());
        // The selection is read from the page's own pixels. One painted pixel outside it is
        // enough, so the search stops there.
        for (size_t x = 0; x < page.size(); ++x)
            if (paint[x] < kClearPixel && !counts_as_selected(page[x])) return true;
    }
    return false;
}

// Returns the number of the hint, or 0 for none, and leaves showing it to the caller. The pixel
// search runs after the cheap tests and just when something is selected.
int16_t hint_of_whole_layer(canvas& doc, cruiser* item) {
    constexpr int16_t kLayer = 281, kGroup = 341, kShapeOrText = 342;
    bool plain = false;
    if (!item || !is_selection(&doc, &plain) || !reaches_beyond_selection(doc, *item, plain)) return 0;
    if (item->kind == CruiserKind::Group) return kGroup;
    if (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text) return kShapeOrText;
    return is_plain_layer(item) ? kLayer : 0;
}

// A wet or depth plane counts as paint even where the colour is clear, so a layer with either is
// never called empty.
static bool has_no_paint_in(const layer& item, const Rect& selected) {
    return !item.digital_wet_plane.valid() && !item.depth_plane.valid() &&
           is_clear(item.color_plane, own_rect(item, selected));
}

// Nothing is said while a channel is selected, as the selection then isn't about the layer. Items
// without pixels are taken whole, which hint_of_whole_layer words; for layers with pixels, having
// several selected is reported before an empty area.
void tell_what_selection_takes(canvas& doc) {
    constexpr int16_t kOneAtATime = 274;
    bool plain = false;
    cruiser* item = doc.current_layer;
    if (!item || is_channel(doc.get_selected_mask()) || !is_selection(&doc, &plain)) return;
    if (!item->has_pixels()) {
        if (const int16_t takes_whole = hint_of_whole_layer(doc, item)) show_hint(takes_whole);
    } else if (selected_floaters().size() > 1) {
        show_hint(kOneAtATime);
    } else if (has_no_paint_in(*static_cast<const layer*>(item), plain ? doc.effect_rect : doc.selection_bounds)) {
        show_hint(LayerHint::OnAnotherLayer);
    }
}

// The current layer is tested apart from the selected ones, because the list may leave it out.
// Without a document that test passes.
bool chosen_layers_are_free() {
    const canvas* doc = canvas::main_buffer;
    const bool current_is_held = doc && doc->current_layer && is_held(doc->current_layer); // it may be an open group
    if (!current_is_held && std::ranges::none_of(selected_floaters(), is_held)) return true;
    show_hint(LayerHint::Locked);
    return false;
}

// The whole current layer serves as the piece when neither a selection nor a channel is there to
// define one; a hidden layer is not taken.
bool takes_layer_for_piece(canvas& doc) {
    if (is_selection(&doc, nullptr) || is_channel(doc.get_selected_mask())) return false;
    return holder_of(&doc, doc.current_layer) && !doc.current_layer->is_hidden();
}
