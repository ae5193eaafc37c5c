#include "Source/CanvasOps/Layers/LayerHints.h"

#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Masks/Channels.h"
#include "Source/Selections/SelectionState.h"

#include <algorithm>

void tell_if_hidden(const cruiser* changed) {
    constexpr int16_t kHidden = 279, kSeeThrough = 310;
    const auto* item = dynamic_cast<const layer*>(changed);
    if (changed && changed->is_hidden())
        show_hint(kHidden);
    else if (item && item->opacity == 0)
        show_hint(kSeeThrough);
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

bool selects_part_of_layer(canvas& doc) {
    bool plain = false;
    const cruiser* item = doc.current_layer;
    if (!item || !(is_plain_layer(item) || item->kind == CruiserKind::Group) || !is_selection(&doc, &plain))
        return false;
    const Rect selected = plain ? doc.effect_rect : doc.selection_bounds;
    Rect seen = item->bounds, both;
    SectRect(&seen, &doc.bounds, &seen);
    UnionRect(&seen, &selected, &both);
    return !EqualRect(&both, &selected);
}

void tell_what_selection_takes(canvas& doc) {
    const cruiser* item = doc.current_layer;
    if (!item || is_channel(doc.get_selected_mask()) || !is_selection(&doc, nullptr)) return;
    if (item->has_pixels() && selected_floaters().size() > 1)
        show_hint(LayerHint::OneAtATime);
    else if (item->kind == CruiserKind::Group && selects_part_of_layer(doc))
        show_hint(LayerHint::GroupIsWhole);
}

bool chosen_layers_are_free() {
    if (std::ranges::none_of(selected_floaters(), is_held)) return true;
    show_hint(LayerHint::Locked);
    return false;
}

bool takes_layer_for_piece(canvas& doc) {
    if (is_selection(&doc, nullptr) || is_channel(doc.get_selected_mask())) return false;
    return holder_of(&doc, doc.current_layer) && !doc.current_layer->is_hidden();
}
