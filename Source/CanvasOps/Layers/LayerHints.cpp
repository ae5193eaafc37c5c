#include "Source/CanvasOps/Layers/LayerHints.h"

#include "Platform/Drawing/Regions.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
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

bool chosen_layers_are_free() {
    if (std::ranges::none_of(selected_floaters(), is_held)) return true;
    show_hint(LayerHint::Locked);
    return false;
}

static bool selects_part_of_layer(canvas& doc) {
    bool plain = false;
    if (!is_plain_layer(doc.current_layer) || !is_selection(&doc, &plain)) return false;
    const Rect selected = plain ? doc.effect_rect : doc.selection_bounds;
    Rect seen = doc.current_layer->bounds, both;
    SectRect(&seen, &doc.bounds, &seen);
    UnionRect(&seen, &selected, &both);
    return !EqualRect(&both, &selected);
}

bool takes_layer_for_piece(canvas& doc) {
    if (is_selection(&doc, nullptr) || is_channel(doc.get_selected_mask())) return false;
    return holder_of(&doc, doc.current_layer) && !doc.current_layer->is_hidden();
}

static bool has_nothing_to_reshape(const cruiser* item) {
    return is_plain_layer(item) && !item->layer_mask && emptyqueue(&static_cast<const layer*>(item)->children) &&
           is_blank(*static_cast<const layer*>(item));
}

void tell_if_taken_whole(canvas& doc, const std::function<bool()>& work) {
    constexpr int16_t kWholeLayer = 281;
    const std::vector<cruiser*> chosen = selected_floaters();
    if (!chosen.empty() && !is_channel(doc.get_selected_mask()) && std::ranges::all_of(chosen, has_nothing_to_reshape))
        return show_hint(LayerHint::NoPaint);
    const bool takes_more = selects_part_of_layer(doc);
    if (!work()) return;
    if (takes_more) return show_hint(kWholeLayer);
    tell_if_hidden(doc.current_layer ? doc.current_layer : &doc);
}
