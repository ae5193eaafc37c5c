#include "Source/CanvasOps/Layers/LayerHints.h"

#include "Platform/Drawing/Regions.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/SelectionState.h"

void tell_if_hidden(const cruiser* changed) {
    constexpr int16_t kHidden = 279;
    if (changed && changed->is_hidden()) show_hint(kHidden);
}

bool has_layers_to_move() {
    constexpr int16_t kOpenGroupStays = 275;
    if (!selected_floaters().empty()) return true;
    show_hint(kOpenGroupStays);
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

void tell_if_taken_whole(canvas& doc, const std::function<bool()>& work) {
    constexpr int16_t kWholeLayer = 281;
    const bool takes_more = selects_part_of_layer(doc);
    if (work() && takes_more) show_hint(kWholeLayer);
}
